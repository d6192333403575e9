#pragma once
#include <span>

#include "Game/Agent/AgApi.h"
#include "Game/Char/CharConst.h"

// The characters that the server tells of: the players and their characters, the classes of all others, and the
// character that the player steers. Skills, attributes, heroes, quests and the rest of it have headers of their own
// beside this one.
//
// Getters answer from what has arrived; before that they answer "none", as each says. Commands ask the server, whose
// answer changes the state. They do nothing while there is no controlled character. Records and texts belong to this
// module and may change with the next message. Texts that are called coded ones are for TextDecode.

// ---- The own character ----
u32 CharCliAgentGetControlled();  // agent that the player steers; 0 none
u32 CharCliGetPlayerAgent();      // agent of the player's character, also before it has a place on a map
u32 CharCliGetChapter();          // campaign of the character
bool CharCliIsPvpCharacter();
bool CharCliIsBusy();          // it takes no orders
u32 CharCliGetStat(u32 stat);  // ECharStat
u32 CharCliGetFactionMax(u32 faction);
u32 CharCliGetAllegiance();      // of the two sides of a war 0 or 1, else 4
u32 CharCliGetModeOption();      // not 0: the party may switch its mode
u32 CharCliGetVisibilityMask();  // ECharVisibility
void CharCliSetVisibility(u32 setBits, u32 clearBits);
bool CharCliOwnNameTagOff();                                // the own name shows without the guild's tag
void CharSendSettings(std::span<const u8> settings);        // at most 256 bytes
void CharCliCreateSetPreview(u32 chapter, u32 profession);  // in character creation; chapter 0 for a PvP character
void CharCliSendAppearanceChange(u32 appearance);

struct CharAccountName {
    const char16_t* name = nullptr;  // may be null or empty
    u32 values[6] = {};
};
const CharAccountName* CharCliGetAccountNameData();  // null until it has arrived

// ---- Players ----
// By player number; 0 and null for an unknown one.
struct CharPlayerData {
    u32 primary;  // professions, 0 none
    u32 secondary;
    u32 isPvp;
    u32 level = 0;  // 0 unknown
};
struct CharPlayerGroup {
    u32 word;
    u32 count;
};
u32 CharCliPlayerGetAgent(u32 player);
const char16_t* CharCliPlayerGetName(u32 player);
const char16_t* CharCliPlayerGetCodedName(u32 player);
const char16_t* CharCliPlayerGetChatName(u32 player);
u32 CharCliPlayerFindByName(const char16_t* name);
const CharPlayerData* CharCliPlayerGetData(u32 player);
u32 CharCliPlayerGetGuild(u32 player);       // guild index, 0 none
u32 CharCliPlayerGetAppearance(u32 player);  // 0 for an unknown one
const CharPlayerGroup* CharCliPlayerGetGroup(u32 player);
const char16_t* CharCliPlayerGetCapeImage(u32 guild, u32 sex, u32 flag);  // coded second line of a name plate, or null
u32 CharCliPlayerGetDisplayedTitleTier(u32 player);

// ---- Classes ----
struct CharClass {
    u32 flags = 0;  // ECharClassFlags
    u32 appearance = 0;
    u32 profession = 0;
    u32 level = 0;
    u32 modelFileId = 0;
    u32 textureFileId = 0;
    u32 look = CHAR_CLASS_LOOK;  // scale in hundredths in the top byte, signed shifts of hue, saturation and value
    u32 compositeCount = 0;
    u32 composites[7] = {};
    const char16_t* name = nullptr;  // coded
};
const CharClass* CharCliClassGetData(u32 classId);  // of an unknown class an empty one
bool CharCliCharacterEnumCompositeData(u32 agentId, u32* index, u32* compositeId);

// ---- Characters on the map ----
const char16_t* CharCliAgentGetName(u32 agentId);  // coded; null for none
// These assert that the agent is a character.
u32 CharCliAgentGetAllegiance(u32 agentId);              // ECharAllegiance
const CharClass* CharCliAgentGetClassInfo(u32 agentId);  //
u32 CharCliAgentGetClassAppearance(u32 agentId);         // CharClass::look, or the character's own

const CharClass* CharCliAgentGetNpcClass(u32 agentId);  // null for players
u32 CharCliAgentGetProp(u32 agentId, u32 prop);         // item shown in an equipment slot; 0 and 1 are the hands
u32 CharCliAgentGetModelOverride(u32 agentId);          // appearance word, 0 none
u32 CharCliAgentGetPart(u32 agentId, u32 part);         // of that: composite id, and the dye index in the high half
u32 CharCliAgentGetPartDye(u32 agentId, u32 part);      // dye colour
u32 CharCliAgentGetBundle(u32 agentId);                 // item that it carries before it, 0 none
u32 CharCliHoldsBundle();                               // the same for the controlled character
bool CharCliIsPartyAgent(u32 agentId);                  // belongs to the party beside those that the party lists
u32 CharCliGetAgentCounter(u32 agentId);                // 0 none
u32 CharCliGetAgentPercent(u32 agentId);                // 100 none
