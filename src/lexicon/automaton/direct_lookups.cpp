#include "lexicon/automaton/direct_lookups.hpp"

namespace DictionaryQuery {

namespace {

bool is_capital(char byte)
{
	return byte >= 'A' && byte <= 'Z';
}

char lowered(char capital)
{
	return static_cast<char>(capital + 'a' - 'A');
}

bool ends_word(const AutomatonNode* node)
{
	return node != nullptr && node->word_end();
}

std::string with_first(char first, std::string_view word)
{
	std::string changed(word);
	changed.front() = first;
	return changed;
}

// Calls found(form) for each stored spelling of the word, 'l' before 'I', until it answers true.
template <class Found>
bool find_bar_readings(const NodeArray& nodes, std::string_view word, const Found& found)
{
	struct Bar // that was read as 'l' and is still to be read as 'I'
	{
		std::size_t index;
		Group group;
	};
	std::vector<Bar> bars;
	std::string form(word);
	std::size_t index = 0;
	Group group = 0;
	for (;;) {
		const AutomatonNode* node = nullptr;
		for (; index < form.size(); ++index) {
			if (form[index] == '|') {
				bars.push_back({index, group});
				form[index] = 'l';
			}
			node = nodes.find_child(group, form[index]);
			if (node == nullptr)
				break;
			group = node->child();
		}
		if (ends_word(node) && found(form))
			return true;
		if (bars.empty())
			return false;
		index = bars.back().index;
		group = bars.back().group;
		bars.pop_back();
		form.replace(index, std::string::npos, word.substr(index));
		form[index] = 'I';
	}
}

class FormCollector
{
public:
	FormCollector(const NodeArray& nodes, std::string_view word) : nodes_(nodes), word_(word) {}

	void add_with_first(char first)
	{
		find_bar_readings(nodes_, with_first(first, word_), [&](const std::string& form) {
			forms_.push_back(form);
			return false;
		});
	}

	// The letters after the first one have to be capitals, which the lexicon holds as small letters.
	void add_lowered_with_first(char first)
	{
		std::string form(1, first);
		for (const char byte : word_.substr(1)) {
			if (byte != '|' && !is_capital(byte))
				return;
			form.push_back(byte == '|' ? 'i' : lowered(byte));
		}
		if (ends_word(nodes_.find_path(0, form)))
			forms_.push_back(form);
	}

	bool has_word_as_written() const { return !forms_.empty() && forms_.front() == word_; }

	std::vector<std::string> take_forms() { return std::move(forms_); }

private:
	const NodeArray& nodes_;
	std::string_view word_;
	std::vector<std::string> forms_;
};

void collect_forms_of_capital(FormCollector& forms, char first, char second)
{
	forms.add_with_first(first);
	if (second == '|') {
		forms.add_lowered_with_first(lowered(first));
		forms.add_lowered_with_first(first);
	} else if (forms.has_word_as_written()) {
		return;
	} else if (second == '\0' || is_capital(second)) {
		forms.add_lowered_with_first(first);
		forms.add_lowered_with_first(lowered(first));
	} else {
		forms.add_with_first(lowered(first));
	}
}

void collect_forms_of_bar(FormCollector& forms, char second)
{
	if (second == '\0' || is_capital(second))
		forms.add_lowered_with_first('I');
	else
		forms.add_with_first('l');
	forms.add_with_first('I');
	forms.add_with_first('i');
}

}

bool findFast(const NodeArray& nodes, std::string_view word)
{
	return ends_word(nodes.find_path(0, word));
}

bool findPlain(const NodeArray& nodes, std::string_view word)
{
	if (word.find('|') == std::string_view::npos)
		return findFast(nodes, word);
	return find_bar_readings(nodes, word, [](const std::string&) { return true; });
}

bool findLowered(const NodeArray& nodes, std::string_view word)
{
	if (word.empty() || (word.front() != '|' && !is_capital(word.front())))
		return false;
	FormCollector forms(nodes, word);
	if (word.front() == '|') {
		forms.add_lowered_with_first('l');
		forms.add_lowered_with_first('I');
	} else {
		forms.add_lowered_with_first(lowered(word.front()));
	}
	return !forms.take_forms().empty();
}

std::vector<std::string> findForms(const NodeArray& nodes, std::string_view word)
{
	std::vector<std::string> forms;
	find_bar_readings(nodes, word, [&](const std::string& form) {
		forms.push_back(form);
		return false;
	});
	return forms;
}

std::vector<std::string> findFormsCapitalized(const NodeArray& nodes, std::string_view word)
{
	if (word.empty())
		return {};
	const char first = word.front();
	const char second = word.size() > 1 ? word[1] : '\0';
	FormCollector forms(nodes, word);
	if (is_capital(first))
		collect_forms_of_capital(forms, first, second);
	else if (first == '|')
		collect_forms_of_bar(forms, second);
	else
		forms.add_with_first(first);
	return forms.take_forms();
}

}
