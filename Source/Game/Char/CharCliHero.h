#pragma once
#include "Game/Agent/AgApi.h"
#include "Game/Char/CharConst.h"

// Who goes with the player: heroes, the henchmen that a map offers, and pets. The account has a roster of heroes;
// those of them that are in the party stand in the hero table, too.

struct CharHero {  // in the party
    u32 hero = 0;
    u32 agentId = 0;
    u32 inventoryId = 0;
    u32 word0 = 0;
    Coord2f flag{std::numeric_limits<f32>::infinity(), std::numeric_limits<f32>::infinity()};  // where it is to stand
    u32 word1 = 0;
    u32 aiMode = 0;  // ECharAiMode
    u32 lockedTarget = 0;
};

struct CharHeroData {  // in the roster
    u32 hero = 0;
    u32 agentId = 0;  // 0: not in the party
    u32 level = 0;
    u32 primary = 0;  // professions
    u32 secondary = 0;
    u32 geometryFileId = 0;
    u32 modelFileId = 0;
    u32 isFemale = 0;
    u32 flags = 0;                    // 2 unlocked
    u32 appearance = 0;               // of a mercenary; 0: the hero has none of its own
    u32 items[CHAR_LOOK_PARTS] = {};  // composite id, and the dye index in the high half (0 means 43)
    u32 dyes[CHAR_LOOK_PARTS] = {};
    char16_t name[CHAR_NAME_CHARS] = {};  // empty: the one of the hero table
};

const CharHero* CharCliHeroEnum(u32* index);  // by agent id; null at the end
u32 CharCliHeroGetCount();
const CharHero* CharCliHeroFindByAgent(u32 agentId);
const CharHeroData* CharCliHeroFind(u32 hero);  // always there for mercenaries
const CharHeroData* CharCliAvailableHeroEnum(u32* index);
bool CharCliHeroIsUnavailable(u32 hero);
u32 CharCliHeroGetLimit();
void CharCliHeroAdd(u32 hero);     // these two do nothing in game maps
void CharCliHeroRemove(u32 hero);  // HEROES: all

// ---- Orders ----
void CharCliHeroSetAiMode(u32 agentId, u32 mode);         // also for pets
void CharCliHeroSetTarget(u32 agentId, u32 targetAgent);  // also for pets; 0 unlocks
void CharCliHeroDropBundle(u32 heroAgent);
void CharCliHeroUseSkill(u32 heroAgent, u32 hotKey, u32 targetAgent);
void CharCliHeroCancelSkill(u32 heroAgent, u32 hotKey);
void CharCliHeroToggleSkill(u32 heroAgent, u32 hotKey);                // whether it uses the skill by itself
void CharCliHeroCommandMove(u32 heroAgent, const MarkerPoint& point);  // an unplaced point takes the flag away
void CharCliPartyCommandMove(const MarkerPoint& point);
MarkerPoint CharCliGetPartyFlag();

// ---- Others ----
u32 CharCliAvailableHenchmanEnum(u32* index);  // agents; 0 at the end

struct CharPet {
    u32 agentId;
    u32 ownerAgent;
    const char16_t* name;  // coded
    u32 modelFileId;
    u32 geometryFileId;
    u32 aiMode;
    u32 lockedTarget;
};
u32 CharCliPetEnum(u32* index);  // agents; 0 at the end
bool CharCliPetGetInfo(u32 agentId, CharPet* pet);

void CharCliMercenaryCreate(u32 hero, u32 chatter);  // in the likeness of the player's character
void CharCliMercenaryRelease(u32 hero);
