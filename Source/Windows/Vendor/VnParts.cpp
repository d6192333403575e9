#include "Windows/Vendor/VnParts.h"

#include "Windows/Item/GmGold.h"

void VnAddCarriedGold(FrameId parentId, i32 goldCode, i32 labelCode, const char16_t* labelName) {
    constexpr u32 TEXT_YOUR_GOLD = 1043;
    const FrameId labelId = FrameCreate(parentId, CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_RIGHT, labelCode, CtlTextProc,
                                        TextEncodeId(TEXT_YOUR_GOLD), labelName);
    CtlTextSetColor(labelId, &UI_COLOR_SELECTED);
    FrameCreate(parentId, GM_GOLD_STYLE_CARRIED | GM_GOLD_STYLE_NO_DRAG, goldCode, GmGoldProc, {}, u"GoldInv");
}

u32 VnListGetSelection(FrameId listId) {
    u32 code = 0;
    return CtlFrameListGetSelection(listId, &code) ? code : 0;
}

const char16_t* VnTextInColor(const char16_t* tag, const char16_t* codedText) {
    const char16_t* const opened = TextConcatCoded(TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, tag}}), codedText);
    return TextConcatIdArgs(opened, TEXT_LITERAL, {{TEXT_STR1, u"</c>"}});
}
