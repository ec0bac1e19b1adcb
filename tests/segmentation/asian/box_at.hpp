#pragma once

#include "foundation/image/box.hpp"

namespace test_support {

inline common::Box box_at(double left, double top, double width = 10.0, double height = 10.0)
{
	return {left + width, top + height, left, top};
}

}
