#pragma once
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlRow.h"
#include "Ui/Controls/UiCtlSkin.h"

// What the frames of the vendor window have in common.

constexpr GrColor VN_COLOR_LACKING = 0xFFFC423B;
constexpr f32 VN_GAP = 6;

enum EVnText : u32 {
    VN_TEXT_BUY = 964,
    VN_TEXT_EXIT = 967,
    VN_TEXT_CRAFT = 972,
    VN_TEXT_TOO_MANY_STACKS = 976,
    VN_TEXT_CUSTOMIZE = 977,
    VN_TEXT_EQUIPPED = 1042,
    VN_TEXT_QUANTITY = 1044,
    VN_TEXT_SELL = 1045,
    VN_TEXT_REWARD_POINTS = 1070,
    VN_TEXT_UNLOCKED = 1076,
};

void VnAddCarriedGold(FrameId parentId, i32 goldCode, i32 labelCode, const char16_t* labelName);

u32 VnListGetSelection(FrameId listId);  // its code, 0 none

inline const char16_t* VnTextWithNumber(u32 stringId, u32 number) {
    return TextEncodeIdArgs(stringId, {{TEXT_NUM1, number}});
}
inline const char16_t* VnTextWithText(u32 stringId, const char16_t* codedText) {
    return TextEncodeIdArgs(stringId, {{TEXT_CODED1, codedText}});
}
const char16_t* VnTextInColor(const char16_t* tag, const char16_t* codedText);  // tag: <c=...>
