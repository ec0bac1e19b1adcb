/*
 * Checks how a dictionary is stored, read and validated. A tree written in either encoding must
 * give the same search results after loading, models of older binary versions must be read with
 * defaults for the fields they lack, and XML files with outdated version numbers must be refused.
 * The last tests damage a tree in memory or byte by byte in its file: the outcome must be an error
 * with a message or a tree that the searches can use.
 */
#include "recognition/dictionaries/feature_tree.hpp"
#include "recognition/dictionaries/feature_tree_search.hpp"
#include "serialization/binary_reader.hpp"
#include "serialization/loader_registry.hpp"
#include "tests/recognition/dictionaries/edited_file.hpp"
#include "tests/recognition/dictionaries/small_tree.hpp"

#include <gtest/gtest.h>

#include <array>
#include <bit>
#include <random>
#include <string>

namespace ocr {
namespace {

using Distances = std::vector<std::pair<double, RotatableChar>>;

// Pairs distances with characters instead of model pointers, because the models of a loaded tree
// have other addresses than those of the written one.
Distances distances_of(const NearestModels& nearest)
{
	Distances distances;
	for (const auto& [distance, model] : nearest.get_sorted())
		distances.emplace_back(distance, model->value);
	return distances;
}

TEST(FeatureTreeTest, BothEncodingsHoldTheSameDictionary)
{
	// From level 47 the models are 7, 13 and 33 away, so no tie can hide a changed order.
	FeatureTree written = make_small_tree({{{u'\u9F8D'}, 40}, {{u'b', true}, 60}, {{u'\u9F8D'}, 80}});
	written.similar_characters_differentiation.neighbours = {{0, {{1.5, 2}, {2.5, 1}}}, {2, {}}};
	const test_support::TemporaryFolder folder;
	NearestModels expected(3);
	accurate_search(written, make_query(47), expected);
	for (const char* name : {"tree.bin", "tree.xml"}) {
		common::write_ressource_file(folder.path / name, written);
		const auto tree = common::load_ressource_by_extension<FeatureTree>(folder.path / name);
		NearestModels nearest(3);
		accurate_search(*tree, make_query(47), nearest);
		EXPECT_EQ(distances_of(nearest), distances_of(expected)) << name;
		// The heap has room for all three models, so the fast search must end with the same
		// accurate distances as the accurate search.
		NearestModels fast(3);
		fast_search(*tree, make_query(47), fast, true);
		EXPECT_EQ(distances_of(fast), distances_of(expected)) << name;

		// Compares pointers: after loading, the model and the tree must share one cache object
		// instead of each having its own copy.
		EXPECT_EQ(tree->all_fast_elems->back().computation_cache, tree->computation_cache);
		EXPECT_EQ(tree->get_model_indices({u'\u9F8D'}), (std::vector<std::int32_t>{0, 2}));
		// Only the rotated b is in the tree, and rotation is part of the key.
		EXPECT_EQ(test_support::error_of([&] { tree->get_model_indices({u'b'}); }), "get: key not found in hash map");
		EXPECT_EQ(tree->get_character_set().to_string(false, true), u"rotated(b)\u9F8D");
		const SimilarObjectsGraph& graph = tree->similar_characters_differentiation;
		EXPECT_EQ(graph.get_neighbours(0).back().distance, 2.5);
		EXPECT_EQ(graph.get_neighbours(0).back().position, 1);
		EXPECT_TRUE(graph.get_neighbours(2).empty());
	}
}

// Builds a binary file by hand from the raw bytes of numbers. The type of the argument decides the
// width, so the suffixes and casts at the calls matter: 0U takes four bytes, a char one and a
// double eight. add() returns the object so that calls can be chained.
class Bytes
{
public:
	template <class Number>
	Bytes& add(Number number)
	{
		const auto bytes = std::bit_cast<std::array<char, sizeof(Number)>>(number);
		text.append(bytes.data(), bytes.size());
		return *this;
	}

	std::string text;
};

// Reads one model and then the byte that must follow it. Had the model consumed too few or too
// many bytes, something other than 77 would turn up here.
OptimizedSingleCharacterProperties read_accurate_model(const std::string& file)
{
	const common::LoaderRegistry no_classes;
	common::VexaSerializeReaderBinary reader(file, no_classes);
	OptimizedSingleCharacterProperties model;
	std::uint8_t next = 0;
	reader("item", model);
	reader("next", next);
	EXPECT_EQ(next, 77) << "fields are missing or left over";
	return model;
}

TEST(FeatureTreeTest, ModelsOfOlderFilesLackFields)
{
	for (std::uint32_t version = 1; version <= 7; ++version) {
		Bytes file;
		file.add(version).add(0.25).add(0U).add(u'A').add(true);
		// Versions 5 and 6 store this number in four bytes and version 7 in two; earlier versions
		// do not have it and the model keeps 0.
		if (version == 5 || version == 6)
			file.add(2);
		if (version == 7)
			file.add(std::uint16_t(2));
		// Each list is a four-byte length followed by one byte for each element.
		file.add(2U).add('\x10').add('\x20').add(2U).add('\xFF').add('\x01');
		file.add(3.0).add(false).add(70.0).add(90.0);
		if (version > 1)
			file.add(54);
		if (version > 2)
			file.add(3.1e8);
		if (version > 5)
			file.add(true);
		// 0x4D is 77, the end mark that read_accurate_model expects. It is also the only check on
		// fields such as the 54, which no expectation below looks at.
		file.add('\x4D');

		const OptimizedSingleCharacterProperties model = read_accurate_model(file.text);
		EXPECT_EQ(model.value, (RotatableChar{u'A', true})) << version;
		EXPECT_EQ(model.nbFirstFeaturesToUse, version > 4 ? 2 : 0) << version;
		EXPECT_EQ(model.average_bytes, (std::vector<std::uint8_t>{16, 32})) << version;
		EXPECT_EQ(model.sqrt_inverse_covariance_matrix_diag_bytes, (std::vector<std::uint8_t>{255, 1})) << version;
		EXPECT_EQ(model.max_width_height_ratio, 90.0) << version;
		EXPECT_EQ(model.averageDistanceFromSamplesToDicoElement_, version > 2 ? 3.1e8 : 0.0) << version;
		EXPECT_EQ(model.made_italic_samples, version > 5) << version;
	}
}

TEST(FeatureTreeTest, RefusesOldFiles)
{
	FeatureTree tree = make_small_tree({{{u'a'}, 40}});
	const std::string recompile = "version too old.\nplease recompile your resources";
	// Each row has the text as written now, its outdated form and a part of the expected message.
	// When a written version goes up, the first column must follow, because the edit throws if it
	// does not find its text.
	const std::string faults[][3] = {
		{"<feature_tree version=\"4\">", "<feature_tree>", "Dictionary too old, version not supported"},
		{"<item version=\"3\">", "<item version=\"1\">", "error while loading FastSingleCharacterProperties, " + recompile},
		{"<shared_pointer_value version=\"3\">", "<shared_pointer_value version=\"2\">",
			"error while loading ComputationCache, " + recompile},
		{"<double_vec_compressor version=\"1\">", "<double_vec_compressor>",
			"error while loading FastSingleCharProperties, file version too old"},
	};
	for (const auto& [newest, old, text] : faults)
		EXPECT_NE(test_support::error_after_edit(tree, newest, old).find(text), std::string::npos) << text;
}

TEST(FeatureTreeTest, RefusesPositionsThatLeadNowhere)
{
	// One way to spoil a valid tree, with the message that check() must give. The functions
	// capture nothing, so plain function pointers are enough.
	struct Fault
	{
		const char* text;
		bool is_of_fast_models; // which an accurate dictionary may lack
		void (*damage)(FeatureTree&);
	};
	const Fault faults[] = {
		{"it has no list of models", false, [](FeatureTree& tree) { tree.all_accurate_elems = nullptr; }},
		{"a position lies outside the models", false, [](FeatureTree& tree) { tree.value_to_index[{u'a'}] = {2}; }},
		{"a position lies outside the models", false, [](FeatureTree& tree) { tree.value_to_index[{u'a'}] = {-1}; }},
		{"a position lies outside the models", false,
			[](FeatureTree& tree) {
				// The tree has two models, at positions 0 and 1, so 2 is the first position
				// outside.
				tree.similar_characters_differentiation.neighbours[0] = {{1.0, 2}};
			}},
		{"a position lies outside the models", false,
			[](FeatureTree& tree) { tree.similar_characters_differentiation.neighbours[2] = {}; }},
		{"the similar characters are those of another", false,
			[](FeatureTree& tree) {
				tree.similar_characters_differentiation.neighbours[0] = {};
				// This list has the right length as well; it is refused because it is a different
				// object from the tree's own.
				tree.similar_characters_differentiation.accurate_objects = std::make_shared<AccurateModels>(2);
			}},
		{"a model has not one weight for each feature", false,
			[](FeatureTree& tree) { tree.all_accurate_elems->back().sqrt_inverse_covariance_matrix_diag_bytes.pop_back(); }},
		{"it has no computation cache or no fast models", true, [](FeatureTree& tree) { tree.computation_cache = nullptr; }},
		{"it has no computation cache or no fast models", true, [](FeatureTree& tree) { tree.all_fast_elems = nullptr; }},
		{"it has not as many fast models as accurate ones", true, [](FeatureTree& tree) { tree.all_fast_elems->pop_back(); }},
		{"a model has no computation cache", true, [](FeatureTree& tree) { tree.all_fast_elems->back().computation_cache = nullptr; }},
		{"a model has too few rows", true, [](FeatureTree& tree) { tree.all_fast_elems->back().compressed_rows.pop_back(); }},
		{"a row lies outside the computation cache", true,
			[](FeatureTree& tree) { tree.all_fast_elems->back().compressed_rows[114] = 14; }},
		{"a row lies outside the computation cache", true, [](FeatureTree& tree) { tree.all_fast_elems->back().compressed_rows[0] = 32; }},
	};
	for (const Fault& fault : faults) {
		FeatureTree tree = make_small_tree({{{u'a'}, 40}, {{u'b'}, 60}});
		// The tree must be valid before the damage, or the message could have another cause.
		EXPECT_NO_THROW(tree.check());
		fault.damage(tree);
		const std::string text = std::string("error while loading the feature tree, ") + fault.text;
		EXPECT_EQ(test_support::error_of([&] { tree.check(); }), text);
		// The same damaged tree is checked again as an accurate dictionary. Faults in the fast
		// models no longer count then, and error_of gives "no error"; the others must still be
		// found.
		tree.only_accurate_dico = true;
		EXPECT_EQ(test_support::error_of([&] { tree.check(); }), fault.is_of_fast_models ? "no error" : text);
	}
}

TEST(FeatureTreeTest, ADamagedFileIsRefusedOrCanBeSearched)
{
	FeatureTree written = make_small_tree({{{u'a'}, 40}, {{u'b'}, 60}, {{u'c'}, 80}});
	written.height_width_ratio_index = 0;
	// Limits this high, with a list for each of the three models, let the fast search walk along
	// the neighbours, so damaged positions in those lists are followed too.
	written.fast_dist_good_match_threshold = written.accurate_dist_good_match_threshold = 1e9;
	written.similar_characters_differentiation.neighbours = {{0, {{1.0, 1}, {2.0, 2}}}, {1, {{1.0, 0}}}, {2, {{1.0, 0}}}};
	const test_support::TemporaryFolder folder;
	const std::filesystem::path path = folder.path / "tree.bin";
	common::write_ressource_file(path, written);
	const std::string file = test_support::read_file(path);

	std::mt19937 random(1);
	int nb_searched = 0;
	for (int i = 0; i < 2000; ++i) {
		std::string damaged = file;
		// The new byte can equal the old one, in which case the file is intact and simply loads.
		damaged[random() % file.size()] = static_cast<char>(random());
		const common::LoaderRegistry no_classes;
		common::VexaSerializeReaderBinary reader(damaged, no_classes);
		test_support::error_of([&] { // any other exception ends the test
			FeatureTree tree;
			// check() is not called here, so a bad position has to be refused by the reading
			// itself before the searches use it as an index.
			reader(FeatureTree::root_element, tree);
			// Reached only if reading did not throw, so this counts the files that were accepted.
			++nb_searched;
			NearestModels nearest(2);
			accurate_search(tree, make_query(50), nearest);
			fast_search(tree, make_query(50), nearest, true);
		});
	}
	// Both outcomes must occur: if nearly all files were refused, the searches would go untested,
	// and if none were, so would the refusal.
	EXPECT_GT(nb_searched, 1000);
	EXPECT_LT(nb_searched, 2000);
}

}
}
