#include "foundation/image/basic_image.hpp"
#include "foundation/image/image_files.hpp"
#include "results/debug/dia_writer.hpp"
#include "results/debug/result_dia.hpp"
#include "results/interfaces/segmented_text.hpp"
#include "tests/results/small_page.hpp"
#include "tests/support/files.hpp"

#include <boost/regex.hpp>
#include <gtest/gtest.h>

#include <cstdlib>

using Texts = std::vector<std::string>;

namespace {

class DiaTest : public testing::Test
{
protected:
	// What stands at the first group of the expression, in the order of drawing.
	Texts find_all(const std::string& expression) const
	{
		const std::string text = test_support::read_file(diagram);
		const boost::regex regex(expression);
		Texts found;
		for (boost::sregex_iterator match(text.begin(), text.end(), regex); match != boost::sregex_iterator(); ++match)
			found.push_back((*match)[1]);
		return found;
	}
	Texts get_texts() const
	{
		Texts texts = find_all("<dia:string>#([^#]*)#");
		texts.erase(texts.begin()); // the paper's
		return texts;
	}
	bool is_xml() const { return std::system(("xmllint --noout " + diagram.string()).c_str()) == 0; }

	test_support::TemporaryFolder folder;
	std::filesystem::path diagram = folder.path / "page.dia";
};

TEST_F(DiaTest, ScalesByPowersOfTen)
{
	struct Case
	{
		double width;
		double height;
		std::string hundred_pixels;
	};
	const std::vector<Case> cases = {
		{2480, 3508, "10"}, {210, 297, "100"}, {5000, 7000, "1"}, {0, 0, "10000"}, {420, 594, "10"}, {1e9, 1e9, "2.535e-05"}};
	for (const Case& test : cases) {
		common::ExportToDia writer(diagram);
		writer.set_scale_from_size(test.width, test.height);
		writer.add_box(1, {100, 100, 0, 0}, "FFFFFF", "", 1.0);
		EXPECT_EQ(find_all("elem_width\">\\s*<dia:real val=\"([^\"]*)\""), Texts{test.hundred_pixels}) << test.width;
	}
}

TEST_F(DiaTest, WritesColoursInHexadecimalDigits)
{
	EXPECT_EQ(common::ExportToDia::to_hex_colour(0.5, 1, 1), "7FFFFF");
	EXPECT_EQ(common::ExportToDia::to_hex_colour(0.75, 0.25, 0), "BF3F00");
}

TEST_F(DiaTest, WritesObjectsOfAllKinds)
{
	common::ExportToDia writer(diagram);
	writer.write_header();
	writer.begin_layer("a&b", true);
	writer.add_box(3, {30, 20, 10, 5}, "E5E5E5", "cell 7", 0.2);
	writer.add_polygon(4, {30, 20, 10, 5}, "000000", "a<b", 0.02, {{10, 5}, {30, 20.5}});
	writer.add_box_with_font(5, {30, 20, 10, 5}, "FFFFFF", "x", true, true, common::FontFamilyTag::arial, 1.25F);
	writer.add_line(6, 3, {30, 12.5}, 4, {40, 12.5}, "next", "000000");
	writer.add_image(7, {30, 20, 10, 5}, common::BasicImage(15, 20, common::ImageKind::grey));
	writer.end_layer();
	writer.end_diagram();

	EXPECT_TRUE(is_xml());
	EXPECT_EQ(find_all("<dia:object[^>]*id=\"(O\\d+)\""), (Texts{"O7", "O6", "O9", "O8", "O11", "O10", "O12", "O13", "O14"}));
	EXPECT_EQ(get_texts(), (Texts{"cell 7", "a&lt;b", "x", "next", "page/14.tif"}));
	EXPECT_EQ(find_all("\"height\">\\s*<dia:real val=\"([^\"]*)\""), (Texts{"3", "0.5", "1.25", "0.5"}));
	EXPECT_EQ(find_all("<dia:font family=\"([^\"]*\" style=\"\\d*)"),
		(Texts{"serif\" style=\"0", "serif\" style=\"0", "Arial\" style=\"84", "serif\" style=\"0"}));
	EXPECT_EQ(find_all("<dia:connection handle=\"\\d\" (to=\"O\\d*\" connection=\"\\d)"),
		(Texts{"to=\"O7\" connection=\"4", "to=\"O9\" connection=\"3", "to=\"O12\" connection=\"0"}));
	EXPECT_EQ(common::load_image_file(folder.path / "page" / "14.tif").get_width(), 20);
}

TEST_F(DiaTest, DrawsTheLastLineFirst)
{
	ocr::BasicOCRResult page;
	test_support::fill_page(page, {{{{{.value = u"A&B"}}}}, {{{{.value = u"C"}}}}});
	ocr::dump_ocr_result_to_dia(diagram, page, true, false);

	EXPECT_TRUE(is_xml());
	EXPECT_EQ(get_texts(), (Texts{"text_zone", "line 0value = C", "line 1value = A&amp;B"}));
	EXPECT_EQ(find_all("inner_color\">\\s*<dia:color val=\"#(\\w*)"), (Texts{"FFFFFF", "7FFFFF", "3FFFFF"}));
}

TEST_F(DiaTest, DrawsTheMostProbableAlternativeLast)
{
	const test_support::Place place = {
		{.global_proba = 0.7, .value = u"a"}, {.global_proba = 0.2, .value = u"b"}, {.global_proba = 0.7, .value = u"c"}};
	ocr::BasicOCRResult page;
	test_support::fill_page(page, {{{place, {{.value = u"d"}}}}});
	const std::string line = "line 0value = ad";
	const std::string word = "word 0 (p=0.00)value = ad";

	ocr::dump_ocr_result_to_dia(diagram, page, true, true);
	EXPECT_EQ(get_texts(), (Texts{"text_zone", line, word, "d", "a", "next blob"}));
	ocr::dump_ocr_result_to_dia(diagram, page, false, true);
	EXPECT_EQ(get_texts(), (Texts{"text_zone", line, word, "d", "b", "next blob", "c", "next blob", "a", "next blob"}));
}

// The cell over both rows is in the chain of each.
TEST_F(DiaTest, DrawsTablesRowByRow)
{
	ocr::BasicOCRResult page;
	test_support::fill_page(page, {});
	test_support::add_table(page);
	ocr::dump_ocr_result_to_dia(diagram, page, true, false);
	EXPECT_TRUE(is_xml());
	EXPECT_EQ(get_texts(),
		(Texts{"text_zone", "table_zone", "cell 2", "line 2value = a", "cell 0", "line 0value = b", "cell 1", "line 1value = c", "cell 0",
			"line 0value = b", "next in row", "next in column", "next in row"}));
}

// One line with one word of two places; the first one has two candidates, of which the second is more probable.
class SmallSegmentedText : public common::SegmentedText
{
public:
	std::int32_t get_first_image() const override { return -1; }
	std::int32_t get_next_image(std::int32_t /*image*/) const override { return -1; }
	common::Box get_image_box(std::int32_t /*image*/) const override { return {}; }
	std::int32_t get_first_line() const override { return 0; }
	std::int32_t get_next_line(std::int32_t /*line*/) const override { return -1; }
	bool is_dropcap_line(std::int32_t /*line*/) const override { return false; }
	std::shared_ptr<common::BasicImage> get_line_image(std::int32_t /*line*/) const override { return nullptr; }
	common::Box get_line_image_box(std::int32_t /*line*/) const override { return box; }
	common::Box get_line_box(std::int32_t /*line*/) const override { return box; }
	std::int32_t get_first_word(std::int32_t /*line*/) const override { return 0; }
	std::int32_t get_next_word(std::int32_t /*word*/) const override { return -1; }
	std::int32_t get_next_alternate_word(std::int32_t /*word*/) const override { return -1; }
	double get_word_proba(std::int32_t /*word*/) const override { return 0.853; }
	const common::BasicImage* get_word_image(std::int32_t /*word*/) const override { return nullptr; }
	common::Box get_word_box(std::int32_t /*word*/) const override { return box; }
	std::int32_t get_first_blob(std::int32_t /*word*/) const override { return 0; }
	std::int32_t get_next_blob(std::int32_t blob) const override { return blob == 2 ? -1 : 2; }
	std::int32_t get_next_alternate_blob(std::int32_t blob) const override { return blob == 0 ? 1 : -1; }
	std::int32_t get_nb_blobs() const override { return 3; }
	double get_blob_proba(std::int32_t blob) const override { return blob == 1 ? 0.9 : 0.5; }
	std::int32_t get_blob_nb_pixels(std::int32_t /*blob*/) const override { return 12; }
	const common::BasicImage& get_blob_image(std::int32_t /*blob*/) const override { return image; }
	common::Box get_blob_box(std::int32_t /*blob*/) const override { return box; }
	bool has_atoms() const override { return true; }
	std::int32_t get_nb_atoms_of_blob(std::int32_t /*blob*/) const override { return 1; }
	std::int32_t get_atom_of_blob(std::int32_t blob, std::int32_t /*index*/) const override { return blob == 2 ? 1 : 0; }
	std::int32_t get_atom_nb_pixels(std::int32_t /*atom*/) const override { return 12; }
	const common::BasicImage& get_atom_image(std::int32_t /*atom*/) const override { return image; }
	common::Box get_atom_box(std::int32_t /*atom*/) const override { return box; }
	const common::Image* get_binarized_image() const override { return &image; }
	const common::Image* get_grey_image() const override { return nullptr; }
	common::TextDirection get_text_direction() const override { return common::TextDirection::horizontal; }

	common::BasicImage image = common::BasicImage(297, 210, common::ImageKind::bitonal);
	common::Box box = {210, 297, 0, 0};
};

TEST_F(DiaTest, DrawsASegmentationWithThePicturesOfItsAtoms)
{
	SmallSegmentedText().dump_to_dia(diagram);
	EXPECT_TRUE(is_xml());
	EXPECT_EQ(get_texts(),
		(Texts{"line 0", "word 0 (p=0.85)", "blob 2 (p=0.50 nb pixels=12)", "blob 0 (p=0.50 nb pixels=12)", "next blob",
			"blob 1 (p=0.90 nb pixels=12)", "next blob", "page/16.tif", "page/18.tif"}));
	EXPECT_TRUE(std::filesystem::exists(folder.path / "page" / "18.tif"));
}

}
