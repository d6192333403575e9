/*
 * Turns what the game server sends into facts in g_mission and broadcasts for the UI. A map change
 * takes several steps: OnFacts sets the district, OnLoadMap stores the map and asks for its file,
 * and MissionLoadMap, at once or after the downloads, has the map loaded and answers with
 * MissionCmdMapLoaded. MissionForgetLoading breaks this off. OnTravel starts the move to another
 * server. Character creation, texts and other notices are passed on to the UI straight away.
 */
#include <cstring>

#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Str.h"
#include "Base/Time.h"
#include "Download/DnApi.h"
#include "Event/Event.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/GmText.h"
#include "Game/Guild/GuildInternal.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Mission/MsCliConfig.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/Mission/MsCliInternal.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetEvent.h"

// What the game server says about the map and the player on it.

namespace {

// ---- The map ----

void OnConfig(const MissionMsgConfig& message) {
    MissionCliSetConfigValue(message.name, static_cast<i32>(message.value));
}

void OnPlayer(const MissionMsgPlayer& message) {
    MissionMapFacts& facts = g_mission->facts;
    facts.playerId = message.playerNumber;
    // The difference is stored as a signed number, so the lead is negative when the server's clock
    // is behind. Two seconds ahead give 20000000.
    facts.serverTimeLead = static_cast<i64>(TimeSecondsToFileTime(message.serverTime) - TimeGetFileTime());
    if (std::exchange(facts.playerFlags, message.flags) != message.flags)
        FrameBroadcastMsg(UI_MSG_PLAYER_FLAGS_CHANGED);
}

void OnFacts(const MissionMsgFacts& message) {
    const bool isTerritory = message.territory < TERRITORIES && message.territory >= TERRITORY_INTERNATIONAL;
    if (!isTerritory) {
        LogMsg(LOG_ERROR, "The map can't be in territory %d", message.territory);
        return;
    }
    MissionMapFacts& facts = g_mission->facts;
    // Compared before the new values overwrite the old. mapId is still MISSIONS until the first
    // OnLoadMap, so the facts that precede the first map aren't announced as a change.
    const bool isNewDistrict = facts.mapId != MISSIONS && (facts.territory != message.territory ||
                                                           facts.districtLanguage != message.districtLanguage ||
                                                           facts.district != message.district);
    facts.territory = message.territory;
    facts.districtLanguage = message.districtLanguage;
    facts.district = message.district;
    facts.locationWord = message.locationWord;
    facts.returnMap = message.returnMap;
    facts.isPvp = message.flags & MISSION_FACT_PVP;
    g_mission->usesAltAssets = message.flags & MISSION_FACT_ALT_ASSETS;
    GuildSetHall(message.hallGuild);
    if (!isNewDistrict) return;
    const UiMsgDistrict msg{facts.mapId, facts.territory, facts.districtLanguage, facts.district};
    FrameBroadcastMsg(UI_MSG_DISTRICT_CHANGED, &msg);
}

// How long the files take is different each time. So their end is an event, which a played back run has from its
// recording.
void OnFilesReady() {
    EventPost(EventContextGetActive(), 0, NET_EVENT_MAP_READY, nullptr, 0);
}

void OnLoadMap(const MissionMsgLoadMap& sent) {
    // The copy can be corrected: an unknown map becomes map 0 as a game map without a file, and
    // loading goes on with the default map instead of stopping.
    MissionMsgLoadMap message = sent;
    const bool isKnown = message.mapId < MISSIONS && message.mapType < MISSION_MAP_NONE;
    if (!isKnown || !message.fileId) {
        LogMsg(LOG_ERROR, "The game server sends the player to map %u of type %u in file %u", message.mapId,
               message.mapType, message.fileId);
        message.fileId = 0;
        if (!isKnown) message.mapId = 0, message.mapType = MISSION_MAP_GAME;
    }
    MissionMapFacts& facts = g_mission->facts;
    // LANGUAGES is the initial value and means that OnFacts hasn't set a district yet. Loading
    // then goes on with the international territory and English.
    if (facts.districtLanguage == LANGUAGES) {
        LogMsg(LOG_ERROR, "The game server hasn't said in which district map %u is", message.mapId);
        facts.territory = TERRITORY_INTERNATIONAL;
        facts.districtLanguage = LANG_ENGLISH;
    }
    facts.map = message.mapType;
    facts.mapId = message.mapId;
    // While observing, the map being watched must not replace the player's home map.
    if (!MissionCliIsObserver()) g_mission->homeMapId = message.mapId;
    // With the view marked as closed, news of the match is only stored until MissionShowMatch
    // tells the new view.
    g_mission->isViewOpen = false;
    // Has to be stored before MissionLoadMap can run, which takes the map from here.
    g_mission->loadingMap = message;
    EventContextSetMapId(message.mapId);

    // The loading screen waits for the files as long as it takes.
    if (!DownloadIsEnabled()) return MissionLoadMap();
    // Without a file nothing is requested, but the callback below is still set, so that loading
    // goes on.
    if (message.fileId) DownloadRequest({&message.fileId, 1}, DOWNLOAD_FLAG_HIGH_PRIORITY | DOWNLOAD_FLAG_NEEDED);
    DownloadCallWhenDone(OnFilesReady, true);
}

void OnTravel(const MissionMsgTravel& message) {
    if (!MissionCliIsConnected()) return;
    ExeAddress server = g_mission->server;
    // Host 0 keeps the current host, so that only the port changes. Otherwise the bytes are
    // reversed: 0x01020304 becomes 0x04030201.
    if (message.host) server.host = __builtin_bswap32(message.host);
    ExeAddrSetPort(message.port, &server);
    MissionConnection& connection = g_mission->connection;
    // Clearing first keeps fields of an earlier request from mixing with this one.
    connection.request = {};
    connection.request.kind = NET_GAME_BY_KEY;
    connection.request.key = message.key;
    MissionChangeOver(message.mapId, server, message.key);
}

void OnLeave(const MissionMsgLeave&) {
    FrameBroadcastMsg(UI_MSG_MISSION_PENDING_STEP);
}
void OnSummary(const MissionMsgSummary& message) {
    const UiMsgSummarySend msg{message.mapId, 0, message.locationWord};
    FrameBroadcastMsg(UI_MSG_CHAR_SUMMARY_SEND, &msg);
}
void OnSkillIcons(const MissionMsgSkillIcons& message) {
    const UiMsgSkillIcons msg{message.fileCount, message.fileIds};
    FrameBroadcastMsg(UI_MSG_SKILL_ICONS_PRELOAD, &msg);
}

// ---- New characters ----

void OnCreationOpen(const MissionMsgCreationOpen&) {
    FrameBroadcastMsg(UI_MSG_CHAR_CREATE_OPEN);
    g_mission->connection.canLeave = true;
}
void OnCreated(const MissionMsgCreated& message) {
    UiMsgCharCreated msg = {message.gameKey, {}, message.mapId, message.summaryBytes, {}};
    StrCopy(msg.name, message.name, arrsize(msg.name));
    // The whole array is copied, whatever summaryBytes says. The size is that of the target, so
    // the array in the message must not be smaller.
    std::memcpy(msg.summary, message.summary, sizeof msg.summary);
    FrameBroadcastMsg(UI_MSG_CHAR_CREATED, &msg);
    MissionCliPendingStep();
}
void OnCreationRefused(const MissionMsgCreationRefused& message) {
    FrameBroadcastMsg(UI_MSG_CHAR_CREATE_FAILED, message.result);
}

// ---- Texts ----

void OnNotify(const MissionMsgNotify& message) {
    const UiMsgText msg{message.codedText};
    FrameBroadcastMsg(UI_MSG_NOTIFY_TEXT, &msg);
}
void OnServerText(const MissionMsgServerText& message) {
    const UiMsgText msg{message.codedText};
    FrameBroadcastMsg(UI_MSG_SERVER_TEXT, &msg);
}
void OnQuestion(const MissionMsgQuestion& message) {
    const UiMsgQuestion msg{message.word, message.codedText};
    FrameBroadcastMsg(UI_MSG_SERVER_QUESTION, &msg);
}
void OnLabel(const MissionMsgLabel& message) {
    const UiMsgMapLabel msg{GameShowText(message.codedTitle), GameShowText(message.codedSubtitle), message.isHeader,
                            message.seconds, message.color};
    FrameBroadcastMsg(UI_MSG_MAP_LABEL, &msg);
}
void OnCredits(const MissionMsgCredits& message) {
    const u32 chapter = message.chapter;
    FrameBroadcastMsg(UI_MSG_CREDITS_ROLL, &chapter);
}

const CMsgModule s_messages(
    MSG_CHANNEL_GAME,
    {MsgSend<MissionCmdTravelByKey>(), MsgSend<MissionCmdTravelToMap>(), MsgSend<MissionCmdTravelReturn>(),
     MsgSend<MissionCmdCreateCharacter>(), MsgSend<MissionCmdMapLoaded>()},
    {MsgReceive<OnConfig>(), MsgReceive<OnPlayer>(), MsgReceive<OnFacts>(), MsgReceive<OnLoadMap>(),
     MsgReceive<OnTravel>(), MsgReceive<OnLeave>(), MsgReceive<OnSummary>(), MsgReceive<OnSkillIcons>(),
     MsgReceive<OnCreationOpen>(), MsgReceive<OnCreated>(), MsgReceive<OnCreationRefused>(), MsgReceive<OnNotify>(),
     MsgReceive<OnServerText>(), MsgReceive<OnQuestion>(), MsgReceive<OnLabel>(), MsgReceive<OnCredits>()});

}  // namespace

void MissionLoadMap() {
    // Taking the map out makes each stored map load only once; a second call finds nothing and
    // returns.
    const std::optional<MissionMsgLoadMap> map = std::exchange(g_mission->loadingMap, {});
    if (!map) return;                  // the player has gone elsewhere
    char16_t fileName[8] = u"(null)";  // which opens the default map
    if (map->fileId) FileIdToPath(map->fileId, fileName);
    UiMsgMapLoad msg = {fileName,      map->mapId,       map->mapType,      map->start[0],
                        map->start[1], map->startFacing, map->connectFlags, 0};
    // A receiver reports through isCreated in msg whether it made the map. The answer to the
    // server reads it, so the broadcast has to come first.
    FrameBroadcastMsg(UI_MSG_MAP_LOAD, &msg);
    g_mission->connection.canLeave = true;
    GcSendMessage(MissionCmdMapLoaded{.isLoaded = msg.isCreated != 0});
}

void MissionForgetLoading() {
    // Removing the callback keeps OnFilesReady from posting its event. If the event is already
    // posted, the cleared map makes MissionLoadMap return without effect.
    DownloadRemoveCallback(OnFilesReady);
    g_mission->loadingMap.reset();
}
