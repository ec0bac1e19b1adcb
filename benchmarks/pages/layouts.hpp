#pragma once

#include "benchmarks/pages/book_page.hpp"
#include "tests/support/page_layout.hpp"

#include <string_view>
#include <vector>

namespace pages {

// A page in columns, in tiers of vertical text, or with a table. They only read well when they are read in order.
struct Layout
{
	std::string_view name;
	test_support::PageLayout page;
};

std::vector<Layout> list_layouts(common::LanguageTag language);

BookPage print(const Layout& layout);
// Turned by so many degrees, blurred and with noise.
BookPage print_scan(const Layout& layout, double degrees);

}
