/*
 * Puts a modal yes-or-no question before an action on a listed item and reports the answer to the
 * parent as a notification that carries the target item's id. MarpConfirmRemoval asks the hook
 * about the named item, or about the target if none is named, and opens the popup only for a
 * listed one. The answer arrives later, so the caller has to hold its action back when the
 * function returns true.
 */
#include "Windows/Item/MarpConfirmRemoval.h"

#include "Frame/Controls/CtlTextMl.h"
#include "Game/Item/ItemCli.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiCtl.h"

namespace {

bool (*s_isListed)(u32 itemId);

u32 GetText(u32 reason) {
    // Indexed by MarpRemoval::reason. Reason 1 has no text: its 0 trips the second assertion, so a
    // reason needs an entry here before it is used.
    constexpr u32 TEXTS[MARKETPLACE_CONFIRM_REMOVAL_REASONS] = {78775, 0,     79421, 78776, 78777,
                                                                78778, 78779, 78779, 78779, 78779};
    ASSERT(reason < MARKETPLACE_CONFIRM_REMOVAL_REASONS);
    ASSERT(TEXTS[reason]);
    return TEXTS[reason];
}

// The create parameter points to a MarpRemoval.
class CMarpConfirm : public CUiCtl {
    enum EChild : i32 { CHILD_YES, CHILD_NO, CHILD_TEXT };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_CONTINUE = 32, NAME_FLAGS = 247;
        const auto& removal = *createParam.As<const MarpRemoval>();
        // The parameter points to the caller's struct, which need not outlive the creation, so the
        // id is copied for the answer.
        m_targetItemId = removal.targetItemId;
        const u32 namedId = removal.namedItemId ? removal.namedItemId : removal.targetItemId;
        AddButton(CHILD_YES, TEXT_CONTINUE, CTL_BTN_STYLE_KEYS_ALT);
        AddButton(CHILD_NO, TEXT_CANCEL, CTL_BTN_STYLE_KEY_9);
        for (const i32 button : {CHILD_YES, CHILD_NO})
            FrameSetClassFlags(Child(button), UiCtlBtnProc, UI_BTN_WIDTH_100, 0);
        FrameCreate(
            m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TEXT, CtlTextMlProc,
            TextEncodeIdArgs(GetText(removal.reason), {{TEXT_CODED1, ItemCliGetName({namedId, NAME_FLAGS, 0})}}));
    }
    void Arrange(CUiRoom& room) override {
        constexpr f32 WIDTH = 340, GAP = 10;
        room.FitWidth(WIDTH, WIDTH);
        room.Top(CHILD_TEXT);
        room.Gap(GAP);
        room.TopLeft(CHILD_YES);
        room.Inset(GAP, FRAME_MARGIN_LEFT);
        room.TopLeft(CHILD_NO);
        room.EndRow(FRAME_MARGIN_TOP | FRAME_MARGIN_CENTER);
    }
    void OnFrameClose(u32&) override { FrameNotify(m_frameId, MARP_CONFIRM_NOTIFY_NO, m_targetItemId); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        // The parent may destroy this popup while it handles the answer. The id is copied first
        // because m_frameId can't be read after that, and FrameIsValid prevents a second
        // destruction.
        const FrameId frameId = m_frameId;
        FrameNotify(frameId, notify.childCode == CHILD_YES ? MARP_CONFIRM_NOTIFY_YES : MARP_CONFIRM_NOTIFY_NO,
                    m_targetItemId);
        if (FrameIsValid(frameId)) FrameDestroy(frameId);
    }

    u32 m_targetItemId = 0;
};

}  // namespace

bool MarpConfirmRemoval(FrameId parentId, i32 childCode, const MarpRemoval& removal) {
    if (!MarpIsListed(removal.namedItemId ? removal.namedItemId : removal.targetItemId)) return false;
    UiDestroyChild(parentId, childCode);
    const FrameId id =
        FrameCreate(parentId, FRAME_STYLE_POPUP | FRAME_STYLE_MODAL, childCode, UiCtlProc<CMarpConfirm>, &removal);
    FrameSubclass(id, UiCtlDlgProc, UI_DLG_CLOSE);
    return true;
}

void MarpSetListedHook(bool (*isListed)(u32 itemId)) {
    s_isListed = isListed;
}

bool MarpIsListed(u32 itemId) {
    return s_isListed && s_isListed(itemId);
}
