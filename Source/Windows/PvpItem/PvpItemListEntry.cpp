#include <algorithm>
#include <utility>

#include "Frame/Controls/CtlText.h"
#include "Game/Account/AcctCli.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstMission.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Item/GmCtlItemImage.h"
#include "Windows/Item/GmItemHelpers.h"
#include "Windows/PvpItem/PvpItemInternal.h"

namespace {

constexpr GrColor COLOR_CLOSED = 0xFFB4B4B4, COLOR_UNMET = 0xFFACACAC;

struct Texts {
    const char16_t *name = nullptr, *description = nullptr;
};

class CPvpItemEntry : public CUiRow {
    enum EChild : i32 { CHILD_ICON, CHILD_NAME, CHILD_DESCRIPTION };

    bool IsSpecial() const { return !m_entry.code; }
    bool IsWhatIsWorn() const { return IsSpecial() && !m_entry.isUpgrade; }
    bool IsLocked() const { return m_entry.isUpgrade && !IsSpecial() && PvpUnlockIsLocked(m_entry.code); }

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT = CTLTEXT_STYLE_VCENTER | UI_STYLE_IN_LAYOUT;
        m_entry = *createParam.As<const PvpItemEntryCreate>();
        const GmCtlItemImageCreate icon{.flags = GetIconFlags(), .id = GetIcon().id, .type = GetIcon().type};
        UiCreatePassive(m_frameId, 0, CHILD_ICON, GmCtlItemImageProc, &icon);
        FrameCreate(m_frameId, TEXT, CHILD_NAME, CtlTextProc);
        FrameCreate(m_frameId, TEXT, CHILD_DESCRIPTION, CtlTextProc);
        ShowTexts();
        Refresh();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == CTL_TEXT_NOTIFY_DECODED) FrameNotify(m_frameId, PVP_ENTRY_NOTIFY_TEXT);
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        constexpr u32 FILE_SOUND = 175330;
        if (UiIsClick(mouse)) UiPlaySound(FILE_SOUND);
        CUiRow::OnFrameMouseDown(mouse);
    }
    void Arrange(CUiRoom& room) override {
        const UiSize icon = m_entry.isUpgrade ? UiSize{26, 32} : UiSize{52, 64};
        const f32 line = FrameGetTextHeight(m_frameId);
        room.Inset(line / 4);
        room.Left(CHILD_ICON, icon);
        room.Inset(line / 2, FRAME_MARGIN_LEFT);
        room.Middle({CHILD_NAME, CHILD_DESCRIPTION});
    }

    // ---- What it stands for ----

    GmCtlItem GetIcon() const {
        if (m_entry.isUpgrade) return {0, m_entry.code, GM_CTL_ITEM_TYPE_PVP_UNLOCK};
        if (IsSpecial()) return {0, m_entry.itemId, GM_CTL_ITEM_TYPE_ITEM};
        return {0, m_entry.code, GM_CTL_ITEM_TYPE_PVP_ITEM};
    }
    u32 GetIconFlags() const { return GM_CTL_ITEM_NO_BACKGROUND_2 | (IsLocked() ? GM_CTL_ITEM_PLACEHOLDER : 0u); }
    u32 GetChapter() const {
        if (IsSpecial()) return 0;
        return m_entry.isUpgrade ? ConstItemPvpGetUnlock(m_entry.code).chapter
                                 : ConstItemPvpGetItem(m_entry.code).chapter;
    }
    bool MeetsRequirement() const {
        u32 attribute, value;
        if (m_entry.isUpgrade || IsSpecial() || !ItemCliPvpItemRequirement(m_entry.code, &attribute, &value))
            return true;
        const CharAttrib* const own = CharCliAttribGet(m_entry.agentId, attribute);
        return own && own->effective >= static_cast<i32>(value);
    }
    u32 GetRank() const {
        constexpr u32 BEHIND = 0x80000000;
        if (IsSpecial()) return 0;
        if (m_entry.isUpgrade)
            return (IsLocked() ? BEHIND : 0) + 1 + std::min(ConstItemPvpGetUnlock(m_entry.code).sortKey, BEHIND - 2);
        return (MeetsRequirement() ? 0 : BEHIND) + m_entry.code;
    }
    Texts GetTexts() const {
        constexpr u32 TEXT_NOTHING = 410, WITH_RARITY = 256, CONTEXT_UNKNOWN = 255;
        Texts texts{TextEncodeId(TEXT_NOTHING)};
        if (m_entry.isUpgrade && !IsSpecial())
            AccountCliPvpUnlockText(m_entry.code, 0, &texts.name, &texts.description);
        else if (!IsSpecial())
            ItemCliPvpItemText(m_entry.code, 0, &texts.name, &texts.description);
        else if (m_entry.itemId)
            ItemCliGetInfoText(m_entry.itemId, WITH_RARITY, 1, CONTEXT_UNKNOWN, &texts.name, &texts.description);
        return texts;
    }

    void OnUnlocked() const {
        ShowTexts();
        Refresh();
    }
    void OnEquipped(const UiMsgItemEquip& equip) {
        if (IsWhatIsWorn() && equip.inventoryId == GmItemGetAgentInventory(m_entry.agentId) &&
            equip.equipSlot == m_entry.equipSlot)
            SetWornItem(equip.itemId);
    }
    void OnUnequipped(const UiMsgItemEquip& equip) { OnGone(equip.itemId); }
    void OnRemoved(const UiMsgItemPlace& place) { OnGone(place.itemId); }
    void OnGone(u32 itemId) {
        if (IsWhatIsWorn() && itemId == m_entry.itemId) SetWornItem(0);
    }
    void SetWornItem(u32 itemId) {
        if (std::exchange(m_entry.itemId, itemId) == itemId) return;
        const GmCtlItem icon = GetIcon();
        Send(CHILD_ICON, GM_CTL_ITEM_MSG_SET_ITEM, &icon);
        ShowTexts();
        Refresh();
    }
    void ShowTexts() const {
        const Texts texts = GetTexts();
        CtlTextSetCodedText(Child(CHILD_NAME), texts.name ? texts.name : TextEncodeId(TEXT_UNKNOWN));
        FrameShow(Child(CHILD_DESCRIPTION), texts.description);
        if (texts.description) CtlTextSetCodedText(Child(CHILD_DESCRIPTION), texts.description);
        Rearrange();
    }
    void Refresh() const {
        constexpr u32 TEXT_NEEDS_CHAPTER = 373;
        const u32 chapter = GetChapter();
        const bool isOpen = !chapter || MissionCliGetPvpChapterMask() >> chapter & 1;
        const bool isUsable = isOpen && !IsLocked();
        const GrColor name = isUsable ? UI_COLOR_SELECTED : COLOR_CLOSED;
        const GrColor description = !isUsable ? UI_COLOR_DISABLED : MeetsRequirement() ? UI_COLOR_TEXT : COLOR_UNMET;
        CtlTextSetColor(Child(CHILD_NAME), &name);
        CtlTextSetColor(Child(CHILD_DESCRIPTION), &description);
        FrameEnable(m_frameId, isUsable);
        Send(CHILD_ICON, GM_CTL_ITEM_MSG_SET_FLAGS, GetIconFlags());
        if (isOpen)
            FrameClearTip(m_frameId);
        else
            UiTipSetText(m_frameId, TextEncodeIdArgs(TEXT_NEEDS_CHAPTER,
                                                     {{TEXT_CODED1, TextEncodeId(ConstChapterGetName(chapter))}}));
    }

    PvpItemEntryCreate m_entry{};

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<PVP_ENTRY_MSG_REFRESH, &CPvpItemEntry::Refresh>(),
                                             UiOn<PVP_ENTRY_MSG_GET_RANK, &CPvpItemEntry::GetRank>(),
                                             UiOn<UI_MSG_UNLOCK_ITEM, &CPvpItemEntry::OnUnlocked>(),
                                             UiOn<UI_MSG_ITEM_EQUIPPED, &CPvpItemEntry::OnEquipped>(),
                                             UiOn<UI_MSG_ITEM_UNEQUIPPED, &CPvpItemEntry::OnUnequipped>(),
                                             UiOn<UI_MSG_ITEM_REMOVED, &CPvpItemEntry::OnRemoved>()};
};

}  // namespace

u32 PvpItemEntryProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPvpItemEntry>(hdr, msg, out);
}
