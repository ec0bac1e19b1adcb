#pragma once

#include <iosfwd>
#include <string>
#include <vector>

namespace ocr_asian {

// Values to be printed as a bar chart, as text.
struct ValueHistogram
{
	std::string title;
	std::string axis_label; // of the values
	std::vector<double> values;
};

std::ostream& operator<<(std::ostream& out, const ValueHistogram& histogram);

}
