#pragma once

#include "lexicon/body_reader.hpp"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace DictionaryQuery {

// A compiled regular expression. One that is no valid expression matches nothing.
class RegexpMatcher
{
public:
	explicit RegexpMatcher(std::string_view pattern);
	RegexpMatcher(RegexpMatcher&&) noexcept;
	RegexpMatcher& operator=(RegexpMatcher&&) noexcept;
	~RegexpMatcher();

	bool matches(std::string_view text) const; // the whole of it

private:
	struct Expression;
	std::unique_ptr<Expression> expression_;
};

struct RegexpRecord
{
	RegexpMatcher matcher;
	std::string result;
	std::uint16_t id = 0;
};

std::vector<RegexpRecord> load_regexps(lexicon::BodyReader& body);

}
