/*
 * Takes unwanted words out of a chat line in place: first by ConstFilterChatText, then by a word
 * list read from two files. The list is loaded when a line is filtered, at most every five
 * seconds, and stays in s_words in between. Copying a plain name is a separate job that uses none
 * of this state.
 */
#include "Game/Chat/ChatFilter.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Log.h"
#include "Base/Profile.h"
#include "Base/Str.h"
#include "Base/Time.h"
#include "Net/GmChatText.h"
#include "Text/ConstFile.h"

namespace {

struct FilterWord {
    std::u16string text;  // lower case
    bool isSuppressing;   // the whole line; else only the word is masked
    bool isWhole;         // not as a part of other words
};
std::vector<FilterWord> s_words;

constexpr u32 RELOAD_MS = 5000;  // the files may change meanwhile
u32 s_loadMs;
bool s_isLoaded;

void LoadWords() {
    // s_isLoaded is needed because s_loadMs starts at 0: with the clock still below 5000 the first
    // load would be skipped.
    if (s_isLoaded && TimeGetMs() - s_loadMs < RELOAD_MS) return;
    const bool isFirst = !std::exchange(s_isLoaded, true);
    s_loadMs = TimeGetMs();
    s_words.clear();

    const HProfile profile = ProfileCreate();
    char16_t path[FILE_ID_MAX_PATH];
    FileIdToPath(FILE_MESSAGE_OF_THE_DAY, path);
    if (!ProfileAddFile(profile, path) && isFirst) LogMsg(LOG_DEBUG, "Failed to load message of the day file.");
    ProfileAddFile(profile, u"ChatFilter.ini");

    constexpr char16_t SECTION[] = u"ChatFilter";
    const HProfKeyEnum keys = ProfileKeyEnumCreate(profile, SECTION);
    while (const char16_t* key = ProfileKeyEnumNext(keys)) {
        // The key is the word itself. A value other than "Suppress" means masking, and without
        // "Word" it is also found inside other words.
        FilterWord word = {key, !StrCmpI(ProfileGetString(profile, SECTION, key, u"Censor"), u"Suppress"),
                           !StrCmpI(ProfileGetString(profile, SECTION, key, u"", 1), u"Word")};
        std::ranges::transform(word.text, word.text.begin(), CharToLower);
        s_words.push_back(std::move(word));
    }
    HandleClose(keys);
    HandleClose(profile);
}

bool IsWhole(std::u16string_view text, std::size_t at, std::size_t length) {
    const auto isBound = [&](std::size_t place) { return place >= text.size() || !CharIsLetter(text[place]); };
    // At the start of the text, at - 1 wraps to the largest size, which counts as a bound. "bad"
    // in "badge" fails at place 3, the g.
    return isBound(at - 1) && isBound(at + length);
}

bool IsBlank(char16_t c) {
    return c == u' ' || (c >= 9 && c <= 13);
}

}  // namespace

void CtFilterApply(char16_t* text, u32 level) {
    ASSERT(text);
    if (!level) return;
    ConstFilterChatText(text, level);
    LoadWords();
    // As long as text, so a place found here fits there. It is never masked itself: "abc" and
    // "bcd" both hit "abcd", and a suppressing word still counts after another word has masked it.
    std::u16string lower = text;
    std::ranges::transform(lower, lower.begin(), CharToLower);
    for (const FilterWord& word : s_words) {
        const std::size_t length = word.text.size();
        for (std::size_t at = 0; (at = lower.find(word.text, at)) != lower.npos; at += length) {
            if (word.isWhole && !IsWhole(lower, at, length)) continue;
            if (word.isSuppressing) {
                *text = 0;
                return;
            }
            std::fill_n(text + at, length, u'*');
        }
    }
}

void CtCopyPlainName(char16_t* destination, const char16_t* source, u32 destinationChars) {
    ASSERT(destinationChars);
    std::u16string name;
    for (bool isWordBehind = false; *source && *source != u'(' && *source != u'['; ++source) {
        if (IsBlank(*source)) {
            // A blank is only noted here and written before the next word, so those at both ends
            // vanish: "  Ann   Lee [X]" becomes "Ann Lee".
            isWordBehind = !name.empty();
            continue;
        }
        if (std::exchange(isWordBehind, false)) name += u' ';
        name += *source;
    }
    StrCopy(destination, name.c_str(), destinationChars);
}
