#pragma once
#include <span>

#include "Net/NetConst.h"

// The rules for names, e-mail addresses and passwords, which the servers apply, too. Results are those of ENetResult.

// ---- Names ----
// A name mode is a writing system: 0 Simplified Chinese, 1 Traditional Chinese, 2 Latin, 3 Japanese, 4 Korean.
std::span<const u32> NameGetModes(i32 homeTerritory);  // for characters and guilds
std::span<const u32> NameGetTagModes(i32 homeTerritory);

enum ENameRule : u32 {
    NAME_RULE_MAX_LENGTH = 0x01,
    NAME_RULE_MIN_LENGTH = 0x02,
    NAME_RULE_SCRIPT = 0x10,  // only letters of the writing system, and blanks
    NAME_RULE_FORM = 0x20,    // as GmNameNormalize writes it
};
u32 NameGetRuleFlags(u32 nameMode);  // those that the mode has, and some that never fail
u32 NameGetTagRuleFlags();

void NameGetLengthLimits(u32 nameMode, u32* minimum, u32* maximum);
void NameGetGuildLengthLimits(u32 nameMode, u32* minimum, u32* maximum);
void NameGetTagLengthLimits(u32 nameMode, u32* minimum, u32* maximum);

// The copy, of `chars` characters with the terminator, shows a "#" for each character that mustn't be there and ends at
// the greatest length. `failedRules` is 0 for a name that may be used, `further` how many characters could follow.
void NameCheckCharacter(char16_t* copy, const char16_t* name, u32 chars, u32 nameMode, u32* failedRules, u32* further);
void NameCheckGuild(char16_t* copy, const char16_t* name, u32 chars, u32 nameMode, u32* failedRules, u32* further);
void NameCheckTag(char16_t* copy, const char16_t* name, u32 chars, u32 nameMode, u32* failedRules, u32* further);

// "  anna  OF the tarn " becomes "Anna Of The Tarn". NET_ERR_INCOMPLETE with fewer than 2 letters.
u32 GmNameNormalize(char16_t* name);

// ---- Accounts ----
enum EEmailFlag : u32 {
    EMAIL_ANY_HOST = 2,      // one without a dot will do
    EMAIL_BACKSLASH_AT = 4,  // "\" stands for the at sign, and ";" may appear
};
// For an address in lower case. The copy, of `chars` characters, shows a "#" for what mustn't be there. Answers
// NET_SUCCESS, NET_ERR_INCOMPLETE, NET_ERR_CHARACTER or NET_ERR_TOO_LONG.
u32 GmEmailValidate(char16_t* copy, const char16_t* email, u32 chars, u32 flags);
bool ValidateEmailChar(char16_t c, u32 flags);
bool GmPasswordIsValid(const char16_t* password);  // long enough
