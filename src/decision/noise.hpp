#pragma once

namespace common {
class Image;
}

namespace ocr {

bool is_noise(const common::Image& bitonal_image); // black pixels scattered by chance, not strokes

}
