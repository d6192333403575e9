#include "Game/Char/CharCliAction.h"

#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharInternal.h"
#include "Game/Mission/MsCli.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"

// ---- Actions ----

// The controlled character gives up what it was about to do and is free for something else; false when it can't.
static bool BeginAction() {
    CharControlled* const controlled = CharGetControlled();
    if (!controlled || controlled->flags & CHAR_BUSY) return false;
    CharLetServerLead(*controlled);
    FrameBroadcastMsg(UI_MSG_ACTION_CLEARED);
    return true;
}

void CharCliActionAttack(u32 agentId, u32 callout) {
    if (MissionCliGetMap() != MISSION_MAP_GAME || !BeginAction()) return;
    GcSendMessage(CharAskAttack{.agentId = agentId, .callout = callout});
}

void CharCliActionFollow(u32 agentId) {
    if (BeginAction()) GcSendMessage(CharAskFollow{.agentId = agentId});
}

void CharCliActionInteract(u32 agentId, u32 callout) {
    if (BeginAction()) GcSendMessage(CharAskInteract{.agentId = agentId, .callout = callout});
}

void CharCliActionPickUp(u32 agentId, u32 callout) {
    if (BeginAction()) GcSendMessage(CharAskPickUp{.agentId = agentId, .callout = callout});
}

void CharCliActionUse(u32 agentId, u32 callout) {
    if (BeginAction()) GcSendMessage(CharAskUse{.agentId = agentId, .callout = callout});
}

void CharCliCancelAction() {
    if (CharGetLiving()) GcSendMessage(CharAskCancel{});
}

void CharCliUseOnAgent(u32 agentId, u32 value) {
    CharControlled* const controlled = CharGetLiving();
    if (!controlled) return;
    CharLetServerLead(*controlled);
    GcSendMessage(CharAskUseOn{.agentId = agentId, .value = value});
}

void CharCliRequestTrade(u32 agentId) {
    if (CharGetLiving()) GcSendMessage(CharAskTrade{.agentId = agentId});
}

// ---- Call-outs ----

void CharCliSendCallout(u32 kind, u32 agentId) {
    GcSendMessage(CharAskCallout{.kind = kind, .agentId = agentId});
}

void CharCliSendSkillCallout(u32 agentId, u32 skill) {
    GcSendMessage(CharAskSkillCallout{.agentId = agentId, .skill = skill});
}

void CharCliSendEffectCallout(u32 agentId, u32 skill) {
    GcSendMessage(CharAskEffectCallout{.agentId = agentId, .skill = skill});
}

void CharCliSendUpkeepCallout(u32 agentId, u32 buffId) {
    GcSendMessage(CharAskUpkeepCallout{.agentId = agentId, .buffId = buffId});
}

void CharCliSendWeaponSetCallout(u32 agentId, u32 mainItem, u32 offItem) {
    GcSendMessage(CharAskWeaponCallout{.agentId = agentId, .mainItem = mainItem, .offItem = offItem});
}

void CharCliSendCompassStroke(u32 strokeId, std::span<const Coord2i> knots) {
    CharAskStroke message{.stroke = strokeId, .knotCount = static_cast<u32>(knots.size())};
    const std::size_t knotCount = knots.size();
    ASSERT(knotCount <= arrsize(message.knotData));
    for (u32 i = 0; i < knotCount; ++i)
        message.knotData[i] = (static_cast<u32>(knots[i].x) & 0xFFFF) | static_cast<u32>(knots[i].y) << 16;
    GcSendMessage(message);
}

void CharCliVote(const char16_t* name, u32 reason) {
    ASSERT(reason < CHAR_VOTES);
    CharAskVote message{.reason = reason};
    StrCopy(message.name, name, arrsize(message.name));
    GcSendMessage(message);
}

// ---- Things ----

void CharCliEquipItem(u32 itemId) {
    GcSendMessage(CharAskEquip{.itemId = itemId});
}

void CharCliHeroEquipItem(u32 heroAgent, u32 itemId) {
    GcSendMessage(CharAskHeroEquip{.agentId = heroAgent, .itemId = itemId});
}

void CharCliUnequipItem(u32 equipSlot, u32 bagId, u32 cell) {
    GcSendMessage(CharAskUnequip{.slot = equipSlot, .bagId = bagId, .cell = cell});
}

void CharCliHeroUnequipItem(u32 heroAgent, u32 equipSlot, u32 bagId, u32 cell) {
    GcSendMessage(CharAskHeroUnequip{.agentId = heroAgent, .slot = equipSlot, .bagId = bagId, .cell = cell});
}

void CharCliDropItem(u32 itemId, u32 quantity) {
    if (MissionCliGetMap() != MISSION_MAP_GAME) return;
    GcSendMessage(CharAskDrop{.itemId = itemId, .quantity = quantity});
}

void CharCliDropGold(u32 amount) {
    GcSendMessage(CharAskDropGold{.amount = amount});
}

void CharCliDropBundle() {
    GcSendMessage(CharAskDropBundle{});
}

void CharCliRequestWeaponSet(u32 set) {
    ASSERT(set < 4);
    GcSendMessage(CharAskWeaponSet{.set = set});
}

static const CMsgModule s_messages(
    MSG_CHANNEL_GAME,
    {MsgSend<CharAskAttack>(),        MsgSend<CharAskFollow>(),        MsgSend<CharAskInteract>(),
     MsgSend<CharAskPickUp>(),        MsgSend<CharAskUse>(),           MsgSend<CharAskCancel>(),
     MsgSend<CharAskUseOn>(),         MsgSend<CharAskTrade>(),         MsgSend<CharAskCallout>(),
     MsgSend<CharAskSkillCallout>(),  MsgSend<CharAskEffectCallout>(), MsgSend<CharAskUpkeepCallout>(),
     MsgSend<CharAskWeaponCallout>(), MsgSend<CharAskStroke>(),        MsgSend<CharAskVote>(),
     MsgSend<CharAskEquip>(),         MsgSend<CharAskHeroEquip>(),     MsgSend<CharAskUnequip>(),
     MsgSend<CharAskHeroUnequip>(),   MsgSend<CharAskDrop>(),          MsgSend<CharAskDropGold>(),
     MsgSend<CharAskDropBundle>(),    MsgSend<CharAskWeaponSet>()},
    {});
