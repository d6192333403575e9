#pragma once
#include "Net/Msg/MsgField.h"

// What the client asks of a game server for the characters of the player. The server checks everything: who asks,
// whether he may, what it costs. Its answers stand in Game/Char/CharWire.h.

// ---- Movement and camera ----
// Answered like a walk of any agent.
struct CharAskMove {
    static constexpr MsgField FIELDS[] = {200, MSG_POINT, MSG_F32, MSG_U32};
    u32 id = FIELDS[0];
    f32 direction[2];  // a unit vector
    f32 distance;
    u32 kind;  // EAgentMove
};
struct CharAskMoveTo {
    static constexpr MsgField FIELDS[] = {201, MSG_POINT, MSG_U32};
    u32 id = FIELDS[0];
    f32 point[2];
    u32 plane;
};
struct CharAskStop {
    static constexpr MsgField FIELDS[] = {202, MSG_POINT, MSG_U32};
    u32 id = FIELDS[0];
    f32 point[2];  // where it stands
    u32 plane;
};
struct CharAskTurnRate {
    static constexpr MsgField FIELDS[] = {203, MSG_F32};
    u32 id = FIELDS[0];
    f32 rate;
};
struct CharAskFace {
    static constexpr MsgField FIELDS[] = {204, MSG_POINT};
    u32 id = FIELDS[0];
    f32 direction[2];
};
struct CharAskCameraFlag {
    static constexpr MsgField FIELDS[] = {32, MSG_U32};
    u32 id = FIELDS[0];
    u32 isAutomatic;
};
struct CharAskTarget {
    static constexpr MsgField FIELDS[] = {193, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 targetAgent;
    u32 hintAgent;
};
struct CharAskWatchAgent {
    static constexpr MsgField FIELDS[] = {66, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
};
struct CharAskWatchMarker {
    static constexpr MsgField FIELDS[] = {67, MSG_U32};
    u32 id = FIELDS[0];
    u32 marker;
};
struct CharAskWatchPlayer {
    static constexpr MsgField FIELDS[] = {68, MSG_U32};
    u32 id = FIELDS[0];
    u32 player;
};
struct CharAskTeleport {
    static constexpr MsgField FIELDS[] = {72, MSG_POINT, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    f32 point[2];
    u32 plane;
    u32 word;
};

// ---- Actions ----
struct CharAskAttack {
    static constexpr MsgField FIELDS[] = {38, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 callout;
};
struct CharAskCancel {
    static constexpr MsgField FIELDS[] = {40};
    u32 id = FIELDS[0];
};
struct CharAskFollow {
    static constexpr MsgField FIELDS[] = {51, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
};
struct CharAskInteract {
    static constexpr MsgField FIELDS[] = {57, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 callout;
};
struct CharAskPickUp {
    static constexpr MsgField FIELDS[] = {63, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 callout;
};
struct CharAskUse {
    static constexpr MsgField FIELDS[] = {81, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 callout;
};
struct CharAskUseOn {
    static constexpr MsgField FIELDS[] = {224, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 value;
};
struct CharAskTrade {
    static constexpr MsgField FIELDS[] = {232, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
};
struct CharAskCallout {
    static constexpr MsgField FIELDS[] = {35, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 kind;  // ECharCallout
    u32 agentId;
};
struct CharAskSkillCallout {
    static constexpr MsgField FIELDS[] = {36, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 skill;
};
struct CharAskEffectCallout {
    static constexpr MsgField FIELDS[] = {217, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 skill;
};
struct CharAskUpkeepCallout {
    static constexpr MsgField FIELDS[] = {218, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 buffId;
};
struct CharAskWeaponCallout {
    static constexpr MsgField FIELDS[] = {219, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 mainItem;
    u32 offItem;
};
struct CharAskStroke {
    static constexpr MsgField FIELDS[] = {43, MSG_U32, MsgList(16)};
    u32 id = FIELDS[0];
    u32 stroke;
    u32 knotCount;
    u32 knots[16];
};
struct CharAskVote {
    static constexpr MsgField FIELDS[] = {192, MsgText(32), MSG_U32};
    u32 id = FIELDS[0];
    char16_t name[32];
    u32 reason;
};

// ---- Things ----
struct CharAskEquip {
    static constexpr MsgField FIELDS[] = {48, MSG_U32};
    u32 id = FIELDS[0];
    u32 itemId;
};
struct CharAskHeroEquip {
    static constexpr MsgField FIELDS[] = {49, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 itemId;
};
struct CharAskUnequip {
    static constexpr MsgField FIELDS[] = {79, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 slot;
    u32 bagId;
    u32 cell;
};
struct CharAskHeroUnequip {
    static constexpr MsgField FIELDS[] = {80, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 slot;
    u32 bagId;
    u32 cell;
};
struct CharAskDrop {
    static constexpr MsgField FIELDS[] = {222, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 itemId;
    u32 quantity;  // 0 all
};
struct CharAskDropGold {
    static constexpr MsgField FIELDS[] = {223, MSG_U32};
    u32 id = FIELDS[0];
    u32 amount;
};
struct CharAskDropBundle {
    static constexpr MsgField FIELDS[] = {46};
    u32 id = FIELDS[0];
};
struct CharAskWeaponSet {
    static constexpr MsgField FIELDS[] = {221, MSG_U32};
    u32 id = FIELDS[0];
    u32 set;
};

// ---- Professions, attributes, skills ----
struct CharAskProfession {
    static constexpr MsgField FIELDS[] = {65, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 profession;  // the secondary one
};
struct CharAskAttribLower {
    static constexpr MsgField FIELDS[] = {14, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 sequence;
    u32 attrib;
};
struct CharAskAttribRaise {
    static constexpr MsgField FIELDS[] = {15, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 sequence;
    u32 attrib;
};
struct CharAskAttribs {
    static constexpr MsgField FIELDS[] = {214, MSG_U32, MsgList(51), MsgList(51)};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 attribCount;
    u32 attribs[51];
    u32 valueCount;
    u32 values[51];
};
struct CharAskSkillUse {
    static constexpr MsgField FIELDS[] = {210, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 hotKey;
    u32 target;
    u32 callout;
};
struct CharAskSkillSet {
    static constexpr MsgField FIELDS[] = {211, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 hotKey;
    u32 skill;
    u32 copy;
};
struct CharAskSkillSwap {
    static constexpr MsgField FIELDS[] = {212, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 from;
    u32 to;
};
struct CharAskSkillLoad {
    static constexpr MsgField FIELDS[] = {213,     MSG_U32, MSG_U32, MSG_U32, MSG_U32,
                                          MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 skills[8];
};
struct CharAskUpkeepDrop {
    static constexpr MsgField FIELDS[] = {220, MSG_U32};
    u32 id = FIELDS[0];
    u32 buffId;
};
struct CharAskCapture {
    static constexpr MsgField FIELDS[] = {91, MSG_U32};
    u32 id = FIELDS[0];
    u32 skill;
};
struct CharAskCaptureCancel {
    static constexpr MsgField FIELDS[] = {90};
    u32 id = FIELDS[0];
};
struct CharAskSkillPlace {
    static constexpr MsgField FIELDS[] = {60, MSG_U32};
    u32 id = FIELDS[0];
    i32 slot;
};

// ---- Heroes and pets ----
struct CharAskHeroAdd {
    static constexpr MsgField FIELDS[] = {230, MSG_U32};
    u32 id = FIELDS[0];
    u32 hero;
};
struct CharAskHeroRemove {
    static constexpr MsgField FIELDS[] = {231, MSG_U32};
    u32 id = FIELDS[0];
    u32 hero;  // HEROES: all
};
struct CharAskHeroAiMode {
    static constexpr MsgField FIELDS[] = {21, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 mode;
};
struct CharAskHeroTarget {
    static constexpr MsgField FIELDS[] = {22, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 targetAgent;
};
struct CharAskHeroDropBundle {
    static constexpr MsgField FIELDS[] = {23, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
};
struct CharAskHeroToggleSkill {
    static constexpr MsgField FIELDS[] = {25, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 hotKey;
};
struct CharAskHeroSkill {
    static constexpr MsgField FIELDS[] = {215, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 hotKey;
    u32 targetAgent;
};
struct CharAskHeroSkillCancel {
    static constexpr MsgField FIELDS[] = {216, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 hotKey;
};
struct CharAskHeroFlag {
    static constexpr MsgField FIELDS[] = {26, MSG_U32, MSG_POINT, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    f32 point[2];  // infinite: take it away
    u32 plane;
};
struct CharAskPartyFlag {
    static constexpr MsgField FIELDS[] = {27, MSG_POINT, MSG_U32};
    u32 id = FIELDS[0];
    f32 point[2];
    u32 plane;
};
// Before CharAskMercenary while no map is loaded.
struct CharAskMercenaryHero {
    static constexpr MsgField FIELDS[] = {31, MSG_U32};
    u32 id = FIELDS[0];
    u32 hero;
};
struct CharAskMercenary {
    static constexpr MsgField FIELDS[] = {86, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 hero;
    u32 chatter;  // 1 + its number, or 0 to release the mercenary
};

// ---- Quests ----
struct CharAskQuestAbandon {
    static constexpr MsgField FIELDS[] = {17, MSG_U32};
    u32 id = FIELDS[0];
    u32 quest;
};
struct CharAskQuestDetails {
    static constexpr MsgField FIELDS[] = {18, MSG_U32};
    u32 id = FIELDS[0];
    u32 quest;
};
struct CharAskQuestNone {
    static constexpr MsgField FIELDS[] = {19};
    u32 id = FIELDS[0];
};
struct CharAskQuestActive {
    static constexpr MsgField FIELDS[] = {20, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 quest;
    u32 hasNoMarker;
};

// ---- Services ----
struct CharAskChoice {
    static constexpr MsgField FIELDS[] = {59, MSG_U32};
    u32 id = FIELDS[0];
    u32 choice;
};
struct CharAskGadgetChoice {
    static constexpr MsgField FIELDS[] = {83, MSG_U32};
    u32 id = FIELDS[0];
    u32 choice;
};
struct CharAskTransact {
    static constexpr MsgField FIELDS[] = {74, MSG_U32, MSG_U32, MsgList(16), MSG_U32, MsgList(16)};
    u32 id = FIELDS[0];
    u32 service;
    u32 goldGiven;
    u32 giveCount;
    u32 give[16];
    u32 goldReceived;
    u32 receiveCount;
    u32 receive[16];
};
struct CharAskTransactParts {
    static constexpr MsgField FIELDS[] = {77,           MSG_U32, MSG_U32,     MsgList(16),
                                          MsgBlock(16), MSG_U32, MsgList(16), MsgBlock(16)};
    u32 id = FIELDS[0];
    u32 service;
    u32 goldGiven;
    u32 giveCount;
    u32 give[16];
    u32 giveQuantitiesBytes;
    u8 giveQuantities[16];
    u32 goldReceived;
    u32 receiveCount;
    u32 receive[16];
    u32 receiveQuantitiesBytes;
    u8 receiveQuantities[16];
};
struct CharAskTransactCancel {
    static constexpr MsgField FIELDS[] = {75, MSG_U32};
    u32 id = FIELDS[0];
    u32 service;
};
struct CharAskQuote {
    static constexpr MsgField FIELDS[] = {76, MSG_U32, MSG_U32, MSG_U32, MsgList(16), MSG_U32, MsgList(16)};
    u32 id = FIELDS[0];
    u32 service;
    u32 isList;
    u32 value;
    u32 giveCount;
    u32 give[16];
    u32 value2;
    u32 receiveCount;
    u32 receive[16];
};
struct CharAskServiceName {
    static constexpr MsgField FIELDS[] = {78, MSG_U32, MsgText(122)};
    u32 id = FIELDS[0];
    u32 service;
    char16_t name[122];
};
struct CharAskGuildService {
    static constexpr MsgField FIELDS[] = {52, MSG_U32, MSG_U32, MsgList(16)};
    u32 id = FIELDS[0];
    u32 service;
    u32 price;
    u32 itemCount;
    u32 items[16];
};
struct CharAskGuildFaction {
    static constexpr MsgField FIELDS[] = {53, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 word;
    u32 faction;
    u32 points;
};
struct CharAskGuildRegister {
    static constexpr MsgField FIELDS[] = {54, MSG_U32, MsgText(32), MsgText(6)};
    u32 id = FIELDS[0];
    u32 price;
    char16_t name[32];
    char16_t tag[6];
};
struct CharAskGuildTabard {
    static constexpr MsgField FIELDS[] = {56, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 price;
    u32 tabard[7];
};

// ---- The character ----
struct CharAskSettings {
    static constexpr MsgField FIELDS[] = {69, MsgBlock(256)};
    u32 id = FIELDS[0];
    u32 settingsBytes;
    u8 settings[256];
};
struct CharAskAppearance {
    static constexpr MsgField FIELDS[] = {85, MSG_U32};
    u32 id = FIELDS[0];
    u32 appearance;
};
struct CharAskVisibility {
    static constexpr MsgField FIELDS[] = {87, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 setBits;
    u32 clearBits;
};
struct CharAskTitle {
    static constexpr MsgField FIELDS[] = {88, MSG_U32};
    u32 id = FIELDS[0];
    u32 title;
};
struct CharAskNoTitle {
    static constexpr MsgField FIELDS[] = {89};
    u32 id = FIELDS[0];
};
// In character creation; answered with the professions.
struct CharAskPreview {
    static constexpr MsgField FIELDS[] = {96, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 chapter;
    u32 profession;
};
