/*
 * Compressed word lists: compiles them out of text files, loads them and answers what they hold.
 *
 * Texts and paths coming in are zero-terminated UTF-8. Words and characters going out are UTF-16 units, other texts UTF-8.
 * Functions that compile, load or write answer 1, or 0 for a failure, and lex_getLastError then tells why. A query answers 0, -1,
 * null or an empty list when there is nothing to find, and also when it fails, for lack of memory for instance.
 * Objects that a function makes belong to the caller and outlive the lexicon; each has a function that frees it.
 * Only one thread at a time may call these functions.
 */
#ifndef ASIAN_OCR_LEXICON_H
#define ASIAN_OCR_LEXICON_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

typedef struct LexHandle LexHandle; /* a loaded lexicon */
typedef struct LexWordList LexWordList;
typedef struct LexCharList LexCharList;
typedef struct LexLeafList LexLeafList;
typedef struct LexDivisionList LexDivisionList;

/* A place in the lexicon: the characters from the start of a word up to here. */
typedef struct LexNextNodeRecord
{
	uint32_t node[2];
	uint16_t label;
	uint16_t unused;
} LexNextNodeRecord;

/* ---- Making and loading lexicons ---- */

/*
 * Compiles a source file into a lexicon file. The source is a text in UTF-8: first the rules by which a text may differ from
 * the words, each on a line as "$ capitalize", then the words, one a line.
 *
 *     capitalize         capitals for small letters: the first one, or all
 *     capitalize_turkic  the same with the capitals of Turkish
 *     accent             capital vowels without their accents
 *     compound:3         words made of up to three parts: "haus-" and "-tur" make "haustur"
 *     prefix_affix       "anti-" and "war" make "antiwar", "govern" and "-ment" make "government"
 *     special_char       '|' for 'l' or 'I'
 *
 * `version_file` holds any text with the number of the lexicon between two '*', as "*1234*".
 * `compress_twice`: 0 makes a file that loads faster, another value a smaller one.
 * `already_sorted`: 1 when the words come in the order of their bytes, each once.
 * `regexps`, or null: a file with a regular expression, a result and a number from 0 to 255 on each line.
 * `attributes`, or null: a file with the attributes of the words and their values, as "#gender: masculine, feminine". The words then
 * have leaves: they stand in the source under lines as "# gender : feminine", which together give a value to each attribute.
 */
int32_t lex_build(const char* source, const char* output, const char* version_file, uint32_t compress_twice, uint8_t already_sorted,
	const char* regexps, const char* attributes);

/* Compiles a source and loads it, without a file. */
int32_t lex_buildAndLoad(LexHandle** handle, const char* source, uint8_t already_sorted, const char* regexps, const char* attributes);

/* `with_leaves` must not be 0 for a lexicon that was compiled with attributes, and 0 for others. */
int32_t lex_load(const char* path, uint32_t with_leaves, LexHandle** handle);

void lex_close(LexHandle* handle); /* null does nothing */

uint32_t lex_getIdentifier(LexHandle* handle); /* the number of the version file; 0xFFFFFFFF without a file */

/* The text of the last failure, empty before the first. It holds until the next one; success leaves it. */
const char* lex_getLastError(void);

/*
 * Writes the rules and words of a lexicon as a source file. With leaves, each word stands under lines of its own, which lex_build refuses:
 * lex_mergeSourceFiles, given this file twice, puts them in order.
 */
int32_t lex_uncompile(LexHandle* handle, const char* output);

/*
 * Joins two sources with the same rules and attributes: the words of each leaf come together, sorted and without repetition.
 * `attributes` is an empty file for sources without.
 */
int32_t lex_mergeSourceFiles(const char* attributes, const char* first_source, const char* second_source, const char* output);

/* ---- Looking up words ---- */

/*
 * Looks for a word by the rules of the lexicon.
 * `list` null: answers 1 when it is found. `list` not null: stores the stored spellings that the word can stand for, and answers their number.
 * `code` gets 0 for a word that is not found, 2 after a compound word was tried, 3 after a prefix or an affix, else 1.
 * When the rules need no search, it stays as it is.
 */
int32_t lex_find(LexHandle* handle, const char* word, uint32_t* code, LexWordList** list);

int32_t lex_find_fast(LexHandle* handle, const char* word); /* 1 when the word is stored just so; the rules play no part */

/*
 * Stores the words that differ from this one by at most so many bytes put in, left out or replaced, and answers their number.
 * The time grows about tenfold with each further byte. Not for a lexicon with leaves.
 */
int32_t lex_find_max_distance(LexHandle* handle, const char* word, uint32_t max_distance, LexWordList** list);

/*
 * Stores a copy of a word, with a zero at its end, to be freed with lex_deleteWord. Answers its length, which includes a zero of the list's
 * own in the lists of direct lookups and of lex_find_max_distance; -1 outside the list. `n` starts at 0.
 */
int32_t lex_getNthWord(const LexWordList* list, int32_t n, uint16_t** word);

void lex_deleteList(LexWordList* list);

/* ---- Going on from a prefix ---- */

/* Stores the characters that can follow the prefix, each once, in their order, and answers their number. */
int32_t lex_prefix(LexHandle* handle, LexCharList** list, const char* prefix);
uint16_t lex_getNextChar(LexCharList* list); /* one after the other, then 0 */
void lex_deleteListNextChars(LexCharList* list);

/* The same into an array of the caller's, with a 0 at its end. Looks at no more than `capacity` - 1 characters. */
int32_t lex_prefixStaticArray(LexHandle* handle, const char* prefix, uint16_t* array, int32_t capacity);

/* Stores the place where all words begin and answers 1; -1 when `nb_records` is below 1. */
int32_t lex_getFirstNode(LexHandle* handle, LexNextNodeRecord* record, int32_t nb_records);

/* Stores the places to which a character leads, by the rules there may be several, and answers their number. */
int32_t lex_getNextNode(LexHandle* handle, const LexNextNodeRecord* from, uint16_t character, LexNextNodeRecord* array, int32_t capacity);

/* 1: nothing follows; 2: a word ends here and others go on; 0: no word ends here. */
int32_t lex_isLastNode(LexHandle* handle, const LexNextNodeRecord* record);

uint16_t lex_dicoValue(LexHandle* handle, const LexNextNodeRecord* record); /* the character that the lexicon holds here */

/* ---- Leaves: they alone tell whether a word is in such a lexicon, where lex_find finds none ---- */

int32_t lex_getLeafArray(LexHandle* handle, const char* word, LexLeafList** list); /* answers the number of leaves */
int32_t lex_nbLeaves(LexHandle* handle, const char* word);

/* The value of an attribute for a leaf of the list, to be freed with lex_deleteChar; empty when it has none, null outside the list. */
char* lex_getAttributeValue(LexHandle* handle, const LexLeafList* leaves, int32_t index, const char* attribute);

/* The number of that value, from 0 on; -1 when there is none, 0 outside the list. The attribute is given by its number. */
int32_t lex_getIndexAttributeValue(LexHandle* handle, const LexLeafList* leaves, int32_t index, uint32_t attribute);

void lex_deleteLeaves(LexLeafList* leaves);

/* ---- Texts ---- */

/* Finds all ways to cut a text into two or more words, and answers their number. It can grow exponentially with the text. */
int32_t lex_divide(LexHandle* handle, LexDivisionList** list, const char* text);

/* The words of one way with spaces between them, the last way first; then an empty text. */
void lex_getNextDivision(LexDivisionList* list, char* buffer);

void lex_deleteWordsDivided(LexDivisionList* list);

/* The number of the first regular expression that matches the whole text, and its result; -1 when none does. */
int32_t lex_matchRegExp(LexHandle* handle, const char* text, char* result);

/* ---- Memory ---- */

void lex_deleteChar(void* text);
void lex_deleteWord(void* word);

#ifdef __cplusplus
}
#endif

#endif
