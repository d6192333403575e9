/*
 * Checks a line of chat in two separate steps. GmChatTextSanitize copies it, looks up the class of
 * each character in a table of ranges and gathers what is wrong as flags. ConstFilterChatText
 * changes a text in place: it cuts it into runs of letters and masks those that equal a listed
 * word.
 */
#include "Net/GmChatText.h"

#include <algorithm>
#include <string_view>

#include "Base/Assert.h"
#include "Base/Str.h"
#include "Net/NetConst.h"

namespace {

// ---- Characters ----

constexpr u32 EVERYWHERE = ~0u;
constexpr u32 KOREA = 1u << TERRITORY_KOREA;
constexpr u32 EAST_ASIA = 1u << TERRITORY_CHT | 1u << TERRITORY_JAPAN | 1u << TERRITORY_CHS | 1u << TERRITORY_CHINA;

struct CharClass {
    char16_t first, last;
    u32 territories;
};
// Must stay sorted and free of overlaps, because GetTerritoriesOf searches it by halves.
constexpr CharClass s_classes[] = {
    // All that stands between them is of no class.
    {0x0020, 0x007E, EVERYWHERE},  // Latin, with digits and signs
    {0x00A0, 0x052F, EVERYWHERE},  // more Latin, Greek and Cyrillic
    {0x1100, 0x11FF, KOREA},
    {0x1E00, 0x1FFF, EVERYWHERE},  // more Latin and Greek
    {0x2010, 0x2027, EVERYWHERE},  // signs; direction marks and line ends are left out
    {0x2030, 0x205E, EVERYWHERE},
    {0x2070, 0x2BFF, EVERYWHERE},
    {0x2E80, 0x303F, EAST_ASIA},  // with the punctuation of
                                  // Chinese and Japanese
    {0x3040, 0x312F, EAST_ASIA},
    {0x3130, 0x318F, KOREA},
    {0x3190, 0x9FFF, EAST_ASIA},
    {0xA960, 0xA97F, KOREA},
    {0xAC00, 0xD7FF, KOREA},
    {0xF900, 0xFAFF, EAST_ASIA},
    {0xFF01, 0xFF60, EAST_ASIA},  // wide Latin
    {0xFF61, 0xFF9F, EAST_ASIA},
};

u32 GetTerritoriesOf(char16_t c) {  // 0: of no class
    // Finds the first range that doesn't end before `c`, which may still begin after it: 0x2028
    // finds 0x2030 to 0x205E and so is of no class.
    const auto* const found = std::ranges::lower_bound(s_classes, c, {}, &CharClass::last);
    return found != std::end(s_classes) && c >= found->first ? found->territories : 0;
}

// ---- Words ----

struct FilterWord {
    u32 level;  // from which on it is rejected
    std::u16string_view word;
};
constexpr FilterWord s_words[] = {
    {1, u"asshole"}, {1, u"bitch"}, {1, u"cunt"}, {1, u"fuck"},  {1, u"motherfucker"}, {1, u"whore"},
    {2, u"arse"},    {2, u"ass"},   {2, u"dick"}, {2, u"pussy"}, {2, u"shit"},         {2, u"slut"},
    {3, u"bastard"}, {3, u"crap"},  {3, u"damn"}, {3, u"hell"},  {3, u"piss"},
};

bool IsRejected(std::u16string_view word, u32 level) {
    // Only the text is put into lower case, so the listed words have to be written that way.
    const auto isSame = [](char16_t a, char16_t b) { return CharToLower(a) == b; };
    return std::ranges::any_of(s_words, [&](const FilterWord& filter) {
        // The whole run must match: "class" passes although "ass" is listed.
        return level >= filter.level && std::ranges::equal(word, filter.word, isSame);
    });
}

}  // namespace

u32 GmChatTextSanitize(char16_t* dst, const char16_t* src, u32 maxDstChars, i32 territory, u32 allowAll,
                       u32* failureFlags) {
    ASSERT(dst && src && failureFlags);
    ASSERT(maxDstChars);
    constexpr u32 KNOWN_TERRITORIES = 8;
    // The cast makes a negative territory a large number, so it counts as 0 like other unknown
    // ones and the shift stays in range.
    const u32 bit = 1u << (static_cast<u32>(territory) < KNOWN_TERRITORIES ? territory : 0);
    *failureFlags = 0;
    u32 length = 0;
    while (*src) {
        const bool isPair = (src[0] & 0xFC00) == 0xD800 && (src[1] & 0xFC00) == 0xDC00;  // rare signs and emoji
        const u32 units = isPair ? 2 : 1;
        // Keeps one place for the terminator and never splits a pair: with 4 places, 3 units fit.
        if (length + units >= maxDstChars) {
            *failureFlags |= CHAT_FAILURE_TOO_LONG;
            break;
        }
        const u32 territories = isPair ? EVERYWHERE : GetTerritoriesOf(*src);
        const bool isAllowed = territories && (allowAll || territories & bit);
        if (!isAllowed) *failureFlags |= territories ? CHAT_FAILURE_TERRITORY : CHAT_FAILURE_INVALID;
        for (u32 i = 0; i < units; ++i, ++src)
            dst[length++] = isAllowed ? *src : '#';
    }
    dst[length] = 0;
    return *failureFlags ? NET_ERR_CHAT_TEXT : NET_SUCCESS;
}

void ConstFilterChatText(char16_t* text, u32 level) {
    constexpr u32 LEVELS = 3;
    // Level 0 turns the filter off, and so does one above 3.
    if (!level || level > LEVELS) return;
    for (char16_t* at = text; *at;) {
        char16_t* const word = at;
        while (CharIsLetter(*at))
            ++at;
        // Steps over a single character that is no letter; otherwise the loop would stand still.
        if (at == word)
            ++at;
        else if (IsRejected({word, at}, level))
            std::fill(word, at, u'*');
    }
}
