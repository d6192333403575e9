#pragma once
#include "Base/GameKey.h"
#include "Net/Msg/MsgField.h"
#include "Text/ConstFeat.h"
#include "Text/Lang.h"

// What client and game server tell each other about the map, the player on it, and the way to the next one. Names that
// begin with "coded" hold coded texts. A cape is seven numbers (Game/Guild/GuildTabard.h).
//
// When a client comes, the server sends configuration, player and map facts, and all that other modules need to know;
// MissionMsgLoadMap goes last. The agents follow when the client has answered with MissionCmdMapLoaded.

// ==== From the server ====

struct MissionMsgConfig {
    static constexpr MsgField FIELDS[] = {64, MsgText(64), MSG_U32};
    u32 id = FIELDS[0];
    char16_t name[64];
    u32 value;
};

enum EMissionPlayerFlag : u32 {
    MISSION_PLAYER_GAME_MASTER = 0x1,
    MISSION_PLAYER_OBSERVER = 0x2,
    MISSION_PLAYER_PRIVILEGED = 0x4,
};
struct MissionMsgPlayer {
    static constexpr MsgField FIELDS[] = {65, MSG_U16, MSG_U8, MSG_U32};
    u32 id = FIELDS[0];
    u32 playerNumber;
    u32 flags;       // EMissionPlayerFlag
    u32 serverTime;  // seconds since 2001-01-01 UTC
};

enum EMissionFact : u32 {
    MISSION_FACT_PVP = 0x1,  // follows PvP rules
    MISSION_FACT_ALT_ASSETS = 0x2,
};
struct MissionMsgFacts {
    static constexpr MsgField FIELDS[] = {66,      MSG_U32, MsgBelow(LANGUAGES, MSG_U8), MSG_U16, MSG_U32, MSG_MAP,
                                          MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    i32 territory;
    u32 districtLanguage;
    u32 district;
    u32 locationWord;
    u32 returnMap;  // 877 none
    u32 hallGuild;  // whose hall the map is, 0 none
    u32 flags;      // EMissionFact
};

struct MissionMsgLoadMap {
    static constexpr MsgField FIELDS[] = {67, MSG_FILE, MSG_U16, MSG_U8, MSG_PLACE, MSG_ANGLE, MSG_U8};
    u32 id = FIELDS[0];
    u32 fileId;  // what can't be loaded, and a map that doesn't exist, is flat ground
    u32 mapId;
    u32 mapType;  // 0 outpost, 1 game
    f32 start[2];
    f32 startFacing;
    u32 connectFlags;  // 1: begins with a cinematic
};

struct MissionMsgTravel {  // the next game, on this server or another
    static constexpr MsgField FIELDS[] = {68, MSG_MAP_U16, MSG_U32, MSG_U16, MSG_KEY};
    u32 id = FIELDS[0];
    u32 mapId;
    u32 host;  // 127.0.0.1 is 0x7F000001; 0: that of this server
    u32 port;
    GameKey key;
};

struct MissionMsgCreationOpen {
    static constexpr MsgField FIELDS[] = {69};
    u32 id = FIELDS[0];
};
struct MissionMsgCreated {
    static constexpr MsgField FIELDS[] = {70, MSG_KEY, MsgText(20), MSG_MAP, MsgBlock(64)};
    u32 id = FIELDS[0];
    GameKey gameKey;
    char16_t name[20];
    u32 mapId;
    u32 summaryBytes;
    u8 summary[64];
};
struct MissionMsgCreationRefused {
    static constexpr MsgField FIELDS[] = {71, MSG_U32};
    u32 id = FIELDS[0];
    u32 result;
};

struct MissionMsgClock {  // how long the mission has lasted; shown until MissionMsgClockGone
    static constexpr MsgField FIELDS[] = {72, MSG_U32, MSG_U8, MSG_U32, MsgCoded(128), MSG_U8};
    u32 id = FIELDS[0];
    u32 ms;
    u32 tooltipStyle;
    u32 word;
    char16_t codedText[128];
    u32 hasNoClock;
};
struct MissionMsgClockGone {
    static constexpr MsgField FIELDS[] = {73};
    u32 id = FIELDS[0];
};

struct MissionMsgProgress {
    static constexpr MsgField FIELDS[] = {74,      MSG_U32, MSG_U32, MsgCoded(128), MsgCoded(128),
                                          MSG_U32, MSG_F32, MSG_F32, MSG_U32,       MSG_U32};
    u32 id = FIELDS[0];
    u32 progressId;
    u32 word;
    char16_t codedContent[128];
    char16_t codedTooltip[128];
    u32 colorId;
    f32 rate;   // a second
    f32 value;  // 0 to 1
    u32 colorA;
    u32 colorB;
};
struct MissionMsgProgressGone {
    static constexpr MsgField FIELDS[] = {75, MSG_U32};
    u32 id = FIELDS[0];
    u32 progressId;
};

struct MissionMsgScoreBox {
    static constexpr MsgField FIELDS[] = {76,      MsgBelow(6, MSG_U8),  MSG_U8, MsgCoded(64), MSG_U32, MsgCoded(64),
                                          MSG_U32, MsgBelow(19, MSG_U8), MSG_U8, MSG_U8,       MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 boxId;  // 0 to 5
    u32 flags;  // EMissionScoreBox
    char16_t codedLabel[64];
    u32 labelColor;
    char16_t codedValue[64];
    u32 valueColor;
    u32 icon;  // 18 none
    u32 teamColorId;
    u32 isTimerRunning;
    u32 timerMs;
    u32 limitMs;  // 0: it counts up, else down from here
};
struct MissionMsgScoreBoxGone {
    static constexpr MsgField FIELDS[] = {77, MsgBelow(6, MSG_U8)};
    u32 id = FIELDS[0];
    u32 boxId;
};

enum EMissionPartyFlag : u32 {
    MISSION_PARTY_ACCOUNT = 0x1,  // rank and rating are those of an account
    MISSION_PARTY_GUILD = 0x2,    // or of a guild
    MISSION_PARTY_TABARD = 0x4,
};
struct MissionMsgParty {  // on a game map
    static constexpr MsgField FIELDS[] = {78,      MSG_NEEDED | MSG_U32,
                                          MSG_U32, MsgCoded(64),
                                          MSG_U8,  MSG_U32,
                                          MSG_U32, MSG_U32,
                                          MSG_U32, MSG_U32,
                                          MSG_U32, MSG_U32,
                                          MSG_U32, MSG_U32,
                                          MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 party;  // from 1 on
    u32 teamToken;
    char16_t codedName[64];
    u32 colorId;
    u32 rank;
    u32 rating;
    i32 region;
    u32 tabard[7];
    u32 flags;  // EMissionPartyFlag
};

struct MissionMsgNotify {
    static constexpr MsgField FIELDS[] = {79, MSG_NEEDED | MsgCoded(256)};
    u32 id = FIELDS[0];
    char16_t codedText[256];
};
struct MissionMsgServerText {  // in a box
    static constexpr MsgField FIELDS[] = {80, MSG_NEEDED | MsgCoded(512)};
    u32 id = FIELDS[0];
    char16_t codedText[512];
};
struct MissionMsgQuestion {  // Yes repeats the last travel
    static constexpr MsgField FIELDS[] = {81, MSG_U32, MSG_NEEDED | MsgCoded(512)};
    u32 id = FIELDS[0];
    u32 word;
    char16_t codedText[512];
};
struct MissionMsgLabel {
    static constexpr MsgField FIELDS[] = {82, MsgCoded(64), MsgCoded(64), MSG_U8, MSG_SECONDS, MSG_U32};
    u32 id = FIELDS[0];
    char16_t codedTitle[64];
    char16_t codedSubtitle[64];
    u32 isHeader;
    f32 seconds;
    u32 color;
};
struct MissionMsgCredits {
    static constexpr MsgField FIELDS[] = {83, MSG_U8};
    u32 id = FIELDS[0];
    u32 chapter;
};
struct MissionMsgSummary {  // asks for the character's summary, with this place
    static constexpr MsgField FIELDS[] = {84, MSG_MAP, MSG_U32};
    u32 id = FIELDS[0];
    u32 mapId;
    u32 locationWord;
};
struct MissionMsgSkillIcons {  // that will be needed soon
    static constexpr MsgField FIELDS[] = {85, MsgList(64, MSG_NEEDED | MSG_FILE)};
    u32 id = FIELDS[0];
    u32 fileCount;
    u32 fileIds[64];
};
struct MissionMsgRedirect {  // an empty text removes it
    static constexpr MsgField FIELDS[] = {86, MsgCoded(256), MSG_U32, MSG_U32, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    char16_t codedText[256];
    u32 word;
    u32 tournamentId;
    u32 seconds;
    u32 flags;  // 1 join button, 2 cancel button, 4 tournament button
};
struct MissionMsgLeave {  // asks the client to leave the game that it was granted
    static constexpr MsgField FIELDS[] = {87};
    u32 id = FIELDS[0];
};

// A table comes as its beginning, its records, and its end.
enum EMissionTable : u32 { MISSION_TABLE_BEGIN = 0, MISSION_TABLE_END = 1 };

struct MissionMsgObserveTable {
    static constexpr MsgField FIELDS[] = {88, MSG_U8};
    u32 id = FIELDS[0];
    u32 step;  // EMissionTable
};
struct MissionMsgObserveGame {
    static constexpr MsgField FIELDS[] = {89,
                                          MSG_U32,
                                          MsgBelow(MISSIONS),
                                          MSG_U16,
                                          MsgBelow(10, MSG_U8),
                                          MSG_U8,
                                          MSG_NEEDED | MsgBelow(3, MSG_U8),
                                          MSG_U32,
                                          MSG_U8,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MsgCoded(64),
                                          MSG_U32,
                                          MSG_U8,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MsgCoded(64)};
    struct Team {
        u32 colorId;
        u32 hasTabard;
        u32 tabard[7];
        char16_t codedName[64];
    };
    u32 id = FIELDS[0];
    u32 gameKey;
    u32 mapId;
    u32 minutes;
    u32 kind;
    u32 event;
    u32 teamCount;
    Team teams[2];
};
struct MissionMsgObserveAnswer {  // to MissionCmdObserveJoin
    static constexpr MsgField FIELDS[] = {90};
    u32 id = FIELDS[0];
};

struct MissionMsgTournamentTable {
    static constexpr MsgField FIELDS[] = {91, MSG_U8};
    u32 id = FIELDS[0];
    u32 step;
};
struct MissionMsgTournament {
    static constexpr MsgField FIELDS[] = {92,
                                          MSG_NEEDED | MsgBelow(~0u),
                                          MsgBelow(2, MSG_U8),
                                          MSG_TEXT_ID,
                                          MSG_TEXT_ID,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U8,
                                          MSG_U8,
                                          MSG_U8,
                                          MSG_U8,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U16,
                                          MsgBelow(32, MSG_U8),
                                          MsgBelow(6, MSG_U8)};
    u32 id = FIELDS[0];
    u32 words[17];  // MissionTournament
};
struct MissionMsgTournamentJoined {
    static constexpr MsgField FIELDS[] = {93, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 tournamentId;
    u32 instance;  // in which the own party plays, 0 none
};
struct MissionMsgTournamentParties {
    static constexpr MsgField FIELDS[] = {94, MSG_U32, MSG_U8, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 tournamentId;
    u32 instance;
    u32 version;
    u32 step;  // EMissionTable; the end alone says that the version is still right
};
struct MissionMsgTournamentParty {
    static constexpr MsgField FIELDS[] = {95,         MSG_U32,
                                          MSG_U8,     MsgText(32),
                                          MsgText(6), MSG_U32,
                                          MSG_U32,    MSG_U32,
                                          MSG_U32,    MSG_U32,
                                          MSG_U32,    MSG_U32,
                                          MSG_U32,    MSG_U32,
                                          MSG_U32,    MSG_U32,
                                          MSG_U32,    MSG_U32,
                                          MSG_U32,    MSG_U8,
                                          MSG_U32,    MsgBelow(14, MSG_U8)};
    u32 id = FIELDS[0];
    u32 tournamentId;
    u32 instance;
    char16_t name[32];
    char16_t tag[6];
    i32 opponent;
    u32 scores[2][6];
    u32 numberX;
    u32 isCategory1;
    u32 place;
    u32 status;
};

struct MissionMsgFeats {
    static constexpr MsgField FIELDS[] = {400, MsgBelow(FEATS, MSG_U8), MsgBelow(3, MSG_U8), MSG_U8};
    u32 id = FIELDS[0];
    u32 type;
    u32 cycle;
    u32 step;  // EMissionTable
};
struct MissionMsgFeat {  // the next of its list
    static constexpr MsgField FIELDS[] = {401,
                                          MsgBelow(FEATS, MSG_U8),
                                          MsgBelow(3, MSG_U8),
                                          MSG_U32,
                                          MSG_NEEDED | MsgCoded(64),
                                          MsgBelow(9, MSG_U8),
                                          MsgText(20),
                                          MsgText(20),
                                          MsgText(20),
                                          MsgText(20),
                                          MsgText(20),
                                          MsgText(20),
                                          MsgText(20),
                                          MsgText(20)};
    u32 id = FIELDS[0];
    u32 type;
    u32 cycle;
    u32 value;
    char16_t codedName[64];
    u32 memberCount;
    char16_t members[8][20];
};

// ==== To the server ====

struct MissionCmdObserveJoin {
    static constexpr MsgField FIELDS[] = {142, MSG_U32};
    u32 id = FIELDS[0];
    u32 gameKey;
};
struct MissionCmdTournamentParties {
    static constexpr MsgField FIELDS[] = {150, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 tournamentId;
    u32 instance;
    u32 version;  // that the client has, 0 none
};
struct MissionCmdTravelByKey {
    static constexpr MsgField FIELDS[] = {176, MSG_KEY, MSG_U8};
    u32 id = FIELDS[0];
    GameKey key;  // of a running game, or of a guild that has a hall
    u32 fromGame;
};
struct MissionCmdTravelToMap {
    static constexpr MsgField FIELDS[] = {177, MSG_U32, MSG_U32, MSG_U32, MSG_U8, MSG_U8};
    u32 id = FIELDS[0];
    u32 mapId;
    i32 territory;  // -3: the player's own
    u32 district;   // 0 any
    u32 language;   // 255: the player's own
    u32 fromGame;
};
struct MissionCmdTravelReturn {
    static constexpr MsgField FIELDS[] = {178, MSG_U8};
    u32 id = FIELDS[0];
    u32 fromGame;
};
struct MissionCmdCreateCharacter {
    static constexpr MsgField FIELDS[] = {250, MsgText(20), MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    char16_t name[20];
    u32 appearance;
    u32 reserved;
};
struct MissionCmdMapLoaded {
    static constexpr MsgField FIELDS[] = {251, MSG_U8};
    u32 id = FIELDS[0];
    u32 isLoaded;  // 0: the client can't make this map
};
struct MissionCmdObserveList {
    static constexpr MsgField FIELDS[] = {253};
    u32 id = FIELDS[0];
};
struct MissionCmdFeatList {
    static constexpr MsgField FIELDS[] = {254, MSG_U8, MSG_U8};
    u32 id = FIELDS[0];
    u32 type;
    u32 cycle;
};
