/*
 * Shows the player's weapon sets as overlapping slots and switches between them. A click, a drop,
 * a key or a cycle message all end in one selection method, which lights the wanted slot at once
 * and asks the server; the answer, whether change or refusal, then sets the slots to the set that
 * is really active. While an answer is outstanding, further selections are ignored. Slots exist
 * only for sets that the preferences offer, and the pictures read their items afresh when drawn.
 */
#include "Windows/Hud/GmWeaponBar.h"

#include <algorithm>
#include <cmath>

#include "Base/Str.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Item/ItemCli.h"
#include "Game/UiMsg.h"
#include "Settings/Pref.h"
#include "Text/ConstKey.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiIcon.h"
#include "Ui/Core/UiInput.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Item/GmCtlItemImage.h"
#include "Windows/Item/GmItemHelpers.h"
#include "Windows/Item/GmTipItem.h"

namespace {

constexpr f32 GM_WEAPON_SLOT_OVERLAP = 0.75f;  // also how large a slot is that isn't active

// ---- The picture of a set ----

class CWeaponPicture : public CUiCtl {
protected:
    // Virtual so that the handlers below reach the override of a slot, which has its tip to
    // refresh as well.
    virtual void OnItemsChanged() { Redraw(); }

    // The pop is the share of the shorter side that the square takes. In a 40 by 40 frame, 0.75
    // gives a side of 30 from {5, 5} to {35, 35}.
    static Rect4f GetSquare(Size2f size, f32 pop) {
        const f32 side = pop * std::min(size.width, size.height);
        const Coord2f corner{(1 - pop) * size.width / 2, (1 - pop) * size.height / 2};
        return {corner.x, corner.y, corner.x + side, corner.y + side};
    }
    // Each part is drawn on its own layer, and a call adds only the parts of the layer being
    // drawn. The light must lie between 0 and 1, since it becomes the alpha byte: 0.5 gives 127,
    // or 0x7FFFFFFF.
    void Draw(const FrameMsgDraw& draw, u32 set, f32 pop, f32 light, u32 key) const {
        enum ELayer : u32 { LAYER_BACK, LAYER_LIGHT, LAYER_OFF_HAND, LAYER_MAIN_HAND, LAYER_KEY };
        constexpr GmItemSheet BACKGROUND{144758, {128, 64}, {64, 64}};
        constexpr u32 FILE_KEYS = 143032;
        const Rect4f rect = GetSquare(draw.size, pop);
        if (UiIsLayer(draw, LAYER_BACK)) GmItemAddCell(m_frameId, rect, BACKGROUND, 0, LAYER_BACK);
        if (UiIsLayer(draw, LAYER_LIGHT))
            GmItemAddCell(m_frameId, rect, BACKGROUND, 1, LAYER_LIGHT, static_cast<u32>(light * 255) << 24 | 0xFFFFFF);
        // The icon is narrower than the square, and the margin centres it; the key label takes the
        // lower right corner, 0.4 of the width.
        const f32 margin = rect.Width() * (1 - GM_ITEM_ICON_WIDTH) / 2, label = rect.Width() * 0.4f;
        const ItemWeaponSet items = ItemCliGetSetItems(set);
        // An empty hand, or an item that is no longer valid, is skipped without affecting the
        // other hand.
        for (const auto& [itemId, layer] :
             {std::pair{items.offItem, LAYER_OFF_HAND}, {items.mainItem, LAYER_MAIN_HAND}})
            if (UiIsLayer(draw, layer) && ItemCliValidate(itemId))
                GmCtlItemAddIcon(m_frameId, {rect.left + margin, rect.bottom, rect.right - margin, rect.top},
                                 UiIconGetItem(itemId), 255, layer);
        if (UiIsLayer(draw, LAYER_KEY))
            GmCtlItemAddKeyLabel(m_frameId, {rect.right - label, rect.bottom, rect.right, rect.bottom + label},
                                 FILE_KEYS, key, LAYER_KEY);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ICON_CHANGED, &CWeaponPicture::OnItemsChanged>(),
                                             UiOn<UI_MSG_WEAPON_SET_ITEMS_CHANGED, &CWeaponPicture::OnItemsChanged>()};
};

class CWeaponSetIcon : public CWeaponPicture {
    void OnFrameCreate(FrameParam) override { FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS); }
    // The active set is asked for at each drawing, so a change of set needs no more than a redraw.
    void OnFrameDraw(const FrameMsgDraw& draw) override { Draw(draw, ItemCliGetActiveSet(), 0.9f, 1, 0); }

public:
    // This list hides the one of the base class, so the inherited handlers have to be added by
    // hand.
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_WEAPON_SET_CHANGED, &CWeaponSetIcon::Redraw>(),
                                             UiOnAll(CWeaponPicture::HANDLERS)};
};

// ---- A slot; the create parameter is its set ----

class CWeaponSlot : public CWeaponPicture {
public:
    static constexpr u32 MSG_SET_ACTIVE = FRAME_MSG_EX;    // value: the set, as soon as the player asks for it
    static constexpr u32 NOTIFY_SELECT = FRAME_NOTIFY_EX;  // param: the set

private:
    // Returns 0 for whatever can't be held in a hand, so the callers need just one test.
    static u32 GetWeapon(const FrameMsgDrag& drag) {
        const u32 itemId = GmItemDragGetItem(drag, GM_DRAG_ITEM);
        return itemId && ItemCliIsEquippable(itemId) && GmItemEquipMaskHasHand(ItemCliGetEquipMask(itemId)) ? itemId
                                                                                                            : 0;
    }
    f32 GetFinalPop() const { return m_isActive ? 1 : GM_WEAPON_SLOT_OVERLAP; }
    void SetActive(bool isActive) {
        m_isActive = isActive;
        // The active slot goes to layer 1, since at full size it reaches over its neighbours on
        // layer 0.
        FrameSetLayer(m_frameId, isActive);
    }
    void OnActiveSet(u32 set) {
        SetActive(set == m_set);
        // Only marks the goal; the updates then move m_pop towards it and end themselves on
        // arrival.
        Subscribe({FRAME_MSG_UPDATE});
    }

    void OnFrameCreate(FrameParam set) override {
        m_set = set.Value();
        SetActive(m_set == ItemCliGetActiveSet());
        // Starting at the final size keeps a new slot from animating when it first appears.
        m_pop = GetFinalPop();
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
        OnItemsChanged();
    }
    void OnItemsChanged() override {
        const ItemWeaponSet items = ItemCliGetSetItems(m_set);
        // With both hands filled the tip shows the pair. Otherwise it shows the one item there is,
        // and an empty set passes 0.
        if (const GmTipItemPair pair{items.mainItem, items.offItem}; items.mainItem && items.offItem)
            FrameSetTip(m_frameId, 0, GmTipItemPairProc, &pair, sizeof pair);
        else
            GmTipItemSet(m_frameId, items.mainItem ? items.mainItem : items.offItem);
        FrameSetTipPlacement(m_frameId, FRAME_TIP_LEFT | FRAME_TIP_TOP, FRAME_TIP_LEFT | FRAME_TIP_BOTTOM, {});
        Redraw();
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!mouse.button) FrameNotify(m_frameId, NOTIFY_SELECT, m_set);
    }
    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        if (GetWeapon(drag)) GmItemDragAnswer(drag) = GM_ITEM_DROP_EQUIP;
    }
    void OnFrameDrop(const FrameMsgDrag& drag) override {
        // On a set that isn't active, a drop just selects that set. The item is equipped only when
        // it is dropped on the active one.
        if (m_set != ItemCliGetActiveSet())
            FrameNotify(m_frameId, NOTIFY_SELECT, m_set);
        else if (const u32 itemId = GetWeapon(drag))
            GmItemRequestEquip(itemId, CharCliAgentGetControlled());
    }
    // The frames of neighbouring slots overlap, so only the square that is drawn may catch the
    // pointer. In a cell of 40, an inactive slot answers strictly between 5 and 35.
    void HitTest(const FrameMsgHitTest& test) const {
        const Rect4f rect = GetSquare(test.size, m_pop);
        const Coord2f p = test.point;
        const bool isInside = p.x > rect.left && p.x < rect.right && p.y > rect.bottom && p.y < rect.top;
        *test.element = isInside ? FRAME_ELEMENT_CLIENT : FRAME_ELEMENT_NONE;
    }
    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        const f32 step = 2 * update.elapsed;
        // Clamping the goal to one step around the present value moves towards it without
        // overshooting. With a step of 0.1 the pop goes 0.75, 0.85, 0.95, 1. The last value is the
        // goal itself, so the exact comparison below holds and the updates stop.
        m_pop = std::clamp(GetFinalPop(), m_pop - step, m_pop + step);
        if (m_pop == GetFinalPop()) Unsubscribe({FRAME_MSG_UPDATE});
        Redraw();
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        // Maps the pop from 0.75 to 1 onto a light from 0 to 1, so 0.875 is half lit. The key
        // commands of the sets must be consecutive, and in gamepad mode 0 is passed instead of a
        // key.
        Draw(draw, m_set, m_pop, (m_pop - GM_WEAPON_SLOT_OVERLAP) / (1 - GM_WEAPON_SLOT_OVERLAP),
             FrameIsGamepadActive() ? 0 : UiInputGetKey(CONST_KEY_WEAPON_SET1 + m_set));
    }

    u32 m_set = 0;
    bool m_isActive = false;
    f32 m_pop = 1;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<MSG_SET_ACTIVE, &CWeaponSlot::OnActiveSet>(), UiOn<FRAME_MSG_HIT_TEST, &CWeaponSlot::HitTest>(),
        UiOn<FRAME_MSG_GAMEPAD_MODE, &CWeaponSlot::Redraw>(), UiOn<FRAME_MSG_KEYMAP_CHANGED, &CWeaponSlot::Redraw>(),
        UiOnAll(CWeaponPicture::HANDLERS)};
};

constexpr FrameMsgProc GmWeaponSlotProc = UiCtlProc<CWeaponSlot>;

// ---- The bar ----

struct Grid {
    // The first cell counts fully and each further one adds 0.75: two cells span 1.75 and four
    // span 3.25. Inactive slots, drawn at 0.75, therefore just touch.
    static f32 GetSpan(u32 cells) { return 1 + GM_WEAPON_SLOT_OVERLAP * static_cast<f32>(cells - 1); }
    Size2f GetSize() const { return {cell * GetSpan(columns), cell * GetSpan(ITEM_PLAYER_EQUIP_SETS / columns)}; }

    u32 columns = ITEM_PLAYER_EQUIP_SETS;
    f32 cell = 0;
};
Grid GmWeaponBarComputeGrid(Size2f size) {
    // Avoids a division by zero. The default grid has cells of size 0 but still a column count
    // that the layout can divide by.
    if (!size.height) return {};
    // Picks the column count whose ratio of columns to rows comes closest to that of the area.
    // With four sets the ratios are 0.25, 1 and 4, so an area of 200 by 100 gets 2 columns, and
    // its cell is 100 / 1.75, about 57. On a tie the smaller count wins.
    const u32 columns = std::ranges::min({1u, 2u, 4u}, {}, [&](u32 count) {
        return std::fabs(static_cast<f32>(count * count) / ITEM_PLAYER_EQUIP_SETS - size.width / size.height);
    });
    const Size2f unit = Grid{columns, 1}.GetSize();
    return {columns, std::min(size.width / unit.width, size.height / unit.height)};
}

class CWeaponBar : public CUiCtl {
    static bool IsOffered(u32 set) { return PrefGetFlag(PREF_FLAG_WEAPON_SET1 + set); }
    FrameId GetSlot(u32 set) const { return Child(GmWeaponBarSlotCode(set)); }

    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        UpdateSlots();
    }
    void UpdateSlots() const {
        for (u32 set = 0; set < ITEM_PLAYER_EQUIP_SETS; ++set) {
            // Runs on each change of a preference flag, so slots that already match their flag are
            // left alone and keep their animation.
            if (IsOffered(set) == (GetSlot(set) != 0)) continue;
            char16_t name[8];
            StrPrintf(name, u"Slot%u", set + 1);
            if (IsOffered(set))
                FrameCreate(m_frameId, 0, GmWeaponBarSlotCode(set), GmWeaponSlotProc, set, name);
            else
                FrameDestroy(GetSlot(set));
            FrameInvalidateLayout(m_frameId);
        }
    }
    // Serves a change and a refusal alike. After a refusal the active set is still the old one, so
    // the slot that was lit early goes back.
    void OnAnswered() {
        m_isPending = false;
        GmWeaponBarNotifySlots(ItemCliGetActiveSet());
    }
    void GmWeaponBarNotifySlots(u32 activeSet) const {
        for (u32 set = 0; set < ITEM_PLAYER_EQUIP_SETS; ++set)
            if (GetSlot(set)) FrameSendMsg(GetSlot(set), CWeaponSlot::MSG_SET_ACTIVE, activeSet);
    }

    void GmWeaponBarSelectSet(u32 slotIndex) {
        ASSERT(slotIndex < ITEM_PLAYER_EQUIP_SETS);
        // Without a controlled agent, or while an answer is awaited, the wish is dropped and not
        // kept for later.
        if (m_isPending || !IsOffered(slotIndex) || !CharCliAgentGetControlled()) return;
        if (slotIndex != ItemCliGetActiveSet()) {
            GmWeaponBarNotifySlots(slotIndex);
            // Set before the request, so that even an answer arriving during the call would clear
            // it.
            m_isPending = true;
            CharCliRequestWeaponSet(slotIndex);
        } else if (CharCliHoldsBundle()) {
            // Choosing the set that is already active puts down a held bundle.
            CharCliDropBundle();
        }
        const ItemWeaponSet items = ItemCliGetSetItems(slotIndex);
        // The callout is sent whether or not the set changes, as long as it holds at least one
        // item.
        if (GmChatIsCalloutKeyDown() && (items.mainItem || items.offItem))
            CharCliSendWeaponSetCallout(CharCliAgentGetControlled(), items.mainItem, items.offItem);
    }
    void GmWeaponBarCycleSet(bool isForward) {
        const u32 start = ItemCliGetActiveSet();
        u32 set = start;
        do
            set = (set + (isForward ? 1 : ITEM_PLAYER_EQUIP_SETS - 1)) % ITEM_PLAYER_EQUIP_SETS;
        while (set != start && !IsOffered(set));
        GmWeaponBarSelectSet(set);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == CWeaponSlot::NOTIFY_SELECT) GmWeaponBarSelectSet(notify.param.Value());
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const Grid grid = GmWeaponBarComputeGrid(layout.size);
        const f32 pitch = GM_WEAPON_SLOT_OVERLAP * grid.cell;
        // A place belongs to the set's index, so a set that isn't offered leaves a gap. Row 0 is
        // at the top, with y counting upwards: at 2 columns, a cell of 40 and a height of 70, set
        // 1 stands at {30, 30} and set 3 at {30, 0}.
        for (u32 set = 0; set < ITEM_PLAYER_EQUIP_SETS; ++set) {
            const f32 column = static_cast<f32>(set % grid.columns), row = static_cast<f32>(set / grid.columns);
            if (GetSlot(set))
                FrameSetRect(GetSlot(set), {pitch * column, layout.size.height - pitch * row - grid.cell},
                             {grid.cell, grid.cell});
        }
    }
    // Asks for no more than the grid fills, so the leftover of the offered area isn't claimed.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = GmWeaponBarComputeGrid(measure.maxSize).GetSize();
    }

    bool m_isPending = false;  // the server hasn't answered the last wish yet

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_WEAPON_BAR_MSG_SELECT, &CWeaponBar::GmWeaponBarSelectSet>(),
                                             UiOn<GM_WEAPON_BAR_MSG_CYCLE, &CWeaponBar::GmWeaponBarCycleSet>(),
                                             UiOn<UI_MSG_WEAPON_SET_CHANGED, &CWeaponBar::OnAnswered>(),
                                             UiOn<UI_MSG_WEAPON_SET_REFUSED, &CWeaponBar::OnAnswered>(),
                                             UiOn<UI_MSG_PREF_FLAG_CHANGED, &CWeaponBar::UpdateSlots>()};
};

}  // namespace

u32 GmWeaponBarProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CWeaponBar>(hdr, msg, out);
}
u32 GmWeaponSetIconProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CWeaponSetIcon>(hdr, msg, out);
}
