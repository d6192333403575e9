#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDropMenu.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Inventory/InvInternal.h"
#include "Windows/Item/GmAgentDoll.h"
#include "Windows/Item/GmGold.h"
#include "Windows/Template/Templates.h"

namespace {

// ---- Where a piece is seen ----

constexpr u32 OPTION_UNKNOWN = 7;
constexpr u32 s_optionTexts[] = {812, 89054, 813, 816, 814, 815, 817, TEXT_NONE};
constexpr u32 s_optionIcons[] = {0, 0, 1, 3, 2, 2, 3, 0};

struct VisibilityBox {
    u32 mask;
    u32 tipText;
    u32 options[4];  // with both bits, the lower one, the higher one, and none

    u32 GetBits(u32 row) const {
        constexpr u32 PATTERNS[] = {0xFF, 0x55, 0xAA, 0};
        return mask & PATTERNS[row];
    }
    u32 GetOption() const {
        for (u32 row = 0; row < std::size(options); ++row)
            if (GetBits(row) == (CharCliGetVisibilityMask() & mask)) return options[row];
        return OPTION_UNKNOWN;
    }
};
constexpr VisibilityBox s_boxes[] = {{CHAR_VISIBLE_CAPE, 810, {0, 2, 5, 6}},
                                     {CHAR_VISIBLE_HELM, 811, {0, 2, 4, 3}},
                                     {CHAR_VISIBLE_COSTUME, 89052, {1, 2, 4, 3}},
                                     {CHAR_VISIBLE_COSTUME_HEAD, 89053, {1, 2, 4, 3}}};

u32 VisibilityBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    constexpr GmItemSheet ICONS{265581, {128, 64}, {24, 24}}, BODIES{265577, {64, 32}, {24, 24}};
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiCtlMenuBtnProc;
        return 0;
    }
    if (hdr->msgId != FRAME_MSG_DRAW_PART) return FrameDefProc(hdr, msg, out);
    const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
    if (part.part == UI_MENU_BTN_PART_HIGHLIGHT)
        UiAddHoverLight(hdr->frameId, part.rect, part.layer);
    else if (part.part >= UI_MENU_BTN_PART_PICTURE_DOWN)
        GmItemAddCell(hdr->frameId, part.rect, ICONS,
                      2 * s_optionIcons[part.state] + (part.part == UI_MENU_BTN_PART_PICTURE_DOWN), part.layer);
    else
        GmItemAddCell(hdr->frameId, part.rect, BODIES, part.part == UI_MENU_BTN_PART_BODY_DOWN, part.layer);
    return 0;
}

class CVisibilityStatus : public CUiCtl {
    void OnFrameCreate(FrameParam index) override {
        m_box = &s_boxes[index.Value()];
        const UiCtlDropMenuCreate create{VisibilityBtnProc, m_box->GetOption()};
        m_menuId = FrameCreate(m_frameId, FRAME_STYLE_FILL | FRAME_STYLE_PARENT_SIZE, 0, UiCtlDropMenuProc, &create);
        Refresh();
    }
    void Refresh() const {
        const u32 option = m_box->GetOption();
        FrameSendMsg(m_menuId, UI_DROP_MENU_MSG_SET_BUTTON_STATE, option);
        FrameId buttonId = 0;
        FrameSendMsg(m_menuId, UI_DROP_MENU_MSG_GET_BUTTON, {}, &buttonId);
        UiTipSetText(buttonId, TextEncodeIdArgs(m_box->tipText, {{TEXT_CODED1, TextEncodeId(s_optionTexts[option])}}));
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        for (u32 row = 0; row < std::size(m_box->options); ++row) {
            const u32 option = m_box->options[row];
            if (notify.notifyId == UI_DROP_MENU_NOTIFY_FILL)
                UiCtlDropMenuAdd(m_menuId, {option, nullptr, nullptr, {}, TextEncodeId(s_optionTexts[option])});
            else if (notify.notifyId == UI_DROP_MENU_NOTIFY_CHOOSE && notify.param.Value() == option &&
                     option != m_box->GetOption())
                CharCliSetVisibility(m_box->GetBits(row), m_box->mask);
        }
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = FrameMeasure(m_menuId, {}); }

    const VisibilityBox* m_box = nullptr;
    FrameId m_menuId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_VISIBILITY_CHANGED, &CVisibilityStatus::Refresh>()};
};

// ---- The doll and its slots ----

constexpr struct {
    const char16_t* name;
    u32 background;
} s_slots[ITEM_EQUIP_SLOTS] = {{u"PrimaryHand", INV_BACKGROUND_WEAPON},
                               {u"SecondaryHand", INV_BACKGROUND_SHIELD},
                               {u"ChestArmor", INV_BACKGROUND_CHEST},
                               {u"LegArmor", INV_BACKGROUND_LEGS},
                               {u"Helm", INV_BACKGROUND_HELM},
                               {u"Boots", INV_BACKGROUND_BOOTS},
                               {u"Gloves", INV_BACKGROUND_GLOVES},
                               {u"Costume1", INV_BACKGROUND_COSTUME},
                               {u"Costume2", INV_BACKGROUND_COSTUME_HEAD}};

u32 BackdropProc(const FrameHdr* hdr, const void* msg, void* out) {  // its user data is the picture
    if (hdr->msgId == FRAME_MSG_DRAW) {
        const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
        const u32 fileId = FrameGetUserData(hdr->frameId).Value();
        if (fileId && UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            GmItemAddCell(hdr->frameId, draw.clientRect, {fileId, {256, 256}, {256, 256}}, 0, FRAME_BACKGROUND_LAYER);
    }
    return FrameDefProc(hdr, msg, out);
}

class CInvEquipment : public CUiCtl {
    enum EChild : i32 {
        CHILD_BACKGROUND = 0,
        CHILD_SETS = 1,
        CHILD_DOLL = 2,
        CHILD_COSTUME_1 = 10,
        CHILD_COSTUME_2 = 11,
        CHILD_GOLD = 13,
        CHILD_PVP_ITEMS = 14,
        CHILD_CAPE = 15,
        CHILD_TEMPLATES = 16,
        CHILD_VIS_CAPE = 17,
        CHILD_VIS_HELM = 18,
        CHILD_VIS_COSTUME_1 = 19,
        CHILD_VIS_COSTUME_2 = 20,
    };
    enum ELayer : i32 { LAYER_BACKGROUND, LAYER_DOLL, LAYER_SLOTS, LAYER_BUTTONS };

    static i32 GetSlotCode(u32 slot) { return INV_EQUIPMENT_CHILD_SLOTS + static_cast<i32>(slot); }
    bool IsPlayer() const { return m_agentId && m_agentId == CharCliAgentGetControlled(); }

    FrameId Add(i32 code, const char16_t* name, i32 layer, FrameMsgProc proc, u32 styles = 0,
                FrameParam param = {}) const {
        const FrameId id = FrameCreate(m_frameId, styles, code, proc, param, name);
        FrameSetLayer(id, layer);
        return id;
    }
    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_SETS = 1160, TEXT_PVP_ITEMS = 50515, TEXT_TEMPLATES = 54245;
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        FrameSetMouseFlags(Add(CHILD_BACKGROUND, u"Background", LAYER_BACKGROUND, BackdropProc), 0, FRAME_ALL_FLAGS);
        Add(CHILD_DOLL, u"Doll", LAYER_DOLL, GmAgentDollProc);
        for (u32 slot = 0; slot < ITEM_EQUIP_SLOTS; ++slot)
            FrameSendMsg(Add(GetSlotCode(slot), s_slots[slot].name, LAYER_SLOTS, InvSlotProc),
                         INV_SLOT_MSG_SET_EQUIP_MASK, 1u << slot);
        Add(CHILD_CAPE, u"Cape", LAYER_SLOTS, InvSlotProc);
        Add(CHILD_SETS, u"ConfigEquipSets", LAYER_BUTTONS, UiCtlBtnProc, CTL_BTN_STYLE_NO_BOX, TextEncodeId(TEXT_SETS));
        FrameSubclass(Add(CHILD_GOLD, u"Gold", LAYER_BUTTONS, GmGoldProc, GM_GOLD_STYLE_CARRIED | GM_GOLD_STYLE_LEFT),
                      UiCtlPanelProc, UI_PANEL_DARK);
        if (CharCliIsPvpCharacter() && MissionCliGetMap() == MISSION_MAP_OUTPOST)
            Add(CHILD_PVP_ITEMS, u"PvpItem", LAYER_BUTTONS, UiCtlBtnProc, CTL_BTN_STYLE_NO_BOX,
                TextEncodeId(TEXT_PVP_ITEMS));
        const FrameId templatesId = Add(CHILD_TEMPLATES, u"SaveLoad", LAYER_BUTTONS, TemplatesStorageMenuProc,
                                        CharCliIsPvpCharacter() ? 0 : FRAME_STYLE_HIDDEN);
        FrameSendMsg(templatesId, TEMPLATES_MENU_MSG_SET_TYPE, ACCOUNT_TEMPLATE_TYPE_EQUIP);
        UiTipSetText(templatesId, TextEncodeId(TEXT_TEMPLATES));
        i32 box = 0;
        for (const char16_t* name : {u"VisCape", u"VisHelm", u"VisCostume1", u"VisCostume2"}) {
            Add(CHILD_VIS_CAPE + box, name, LAYER_BUTTONS, InvVisibilityStatusProc, 0, box);
            ++box;
        }
        FrameSetForm(m_frameId, u"Inventory-Equipment");
        ShowAgent();
    }

    std::optional<u32> GetAgent() const { return m_agentId ? std::optional(m_agentId) : std::nullopt; }
    void SetAgent(u32 agentId) {
        if (std::exchange(m_agentId, agentId) != agentId) ShowAgent();
    }
    void ShowAgent() const {
        constexpr u32 FILE_PLAYER = 134757, FILE_COMPANION = 229440;
        FrameSetUserData(Child(CHILD_BACKGROUND), IsPlayer() ? FILE_PLAYER : FILE_COMPANION);
        FrameInvalidate(Child(CHILD_BACKGROUND));
        for (const i32 code : {CHILD_SETS, CHILD_GOLD, CHILD_CAPE, CHILD_VIS_HELM, CHILD_COSTUME_1, CHILD_COSTUME_2,
                               CHILD_VIS_COSTUME_1, CHILD_VIS_COSTUME_2})
            FrameShow(Child(code), IsPlayer());
        Refresh();
        Send(CHILD_DOLL, AGENT_DOLL_MSG_SET_AGENT, m_agentId);
        Send(CHILD_TEMPLATES, TEMPLATES_MENU_MSG_SET_AGENT, m_agentId);
    }
    void Refresh() const {
        RefreshSlots();
        RefreshCape();
    }
    void RefreshSlots() const {
        const u32 inventoryId = m_agentId ? GmItemGetAgentInventory(m_agentId) : 0;
        for (u32 slot = 0; slot < ITEM_EQUIP_SLOTS; ++slot) {
            u32 isActive = 0, flags = 0;
            const u32 itemId = inventoryId ? ItemCliGetEquippedItem(inventoryId, slot, &isActive) : 0;
            if (itemId && !isActive) flags |= INV_SLOT_DISABLED;
            if (GmItemEquipMaskHasHand(1u << slot))
                flags |= INV_SLOT_WEAPON;
            else if (CharCliHeroFindByAgent(m_agentId))
                flags |= INV_SLOT_FIXED;
            const FrameId id = Child(GetSlotCode(slot));
            InvSlotSet(id, itemId, flags);
            FrameSendMsg(id, INV_SLOT_MSG_SET_BACKGROUND,
                         itemId ? u32{INV_BACKGROUND_EQUIPPED} : s_slots[slot].background);
        }
    }
    void RefreshCape() const {
        constexpr u32 STATUS_WITH_CAPE = 20, TEXT_CAPE = 804, TEXT_NO_CAPE = 805;
        const u32 guild = GuildCliGetPlayerGuild();
        const bool hasCape = guild && GuildCliGetStatus(guild) >= STATUS_WITH_CAPE;
        FrameShow(Child(CHILD_VIS_CAPE), hasCape && IsPlayer());
        Send(CHILD_CAPE, INV_SLOT_MSG_SET_BACKGROUND, hasCape ? INV_BACKGROUND_CAPE : INV_BACKGROUND_NO_CAPE);
        UiTipSetText(Child(CHILD_CAPE), TextEncodeId(hasCape ? TEXT_CAPE : TEXT_NO_CAPE));
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_SETS || notify.childCode == CHILD_PVP_ITEMS) {
            if (notify.notifyId == CTL_BTN_NOTIFY_CLICK)
                FrameNotify(m_frameId, notify.childCode == CHILD_SETS ? INV_EQUIPMENT_NOTIFY_SETS
                                                                      : INV_EQUIPMENT_NOTIFY_PVP_ITEMS);
        } else if (notify.notifyId == INV_SLOT_NOTIFY_EQUIP && FrameHasClass(notify.frameId, InvSlotProc) &&
                   notify.param.Value() != GmCtlItemGetItem(notify.frameId)) {
            GmItemRequestEquip(notify.param.Value(), m_agentId);
        }
    }

    u32 m_agentId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<INV_EQUIPMENT_MSG_SET_AGENT, &CInvEquipment::SetAgent>(),
                                             UiOn<UI_MSG_QUERY_EQUIP_AGENT, &CInvEquipment::GetAgent>(),
                                             UiOn<UI_MSG_GUILD_JOINED, &CInvEquipment::Refresh>(),
                                             UiOn<UI_MSG_GUILD_RESET, &CInvEquipment::Refresh>(),
                                             UiOn<UI_MSG_GUILD_STATUS_CHANGED, &CInvEquipment::Refresh>(),
                                             UiOn<UI_MSG_ITEM_CHANGED, &CInvEquipment::Refresh>(),
                                             UiOn<UI_MSG_ITEM_EQUIPPED, &CInvEquipment::Refresh>(),
                                             UiOn<UI_MSG_ITEM_UNEQUIPPED, &CInvEquipment::Refresh>()};
};

// ---- The sets of the weapon bar ----

class CInvEquipSet : public CUiCtl {
    static constexpr i32 CHILD_TEXT = 0, CHILD_SETS = 1;

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_TITLE = 1161, TEXT_HELP = 1162, TEXT_SET = 1163;
        constexpr const char16_t* NAMES[ITEM_PLAYER_EQUIP_SETS] = {u"CheckF1", u"CheckF2", u"CheckF3", u"CheckF4"};
        FrameSetTitle(m_frameId, TextEncodeId(TEXT_TITLE));
        FrameCreate(m_frameId, 0, CHILD_TEXT, CtlTextProc, TextEncodeId(TEXT_HELP), u"Text");
        for (u32 set = 0; set < ITEM_PLAYER_EQUIP_SETS; ++set)
            CtlBtnSetChecked(FrameCreate(m_frameId, CTL_BTN_STYLE_TOGGLE, CHILD_SETS + static_cast<i32>(set),
                                         UiCtlBtnProc, TextEncodeIdArgs(TEXT_SET, {{TEXT_NUM1, set + 1}}), NAMES[set]),
                             PrefGetFlag(PREF_FLAG_WEAPON_SET1 + set));
        FrameSetForm(m_frameId, u"Inventory-EquipSet");
        FrameSubclass(m_frameId, CtlDefDlgProc);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const u32 set = static_cast<u32>(notify.childCode - CHILD_SETS);
        if (set < ITEM_PLAYER_EQUIP_SETS && notify.notifyId == CTL_BTN_NOTIFY_CLICK)
            PrefSetFlag(PREF_FLAG_WEAPON_SET1 + set, CtlBtnIsChecked(notify.frameId));
    }
};

}  // namespace

u32 InvVisibilityStatusProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CVisibilityStatus>(hdr, msg, out);
}
u32 InvEquipmentProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CInvEquipment>(hdr, msg, out);
}
u32 InvEquipSetProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CInvEquipSet>(hdr, msg, out);
}
