/*
 * Keeps a table with one row for each agent id, driven by two UI messages. The first finds or adds
 * the agent's row in the frame list and passes the data on to it, and the row spreads the fields
 * over four text frames. The second deletes the row and hides the window once the list is empty.
 * Headers and rows both take their column positions from s_columns, as fractions of the width they
 * are given.
 */
#include "Windows/Hud/GmAnim.h"

#include <algorithm>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDivider.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiCtl.h"

namespace {

// A column's value is its index in s_columns and also its child code, in the window and in each
// row. A new column therefore goes before COLUMNS and needs its entry at the same place in
// s_columns.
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
// The columns leave gaps of 0.015 and end at 1: Agent ends at 0.085 and Name starts at 0.1. At a
// width of 800, Sequence starts at 360 and is 128 wide.
constexpr Column s_columns[COLUMNS] = {
    {u"Agent", 0, 0.085f}, {u"Name", 0.1f, 0.335f}, {u"Sequence", 0.45f, 0.16f}, {u"Animation", 0.625f, 0.375f}};

constexpr u32 SIZED = UI_STYLE_IN_LAYOUT;

const char16_t* Literal(const char16_t* text) {
    return TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, text}});
}

// The code is a column index. Rows pass null text, because CRow::Set fills their columns later.
void AddColumn(FrameId parentId, i32 code, u32 styles, GrColor color, const char16_t* text) {
    const FrameId id = FrameCreate(parentId, SIZED | styles, code, CtlTextProc, text);
    CtlTextSetColor(id, &color);
    CtlTextSetFlags(id, GR_TEXT_OUTLINE);
}

constexpr u32 ROW_MSG_SET = FRAME_MSG_EX;  // UiMsgAnimMonitor

class CRow : public CUiCtl {
    void Set(const UiMsgAnimMonitor& row) {
        CtlTextSetCodedText(Child(COLUMN_AGENT), TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, row.agentId}}));
        CtlTextMlSetCodedText(Child(COLUMN_NAME), row.name);
        CtlTextSetCodedText(Child(COLUMN_SEQUENCE), row.sequence);
        CtlTextSetCodedText(Child(COLUMN_ANIMATION), row.animation);
    }

    void OnFrameCreate(FrameParam) override {
        constexpr GrColor WHITE = 0xFFFFFFFF;
        for (const i32 column : {COLUMN_AGENT, COLUMN_SEQUENCE, COLUMN_ANIMATION})
            AddColumn(m_frameId, column, 0, WHITE, nullptr);
        // The name is a CtlTextMl frame, unlike the other columns, so it is created apart from
        // them and Set fills it through the CtlTextMl functions.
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
        // Each column is measured at the width that layout will give it, and the tallest decides:
        // at 600 the name has 201 units to wrap in.
        const f32 width = measure.maxSize.width;
        for (i32 column = 0; column < COLUMNS; ++column)
            m_tallest = std::max(m_tallest, FrameMeasure(Child(column), {s_columns[column].width * width, 0}).height);
        *measure.size = {width, m_tallest};
    }

    // Lasts as long as the row: after a name 28 high, one of 14 still gives 28. A row that was
    // removed and added again starts from 0.
    f32 m_tallest = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ROW_MSG_SET, &CRow::Set>()};
};

class CMonitor : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        FrameSetTitle(m_frameId, Literal(u"Animation Monitor"));
        for (i32 column = 0; column < COLUMNS; ++column)
            AddColumn(m_frameId, column, CTLTEXT_STYLE_SINGLE_LINE, 0xFF80FFFF, Literal(s_columns[column].header));
        FrameCreate(m_frameId, SIZED, CHILD_DIVIDER, UiCtlDividerProc);
        FrameSetMouseFlags(AddView(CHILD_LIST, CtlFrameListProc), 0, FRAME_ALL_FLAGS);
        FrameSubclass(m_frameId, UiCtlDlgProc, UI_DLG_CLOSE | UI_DLG_SIZE_WIDTH | UI_DLG_SIZE_HEIGHT);
        // It starts hidden, as there are no rows yet; SetRow shows it with the first.
        FrameShow(m_frameId, false);
    }
    // Closing is refused, so the frame and its rows live on and keep taking messages.
    void OnFrameClose(u32& refuse) override {
        FrameShow(m_frameId, false);
        refuse = true;
    }
    void Arrange(CUiRoom& room) override {
        const f32 line = FrameGetTextHeight(Child(COLUMN_AGENT)), width = room.GetRect().Width();
        for (i32 column = 0; column < COLUMNS; ++column)
            FrameSetRect(Child(column), {s_columns[column].left * width, room.GetRect().top - line}, {});
        // The headers were placed from the top of the room, so this must come after them: it takes
        // their line away, and the divider and the list start below it.
        room.Gap(line);
        room.Top(CHILD_DIVIDER);
        room.Rest(CHILD_LIST);
    }
    // The size is left as it came in, so the rows have no say in how large the window is.
    void OnFrameMeasure(const FrameMsgMeasure&) override {}

    // The agent id is the item code, so a second message for the same agent updates his row. Only
    // an added row shows the window; an update leaves a closed one closed.
    void SetRow(const UiMsgAnimMonitor& row) const {
        const FrameId listId = Child(CHILD_LIST);
        FrameId rowId = CtlFrameListGetItemFrameId(listId, row.agentId);
        if (!rowId) {
            rowId = CtlFrameListAddItem(listId, SIZED, row.agentId, UiCtlProc<CRow>);
            FrameShow(m_frameId, true);
        }
        FrameSendMsg(rowId, ROW_MSG_SET, &row);
    }
    void RemoveRow(u32 agentId) const {
        const FrameId listId = Child(CHILD_LIST);
        if (!CtlFrameListGetItemFrameId(listId, agentId)) return;
        CtlFrameListDeleteItem(listId, agentId);
        // Visibility is decided anew with each removed row: hidden after the last, shown while
        // others remain, even if it had been closed.
        FrameShow(m_frameId, !CtlFrameListIsEmpty(listId));
    }

public:
    static constexpr u32 STYLES = FRAME_STYLE_POPUP;
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ANIM_MONITOR, &CMonitor::SetRow>(),
                                             UiOn<UI_MSG_ANIM_MONITOR_REMOVE, &CMonitor::RemoveRow>()};
};

}  // namespace

u32 GmAnimMonitorProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CMonitor>(hdr, msg, out);
}
