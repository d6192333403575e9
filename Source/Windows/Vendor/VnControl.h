#pragma once
#include <algorithm>
#include <cmath>
#include <utility>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"

// What all frames of the vendor window have in common. Their procedure is UiCtlProc.

constexpr GrColor VN_COLOR_LACKING = 0xFFFC423B;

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

class CVnControl : public CUiCtl {
public:
    bool OnMessage(u32 msgId, FrameParam msg, void* out) override;

protected:
    // Messages of the class and those that it has subscribed to. True: the classes below don't get it.
    virtual bool OnMsg(u32 /*msgId*/, FrameParam /*msg*/, void* /*out*/) { return false; }
    virtual void OnChild(const FrameMsgNotify&) {}  // notifications of the children's classes

    void Subscribe(std::initializer_list<u32> msgIds) const;

    FrameId CreateText(i32 code, u32 stringId, u32 styles = 0, const char16_t* name = nullptr, GrColor color = 0) const;
    // A scrolling list in a frame; the selecting one always has a selection.
    FrameId CreateList(i32 code, const char16_t* name = nullptr, FrameMsgProc proc = CtlFrameListSelectProc) const;
    void CreateCarriedGold(i32 goldCode, i32 labelCode, const char16_t* labelName) const;

private:
    void OnFrameNotify(const FrameMsgNotify& notify) final;
};

// A row of a selecting list, with a highlight behind it.
constexpr u32 VN_ROW_NOTIFY_DOUBLE_CLICK = CTL_FRAME_LIST_ITEM_NOTIFY_SELECT + 1;
class CVnRow : public CVnControl {
protected:
    void CreateHighlight(i32 code, u32 styles = FRAME_STYLE_FILL);
    bool OnMsg(u32 msgId, FrameParam msg, void* out) override;
    virtual void OnSelect(bool /*isSelected*/) {}

private:
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override;
    void OnFrameMouseHover(bool isHovered) override;

    FrameId m_highlightId = 0;
};

const FrameMsgNotify* VnListGetRowNotify(const FrameMsgNotify& notify);  // that a list relays, else null
bool VnListIsDoubleClick(const FrameMsgNotify& notify);
TArray<FrameId> VnListGetRows(FrameId listId);
u32 VnListGetSelection(FrameId listId);  // its code, 0 none

inline u32 VnAsk(FrameId frameId, u32 msgId, FrameParam msg = {}) {  // for answers that are a u32
    u32 answer = 0;
    FrameSendMsg(frameId, msgId, msg, &answer);
    return answer;
}
inline bool VnAnswer(void* out, u32 answer) {
    ASSERT(out);
    *static_cast<u32*>(out) = answer;
    return true;
}

inline const char16_t* VnTextWithNumber(u32 stringId, u32 number) {
    return TextEncodeIdArgs(stringId, {{TEXT_NUM1, number}});
}
inline const char16_t* VnTextWithText(u32 stringId, const char16_t* codedText) {
    return TextEncodeIdArgs(stringId, {{TEXT_CODED1, codedText}});
}
const char16_t* VnTextInColor(const char16_t* tag, const char16_t* codedText);  // tag: <c=...>
