#pragma once
#include "Game/Char/CharConstWire.h"
#include "Net/Msg/MsgField.h"

// What the client asks of a game server for the characters of the player. The server checks everything: who asks,
// whether he may, what it costs. Its answers stand in Game/Char/CharWire.h.

// ---- Movement and camera ----
// Answered like a walk of any agent.
struct CharAskMove {
    static constexpr MsgField FIELDS[] = {200, MSG_POINT, MSG_F32, MSG_U32};
    u32 id = FIELDS[0];
    f32 direction[2] = {};  // a unit vector
    f32 distance = 0;
    u32 kind = 0;  // EAgentMove
};

struct CharAskMoveTo {
    static constexpr MsgField FIELDS[] = {201, MSG_POINT, MSG_U32};
    u32 id = FIELDS[0];
    f32 point[2] = {};
    u32 plane = 0;
};

struct CharAskStop {
    static constexpr MsgField FIELDS[] = {202, MSG_POINT, MSG_U32};
    u32 id = FIELDS[0];
    f32 point[2] = {};  // where it stands
    u32 plane = 0;
};

struct CharAskTurnRate {
    static constexpr MsgField FIELDS[] = {203, MSG_F32};
    u32 id = FIELDS[0];
    f32 rate = 0;
};

struct CharAskFace {
    static constexpr MsgField FIELDS[] = {204, MSG_POINT};
    u32 id = FIELDS[0];
    f32 direction[2] = {};
};

struct CharAskCameraFlag {
    static constexpr MsgField FIELDS[] = {32, MSG_U32};
    u32 id = FIELDS[0];
    u32 isAutomatic = 0;
};

struct CharAskTarget {
    static constexpr MsgField FIELDS[] = {193, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 targetAgent = 0;
    u32 hintAgent = 0;
};

struct CharAskWatchAgent {
    static constexpr MsgField FIELDS[] = {66, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
};

struct CharAskWatchMarker {
    static constexpr MsgField FIELDS[] = {67, MSG_U32};
    u32 id = FIELDS[0];
    u32 marker = 0;
};

struct CharAskWatchPlayer {
    static constexpr MsgField FIELDS[] = {68, MSG_U32};
    u32 id = FIELDS[0];
    u32 player = 0;
};

struct CharAskTeleport {
    static constexpr MsgField FIELDS[] = {72, MSG_POINT, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    f32 point[2] = {};
    u32 plane = 0;
    u32 word = 0;
};

// ---- Actions ----
struct CharAskAttack {
    static constexpr MsgField FIELDS[] = {38, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 callout = 0;
};

struct CharAskCancel {
    static constexpr MsgField FIELDS[] = {40};
    u32 id = FIELDS[0];
};

struct CharAskFollow {
    static constexpr MsgField FIELDS[] = {51, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
};

struct CharAskInteract {
    static constexpr MsgField FIELDS[] = {57, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 callout = 0;
};

struct CharAskPickUp {
    static constexpr MsgField FIELDS[] = {63, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 callout = 0;
};

struct CharAskUse {
    static constexpr MsgField FIELDS[] = {81, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 callout = 0;
};

struct CharAskUseOn {
    static constexpr MsgField FIELDS[] = {224, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 value = 0;
};

struct CharAskTrade {
    static constexpr MsgField FIELDS[] = {232, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
};

enum ECharCallout : u32 {
    CHAR_CALLOUT_DEAD = 0,  // a dead character
    CHAR_CALLOUT_ENERGY = 1,
    CHAR_CALLOUT_EXPERIENCE = 2,
    CHAR_CALLOUT_GOING = 3,  // to the agent
    CHAR_CALLOUT_OBJECTIVES = 4,
    CHAR_CALLOUT_HEALTH = 5,
    CHAR_CALLOUT_COUNTER = 6,
    CHAR_CALLOUT_PERCENT = 7,
    CHAR_CALLOUT_SKILL_2854 = 8,
    CHAR_CALLOUT_SKILL_SLOT = 9,  // clicked in an outpost
    CHAR_CALLOUT_ALIVE = 10,      // a living character
};
struct CharAskCallout {
    static constexpr MsgField FIELDS[] = {35, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 kind = 0;  // ECharCallout
    u32 agentId = 0;
};

struct CharAskSkillCallout {
    static constexpr MsgField FIELDS[] = {36, MSG_U32, MSG_SKILL};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 skill = 0;
};

struct CharAskEffectCallout {
    static constexpr MsgField FIELDS[] = {217, MSG_U32, MSG_SKILL};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 skill = 0;
};

struct CharAskUpkeepCallout {
    static constexpr MsgField FIELDS[] = {218, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 buffId = 0;
};

struct CharAskWeaponCallout {
    static constexpr MsgField FIELDS[] = {219, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 mainItem = 0;
    u32 offItem = 0;
};

struct CharAskStroke {
    static constexpr MsgField FIELDS[] = {43, MSG_U32, MsgList(16)};
    u32 id = FIELDS[0];
    u32 stroke = 0;
    u32 knotCount = 0;
    u32 knotData[16] = {};
};

struct CharAskVote {
    static constexpr MsgField FIELDS[] = {192, MsgText(32), MSG_U32};
    u32 id = FIELDS[0];
    char16_t name[32] = {};
    u32 reason = 0;
};

// ---- Things ----
struct CharAskEquip {
    static constexpr MsgField FIELDS[] = {48, MSG_U32};
    u32 id = FIELDS[0];
    u32 itemId = 0;
};

struct CharAskHeroEquip {
    static constexpr MsgField FIELDS[] = {49, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 itemId = 0;
};

struct CharAskUnequip {
    static constexpr MsgField FIELDS[] = {79, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 slot = 0;
    u32 bagId = 0;
    u32 cell = 0;
};

struct CharAskHeroUnequip {
    static constexpr MsgField FIELDS[] = {80, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 slot = 0;
    u32 bagId = 0;
    u32 cell = 0;
};

struct CharAskDrop {
    static constexpr MsgField FIELDS[] = {222, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 itemId = 0;
    u32 quantity = 0;  // 0 all
};

struct CharAskDropGold {
    static constexpr MsgField FIELDS[] = {223, MSG_U32};
    u32 id = FIELDS[0];
    u32 amount = 0;
};

struct CharAskDropBundle {
    static constexpr MsgField FIELDS[] = {46};
    u32 id = FIELDS[0];
};

struct CharAskWeaponSet {
    static constexpr MsgField FIELDS[] = {221, MSG_U32};
    u32 id = FIELDS[0];
    u32 set = 0;
};

// ---- Professions, attributes, skills ----
struct CharAskProfession {
    static constexpr MsgField FIELDS[] = {65, MSG_U32, MSG_PROFESSION};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 profession = 0;  // the secondary one
};

struct CharAskAttribLower {
    static constexpr MsgField FIELDS[] = {14, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 sequence = 0;
    u32 attrib = 0;
};

struct CharAskAttribRaise {
    static constexpr MsgField FIELDS[] = {15, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 sequence = 0;
    u32 attrib = 0;
};

struct CharAskAttribs {
    static constexpr MsgField FIELDS[] = {214, MSG_U32, MsgList(51), MsgList(51)};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 attribCount = 0;
    u32 attribs[51] = {};
    u32 valueCount = 0;
    u32 values[51] = {};
};

struct CharAskSkillUse {
    static constexpr MsgField FIELDS[] = {210, MSG_U32, MsgBelow(CHAR_SKILL_HOTKEYS), MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 hotKey = 0;
    u32 target = 0;
    u32 callout = 0;
};

struct CharAskSkillSet {
    static constexpr MsgField FIELDS[] = {211, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 hotKey = 0;
    u32 skill = 0;
    u32 copy = 0;
};

struct CharAskSkillSwap {
    static constexpr MsgField FIELDS[] = {212, MSG_U32, MsgBelow(CHAR_SKILL_HOTKEYS), MsgBelow(CHAR_SKILL_HOTKEYS)};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 from = 0;
    u32 to = 0;
};

struct CharAskSkillLoad {
    static constexpr MsgField FIELDS[] = {213,     MSG_U32, MSG_U32, MSG_U32, MSG_U32,
                                          MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 skills[8] = {};
};

struct CharAskUpkeepDrop {
    static constexpr MsgField FIELDS[] = {220, MSG_U32};
    u32 id = FIELDS[0];
    u32 buffId = 0;
};

struct CharAskCapture {
    static constexpr MsgField FIELDS[] = {91, MSG_SKILL};
    u32 id = FIELDS[0];
    u32 skill = 0;
};

struct CharAskCaptureCancel {
    static constexpr MsgField FIELDS[] = {90};
    u32 id = FIELDS[0];
};

struct CharAskSkillPlace {
    static constexpr MsgField FIELDS[] = {60, MSG_U32};
    u32 id = FIELDS[0];
    i32 slot = 0;
};

// ---- Heroes and pets ----
struct CharAskHeroAdd {
    static constexpr MsgField FIELDS[] = {230, MSG_U32};
    u32 id = FIELDS[0];
    u32 hero = 0;
};

struct CharAskHeroRemove {
    static constexpr MsgField FIELDS[] = {231, MSG_U32};
    u32 id = FIELDS[0];
    u32 hero = 0;  // HEROES: all
};

struct CharAskHeroAiMode {
    static constexpr MsgField FIELDS[] = {21, MSG_U32, MsgBelow(CHAR_AI_MODES)};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 mode = 0;
};

struct CharAskHeroTarget {
    static constexpr MsgField FIELDS[] = {22, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 targetAgent = 0;
};

struct CharAskHeroDropBundle {
    static constexpr MsgField FIELDS[] = {23, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
};

struct CharAskHeroToggleSkill {
    static constexpr MsgField FIELDS[] = {25, MSG_U32, MsgBelow(CHAR_SKILL_HOTKEYS)};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 hotKey = 0;
};

struct CharAskHeroSkill {
    static constexpr MsgField FIELDS[] = {215, MSG_U32, MsgBelow(CHAR_SKILL_HOTKEYS), MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 hotKey = 0;
    u32 targetAgent = 0;
};

struct CharAskHeroSkillCancel {
    static constexpr MsgField FIELDS[] = {216, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 hotKey = 0;
};

struct CharAskHeroFlag {
    static constexpr MsgField FIELDS[] = {26, MSG_U32, MSG_POINT, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    f32 point[2] = {};  // infinite: take it away
    u32 plane = 0;
};

struct CharAskPartyFlag {
    static constexpr MsgField FIELDS[] = {27, MSG_POINT, MSG_U32};
    u32 id = FIELDS[0];
    f32 point[2] = {};
    u32 plane = 0;
};

// Before CharAskMercenary while no map is loaded.
struct CharAskMercenaryHero {
    static constexpr MsgField FIELDS[] = {31, MSG_U32};
    u32 id = FIELDS[0];
    u32 hero = 0;
};

struct CharAskMercenary {
    static constexpr MsgField FIELDS[] = {86, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 hero = 0;
    u32 chatter = 0;  // 1 + its number, or 0 to release the mercenary
};

// ---- Quests ----
struct CharAskQuestAbandon {
    static constexpr MsgField FIELDS[] = {17, MSG_U32};
    u32 id = FIELDS[0];
    u32 quest = 0;
};

struct CharAskQuestDetails {
    static constexpr MsgField FIELDS[] = {18, MSG_U32};
    u32 id = FIELDS[0];
    u32 quest = 0;
};

struct CharAskQuestNone {
    static constexpr MsgField FIELDS[] = {19};
    u32 id = FIELDS[0];
};

struct CharAskQuestActive {
    static constexpr MsgField FIELDS[] = {20, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 quest = 0;
    u32 hasNoMarker = 0;
};

// ---- Services ----
struct CharAskChoice {
    static constexpr MsgField FIELDS[] = {59, MSG_U32};
    u32 id = FIELDS[0];
    u32 choice = 0;
};

struct CharAskGadgetChoice {
    static constexpr MsgField FIELDS[] = {83, MSG_U32};
    u32 id = FIELDS[0];
    u32 choice = 0;
};

struct CharAskTransact {
    static constexpr MsgField FIELDS[] = {74, MSG_U32, MSG_U32, MsgList(16), MSG_U32, MsgList(16)};
    u32 id = FIELDS[0];
    u32 service = 0;
    u32 goldGiven = 0;
    u32 giveCount = 0;
    u32 give[16] = {};
    u32 goldReceived = 0;
    u32 receiveCount = 0;
    u32 receive[16] = {};
};

struct CharAskTransactParts {
    static constexpr MsgField FIELDS[] = {77,           MSG_U32, MSG_U32,     MsgList(16),
                                          MsgBlock(16), MSG_U32, MsgList(16), MsgBlock(16)};
    u32 id = FIELDS[0];
    u32 service = 0;
    u32 goldGiven = 0;
    u32 giveCount = 0;
    u32 give[16] = {};
    u32 giveQuantitiesBytes = 0;
    u8 giveQuantities[16] = {};
    u32 goldReceived = 0;
    u32 receiveCount = 0;
    u32 receive[16] = {};
    u32 receiveQuantitiesBytes = 0;
    u8 receiveQuantities[16] = {};
};

struct CharAskTransactCancel {
    static constexpr MsgField FIELDS[] = {75, MSG_U32};
    u32 id = FIELDS[0];
    u32 service = 0;
};

struct CharAskQuote {
    static constexpr MsgField FIELDS[] = {76, MSG_U32, MSG_U32, MSG_U32, MsgList(16), MSG_U32, MsgList(16)};
    u32 id = FIELDS[0];
    u32 service = 0;
    u32 isList = 0;
    u32 value = 0;
    u32 giveCount = 0;
    u32 give[16] = {};
    u32 value2 = 0;
    u32 receiveCount = 0;
    u32 receive[16] = {};
};

struct CharAskServiceName {
    static constexpr MsgField FIELDS[] = {78, MSG_U32, MsgText(122)};
    u32 id = FIELDS[0];
    u32 service = 0;
    char16_t name[122] = {};
};

struct CharAskGuildService {
    static constexpr MsgField FIELDS[] = {52, MSG_U32, MSG_U32, MsgList(16)};
    u32 id = FIELDS[0];
    u32 service = 0;
    u32 price = 0;
    u32 itemCount = 0;
    u32 items[16] = {};
};

struct CharAskGuildFaction {
    static constexpr MsgField FIELDS[] = {53, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 word = 0;
    u32 faction = 0;
    u32 points = 0;
};

struct CharAskGuildRegister {
    static constexpr MsgField FIELDS[] = {54, MSG_U32, MsgText(32), MsgText(6)};
    u32 id = FIELDS[0];
    u32 price = 0;
    char16_t name[32] = {};
    char16_t tag[6] = {};
};

struct CharAskGuildTabard {
    static constexpr MsgField FIELDS[] = {56, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 price = 0;
    u32 tabard[7] = {};
};

// ---- The character ----
struct CharAskSettings {
    static constexpr MsgField FIELDS[] = {69, MsgBlock(256)};
    u32 id = FIELDS[0];
    u32 bytes = 0;
    u8 data[256] = {};
};

struct CharAskAppearance {
    static constexpr MsgField FIELDS[] = {85, MSG_U32};
    u32 id = FIELDS[0];
    u32 appearance = 0;
};

struct CharAskVisibility {
    static constexpr MsgField FIELDS[] = {87, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 setBits = 0;
    u32 clearBits = 0;
};

struct CharAskTitle {
    static constexpr MsgField FIELDS[] = {88, MSG_U32};
    u32 id = FIELDS[0];
    u32 title = 0;
};

struct CharAskNoTitle {
    static constexpr MsgField FIELDS[] = {89};
    u32 id = FIELDS[0];
};

// In character creation; answered with the professions.
struct CharAskPreview {
    static constexpr MsgField FIELDS[] = {96, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 chapter = 0;
    u32 profession = 0;
};
