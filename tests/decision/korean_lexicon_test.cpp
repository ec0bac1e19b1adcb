#include "decision/decision_resources.hpp"
#include "decision/korean_lexicon.hpp"
#include "foundation/util/basic_exception.hpp"
#include "serialization/model_file_writer.hpp"
#include "tests/support/files.hpp"

#include <gtest/gtest.h>

#include <fstream>

namespace {

using test_support::read_file;

constexpr std::int32_t nb_buckets = 1000;

// 가 stands in bucket 605 = (5381 * 33 + 0xAC00) % 1000.
ocr::Lexicon make_list()
{
	ocr::Lexicon list;
	list.nb_buckets = nb_buckets;
	list.words = {u"가", u"가방", u"학교", u"한국어"};
	std::stable_sort(list.words.begin(), list.words.end(), [](const std::u16string& a, const std::u16string& b) {
		return common::bucket_hash(a) % nb_buckets < common::bucket_hash(b) % nb_buckets;
	});
	return list;
}

TEST(KoreanLexicon, GivesTheSameAnswersFromBothEncodings)
{
	EXPECT_EQ(common::bucket_hash(std::u16string(u"가")) % nb_buckets, 605);
	const test_support::TemporaryFolder folder;
	for (const char* name : {"words.xml", "words.bin"}) {
		ocr::Lexicon written = make_list();
		common::write_ressource_file(folder.path / name, written);
		const auto list = ocr::DecisionEngineRessourcesManager().get_lexicon(folder.path / name);
		EXPECT_EQ(list->words, written.words) << name;
		for (const std::u16string& word : written.words)
			EXPECT_TRUE(list->contains(word)) << name;
		EXPECT_FALSE(list->contains(u"방")) << name;
		EXPECT_FALSE(list->contains(u"")) << name;
	}
	EXPECT_FALSE(ocr::Lexicon().contains(u"가"));
}

TEST(KoreanLexicon, HasNothingButVersionsCountsAndWordsInABinaryFile)
{
	const test_support::TemporaryFolder folder;
	ocr::Lexicon list;
	list.nb_buckets = 7;
	list.words = {u"가"};
	common::write_ressource_file(folder.path / "words.bin", list);
	const std::string file = read_file(folder.path / "words.bin");
	ASSERT_EQ(file.size(), 20U);
	EXPECT_EQ(file.substr(8), std::string("\7\0\0\0\1\0\0\0\1\0\0\xAC", 12));
}

TEST(DecisionEngineRessourcesManager, LoadsAgainAfterAFailureAndOnceAfterASuccess)
{
	const test_support::TemporaryFolder folder;
	const std::filesystem::path path = folder.path / "words.bin";
	ocr::DecisionEngineRessourcesManager manager;
	EXPECT_THROW(manager.get_lexicon(path), common::BasicException);
	std::ofstream(path) << "no word list";
	EXPECT_ANY_THROW(manager.get_lexicon(path));

	ocr::Lexicon list = make_list();
	common::write_ressource_file(path, list);
	const auto loaded = manager.get_lexicon(path);
	EXPECT_TRUE(loaded->contains(u"학교"));
	EXPECT_EQ(manager.get_lexicon(path), loaded);
}

}
