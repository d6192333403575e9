/*
 * Lets the player mix dyes in a few slots, see the mix on an item in a preview of his character,
 * and apply it. Slots and preview accept dragged items and notify the window, which keeps the item
 * and dye ids, computes the mix from them and sends it to the preview. A change ends in
 * UpdateWarning, which looks for a reason why the dyeing can't go ahead, shows it, and enables the
 * apply button only if there is none. The ids live both in the children and in the window, so a
 * change made in one must reach the other.
 */
#include <algorithm>

#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/UiMsg.h"
#include "Text/ConstLook.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Item/GmCtlItemImage.h"
#include "Windows/Item/GmItemHelpers.h"
#include "Windows/Look/GmLookInternal.h"
#include "Windows/Vendor/VnItem.h"

// A colour is a row of dyes, 4 bits each. What was added last has the lowest bits.

namespace {

constexpr u32 DYE_BITS = 4, DYE_MASK = (1 << DYE_BITS) - 1;

// Yields 0 as well for an id that doesn't exist, an item of another type and a dye for which
// VnItemHasDetail is false, so callers use it as the test for a usable dye.
u32 GetDyes(u32 itemId) {  // that the item brings, 0 none
    u32 dyes = 0;
    if (ItemCliValidate(itemId) && ItemCliGetData(itemId)->type == ITEM_TYPE_DYE && VnItemHasDetail(itemId))
        ItemCliGetDyeColor(itemId, &dyes);
    return dyes;
}

// ---- A place for a dye ----

constexpr u32 DYE_SLOT_MSG_CLEAR = GM_CTL_ITEM_MSG_EX;    // without a notification
constexpr u32 DYE_SLOT_NOTIFY_CHANGED = FRAME_NOTIFY_EX;  // param: item id, 0 none

class CDyeSlot : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = GmCtlItemImageProc;
    static constexpr FrameParam BASE_PARAM{};

private:
    void OnFrameCreate(FrameParam dyeId) override {
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DEFAULT | FRAME_MOUSE_DROP, 0);
        FrameSetTipPlacement(m_frameId, FRAME_TIP_TOP | FRAME_TIP_RIGHT, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT, {-20, -20});
        Highlight(false);
        Show(dyeId.Value());
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (mouse.button || !m_dyeId) return;
        CGmItemPress press;
        // Change clears m_dyeId, so the drag has to take the id first. The slot is empty from the
        // start of the drag.
        press.BeginDrag(m_frameId, GM_DRAG_SLOT_DYE, m_dyeId, 1);
        Change(0);
    }

    static u32 GetOffered(const FrameMsgDrag& drag) {
        // A dye pulled out of a slot has its own drag type; everything else is read as an item
        // drag.
        const u32 itemId = GmItemDragGetItem(drag, drag.dragType == GM_DRAG_SLOT_DYE ? GM_DRAG_SLOT_DYE : GM_DRAG_ITEM);
        return GetDyes(itemId) ? itemId : 0;
    }
    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        if (!GetOffered(drag)) return;
        GmItemDragAnswer(drag) = GM_ITEM_DROP_MOVE;
        Highlight(true);
    }
    void OnFrameDragHover(bool isTarget) override {
        if (!isTarget) Highlight(false);
    }
    void OnFrameDrop(const FrameMsgDrag& drag) override {
        Highlight(false);
        Change(GetOffered(drag));
    }
    void OnFrameDragMove(const FrameMsgDrag& drag) override { GmItemSetDropCursor(m_frameId, drag.accept.Value()); }
    void OnFrameDragEnd(const FrameMsgDrag&) override { FrameClearCursor(m_frameId); }
    void Highlight(bool isOn) const {
        FrameSendMsg(m_frameId, GM_CTL_ITEM_MSG_SET_FLAGS,
                     GM_CTL_ITEM_NO_TIP | (isOn ? u32{GM_CTL_ITEM_HIGHLIGHT} : 0));
    }
    // For changes that the window doesn't know of yet. Clear and OnFrameCreate use Show alone,
    // since there the window already has the id.
    void Change(u32 dyeId) {
        Show(dyeId);
        FrameNotify(m_frameId, DYE_SLOT_NOTIFY_CHANGED, dyeId);
    }
    void Clear() { Show(0); }
    void OnRemoved(const UiMsgItemPlace& place) {
        if (place.itemId == m_dyeId) Change(0);
    }
    void Show(u32 dyeId) {
        m_dyeId = dyeId;
        GmCtlItemSetItem(m_frameId, dyeId);
        FrameClearTip(m_frameId);
        if (!GetDyes(dyeId)) return;
        const char16_t* names = TextEncodeId(TEXT_EMPTY);
        // Reads from the lowest digit up: 0x52 gives the name of colour 2, a separator and the
        // name of colour 5. A separator is added only while higher digits remain.
        for (u32 dyes = GetDyes(dyeId); dyes; dyes >>= DYE_BITS) {
            if ((dyes & DYE_MASK) < ITEM_COLORS) names = TextConcatId(names, ConstItemGetColorName(dyes & DYE_MASK));
            if (dyes > DYE_MASK) names = TextConcatId(names, TEXT_LIST_SEPARATOR);
        }
        UiTipSetText(m_frameId, names);
    }

    u32 m_dyeId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<DYE_SLOT_MSG_CLEAR, &CDyeSlot::Clear>(),
                                             UiOn<UI_MSG_ITEM_REMOVED, &CDyeSlot::OnRemoved>()};
};

// ---- The character in the new colour ----

constexpr u32 DYE_PREVIEW_MSG_SET_MIX = DOLL_MSG_EX;  // value
constexpr u32 DYE_PREVIEW_NOTIFY_CHANGED = 9;         // param: item id, 0 none

// Dark enough for somebody in just this colour to stand out from it.
GrColor MixBackground(u32 dyes) {
    constexpr GrColor GREY = 0xFF808080;
    // Added to the divisor for each dye, so the result is a third of the average: red values of
    // 240 and 120 add up to 360, and 360 / 6 gives 60.
    constexpr u32 SHADE = 3;
    u32 sums[3] = {}, count = 0;
    for (; dyes; dyes >>= DYE_BITS) {
        if ((dyes & DYE_MASK) >= ITEM_COLORS) continue;
        const GrColor color = ConstItemDyeToRgb(ConstItemGetDyeHsl(dyes & DYE_MASK, 0));
        for (u32 i = 0; i < std::size(sums); ++i)
            sums[i] += color >> 8 * i & 0xFF;
        count += SHADE;
    }
    // The count is 0 when no digit is a known colour; the test then also avoids a division by
    // zero.
    return count ? 0xFF000000 | sums[2] / count << 16 | sums[1] / count << 8 | sums[0] / count : GREY;
}

// Keeps its own item and mix, because they arrive separately: the item at creation or by a drop,
// the mix by a message from the window. ShowItem sends both together after either has changed.
class CDyePreview : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = GmDollProc;
    static constexpr FrameParam BASE_PARAM{};

private:
    void OnFrameCreate(FrameParam itemId) override {
        m_itemId = itemId.Value();
        FrameSubclass(m_frameId, UiCtlPanelProc, UI_PANEL_OVERLAY);
        FrameSendMsg(m_frameId, DOLL_MSG_SET_APPEARANCE, LookGetOwn());
        Dress();
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
    }
    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        if (GetOffered(drag)) GmItemDragAnswer(drag) = GM_ITEM_DROP_MOVE;
    }
    void OnFrameDrop(const FrameMsgDrag& drag) override { Change(GetOffered(drag)); }
    void OnRemoved(const UiMsgItemPlace& place) {
        if (place.itemId == m_itemId) Change(0);
    }
    void SetMix(u32 mix) {
        m_mix = mix;
        ShowItem();
        const DollTint tint{MixBackground(m_mix), false};
        FrameSendMsg(m_frameId, DOLL_MSG_SET_TINT, &tint);
    }

    // Only what can be worn can be shown.
    static u32 GetOffered(const FrameMsgDrag& drag) {
        const u32 itemId = GmItemDragGetItem(drag, GM_DRAG_ITEM);
        return GmDyeCanDyeItem(itemId) && GetEquipSlot(itemId) != ITEM_EQUIP_SLOTS ? itemId : 0;
    }
    // ITEM_EQUIP_SLOTS as the result means that the item doesn't exist or can't be worn.
    static u32 GetEquipSlot(u32 itemId) {
        return ItemCliValidate(itemId) ? ItemCliGetTypeEquipSlot(ItemCliGetData(itemId)->type) : ITEM_EQUIP_SLOTS;
    }
    void Change(u32 itemId) {
        m_itemId = itemId;
        Dress();
        FrameNotify(m_frameId, DYE_PREVIEW_NOTIFY_CHANGED, itemId);
    }
    void Dress() const {
        // The slot of the item to be dyed is left out here, and ShowItem fills it with the dyed
        // piece. Without a wearable item the cleared bit belongs to no slot, so the character
        // keeps all he wears.
        LookDress(m_frameId, EQUIP_MASK_ALL & ~(1u << GetEquipSlot(m_itemId)), LOOK_IN_OUTPOST);
        ShowItem();
    }
    void ShowItem() const {
        constexpr u32 FOCUS_OF_SLOT[ITEM_EQUIP_SLOTS] = {7, 8, 9, 10, 11, 12, 13, 9, 11};
        const u32 slot = GetEquipSlot(m_itemId);
        // Must come before FOCUS_OF_SLOT is read, as this value lies one past its end.
        if (slot == ITEM_EQUIP_SLOTS) return;
        const DollItem item{m_itemId, slot, m_mix};
        const DollControl control{true, true, FOCUS_OF_SLOT[slot]};
        const DollFocus focus{control.focusMode, false};
        FrameSendMsg(m_frameId, DOLL_MSG_SET_ITEM, &item);
        FrameSendMsg(m_frameId, DOLL_MSG_SET_CONTROL, &control);
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
        FrameSendMsg(m_frameId, DOLL_MSG_SET_FOCUS, &focus);
    }

    u32 m_itemId = 0;
    u32 m_mix = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<DYE_PREVIEW_MSG_SET_MIX, &CDyePreview::SetMix>(),
                                             UiOn<UI_MSG_ITEM_REMOVED, &CDyePreview::OnRemoved>()};
};

// ---- The window ----

class CDye : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_DYE = 56283;
        constexpr FrameSize16 MAX_SIZE{400, 600};
        constexpr GrColor WARNING_COLOR = 0xFFFC423B;
        static constexpr const char16_t* SLOT_NAMES[DYE_SLOTS] = {u"Dye1", u"Dye2", u"Dye3", u"Dye4"};
        // Without a parameter the window opens with neither item nor dye.
        const UiMsgDyeOpen open = createParam ? *createParam.As<const UiMsgDyeOpen>() : UiMsgDyeOpen{};
        m_itemId = open.targetItemId;
        m_dyeId[0] = open.dyeItemId;
        FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX, DYE_CHILD_APPLY, UiCtlBtnProc, TextEncodeId(TEXT_DYE), u"Apply");
        FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX, DYE_CHILD_CANCEL, UiCtlBtnProc, TextEncodeId(TEXT_CANCEL),
                    u"Cancel");
        for (u32 slot = 0; slot < DYE_SLOTS; ++slot)
            FrameCreate(m_frameId, 0, DYE_CHILD_SLOTS + static_cast<i32>(slot), UiCtlProc<CDyeSlot>, m_dyeId[slot],
                        SLOT_NAMES[slot]);
        FrameCreate(m_frameId, DOLL_STYLE_BACKGROUND, DYE_CHILD_PREVIEW, UiCtlProc<CDyePreview>, m_itemId, u"Preview");
        CtlTextSetColor(FrameCreate(m_frameId, 0, DYE_CHILD_WARNING, CtlTextProc, {}, u"MixWarning"), &WARNING_COLOR);
        FrameSetForm(m_frameId, u"GmView-Dye");
        FrameSetMaxSize(m_frameId, MAX_SIZE);
        // Comes last, since it sends to the preview and the warning, which must exist by then.
        UpdateMix();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == DYE_CHILD_PREVIEW && notify.notifyId == DYE_PREVIEW_NOTIFY_CHANGED) {
            // The preview has already dressed itself and the mix doesn't depend on the item, so
            // only the warning has to follow.
            m_itemId = notify.param.Value();
            UpdateWarning();
        }
        // Button clicks and slot changes share this id, and the child code tells them apart. For a
        // code below the slots the cast to unsigned wraps to a huge number, which fails the
        // comparison with DYE_SLOTS.
        if (notify.notifyId != FRAME_NOTIFY_EX) return;
        if (notify.childCode == DYE_CHILD_APPLY)
            Apply();
        else if (notify.childCode == DYE_CHILD_CANCEL)
            FrameDestroy(m_frameId);
        else if (const u32 slot = static_cast<u32>(notify.childCode - DYE_CHILD_SLOTS); slot < DYE_SLOTS)
            FillSlot(slot, notify.param.Value());
    }

    // A stack serves as many slots as it has dyes: the new one first.
    void FillSlot(u32 slot, u32 dyeId) {
        if (dyeId == m_dyeId[slot]) return;
        const u32 quantity = dyeId ? ItemCliGetQuantity(dyeId) : 0;
        // With two dyes in the stack and slots 0 and 1 filled from it, filling slot 2 keeps slot 0
        // (1 < 2) and empties slot 1 (2 < 2 fails), so two slots stay filled. The target slot is
        // never counted, because the return above rules out that it holds this id.
        for (u32 other = 0, used = 0; dyeId && other < DYE_SLOTS; ++other) {
            if (m_dyeId[other] != dyeId || ++used < quantity) continue;
            m_dyeId[other] = 0;
            Send(DYE_CHILD_SLOTS + static_cast<i32>(other), DYE_SLOT_MSG_CLEAR);
        }
        m_dyeId[slot] = dyeId;
        UpdateMix();
    }
    void UpdateMix() {
        m_mix = 0;
        // Each digit pushes the earlier ones up: slots with 3 and 5 give 0x35. The mask keeps the
        // last four digits, so a fifth would push out the first.
        for (const u32 dyeId : m_dyeId)
            for (u32 dyes = GetDyes(dyeId); dyes; dyes >>= DYE_BITS)
                m_mix = (m_mix << DYE_BITS | (dyes & DYE_MASK)) & 0xFFFF;
        Send(DYE_CHILD_PREVIEW, DYE_PREVIEW_MSG_SET_MIX, m_mix);
        UpdateWarning();
    }

    // The first reason found is the one shown, and TEXT_EMPTY means that there is none. The item
    // is validated first because its data is read further down.
    u32 FindFault() const {  // string id
        constexpr u32 TEXT_NO_MIX = 56450, TEXT_NO_ITEM = 56451, TEXT_SAME_COLOR = 56452, TEXT_ONE_DYE_TWICE = 56453,
                      TEXT_MIXED_KINDS = 56400;
        if (!ItemCliValidate(m_itemId)) return TEXT_NO_ITEM;
        if (!m_mix) return TEXT_NO_MIX;
        // An item that brings more than one digit counts as mixed, and can't go together with one
        // that brings a single dye.
        const auto hasDye = [this](bool isMixed) {
            return std::ranges::any_of(
                m_dyeId, [isMixed](u32 dyeId) { return GetDyes(dyeId) && isMixed == (GetDyes(dyeId) > DYE_MASK); });
        };
        if (hasDye(false) && hasDye(true)) return TEXT_MIXED_KINDS;
        // Strips digits that are 0 or equal to the lowest one. 0x33 leaves nothing, so it is one
        // dye twice; 0x35 stops at the 3 and passes.
        u32 rest = m_mix >> DYE_BITS;
        while (rest && ((rest & DYE_MASK) == 0 || (rest & DYE_MASK) == (m_mix & DYE_MASK)))
            rest >>= DYE_BITS;
        if (m_mix > DYE_MASK && !rest) return TEXT_ONE_DYE_TWICE;
        const ItemData& item = *ItemCliGetData(m_itemId);
        // Compared by counts because the order of the dyes doesn't matter: an item with 0x35
        // already has the colour of a mix of 0x53.
        const bool isSame = item.flags & ITEM_FLAG_NEW_COLOR && DyeColorCounts(item.color) == DyeColorCounts(m_mix);
        return isSame ? TEXT_SAME_COLOR : u32{TEXT_EMPTY};
    }
    void UpdateWarning() const {
        const u32 fault = FindFault();
        CtlTextSetCodedText(Child(DYE_CHILD_WARNING), TextEncodeId(fault));
        Enable(DYE_CHILD_APPLY, fault == TEXT_EMPTY);
    }

    void Apply() {
        constexpr u32 SOUND_DYE = 91632;
        if (!ItemCliValidate(m_itemId)) return UpdateWarning();  // it was worn, and has gone
        u32 dyeIds[DYE_SLOTS];
        // Closes the gaps between filled slots: ids 7, 0, 9, 0 are sent as 7, 9.
        const auto end = std::ranges::copy_if(m_dyeId, dyeIds, [](u32 dyeId) { return dyeId != 0; }).out;
        ItemCliDyeItem(m_itemId, {dyeIds, end});
        UiPlaySound(SOUND_DYE);
        FrameDestroy(m_frameId);
    }

    u32 m_mix = 0;
    u32 m_dyeId[DYE_SLOTS] = {};
    u32 m_itemId = 0;
};

}  // namespace

u32 DyeProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CDye>(hdr, msg, out);
}

bool GmDyeCanDyeItem(u32 itemId) {
    if (!ItemCliValidate(itemId)) return false;
    const ItemData& item = *ItemCliGetData(itemId);
    const u32 inventoryId = ItemCliGetInventoryId(itemId);
    // The item has to be in an inventory, and that inventory has to belong to the character under
    // the player's control.
    return !(item.flags & ITEM_FLAG_NO_DYE) && item.type != ITEM_TYPE_DYE && inventoryId &&
           GmItemGetInventoryAgent(inventoryId) == CharCliAgentGetControlled();
}

u32 DyeColorCounts(u32 color) {
    u32 counts = 0;
    for (; color; color >>= DYE_BITS) {
        // Each dye number has a two-bit counter at twice its number. 0x353 has two of 3 and one of
        // 5, which gives 2 << 6 | 1 << 10 = 0x480, the same as 0x533. Masking the sum with 3 keeps
        // a carry out of the next counter.
        const u32 shift = 2 * (color & DYE_MASK), count = counts >> shift & 3;
        counts = (counts & ~(3u << shift)) | ((count + 1) & 3) << shift;
    }
    return counts;
}
