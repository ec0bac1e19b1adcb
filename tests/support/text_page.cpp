#include "tests/support/text_page.hpp"

#include "foundation/image/image_conversion.hpp"
#include "foundation/image/image_measurements.hpp"
#include "foundation/text/unicode_classes.hpp"
#include "foundation/util/rounding.hpp"
#include "foundation/util/text_error.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <optional>
#include <random>

namespace test_support {

namespace {

using common::BasicImage;
using common::BasicPoint;
using common::ImageKind;
using sample::TextFlow;

constexpr double ascent = 0.88; // of the em, above the base line
constexpr int black_threshold = 127;

BasicImage make_white(std::int32_t width, std::int32_t height)
{
	BasicImage white(height, width, ImageKind::grey);
	white.clear_to_white();
	return white;
}

std::uint8_t to_grey(double value)
{
	return static_cast<std::uint8_t>(std::clamp(value + 0.5, 0.0, 255.0));
}

// What lies between the pixels is blended, what lies outside is white.
double sample_at(const BasicImage& image, double x, double y)
{
	const auto left = static_cast<std::int32_t>(std::floor(x));
	const auto top = static_cast<std::int32_t>(std::floor(y));
	const auto grey_at = [&](std::int32_t column, std::int32_t row) {
		const bool is_inside = column >= 0 && row >= 0 && column < image.get_width() && row < image.get_height();
		return is_inside ? image.get_row(row)[column] : 255.0;
	};
	const double upper = std::lerp(grey_at(left, top), grey_at(left + 1, top), x - left);
	const double lower = std::lerp(grey_at(left, top + 1), grey_at(left + 1, top + 1), x - left);
	return std::lerp(upper, lower, y - top);
}

// Clockwise around the middle of the page.
BasicImage turn(const BasicImage& page, double degrees)
{
	if (degrees == 0.0)
		return page;
	const double angle = degrees * std::numbers::pi / 180.0;
	const double middle_x = page.get_width() / 2.0;
	const double middle_y = page.get_height() / 2.0;
	BasicImage turned = make_white(page.get_width(), page.get_height());
	for (std::int32_t y = 0; y < page.get_height(); ++y) {
		for (std::int32_t x = 0; x < page.get_width(); ++x) {
			const double dx = x - middle_x;
			const double dy = y - middle_y;
			turned.get_row(y)[x] = to_grey(sample_at(
				page, middle_x + dx * std::cos(angle) + dy * std::sin(angle), middle_y + dy * std::cos(angle) - dx * std::sin(angle)));
		}
	}
	return turned;
}

// By a bell curve that is `sigma` pixels wide.
void blur_rows(BasicImage& image, double sigma)
{
	const auto reach = static_cast<std::int32_t>(std::ceil(3.0 * sigma));
	std::vector<double> weights;
	for (std::int32_t i = -reach; i <= reach; ++i)
		weights.push_back(std::exp(-i * i / (2.0 * sigma * sigma)));
	const double sum = std::accumulate(weights.begin(), weights.end(), 0.0);

	std::vector<double> padded(static_cast<std::size_t>(image.get_width() + 2 * reach), 255.0);
	for (std::int32_t y = 0; y < image.get_height(); ++y) {
		std::uint8_t* row = image.get_row(y);
		std::copy_n(row, image.get_width(), padded.begin() + reach);
		for (std::int32_t x = 0; x < image.get_width(); ++x)
			row[x] = to_grey(std::inner_product(weights.begin(), weights.end(), padded.begin() + x, 0.0) / sum);
	}
}

void add_noise(BasicImage& image, double sigma)
{
	std::mt19937 random(1);
	std::normal_distribution<double> noise(0.0, sigma);
	std::uint8_t* pixels = image.get_data();
	std::transform(pixels, pixels + std::ptrdiff_t{image.get_width()} * image.get_height(), pixels,
		[&](std::uint8_t grey) { return to_grey(grey + noise(random)); });
}

}

StyleRenderer::StyleRenderer(const TextStyle& its_style) : style(its_style), renderer(sample::find_font(style.font), style.pixels_per_em)
{
	if (!style.latin_font.empty())
		latin_renderer.emplace(sample::find_font(style.latin_font), style.pixels_per_em);
}

bool StyleRenderer::is_latin(char16_t character) const
{
	return latin_renderer && character != 0 && common::is_in_latin_blocks(character);
}

bool StyleRenderer::has_glyph(char16_t character) const
{
	return (is_latin(character) ? *latin_renderer : renderer).has_glyph(character);
}

sample::Glyph StyleRenderer::render(char16_t character, char16_t next)
{
	sample::Glyph glyph;
	if (is_latin(character)) {
		// Fonts tell a blank of another width for columns, where Latin text lies on its side.
		glyph = latin_renderer->render(character, character == u' ' ? TextFlow::lines : style.flow);
		if (is_latin(next))
			glyph.advance += latin_renderer->get_kerning(character, next);
	} else {
		glyph = renderer.render(character, style.flow);
	}
	glyph.advance *= style.letter_spacing;
	return glyph;
}

char16_t get_next(std::u16string_view text, std::size_t i)
{
	return i + 1 < text.size() ? text[i + 1] : u'\0';
}

TextPage::TextPage(std::int32_t width, std::int32_t height) : image(make_white(width, height)) {}

BasicPoint<std::int32_t> TextPage::write(const std::vector<std::u16string>& lines, BasicPoint<std::int32_t> corner, const TextStyle& style)
{
	StyleRenderer renderer(style);
	const double em = style.pixels_per_em;
	for (const std::u16string& line : lines) {
		if (style.flow == TextFlow::lines) {
			write_line(line, {static_cast<double>(corner.x), corner.y + ascent * em}, style.flow, renderer);
			corner.y += common::round_half_away_from_zero(style.line_pitch * em);
		} else {
			write_line(line, {corner.x - em / 2, static_cast<double>(corner.y)}, style.flow, renderer);
			corner.x -= common::round_half_away_from_zero(style.line_pitch * em);
		}
	}
	return corner;
}

void TextPage::write_line(std::u16string_view line, BasicPoint<double> pen, TextFlow flow, StyleRenderer& renderer)
{
	for (std::size_t i = 0; i < line.size(); ++i) {
		const sample::Glyph glyph = renderer.render(line[i], get_next(line, i));
		place(line[i], glyph, {common::round_half_away_from_zero(pen.x), common::round_half_away_from_zero(pen.y)});
		(flow == TextFlow::lines ? pen.x : pen.y) += glyph.advance;
	}
	++nb_lines;
}

void TextPage::place(char16_t character, const sample::Glyph& glyph, BasicPoint<std::int32_t> pen)
{
	BasicImage bitonal = glyph.image;
	bitonal.binarize(black_threshold);
	const std::optional<common::Box> ink = common::find_black_bounding_box(bitonal);
	if (!ink)
		return;
	const std::int32_t left = pen.x + glyph.left;
	const std::int32_t top = pen.y + glyph.top;
	const common::PixelBox covered{left + glyph.image.get_width(), top + glyph.image.get_height(), left, top};
	if (!common::is_inside(covered, common::PixelBox{image.get_width(), image.get_height(), 0, 0}))
		throw common::TextError("the text does not fit on the page");
	for (std::int32_t y = 0; y < glyph.image.get_height(); ++y) {
		const std::uint8_t* source = glyph.image.get_row(y);
		std::uint8_t* row = image.get_row(top + y) + left;
		std::transform(source, source + glyph.image.get_width(), row, row, [](std::uint8_t a, std::uint8_t b) { return std::min(a, b); });
	}
	const common::PixelBox box = common::to_int32(*ink);
	glyphs.push_back({character, nb_lines, {left + box.right, top + box.bottom, left + box.left, top + box.top}});
}

void TextPage::fill(std::u16string_view text, const TextStyle& style, std::int32_t margin)
{
	StyleRenderer renderer(style);
	const bool in_lines = style.flow == TextFlow::lines;
	const double length = (in_lines ? image.get_width() : image.get_height()) - 2.0 * margin;
	const double depth = (in_lines ? image.get_height() : image.get_width()) - 2.0 * margin;
	const auto nb_wanted = static_cast<std::size_t>((depth / style.pixels_per_em - 1.0) / style.line_pitch) + 1;

	std::vector<std::u16string> lines(nb_wanted);
	std::size_t next = 0;
	for (std::u16string& line : lines) {
		double room = length;
		for (;; ++next) {
			const char16_t character = text[next % text.size()];
			if (line.empty() && character == u' ')
				continue;
			room -= renderer.render(character, text[(next + 1) % text.size()]).advance;
			if (room < 0)
				break;
			line += character;
		}
	}
	write(lines, {in_lines ? margin : image.get_width() - margin, margin}, style);
}

void TextPage::add_specks(int count, unsigned seed)
{
	std::mt19937 random(seed);
	const auto draw = [&](std::int32_t below) { return static_cast<std::int32_t>(random() % static_cast<unsigned>(below)); };
	for (int i = 0; i < count; ++i) {
		const std::int32_t width = 1 + draw(3);
		const std::int32_t height = 1 + draw(3);
		const std::int32_t left = draw(image.get_width() - width + 1);
		const std::int32_t top = draw(image.get_height() - height + 1);
		for (std::int32_t y = top; y < top + height; ++y)
			std::fill_n(image.get_row(y) + left, width, std::uint8_t{0});
	}
}

BasicImage TextPage::make_bitonal() const
{
	BasicImage bitonal = image;
	bitonal.binarize(black_threshold);
	return bitonal;
}

std::u16string_view sample_text(common::LanguageTag language)
{
	switch (language) {
	case common::LanguageTag::JAPANESE:
		return u"朝早く起きて窓を開けると、庭の木に小さな鳥が来ていた。去年の春に植えた梅は、もう花が終わっている。"
			   u"「今日は晴れるだろうか」と父が言い、テレビの天気予報を見た。気温は18度、午後から風が強くなるらしい。"
			   u"駅までは歩いて12分かかる。途中のパン屋でコーヒーを買い、図書館で新しい本を3冊借りた。"
			   u"夕方には友人とABCホールの音楽会へ行き、帰りに古い町並みを写真に撮った。";
	case common::LanguageTag::SCHINESE:
		return u"清晨打开窗户，院子里的树上停着几只小鸟。去年春天种下的梅花已经开过了。父亲看着天气预报说：“今天会放晴吗？”"
			   u"气温是18度，下午风会大一些。从家里走到车站要12分钟。路上我在面包店买了一杯咖啡，又到图书馆借了3本新书。"
			   u"傍晚和朋友一起去ABC剧场听音乐会，回来的时候拍了许多老街的照片，觉得这一天过得很有意思。";
	case common::LanguageTag::TCHINESE:
		return u"清晨打開窗戶，院子裡的樹上停著幾隻小鳥。去年春天種下的梅花已經開過了。父親看著天氣預報說：「今天會放晴嗎？」"
			   u"氣溫是18度，下午風會大一些。從家裡走到車站要12分鐘。路上我在麵包店買了一杯咖啡，又到圖書館借了3本新書。"
			   u"傍晚和朋友一起去ABC劇場聽音樂會，回來的時候拍了許多老街的照片，覺得這一天過得很有意思。";
	case common::LanguageTag::KOREAN:
		return u"아침 일찍 일어나 창문을 열었더니 마당의 나무에 작은 새가 앉아 있었다. 지난봄에 심은 매화는 벌써 꽃이 졌다. "
			   u"아버지는 일기 예보를 보며 오늘은 맑을까 하고 말했다. 기온은 18도이고 오후부터 바람이 강해진다고 한다. "
			   u"역까지는 걸어서 12분이 걸린다. 가는 길에 빵집에서 커피를 사고 도서관에서 새 책을 3권 빌렸다. "
			   u"저녁에는 친구와 ABC 극장의 음악회에 갔다가 오래된 거리의 사진을 찍었다. ";
	default:
		throw common::TextError("there is no sample text in this language");
	}
}

BasicImage scan(const BasicImage& page, double degrees, double blur, double noise)
{
	BasicImage scanned = turn(page, degrees);
	if (blur > 0.0) {
		blur_rows(scanned, blur);
		scanned = common::rotate_90_clockwise(scanned);
		blur_rows(scanned, blur);
		scanned = common::rotate_90_counterclockwise(scanned);
	}
	if (noise > 0.0)
		add_noise(scanned, noise);
	return scanned;
}

BasicImage relight(const BasicImage& page, const Tones& tones)
{
	BasicImage image = page;
	for (std::int32_t y = 0; y < image.get_height(); ++y) {
		std::uint8_t* row = image.get_row(y);
		for (std::int32_t x = 0; x < image.get_width(); ++x)
			row[x] = to_grey(std::lerp(tones.ink, tones.paper - tones.shadow * x / image.get_width(), row[x] / 255.0));
	}
	return image;
}

}
