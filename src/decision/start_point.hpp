#pragma once

#include <compare>
#include <cstdint>
#include <iosfwd>
#include <optional>
#include <vector>

namespace ocr {

// An atom of the current line. The ids are those of the segmented text.
struct SortedAtom
{
	std::int32_t word = -1;
	std::int32_t atom = -1;
	bool is_beginning_of_word = false;
};

// Where a character cell may begin. The order is that of the line.
struct StartPointKey
{
	std::int32_t atom = 0;                     // index into the sorted atoms
	std::optional<std::int32_t> first_pixel{}; // along the line, when the cell begins inside the atom: behind a cut

	auto operator<=>(const StartPointKey&) const = default;
};

// The blobs that begin at one place of the line, and those that end there.
struct StartPoint
{
	StartPointKey key{};
	bool skip_growing = false;                  // another engine's reading of the cell will do
	std::int32_t next_blob_id = -1;             // the newest blob that begins here; older ones are its alternatives
	std::vector<std::int32_t> previous_blobs{}; // each has next_blob_id as its next blob
};

std::ostream& operator<<(std::ostream& out, const StartPoint& start); // for the debug log

}
