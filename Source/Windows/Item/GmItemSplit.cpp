/*
 * Runs a small dialog that asks for a number between 1 and the size of a stack. The number can
 * come from typing, from the arrows or from the button for all; these paths meet in
 * GmItemSplitSetCount, which keeps the member, the field and the OK button in step. OK sends the
 * item and count to the parent as a notification and then closes the dialog. Messages about the
 * item can lower the count or close the dialog while it is open.
 */
#include "Windows/Item/GmItemSplit.h"

#include "Base/Str.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlScroll.h"
#include "Windows/Item/GmItemFrame.h"

namespace {

class CItemSplit : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
    static constexpr FrameParam BASE_PARAM{};
    static constexpr u32 STYLES = FRAME_STYLE_MODAL | FRAME_STYLE_POPUP;

private:
    enum EChild : i32 { CHILD_PROMPT, CHILD_VALUE, CHILD_SPINNER, CHILD_OK, CHILD_MAX, CHILD_CANCEL };
    static constexpr u32 CHARS = 8, TEXT_ALL = 962;

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 BUTTON = CTL_BTN_STYLE_ASPECT_4_5 | CTL_BTN_STYLE_NO_BOX;
        const auto* param = createParam.As<const GmItemSplitCreate>();
        ASSERT(param);
        ASSERT(param->itemId);
        m_itemId = param->itemId;
        FrameCreate(m_frameId, 0, CHILD_PROMPT, CtlTextProc, param->codedPrompt, u"TxtPrompt");
        CtlEditSetMaxChars(FrameCreate(m_frameId, CTL_EDIT_STYLE_NUMERIC, CHILD_VALUE, UiCtlEditProc, {}, u"EditValue"),
                           CHARS);
        GmItemSpinnerCreate(m_frameId, CHILD_SPINNER, u"Spinner");
        FrameCreate(m_frameId, BUTTON | CTL_BTN_STYLE_KEYS_ALT, CHILD_OK, UiCtlBtnProc, param->codedOk, u"BtnOk");
        FrameCreate(m_frameId, BUTTON, CHILD_MAX, UiCtlBtnProc, {}, u"BtnMax");
        FrameCreate(m_frameId, BUTTON | CTL_BTN_STYLE_KEY_9, CHILD_CANCEL, UiCtlBtnProc, TextEncodeId(TEXT_CANCEL),
                    u"BtnCancel");
        FrameSetForm(m_frameId, u"GmItemSplit");
        // The children have to exist by now, because this call writes the text of the button for
        // all and the next one fills the field and enables OK.
        GmItemSplitRefreshMax();
        ASSERT(m_maxCount > 1);
        GmItemSplitSetCount(1);
        FocusValue();
    }

    GmItemSplitSlot GetSlot() const { return m_slot; }
    void SetSlot(const GmItemSplitSlot& slot) { m_slot = slot; }
    void OnItem(const u32& itemId) {
        if (itemId == m_itemId) GmItemSplitRefreshMax();
    }
    void OnRemoved(const UiMsgItemPlace& place) const {
        if (place.itemId == m_itemId) FrameDestroy(m_frameId);
    }

    void GmItemSplitRefreshMax() {
        m_maxCount = ItemCliGetQuantity(m_itemId);
        CtlBtnSetText(Child(CHILD_MAX), TextEncodeIdArgs(TEXT_ALL, {{TEXT_NUM1, m_maxCount}}));
        // When 30 of 40 are chosen and the stack shrinks to 25, the count follows to 25. A growing
        // stack leaves the count alone.
        if (m_count > m_maxCount) GmItemSplitSetCount(m_maxCount);
    }
    void GmItemSplitSetCount(u32 count) {
        m_count = count;
        char16_t text[CHARS] = {};
        // Zero shows as an empty field with OK disabled, so the player can clear the number and
        // type another one.
        if (count) StrPrintf(text, u"%u", count);
        CtlEditSetText(Child(CHILD_VALUE), text);
        Enable(CHILD_OK, count);
    }
    void FocusValue() const {  // what is typed replaces the number
        FrameSetFocus(Child(CHILD_VALUE));
        CtlEditSetSelection(Child(CHILD_VALUE), CtlEditGetTextLength(Child(CHILD_VALUE)), 0);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_SPINNER) {
            // A step of -1 becomes the largest u32 and the sum wraps: 5 gives 4. From 0 it gives a
            // huge number, which the test against the maximum rejects, and from 1 it gives 0,
            // which is rejected too.
            const u32 count = m_count + static_cast<u32>(GmItemSpinnerGetStep(notify));
            if (count != m_count && count && count <= m_maxCount) GmItemSplitSetCount(count);
        } else if (notify.childCode == CHILD_VALUE) {
            if (notify.notifyId != CTL_EDIT_NOTIFY_CHANGED) return;
            char16_t text[CHARS];
            CtlEditGetText(notify.frameId, CHARS, text);
            const u32 count = StrToUnsigned(text);
            // Typing beyond the maximum puts the previous number back: with 40 in the stack and 4
            // entered, adding a 5 gives 45 and the field returns to 4.
            GmItemSplitSetCount(count > m_maxCount ? m_count : count);
        } else if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            OnClick(notify.childCode);
        }
    }
    void OnClick(i32 child) {
        // Id and answer are copied before anything is sent, so the steps after the notification
        // need no member of this object.
        const FrameId frameId = m_frameId;
        const GmItemCount answer{m_itemId, m_count};
        if (child == CHILD_MAX) {
            GmItemSplitSetCount(m_maxCount);
            FocusValue();
        } else if (child == CHILD_OK || child == CHILD_CANCEL) {
            // If the item has gone, OK closes the dialog without an answer, as cancelling does.
            if (child == CHILD_OK && ItemCliValidate(m_itemId)) FrameNotify(frameId, GM_ITEM_SPLIT_NOTIFY_OK, &answer);
            FrameDestroy(frameId);
        }
    }

    u32 m_itemId = 0;
    u32 m_count = 1;
    u32 m_maxCount = 0;
    GmItemSplitSlot m_slot;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_ITEM_SPLIT_MSG_GET_SLOT, &CItemSplit::GetSlot>(),
                                             UiOn<GM_ITEM_SPLIT_MSG_SET_SLOT, &CItemSplit::SetSlot>(),
                                             UiOn<UI_MSG_ITEM_CHANGED, &CItemSplit::OnItem>(),
                                             UiOn<UI_MSG_ITEM_REMOVED, &CItemSplit::OnRemoved>()};
};

}  // namespace

u32 GmItemSplitProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CItemSplit>(hdr, msg, out);
}

FrameId GmItemSplitOpen(FrameId parentId, i32 childCode, u32 itemId, u32 okText, u32 promptText) {
    // The child code holds one dialog at a time; an older one goes without sending an answer.
    if (const FrameId oldId = FrameGetChild(parentId, childCode)) FrameDestroy(oldId);
    const GmItemSplitCreate create{itemId, TextEncodeId(okText), TextEncodeId(promptText)};
    const FrameId id = FrameCreate(parentId, 0, childCode, GmItemSplitProc, &create);
    FrameSubclass(id, UiCtlDlgProc);
    return id;
}

FrameId GmItemSpinnerCreate(FrameId parentId, i32 childCode, const char16_t* name) {
    const FrameId id = FrameCreate(parentId, CTL_SCROLL_STYLE_ARROWS_ONLY, childCode, UiCtlScrollProc, {}, name);
    CtlScrollSetRange(id, 0, 1);
    return id;
}

i32 GmItemSpinnerGetStep(const FrameMsgNotify& notify) {
    // A step back counts up and a step forward counts down; other notifications compare as 0 - 0
    // and give 0.
    return (notify.notifyId == CTL_SCROLL_NOTIFY_LINE_BACK) - (notify.notifyId == CTL_SCROLL_NOTIFY_LINE_FORWARD);
}
