/*
 * Shows the mercenary slots of the account, lets the player turn the current character into a
 * mercenary and release one again. The window's Select is the hub: it sends the slot to the large
 * preview and to the row, then sets text and buttons from the hero data. That data isn't kept here
 * but looked up by slot each time, and an appearance of 0 stands for a free slot. After creating
 * or releasing, Refresh has the row show its figures anew and selects the same slot again.
 */
#include <algorithm>
#include <string_view>

#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Account/AcctCli.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiScreens.h"
#include "Windows/Item/GmItemHelpers.h"
#include "Windows/Item/GmItemSplit.h"
#include "Windows/Look/GmLookInternal.h"

namespace {

// Slots count from 0 and are added to HERO_MERCENARY to give the hero id. The slot must be below
// MERCENARIES, whether or not the account has bought it.
const CharHeroData& GetMercenary(u32 slot) {
    ASSERT(slot < MERCENARIES);
    return *CharCliHeroFind(HERO_MERCENARY + slot);
}

// Each count is capped before it is added, so that a huge one can't overflow the sum, and the sum
// is capped again. Counts of 2, 3 and 0 give 5 slots, as far as MERCENARIES allows.
u32 CountSlots() {
    constexpr u32 COUNTS[] = {119, 120,
                              121};  // account features: slots that were bought one, three and eight at a time
    u32 slots = 0;
    for (const u32 entry : COUNTS)
        slots += std::min(AccountCliGetCount(entry), MERCENARIES);
    return std::min(slots, MERCENARIES);
}

void ShowMercenary(FrameId dollId, const CharHeroData& mercenary) {
    FrameSendMsg(dollId, DOLL_MSG_SET_APPEARANCE, mercenary.appearance);
    for (u32 i = 0; i < CHAR_LOOK_PARTS; ++i)
        GmDollSetPart(dollId, mercenary.items[i], mercenary.dyes[i]);
}

// ---- The mercenary of a slot, or who could become one ----

constexpr u32 PREVIEW_MSG_SHOW = DOLL_MSG_EX;  // value: slot

// Dresses again when an item is put on or taken off, since a free slot shows the player's own
// character in its current equipment. Each time the figure also fades in anew.
class CMercenaryPreview : public CLookPreview {
    void OnFrameCreate(FrameParam) override { Focus(DOLL_FOCUS_WHOLE); }
    void ShowSlot(u32 slot) {
        m_slot = slot;
        Dress();
    }
    void Dress() {
        constexpr u32 HANDS = 1u << ITEM_EQUIP_PRIMARY_HAND | 1u << ITEM_EQUIP_SECONDARY_HAND;
        const CharHeroData& mercenary = GetMercenary(m_slot);
        FrameSendMsg(m_frameId, DOLL_MSG_SET_COMPOSITE);
        // A mercenary gets the mask 0, which sends an empty item for each slot, so that the
        // player's own armour doesn't stay on from a free slot shown before. A free slot gets the
        // whole equipment except what the two hands hold.
        LookDress(m_frameId, mercenary.appearance ? 0 : EQUIP_MASK_ALL & ~HANDS, LOOK_IN_GAME);
        if (mercenary.appearance)
            ShowMercenary(m_frameId, mercenary);
        else
            FrameSendMsg(m_frameId, DOLL_MSG_SET_APPEARANCE, LookGetOwn());
        FadeIn();
    }

    u32 m_slot = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<PREVIEW_MSG_SHOW, &CMercenaryPreview::ShowSlot>(),
                                             UiOn<UI_MSG_ITEM_EQUIPPED, &CMercenaryPreview::Dress>(),
                                             UiOn<UI_MSG_ITEM_UNEQUIPPED, &CMercenaryPreview::Dress>()};
};

class CMercenaryPicker : public CLookPicker {
    // For a free slot the answer is false before anything is sent, so the row leaves that figure
    // at opacity 0.
    bool Show(FrameId dollId, u32 slot) const override {
        constexpr DollFocus WHOLE{0, true};
        if (!GetMercenary(slot).appearance) return false;
        FrameSendMsg(dollId, DOLL_MSG_SET_COMPOSITE);
        ShowMercenary(dollId, GetMercenary(slot));
        FrameSendMsg(dollId, DOLL_MSG_SET_FOCUS, &WHOLE);
        return true;
    }
};

// ---- The window ----

constexpr u32 s_chatters[MERCENARY_CHATTERS] = {93735, 93751, 93767, 93783, 93799, 93815, 93831,
                                                93847, 93863, 93879, 93927, 93943, 93895, 93911};  // string ids

class CMercenaryRoster : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_RELEASE = 93651, TEXT_CREATE = 93650;
        const auto add = [this](i32 child, const char16_t* name, FrameMsgProc proc, u32 styles, FrameParam param = {}) {
            return FrameCreate(m_frameId, styles, child, proc, param, name);
        };
        constexpr u32 PUSH = CTL_BTN_STYLE_NO_BOX;
        add(MERCENARY_CHILD_RELEASE, u"Apply", UiCtlBtnProc, PUSH, TextEncodeId(TEXT_RELEASE));
        add(MERCENARY_CHILD_CANCEL, u"Cancel", UiCtlBtnProc, PUSH, TextEncodeId(TEXT_CANCEL));
        add(MERCENARY_CHILD_CREATE, u"Random", UiCtlBtnProc, PUSH, TextEncodeId(TEXT_CREATE));
        add(MERCENARY_CHILD_PREVIEW, u"Preview", UiCtlProc<CMercenaryPreview>, DOLL_STYLE_BACKGROUND);
        GmItemSpinnerCreate(m_frameId, MERCENARY_CHILD_CHATTER, u"SpinnerChatter");
        add(MERCENARY_CHILD_CHATTER_TEXT, u"CostText", CtlTextMlProc, 0);
        add(MERCENARY_CHILD_INFO, u"InfoText", CtlTextMlProc, 0);
        add(MERCENARY_CHILD_PICKER, u"RosterPicker", UiCtlProc<CMercenaryPicker>, 0);
        FrameSetForm(m_frameId, u"GmView-MercenaryRoster");
        // The children must exist by now, and the count must come before the refresh, which goes
        // through the figures made for that count. The first Select happens inside Refresh, for
        // slot 0.
        Send(MERCENARY_CHILD_PICKER, LOOK_PICKER_MSG_SET_COUNT, CountSlots());
        ChangeChatter(0);
        Refresh();
    }

    void Refresh() {
        Send(MERCENARY_CHILD_PICKER, LOOK_PICKER_MSG_REFRESH);
        Select(m_slot);
    }
    // Compares by name, within the slots the account has. If the player has no name yet, the loop
    // doesn't run and the answer is no.
    static bool IsOwnCharacterTaken() {
        const char16_t* const ownName = CharCliPlayerGetName(MissionCliGetPlayerId());
        for (u32 slot = 0; ownName && slot < CountSlots(); ++slot)
            if (GetMercenary(slot).appearance && std::u16string_view(GetMercenary(slot).name) == ownName) return true;
        return false;
    }
    void Select(u32 slot) {
        constexpr u32 TEXT_IS_TAKEN = 93733, TEXT_IS_FREE = 93734, TEXT_NO_SLOTS = 60790;
        m_slot = slot;
        Send(MERCENARY_CHILD_PREVIEW, PREVIEW_MSG_SHOW, slot);
        Send(MERCENARY_CHILD_PICKER, LOOK_PICKER_MSG_SELECT, slot);
        const CharHeroData& mercenary = GetMercenary(slot);
        // The reasons are tested in this order: no slots at all, then the player's character being
        // a mercenary already. Creating needs a free slot and neither reason. An account without
        // slots still has slot 0 selected here, but its button stays disabled.
        const u32 emptyText = !CountSlots() ? TEXT_NO_SLOTS : IsOwnCharacterTaken() ? TEXT_IS_TAKEN : TEXT_IS_FREE;
        const bool canCreate = !mercenary.appearance && emptyText == TEXT_IS_FREE;
        CtlTextMlSetCodedText(Child(MERCENARY_CHILD_INFO),
                              mercenary.appearance ? TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, mercenary.name}})
                                                   : TextEncodeId(emptyText));
        FrameShow(Child(MERCENARY_CHILD_CHATTER), canCreate);
        FrameShow(Child(MERCENARY_CHILD_CHATTER_TEXT), canCreate);
        Enable(MERCENARY_CHILD_CREATE, canCreate);
        Enable(MERCENARY_CHILD_RELEASE, mercenary.appearance);
    }
    void ChangeChatter(i32 step) {
        // MERCENARY_CHATTERS is added first because the step can be negative while the sum is
        // unsigned: from 0 a step of -1 gives 0 + 14 - 1 = 13, and from 13 a step of 1 gives 28 %
        // 14 = 0.
        m_chatter = (m_chatter + MERCENARY_CHATTERS + static_cast<u32>(step)) % MERCENARY_CHATTERS;
        CtlTextMlSetCodedText(Child(MERCENARY_CHILD_CHATTER_TEXT), TextEncodeId(s_chatters[m_chatter]));
    }

    // The spinner and the row are dealt with first, since their notifications mean something else
    // than a click. What gets past the test for FRAME_NOTIFY_EX is told apart by child code alone,
    // the popup's answer included.
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == MERCENARY_CHILD_CHATTER) {
            if (const i32 step = GmItemSpinnerGetStep(notify)) ChangeChatter(step);
            return;
        }
        if (notify.childCode == MERCENARY_CHILD_PICKER && notify.notifyId == LOOK_PICKER_NOTIFY_PICK)
            return Select(notify.param.Value());
        if (notify.notifyId != FRAME_NOTIFY_EX) return;  // a click, or the name was confirmed
        switch (notify.childCode) {
            case MERCENARY_CHILD_RELEASE:
                return AskToRelease();
            case MERCENARY_CHILD_CANCEL:
                return FrameDestroy(m_frameId);
            case MERCENARY_CHILD_CREATE:
                // The client gets the index of the chatter, not its string id.
                CharCliMercenaryCreate(HERO_MERCENARY + m_slot, m_chatter);
                return Refresh();
            case MERCENARY_CHILD_CONFIRM:
                CharCliMercenaryRelease(HERO_MERCENARY + m_slot);
                return Refresh();
        }
    }
    // Borrows the screen for deleting a character and puts its own question into it. The popup is
    // made as the child MERCENARY_CHILD_CONFIRM, so its answer arrives in OnFrameNotify, which
    // releases whoever is in m_slot at that moment. Being modal, it goes with the slot it was
    // opened for.
    void AskToRelease() const {
        constexpr u32 TEXT_QUESTION = 93646;
        const char16_t* const name = GetMercenary(m_slot).name;
        const FrameId id = UiScreenCreate(UI_SCREEN_CHAR_DELETE, m_frameId, FRAME_STYLE_POPUP | FRAME_STYLE_MODAL,
                                          MERCENARY_CHILD_CONFIRM, name);
        CtlTextSetCodedText(FrameGetChild(id, CHAR_DELETE_CHILD_QUESTION),
                            TextEncodeIdArgs(TEXT_QUESTION, {{TEXT_STR1, name}}));
        FrameSubclass(id, UiCtlDlgProc);
    }

    u32 m_slot = 0;
    u32 m_chatter = 0;
};

}  // namespace

u32 GmMercenaryRosterProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CMercenaryRoster>(hdr, msg, out);
}
