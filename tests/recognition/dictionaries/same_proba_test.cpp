/*
 * Checks the table that links a character to its partners: lookup after a round trip through both
 * file encodings, the widening of a character set by those partners, and the refusal of files
 * without the current version.
 */
#include "recognition/dictionaries/same_proba.hpp"
#include "tests/recognition/dictionaries/edited_file.hpp"

#include <gtest/gtest.h>

namespace ocr {
namespace {

TEST(SameProbaTest, FindsThePartnersOfACharacter)
{
	SameProba written;
	written.same_proba_table.sizePointersArray_ = 1;
	written.same_proba_table.values = {{{u'a'}, {{u'b'}, {u'c', true}}}, {{u'b'}, {{u'd'}}}, {{u'e'}, {}}};
	const test_support::TemporaryFolder folder;
	for (const char* name : {"same.bin", "same.xml"}) {
		common::write_ressource_file(folder.path / name, written);
		const auto table = common::load_ressource_by_extension<SameProba>(folder.path / name);
		ASSERT_NE(table->find({u'a'}), nullptr);
		EXPECT_EQ(*table->find({u'a'}), (std::vector<RotatableChar>{{u'b'}, {u'c', true}}));
		// Rotation is part of the key, so the rotated a is unknown and gives a null pointer. The e
		// below is known without partners and gives an empty list.
		EXPECT_EQ(table->find({u'a', true}), nullptr);
		ASSERT_NE(table->find({u'e'}), nullptr);
		EXPECT_TRUE(table->find({u'e'})->empty());

		CharacterSet set(false);
		set.add({u'a'});
		EXPECT_EQ(table->expand_character_set(set).to_string(false, true), u"abrotated(c)"); // one step only
		// A set marked as full stays so, and its bits still include d.
		const CharacterSet all = table->expand_character_set(CharacterSet(true));
		EXPECT_TRUE(all.is_full);
		EXPECT_TRUE(all.bits.test(RotatableChar{u'd'}.key_number()));
	}
}

TEST(SameProbaTest, RefusesOldFiles)
{
	// An empty table will do, as the version is refused whatever the content.
	SameProba table;
	EXPECT_NE(test_support::error_after_edit(table, "<same_probas version=\"3\">", "<same_probas>")
				  .find("Same proba file version lower than 3 is not manage anymore. Please recompile sameProba resources."),
		std::string::npos);
}

}
}
