/*
 * Decides what a click on an agent does, carries the action out, and offers the choices for one
 * agent in a menu. CCoreAction holds the agent id; when its menu asks to be filled, FillMenu takes
 * the entries from CoreActionGetList, and a choice goes through Perform either to a call-out or to
 * CoreActionPerformWorld. Menu entries and world actions are numbered apart:
 * CORE_ACTION_WORLD_FIRST is added for the menu and taken off again before a world action is
 * performed.
 */
#include "Windows/Core/GmCoreAction.h"

#include "Base/Math.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDropMenu.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "View/AvApi.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Core/GmWalk.h"

namespace {

bool IsDead(u32 agentId) {
    return AvIsCharacter(agentId) && AvGetCharFlags(agentId) & CHAR_STATUS_DEAD;
}

bool IsLivingCharacter(u32 agentId) {
    return AvGetType(agentId) == AV_TYPE_CHAR && !IsDead(agentId);
}

// An item id of 0 counts as no weapon, which is also the result without an inventory. A held
// bundle rules the attack out whatever the main hand has.
bool CoreActionWeaponCanAttack() {
    constexpr u32 MAIN_HAND = 0;
    const u32 inventoryId = ItemCliGetPlayerInventoryId();
    u32 isActive;
    const u32 itemId = inventoryId ? ItemCliGetEquippedItem(inventoryId, MAIN_HAND, &isActive) : 0;
    return itemId && !CharCliHoldsBundle() && ItemCliGetData(itemId)->flags & ITEM_FLAG_CUSTOMIZABLE_KIND;
}

// ---- The menu ----

u32 GetLabel(u32 action, u32 agentId) {
    constexpr u32 TEXT_CALL_TARGET = 38888, TEXT_FOLLOW = 38890;
    constexpr u32 WORLD_TEXTS[WORLD_ACTIONS] = {38887, 38891, 38892, 38893, 38894, 38895};
    if (action == CORE_ACTION_CALL_TARGET) return TEXT_CALL_TARGET;
    // Entry 25 gives 25 - 24 = 1, which picks 38891, or 38890 when the agent is a living
    // character.
    const u32 worldAction = action - CORE_ACTION_WORLD_FIRST;
    return worldAction == WORLD_ACTION_GO_TO && IsLivingCharacter(agentId) ? TEXT_FOLLOW : WORLD_TEXTS[worldAction];
}

void FillMenu(FrameId menuId, u32 agentId) {
    constexpr u32 TEXT_NO_ACTIONS = 38889;
    const TArray<u32> actions = CoreActionGetList(agentId);
    for (const u32 action : actions)
        UiCtlDropMenuAdd(menuId, {action, nullptr, nullptr, {}, TextEncodeId(GetLabel(action, agentId))});
    // The id CORE_ACTIONS lies just past the real entries; Perform asserts that it never gets it.
    if (actions.IsEmpty())
        UiCtlDropMenuAdd(menuId, {CORE_ACTIONS, nullptr, nullptr, {}, TextEncodeId(TEXT_NO_ACTIONS)}, false);
}

void Perform(u32 action, u32 agentId) {
    ASSERT(action < CORE_ACTIONS);
    // CoreActionPerformWorld asserts a valid agent, so this test has to come first.
    if (!AvValidate(agentId)) return;  // it went while the menu was open
    if (action == CORE_ACTION_CALL_TARGET)
        CharCliSendCallout(IsDead(agentId) ? CHAR_CALLOUT_DEAD : CHAR_CALLOUT_ALIVE, agentId);
    else
        CoreActionPerformWorld(action - CORE_ACTION_WORLD_FIRST, agentId, false);
}

u32 ButtonProc(const FrameHdr* hdr, const void* msg, void* out) {
    constexpr GrColor PART_COLORS[] = {0xFF404040, 0xFF808080, 0x80FFFFFF, 0x808080FF, 0x8080FF80};
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiCtlMenuBtnProc;
        return 0;
    }
    if (hdr->msgId == FRAME_MSG_DRAW_PART) {
        const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
        // The subtraction is unsigned: a part below UI_MENU_BTN_PART_BODY_DOWN wraps to a huge
        // index and fails the same test as one past the table.
        if (const u32 index = part.part - UI_MENU_BTN_PART_BODY_DOWN; index < arrsize(PART_COLORS))
            UiAddTint(hdr->frameId, part.rect, PART_COLORS[index], part.layer);
    }
    return FrameDefProc(hdr, msg, out);
}

class CCoreAction : public CUiCtl {
    static constexpr i32 CHILD_MENU = 0;

    void OnFrameCreate(FrameParam) override {
        const UiCtlDropMenuCreate create{ButtonProc, {}};
        FrameCreate(m_frameId, FRAME_STYLE_FILL, CHILD_MENU, UiCtlDropMenuProc, &create);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == UI_DROP_MENU_NOTIFY_FILL) FillMenu(notify.frameId, m_agentId);
        if (notify.notifyId == UI_DROP_MENU_NOTIFY_CHOOSE) Perform(notify.param.Value(), m_agentId);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(Child(CHILD_MENU), measure.maxSize);
    }
    void SetAgent(u32 agentId) {
        // Setting the same agent again leaves the menu alone. The new id is stored before the
        // message goes out, because FillMenu reads it when the menu asks for its entries.
        if (std::exchange(m_agentId, agentId) != agentId) Send(CHILD_MENU, UI_DROP_MENU_MSG_REFILL);
    }
    void ClearAgent() { SetAgent(0); }

    u32 m_agentId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<CORE_ACTION_MSG_SET_AGENT, &CCoreAction::SetAgent>(),
                                             UiOn<CORE_ACTION_MSG_SET_NAME, &CCoreAction::ClearAgent>(),
                                             UiOn<CORE_ACTION_MSG_SET_VALUE_A, &CCoreAction::ClearAgent>(),
                                             UiOn<CORE_ACTION_MSG_SET_VALUE_B, &CCoreAction::ClearAgent>()};
};

}  // namespace

// Returns WORLD_ACTIONS where nothing fits. Test for that before passing the result on, since
// CoreActionPerformWorld asserts a smaller value.
u32 CoreActionGetDefault(u32 targetAgentId) {
    ASSERT(AvValidate(targetAgentId));
    const u32 type = AvGetType(targetAgentId);
    if (type == AV_TYPE_GADGET) return WORLD_ACTION_USE;
    if (type == AV_TYPE_ITEM) return WORLD_ACTION_PICK_UP;
    if (type != AV_TYPE_CHAR) return WORLD_ACTIONS;
    // Death is tested before allegiance, so a fallen enemy is walked to and not attacked.
    if (IsDead(targetAgentId)) return WORLD_ACTION_GO_TO;
    switch (AvGetAllegiance(targetAgentId)) {
        case CHAR_ALLEGIANCE_NEUTRAL:
        case CHAR_ALLEGIANCE_ENEMY:
            // Without a fitting weapon the click only brings the player closer.
            return CoreActionWeaponCanAttack() ? WORLD_ACTION_ATTACK : WORLD_ACTION_GO_TO;
        case CHAR_ALLEGIANCE_TALKER:
            return WORLD_ACTION_INTERACT;
        case CHAR_ALLEGIANCE_OWN:
        case CHAR_ALLEGIANCE_FRIEND:
        case CHAR_ALLEGIANCE_ALLY:
            // A hero is interacted with only in an outpost; on other maps he is followed like the
            // rest of the party's side.
            return MissionCliGetMap() == MISSION_MAP_OUTPOST && AvIsHero(targetAgentId) ? WORLD_ACTION_INTERACT
                                                                                        : WORLD_ACTION_GO_TO;
        default:
            return WORLD_ACTIONS;
    }
}

void CoreActionPerformWorld(u32 action, u32 targetAgentId, bool suppressCallout) {
    ASSERT(action < WORLD_ACTIONS);
    ASSERT(AvValidate(targetAgentId));
    // The key is read when the action is performed, so for a menu choice it counts at the moment
    // of choosing.
    const bool callout = !suppressCallout && GmChatIsCalloutKeyDown();
    switch (action) {
        case WORLD_ACTION_ATTACK:
            CharCliActionAttack(targetAgentId, callout);
            // Attacking the automatic target makes it the manual one.
            if (targetAgentId == AvGetAutoTarget()) AvSetManualTarget(targetAgentId);
            break;
        case WORLD_ACTION_GO_TO:
            // Only living characters are followed. For the dead, items and gadgets the own agent
            // walks to a point, and without a valid own agent there is no walk, though the
            // call-out below can still go out.
            if (IsLivingCharacter(targetAgentId)) {
                CharCliActionFollow(targetAgentId);
            } else if (const u32 ownId = CharCliAgentGetControlled(); AgentIsValid(ownId)) {
                const AgentPoint point = AgentGetPoint(targetAgentId), own = AgentGetPoint(ownId);
                constexpr f32 ELBOW_ROOM = 50;  // beside the fallen, who may get up again
                // The stopping point lies on the line towards the own agent. With the fallen at
                // (0, 0) and the own agent at (300, 400) the direction is (0.6, 0.8), so the walk
                // ends at (30, 40). For other targets the factor is 0 and the walk ends on the
                // spot itself.
                const Coord2f way = MathNormalize(Coord2f{own.x - point.x, own.y - point.y}) *
                                    (IsDead(targetAgentId) ? ELBOW_ROOM : 0.0f);
                GmWalkWalkToPoint({point.x + way.x, point.y + way.y, point.plane});
            }
            // Following and walking take no call-out flag, unlike attacking or using, so the
            // call-out is sent by itself.
            if (callout) CharCliSendCallout(CHAR_CALLOUT_GOING, targetAgentId);
            break;
        case WORLD_ACTION_INTERACT:
            CharCliActionInteract(targetAgentId, callout);
            break;
        case WORLD_ACTION_PICK_UP:
            CharCliActionPickUp(targetAgentId, callout);
            break;
        case WORLD_ACTION_PLAYER:
            FrameBroadcastMsg(UI_MSG_TRADE_REQUEST, targetAgentId);
            break;
        case WORLD_ACTION_USE:
            CharCliActionUse(targetAgentId, callout);
            break;
    }
}

TArray<u32> CoreActionGetList(u32 agentId) {
    TArray<u32> actions;
    if (!agentId || !AvValidate(agentId) || MissionCliIsObserver()) return actions;
    const u32 self = CharCliAgentGetControlled();
    // Without a living own agent, or with the own agent as the target, calling the target is the
    // only entry.
    if (self && agentId != self && !IsDead(self)) {
        const u32 first = CoreActionGetDefault(agentId);
        // Going there is added below in any case, so it is left out here to avoid a second entry.
        // A living enemy and a fitting weapon give 24, 25, 3; a friendly player gives 25, 28, 3.
        if (first != WORLD_ACTIONS && first != WORLD_ACTION_GO_TO) actions.Add(CORE_ACTION_WORLD_FIRST + first);
        actions.Add(CORE_ACTION_WORLD_FIRST + u32{WORLD_ACTION_GO_TO});
        if (AvGetPlayerId(agentId) && AvGetAllegiance(agentId) != CHAR_ALLEGIANCE_ENEMY)
            actions.Add(CORE_ACTION_WORLD_FIRST + u32{WORLD_ACTION_PLAYER});
    }
    actions.Add(CORE_ACTION_CALL_TARGET);
    return actions;
}

u32 GmCoreActionProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCoreAction>(hdr, msg, out);
}
