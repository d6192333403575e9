#include "Windows/Hud/GmAnim.h"

#include <algorithm>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDivider.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiCtl.h"

namespace {

enum EChild : i32 {
    COLUMN_AGENT,
    COLUMN_NAME,
    COLUMN_SEQUENCE,
    COLUMN_ANIMATION,
    COLUMNS,
    CHILD_DIVIDER = COLUMNS,
    CHILD_LIST
};

struct Column {
    const char16_t* header;
    f32 left, width;  // of the whole width
};
constexpr Column s_columns[COLUMNS] = {
    {u"Agent", 0, 0.085f}, {u"Name", 0.1f, 0.335f}, {u"Sequence", 0.45f, 0.16f}, {u"Animation", 0.625f, 0.375f}};

constexpr u32 SIZED = FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_PARENT_SIZE;

const char16_t* Literal(const char16_t* text) {
    return TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, text}});
}

void AddColumn(FrameId parentId, i32 code, u32 styles, GrColor color, const char16_t* text) {
    const FrameId id = FrameCreate(parentId, SIZED | styles, code, CtlTextProc, text);
    CtlTextSetColor(id, &color);
    CtlTextSetFlags(id, GR_TEXT_OUTLINE);
}

class CRow : public CUiCtl {
public:
    void Set(const UiMsgAnimMonitor& row) {
        CtlTextSetCodedText(Child(COLUMN_AGENT), TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, row.agentId}}));
        CtlTextMlSetCodedText(Child(COLUMN_NAME), row.name);
        CtlTextSetCodedText(Child(COLUMN_SEQUENCE), row.sequence);
        CtlTextSetCodedText(Child(COLUMN_ANIMATION), row.animation);
    }

private:
    void OnFrameCreate(FrameParam) override {
        constexpr GrColor WHITE = 0xFFFFFFFF;
        for (const i32 column : {COLUMN_AGENT, COLUMN_SEQUENCE, COLUMN_ANIMATION})
            AddColumn(m_frameId, column, 0, WHITE, nullptr);
        const FrameId name = FrameCreate(m_frameId, SIZED, COLUMN_NAME, CtlTextMlProc);
        CtlTextMlSetThirdColor(name, &WHITE);
        CtlTextMlSetFlags(name, GR_TEXT_OUTLINE);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const auto [width, height] = layout.size;
        for (i32 column = 0; column < COLUMNS; ++column)
            FrameSetRect(Child(column), {s_columns[column].left * width, 0}, {s_columns[column].width * width, height});
    }

    // It never gets lower, so that the list doesn't jump with each animation.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const f32 width = measure.maxSize.width;
        for (i32 column = 0; column < COLUMNS; ++column)
            m_tallest = std::max(m_tallest, FrameMeasure(Child(column), {s_columns[column].width * width, 0}).height);
        *measure.size = {width, m_tallest};
    }

    f32 m_tallest = 0;
};

u32 GmAnimRowProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == UI_MSG_ANIM_MONITOR) UiCtlPtr<CRow>(hdr)->Set(*static_cast<const UiMsgAnimMonitor*>(msg));
    return UiCtlProc<CRow>(hdr, msg, out);
}

void Create(FrameId frameId) {
    FrameSetTitle(frameId, Literal(u"Animation Monitor"));
    for (i32 column = 0; column < COLUMNS; ++column)
        AddColumn(frameId, column, CTLTEXT_STYLE_SINGLE_LINE, 0xFF80FFFF, Literal(s_columns[column].header));
    FrameCreate(frameId, SIZED, CHILD_DIVIDER, UiCtlDividerProc);
    const FrameId list = FrameCreate(frameId, SIZED | CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_LIST, UiCtlViewProc);
    CtlViewSetPage(list, 0, CtlFrameListProc);
    FrameSetMouseFlags(list, 0, FRAME_ALL_FLAGS);
    FrameSubclass(frameId, UiCtlDlgProc, UI_DLG_CLOSE | UI_DLG_SIZE_WIDTH | UI_DLG_SIZE_HEIGHT);
    FrameSubscribeMsg(frameId, UI_MSG_ANIM_MONITOR);
    FrameSubscribeMsg(frameId, UI_MSG_ANIM_MONITOR_REMOVE);
    FrameShow(frameId, false);
}

void LayOut(FrameId frameId, Size2f size) {
    const f32 line = FrameGetTextHeight(FrameGetChild(frameId, COLUMN_AGENT));
    for (i32 column = 0; column < COLUMNS; ++column)
        FrameSetRect(FrameGetChild(frameId, column), {s_columns[column].left * size.width, size.height - line}, {});
    Rect4f margins{0, 0, size.width, size.height - line};
    FrameMarginsLayout(FrameGetChild(frameId, CHILD_DIVIDER),
                       FRAME_MARGIN_TOP | FRAME_MARGIN_FILL_H | FRAME_MARGIN_STACK_V, &margins);
    FrameMarginsLayout(FrameGetChild(frameId, CHILD_LIST), FRAME_MARGIN_FILL_H | FRAME_MARGIN_FILL_V, &margins);
}

void SetRow(FrameId frameId, const UiMsgAnimMonitor& row) {
    const FrameId list = FrameGetChild(frameId, CHILD_LIST);
    FrameId id = CtlFrameListGetItemFrameId(list, row.agentId);
    if (!id) {
        id = CtlFrameListAddItem(list, SIZED, row.agentId, GmAnimRowProc);
        FrameShow(frameId, true);
    }
    FrameSendMsg(id, UI_MSG_ANIM_MONITOR, &row);
}

void RemoveRow(FrameId frameId, u32 agentId) {
    const FrameId list = FrameGetChild(frameId, CHILD_LIST);
    if (!CtlFrameListGetItemFrameId(list, agentId)) return;
    CtlFrameListDeleteItem(list, agentId);
    FrameShow(frameId, !CtlFrameListIsEmpty(list));
}

}  // namespace

u32 GmAnimMonitorProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->styles |= FRAME_STYLE_POPUP;
            break;
        case FRAME_MSG_CREATE:
            Create(hdr->frameId);
            break;
        case FRAME_MSG_CLOSE:
            FrameShow(hdr->frameId, false);
            *static_cast<u32*>(out) = true;
            break;
        case FRAME_MSG_LAYOUT:
            LayOut(hdr->frameId, static_cast<const FrameMsgLayout*>(msg)->size);
            break;
        case UI_MSG_ANIM_MONITOR:
            SetRow(hdr->frameId, *static_cast<const UiMsgAnimMonitor*>(msg));
            break;
        case UI_MSG_ANIM_MONITOR_REMOVE:
            RemoveRow(hdr->frameId, FrameParam(msg).Value());
            break;
    }
    return FrameDefProc(hdr, msg, out);
}
