#include "sample_engine/help_texts.hpp"

#include "foundation/text/unicode_classes.hpp"
#include "foundation/text/utf8.hpp"
#include "foundation/text/xml_text.hpp"
#include "foundation/util/paths.hpp"
#include "foundation/util/text_error.hpp"
#include "sample_engine/made_files.hpp"

#include <boost/algorithm/string/case_conv.hpp>

#include <algorithm>
#include <fstream>
#include <iterator>
#include <unordered_set>

namespace sample {

namespace {

const char* find_page_folder(const Language& language)
{
	switch (language.tag) {
	case common::LanguageTag::SCHINESE:
		return "zh-CN";
	case common::LanguageTag::TCHINESE:
		return "zh-TW";
	default:
		return language.folder;
	}
}

std::string read_file(const std::filesystem::path& path)
{
	std::ifstream file(path, std::ios::binary);
	return {std::istreambuf_iterator<char>(file), {}};
}

std::vector<std::filesystem::path> find_pages(const std::filesystem::path& folder)
{
	std::vector<std::filesystem::path> pages;
	for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
		if (entry.path().extension() == ".html")
			pages.push_back(entry.path());
	std::sort(pages.begin(), pages.end());
	return pages;
}

std::string remove_tags(std::string_view html)
{
	std::string text;
	while (!html.empty()) {
		const std::size_t tag = std::min(html.find('<'), html.size());
		text += html.substr(0, tag);
		html.remove_prefix(std::min(html.find('>', tag), html.size() - 1) + 1);
	}
	return text;
}

// With one space for each blank, and none around the text
std::u16string tidy_blanks(std::u16string_view text)
{
	std::u16string tidy;
	for (const char16_t character : text) {
		const bool is_blank = character <= u' ' || character == u'\u00A0';
		if (!is_blank)
			tidy += character;
		else if (!tidy.empty() && tidy.back() != u' ')
			tidy += u' ';
	}
	if (!tidy.empty() && tidy.back() == u' ')
		tidy.pop_back();
	return tidy;
}

// Some of the paragraphs are still in English.
bool is_translated(std::u16string_view paragraph)
{
	const auto nb_asian = std::count_if(paragraph.begin(), paragraph.end(),
		[](char16_t character) { return common::get_char_class(character) == common::CharClass::asian; });
	return static_cast<std::size_t>(nb_asian) * 2 >= paragraph.size();
}

// The folder is there only when it has them all.
void download_packages(const std::filesystem::path& folder)
{
	const std::string packages = "libreoffice-help-ja libreoffice-help-ko libreoffice-help-zh-cn libreoffice-help-zh-tw ";
	const std::string apt_get = "apt-get -qq -o APT::Sandbox::User=root -o Acquire::Retries=3 ";
	const std::string own_lists = R"(-o Dir::State::Lists="$PWD/lists" -o Dir::Cache="$PWD/cache" )";
	const std::filesystem::path unfinished = folder.string() + ".unfinished";
	std::filesystem::remove_all(unfinished);
	common::create_directories(unfinished);
	// The lists of packages may be missing on this machine, or too old. Lists of one's own need no rights.
	if (!run_command(unfinished, apt_get + "download " + packages + "2> /dev/null") &&
		!run_command(unfinished,
			"rm -f *.deb && mkdir -p lists/partial cache/archives/partial && " + apt_get + own_lists + "update && " + apt_get + own_lists +
				"download " + packages + "&& rm -r lists cache"))
		throw common::TextError("could not download the texts that the language models are made of, the packages " + packages);
	std::filesystem::rename(unfinished, folder);
}

}

std::vector<std::u16string> find_paragraphs(std::string_view html_page)
{
	constexpr std::string_view start_tag = "<p id=\"par_";
	constexpr std::string_view end_tag = "</p>";
	std::vector<std::u16string> paragraphs;
	for (std::size_t start = html_page.find(start_tag); start != std::string_view::npos; start = html_page.find(start_tag, start + 1)) {
		const std::string_view paragraph = html_page.substr(start, html_page.find(end_tag, start) - start);
		if (paragraph.find(" hidden=") != std::string_view::npos) // two texts in one, for a script to choose from
			continue;
		std::u16string text = tidy_blanks(common::decode_utf8(common::decode_xml_entities(remove_tags(paragraph))));
		if (!text.empty() && is_translated(text))
			paragraphs.push_back(std::move(text));
	}
	return paragraphs;
}

HelpTexts read_help_texts(const Language& language, const std::filesystem::path& packages)
{
	constexpr std::size_t kept_out_of = 10; // pages
	if (!std::filesystem::exists(packages))
		download_packages(packages);
	const std::filesystem::path unpacked = packages / "unpacked";
	std::filesystem::remove_all(unpacked);
	const std::string page_folder = find_page_folder(language);
	if (!run_command(packages, "dpkg-deb -x libreoffice-help-" + boost::to_lower_copy(page_folder) + "_*.deb unpacked"))
		throw common::TextError("could not unpack the texts in " + packages.string());

	HelpTexts texts;
	const std::vector<std::filesystem::path> pages = find_pages(unpacked / "usr/share/libreoffice/help" / page_folder);
	for (std::size_t i = 0; i < pages.size(); ++i) {
		std::vector<std::u16string> paragraphs = find_paragraphs(read_file(pages[i]));
		std::vector<std::u16string>& destination = i % kept_out_of == 0 ? texts.kept_out : texts.counted;
		std::move(paragraphs.begin(), paragraphs.end(), std::back_inserter(destination));
	}
	std::filesystem::remove_all(unpacked);

	std::unordered_set<std::u16string> known;
	for (std::vector<std::u16string>* paragraphs : {&texts.counted, &texts.kept_out})
		std::erase_if(*paragraphs, [&](const std::u16string& paragraph) { return !known.insert(paragraph).second; });
	return texts;
}

}
