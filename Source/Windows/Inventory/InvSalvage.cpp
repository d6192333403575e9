#include <algorithm>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/CtlInstance.h"
#include "Game/Char/CharCliTitle.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/UiMsg.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiArt.h"
#include "Windows/Inventory/InvInternal.h"
#include "Windows/Item/GmTipItem.h"

// The dialogs that take items apart and put them together.

namespace {

constexpr f32 DIALOG_WIDTH = 340, GAP = 7;

// `flags` choose what the name says, as those of ItemNameQuery. Ids come from the server.
const char16_t* GetName(u32 itemId, u32 flags) {
    return ItemCliValidate(itemId) ? ItemCliGetName({itemId, flags, 0}) : TextEncodeId(TEXT_UNKNOWN);
}
const char16_t* GetDetail(u32 itemId, u32 flags) {
    const char16_t* text = ItemCliValidate(itemId) ? ItemCliGetDetailText(itemId, flags) : nullptr;
    return text ? text : TextEncodeId(TEXT_EMPTY);
}

FrameId AddText(FrameId parentId, i32 child, const char16_t* codedText) {
    const FrameId id = FrameCreate(parentId, GM_ITEM_STYLES_SIZED, child, CtlTextMlProc, codedText);
    FrameSetMouseFlags(id, 0, FRAME_ALL_FLAGS);
    return id;
}
FrameId AddImage(FrameId parentId, i32 child, u32 itemId, u32 flags) {
    const GmCtlItemImageCreate create{.flags = flags, .id = itemId};
    const FrameId id = FrameCreate(parentId, 0, child, GmCtlItemImageProc, &create);
    FrameSendMsg(id, GM_CTL_ITEM_MSG_SET_SIZE, &GM_ITEM_SLOT_SIZE);
    return id;
}
void AddButton(FrameId parentId, i32 child, u32 text) {
    FrameCreate(parentId, GM_ITEM_STYLES_SIZED | CTL_BTN_STYLE_NO_BOX, child, UiCtlBtnProc, TextEncodeId(text));
}

void LayOutItem(Ui::CLayout& layout, i32 image, i32 name, i32 detail) {
    layout.BeginRow(Ui::HPLACE_FILL, Ui::VPLACE_TOP, true)->SetBorder({4, 4, 4, 4});
    layout.AddFrame(image, Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true);
    layout.AddCustom(GAP, Ui::HPLACE_LEFT, Ui::VPLACE_TOP);
    layout.BeginColumn(Ui::HPLACE_FILL, Ui::VPLACE_CENTER, true);
    for (const i32 child : {name, detail})
        layout.AddFrame(child, Ui::HPLACE_FILL, Ui::VPLACE_TOP, true);
    layout.End();
    layout.End();
}
void LayOutButtons(Ui::CLayout& layout, i32 cancel, i32 accept) {
    layout.AddCustom(GAP, Ui::HPLACE_LEFT, Ui::VPLACE_TOP);
    layout.BeginRow(Ui::HPLACE_RIGHT, Ui::VPLACE_TOP, true);
    for (const i32 child : {accept, cancel}) {
        layout.AddCustom(GAP, Ui::HPLACE_LEFT, Ui::VPLACE_TOP);
        layout.AddFrame(child, Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true)->SetDims({100, 0}, Ui::DIMS_MIN);
    }
    layout.End();
}
void BeginDialog(Ui::CLayout& layout, i32 heading) {
    layout.BeginColumn(Ui::HPLACE_FILL, Ui::VPLACE_TOP, false)->SetDims({DIALOG_WIDTH, 0}, Ui::DIMS_FIXED);
    layout.AddFrame(heading, Ui::HPLACE_FILL, Ui::VPLACE_TOP, true);
    layout.AddCustom(GAP, Ui::HPLACE_LEFT, Ui::VPLACE_TOP);
}

// ---- An upgrade in place of another one ----

class CInvUpgrade : public CtlInstance<CInvUpgrade> {
    enum EChild : i32 { CHILD_CANCEL, CHILD_ACCEPT, CHILD_QUESTION, CHILD_DETAIL, CHILD_IMAGE, CHILD_NAME };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_QUESTION = 52391, TEXT_UPGRADE = 39909;
        const auto& request = *createParam.As<const UiMsgUpgradeRequest>();
        AddText(m_frameId, CHILD_QUESTION,
                TextEncodeIdArgs(TEXT_QUESTION, {{TEXT_CODED1, GetName(request.componentItemId, 1)},
                                                 {TEXT_CODED2, GetName(request.replacedItemId, 65)}}));
        AddImage(m_frameId, CHILD_IMAGE, request.targetItemId, 0);
        FrameSetTextStyle(AddText(m_frameId, CHILD_NAME, GetName(request.targetItemId, 65)), TEXT_STYLE_HEADER_1);
        AddText(m_frameId, CHILD_DETAIL, GetDetail(request.targetItemId, 69));
        AddButton(m_frameId, CHILD_CANCEL, TEXT_CANCEL);
        AddButton(m_frameId, CHILD_ACCEPT, TEXT_UPGRADE);
    }
    void OnBuildLayout(Ui::CLayout& layout) override {
        BeginDialog(layout, CHILD_QUESTION);
        LayOutItem(layout, CHILD_IMAGE, CHILD_NAME, CHILD_DETAIL);
        LayOutButtons(layout, CHILD_CANCEL, CHILD_ACCEPT);
        layout.End();
    }
    void OnFrameClose(u32&) override { ItemCliUpgradeDecline(); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (notify.childCode == CHILD_CANCEL) return FrameClose(m_frameId);
        if (notify.childCode != CHILD_ACCEPT) return;
        ItemCliUpgradeAccept();
        FrameDestroy(m_frameId);
    }
};

// ---- What can be salvaged; the create parameter is an item, or 0 for materials ----

class CSalvageChoice : public CtlInstance<CSalvageChoice> {
    enum EChild : i32 { CHILD_IMAGE, CHILD_NAME, CHILD_DETAIL };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_MATERIALS = 44176;
        const u32 itemId = createParam.Value();
        const bool isMaterials = !itemId || ItemCliGetData(itemId)->flags & ITEM_FLAG_STACKABLE;
        m_hasItem = itemId;
        FrameSetMouseFlags(AddImage(m_frameId, CHILD_IMAGE, itemId, GM_CTL_ITEM_NO_BACKGROUND | GM_CTL_ITEM_NO_TIP), 0,
                           FRAME_ALL_FLAGS);
        AddText(m_frameId, CHILD_NAME, isMaterials ? TextEncodeId(TEXT_MATERIALS) : GetName(itemId, GM_ITEM_INFO_ALL));
        if (!isMaterials) AddText(m_frameId, CHILD_DETAIL, GetDetail(itemId, GM_ITEM_INFO_ALL));
        GmTipItemSet(m_frameId, itemId);
        FrameSetTipPlacement(m_frameId, FRAME_TIP_TOP | FRAME_TIP_RIGHT, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT, {});
        FrameSubscribeMsg(m_frameId, UI_MSG_ICON_CHANGED);
    }
    void OnBuildLayout(Ui::CLayout& layout) override { LayOutItem(layout, CHILD_IMAGE, CHILD_NAME, CHILD_DETAIL); }
    void OnFrameMsg(const FrameHdr* hdr, const void*, void*) override {
        if (hdr->msgId == UI_MSG_ICON_CHANGED) return FrameInvalidate(FrameGetChild(m_frameId, CHILD_IMAGE));
        m_isSelected = hdr->msgId == CTL_FRAME_LIST_ITEM_MSG_SELECTED;
        FrameInvalidate(m_frameId);
    }
    void OnFrameMouseDown(const FrameMsgMouse&) override { FrameNotify(m_frameId, CTL_FRAME_LIST_ITEM_NOTIFY_SELECT); }
    void OnFrameMouseHover(bool) override { FrameInvalidate(m_frameId); }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr GmItemSheet SACK{FILE_ITEM_PICTURE, {64, 64}, {64, 64}};
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            UiArtDrawHighlight(m_frameId, draw.clientRect, FRAME_BACKGROUND_LAYER, m_isSelected,
                               FrameIsHovered(m_frameId));
        if (UiIsLayer(draw, FRAME_IMAGE_LAYER) && !m_hasItem)
            GmItemAddCell(m_frameId, {4, 8, 44, 48}, SACK, 0, FRAME_IMAGE_LAYER);
    }

    bool m_hasItem = false;
    bool m_isSelected = false;
};

u32 WarningProc(const FrameHdr* hdr, const void* msg, void*) {
    constexpr GmItemSheet ICONS{144535, {256, 64}, {64, 64}};
    if (hdr->msgId == FRAME_MSG_MEASURE) *static_cast<const FrameMsgMeasure*>(msg)->size = {32, 32};
    if (const auto* draw = static_cast<const FrameMsgDraw*>(msg);
        hdr->msgId == FRAME_MSG_DRAW && UiIsLayer(*draw, FRAME_IMAGE_LAYER))
        GmItemAddCell(hdr->frameId, draw->clientRect, ICONS, 0, FRAME_IMAGE_LAYER);
    return 0;
}

class CInvSalvage : public CtlInstance<CInvSalvage> {
public:
    ~CInvSalvage() override {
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
    static constexpr u32 CHOICE_MATERIALS = 3;

    bool HasComponents() const { return std::ranges::any_of(m_offer.components, ItemCliValidate); }
    bool IsStack() const {
        return ItemCliValidate(m_offer.salvagedItem) && ItemCliGetQuantity(m_offer.salvagedItem) > 1;
    }

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_SALVAGE = 38526, TEXT_STACK = 50580, TEXT_CHOOSE = 38527, TEXT_MATERIALS = 51162;
        m_offer = *createParam.As<const UiMsgSalvageOpen>();
        m_stack = IsStack();
        m_isGentle = ItemCliValidate(m_offer.toolItem) && ItemCliGetTool(m_offer.toolItem) == INV_TOOL_SALVAGE_UPGRADES;
        AddButton(m_frameId, CHILD_CANCEL, TEXT_CANCEL);
        AddButton(m_frameId, CHILD_SALVAGE, TEXT_SALVAGE);
        if (CanBreak()) AddText(m_frameId, CHILD_CHANCE, nullptr);
        AddText(m_frameId, CHILD_HEADING,
                TextEncodeIdArgs(m_stack           ? TEXT_STACK
                                 : HasComponents() ? TEXT_CHOOSE
                                                   : TEXT_MATERIALS,
                                 {{TEXT_CODED1, GetName(m_offer.namedItem, GM_ITEM_INFO_ALL)}}));
        FrameCreate(m_frameId, GM_ITEM_STYLES_SIZED | FRAME_STYLE_HIDDEN, CHILD_WARNING, WarningProc);
        CreateChoices();
        FrameSubscribeMsg(m_frameId, UI_MSG_ITEM_REMOVED);
        FrameSubscribeMsg(m_frameId, UI_MSG_ITEM_CHANGED);
    }
    bool CanBreak() const {  // a hero's armour can't
        if (!ItemCliValidate(m_offer.salvagedItem)) return false;
        const u32 slot = ItemCliGetEquipSlot(m_offer.salvagedItem);
        return slot == ITEM_EQUIP_SLOTS || GmItemEquipMaskHasHand(1u << slot) ||
               ItemCliGetInventoryId(m_offer.salvagedItem) == ItemCliGetPlayerInventoryId();
    }
    void CreateChoices() const {
        const FrameId listId = FrameCreate(
            m_frameId, GM_ITEM_STYLES_SIZED | CTL_FRAME_LIST_STYLE_AUTO_SELECT | CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR,
            CHILD_LIST, CtlFrameListSelectProc);
        const auto add = [listId](u32 choice, u32 itemId) {
            CtlFrameListAddItem(listId, GM_ITEM_STYLES_SIZED, choice, CSalvageChoice::FrameProc, itemId);
        };
        for (u32 choice = 0; choice < CHOICE_MATERIALS; ++choice)
            if (ItemCliValidate(m_offer.components[choice])) add(choice, m_offer.components[choice]);
        if (m_isGentle || !ItemCliValidate(m_offer.namedItem) || !InvGivesMaterials(m_offer.namedItem)) return;
        const u32 itemId = m_offer.salvagedItem;
        add(CHOICE_MATERIALS,
            ItemCliValidate(itemId) && ItemCliGetData(itemId)->flags & ITEM_FLAG_STACKABLE ? itemId : 0);
    }
    void OnBuildLayout(Ui::CLayout& layout) override {
        BeginDialog(layout, CHILD_HEADING);
        layout.AddFrame(CHILD_LIST, Ui::HPLACE_FILL, Ui::VPLACE_TOP, true);
        layout.AddCustom(GAP, Ui::HPLACE_LEFT, Ui::VPLACE_TOP);
        layout.BeginRow(Ui::HPLACE_FILL, Ui::VPLACE_TOP, true);
        layout.AddFrame(CHILD_WARNING, Ui::HPLACE_LEFT, Ui::VPLACE_CENTER, true)->SetBorder({0, 0, GAP, 0});
        layout.AddFrame(CHILD_CHANCE, Ui::HPLACE_FILL, Ui::VPLACE_CENTER, true);
        layout.End();
        LayOutButtons(layout, CHILD_CANCEL, CHILD_SALVAGE);
        layout.End();
    }

    u32 GetChance() const {  // in percent, that the item breaks; two titles lower it
        constexpr u32 TITLES_OF_CARE[] = {45, 46}, BASE = 50, PER_POINT = 3;
        u64 points = 0;
        for (const u32 id : TITLES_OF_CARE) {
            const CharTitleTier* tier = CharCliHasTitle(id) ? CharCliGetTitleTier(CharCliGetTitle(id)->tier) : nullptr;
            if (tier) points += tier->points;
        }
        return m_isGentle ? 0 : BASE - static_cast<u32>(std::min<u64>(points * PER_POINT, BASE));
    }
    void Select(u32 choice) {
        constexpr u32 TEXT_DESTROYED = 52136, TEXT_CHANCE = 38528;
        m_choice = choice;
        FrameShow(FrameGetChild(m_frameId, CHILD_WARNING), choice == CHOICE_MATERIALS);
        if (const FrameId id = FrameGetChild(m_frameId, CHILD_CHANCE))
            CtlTextMlSetCodedText(
                id, choice == CHOICE_MATERIALS
                        ? TextEncodeId(TEXT_DESTROYED)
                        : TextEncodeIdArgs(TEXT_CHANCE, {{TEXT_NUM1, GetChance()},
                                                         {TEXT_CODED1, GetName(m_offer.salvagedItem, 1)}}));
        FrameInvalidateLayout(m_frameId);
        FrameInvalidateSize(m_frameId);
    }
    void Salvage() const {  // once; the next one of a stack waits for the server
        constexpr u32 TEXT_LOSES_UPGRADES = 44177;
        FrameEnable(m_frameId, false);
        if (m_choice != CHOICE_MATERIALS) {
            ItemCliSalvageComponent(m_choice);
        } else if (HasComponents()) {
            GmItemAsk(m_frameId, CHILD_ASK, GM_ITEM_ASK_YES_NO | DLG_MSG_STYLE_IMAGE_1,
                      TextEncodeId(TEXT_LOSES_UPGRADES));
            return;
        } else {
            ItemCliToolConfirm();
            if (IsStack()) return;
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
        refuse = true;
        Cancel();
    }
    void OnFrameMsg(const FrameHdr* hdr, const void* msg, void*) override {
        if (hdr->msgId == UI_MSG_ITEM_REMOVED && static_cast<const UiMsgItemPlace*>(msg)->itemId == m_offer.toolItem)
            FrameDestroy(m_frameId);
        else if (hdr->msgId == UI_MSG_ITEM_CHANGED &&
                 static_cast<const UiMsgItem*>(msg)->itemId == m_offer.salvagedItem)
            FrameEnable(m_frameId, true);
    }

    UiMsgSalvageOpen m_offer{};
    u32 m_choice = CHOICE_MATERIALS;
    bool m_stack = false;
    bool m_isGentle = false;  // the tool takes upgrades only, and breaks nothing
};

}  // namespace

u32 InvUpgradeProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CInvUpgrade::FrameProc(hdr, msg, out);
}
u32 InvSalvageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CInvSalvage::FrameProc(hdr, msg, out);
}
