#include "recognition/features/pca_extractor.hpp"

#include "serialization/loader_registry.hpp"
#include "serialization/xml_reader.hpp"
#include "tests/recognition/dictionaries/small_clustered_tree.hpp"
#include "tests/recognition/recognizers/stand_ins.hpp"
#include "tests/support/error_of.hpp"

#include <gtest/gtest.h>

#include <limits>

namespace ocr {
namespace {

using test_support::error_of;

TEST(DenseMatrixTest, TellsPseudoInverses)
{
	DenseMatrix rotation(2, 2);
	rotation.data = {0.6, -0.8, 0.8, 0.6};
	DenseMatrix transposed(2, 2);
	transposed.data = {0.6, 0.8, -0.8, 0.6};
	EXPECT_TRUE(is_pseudo_inverse(transposed, rotation, 0.1));
	EXPECT_FALSE(is_pseudo_inverse(rotation, rotation, 0.1));

	DenseMatrix row(1, 3);
	row.data = {2.0, 0.0, 0.0};
	DenseMatrix column(3, 1);
	column.data = {0.5, 0.0, 0.0};
	EXPECT_TRUE(is_pseudo_inverse(column, row, 0.1));
	EXPECT_FALSE(is_pseudo_inverse(column, row, 0.0)); // though there is no error
}

TEST(DenseMatrixTest, WholeNumbersWrapAround)
{
	constexpr std::int32_t largest = std::numeric_limits<std::int32_t>::max();
	std::vector<std::int32_t> product = multiply_int_rows({{largest, 1, 0}, {1, 1, 0}, {1}}, {1, 1, 5});
	EXPECT_EQ(product, (std::vector<std::int32_t>{std::numeric_limits<std::int32_t>::min(), 2, 1}));
	add_int_vector(product, {-1, 3});
	EXPECT_EQ(product, (std::vector<std::int32_t>{largest, 5, 1}));
}

class LevelImages : public LevelExtractor
{
public:
	common::BasicImage rebuild_image(const std::vector<double>& features) const override { return {1, 160, features}; }
};

TEST(PcaExtractorTest, ProjectsFeaturesAndBack)
{
	auto tree = std::make_shared<FeatureTreeWithClustering>(make_small_clustered_tree({}));
	tree->trans_pca_transform_stl[0][1] = 1; // 1 / 65536 of another feature
	tree->trans_pca_transform_stl[1][1] = -65536;
	tree->pca_recenter_stl[1] = -1;
	FeatureExtractorWithPCA extractor;
	extractor.sub_extractor = std::make_shared<LevelImages>();
	EXPECT_EQ(error_of([&] { extractor.get_nb_features(); }), "FeatureExtractorWithPCA has no projection");
	extractor.set_matrix_container(tree);
	EXPECT_EQ(extractor.get_nb_features(), nb_small_features);
	EXPECT_EQ(extractor.get_feature_index("0"), -1);

	const common::BasicImage image = make_level_image(100);
	std::vector<std::int32_t> whole;
	std::vector<double> exact;
	const auto clone = extractor.clone();
	clone->extract_int_features(image, whole, nullptr);
	clone->extract_features(image, exact, nullptr);
	EXPECT_EQ(whole, (std::vector<std::int32_t>{100, -100, 100, 100, 100, 100, 100, 100, 100, 100}));
	EXPECT_EQ(exact[0], 100.0 + 100.0 / 65536.0);
	EXPECT_EQ(exact[1], -100.0 - 1.0 / 65536.0);

	tree->pca_transform.at(3, 3) = 0.5;
	tree->pca_recenter.data[4] = 10.0;
	const common::BasicImage rebuilt = extractor.rebuild_image({0, 0, 0, 10, 15, 10, 0, 0, 0, 0}); // 20, 5 and 10 of 255 / 20
	EXPECT_EQ(std::vector<std::uint8_t>(rebuilt.get_row(0) + 2, rebuilt.get_row(0) + 7), (std::vector<std::uint8_t>{0, 255, 63, 127, 0}));
	EXPECT_EQ(error_of([&] { extractor.rebuild_image({1.0}); }), "can not rebuild an image from 1 components");
}

TEST(PcaExtractorTest, OlderFilesHoldTheOtherExtractorAlone)
{
	const std::string sub_extractor = "<sub_extractor><classNames><first></first><second></second></classNames></sub_extractor>";
	const std::string container = "<matrix_container><classNames><first></first><second></second></classNames></matrix_container>";
	for (const std::string& file : {" version=\"0\">" + sub_extractor,
			 " version=\"1\">" + sub_extractor + "<serialize_matrix_container>0</serialize_matrix_container>",
			 " version=\"1\">" + sub_extractor + "<serialize_matrix_container>1</serialize_matrix_container>" + container}) {
		const std::string text = std::string("\n\n\n<extractor").append(file).append("</extractor><next>77</next>");
		const common::LoaderRegistry registry = common::make_loader_registry();
		common::VexaSerializeReaderXml reader(text, registry);
		FeatureExtractorWithPCA extractor;
		std::int32_t next = 0;
		reader("extractor", extractor);
		reader("next", next);
		EXPECT_EQ(next, 77);
		EXPECT_EQ(error_of([&] { extractor.create_ressources_manager(); }), "error, the engine file names no sub_extractor");
	}
}

}
}
