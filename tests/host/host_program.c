/* A host in plain C: it opens the library at run time and knows nothing but its header. */

#include "asian_ocr/asian_ocr.h"

#include <dlfcn.h>
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

static int nb_failures = 0;

static void check(int holds, const char* what)
{
	if (!holds) {
		fprintf(stderr, "failed: %s\n", what);
		++nb_failures;
	}
}
#define CHECK(condition) check(condition, #condition)

static void* library;

static void* find(const char* name)
{
	void* function = dlsym(library, name);
	check(function != NULL, name);
	if (function == NULL)
		exit(1);
	return function;
}
#define FIND(name) __typeof__(&name) name##_ = (__typeof__(&name))find(#name)

/* Each block carries a mark in front, so that a foreign one shows. */
static const uint64_t mark = 0x6f6e65206f66206fULL;
static const size_t mark_size = 16; /* keeps the alignment */
static long nb_blocks = 0;
static long nb_mallocs = 0;

static void* count_malloc(size_t size, void* (*runtime_malloc)(size_t))
{
	char* block = runtime_malloc(size + mark_size);
	if (block == NULL)
		return NULL;
	memcpy(block, &mark, sizeof mark);
	++nb_blocks;
	++nb_mallocs;
	return block + mark_size;
}

static void count_free(void* block, void (*runtime_free)(void*))
{
	char* start = (char*)block - mark_size;
	if (memcmp(start, &mark, sizeof mark) != 0) {
		fprintf(stderr, "failed: the library frees a block that it did not get here\n");
		exit(1);
	}
	memset(start, 0, sizeof mark);
	--nb_blocks;
	runtime_free(start);
}

/* Functions of the host's own, as C++ names them: release(void*) and allocate(unsigned long). No library may take them for one of its own. */
void host_release(void* block) __asm__("_Z7releasePv");
void* host_allocate(size_t size) __asm__("_Z8allocatem");

void host_release(void* block)
{
	(void)block;
	CHECK(!"the library calls a function of the host");
}

void* host_allocate(size_t size)
{
	(void)size;
	CHECK(!"the library calls a function of the host");
	return NULL;
}

static int never_called(void* context, int step, int value, int last)
{
	(void)context;
	(void)step;
	(void)value;
	(void)last;
	return 0;
}

static void use_the_library(void)
{
	FIND(asian_create_engine);
	FIND(asian_clone_engine);
	FIND(asian_close);
	FIND(asian_get_last_error);
	FIND(asian_create_ressources_manager);
	FIND(asian_delete_ressources_manager);
	FIND(asian_read);
	FIND(asian_create_ocr_result);
	FIND(asian_delete_ocr_result);
	FIND(asian_get_first_page);
	FIND(asian_get_version_number);
	FIND(asian_get_sha);

	CHECK(strcmp(asian_get_version_number_(), "version of library: 16.1.8.9") == 0);
	CHECK(strlen(asian_get_sha_()) == strlen("git sha: ") + 40);

	/* Each failure leaves a handle that tells its text. */
	const char* search_path[] = {"/nowhere", "/usr"};
	const struct
	{
		const char* file;
		int code;
		const char* text;
	} failures[] = {
		{"missing.xml", ASIAN_ENGINE_FAILED, "error while searching for file in search path"},
		{"lib", ASIAN_ENGINE_FILE_EXTENSION, "is not supported, supported extensions are 'bin' and 'xml'"},
		{"\xFF.xml", ASIAN_ENGINE_FAILED, "does not fit with utf8 norm"},
	};
	RessourcesManagerHandle* ressources = asian_create_ressources_manager_();
	for (size_t i = 0; i < sizeof failures / sizeof *failures; ++i) {
		EngineHandle* engine = NULL;
		const int code = asian_create_engine_(&engine, failures[i].file, search_path, search_path + 2, true, ressources);
		check(code == failures[i].code, failures[i].file);
		check(strstr(asian_get_last_error_(engine), failures[i].text) != NULL, asian_get_last_error_(engine));

		EngineHandle* clone = NULL;
		CHECK(asian_clone_engine_(engine, &clone) == ASIAN_OK);
		const uint8_t pixel = 0;
		ResultHandle* result = asian_create_ocr_result_();
		CHECK(asian_read_(clone, result, &pixel, 1, 1, 1, 2, 300, 300, NULL, never_called, NULL, 0, 100) == ASIAN_READ_FAILED);
		CHECK(asian_get_first_page_(result) == -1);
		asian_delete_ressources_manager_((RessourcesManagerHandle*)result); /* either function deletes both kinds */
		asian_close_(clone);
		asian_close_(engine);
	}
	asian_delete_ocr_result_((ResultHandle*)ressources);

	asian_close_(NULL);
	asian_delete_ocr_result_(NULL);
	asian_delete_ressources_manager_(NULL);
}

/* How often the host may still be told of the progress before it cancels. */
static int count_down(void* context, int step, int value, int last)
{
	int* nb_left = context;
	CHECK(step == 1 && value >= 0 && value <= last && last == 100);
	return --*nb_left;
}

/* The first line of the page without its spaces, as far as there is room. */
static void get_first_line(ResultHandle* result, uint16_t* text, const uint16_t* end)
{
	FIND(asian_get_first_page);
	FIND(asian_get_first_text_zone);
	FIND(asian_get_first_line);
	FIND(asian_get_first_word);
	FIND(asian_get_next_word);
	FIND(asian_get_first_blob);
	FIND(asian_get_next_blob);
	FIND(asian_get_blob_value);

	text[0] = 0;
	const int line = asian_get_first_line_(result, asian_get_first_text_zone_(result, asian_get_first_page_(result)));
	for (int word = asian_get_first_word_(result, line); word != -1; word = asian_get_next_word_(result, word))
		for (int blob = asian_get_first_blob_(result, word); blob != -1; blob = asian_get_next_blob_(result, blob)) {
			if (asian_get_blob_value_(result, blob, text, (int)(end - text)) != ASIAN_OK)
				return;
			while (*text != 0)
				++text;
		}
}

static EngineHandle* open_engine(const char* file)
{
	FIND(asian_create_engine);
	FIND(asian_get_last_error);
	const char* search_path[] = {ASIAN_OCR_HOST, ASIAN_OCR_DATA "/ja"};
	EngineHandle* engine = NULL;
	const int code = asian_create_engine_(&engine, file, search_path, search_path + 2, true, NULL);
	check(code == ASIAN_OK, asian_get_last_error_(engine));
	return engine;
}

static void read_a_page(void)
{
	FIND(asian_clone_engine);
	FIND(asian_close);
	FIND(asian_get_last_error);
	FIND(asian_read_from_file);
	FIND(asian_create_ocr_result);
	FIND(asian_delete_ocr_result);

	EngineHandle* engine = open_engine("engine.bin");
	EngineHandle* clone = NULL;
	CHECK(asian_clone_engine_(engine, &clone) == ASIAN_OK);

	ResultHandle* result = asian_create_ocr_result_();
	int nb_left = 5;
	CHECK(asian_read_from_file_(engine, result, ASIAN_OCR_SAMPLES "/ja.png", count_down, &nb_left, 0, 100) == ASIAN_READ_FAILED);
	CHECK(strcmp(asian_get_last_error_(engine), "Processing has been canceled") == 0);

	EngineHandle* engines[] = {engine, clone};
	for (size_t i = 0; i < sizeof engines / sizeof *engines; ++i) {
		const uint16_t expected[] = {0x671D, 0x65E9, 0x304F, 0x8D77, 0x304D, 0x3066}; /* the page begins with "got up early" */
		uint16_t text[64];
		nb_left = 1000;
		CHECK(asian_read_from_file_(engines[i], result, ASIAN_OCR_SAMPLES "/ja.png", count_down, &nb_left, 0, 100) == ASIAN_OK);
		get_first_line(result, text, text + sizeof text / sizeof *text);
		CHECK(memcmp(text, expected, sizeof expected) == 0);
		asian_close_(engines[i]);
	}
	asian_delete_ocr_result_(result);
}

/* Latin letters, each pixel of which is a square of the page. */
static const char* const picture[] = {
	"                                          ",
	"  ##### #   # #####    ##### ### #   #####",
	"    #   #   # #        #      #  #   #    ",
	"    #   #   # #        #      #  #   #    ",
	"    #   ##### ####     ####   #  #   #### ",
	"    #   #   # #        #      #  #   #    ",
	"    #   #   # #        #      #  #   #    ",
	"    #   #   # #####    #     ### ### #####",
	"                                          ",
};

enum
{
	SQUARE = 6,
	WIDTH = 42 * SQUARE,
	HEIGHT = 9 * SQUARE
};

static void read_latin_letters(void)
{
	FIND(asian_close);
	FIND(asian_read);
	FIND(asian_create_ocr_result);
	FIND(asian_delete_ocr_result);
	FIND(asian_set_zorv_ressources);

	EngineHandle* engine = open_engine("latin.xml");
	static uint8_t page[HEIGHT][WIDTH];
	memset(page, 255, sizeof page);
	for (int y = 0; y < HEIGHT; ++y)
		for (int x = 0; x < WIDTH; ++x)
			if (picture[y / SQUARE][x / SQUARE] == '#')
				page[y][x] = 0;
	ResultHandle* result = asian_create_ocr_result_();
	CHECK(asian_read_(engine, result, page, WIDTH, HEIGHT, WIDTH, 2, 300, 300, NULL, never_called, NULL, 0, 100) == ASIAN_OK);
	const uint16_t expected[] = {'T', 'H', 'E', 'F', 'I', 'L', 'E', 0};
	uint16_t text[64];
	get_first_line(result, text, text + sizeof text / sizeof *text);
	CHECK(memcmp(text, expected, sizeof expected) == 0);
	asian_delete_ocr_result_(result);

	const AsianZorvFunctions no_functions = {0};
	CHECK(asian_set_zorv_ressources_(engine, &no_functions, NULL, NULL) == ASIAN_HOST_FUNCTION_MISSING);
	asian_close_(engine);
}

static void open_the_recognizer(void)
{
	FIND(load_kalvane_libraries);
	FIND(close_kalvane_libraries);
	CHECK(load_kalvane_libraries_(NULL, NULL) == ASIAN_OK);
	CHECK(close_kalvane_libraries_() == ASIAN_OK);
}

int main(void)
{
	library = dlopen(ASIAN_OCR_LIBRARY, RTLD_NOW | RTLD_LOCAL);
	if (library == NULL) {
		fprintf(stderr, "%s\n", dlerror());
		return 1;
	}
	FIND(asian_redefine_malloc);
	FIND(asian_redefine_free);
	asian_redefine_malloc_(count_malloc);
	asian_redefine_free_(count_free);
	use_the_library();
	read_a_page();
	read_latin_letters();
	open_the_recognizer();
	CHECK(nb_mallocs > 0);
	dlclose(library);
	CHECK(nb_blocks == 0);

	/* A host that loads it again begins anew. */
	const char* names[] = {"libasian_ocr.so", "libuzorvprepro16.so", "libThirdPartyImageIO.so", "libuzorvocr16.so", "libtobrimax.so"};
	for (size_t i = 0; i < sizeof names / sizeof *names; ++i)
		check(dlopen(names[i], RTLD_NOW | RTLD_NOLOAD) == NULL, names[i]);
	return nb_failures == 0 ? 0 : 1;
}
