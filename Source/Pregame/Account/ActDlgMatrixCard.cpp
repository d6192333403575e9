/*
 * Shows a card of nine by nine cells, marks the three that are asked for and collects the answer
 * in a password field, typed or clicked on a pad of shuffled digits. The cell numbers arrive in
 * the create parameter and become items of a ten by ten list, whose first row and column hold the
 * names. Clicks on the pad reach the dialog as notifications; it rewrites the field and refreshes
 * the submit button. Copies of the answer on the stack are wiped after use.
 */
#include <utility>

#include "Base/Time.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Pregame/Account/ActInternal.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"

// Asks for what stands in three cells of the card that the player has got on paper. Whoever reads the keys can't learn
// the digits from a pad whose keys change places. The dialog tells its parent 7 when it was cancelled, 8 and the text
// of the answer.

namespace {

constexpr u32 MATRIX_ROW_COUNT = 9, MATRIX_COLUMN_COUNT = 9;
constexpr u32 CELLS = 3;  // that are asked for
constexpr u32 GRID = 10;  // rows and columns, with their names

// ---- A cell of the grid ----

enum ECellMsg : u32 {
    CELL_MSG_SET_HEADER = FRAME_MSG_EX,  // value: character
    CELL_MSG_SET_REQUESTED,              // value: character
};

// Starts as PLAIN without text; a message makes it a name or a requested cell. A later message
// wins, since type and text are both replaced.
class CCell : public CUiCtl {
public:
    enum EType : u32 { PLAIN, HEADER, REQUESTED, TYPES };
    void SetHeader(u32 character) { Set(HEADER, character); }
    void SetRequested(u32 character) { Set(REQUESTED, character); }
    void Set(EType type, u32 character) {
        ASSERT(type < TYPES);
        m_type = type;
        const char16_t text[] = {static_cast<char16_t>(character), 0};
        CtlTextSetText(Child(CHILD_LABEL), text);
        // The tint is painted by the cell and not by its label, so the cell asks for the redraw
        // itself.
        Redraw();
    }

private:
    static constexpr i32 CHILD_LABEL = 0;

    void OnFrameCreate(FrameParam) override {
        FrameCreate(m_frameId, CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER | FRAME_STYLE_FILL, CHILD_LABEL,
                    CtlTextProc);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 FILE_OVERLAY = 282827;
        // Indexed by EType. The entry of PLAIN is a filler, as the test below leaves such cells
        // without a tint.
        constexpr GrColor COLORS[TYPES] = {0, 0x7F0000FF, 0x7F00FF00};
        if (m_type != PLAIN && UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            UiAddTint(m_frameId, draw.clientRect, COLORS[m_type], FRAME_BACKGROUND_LAYER);
        if (UiIsLayer(draw, FRAME_BORDER_LAYER))
            FrameAddArt(m_frameId, draw.clientRect, ConstFileName(FILE_OVERLAY), {64, 64}, {0, 0}, {64, 64},
                        GR_TEXOP_BLEND, 0, FRAME_BORDER_LAYER);
    }

    EType m_type = PLAIN;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<CELL_MSG_SET_HEADER, &CCell::SetHeader>(),
                                             UiOn<CELL_MSG_SET_REQUESTED, &CCell::SetRequested>()};
};

constexpr FrameMsgProc CellProc = UiCtlProc<CCell>;

// Item i goes to column i % 10 and row i / 10, row 0 at the top. As y grows upwards, rows are
// counted down from the height: in a list of 256 by 256 a cell measures 25.6, and item 55 lies at
// x 128 and y 256 - 6 * 25.6 = 102.4.
void ArrangeCells(std::span<const FrameId> items, const FrameMsgLayout& layout) {
    const Size2f size{layout.size.width / GRID, layout.size.height / GRID};
    for (u32 i = 0; i < items.size(); ++i)
        FrameSetRect(items[i],
                     {static_cast<f32>(i % GRID) * size.width,
                      layout.size.height - static_cast<f32>(i / GRID + 1) * size.height},
                     size);
}

// cells holds CELLS numbers from 0 to 80, counted along the rows without the names. Number 40 is
// row 4, column 4, thus item 4 + 40 + 10 + 1 = 55, below E and beside 5. The cell shows its place
// in the array, 1 to 3; a number that occurs twice shows the later place. The array is not kept.
void MakeGrid(FrameId parentId, i32 code, const u32* cells) {
    const FrameId listId = FrameCreate(parentId, 0, code, CtlFrameListProc);
    CtlFrameListSetArrangeFunc(listId, ArrangeCells);
    // The code of an item is its index, by which send finds it. The corner, item 0, gets no
    // message and stays PLAIN.
    for (u32 i = 0; i < GRID * GRID; ++i)
        CtlFrameListAddItem(listId, 0, i, CellProc);
    const auto send = [listId](u32 cell, u32 msgId, u32 character) {
        FrameSendMsg(CtlFrameListGetItemFrameId(listId, cell), msgId, character);
    };
    for (u32 i = 0; i < MATRIX_ROW_COUNT; ++i)
        send((i + 1) * GRID, CELL_MSG_SET_HEADER, '1' + i);
    for (u32 i = 0; i < MATRIX_COLUMN_COUNT; ++i)
        send(i + 1, CELL_MSG_SET_HEADER, 'A' + i);
    for (u32 i = 0; i < CELLS; ++i) {
        const u32 row = cells[i] / MATRIX_COLUMN_COUNT, column = cells[i] % MATRIX_COLUMN_COUNT;
        // Number 81 would give row 9 and item 101, past the last one, 99.
        ASSERT(row < MATRIX_ROW_COUNT);
        ASSERT(column < MATRIX_COLUMN_COUNT);
        send(column + row * GRID + GRID + 1, CELL_MSG_SET_REQUESTED, '1' + i);
    }
}

// ---- The pad ----

enum EPadNotify : u32 { PAD_NOTIFY_DIGIT = FRAME_NOTIFY_EX, PAD_NOTIFY_CLEAR };

// The code of a digit key is the digit itself, so a click is passed on without a table; Clear has
// the next number, 10.
class CPad : public CUiCtl {
    static constexpr i32 DIGITS = 10, CHILD_CLEAR = 10;
    static constexpr f32 KEY = 32;

    void OnFrameCreate(FrameParam) override {
        for (i32 digit = 0; digit < DIGITS; ++digit) {
            const char16_t text[] = {static_cast<char16_t>('0' + digit), 0};
            FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX, digit, UiCtlBtnProc,
                        TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, text}}));
        }
        ActAddBtn(m_frameId, CHILD_CLEAR, 61655, nullptr, CTL_BTN_STYLE_NO_BOX);
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        // From one key to the next: at a text height of 16 this is 8 + 32 = 40, which leaves gaps
        // of 8.
        const f32 step = FrameGetTextHeight(m_frameId) / 2 + KEY;
        i32 slots[DIGITS];
        for (i32 i = 0; i < DIGITS; ++i)
            slots[i] = i;
        // slots[i] is the place of digit i. Swaps keep it a permutation, so no two digits share a
        // place. As this is part of the layout, a new layout moves the digits again.
        for (i32 i = 0; i < DIGITS; ++i)
            std::swap(slots[i], slots[RandInt(0, DIGITS - 1)]);
        for (i32 i = 0; i < DIGITS; ++i) {
            // Slots 0 to 8 fill three rows of three from the top. Slot 9 stands at the left of the
            // fourth, where Clear takes the other two columns.
            const f32 column = static_cast<f32>(slots[i] % 3), row = static_cast<f32>(slots[i] / 3 + 1);
            FrameSetRect(Child(i), {step * column, layout.size.height - step * row}, {KEY, KEY});
        }
        FrameSetRect(Child(CHILD_CLEAR), {step, layout.size.height - 4 * step}, {KEY + step, KEY});
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        // Three keys and two gaps across, four keys and three gaps down: 112 by 152 at a text
        // height of 16. Change it together with step in OnFrameLayout.
        const f32 text = FrameGetTextHeight(m_frameId);
        *measure.size = {text + 3 * KEY, 1.5f * text + 4 * KEY};
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (notify.childCode == CHILD_CLEAR)
            FrameNotify(m_frameId, PAD_NOTIFY_CLEAR);
        else
            FrameNotify(m_frameId, PAD_NOTIFY_DIGIT, notify.childCode);
    }
};

// ---- The dialog ----

class CMatrixCard : public CUiCtl {
    enum EChild : i32 {
        CHILD_TITLE = 0,
        CHILD_BTN_CANCEL = 1,
        CHILD_BTN_OK = 2,
        CHILD_EDIT = 3,
        CHILD_TEXT = 4,
        CHILD_GRID = 5,
        CHILD_PAD = 6,
    };
    static constexpr u32 ANSWER_CHARS = 33;
    static constexpr f32 GRID_SIZE = 256, BTN_WIDTH = 120;

    // createParam must point to CELLS cell numbers, which are read before this returns. Submit
    // starts disabled, as the field is empty.
    void OnFrameCreate(FrameParam createParam) override {
        ActAddText(m_frameId, CHILD_TITLE, 58760, nullptr, FRAME_STYLE_PARENT_LAYOUT, TEXT_STYLE_HEADER_1);
        constexpr u32 BTN = CTL_BTN_STYLE_NO_BOX | FRAME_STYLE_PARENT_LAYOUT;
        ActAddBtn(m_frameId, CHILD_BTN_CANCEL, TEXT_CANCEL, nullptr, BTN | CTL_BTN_STYLE_KEY_9);
        ActAddBtn(m_frameId, CHILD_BTN_OK, TEXT_SUBMIT, nullptr, BTN | CTL_BTN_STYLE_KEYS_ALT | FRAME_STYLE_DISABLED);
        CtlEditSetMaxChars(
            FrameCreate(m_frameId, CTL_EDIT_STYLE_PASSWORD | FRAME_STYLE_PARENT_LAYOUT, CHILD_EDIT, UiCtlEditProc),
            ANSWER_CHARS);
        ActAddText(m_frameId, CHILD_TEXT, 58761, nullptr, FRAME_STYLE_PARENT_LAYOUT);
        MakeGrid(m_frameId, CHILD_GRID, createParam.As<const u32>());
        FrameCreate(m_frameId, 0, CHILD_PAD, UiCtlProc<CPad>);
        FrameSetFocus(Child(CHILD_EDIT));
    }

    // The grid at the left; beside it the text, the pad and the field.
    void Arrange(CUiRoom& room) override {
        constexpr f32 RIGHT_WIDTH = 180;
        // At a text height of 16 the width is 256 + 16 + 180 = 452; the pad, then 112 wide, must
        // fit into RIGHT_WIDTH.
        const f32 margin = FrameGetTextHeight(m_frameId) / 2, width = GRID_SIZE + 2 * margin + RIGHT_WIDTH;
        room.FitWidth(width, width);
        room.Top(CHILD_TITLE);
        room.Gap(margin);
        // The calls use up the room one after the other, so their order is the layout: first the
        // buttons along the bottom, then the grid at the left, then the right column from the top
        // down.
        room.BottomRight(CHILD_BTN_OK, {.width = BTN_WIDTH});
        room.Inset(margin, FRAME_MARGIN_RIGHT);
        room.BottomRight(CHILD_BTN_CANCEL, {.width = BTN_WIDTH});
        room.EndRow(FRAME_MARGIN_BOTTOM);
        room.Inset(2 * margin, FRAME_MARGIN_BOTTOM);
        room.TopLeft(CHILD_GRID, {GRID_SIZE, GRID_SIZE});
        room.Inset(2 * margin, FRAME_MARGIN_LEFT);
        room.Top(CHILD_TEXT);
        room.Gap(margin);
        room.TopNarrow(CHILD_PAD);
        room.Gap(margin);
        room.TopNarrow(CHILD_EDIT, {BTN_WIDTH, 24});
    }

    void RefreshOk() const { Enable(CHILD_BTN_OK, CtlEditGetTextLength(Child(CHILD_EDIT)) != 0); }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Zeroed in advance: for Clear it stays empty, and behind an appended digit the terminator
        // is already there.
        char16_t answer[ANSWER_CHARS] = {};
        switch (notify.childCode) {
            case CHILD_BTN_CANCEL:
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) FrameNotify(m_frameId, FRAME_NOTIFY_EX);
                return;
            case CHILD_BTN_OK:
                if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
                CtlEditGetText(Child(CHILD_EDIT), ANSWER_CHARS, answer);
                // Emptied before the parent hears the answer, so it doesn't linger in the field.
                // The parent must copy the text it gets, since the buffer is wiped right after the
                // notification.
                CtlEditSetText(Child(CHILD_EDIT), u"");
                RefreshOk();
                FrameNotify(m_frameId, FRAME_NOTIFY_EX + 1, answer);
                OsSecureZero(answer, sizeof answer);
                return;
            case CHILD_EDIT:
                if (notify.notifyId == CTL_EDIT_NOTIFY_CHANGED) RefreshOk();
                return;
            case CHILD_PAD:
                if (notify.notifyId == PAD_NOTIFY_DIGIT) {
                    const u32 length = CtlEditGetTextLength(Child(CHILD_EDIT));
                    // With 30 characters the new digit goes to index 30 and the terminator behind
                    // it still fits. At 31 the click is ignored; nothing has been read into the
                    // buffer yet, so there is nothing to wipe.
                    if (length > ANSWER_CHARS - 3) return;
                    CtlEditGetText(Child(CHILD_EDIT), ANSWER_CHARS, answer);
                    answer[length] = static_cast<char16_t>('0' + notify.param.Value());
                }
                // Digit and Clear both go on from here. Other notifications must stop, because the
                // empty buffer would erase the field.
                if (notify.notifyId < FRAME_NOTIFY_EX) return;
                CtlEditSetText(Child(CHILD_EDIT), answer);
                OsSecureZero(answer, sizeof answer);
                return RefreshOk();
        }
    }

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
};

}  // namespace

u32 ActDlgMatrixCardProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CMatrixCard>(hdr, msg, out);
}
