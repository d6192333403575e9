#include "Game/GmText.h"

#include "Base/CodedText.h"
#include "Text/TextId.h"

const char16_t* GameShowText(const char16_t* codedText) {
    static const TArray<char16_t> s_empty = [] {
        TArray<char16_t> coded;
        TextEncodeIdToBuffer(coded, TEXT_EMPTY);
        return coded;
    }();
    return *codedText ? codedText : s_empty.Data();
}
