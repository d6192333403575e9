/*
 * Runs two dialogs: one asks before an upgrade on an item is replaced, the other lets the player
 * pick what a salvage tool takes out of an item. Each is filled from the request in its create
 * parameter and answers through ItemCli commands. In the salvage dialog the list drives the rest:
 * its select notification sets m_choice, which decides the warning and the text shown, and later
 * which command is sent. Accepting ends in FrameDestroy and not FrameClose, because the close
 * handlers send the decline or the cancel.
 */
#include <algorithm>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharCliTitle.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/UiMsg.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlRow.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Windows/Inventory/InvInternal.h"
#include "Windows/Item/GmTipItem.h"

// The dialogs that take items apart and put them together.

namespace {

constexpr f32 DIALOG_WIDTH = 340, GAP = 7;

// `flags` choose what the name says, as those of ItemNameQuery. Ids come from the server.
const char16_t* GetName(u32 itemId, u32 flags) {
    // An id that names no item gives the unknown text, so the sentence around it can still be
    // built.
    return ItemCliValidate(itemId) ? ItemCliGetName({itemId, flags, 0}) : TextEncodeId(TEXT_UNKNOWN);
}
const char16_t* GetDetail(u32 itemId, u32 flags) {
    const char16_t* text = ItemCliValidate(itemId) ? ItemCliGetDetailText(itemId, flags) : nullptr;
    // An invalid id and an item without detail text share this fallback.
    return text ? text : TextEncodeId(TEXT_EMPTY);
}

FrameId AddMlText(FrameId parentId, i32 child, const char16_t* codedText) {
    const FrameId id = FrameCreate(parentId, UI_STYLE_IN_LAYOUT, child, CtlTextMlProc, codedText);
    // Clears all mouse flags, so the text doesn't take the mouse from the frame it lies in; the
    // choice rows rely on this to be clicked anywhere.
    FrameSetMouseFlags(id, 0, FRAME_ALL_FLAGS);
    return id;
}
FrameId AddImage(FrameId parentId, i32 child, u32 itemId, u32 flags) {
    const GmCtlItemImageCreate create{.flags = flags, .id = itemId};
    const FrameId id = FrameCreate(parentId, 0, child, GmCtlItemImageProc, &create);
    FrameSendMsg(id, GM_CTL_ITEM_MSG_SET_SIZE, &GM_ITEM_SLOT_SIZE);
    return id;
}

// Each call takes its part from the room that is left, so the order is the layout: image at the
// left, a gap, then name and detail beside it. The detail may be absent, as in the row for
// materials.
void PlaceItem(CUiRoom& room, i32 image, i32 name, i32 detail) {
    room.Inset(4);
    room.TopLeft(image);
    room.Inset(GAP, FRAME_MARGIN_LEFT);
    room.Middle({name, detail});
}
// Fills from the right, so cancel ends up outermost. In a room 340 wide with both buttons at their
// minimum of 100, cancel covers 240 to 340 and accept 133 to 233. The row is then closed, with a
// gap kept above it.
void PlaceButtons(CUiRoom& room, i32 cancel, i32 accept) {
    for (const i32 button : {cancel, accept}) {
        room.BottomRight(button, {.minWidth = 100});
        room.Inset(GAP, FRAME_MARGIN_RIGHT);
    }
    room.EndRow(FRAME_MARGIN_BOTTOM);
    room.Inset(GAP, FRAME_MARGIN_BOTTOM);
}
void BeginDialog(CUiRoom& room, i32 heading) {
    room.FitWidth(DIALOG_WIDTH, DIALOG_WIDTH);
    room.Top(heading);
    room.Gap(GAP);
}

// ---- An upgrade in place of another one ----

class CInvUpgrade : public CUiCtl {
    enum EChild : i32 { CHILD_CANCEL, CHILD_ACCEPT, CHILD_QUESTION, CHILD_DETAIL, CHILD_IMAGE, CHILD_NAME };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_QUESTION = 52391, TEXT_UPGRADE = 39909;
        // A reference is enough, since the request is read only during creation: the accept and
        // decline commands take no ids.
        const auto& request = *createParam.As<const UiMsgUpgradeRequest>();
        AddMlText(m_frameId, CHILD_QUESTION,
                  TextEncodeIdArgs(TEXT_QUESTION, {{TEXT_CODED1, GetName(request.componentItemId, 1)},
                                                   {TEXT_CODED2, GetName(request.replacedItemId, 65)}}));
        AddImage(m_frameId, CHILD_IMAGE, request.targetItemId, 0);
        FrameSetTextStyle(AddMlText(m_frameId, CHILD_NAME, GetName(request.targetItemId, 65)), TEXT_STYLE_HEADER_1);
        AddMlText(m_frameId, CHILD_DETAIL, GetDetail(request.targetItemId, 69));
        AddButton(CHILD_CANCEL, TEXT_CANCEL);
        AddButton(CHILD_ACCEPT, TEXT_UPGRADE);
    }
    void Arrange(CUiRoom& room) override {
        // The question takes the top and the buttons the bottom before the item is placed, so the
        // item gets what remains between them.
        BeginDialog(room, CHILD_QUESTION);
        PlaceButtons(room, CHILD_CANCEL, CHILD_ACCEPT);
        PlaceItem(room, CHILD_IMAGE, CHILD_NAME, CHILD_DETAIL);
    }
    // The cancel button closes the frame instead of sending a command itself, so the decline has
    // this one place.
    void OnFrameClose(u32&) override { ItemCliUpgradeDecline(); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (notify.childCode == CHILD_CANCEL) return FrameClose(m_frameId);
        if (notify.childCode != CHILD_ACCEPT) return;
        ItemCliUpgradeAccept();
        // FrameClose here would send a decline right after the accept.
        FrameDestroy(m_frameId);
    }
};

// ---- What can be salvaged; the create parameter is an item, or 0 for materials ----

class CSalvageChoice : public CUiRow {
    enum EChild : i32 { CHILD_IMAGE, CHILD_NAME, CHILD_DETAIL };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_MATERIALS = 44176;
        const u32 itemId = createParam.Value();
        // The test for 0 comes first because ItemCliGetData needs a real item. A stack of
        // materials also counts: its row reads as materials but keeps the picture of the stack,
        // while id 0 gets the sack.
        const bool isMaterials = !itemId || ItemCliGetData(itemId)->flags & ITEM_FLAG_STACKABLE;
        m_hasItem = itemId;
        // The image has neither tip nor mouse of its own; the tip is set on the whole row below.
        FrameSetMouseFlags(AddImage(m_frameId, CHILD_IMAGE, itemId, GM_CTL_ITEM_NO_BACKGROUND | GM_CTL_ITEM_NO_TIP), 0,
                           FRAME_ALL_FLAGS);
        AddMlText(m_frameId, CHILD_NAME,
                  isMaterials ? TextEncodeId(TEXT_MATERIALS) : GetName(itemId, GM_ITEM_INFO_ALL));
        if (!isMaterials) AddMlText(m_frameId, CHILD_DETAIL, GetDetail(itemId, GM_ITEM_INFO_ALL));
        GmTipItemSet(m_frameId, itemId);
        FrameSetTipPlacement(m_frameId, FRAME_TIP_TOP | FRAME_TIP_RIGHT, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT, {});
    }
    void Arrange(CUiRoom& room) override { PlaceItem(room, CHILD_IMAGE, CHILD_NAME, CHILD_DETAIL); }
    // Runs for whichever icon has changed, without comparing ids.
    void RedrawImage() { FrameInvalidate(Child(CHILD_IMAGE)); }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr GmItemSheet SACK{FILE_ITEM_PICTURE, {64, 64}, {64, 64}};
        CUiRow::OnFrameDraw(draw);
        if (UiIsLayer(draw, FRAME_IMAGE_LAYER) && !m_hasItem)
            GmItemAddCell(m_frameId, {4, 8, 44, 48}, SACK, 0, FRAME_IMAGE_LAYER);
    }

    bool m_hasItem = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ICON_CHANGED, &CSalvageChoice::RedrawImage>()};
};

// Needs no class, as it keeps no state: it answers the measure message with a fixed size and draws
// one icon.
u32 WarningProc(const FrameHdr* hdr, const void* msg, void*) {
    constexpr GmItemSheet ICONS{144535, {256, 64}, {64, 64}};
    if (hdr->msgId == FRAME_MSG_MEASURE) *static_cast<const FrameMsgMeasure*>(msg)->size = {32, 32};
    // The cast is made for each message, but draw is read only after msgId has shown that it is a
    // draw message.
    if (const auto* draw = static_cast<const FrameMsgDraw*>(msg);
        hdr->msgId == FRAME_MSG_DRAW && UiIsLayer(*draw, FRAME_IMAGE_LAYER))
        GmItemAddCell(hdr->frameId, draw->clientRect, ICONS, 0, FRAME_IMAGE_LAYER);
    return 0;
}

// Lives from the server's offer until a command is sent, the tool is gone or the player cancels.
// For a stack it stays open between pieces, with the salvage button disabled while an answer is
// awaited.
class CInvSalvage : public CUiCtl {
public:
    ~CInvSalvage() override {
        // An empty use takes back the pending tool use that the slot broadcast when the tool was
        // applied. A dialog opened for a stack leaves it alone.
        const UiMsgItemUse none{};
        if (!m_stack) FrameBroadcastMsg(UI_MSG_TOOL_PENDING, &none);
    }

private:
    enum EChild : i32 {
        CHILD_ASK,
        CHILD_CANCEL,
        CHILD_SALVAGE,
        CHILD_CHANCE,
        CHILD_HEADING,
        CHILD_LIST,
        CHILD_WARNING
    };
    // Choices 0 to 2 are indexes into m_offer.components, so 3 is the first number free for the
    // materials.
    static constexpr u32 CHOICE_MATERIALS = 3;

    bool HasComponents() const { return std::ranges::any_of(m_offer.components, ItemCliValidate); }
    // Asks for the quantity as it is now, whereas m_stack keeps the answer from when the dialog
    // opened.
    bool IsStack() const {
        return ItemCliValidate(m_offer.salvagedItem) && ItemCliGetQuantity(m_offer.salvagedItem) > 1;
    }

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_SALVAGE = 38526, TEXT_STACK = 50580, TEXT_CHOOSE = 38527, TEXT_MATERIALS = 51162;
        // Copied, because the ids are needed long after creation.
        m_offer = *createParam.As<const UiMsgSalvageOpen>();
        m_stack = IsStack();
        m_isGentle = ItemCliValidate(m_offer.toolItem) && ItemCliGetTool(m_offer.toolItem) == INV_TOOL_SALVAGE_UPGRADES;
        AddButton(CHILD_CANCEL, TEXT_CANCEL);
        AddButton(CHILD_SALVAGE, TEXT_SALVAGE);
        if (CanBreak()) AddMlText(m_frameId, CHILD_CHANCE, nullptr);
        AddMlText(m_frameId, CHILD_HEADING,
                  TextEncodeIdArgs(m_stack           ? TEXT_STACK
                                   : HasComponents() ? TEXT_CHOOSE
                                                     : TEXT_MATERIALS,
                                   {{TEXT_CODED1, GetName(m_offer.namedItem, GM_ITEM_INFO_ALL)}}));
        // Must exist before the list does: the list selects by itself, and Select then shows or
        // hides this frame and fills the chance text.
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | FRAME_STYLE_HIDDEN, CHILD_WARNING, WarningProc);
        CreateChoices();
    }
    bool CanBreak() const {  // a hero's armour can't
        if (!ItemCliValidate(m_offer.salvagedItem)) return false;
        // ITEM_EQUIP_SLOTS means not worn, and testing it first keeps it out of the shift. Only a
        // piece worn outside the hands, in an inventory other than the player's, gets a no here.
        const u32 slot = ItemCliGetEquipSlot(m_offer.salvagedItem);
        return slot == ITEM_EQUIP_SLOTS || GmItemEquipMaskHasHand(1u << slot) ||
               ItemCliGetInventoryId(m_offer.salvagedItem) == ItemCliGetPlayerInventoryId();
    }
    void CreateChoices() const {
        const FrameId listId = FrameCreate(
            m_frameId, UI_STYLE_IN_LAYOUT | CTL_FRAME_LIST_STYLE_AUTO_SELECT | CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR,
            CHILD_LIST, CtlFrameListSelectProc);
        // The choice given as code of the row comes back as the parameter of the select
        // notification.
        const auto add = [listId](u32 choice, u32 itemId) {
            CtlFrameListAddItem(listId, UI_STYLE_IN_LAYOUT, choice, UiCtlProc<CSalvageChoice>, itemId);
        };
        // Empty places are skipped but the numbers stay: if only components[1] is valid, the list
        // offers choice 1, which is what ItemCliSalvageComponent needs.
        for (u32 choice = 0; choice < CHOICE_MATERIALS; ++choice)
            if (ItemCliValidate(m_offer.components[choice])) add(choice, m_offer.components[choice]);
        if (m_isGentle || !ItemCliValidate(m_offer.namedItem) || !InvGivesMaterials(m_offer.namedItem)) return;
        // Only a stackable item is passed on for its picture; otherwise 0 asks for the sack.
        const u32 itemId = m_offer.salvagedItem;
        add(CHOICE_MATERIALS,
            ItemCliValidate(itemId) && ItemCliGetData(itemId)->flags & ITEM_FLAG_STACKABLE ? itemId : 0);
    }
    void Arrange(CUiRoom& room) override {
        BeginDialog(room, CHILD_HEADING);
        room.Top(CHILD_LIST);
        room.Gap(GAP);
        room.Left(CHILD_WARNING);
        // Without the warning there is no gap either, so the chance text starts at the left edge.
        if (IsShown(CHILD_WARNING)) room.Inset(GAP, FRAME_MARGIN_LEFT);
        room.RestOfRow(CHILD_CHANCE);
        room.EndRow(FRAME_MARGIN_TOP);
        PlaceButtons(room, CHILD_CANCEL, CHILD_SALVAGE);
    }

    u32 GetChance() const {  // in percent, that the item breaks; two titles lower it
        constexpr u32 TITLES_OF_CARE[] = {45, 46}, BASE = 50, PER_POINT = 3;
        u64 points = 0;
        for (const u32 id : TITLES_OF_CARE) {
            const CharTitleTier* tier = CharCliHasTitle(id) ? CharCliGetTitleTier(CharCliGetTitle(id)->tier) : nullptr;
            if (tier) points += tier->points;
        }
        // With 4 and 6 points the chance is 50 - 10 * 3 = 20. From 17 points on the product passes
        // 50, and the cap keeps the unsigned subtraction from wrapping, so the result is 0.
        return m_isGentle ? 0 : BASE - static_cast<u32>(std::min<u64>(points * PER_POINT, BASE));
    }
    void Select(u32 choice) {
        constexpr u32 TEXT_DESTROYED = 52136, TEXT_CHANCE = 38528;
        m_choice = choice;
        FrameShow(Child(CHILD_WARNING), choice == CHOICE_MATERIALS);
        // The child is missing when CanBreak said no at creation.
        if (const FrameId id = Child(CHILD_CHANCE))
            CtlTextMlSetCodedText(
                id, choice == CHOICE_MATERIALS
                        ? TextEncodeId(TEXT_DESTROYED)
                        : TextEncodeIdArgs(TEXT_CHANCE, {{TEXT_NUM1, GetChance()},
                                                         {TEXT_CODED1, GetName(m_offer.salvagedItem, 1)}}));
        // The warning and the length of the text have changed, and with them the layout.
        Rearrange();
    }
    void Salvage() const {  // once; the next one of a stack waits for the server
        constexpr u32 TEXT_LOSES_UPGRADES = 44177;
        if (m_choice != CHOICE_MATERIALS) {
            ItemCliSalvageComponent(m_choice);
        } else if (HasComponents()) {
            // Disabled while the question is open, so nothing can be chosen or sent twice; the
            // answer arrives in OnFrameNotify, which enables or destroys the dialog.
            FrameEnable(m_frameId, false);
            GmItemAsk(m_frameId, CHILD_ASK, GM_ITEM_ASK_YES_NO | DLG_MSG_STYLE_IMAGE_1,
                      TextEncodeId(TEXT_LOSES_UPGRADES));
            return;
        } else {
            ItemCliToolConfirm();
            // More than one left keeps the dialog for the next piece, and OnItemChanged enables
            // the button again. A quantity of 1 falls through to FrameDestroy.
            if (IsStack()) return Enable(CHILD_SALVAGE, false);
        }
        FrameDestroy(m_frameId);
    }
    void Cancel() const {
        ItemCliToolCancel();
        FrameDestroy(m_frameId);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const auto is = [&](i32 child, u32 notifyId) {
            return notify.childCode == child && notify.notifyId == notifyId;
        };
        if (is(CHILD_LIST, CTL_FRAME_LIST_NOTIFY_SELECT)) return Select(notify.param.Value());
        if (is(CHILD_CANCEL, CTL_BTN_NOTIFY_CLICK)) return Cancel();
        if (is(CHILD_SALVAGE, CTL_BTN_NOTIFY_CLICK)) return Salvage();
        if (is(CHILD_ASK, DLG_MSG_NOTIFY_BTN_4)) FrameEnable(m_frameId, true);
        if (!is(CHILD_ASK, DLG_MSG_NOTIFY_BTN_6)) return;
        ItemCliToolConfirm();
        FrameDestroy(m_frameId);
    }
    void OnFrameClose(u32& refuse) override {
        // Cancel destroys the frame itself, so the ordinary close is refused.
        refuse = true;
        Cancel();
    }
    void OnItemRemoved(const UiMsgItemPlace& place) {
        // The dialog can't go on without its tool; no cancel is sent in this case.
        if (place.itemId == m_offer.toolItem) FrameDestroy(m_frameId);
    }
    void OnItemChanged(const u32& itemId) {
        if (itemId == m_offer.salvagedItem) Enable(CHILD_SALVAGE, true);
    }

    UiMsgSalvageOpen m_offer{};
    u32 m_choice = CHOICE_MATERIALS;
    bool m_stack = false;
    bool m_isGentle = false;  // the tool takes upgrades only, and breaks nothing

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ITEM_REMOVED, &CInvSalvage::OnItemRemoved>(),
                                             UiOn<UI_MSG_ITEM_CHANGED, &CInvSalvage::OnItemChanged>()};
};

}  // namespace

u32 InvUpgradeProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CInvUpgrade>(hdr, msg, out);
}
u32 InvSalvageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CInvSalvage>(hdr, msg, out);
}
