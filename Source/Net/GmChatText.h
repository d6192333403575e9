#pragma once
#include "Base/Types.h"

// What may be said in chat.

enum EChatFailure : u32 {
    CHAT_FAILURE_TOO_LONG = 1,   // the last character is cut
    CHAT_FAILURE_INVALID = 2,    // a character that is none
    CHAT_FAILURE_TERRITORY = 8,  // one that isn't used in the territory
};
// Copies a text of a line into `maxDstChars` characters, with the terminator, and puts a "#" for each character that
// isn't allowed. With `allowAll` those of every territory are. Answers NET_ERR_CHAT_TEXT when there is any failure.
u32 GmChatTextSanitize(char16_t* dst, const char16_t* src, u32 maxDstChars, i32 territory, u32 allowAll,
                       u32* failureFlags);

// Puts asterisks over the words that the built-in filter of the levels 1 to 3 rejects, each more than the one before.
void ConstFilterChatText(char16_t* text, u32 level);
