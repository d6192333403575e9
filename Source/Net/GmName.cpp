/*
 * Checks the names of characters, guilds and tags, and the form of e-mail addresses and passwords.
 * The home territory gives the name modes; a mode selects the script and the length limits, by
 * which Check goes through a name, gathers the broken rules and puts "#" for bad characters in a
 * copy. GmNameNormalize gives a typed name the blanks and capitals that Check wants of a
 * character's name. The account checks stand apart from this and share no state with it.
 */
#include "Net/GmName.h"

#include <algorithm>

#include "Base/Assert.h"
#include "Base/Str.h"

namespace {

enum ENameMode : u32 { MODE_SIMPLIFIED, MODE_TRADITIONAL, MODE_LATIN, MODE_JAPANESE, MODE_KOREAN };

// Where Latin stands alone the second entry is filled with 0, which is MODE_SIMPLIFIED, so
// NameGetModes must hand out only the first one there.
constexpr u32 s_modes[TERRITORIES][2] = {  // a territory's own one, and Latin
    {MODE_LATIN},
    {MODE_KOREAN, MODE_LATIN},
    {MODE_LATIN},
    {MODE_TRADITIONAL, MODE_LATIN},
    {MODE_JAPANESE, MODE_LATIN},
    {MODE_SIMPLIFIED, MODE_LATIN},
    {MODE_SIMPLIFIED, MODE_LATIN}};
// By name mode. Check itself looks only at NAME_RULE_FORM in these; NameGetRuleFlags hands out the
// whole value.
constexpr u32 s_ruleFlags[NAME_MODES] = {0x77, 0x77, 0x3B, 0x77, 0x17};
constexpr u32 TAG_RULE_FLAGS = 0x73;

struct Limits {
    u32 minimum, maximum;
};
// The entry after the last mode is left at 0 and 0, which is what GetLimits answers for an unknown
// mode.
constexpr Limits s_characterLimits[NAME_MODES + 1] = {{4, 16}, {3, 16}, {3, 19}, {4, 16}, {3, 19}};
constexpr Limits s_guildLimits[NAME_MODES + 1] = {{4, 16}, {3, 16}, {3, 31}, {4, 16}, {3, 31}};
constexpr Limits s_tagLimits[NAME_MODES + 1] = {{2, 4}, {2, 4}, {2, 4}, {2, 4}, {2, 4}};

void GetLimits(const Limits* limits, u32 nameMode, u32* minimum, u32* maximum) {
    *minimum = limits[std::min(nameMode, NAME_MODES)].minimum;
    *maximum = limits[std::min(nameMode, NAME_MODES)].maximum;
}

const u32 (&GetModes(i32 territory))[2] {
    // The cast turns a negative territory into a large number, so that it ends up with
    // TERRITORY_AMERICA, too.
    return s_modes[static_cast<u32>(territory) < TERRITORIES ? territory : TERRITORY_AMERICA];
}

bool IsOfMode(char16_t c, u32 nameMode) {
    const u8 flags = CharGetCjkFlags(c);
    // Takes both flags: a character that the language has, but not for names, is refused.
    const auto isNameIn = [flags](u8 language) { return flags & CJK_FLAG_NAME && flags & language; };
    switch (nameMode) {
        case MODE_SIMPLIFIED:
            return isNameIn(CJK_FLAG_SIMPLIFIED);
        case MODE_TRADITIONAL:
            return isNameIn(CJK_FLAG_TRADITIONAL);
        case MODE_LATIN:  // without accents, so that everybody can type it
            return CharToLowerAscii(c) >= 'a' && CharToLowerAscii(c) <= 'z';
        case MODE_JAPANESE:  // kana, too
            return isNameIn(CJK_FLAG_JAPANESE) || (c >= 0x3041 && c <= 0x3096) || (c >= 0x30A1 && c <= 0x30FA) ||
                   c == 0x30FC;
        case MODE_KOREAN:
            // Whole syllables only; a single Korean letter fails.
            return c >= 0xAC00 && c <= 0xD7A3;
        default:
            ASSERT_SWITCH(nameMode);
    }
}

enum EForm : u32 { FORM_NORMAL, FORM_WORDS, FORM_WORD };  // what GmNameNormalize makes, blanks between words, no blanks

// Goes through the whole name, even where it is longer than the limit or the copy, so
// `failedRules` may name a fault that the copy doesn't show.
void Check(char16_t* copy, const char16_t* name, u32 chars, const Limits* limits, u32 nameMode, EForm form, u32 rules,
           u32* failedRules, u32* further) {
    ASSERT(copy && name && chars && failedRules && further);
    const u32 length = StrLen(name);
    const auto& [minimum, maximum] = limits[nameMode];
    *further = length < maximum ? maximum - length : 0;
    *failedRules = 0;
    if (length > maximum) *failedRules |= NAME_RULE_MAX_LENGTH;
    if (length < minimum) *failedRules |= NAME_RULE_MIN_LENGTH;

    // One place of `chars` is for the terminator, and what exceeds the maximum isn't copied.
    const u32 copied = std::min({length, maximum, chars - 1});
    // Starting with a blank makes a leading blank count as a double one and the first letter count
    // as the beginning of a word.
    char16_t before = ' ';
    for (u32 i = 0; i < length; before = name[i++]) {
        const char16_t c = name[i];
        u32 failed = 0;
        if (c == ' ' && form != FORM_WORD) {
            // A blank may stand only between two words. Modes without the form rule report a
            // misplaced one as a fault of the script.
            if (before == ' ' || i + 1 == length) failed = rules & NAME_RULE_FORM ? NAME_RULE_FORM : NAME_RULE_SCRIPT;
        } else if (!IsOfMode(c, nameMode)) {
            failed = NAME_RULE_SCRIPT;
        } else if (form == FORM_NORMAL && c != (before == ' ' ? CharToUpperAscii(c) : CharToLowerAscii(c))) {
            // Each word begins with a capital and goes on in small letters: "Mary ann" becomes
            // "Mary #nn". Scripts without capitals pass, as the ASCII functions leave them alone.
            failed = NAME_RULE_FORM;
        }
        *failedRules |= failed;
        if (i < copied) copy[i] = failed ? '#' : c;
    }
    copy[copied] = 0;
}

}  // namespace

// ---- Names ----

std::span<const u32> NameGetModes(i32 homeTerritory) {
    const auto& modes = GetModes(homeTerritory);
    return {modes, modes[0] == MODE_LATIN ? 1u : 2u};
}
std::span<const u32> NameGetTagModes(i32 homeTerritory) {
    // A tag is offered in the territory's own mode only, never in Latin as a second choice.
    return {GetModes(homeTerritory), 1};
}

u32 NameGetRuleFlags(u32 nameMode) {
    return nameMode < NAME_MODES ? s_ruleFlags[nameMode] : 0;
}
u32 NameGetTagRuleFlags() {
    return TAG_RULE_FLAGS;
}

void NameGetLengthLimits(u32 nameMode, u32* minimum, u32* maximum) {
    GetLimits(s_characterLimits, nameMode, minimum, maximum);
}
void NameGetGuildLengthLimits(u32 nameMode, u32* minimum, u32* maximum) {
    GetLimits(s_guildLimits, nameMode, minimum, maximum);
}
void NameGetTagLengthLimits(u32 nameMode, u32* minimum, u32* maximum) {
    GetLimits(s_tagLimits, nameMode, minimum, maximum);
}

void NameCheckCharacter(char16_t* copy, const char16_t* name, u32 chars, u32 nameMode, u32* failedRules, u32* further) {
    // Check takes the limits by this index without cutting it to the range as GetLimits does.
    ASSERT((unsigned)nameMode < NAME_MODES);
    Check(copy, name, chars, s_characterLimits, nameMode, FORM_NORMAL, s_ruleFlags[nameMode], failedRules, further);
}
void NameCheckGuild(char16_t* copy, const char16_t* name, u32 chars, u32 nameMode, u32* failedRules, u32* further) {
    ASSERT((unsigned)nameMode < NAME_MODES);
    Check(copy, name, chars, s_guildLimits, nameMode, FORM_WORDS, s_ruleFlags[nameMode], failedRules, further);
}
void NameCheckTag(char16_t* copy, const char16_t* name, u32 chars, u32 nameMode, u32* failedRules, u32* further) {
    ASSERT((unsigned)nameMode < NAME_MODES);
    // With FORM_WORD a blank is treated like any other character, and so fails as one of the wrong
    // script.
    Check(copy, name, chars, s_tagLimits, nameMode, FORM_WORD, TAG_RULE_FLAGS, failedRules, further);
}

u32 GmNameNormalize(char16_t* name) {
    ASSERT(name);
    // Works in place: "  jOHN   smith " becomes "John Smith". Blanks are only noted and written
    // ahead of the next word, so none is left at the end.
    char16_t* out = name;
    u32 letters = 0;
    bool isNewWord = true;
    for (const char16_t* in = name; *in; ++in) {
        if (*in == ' ' || (*in >= 9 && *in <= 13)) {
            isNewWord = true;
            continue;
        }
        const char16_t c = *in;
        if (isNewWord && out != name) *out++ = ' ';  // never ahead of `in`: a blank has been left out
        *out++ = isNewWord ? CharToUpperAscii(c) : CharToLower(c);
        letters += CharIsLetter(c);
        isNewWord = false;
    }
    *out = 0;
    // The name has been rewritten even when this fails for want of two letters.
    return letters < 2 ? NET_ERR_INCOMPLETE : NET_SUCCESS;
}

// ---- Accounts ----

bool ValidateEmailChar(char16_t c, u32 flags) {
    // Capitals are refused, so the caller has to put the address into lower case first.
    if ((c >= 'a' && c <= 'z') || (c >= '0' && c <= '9')) return true;
    if (flags & EMAIL_BACKSLASH_AT && (c == ';' || c == '\\')) return true;
    return c == '+' || c == '-' || c == '.' || c == '@' || c == '_';
}

u32 GmEmailValidate(char16_t* copy, const char16_t* email, u32 chars, u32 flags) {
    ASSERT(copy && email && chars);
    // With EMAIL_BACKSLASH_AT a backslash is as good as the at sign, and all the rules below treat
    // it so.
    const auto isAt = [flags](char16_t c) { return c == '@' || (c == '\\' && flags & EMAIL_BACKSLASH_AT); };
    bool hasAt = false, hasDot = false, isWrong = false;
    char16_t before = 0;
    u32 length = 0;
    for (; length < chars && email[length]; before = email[length++]) {
        const char16_t c = email[length];
        const bool isSeparator = c == '.' || isAt(c);
        bool isAllowed = ValidateEmailChar(c, flags);
        // hasAt still speaks of the characters before this one, so the first at sign passes and a
        // second one fails.
        if (hasAt && (c == '+' || isAt(c))) isAllowed = false;
        if (isSeparator && (before == '.' || isAt(before))) isAllowed = false;
        copy[length] = isAllowed ? c : '#';
        isWrong |= !isAllowed;
        // Only a dot behind the at sign counts, as it belongs to the host.
        hasDot |= hasAt && c == '.';
        hasAt |= isAt(c);
    }
    copy[std::min(length, chars - 1)] = 0;
    // The loop has used up `chars` without meeting the end: with 8 places, 7 characters fit.
    if (length == chars) return NET_ERR_TOO_LONG;
    if (isWrong) return NET_ERR_CHARACTER;
    // An empty address ends here for lack of an at sign, so `length - 1` below is never less than
    // 0.
    if (isAt(email[0]) || !hasAt || (!hasDot && !(flags & EMAIL_ANY_HOST))) return NET_ERR_INCOMPLETE;
    if (!((before >= 'a' && before <= 'z') || (before >= '0' && before <= '9'))) {
        copy[length - 1] = '#';
        return NET_ERR_CHARACTER;
    }
    return NET_SUCCESS;
}

bool GmPasswordIsValid(const char16_t* password) {
    constexpr u32 MIN_CHARS = 7;
    // Only the length counts; any characters will do, and there is no upper limit here.
    return StrLen(password) >= MIN_CHARS;
}
