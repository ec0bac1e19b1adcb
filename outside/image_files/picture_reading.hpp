#pragma once

#include "pix_owner.hpp"

PixOwner read_picture(const char* path); // of any format; null when it can't be read
