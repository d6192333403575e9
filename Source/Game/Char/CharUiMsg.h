#pragma once
#include "Game/Agent/AgApi.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliSkill.h"

// The records of those UI messages about characters that hold more than a few numbers: UI_MSG_NPC_LINE carries a
// UiMsgNpcLine, and so on. Valid during the broadcast. Texts are coded ones unless said otherwise.

// ---- Texts ----
struct UiMsgNpcLine {
    u32 agentId;
    const char16_t* speaker;
    const char16_t* text;
    u32 ms;  // 0: by the length of the text
    u32 kind;
};
struct UiMsgAgentSpeech {
    u32 agentId;
    const char16_t* text;
    u32 ms;  // 0: by the length of the text
    u32 isShort;
};
struct UiMsgMapLabel {
    const char16_t* title;
    const char16_t* subtitle;
    u32 isHeader;
    f32 seconds;
    GrColor color;
};
struct UiMsgHint {
    u32 itemCode;  // the hint's own
    const char16_t* text;
    const char16_t* textHandheld;
    const char16_t* textGamepad;
    u32 pictures[3];  // file ids for the three
    u32 ms;           // 0: by the length of the text
    u32 hint;
};
struct UiMsgBlurb {
    const char16_t* text;
    u32 flags;  // 1 a header line, 2 clear first
};
struct UiMsgVoteOpen {
    u32 canLeech;
    const char16_t* name;  // a plain one
};
struct UiMsgFeatBoard {
    u32 agentId;  // who shows it; 0: nobody
    u32 feat;
};
struct UiMsgScreenEffect {
    u32 preset;
    f32 strength;
};

// ---- Talk and services ----
struct UiMsgNpcInteract {
    u32 source;  // 0 a gadget, 1 a character
    u32 agentId;
    const char16_t* text;  // null: it is over
};
struct UiMsgNpcChoice {
    u32 icon;
    const char16_t* label;
    u32 choice;
    u32 value;
};
struct UiMsgUnlockHeroes {
    u32 count;
    const u32 (*heroes)[9];  // the first nine words of a CharHeroData
};
struct UiMsgUnlockItems {
    u32 service;
    u32 count;
    const u32* items;
};
struct UiMsgTransactionItems {
    u32 service;
    u32 count;
    const u32* items;
    const u32* prices;
};
struct UiMsgUnlockSkills {
    u32 service;
    u32 unlockedCount;
    const u32* unlocked;
    u32 unlockableCount;
    const u32* unlockable;
};

// ---- Skills ----
struct UiMsgAttrib {
    u32 agentId;
    const CharAttrib* attrib;
};
struct UiMsgAdrenaline {  // of UI_MSG_ADRENALINE_GAINED
    u32 agentId;
    f32 seconds;  // until it is lost
};
struct UiMsgSkillRecharge {
    u32 agentId;
    u32 skill;
    u32 copy;
    f32 secondsLeft;
    f32 secondsTotal;
};
struct UiMsgSkillCapture {
    u32 bossCount;
    const u32* bosses;
    u32 skillCount;
    const u32* skills;
};
struct UiMsgEffect {
    u32 agentId;
    const CharEffect* effect;
};
struct UiMsgEffectRenewed {
    u32 effectId;
    u32 sourceAgent;
    f32 seconds;
    u32 levelKey;
};
struct UiMsgUpkeep {
    u32 agentId;
    const CharUpkeep* upkeep;
};

// ---- The map ----
struct UiMsgMarker {
    u32 markerId;
    MarkerPoint point;
};
struct UiMsgHeroFlag {
    u32 heroAgent;
    MarkerPoint point;
};
struct UiMsgCompassStroke {
    u32 sender;  // 0: the player himself
    u32 stroke;
    u32 count;
    const Coord2i* knots;  // in steps of 96 units
};
struct UiMsgCompassPing {
    Coord2i point;  // in steps of 96 units
    GrColor color;
};
struct UiMsgObserverTeams {
    u32 count;
    const u32* tokens;  // the most active first
};
struct UiMsgCameraJitter {
    f32 amplitude;
    f32 seconds;
};
struct UiMsgCameraJitterAgent {
    u32 agentId;
    f32 amplitude;
    f32 seconds;
};
struct UiMsgCameraJitterPoint {
    f32 amplitude;
    f32 seconds;
    Coord2f point;
};

// ---- Quests ----
struct UiMsgQuest {
    u32 quest;
    MarkerPoint marker;
    u32 mapId;
};
struct CharReward {
    u32 kind;
    u32 values[3];
};
struct UiMsgComplete {
    const char16_t* notes;
    u32 rewardCount;
    const CharReward* rewards;
    u32 result;  // UI_MSG_QUEST_COMPLETE_MISSION_MEDAL: the medal; _NON_MEDAL: flags, 1 primary, 2 secondary,
    u32 gained;  // and those of them that are new
};
struct UiMsgObjective {
    u32 objective;
    const char16_t* text;
    u32 flags;
};
struct UiMsgScoreSummary {
    u32 leftColor;  // color ids
    const char16_t* left;
    u32 rightColor;
    const char16_t* right;
};
