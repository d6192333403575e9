/*
 * Shows an agent as a framed doll, and lines such dolls up in a roster with one shared selection.
 * CAgentDoll wraps an inner doll frame: messages about agent, tint, emblem or focus become
 * messages to that frame, and game events about views, equipment and guilds refresh what they
 * touch. A second frame above it paints highlight and selection, while drags are judged as they
 * pass and acted on when dropped. CPosseRoster creates CAgentDoll frames for the player's
 * character and heroes, fills up with empty ones and listens to their mouse notifications. Each
 * roster holds its own selection next to a static one, and a broadcast brings them back in step.
 */
#include "Windows/Item/GmAgentDoll.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstMission.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiTip.h"
#include "View/AvApi.h"
#include "Windows/Item/GmItemFrame.h"
#include "Windows/Item/GmItemHelpers.h"

namespace {

// Above the doll, whose own layers lie below its figure. Its word holds the flags.
constexpr u32 OVERLAY_HIGHLIGHT = 0x1, OVERLAY_SELECTED = 0x2;
constexpr u32 OVERLAY_MSG_SET_FLAGS = FRAME_MSG_EX;

// Keeps its whole state in the frame's word, so it needs no object. Handled messages still go on
// to FrameDefProc.
u32 GmAgentDollOverlayProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == OVERLAY_MSG_SET_FLAGS) {
        // Asks for a repaint only if UiSetWord returns nonzero.
        if (UiSetWord(hdr, FrameParam(msg).Value())) FrameInvalidate(hdr->frameId);
    } else if (hdr->msgId == FRAME_MSG_DRAW) {
        const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
        // The light goes on the background layer and the outline on the image layer, so each is
        // added only while its own layer is drawn.
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER) && UiGetWord(hdr) & OVERLAY_HIGHLIGHT)
            UiAddHoverLight(hdr->frameId, draw.clientRect, FRAME_BACKGROUND_LAYER);
        if (UiIsLayer(draw, FRAME_IMAGE_LAYER) && UiGetWord(hdr) & OVERLAY_SELECTED)
            FrameAddOutline(hdr->frameId, draw.clientRect, UI_COLOR_SELECTED, 0xFFFFFFFF, FRAME_IMAGE_LAYER);
    }
    return FrameDefProc(hdr, msg, out);
}

// What the player's character hides on this map.
u32 GetHiddenFlags() {
    // The mask has two interleaved halves: 0x55 keeps bits 0, 2, 4 and 6 for play, 0xAA keeps bits
    // 1, 3, 5 and 7 for any other map. The tests below therefore see only the choices for the
    // present kind of map.
    constexpr u32 IN_GAME = 0x55, IN_OUTPOST = 0xAA, ALLOWS_COSTUMES = 0x40000000;
    const u32 map = MissionCliGetMap();
    if (map == MISSION_MAP_NONE) return 0;
    const u32 visible = CharCliGetVisibilityMask() & (map == MISSION_MAP_GAME ? IN_GAME : IN_OUTPOST);
    u32 flags = 0;
    if (!(visible & CHAR_VISIBLE_CAPE)) flags |= DOLL_HIDE_EMBLEM;
    if (!(visible & CHAR_VISIBLE_HELM)) flags |= DOLL_HIDE_HELM;
    if (!(visible & CHAR_VISIBLE_COSTUME)) flags |= DOLL_HIDE_COSTUME_1;
    if (!(visible & CHAR_VISIBLE_COSTUME_HEAD)) flags |= DOLL_HIDE_COSTUME_2;
    // True only if the teams flag is set and the costume flag is not. Such a map hides both
    // costume parts, whatever the player chose.
    if (map == MISSION_MAP_GAME && (MissionCliGetMapFlags() & (MISSION_TEAMS | ALLOWS_COSTUMES)) == MISSION_TEAMS)
        flags |= DOLL_HIDE_COSTUME_1 | DOLL_HIDE_COSTUME_2;
    return flags;
}

class CAgentDoll : public CUiCtl {
    enum EChild : i32 { CHILD_BORDER, CHILD_DOLL, CHILD_OVERLAY };

    void Tell(u32 msgId, FrameParam msg = {}) const { FrameSendMsg(m_dollId, msgId, msg); }
    // The test for 0 keeps a doll without an agent from passing as the player when no agent is
    // controlled either.
    bool IsPlayer() const { return m_agentId && m_agentId == CharCliAgentGetControlled(); }
    u32 GetInventory() const { return m_agentId ? GmItemGetAgentInventory(m_agentId) : 0; }

    void OnFrameCreate(FrameParam) override {
        // Makes a frame that fills the control and takes no mouse input, so that the doll beneath
        // still gets clicks and hovering. The layer orders the covers: border 1, overlay 2.
        const auto addCover = [this](i32 child, FrameMsgProc proc, i32 layer) {
            const FrameId id = FrameCreate(m_frameId, FRAME_STYLE_FILL, child, proc);
            FrameSetMouseFlags(id, 0, FRAME_ALL_FLAGS);
            FrameSetLayer(id, layer);
            return id;
        };
        const u32 background =
            FrameTestStyles(m_frameId, AGENT_DOLL_STYLE_ENABLE_BACKGROUND) ? DOLL_STYLE_BACKGROUND : 0;
        // Must exist before any message is handled, since Tell addresses this frame.
        m_dollId =
            FrameCreate(m_frameId, FRAME_STYLE_FILL | DOLL_STYLE_SAME_HEIGHT | background, CHILD_DOLL, GmDollProc);
        if (FrameTestStyles(m_frameId, AGENT_DOLL_STYLE_BORDER))
            FrameSubclass(addCover(CHILD_BORDER, FrameDefProc, 1), UiCtlPanelProc, UI_PANEL_OVERLAY);
        addCover(CHILD_OVERLAY, GmAgentDollOverlayProc, 2);
        // Drops are taken by the control itself, not by the inner doll, and arrive in
        // OnFrameDragOver and OnFrameDrop.
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
    }
    // Passes the inner doll's mouse events on to the parent under this control's own codes, with
    // the param unchanged. CPosseRoster lives on these.
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_DOLL) return;
        if (notify.notifyId == DOLL_NOTIFY_MOUSE_DOWN)
            FrameNotify(m_frameId, AGENT_DOLL_NOTIFY_MOUSE_DOWN, notify.param);
        else if (notify.notifyId == DOLL_NOTIFY_HOVER)
            FrameNotify(m_frameId, AGENT_DOLL_NOTIFY_HOVER, notify.param);
    }

    void GmAgentDollSetAgent(u32 agentId) {
        // Setting the same agent again does nothing, so a new doll that is given 0 stays as it was
        // created.
        if (std::exchange(m_agentId, agentId) == agentId) return;
        FrameShow(m_dollId, agentId);
        // Comes before the return for 0, so that the name of the former agent does not linger.
        FrameClearTip(m_dollId);
        if (!agentId) return;
        // Empties every slot first, because the loop further down fills only those with an active
        // item; the rest would keep the former agent's items.
        for (u32 slot = 0; slot < ITEM_EQUIP_SLOTS; ++slot)
            SetItem(slot, 0);
        GmAgentDollUpdateAppearance();
        UpdateEmblem();
        // An agent with a model override gets only the slots before the chest from its inventory,
        // as its other parts come from GmAgentDollUpdateAppearance. The player is exempt and gets
        // all slots.
        const u32 slots = CharCliAgentGetModelOverride(agentId) && !IsPlayer() ? ITEM_EQUIP_CHEST : ITEM_EQUIP_SLOTS;
        for (u32 slot = 0; slot < slots && GetInventory(); ++slot) {
            u32 isActive = 0;
            const u32 itemId = ItemCliGetEquippedItem(GetInventory(), slot, &isActive);
            if (isActive) SetItem(slot, itemId);
        }
        const char16_t* name = CharCliAgentGetName(agentId);
        if (!name || !FrameTestStyles(m_frameId, AGENT_DOLL_STYLE_NAME_TIP)) return;
        UiTipSetText(m_dollId, name);
        FrameSetTipPlacement(m_dollId, FRAME_TIP_RIGHT, FRAME_TIP_LEFT, {});
    }
    void SetItem(u32 slot, u32 itemId) const {
        const DollItem item{itemId, slot};
        Tell(DOLL_MSG_SET_ITEM, &item);
    }

    // Tries three sources in order: the summary of the player's character, then the agent's model
    // override with its parts and dyes, then the composite of its portrait. The player falls
    // through to the later ones if there is no summary.
    void GmAgentDollUpdateAppearance() const {
        if (CpsSummary summary; IsPlayer() && CpsGetSummary({}, &summary)) return ShowAppearance(summary.appearance);
        if (const u32 appearance = CharCliAgentGetModelOverride(m_agentId)) {
            ShowAppearance(appearance);
            for (u32 i = 0; i < CHAR_LOOK_PARTS; ++i)
                GmDollSetPart(m_dollId, CharCliAgentGetPart(m_agentId, i), CharCliAgentGetPartDye(m_agentId, i));
            return;
        }
        constexpr u32 LARGE_HERO = 16;
        const CharHero* hero = CharCliHeroFindByAgent(m_agentId);
        const CharHeroData* data = hero ? CharCliHeroFind(hero->hero) : nullptr;
        HModel model;
        HComposite composite;
        AvGetPortraitModels(m_agentId, &model, &composite);
        // Without a portrait composite, a hero can still be built from the files in the hero data.
        // OnView runs all this again once the agent's view is created.
        if (!composite && data && data->modelFileId)
            composite = CpsCreateMonsterFromFiles(data->modelFileId, data->geometryFileId, {}, nullptr, nullptr);
        const bool isLarge = !hero || hero->hero == LARGE_HERO;  // so are the heads of beasts
        Tell(isLarge ? DOLL_MSG_SET_LARGE_COMPOSITE : DOLL_MSG_SET_COMPOSITE, &composite);
        // Both handles are owned here and closed once the message has returned, also the model,
        // which is fetched but not shown.
        HandleCloseSafe(model);
        HandleCloseSafe(composite);
    }
    // Sends an empty composite before the appearance, so that one set for an earlier agent is
    // withdrawn first.
    void ShowAppearance(u32 appearance) const {
        Tell(DOLL_MSG_SET_COMPOSITE);
        Tell(DOLL_MSG_SET_APPEARANCE, appearance);
    }
    // Sends the emblem and the hide flags together, as both depend on whether an emblem is being
    // tried on. One that is tried on wins over the guild's, and agents other than the player have
    // no guild emblem here.
    void UpdateEmblem() const {
        const u32 guild = IsPlayer() ? GuildCliGetPlayerGuild() : 0;
        Tell(DOLL_MSG_SET_EMBLEM, m_emblem ? &*m_emblem : guild ? GuildCliGetTabard(guild) : nullptr);
        DollFlags flags{DOLL_MASK_ALL, IsPlayer() ? GetHiddenFlags() : 0};
        // The emblem must be seen while it is tried on, so its hide flag is cleared and both
        // costumes are hidden. For example, hidden emblem and helm become hidden helm and
        // costumes.
        if (m_emblem) flags.values = (flags.values & ~DOLL_HIDE_EMBLEM) | DOLL_HIDE_COSTUME_1 | DOLL_HIDE_COSTUME_2;
        Tell(DOLL_MSG_SET_FLAGS, &flags);
    }
    void SetEmblem(const GuildTabard* tabard) {  // null: that of the player's guild
        // Keeps a copy, so the caller's tabard need not outlive the message.
        m_emblem = tabard ? std::optional(*tabard) : std::nullopt;
        UpdateEmblem();
    }
    void SetTint(const DollTint& tint) const {
        ASSERT(FrameTestStyles(m_frameId, AGENT_DOLL_STYLE_ENABLE_BACKGROUND));
        Tell(DOLL_MSG_SET_TINT, &tint);
    }
    void SetControl(const DollControl& control) const { Tell(DOLL_MSG_SET_CONTROL, &control); }
    void SetFocus(const DollFocus& focus) const {
        constexpr u32 BELOW_THE_BUST = 0xFF70;
        Tell(DOLL_MSG_SET_FOCUS, &focus);
        // The mask applies only to a portrait that is taken at once. Any other focus sends 0 and
        // thereby lifts an earlier mask.
        Tell(DOLL_MSG_SET_MASK, focus.focusMode == DOLL_FOCUS_PORTRAIT && focus.isImmediate ? BELOW_THE_BUST : 0);
    }
    void SetHighlight(bool isSet) { SetOverlay(OVERLAY_HIGHLIGHT, isSet); }
    void SetSelected(bool isSet) { SetOverlay(OVERLAY_SELECTED, isSet); }
    // Changes one flag and sends the whole word, so that highlight and selection do not erase each
    // other: 0x1 with selection added is 0x3, and 0x2 once the highlight goes.
    void SetOverlay(u32 flag, bool isSet) {
        m_overlay = isSet ? m_overlay | flag : m_overlay & ~flag;
        Send(CHILD_OVERLAY, OVERLAY_MSG_SET_FLAGS, m_overlay);
    }

    // ---- What the game tells ----

    void OnView(u32 agentId) const {
        if (m_agentId && agentId == m_agentId) GmAgentDollUpdateAppearance();
    }
    void OnLook(const UiMsgAgentLook& look) const { OnView(look.agentId); }
    void OnEquipped(const UiMsgItemEquip& item) const {
        // An item that is equipped but not active empties its slot, in line with
        // GmAgentDollSetAgent, which skips such items.
        if (item.inventoryId == GetInventory()) SetItem(item.equipSlot, item.isActive ? item.itemId : 0);
    }
    void OnUnequipped(const UiMsgItemEquip& item) const {
        if (item.inventoryId == GetInventory()) SetItem(item.equipSlot, 0);
    }

    // ---- What is dropped on it ----

    void OnFrameDragOver(const FrameMsgDrag& drag) override { GmItemDragAnswer(drag) = JudgeDrop(drag); }
    void OnFrameDrop(const FrameMsgDrag& drag) override {
        // Relies on the answer that OnFrameDragOver stored in the drag, and does not judge again.
        if (GmItemDragAnswer(drag) == GM_ITEM_DROP_EQUIP) GmItemRequestEquip(drag.data.Value(), m_agentId);
    }
    // Stored gold is accepted only by the player's doll and only if some can be withdrawn. An item
    // needs an agent with an inventory and must be equippable; armor is refused for heroes.
    i32 JudgeDrop(const FrameMsgDrag& drag) const {
        if (drag.dragType == GM_DRAG_STORAGE_GOLD)
            return IsPlayer() && GmGoldGetMaxWithdraw() ? GM_ITEM_DROP_TAKE : GM_ITEM_DROP_NONE;
        const u32 itemId = GmItemDragGetItem(drag, GM_DRAG_ITEM);
        const bool fits = itemId && GetInventory() && ItemCliIsEquippable(itemId) &&
                          !(GmItemEquipMaskHasArmor(ItemCliGetEquipMask(itemId)) && CharCliHeroFindByAgent(m_agentId));
        return fits ? GM_ITEM_DROP_EQUIP : GM_ITEM_DROP_NONE;
    }

    FrameId m_dollId = 0;
    u32 m_agentId = 0;
    u32 m_overlay = 0;
    // Set only while an emblem is tried on. It outlasts a change of agent, until SetEmblem gets
    // null.
    std::optional<GuildTabard> m_emblem;

public:
    // Changes of visibility and of the guild all lead to UpdateEmblem, because it works out emblem
    // and hide flags afresh.
    static constexpr UiHandler HANDLERS[] = {UiOn<AGENT_DOLL_MSG_SET_AGENT, &CAgentDoll::GmAgentDollSetAgent>(),
                                             UiOn<AGENT_DOLL_MSG_SET_TINT, &CAgentDoll::SetTint>(),
                                             UiOn<AGENT_DOLL_MSG_SET_HIGHLIGHT, &CAgentDoll::SetHighlight>(),
                                             UiOn<AGENT_DOLL_MSG_SET_SELECTED, &CAgentDoll::SetSelected>(),
                                             UiOn<AGENT_DOLL_MSG_SET_CONTROL, &CAgentDoll::SetControl>(),
                                             UiOn<AGENT_DOLL_MSG_SET_EMBLEM, &CAgentDoll::SetEmblem>(),
                                             UiOn<AGENT_DOLL_MSG_SET_FOCUS, &CAgentDoll::SetFocus>(),
                                             UiOn<UI_MSG_AGENT_VIEW_CREATED, &CAgentDoll::OnView>(),
                                             UiOn<UI_MSG_AGENT_LOOK_CHANGED, &CAgentDoll::OnLook>(),
                                             UiOn<UI_MSG_ITEM_EQUIPPED, &CAgentDoll::OnEquipped>(),
                                             UiOn<UI_MSG_ITEM_UNEQUIPPED, &CAgentDoll::OnUnequipped>(),
                                             UiOn<UI_MSG_VISIBILITY_CHANGED, &CAgentDoll::UpdateEmblem>(),
                                             UiOn<UI_MSG_GUILD_JOINED, &CAgentDoll::UpdateEmblem>(),
                                             UiOn<UI_MSG_GUILD_RESET, &CAgentDoll::UpdateEmblem>(),
                                             UiOn<UI_MSG_GUILD_NAME_CHANGED, &CAgentDoll::UpdateEmblem>()};
};

// ---- The roster ----

class CPosseRoster : public CUiCtl {
public:
    CPosseRoster() {
        // The first roster starts the shared selection at the controlled agent; later ones join
        // whatever is selected. The destructor of the last one resets it.
        if (!sm_instanceCount++) sm_staticSelectedAgentId = CharCliAgentGetControlled();
    }
    ~CPosseRoster() override {
        if (!--sm_instanceCount) sm_staticSelectedAgentId = 0;
    }

private:
    static constexpr u32 PLACES = 8;
    // Child codes below this are empty places, numbered from 0; an agent's code is this plus its
    // id, so agent 5 has 0x1000005. The two ranges must not meet.
    static constexpr i32 CHILD_DOLL_AGENT_FIRST = 0x1000000;
    static constexpr GrColor COLOR_SELECTED = 0xFFF0D050, COLOR_OTHER = 0xFF100060, COLOR_EMPTY = 0xFF000000;
    static constexpr f32 ASPECT = 1.5f;
    static inline u32 sm_instanceCount, sm_staticSelectedAgentId;

    static i32 GetCode(u32 agentId) { return CHILD_DOLL_AGENT_FIRST + static_cast<i32>(agentId); }
    FrameId GetDoll(u32 agentId) const { return Child(GetCode(agentId)); }

    void OnFrameCreate(FrameParam) override {
        // Has to precede the rebuild, which marks the selected doll as it is added and selects the
        // player's character if the selected agent has no doll.
        m_selectedId = sm_staticSelectedAgentId;
        GmPosseRosterRebuild();
    }

    u32 GetSelected() const { return m_selectedId; }
    void FollowOthers() { GmPosseRosterSelect(sm_staticSelectedAgentId); }
    void OnParty() { GmPosseRosterRebuild(); }
    void OnHeroAdded(const UiMsgPartyHero& added) {
        if (!added.party) GmPosseRosterRebuild();
    }
    void OnHeroRemoved(const UiMsgPartyHeroRemoved& removed) {
        const bool isMoving = CharCliHeroFindByAgent(removed.agentId);  // into another party, with her
        if (!removed.party && !isMoving) GmPosseRosterRebuild(removed.agentId);
    }

    // Brings the dolls in line with the party and leaves those of remaining agents untouched. The
    // leaving hero is skipped even if the party list still holds him.
    void GmPosseRosterRebuild(u32 leavingId = 0) {
        const u32 player = MissionCliGetPlayerId(), ownId = CharCliPlayerGetAgent(player);
        std::vector<u32> agentIds;
        if (ownId) agentIds.push_back(ownId);
        // The list ends at the first null. Heroes of other players and those without an agent are
        // left out.
        for (u32 i = 0; const PartyHero* hero = PartyCliGetHero(0, i); ++i)
            if (hero->ownerNumber == player && hero->agentId && hero->agentId != leavingId)
                agentIds.push_back(hero->agentId);

        // Stores the new list and walks the old one, destroying the dolls of agents that are gone.
        for (const u32 agentId : std::exchange(m_agentIds, agentIds))
            if (!std::ranges::count(agentIds, agentId)) FrameDestroy(GetDoll(agentId));
        for (const u32 agentId : agentIds)
            if (!GetDoll(agentId)) GmPosseRosterAddDoll(GetCode(agentId), agentId);
        for (u32 place = 0; place < PLACES; ++place) {
            const FrameId id = Child(static_cast<i32>(place));
            // Empty places are always numbered without gaps: with 3 agents, places 0 to 4 are
            // empty and 5 to 7 are not. With 8 agents or more there are none.
            const bool isEmpty = place + agentIds.size() < PLACES;
            if (isEmpty && !id) GmPosseRosterAddDoll(static_cast<i32>(place), 0);
            if (!isEmpty && id) FrameDestroy(id);
        }
        FrameInvalidateLayout(m_frameId);
        if (!GetDoll(m_selectedId)) GmPosseRosterSelect(ownId);
    }
    void GmPosseRosterAddDoll(i32 code, u32 agentId) const {
        constexpr u32 STYLES = UI_STYLE_IN_LAYOUT | AGENT_DOLL_STYLE_ENABLE_BACKGROUND | AGENT_DOLL_STYLE_BORDER |
                               AGENT_DOLL_STYLE_NAME_TIP;
        constexpr DollControl STILL{false, false, DOLL_FOCUS_MODES};
        constexpr DollFocus PORTRAIT{DOLL_FOCUS_PORTRAIT, true};
        const DollTint tint{agentId ? COLOR_OTHER : COLOR_EMPTY, true};
        const FrameId id = FrameCreate(m_frameId, STYLES, code, GmAgentDollProc);
        // Agent 0 marks an empty place, which gets neither gamepad focus nor portrait and ignores
        // the mouse.
        FrameSendMsg(id, AGENT_DOLL_MSG_SET_AGENT, agentId);
        FrameSendMsg(id, AGENT_DOLL_MSG_SET_CONTROL, &STILL);
        FrameSendMsg(id, AGENT_DOLL_MSG_SET_TINT, &tint);
        if (!agentId) return;
        FrameSetGamepadFlags(id, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
        FrameSendMsg(id, AGENT_DOLL_MSG_SET_FOCUS, &PORTRAIT);
        // GmPosseRosterSelect returns early for an agent that is already selected, so a doll added
        // for it later must be marked here.
        if (agentId == m_selectedId) Mark(agentId, true);
    }
    void Mark(u32 agentId, bool isSelected) const {
        const FrameId id = GetDoll(agentId);
        // The selected agent may have no doll in this roster, for example just after it left.
        if (!id) return;
        const DollTint tint{isSelected ? COLOR_SELECTED : COLOR_OTHER, false};
        FrameSendMsg(id, AGENT_DOLL_MSG_SET_TINT, &tint);
        FrameSendMsg(id, AGENT_DOLL_MSG_SET_SELECTED, isSelected);
    }
    void GmPosseRosterSelect(u32 agentId) {
        // Also ends the round of the broadcast, which comes back to the sender through
        // FollowOthers.
        if (agentId == m_selectedId) return;
        Mark(std::exchange(m_selectedId, agentId), false);
        Mark(agentId, true);
        FrameNotify(m_frameId, POSSE_ROSTER_NOTIFY_SELECT, agentId);
        // The shared id is changed before the broadcast, as the receivers read it. If agent 7 is
        // picked in one roster, that one broadcasts; the others select 7 too, find the shared id
        // already at 7 and stay silent.
        if (std::exchange(sm_staticSelectedAgentId, agentId) != agentId) FrameBroadcastMsg(UI_MSG_POSSE_SELECT);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode < CHILD_DOLL_AGENT_FIRST) return;
        // The param is 1 or 0 and switches the highlight on or off directly.
        if (notify.notifyId == AGENT_DOLL_NOTIFY_HOVER)
            FrameSendMsg(notify.frameId, AGENT_DOLL_MSG_SET_HIGHLIGHT, notify.param);
        else if (notify.notifyId == AGENT_DOLL_NOTIFY_MOUSE_DOWN && !notify.param.As<const FrameMsgMouse>()->button)
            GmPosseRosterSelect(static_cast<u32>(notify.childCode - CHILD_DOLL_AGENT_FIRST));
    }

    f32 GetPlaceCount() const { return static_cast<f32>(std::max<std::size_t>(PLACES, m_agentIds.size())); }
    // Shares the width among at least 8 places, up to 45 each: 320 gives 40, while 400 would give
    // 50 and is cut to 45. With 10 agents, 400 gives 40.
    f32 GmPosseRosterDollSize(f32 width) const {
        constexpr f32 WIDEST = 45;
        return std::min(WIDEST, width / GetPlaceCount());
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const f32 width = GmPosseRosterDollSize(layout.size.width);
        f32 left = 0;
        const auto place = [&](FrameId id) {
            // The position advances by one width per doll. A doll 40 wide is 60 high, so in a
            // height of 100 its offset is 40.
            FrameSetRect(id, {std::exchange(left, left + width), layout.size.height - width * ASPECT},
                         {width, width * ASPECT});
        };
        for (const u32 agentId : m_agentIds)
            place(GetDoll(agentId));
        // Stops at the first missing code, which works because the rebuild leaves no gaps among
        // the empty places.
        for (i32 code = 0; const FrameId id = Child(code); ++code)
            place(id);
    }
    // Uses the same doll width as the layout, so the size asked for fits the row exactly: a
    // maximum width of 320 yields 320 by 60, and 500 yields 360 by 67.5.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const f32 width = GmPosseRosterDollSize(measure.maxSize.width);
        *measure.size = {GetPlaceCount() * width, width * ASPECT};
    }

    u32 m_selectedId = 0;
    // Agents with a doll, in the order shown: the player's character first, then the heroes in
    // party order.
    std::vector<u32> m_agentIds;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<POSSE_ROSTER_MSG_GET_SELECTED, &CPosseRoster::GetSelected>(),
                                             UiOn<POSSE_ROSTER_MSG_SELECT, &CPosseRoster::GmPosseRosterSelect>(),
                                             UiOn<UI_MSG_POSSE_SELECT, &CPosseRoster::FollowOthers>(),
                                             UiOn<UI_MSG_PARTY_CHANGED, &CPosseRoster::OnParty>(),
                                             UiOn<UI_MSG_PARTY_HERO_ADDED, &CPosseRoster::OnHeroAdded>(),
                                             UiOn<UI_MSG_PARTY_HERO_REMOVED, &CPosseRoster::OnHeroRemoved>()};
};

}  // namespace

u32 GmAgentDollProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAgentDoll>(hdr, msg, out);
}
u32 GmPosseRosterProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPosseRoster>(hdr, msg, out);
}
