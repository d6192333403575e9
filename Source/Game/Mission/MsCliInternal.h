#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Base/PropState.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConnectInternal.h"
#include "Game/Mission/MsCliFeat.h"
#include "Game/Mission/MsCliMatch.h"
#include "Game/Mission/MsCliObserve.h"
#include "Game/Mission/MsCliTourn.h"
#include "Net/NetConst.h"
#include "Text/Lang.h"

// What the parts of the mission module share.

struct MissionParty {
    u32 teamToken;
    u32 colorId;
    u32 rank;
    u32 rating;
    i32 region;
    u32 flags;  // EMissionPartyFlag
    GuildTabard tabard;
    std::u16string name;  // coded
};

struct MissionClock {
    bool isShown = false;
    u32 tooltipStyle = 0;
    u32 word = 0;
    std::u16string text;  // coded
    u32 hasNoClock = 0;
    f64 seconds = 0;
};

struct MissionRedirect {
    std::u16string text;  // coded; empty: there is none
    u32 word = 0;
    u32 tournamentId = 0;
    u32 endMs = 0;
    u32 flags = 0;
};

struct MissionProgressRecord {
    MissionProgress values;  // without its texts
    std::u16string content, tooltip;
};

struct MissionScore {
    MissionScoreBox box;  // without its texts
    std::u16string label, value;
    bool isRunning = false;  // its timer
    u32 startMs = 0;
    u32 storedMs = 0;
    u32 limitMs = 0;  // 0: it counts up
};

struct MissionMapFacts {  // they end with the game
    u32 map = MISSION_MAP_NONE;
    u32 mapId = MISSIONS;
    i32 territory = TERRITORIES;
    u32 districtLanguage = LANGUAGES;
    u32 district = 0;
    u32 locationWord = MISSION_LOCATION_UNKNOWN;
    u32 returnMap = MISSIONS;
    bool isPvp = false;
    u32 playerId = 0;
    u32 playerFlags = 0;     // EMissionPlayerFlag
    i64 serverTimeLead = 0;  // before the real time, in 100 ns

    MissionClock clock;
    MissionRedirect redirect;
    std::map<u32, MissionParty> parties;
    std::map<u32, MissionProgressRecord> progress;
    std::map<u32, MissionScore> scores;
};

struct MissionTournamentInstance {
    std::vector<MissionTournamentParty> parties;
    u32 version = 0;
    u32 requestMs = 0;
    u32 dataMs = 0;
    bool wasRequested = false;
    bool hasData = false;
};

struct MissionFeatList {
    std::vector<MissionFeat> entries;
    bool isComplete = false;
    u32 arrivalMs = 0;
};

struct MissionState {
    char16_t accountName[64] = {};
    char16_t playerName[20] = {};
    GameKey gameKey;
    u32 textLanguage = LANG_ENGLISH;
    u32 audioLanguage = LANG_ENGLISH;
    u32 chapterMask = 0;
    u32 homeMapId = MISSIONS;
    bool usesAltAssets = false;
    bool isViewOpen = false;
    ExeAddress server;  // of the game
    MissionConnection connection;
    MissionMapFacts facts;
    std::optional<MissionMsgLoadMap> loadingMap;  // whose files are still on their way

    std::vector<MissionObserve> observe;
    u32 observeRequestMs = 0;
    bool wasObserveRequested = false;
    std::map<u32, MissionTournament> tournaments, comingTournaments;  // the old table stands until the new one is whole
    std::map<u64, MissionTournamentInstance> tournamentInstances;     // by tournament << 32 | instance
    std::map<u32, u32> joinedInstances;                               // by tournament
    std::map<u32, MissionFeatList> feats;                             // by type * MISSION_FEAT_CYCLES + cycle
};
extern const TPropState<PROP_MISSION, MissionState> g_mission;

void MissionShowMatch();             // tells the game view, which has just opened, what goes on
void MissionTickMatch(f32 seconds);  // the clock and the progress

void MissionLoadMap();        // when its files are there
void MissionForgetLoading();  // the player goes elsewhere meanwhile
