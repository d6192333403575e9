/*
 * Plays server messages into a client through CGameRun and checks what comes out: the UI messages
 * raised, the commands sent back and the answers of the MissionCli getters. The Take calls hand
 * over what has gathered and empty it, so a take whose result is dropped only clears the ground
 * for the next expectation. Pass and MissionCliTick move the time by which clocks count and tables
 * grow old. CharSummary needs no run: it is written to bytes and read back, and then the bytes are
 * changed by hand.
 */
#include "Base/Str.h"
#include "Game/Cinematic/CinematicCli.h"
#include "Game/Cinematic/CinematicWire.h"
#include "Game/GameRun.h"
#include "Game/Guild/GuildWire.h"
#include "Game/Mission/CharSummary.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/Mission/MsCliFeat.h"
#include "Game/Mission/MsCliMatch.h"
#include "Game/Mission/MsCliObserve.h"
#include "Game/Mission/MsCliTourn.h"
#include "Game/Party/PartyWire.h"
#include "Net/NetConst.h"
#include "Text/TextApi.h"

namespace {

constexpr MissionMsgLoadMap OUTPOST = {
    .fileId = 403000, .mapId = 0, .mapType = MISSION_MAP_OUTPOST, .start = {}, .startFacing = 0, .connectFlags = 0};
constexpr MissionMsgLoadMap GAME = {
    .fileId = 403000, .mapId = 1, .mapType = MISSION_MAP_GAME, .start = {}, .startFacing = 0, .connectFlags = 0};
constexpr MissionMsgFacts FACTS = {.territory = TERRITORY_EUROPE,
                                   .districtLanguage = 3,
                                   .district = 2,
                                   .locationWord = 5,
                                   .returnMap = 0,
                                   .hallGuild = 0,
                                   .flags = 0};

// The answer is written into the message itself, hence the cast, and the client reports it to the
// server as isLoaded. The handler must be set before the map message comes, and it replaces the
// one set before.
void MakeMap(CGameRun& run, bool isMade = true) {  // as the Game frame does
    run.m_onUiMsg = [isMade](u32 msgId, const void* msg, void*) {
        if (msgId == UI_MSG_MAP_LOAD)
            const_cast<UiMsgMapLoad*>(static_cast<const UiMsgMapLoad*>(msg))->isCreated = isMade;
    };
}

}  // namespace

TEST(Mission, TheServerHearsWhetherTheMapCouldBeMade) {
    CGameRun run;
    run.Receive(MissionMsgPlayer{.playerNumber = 1, .flags = MISSION_PLAYER_PRIVILEGED, .serverTime = 800'000'060});
    run.Receive(FACTS);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_PLAYER_FLAGS_CHANGED}));
    EXPECT_TRUE(MissionCliIsPrivileged());
    EXPECT_EQ(MissionCliGetServerTime(), TimeSecondsToFileTime(800'000'060));
    // Valid ids lie below MISSIONS, so the count itself stands for no map yet.
    EXPECT_EQ(MissionCliGetMapId(), MISSIONS);
    EXPECT_EQ(MissionCliGetMap(), MISSION_MAP_NONE);

    MakeMap(run);
    run.Receive(OUTPOST);
    EXPECT_EQ(run.TakeSent<MissionCmdMapLoaded>().isLoaded, 1u);
    EXPECT_EQ(MissionCliGetDistrictTerritory(), TERRITORY_EUROPE);
    EXPECT_TRUE(MissionCliIsBusy());  // it can be left
    EXPECT_FALSE(MissionCliIsPvpMap());
    run.TakeUiMsgs();

    MissionMsgFacts facts = FACTS;
    facts.district = 3;
    run.Receive(facts);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_DISTRICT_CHANGED}));
    // 9 is no territory, so the one from the message before stays.
    facts.territory = 9;
    run.Receive(facts);
    EXPECT_EQ(MissionCliGetDistrictTerritory(), TERRITORY_EUROPE);

    MakeMap(run, false);
    run.Receive(GAME);
    EXPECT_EQ(run.TakeSent<MissionCmdMapLoaded>().isLoaded, 0u);
}

TEST(Mission, AMapThatCantBeIsTheDefaultOne) {
    CGameRun run;
    std::u16string file;
    run.m_onUiMsg = [&](u32 msgId, const void* msg, void*) {
        if (msgId == UI_MSG_MAP_LOAD) file = static_cast<const UiMsgMapLoad*>(msg)->fileName;
    };
    // The plus turns each lambda into a plain function pointer. Without it the three have
    // different types and can't share a list.
    for (const auto change :
         {+[](MissionMsgLoadMap& map) { map.fileId = 0; }, +[](MissionMsgLoadMap& map) { map.mapId = MISSIONS; },
          +[](MissionMsgLoadMap& map) { map.mapType = 200; }}) {
        MissionMsgLoadMap map = GAME;
        change(map);
        run.Receive(map);
        // The exchange empties the name, so each round needs a load message of its own to pass.
        EXPECT_EQ(std::exchange(file, {}), u"(null)");
        EXPECT_LT(MissionCliGetMapId(), MISSIONS);
        // Only the third case proves the default type, since the other two had MISSION_MAP_GAME
        // already.
        EXPECT_EQ(MissionCliGetMap(), MISSION_MAP_GAME);
        EXPECT_EQ(MissionCliGetDistrictTerritory(), TERRITORY_INTERNATIONAL);  // which nobody has told
        EXPECT_LT(MissionCliGetDistrictLanguage(), LANGUAGES);
    }
}

// From the own party's message to the start of the cinematic, nothing but the map load reaches the
// interface at first. The first tick then raises the rest in one go, so that a view made in
// between misses nothing.
TEST(Mission, TheGameViewIsToldWhatCameBeforeIt) {
    CGameRun run;
    MakeMap(run);
    run.Receive(PartyMsgOwn{.party = 2, .isLeader = 0, .isActive = 0, .mode = 0, .entering = 0});
    run.Receive(GAME);
    run.Receive(MissionMsgClock{.ms = 5000, .tooltipStyle = 0, .word = 0, .codedText = {}, .hasNoClock = 0});
    MissionMsgProgress progress = {};
    progress.progressId = 9;
    progress.rate = 0.5f;
    run.Receive(progress);
    run.Receive(CinematicMsgStart{.scriptId = 1, .flag = 1});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_MAP_LOAD}));
    EXPECT_FALSE(CinematicCliIsRunning());

    // This tick lasts one second: the clock goes from 5000 to 6000 ms, and the progress, at 0.5 a
    // second, reaches 0.5.
    MissionCliTick(1);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_GUILD_RESET, UI_MSG_PARTY_CHANGED, UI_MSG_CLOCK_STARTED,
                                        UI_MSG_PROGRESS_ADDED, UI_MSG_CINEMATIC_START}));
    EXPECT_EQ(MissionCliGetClockMs(), 6000u);
    MissionProgress read;
    EXPECT_TRUE(MissionCliGetProgress(9, &read));
    EXPECT_EQ(read.value, 0.5f);

    // The camera learns of the end before the interface does, whose answer deletes the camera.
    CinematicCamera camera;
    // The camera is still filled in by the very call that reports the end. UI_MSG_CINEMATIC_END
    // waits for the next tick.
    EXPECT_EQ(CinCliAdvance(0.1f, &camera), CINEMATIC_ENDED);
    EXPECT_NE(camera.fieldOfView, 0);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_GET_CAMERA}));
    MissionCliTick(9);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_CINEMATIC_END}));
    EXPECT_TRUE(MissionCliGetProgress(9, &read));
    // Nine more seconds at 0.5 would make 5, but the value stops at 1.
    EXPECT_EQ(read.value, 1);
    run.Receive(progress);
    run.Receive(MissionMsgProgressGone{.progressId = 9});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_PROGRESS_CHANGED, UI_MSG_PROGRESS_REMOVED}));
}

TEST(Mission, IconsThatNoFileCanHaveAreNotLoaded) {
    CGameRun run;
    std::vector<u32> icons;
    run.m_onUiMsg = [&](u32, const void* msg, void*) {
        const auto& preload = *static_cast<const UiMsgSkillIcons*>(msg);
        icons.assign(preload.fileIds, preload.fileIds + preload.count);
    };
    run.Receive(MissionMsgSkillIcons{.fileCount = 2, .fileIds = {7, 9}});
    EXPECT_EQ(icons, (std::vector<u32>{7, 9}));
    // The icons stay 7 and 9, so this list raised no message: the 8 in it is not passed on either.
    run.Receive(MissionMsgSkillIcons{.fileCount = 3, .fileIds = {8, 0, 0x80000001}});
    EXPECT_EQ(icons, (std::vector<u32>{7, 9}));
}

TEST(Mission, TeamsAreCountedOnce) {
    CGameRun run;
    run.Receive(GAME);
    for (const u32 party : {1, 2, 3}) {
        MissionMsgParty message = {};
        message.party = party;
        // Parties 1 and 2 share the token 100 and party 3 has 200, which makes two teams of three
        // parties.
        message.teamToken = party < 3 ? 100 : 200;
        message.rank = 5;
        message.flags = party == 1 ? +MISSION_PARTY_GUILD : 0u;
        run.Receive(message);
    }
    EXPECT_EQ(MissionCliGetTeamCount(), 2u);
    // The second argument is a place counted from 0. Team 100 has party 2 at place 1, while team
    // 200 has only its place 0, and 0 is the answer for nobody.
    EXPECT_EQ(MissionCliFindTeamParty(100, 1), 2u);
    EXPECT_EQ(MissionCliFindTeamParty(200, 1), 0u);
    // All three parties came with rank 5, but only the first has the guild flag that makes it
    // count.
    EXPECT_EQ(MissionCliGetPartyRank(1), 5u);
    EXPECT_EQ(MissionCliGetPartyRank(2), 0u);  // nobody stands behind it
    EXPECT_EQ(MissionCliGetPartyRegion(9), TERRITORIES);
}

TEST(Mission, ScoreTimersRunStandAndCountDown) {
    CGameRun run;
    MissionMsgScoreBox box = {};
    // Each call starts the timer at 500 ms and lets 1000 pass. Stopped it stays at 500, and
    // running without a limit it shows 1500. With a limit it shows what is left: 2000 - 1500 =
    // 500, and 0 rather than less than nothing for a limit of 1000.
    const auto getMs = [&](u32 isRunning, u32 limitMs) {
        box.flags = MISSION_SCORE_TIMER;
        box.isTimerRunning = isRunning;
        box.timerMs = 500;
        box.limitMs = limitMs;
        run.Receive(box);
        run.Pass(1000);
        return MissionCliGetScoreTimer(0);
    };
    EXPECT_EQ(getMs(0, 0), 500u);
    EXPECT_EQ(getMs(1, 0), 1500u);
    EXPECT_EQ(getMs(1, 2000), 500u);
    EXPECT_EQ(getMs(1, 1000), 0u);
    EXPECT_EQ(MissionCliGetScoreTimer(1), 0u);
}

TEST(Mission, TablesAreAskedForWhenTheyAreOld) {
    CGameRun run;
    MissionCliObserveRequestList();
    run.Pass(14999);
    // Still too early by a millisecond, so both requests together send one command.
    MissionCliObserveRequestList();
    EXPECT_EQ(run.TakeSentIds(), (MsgIds{MissionCmdObserveList::FIELDS[0]}));
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_OBSERVE_TABLE_CHANGED}));
    run.Receive(MissionMsgObserveTable{.step = MISSION_TABLE_BEGIN});
    MissionMsgObserveGame game = {};
    game.gameKey = 77;
    game.teamCount = 2;
    run.Receive(game);
    run.Receive(MissionMsgObserveTable{.step = MISSION_TABLE_END});
    MissionCliObserveJoin(77);
    EXPECT_EQ(run.TakeSent<MissionCmdObserveJoin>().gameKey, 77u);

    MissionCliFeatRequest(2, 1);
    EXPECT_EQ(run.TakeSentIds(), (MsgIds{MissionCmdFeatList::FIELDS[0]}));
    run.Receive(MissionMsgFeats{.type = 2, .cycle = 1, .step = MISSION_TABLE_BEGIN});
    MissionMsgFeat feat = {};
    feat.type = 2;
    feat.cycle = 1;
    StrCopy(feat.codedName, TextEncodeId(1), arrsize(feat.codedName));
    run.Receive(feat);
    run.Receive(feat);
    run.Receive(MissionMsgFeats{.type = 2, .cycle = 1, .step = MISSION_TABLE_END});
    // Both messages were the same, so the rank comes from the place in the table, counted from 0,
    // and not from the server.
    EXPECT_EQ(MissionCliFeatGetEntry(2, 1, 1)->rank, 1u);
    EXPECT_FALSE(MissionCliFeatGetEntry(2, 1, 2));
    run.TakeUiMsgs();
    // A young table is announced at once from what is held. That this sends nothing shows below,
    // where a single command is found after the minute has passed.
    MissionCliFeatRequest(2, 1);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_FEAT_DATA_READY}));
    run.Pass(60000);
    MissionCliFeatRequest(2, 1);
    EXPECT_EQ(run.TakeSentIds(), (MsgIds{MissionCmdFeatList::FIELDS[0]}));
}

TEST(Mission, TournamentPartiesAreAskedForWithTheKnownVersion) {
    CGameRun run;
    MissionCliRequestTournamentParties(5, 1);
    EXPECT_EQ(run.TakeSentIds(), MsgIds());  // an unknown tournament
    run.Receive(MissionMsgTournament{.words = {5}});
    run.Receive(MissionMsgTournamentTable{.step = MISSION_TABLE_END});
    run.Receive(MissionMsgTournamentTable{.step = MISSION_TABLE_BEGIN});  // the old table stands until its end
    u32 cursor = 0;
    EXPECT_EQ(MissionCliGetNextTournament(&cursor)->tournamentId, 5u);
    EXPECT_FALSE(MissionCliGetNextTournament(&cursor));

    MissionCliRequestTournamentParties(5, 1);
    EXPECT_EQ(run.TakeSent<MissionCmdTournamentParties>().version, 0u);
    run.Receive(MissionMsgTournamentParties{.tournamentId = 5, .instance = 1, .version = 8, .step = MISSION_TABLE_END});
    // Requests less than two seconds apart are held back: nothing goes out at 1999 ms, and the
    // next millisecond lets one through with the version last received.
    run.Pass(1999);
    MissionCliRequestTournamentParties(5, 1);
    EXPECT_EQ(run.TakeSentIds(), MsgIds());
    run.Pass(1);
    MissionCliRequestTournamentParties(5, 1);
    EXPECT_EQ(run.TakeSent<MissionCmdTournamentParties>().version, 8u);
    // After a minute the known version counts no more, and the request starts from 0 again.
    run.Pass(60000);
    MissionCliRequestTournamentParties(5, 1);
    EXPECT_EQ(run.TakeSent<MissionCmdTournamentParties>().version, 0u);
}

TEST(CharSummary, ReadsWhatItWrites) {
    CharSummary summary;
    summary.appearance = 0x12345678;
    summary.chapter = 5;
    summary.guildHallKey = {{1, 2, 3, 4}};
    summary.level = 20;
    summary.mapId = 876;
    summary.isPvp = 1;
    summary.secondaryProfession = 10;
    summary.itemCount = CHAR_SUMMARY_ITEMS;
    summary.items[4] = {60000, 50000, 200};
    TArray<u8> bytes;
    CharSummaryEncode(summary, &bytes);
    // 37 bytes come before the items, and each item takes 5, two numbers of two bytes and one of a
    // single byte: 37 + 5 * 5 = 62.
    EXPECT_EQ(bytes.Count(), 62u);

    CharSummary read;
    u32 error;
    ASSERT_TRUE(CharSummaryDecode(bytes.Span(), &read, &error));
    EXPECT_EQ(read.appearance, summary.appearance);
    EXPECT_EQ(read.chapter, 5u);
    EXPECT_EQ(read.guildHallKey, summary.guildHallKey);
    EXPECT_EQ(read.level, 20u);
    EXPECT_EQ(read.mapId, 876u);
    EXPECT_EQ(read.isPvp, 1u);
    EXPECT_EQ(read.secondaryProfession, 10u);
    EXPECT_EQ(read.displayFlag, 0u);
    EXPECT_EQ(read.items[4], summary.items[4]);

    // Byte 0 holds the version and byte 32 the item count. The changes stay in the bytes from one
    // call to the next.
    const auto decode = [&](u8 version, u8 itemCount, u32 size) {
        bytes[0] = version;
        bytes[32] = itemCount;
        return CharSummaryDecode(bytes.Span().first(size), &read, &error);
    };
    EXPECT_TRUE(decode(6, 0, 37));
    // One item needs 42 bytes, and six would need 67.
    EXPECT_FALSE(decode(6, 1, 41));
    EXPECT_FALSE(decode(6, 6, 62));
    // A newer version is refused with the error left at 0, an older one with an error set, so a
    // caller can tell them apart.
    EXPECT_FALSE(decode(7, 0, 37));
    EXPECT_EQ(error, 0u);
    EXPECT_FALSE(decode(5, 0, 37));
    EXPECT_NE(error, 0u);

    // The short form leaves the count as the caller set it, while the map id comes out as 0.
    read.itemCount = 2;
    ASSERT_TRUE(CharSummaryDecode(bytes.Span().subspan(8, 8), &read, &error));  // the short form
    EXPECT_EQ(read.appearance, summary.appearance);
    EXPECT_EQ(read.mapId, 0u);
    EXPECT_EQ(read.itemCount, 2u);
}
