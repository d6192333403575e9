/*
 * Makes an inventory slot out of the item image control, as the source of a drag and as its
 * target, and holds the rules for which tool, dye or upgrade works on which item. While something
 * is dragged over the slot, Judge's answer is stored in the drag, and the drop acts on that answer
 * without judging again. Moves and equipping are only reported to the parent, whereas uses go
 * through UseOn to broadcasts and item commands, sometimes after a question. The slot's state is
 * turned into flags of the image control in UpdateDisplay.
 */
#include <utility>

#include "Game/Char/CharCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/UiMsg.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "View/CpsApi.h"
#include "Windows/Inventory/InvInternal.h"
#include "Windows/Item/MarpConfirmRemoval.h"
#include "Windows/Look/GmLook.h"

namespace {

constexpr u32 SOUND_DYE = 91632, SOUND_APPLY = 91622;
constexpr u32 UPGRADE_PREFIX = 0x10000, UPGRADE_SUFFIX = 0x100000, UPGRADE_INSCRIPTION = 0x4000000;

// ---- What can be used on what ----

bool CanUpgrade(u32 targetId, u32 componentId) {
    constexpr u32 INSCRIBABLE = 0x8000000;
    // An inscription also needs a target with the INSCRIBABLE flag; other components need only the
    // general check.
    return ItemCliCanUpgrade(targetId, componentId) && (!(ItemCliGetData(componentId)->flags & UPGRADE_INSCRIPTION) ||
                                                        ItemCliGetData(targetId)->flags & INSCRIBABLE);
}

// Tells whether the tool can salvage the target, and whether the player gets a choice first. Both
// ids must be valid, as the data is read without a check.
i32 JudgeTool(u32 targetId, u32 toolId) {
    constexpr u32 TYPES_UNBREAKABLE = 1u << ITEM_TYPE_BAG | 1u << 9 | 1u << 18 | 1u << ITEM_TYPE_TOOL | 1u << 31;
    const ItemData& target = *ItemCliGetData(targetId);
    // The test for 32 keeps the shift in range: type 9 is found in the mask and refused, while
    // type 32 skips the mask. A target that is itself a modifier is refused as well.
    if (target.flags & ITEM_FLAG_PVP || (target.type < 32 && TYPES_UNBREAKABLE >> target.type & 1) ||
        ItemCliGetModifierKind(targetId) != ITEM_TYPES)
        return GM_ITEM_DROP_NONE;
    const u32 tool = ItemCliGetTool(toolId);
    const bool givesMaterials = InvGivesMaterials(targetId) && tool != INV_TOOL_SALVAGE_UPGRADES;
    const bool givesUpgrades = target.flags & ITEM_FLAG_UPGRADES && !(target.flags & ITEM_FLAG_SALVAGE_ASKS);
    if (!givesMaterials && !givesUpgrades) return GM_ITEM_DROP_NONE;
    // An item that gives materials and has none of these flags is salvaged directly. One with
    // upgrades leads to the choice, unless the tool takes materials only.
    const bool hasChoice = !givesMaterials || target.flags & (ITEM_FLAG_UPGRADES | INV_FLAGS_VALUABLE);
    return hasChoice && tool != INV_TOOL_SALVAGE_MATERIALS ? GM_ITEM_DROP_SALVAGE_CHOICE : GM_ITEM_DROP_SALVAGE;
}

void RequestUpgrade(u32 targetId, u32 componentId) {
    constexpr u32 SOUND_ANY = 144762;
    constexpr struct {
        u32 itemType;
        u32 prefixSound, suffixSound;
    } SOUNDS[] = {{2, 144763, 144764},  {5, 144765, 144766},  {15, 144767, 144768}, {26, 144769, 144770},
                  {27, 144771, 144772}, {32, 144771, 144772}, {35, 144770, 144770}, {36, 144770, 144770}};
    const u32 flags = ItemCliGetData(componentId)->flags;
    // The first flag that matches wins: 0 prefix, 1 suffix, 2 inscription, 3 none of them.
    const u32 kind = flags & UPGRADE_PREFIX ? 0 : flags & UPGRADE_SUFFIX ? 1 : flags & UPGRADE_INSCRIPTION ? 2 : 3;
    u32 sound = SOUND_ANY;
    // Only prefixes and suffixes have rows here. A suffix of modifier kind 5 plays 144766; an
    // inscription, or a kind without a row, keeps SOUND_ANY.
    for (const auto& row : SOUNDS)
        if (kind < 2 && row.itemType == ItemCliGetModifierKind(componentId))
            sound = kind ? row.suffixSound : row.prefixSound;
    UiPlaySound(sound);
    const UiMsgUpgradeRequest request{0, kind, targetId, componentId};
    FrameBroadcastMsg(UI_MSG_UPGRADE_REQUEST, &request);
}

// Carries out a use that has been judged and, where needed, confirmed. Upgrades and dyes return
// early with sounds of their own, so the last line serves tools and plain uses.
void UseOn(u32 dragType, u32 targetId, u32 sourceId) {
    if (dragType == GM_DRAG_UPGRADE) return RequestUpgrade(targetId, sourceId);
    if (dragType == GM_DRAG_DYE) {
        const UiMsgDyeOpen open{sourceId, targetId};
        // Something of a wearable type opens the dye window instead; the rest is dyed at once with
        // this single dye.
        if (ItemCliGetTypeEquipSlot(ItemCliGetData(targetId)->type) != ITEM_EQUIP_SLOTS)
            return FrameBroadcastMsg(UI_MSG_DYE_OPEN, &open);
        ItemCliDyeItem(targetId, {&sourceId, 1});
        return UiPlaySound(SOUND_DYE);
    }
    if (dragType == GM_DRAG_TOOL) {
        const UiMsgItemUse use{targetId, sourceId};
        // Announced before the command goes out, so listeners already know target and tool when
        // its result comes. The salvage dialog later clears it with an empty use.
        FrameBroadcastMsg(UI_MSG_TOOL_PENDING, &use);
        ItemCliUseTool(ItemCliGetInventoryId(targetId), sourceId, targetId);
    } else {
        ItemCliUseOnItem(sourceId, targetId);
    }
    UiPlaySound(SOUND_APPLY);
}

class CInvSlot : public CUiCtl {
public:
    // The slot extends the image control rather than holding one as a child, which is why it sends
    // that control's messages to its own frame.
    static constexpr FrameMsgProc BASE = GmCtlItemImageProc;
    static constexpr FrameParam BASE_PARAM{};

    ~CInvSlot() override { HandleCloseSafe(m_dragOverlayTexture); }

private:
    static constexpr f32 REST_SECONDS = 0.5f;

    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
        FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_NAVIGABLE | FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
    }

    // ---- Looks ----

    bool IsTaken() const { return m_isDragged || m_isLocked; }
    // While its item is taken or the slot is disabled, no background is shown, whatever its kind.
    bool ShowsBackground() const {
        if (IsTaken() || m_flags & INV_SLOT_DISABLED || m_background == INV_BACKGROUND_NONE) return false;
        return !m_itemId || m_background == INV_BACKGROUND_OPEN || m_background == INV_BACKGROUND_EQUIPPED;
    }
    // Stores the value before refreshing, as UpdateDisplay reads the members. An equal value costs
    // no refresh, which matters for messages that repeat during a drag.
    template <class T>
    void Change(T* member, T value) {
        if (std::exchange(*member, value) != value) UpdateDisplay();
    }
    // Builds the whole set anew from the current state, so a flag whose reason has gone disappears
    // without being cleared.
    void UpdateDisplay() const {
        u32 flags = 0;
        if (m_flags & INV_SLOT_MARKER) flags |= GM_CTL_ITEM_MARKER;
        if (m_flags & INV_SLOT_BADGE) flags |= GM_CTL_ITEM_BADGE;
        if (m_flags & INV_SLOT_COUNT) flags |= GM_CTL_ITEM_COUNT;
        if (m_flags & INV_SLOT_WEAPON) flags |= GM_CTL_ITEM_TIP_LEFT;
        if (m_flags & INV_SLOT_HIGHLIGHT || m_isDropTarget) flags |= GM_CTL_ITEM_HIGHLIGHT;
        // Taken goes before disabled: a disabled slot whose item is being dragged looks taken.
        if (IsTaken())
            flags |= GM_CTL_ITEM_TAKEN;
        else if (m_flags & INV_SLOT_DISABLED)
            flags |= GM_CTL_ITEM_NO_BACKGROUND_2 | GM_CTL_ITEM_DISABLED;
        // The slot draws its own background in this case, so the image control must leave its one
        // out.
        if (ShowsBackground()) flags |= GM_CTL_ITEM_NO_BACKGROUND;
        FrameSendMsg(m_frameId, GM_CTL_ITEM_MSG_SET_FLAGS, flags);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER) && ShowsBackground())
            InvAddBackground(m_frameId, draw.clientRect, m_background);
    }
    void SetItem(u32 itemId) {
        if (std::exchange(m_itemId, itemId) == itemId) return;
        // The lock belonged to the previous item, so SET_LOCKED has to follow SET_ITEM and not
        // precede it.
        m_isLocked = false;
        GmCtlItemSetItem(m_frameId, itemId);
        UpdateDisplay();
        // During a drag the cursor shows the drag; OnFrameDragEnd sets the hand cursor for
        // whatever item is here by then.
        if (!m_isDragged) GmItemSetHandCursor(m_frameId, itemId);
    }

    void SetFlags(u32 flags) { Change(&m_flags, flags); }
    void SetBackground(u32 background) { Change(&m_background, background); }
    void SetEquipMask(u32 equipMask) { m_equipMask = equipMask; }
    void SetKey(u32 key) const { FrameSendMsg(m_frameId, GM_CTL_ITEM_MSG_SET_HOTKEY, key); }
    void Lock(bool isLocked) { Change(&m_isLocked, isLocked); }
    void OnIcon(u32 itemId) const {
        if (itemId == m_itemId) Redraw();
    }
    void OnRemoved(const UiMsgItemPlace& place) const {  // the bag may have emptied this slot already
        // A slot that is already empty can't tell which item went, so any removal ends its drag.
        if (m_isDragged && (!m_itemId || place.itemId == m_itemId)) FrameDragDropCancel();
    }

    // ---- As the source of a drag ----

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (mouse.button) return;
        // A double click is reported on the press and does not arm m_press again.
        if (!(mouse.flags & EVENT_MOUSE_DOUBLE_CLICK))
            m_press.Down(mouse.point);
        else if (m_itemId)
            NotifyPoint(INV_SLOT_NOTIFY_DOUBLE_CLICK, mouse.point);
    }
    void OnFrameMouseMove(const FrameMsgMouse& mouse) override {
        // A fixed slot still reports clicks, but no drag starts from it.
        if (!m_press.IsDragDue(mouse.point) || !ItemCliValidate(m_itemId) || m_flags & INV_SLOT_FIXED) return;
        m_press.BeginDrag(m_frameId, m_itemId);
        Change(&m_isDragged, true);
    }
    void OnFrameMouseUp(const FrameMsgMouse& mouse) override {
        // Up runs before the test for inside, so a release outside the slot ends the press too,
        // without a click.
        if (!mouse.button && m_press.Up() && mouse.inside) NotifyPoint(INV_SLOT_NOTIFY_CLICK, mouse.point);
    }
    void NotifyPoint(u32 notifyId, Coord2f point) const {
        point = FrameMapPoint(m_frameId, point, FrameGetParent(m_frameId));
        FrameNotify(m_frameId, notifyId, &point);
    }
    void BeginUse(const InvSlotUse& use) {
        FrameDragDropCancel();  // its end would take the new overlay away
        // The slot keeps a duplicate, and so must close the one it replaces; a null overlay stays
        // null.
        HandleCloseSafe(std::exchange(m_dragOverlayTexture, use.overlay ? HandleDuplicate(use.overlay) : HGrTexture{}));
        Change(&m_isDragged, true);
        FrameDragDropBegin(m_frameId, 0, FRAME_DROP_ON_PRESS, use.dragType, m_itemId);
    }
    void OnFrameDragMove(const FrameMsgDrag& drag) override {
        constexpr u32 FILE_CURSOR_USE = 9085, FILE_CURSOR_TOOL = 111825, FILE_CURSOR_TOOL_CHOICE = 265534;
        // The answer is what the target under the cursor put into the drag, so the cursor shows
        // what a drop would do there.
        const i32 answer = static_cast<i32>(drag.accept.Value());
        if (drag.dragType == GM_DRAG_ITEM || drag.dragType == GM_DRAG_BAG)
            return GmItemSetDropCursor(m_frameId, drag.accept.Value());
        if (drag.dragType != GM_DRAG_TOOL)
            return GmItemSetDragCursor(m_frameId, FILE_CURSOR_USE, answer, m_dragOverlayTexture);
        GmItemSetDragCursor(m_frameId,
                            answer == GM_ITEM_DROP_SALVAGE_CHOICE ? FILE_CURSOR_TOOL_CHOICE : FILE_CURSOR_TOOL, answer);
    }
    // Reached however the drag ended. The parent is told last, when the slot is back in its
    // resting state.
    void OnFrameDragEnd(const FrameMsgDrag&) override {
        m_press.Up();
        Change(&m_isDragged, false);
        HandleCloseSafe(std::exchange(m_dragOverlayTexture, {}));
        GmItemSetHandCursor(m_frameId, m_itemId);
        FrameNotify(m_frameId, INV_SLOT_NOTIFY_DRAG_END);
    }

    // ---- As its target ----

    bool CanEquipHere(u32 itemId) const {
        // The masks must share at least one bit. With the initial mask of 0 nothing can be
        // equipped here.
        return ItemCliIsEquippable(itemId) && ItemCliGetEquipMask(itemId) & m_equipMask && !(m_flags & INV_SLOT_FIXED);
    }
    bool TakesMove(u32 dragType, u32 itemId) const {
        if (itemId == m_itemId) return false;
        // A bag is judged by its contents: one that holds items needs the full bag flag, an empty
        // one the other. INV_SLOT_TAKES_ITEMS plays no part for bags.
        if (dragType == GM_DRAG_BAG)
            return m_flags &
                   (GmItemGetBagState(itemId).holdsItems ? INV_SLOT_TAKES_FULL_BAG : INV_SLOT_TAKES_EMPTY_BAG);
        // NO_SWAP refuses a worn item only where another item already lies; an empty slot takes
        // it.
        return m_flags & INV_SLOT_TAKES_ITEMS &&
               !(m_itemId && m_flags & INV_SLOT_NO_SWAP && ItemCliGetEquipSlot(itemId) != ITEM_EQUIP_SLOTS);
    }
    i32 JudgeUse(u32 dragType, u32 itemId) const {
        if (!ItemCliValidate(m_itemId) || itemId == m_itemId) return GM_ITEM_DROP_NONE;
        switch (dragType) {
            case GM_DRAG_UPGRADE:
                return CanUpgrade(m_itemId, itemId) ? GM_ITEM_DROP_UPGRADE : GM_ITEM_DROP_NONE;
            case GM_DRAG_DYE:
                return GmDyeCanDyeItem(m_itemId) ? GM_ITEM_DROP_DYE : GM_ITEM_DROP_NONE;
            case GM_DRAG_USE_ON_ITEM:
                return GM_ITEM_DROP_USE_ON_ITEM;
            case GM_DRAG_TOOL:
                return JudgeTool(m_itemId, itemId);
        }
        return GM_ITEM_DROP_NONE;
    }
    // The order is the priority: equipping beats moving, moving beats using, and resting on a bag
    // comes last.
    i32 Judge(const FrameMsgDrag& drag) {
        // Reset on each call, or a refusal for an earlier item would keep the timer silent for the
        // next.
        m_isRefusedByPack = false;
        const u32 type = drag.dragType;
        if (type == GM_DRAG_BOOK_PAGE) return m_itemId ? GM_ITEM_DROP_NONE : GM_ITEM_DROP_MOVE;
        if (type == GM_DRAG_CART_ITEM) return GM_ITEM_DROP_TAKE;  // out of the offer: it has never left its bag
        const bool isMove = type == GM_DRAG_ITEM || type == GM_DRAG_BAG;
        // The range test counts on the kinds of use lying between GM_DRAG_UPGRADE and
        // GM_DRAG_TOOL. Other drags give 0 and are refused.
        const u32 itemId =
            isMove || (type >= GM_DRAG_UPGRADE && type <= GM_DRAG_TOOL) ? GmItemDragGetItem(drag, type) : 0;
        if (!itemId) return GM_ITEM_DROP_NONE;
        // Asks about the item in this slot, which may itself be a bag, and not about the one being
        // dragged.
        const u32 bagSlot = GmItemGetBagState(m_itemId).bagSlot;
        if (type == GM_DRAG_ITEM && CanEquipHere(itemId)) return GM_ITEM_DROP_EQUIP;
        if (isMove && TakesMove(type, itemId)) {
            // A potion dragged onto the bag in slot 4 would pass TakesMove, but as it isn't
            // equippable the answer is none and the flag is kept for OnFrameTimer.
            m_isRefusedByPack = bagSlot == INV_BAG_PACK && !ItemCliIsEquippable(itemId);
            return m_isRefusedByPack ? GM_ITEM_DROP_NONE : GM_ITEM_DROP_MOVE;
        }
        if (const i32 answer = JudgeUse(type, itemId)) return answer;
        // Over a bag that can't take the drag directly, the answer is still not none: the player
        // may wait there until the parent is told of the rest.
        return bagSlot == BAG_SLOT_NONE ? GM_ITEM_DROP_NONE : GM_ITEM_DROP_REST;
    }
    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        GmItemDragAnswer(drag) = Judge(drag);
        Change(&m_isDropTarget, GmItemDragAnswer(drag) != GM_ITEM_DROP_NONE);
    }
    void OnFrameDrop(const FrameMsgDrag& drag) override {
        Change(&m_isDropTarget, false);
        if (drag.dragType == GM_DRAG_CART_ITEM) return;
        // Read back from the drag as the last OnFrameDragOver left it.
        const i32 answer = GmItemDragAnswer(drag);
        const InvDrop drop{drag.data.Value(), GmItemDragIsSplit(drag)};
        // The data of a book page is no item id, so it is passed on as it came and drop stays
        // unused.
        if (drag.dragType == GM_DRAG_BOOK_PAGE)
            FrameNotify(m_frameId, INV_SLOT_NOTIFY_BOOK_PAGE, drag.data);
        else if (answer == GM_ITEM_DROP_EQUIP)
            FrameNotify(m_frameId, INV_SLOT_NOTIFY_EQUIP, drop.itemId);
        else if (answer == GM_ITEM_DROP_MOVE)
            FrameNotify(m_frameId, INV_SLOT_NOTIFY_DROP, &drop);
        else if (answer != GM_ITEM_DROP_REST && !AsksFirst(drag.dragType, drop.itemId))
            UseOn(drag.dragType, m_itemId, drop.itemId);
    }
    // The code of the question is the type of the drag. An upgrade has a question of its own.
    bool AsksFirst(u32 dragType, u32 itemId) const {
        const u32 reason = dragType == GM_DRAG_DYE ? MARP_REMOVAL_DYE : MARP_REMOVAL_APPLY;
        // True means that a question is now open and UseOn waits for its yes.
        return dragType != GM_DRAG_UPGRADE &&
               MarpConfirmRemoval(m_frameId, static_cast<i32>(dragType), {itemId, m_itemId, reason});
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const u32 itemId = notify.param.Value();
        // Either item may have gone while the question was open, so both ids are checked again
        // before the use.
        if (notify.notifyId == MARP_CONFIRM_NOTIFY_YES && ItemCliValidate(itemId) && ItemCliValidate(m_itemId))
            UseOn(static_cast<u32>(notify.childCode), m_itemId, itemId);
    }
    // Entering starts the wait of half a second afresh; leaving stops it and takes the highlight
    // away, since no drop will do so.
    void OnFrameDragHover(bool isTarget) override {
        if (isTarget) return FrameRestartTimer(m_frameId, 0, REST_SECONDS);
        FrameKillTimer(m_frameId, 0);
        Change(&m_isDropTarget, false);
    }
    void OnFrameTimer(const FrameMsgTimer&) override {
        // Silent when the pack has refused the item.
        if (!m_isRefusedByPack) FrameNotify(m_frameId, INV_SLOT_NOTIFY_REST, m_itemId);
    }

    u32 m_itemId = 0;
    u32 m_flags = 0;
    u32 m_background = INV_BACKGROUND_NONE;
    u32 m_equipMask = 0;
    CGmItemPress m_press;
    // Owned by the slot: closed when the drag ends, when another use begins, or with the slot.
    HGrTexture m_dragOverlayTexture;
    bool m_isDragged = false;
    bool m_isLocked = false;
    bool m_isDropTarget = false;
    bool m_isRefusedByPack = false;  // what is dragged over it

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<INV_SLOT_MSG_USE, &CInvSlot::BeginUse>(),
                                             UiOn<INV_SLOT_MSG_SET_BACKGROUND, &CInvSlot::SetBackground>(),
                                             UiOn<INV_SLOT_MSG_SET_EQUIP_MASK, &CInvSlot::SetEquipMask>(),
                                             UiOn<INV_SLOT_MSG_SET_FLAGS, &CInvSlot::SetFlags>(),
                                             UiOn<INV_SLOT_MSG_SET_KEY, &CInvSlot::SetKey>(),
                                             UiOn<INV_SLOT_MSG_SET_ITEM, &CInvSlot::SetItem>(),
                                             UiOn<INV_SLOT_MSG_SET_LOCKED, &CInvSlot::Lock>(),
                                             UiOn<UI_MSG_ICON_CHANGED, &CInvSlot::OnIcon>(),
                                             UiOn<UI_MSG_ITEM_REMOVED, &CInvSlot::OnRemoved>()};
};

}  // namespace

u32 InvSlotProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CInvSlot>(hdr, msg, out);
}

// A new item also drops the lock, so a caller that wants it locked sends SET_LOCKED after this.
void InvSlotSet(FrameId slotId, u32 itemId, u32 flags) {
    FrameSendMsg(slotId, INV_SLOT_MSG_SET_ITEM, itemId);
    FrameSendMsg(slotId, INV_SLOT_MSG_SET_FLAGS, flags);
}

void InvAddBackground(FrameId frameId, const Rect4f& rect, u32 background) {
    constexpr u32 FILE_OF_SEX[] = {157728, 157726};
    CpsSummary summary;
    // The summary is read only if it could be fetched; otherwise the first sheet is used.
    const bool isOtherSex =
        CpsGetSummary({}, &summary) && CharCliAppearanceGet(CHAR_APPEARANCE_SEX, summary.appearance);
    // The background value is the cell number, so EInvBackground follows the order of the sheet.
    // 512 by 256 holds nine columns and four rows of whole cells, enough for the highest value,
    // 18.
    GmItemAddCell(frameId, rect, {FILE_OF_SEX[isOtherSex], {512, 256}, {52, 64}}, background, FRAME_BACKGROUND_LAYER);
}

// Shared by JudgeTool and the salvage dialog, so that both agree on what yields materials. The id
// must be valid, as its data is read directly; ITEM_FORMULAS stands for no formula.
bool InvGivesMaterials(u32 itemId) {
    constexpr u32 KEPT_WHOLE = ITEM_FLAG_BOUND | 0x1000;
    return ItemCliGetFormula(itemId) != ITEM_FORMULAS && !(ItemCliGetData(itemId)->flags & KEPT_WHOLE);
}
