#pragma once
#include <array>
#include <memory>
#include <string>
#include <vector>

#include "Base/Hash.h"
#include "Base/Str.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliMap.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Char/CharCliTitle.h"
#include "Game/Char/CharHooks.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/GmText.h"
#include "Game/UiMsg.h"
#include "Text/ConstMission.h"

// What the modules of this folder know. All of it goes with the map; only the account's name stays.

// ---- Characters ----

struct CharSlot {
    CharSkillInfo info = {};  // skill 0: empty
    u32 adrenaline = 0;
    bool isDisabled = false;
    bool isActive = false;
    bool isPending = false;
    u32 rechargeEndMs = 0;  // TimeGetMs
    bool isRecharging = false;
    bool isRechargeEndless = false;
};

struct CharSkillState {
    u32 primary = CHAR_PROFESSIONS;
    u32 secondary = CHAR_PROFESSIONS;
    u32 professionBits = 0;
    bool hasAttribs = false;
    u32 pointsFree = 0;  // as the server knows them
    u32 pointsTotal = 0;
    struct Change {  // that the server hasn't answered yet
        u32 sequence;
        u32 attrib;
        i32 points;
    };
    TArray<Change> changes;
    u64 activeAttribs = 0;  // a bit for each
    CharAttrib attribs[CHAR_ATTRIBS] = {};
    CharSlot slots[CHAR_SKILL_HOTKEYS] = {};
    std::vector<std::unique_ptr<CharEffect>> effects;  // the interface knows them by their addresses
    std::vector<std::unique_ptr<CharUpkeep>> upkeeps;
};

struct CChar {
    u32 agentId = 0;
    u32 classId = 0;  // 0: not on the map
    u32 player = 0;
    u32 status = 0;
    u32 allegiance = 0;  // that the view knows
    u32 items[CHAR_EQUIP_SLOTS] = {};
    u32 bundle = 0;
    u32 appearance = 0;  // its own look in place of the class's; 0 none
    u32 parts[CHAR_LOOK_PARTS] = {};
    u32 partDyes[CHAR_LOOK_PARTS] = {};
    u32 look = 0;
    u32 counter = 0;
    u32 percent = 100;
    bool isPartyAgent = false;
    f32 attackSeconds = 1.5f;
    f32 attackFactor = 1;
    std::u16string name;  // coded, in place of the class's
    std::unique_ptr<CharSkillState> skills;
};

struct CNpcClass : THashKeyVal<u32> {
    THashLink link;
    CharClass data;
    std::u16string name;
};

struct CPlayer {
    u32 agentId = 0;
    u32 guild = 0;
    u32 titleTier = 0;
    CharPlayerData data{};
    CharPlayerGroup group{};
    CharClass classData;
    char16_t name[CHAR_NAME_CHARS] = {};
    std::u16string codedName;
};

// ---- The character that the player steers ----

enum ECharControlled : u32 { CHAR_BUSY = 0x1, CHAR_CAMERA_CLOSE = 0x4, CHAR_TRANSACTION = 0x10 };
struct CharControlled {
    u32 agentId = 0;
    u32 flags = 0;
    Coord2f cameraDir = {};
    AgentPoint lastSent = {};  // where the last move or stop ends
    bool hasGoal = false;
    u32 goalMs = 0;          // AgentGetTime when the server sent it somewhere
    bool isSteered = false;  // by keys: its goals are answers
    bool hasSlid = false;    // along a wall since it stood: the server may have gone another way
    std::array<AgentPoint, AGENT_MAX_CORNERS> corners = {};  // of the way along walls on which the keys lead it
    u32 cornerCount = 0, corner = 0;                         // how many there are, and how many it has been sent to
    EAgentMove kind = AGENT_MOVE_NONE;                       // how it goes there
    f32 turnRate = 0;
    u32 fellMs = 0, downMs = 0;  // TimeGetMs when it was knocked down, and for how long
    bool hasTurned = false;      // and the others don't know yet
    u32 facingMs = 0;            // since they were told
};

struct CharOwn {
    CharControlled controlled;
    u32 awaitedAgent = 0;        // to be controlled as soon as it exists
    bool isInitialized = false;  // UI_MSG_AGENT_INIT went out for this map
    u32 playerAgent = 0;
    u32 chapter = 0;
    u32 stats[CHAR_STATS] = {};
    u32 factionMaxima[CHAR_FACTIONS] = {};
    u32 visibility = CHAR_STATS_VIS;
    u32 modeOption = 0;
    u32 allegiance[2] = {};
    bool isNameTagOff = false;
    u32 attribSequence = 0;
    TArray<u32> learnedCounts;  // by skill
};

// ---- Heroes and others ----

struct CharCompany {
    TArray<CharHero> heroes;  // by agent id
    std::unique_ptr<CharHeroData> roster[HEROES];
    CBitArray blockedHeroes;
    u32 heroLimit = AI_COMMAND_FLAGS - 1;
    MarkerPoint partyFlag;
    TArray<u32> henchmen;
    struct CPet {
        CharPet data;
        std::u16string name;
    };
    std::vector<CPet> pets;
};

// ---- Quests ----

struct CQuest {
    u32 quest = 0;
    u32 flags = 0;
    u32 mapId = MISSIONS;
    MarkerPoint marker;
    std::u16string category, name;
    std::u16string description, tasks, location;
    u32 detailsMapId = MISSIONS;
};
struct CObjective {
    u32 objective = 0;
    u32 flags = 0;
    std::u16string text;
};
struct CBlurb {
    u32 flags;
    std::u16string text;
};
struct CharQuests {
    std::vector<CQuest> quests;  // by id
    u32 active = QUESTS;
    std::vector<CObjective> objectives;  // by id
    u32 objectiveCount = 0;
    u32 objectiveValue = 0;
    std::vector<CBlurb> blurbs;
};

// ---- The map ----

struct CharMap {
    struct CMarker {
        MapMarker data;
        std::u16string tip;
    };
    std::vector<CMarker> markers;  // by id
    Coord2u dims;
    TArray<u32> explored;
    CBitArray primary, complete, primaryAlt, completeAlt, extra, unlocked, quests;
};

// ---- Titles and scores ----

struct CharTitles {
    CharTitle titles[TITLES] = {};
    struct CTier {
        CharTitleTier data;
        std::u16string name;
    };
    std::vector<std::unique_ptr<CTier>> tiers;
    TArray<u32> scores;
    std::vector<TArray<u32>> teamScores;  // by team: CHAR_SCORES_TEAM values for each slice of time
};

// ---- Observing ----

struct CharWatch {
    u32 agentId = 0;
    Coord2f point;  // of the agent or the marker
    u32 sinceOrderMs = 0;
    TArray<u32> teams;  // tokens
};

// ---- Services ----

struct CharServices {
    u32 partner = 0;
    bool isNew = false;
    TArray<u32> values, prices;
    std::u16string talk;
};

// ---- All of it ----

struct CharState {
    CharOwn own;
    std::vector<std::unique_ptr<CChar>> chars;      // by agent id
    std::vector<std::unique_ptr<CPlayer>> players;  // by player number
    THash<CNpcClass, THashKeyVal<u32>> classes{&CNpcClass::link};
    CharCompany company;
    CharQuests quests;
    CharMap map;
    CharTitles titles;
    CharServices services;
    CharWatch watch;
    ~CharState();
};
CharState& CharGetState();
void CharReset();

// ---- For all modules ----

// A UI message whose record holds nothing but numbers.
template <class Record, class... Words>
void CharPost(TUiMsg<const Record&> msgId, Words... words) {
    const Record record{static_cast<u32>(words)...};
    FrameBroadcastMsg(msgId, &record);
}
// For texts of the server: coded ones, or empty.
inline const char16_t* CharGetText(const std::u16string& text) {
    return GameShowText(text.c_str());
}
inline const char16_t* CharGetTextOrNull(const std::u16string& text) {
    return text.empty() ? nullptr : text.c_str();
}
bool CharRefuse(const char* what, u32 value);  // logs a message that can't be; answers false

CChar* CharFind(u32 agentId);    // null: nothing is known of it
CChar& CharEnsure(u32 agentId);  // makes a place for what arrives before the character
CharSkillState* CharFindSkills(u32 agentId);
CharSkillState& CharEnsureSkills(u32 agentId);
bool CharIsDead(u32 agentId);

// The controlled character; null without one. The second also while a transaction runs, the third unless it lives.
CharControlled* CharGetControlled();
CharControlled* CharGetUnlocked();
CharControlled* CharGetLiving();
void CharLetServerLead(CharControlled& controlled);  // to what the player has asked for

void CharRefreshAllegiances();    // tells the view of those that have changed
void CharOnCreated(u32 agentId);  // a character is on the map
void CharOnDestroyed(u32 agentId);
void CharAdvance(u32 elapsedMs);  // once a tick
