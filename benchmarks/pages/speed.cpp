/*
 * Measures what reading a page costs in memory, by length and by threads, and prints it. One
 * printed page serves all three measurements, and the time for a page is what the reader itself
 * reports, while pages a second come from the wall clock. Each thread gets a clone of the reader,
 * so that none is shared between them.
 */
#include "benchmarks/pages/speed.hpp"

#include <malloc.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <thread>

namespace pages {

namespace {

using common::BasicImage;

double get_used_megabytes()
{
	// Large blocks that malloc maps on their own are missing from uordblks, so hblkhd is added.
	const struct mallinfo2 memory = mallinfo2();
	return static_cast<double>(memory.uordblks + memory.hblkhd) / 1e6;
}

// The page so many times below itself
BasicImage repeat(const BasicImage& page, std::int32_t count)
{
	BasicImage repeated(count * page.get_height(), page.get_width(), page.get_type());
	// Copies a whole page at once, which needs its rows to lie one after another and both images
	// to have the same bytes per line.
	for (std::int32_t i = 0; i < count; ++i)
		std::memcpy(repeated.get_row(i * page.get_height()), page.get_data(),
			static_cast<std::size_t>(page.get_height()) * static_cast<std::size_t>(page.get_bytes_per_line()));
	return repeated;
}

struct Throughput
{
	double pages_per_second = 0.0;
	double milliseconds_per_page = 0.0; // on a core, however busy the machine is
};

Throughput read_for_a_while(const std::vector<PageReader>& readers, const BasicImage& page)
{
	constexpr std::chrono::seconds duration(3);
	std::atomic<int> nb_pages = 0;
	std::atomic<double> milliseconds = 0.0;
	const auto start = std::chrono::steady_clock::now();
	{
		// The threads join at the end of this block, so the time below includes the pages that
		// were still being read when the duration ran out. With 60 pages in 3.2 seconds that is
		// 18.75 a second, not 20.
		std::vector<std::jthread> threads;
		threads.reserve(readers.size());
		for (const PageReader& reader : readers)
			threads.emplace_back([&] {
				for (; std::chrono::steady_clock::now() - start < duration; ++nb_pages)
					milliseconds += reader.read(page, Spaces::none).milliseconds;
			});
	}
	const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;
	return {nb_pages / seconds.count(), milliseconds / nb_pages};
}

void measure_memory(const PageReader& reader, const BasicImage& page)
{
	// Counts all that the process holds by now, the page included. The clone must still be alive
	// at the second look, or its share would be gone.
	const double loaded = get_used_megabytes();
	const PageReader clone = reader.clone();
	clone.read(page, Spaces::none);
	std::printf("  memory: %.1f MB loaded, %.1f MB more for a clone that has read a page\n", loaded, get_used_megabytes() - loaded);
}

void measure_lengths(const PageReader& reader, const BookPage& page)
{
	// If the time grows in step with the text, the time for each character stays level. A page of
	// 600 characters goes up to 4800.
	for (const std::int32_t length : {1, 2, 4, 8}) {
		const double milliseconds = reader.read(repeat(page.image, length), Spaces::none).milliseconds;
		const std::size_t nb_characters = page.text.size() * static_cast<std::size_t>(length);
		std::printf(
			"  %5zu characters: %.0f ms, %.3f each\n", nb_characters, milliseconds, milliseconds / static_cast<double>(nb_characters));
	}
}

void measure_threads(const PageReader& reader, const BasicImage& page, unsigned nb_threads)
{
	std::vector<PageReader> readers;
	for (const unsigned nb_readers : {1U, nb_threads}) {
		// The first clone is kept for the second round, which only adds those that it lacks.
		while (readers.size() < nb_readers)
			readers.push_back(reader.clone());
		const Throughput throughput = read_for_a_while(readers, page);
		std::printf("  threads: %u, pages a second: %.1f, time on a core for each: %.0f ms\n", nb_readers, throughput.pages_per_second,
			throughput.milliseconds_per_page);
	}
}

}

void measure_speed(const PageReader& reader, const BookPrinter& printer, const PageStyle& style, unsigned nb_threads)
{
	const BookPage page = printer.print(0, style);
	std::printf("%s\n", style.language.folder);
	measure_memory(reader, page.image);
	measure_lengths(reader, page);
	measure_threads(reader, page.image, nb_threads);
	std::fflush(stdout);
}

}
