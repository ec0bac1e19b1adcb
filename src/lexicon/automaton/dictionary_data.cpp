#include "lexicon/automaton/dictionary_data.hpp"

#include <algorithm>

namespace DictionaryQuery {

DictionaryData::DictionaryData(lexicon::BodyReader& body, bool with_leaves) : regexps_(load_regexps(body))
{
	if (!with_leaves) {
		nodes_.emplace(body.read_rest());
		return;
	}
	leaves_.emplace(lexicon::load_attributes(body));
	const std::uint32_t section_size = body.read_number(); // with the four bytes of this number
	if (section_size < 4)
		throw lexicon::CorruptedBody();
	nodes_.emplace(body.read_bytes(section_size - 4));
	leaves_->load_values(body.read_rest());
}

const RegexpRecord* DictionaryData::matchRegExp(std::string_view text) const
{
	const auto found =
		std::find_if(regexps_.begin(), regexps_.end(), [&](const RegexpRecord& record) { return record.matcher.matches(text); });
	return found != regexps_.end() ? &*found : nullptr;
}

std::string DictionaryData::uncompile() const
{
	std::string lines;
	nodes().for_each_word([&](std::string_view word, const AutomatonNode& end) {
		if (leaves_) {
			lines += leaves_->header(end.child());
			word.remove_suffix(1); // the leaf's own byte
		}
		lines += word;
		lines += '\n';
	});
	return lines;
}

}
