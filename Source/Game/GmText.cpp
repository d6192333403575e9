#include "Game/GmText.h"

#include "Base/CodedText.h"
#include "Base/Log.h"

const char16_t* GameCheckText(const char16_t* codedText) {
    if (!*codedText || TextValidateCoded(codedText)) return codedText;
    LogMsg(LOG_ERROR, "The game server sent a broken text");
    return u"";
}
