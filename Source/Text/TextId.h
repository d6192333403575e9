#pragma once
#include "Base/Types.h"

// Strings whose ids the tables of this room count from. A table without ids of its own takes a block here, so
// that two tables never share one; 26510 to 27099 and 28250 to 30899 are free.

constexpr u32 TEXT_NONE = 100298;  // in place of an id: no text

enum EText : u32 {  // strings that code puts together with others
    TEXT_EMPTY = 1,
    TEXT_LINE_BREAK = 2,
    TEXT_UNKNOWN = 3,
    TEXT_NUMBER = 4,
    TEXT_NEGATIVE_NUMBER = 5,  // shows 7 as -7
    TEXT_PARAGRAPH = 7,
    TEXT_LITERAL = 8,  // any plain text
    TEXT_LIST_SEPARATOR = 9,
    TEXT_FEMALE = 10,  // behind a text: whom it is about
    TEXT_MALE = 11,
    TEXT_OK = 23,
    TEXT_CANCEL = 24,
    TEXT_YES = 25,
    TEXT_NO = 26,
    TEXT_BACK = 27,
    TEXT_NEXT = 28,
    TEXT_SUBMIT = 31,
};

constexpr u32 TEXT_LANGUAGE_NAMES = 25400;        // + language, 18
constexpr u32 TEXT_KEYS = 25420;                  // + key, 117
constexpr u32 TEXT_COMMANDS = 25540;              // + command - CONST_KEY_FIRST, 190
constexpr u32 TEXT_COMMAND_DESCRIPTIONS = 25730;  // the same for those before CONST_KEY_TERM, 170
constexpr u32 TEXT_CHAPTERS = 25930;              // + chapter, 6
constexpr u32 TEXT_CHAPTER_INFOS = 25936;
constexpr u32 TEXT_CHAPTER_LISTS = 25942;
constexpr u32 TEXT_WEEKDAYS = 25950;  // from Sunday, 7
constexpr u32 TEXT_MONTHS = 25960;    // 12
constexpr u32 TEXT_CLOCK = 25975;
constexpr u32 TEXT_CLOCK_AM = 25976;
constexpr u32 TEXT_CLOCK_PM = 25977;
constexpr u32 TEXT_MISSIONS = 26000;            // names and descriptions, 200
constexpr u32 TEXT_CHAT_FILTER_LEVELS = 26400;  // 3
constexpr u32 TEXT_ELEMENTS = 26410;            // + element, 41
constexpr u32 TEXT_PROFESSIONS = 26480;         // + profession, 11
constexpr u32 TEXT_PROFESSION_ABBREVS = 26495;
constexpr u32 TEXT_ATTRIBS = 27100;  // + 2 x attribute: name and description, 51
constexpr u32 TEXT_SKILLS = 27260;   // names, short and full descriptions, 76
constexpr u32 TEXT_TITLE_WITH_POINTS = 27490;
constexpr u32 TEXT_TO_WEBSITE = 27495;
constexpr u32 TEXT_CREATE_CHARACTER = 60100;      // on the button
constexpr u32 TEXT_CREATE_CAMPAIGN = 60101;       // the first step of it
constexpr u32 TEXT_BOOK_COVER = 61200;            // of the Tales of the Hollow
constexpr u32 TEXT_FEATS = 61560;                 // + feat, 13
constexpr u32 TEXT_CREDITS = 61580;               // 20
constexpr u32 TEXT_LANGUAGE_SHORT_NAMES = 57796;  // + language, 11; then that of LANG_PSEUDO
