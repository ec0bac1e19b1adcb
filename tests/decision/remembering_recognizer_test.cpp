#include "decision/remembering_recognizer.hpp"

#include "foundation/image/basic_image.hpp"
#include "foundation/util/metadata.hpp"
#include "foundation/util/progress_monitors.hpp"
#include "tests/support/pictures.hpp"
#include "tests/support/stand_in_recognizer.hpp"

#include <gtest/gtest.h>

namespace {

// Answers how often it was asked.
class CountingRecognizer : public test_support::StandInRecognizer<>
{
public:
	const ocr::SingleBlobResult& answer_to(const common::Image& /*cell*/) override
	{
		answer.alternatives = {{.proba = 0.9, .value = std::u16string(1, static_cast<char16_t>(u'0' + ++nb_calls))}};
		return answer;
	}

	int nb_calls = 0;

private:
	ocr::BasicSingleBlobResult answer;
};

TEST(RememberingRecognizer, AsksOnceForEqualCells)
{
	const common::BasicImage cell = test_support::make_random_image(common::ImageKind::bitonal, 20, 30, 1);
	const common::BasicImage other = test_support::make_random_image(common::ImageKind::bitonal, 20, 30, 2);
	ocr::RememberingRecognizer recognizer(std::make_shared<CountingRecognizer>());
	common::DummyProgressMonitor monitor;
	ocr::MetaData metadata;
	const auto read = [&](const common::Image& image, int nb_atoms, bool accept_rotated) {
		const ocr::SingleBlobResult& answer = recognizer.recognize(image, nb_atoms, monitor, metadata, accept_rotated, nullptr, nullptr);
		return answer.get_value(answer.get_first_alternative());
	};
	EXPECT_EQ(read(cell, 1, false), u"1");
	EXPECT_EQ(read(other, 1, false), u"2");
	EXPECT_EQ(read(cell, 2, false), u"3");
	EXPECT_EQ(read(cell, 1, true), u"4");
	EXPECT_EQ(read(common::BasicImage(cell), 1, false), u"1");
	EXPECT_EQ(read(other, 1, false), u"2");
	recognizer.set_text_direction(common::TextDirection::vertical);
	EXPECT_EQ(read(cell, 1, false), u"5");
}

}
