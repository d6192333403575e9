#include "Game/GmText.h"

#include "Base/CodedText.h"
#include "Base/File.h"
#include "Base/Log.h"
#include "Text/TextId.h"

const char16_t* GameCheckText(const char16_t* codedText) {
    if (!*codedText || TextValidateCoded(codedText)) return codedText;
    LogMsg(LOG_ERROR, "The game server sent a broken text");
    return u"";
}

const char16_t* GameShowText(const char16_t* codedText) {
    static const TArray<char16_t> s_empty = [] {
        TArray<char16_t> coded;
        TextEncodeIdToBuffer(coded, TEXT_EMPTY);
        return coded;
    }();
    return *codedText ? codedText : s_empty.Data();
}

u32 GameCheckFile(u32 fileId) {
    if (!(fileId & FILE_ID_RESERVED_BIT)) return fileId;
    LogMsg(LOG_ERROR, "The game server names the file %u, which can't be", fileId);
    return FILE_ID_UNUSED;
}
