#pragma once
#include "Frame/Controls/CtlFrameList.h"
#include "Ui/Core/UiCtl.h"

// A row of a list in which one is selected. A click selects it, a double click also tells UI_ROW_NOTIFY_ACTIVATE, which
// the list hands on (UiRowIsActivated). It has a highlight behind it, and a gamepad's directions lead to it.

constexpr u32 UI_ROW_NOTIFY_ACTIVATE = CTL_FRAME_LIST_ITEM_NOTIFY_SELECT + 1;
constexpr u32 UI_ROW_NOTIFY_EX = UI_ROW_NOTIFY_ACTIVATE + 1;         // the first number that a row may use
constexpr u32 UI_ROW_MSG_EX = CTL_FRAME_LIST_ITEM_MSG_SELECTED + 1;  // likewise

u32 UiCtlRowProc(const FrameHdr* hdr, const void* msg, void* out);  // the class below each row's

class CUiRow : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = UiCtlRowProc;

    bool OnMessage(u32 msgId, FrameParam msg, void* out) override;

protected:
    bool IsSelected() const { return m_isSelected; }
    void SetSelected(bool isSelected);
    virtual void OnSelect() {}  // it has been selected, or no longer is
    virtual Rect4f GetHighlightRect(const FrameMsgDraw& draw) const { return draw.frameRect; }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override;
    void OnFrameMouseHover(bool isHovered) override;
    void OnFrameDraw(const FrameMsgDraw& draw) override;

private:
    bool m_isSelected = false;
};

bool UiRowIsActivated(const FrameMsgNotify& notify);  // as the list's owner hears it
