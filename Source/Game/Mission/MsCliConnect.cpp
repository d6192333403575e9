#include "Game/Mission/MsCliConnect.h"

#include <span>
#include <utility>

#include "Base/Str.h"
#include "Base/Time.h"
#include "Event/Event.h"
#include "Frame/FrApi.h"
#include "Game/Cinematic/CinematicInternal.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Mission/MsCliConnectInternal.h"
#include "Game/Mission/MsCliInternal.h"
#include "Game/UiMsg.h"
#include "Net/NetEvent.h"
#include "Net/NetLogin.h"

namespace {

MissionConnection& Connection() {
    return g_mission->connection;
}

void Ask(const NetGameRequest& request) {
    MissionConnection& connection = Connection();
    connection.request = request;
    connection.hasRequest = true;
    connection.isAsking = true;
    connection.isWithdrawn = false;
    NetGameRequest asked = request;
    asked.textLanguage = g_mission->textLanguage;
    asked.audioLanguage = g_mission->audioLanguage;
    NetGameClientGameRequest(asked);
}
void AskAnew(const NetGameRequest& request) {
    Connection().isLoadingShown = false;
    Ask(request);
}

// Whether he asks for the game that he has lost. It goes on without him, and awaits him also when he withdraws.
bool IsWayBack() {
    const NetGameRequest& request = Connection().request;
    return request.kind == NET_GAME_BY_KEY && MissionCliReconnectRecordMatches(request.key);
}

// The end of an attempt. One that the player has withdrawn before he saw anything of it ends silently, and the screen
// behind the wait dialog goes on.
void TellResult(u32 result, const ExeAddress& server, u32 flag) {
    MissionConnection& connection = Connection();
    connection.isChanging = false;
    if (std::exchange(connection.isWithdrawn, false) && !connection.isLoadingShown) return;
    const UiMsgConnectResult msg{result, server, flag};
    FrameBroadcastMsg(UI_MSG_CONNECT_RESULT, &msg);
}

void OnGranted(const NetGameGranted& event) {
    MissionConnection& connection = Connection();
    if (!std::exchange(connection.isAsking, false)) return;
    if (!event.result && connection.isWithdrawn && !IsWayBack())
        NetGameClientGameLeave();  // the answer was under way already
    if (event.result || connection.isWithdrawn) {
        TellResult(event.result ? event.result : NET_CANCELLED, event.server, 0);
        return;
    }
    connection.isCreation = connection.request.kind == NET_GAME_CHARACTER_CREATION;
    MissionChangeOver(event.mapId, event.server, event.key);
}

void OnConnected(const NetGameConnected& event) {
    MissionConnection& connection = Connection();
    if (!std::exchange(connection.isConnecting, false)) return;
    if (!event.result) {
        connection.isOpen = true;
        connection.endsSilently = false;
        g_mission->server = event.server;
        if (!connection.isCreation) {
            MissionReconnectWrite(event.server, g_mission->gameKey);
            connection.recordMs = TimeGetMs();
        }
    }
    TellResult(event.result, event.server, event.flag);
}

void OnLost(const NetGameLost& event) {
    MissionConnection& connection = Connection();
    if (!std::exchange(connection.isOpen, false)) return;
    connection.canLeave = false;
    if (event.reason != NET_ERR_NO_SERVER && !connection.isChanging && !connection.isCreation)
        MissionCliDeleteReconnectRecord();
    CinematicReset();
    if (!connection.endsSilently) {  // listeners still ask for the map that the player leaves
        const u32 reason = event.reason;
        FrameBroadcastMsg(UI_MSG_MISSION_RESET, &reason);
    }
    MissionMapReset();
}

void OnMessage(const EventInfo&, const void* payload) {
    const EventMessage& message = *static_cast<const EventMessage*>(payload);
    switch (message.messageId) {
        case NET_EVENT_GAME_GRANTED:
            OnGranted(*static_cast<const NetGameGranted*>(message.Data()));
            break;
        case NET_EVENT_GAME_CONNECTED:
            OnConnected(*static_cast<const NetGameConnected*>(message.Data()));
            break;
        case NET_EVENT_GAME_LOST:
            OnLost(*static_cast<const NetGameLost*>(message.Data()));
            break;
        case NET_EVENT_MAP_READY:
            MissionLoadMap();
            break;
    }
}

}  // namespace

void MissionCliAttachUi() {
    EventRegisterHandler(EVENT_MESSAGE, OnMessage, 0);
}
void MissionCliDetachUi() {
    EventUnregisterHandler(EVENT_MESSAGE, OnMessage);
}

// ---- From outside a game, and to another server ----

void MissionCliConnectToMap(u32 categoryFlag, u32 mapId, i32 territory, u32 district, i32 language) {
    NetGameRequest request = {};
    const bool isReturn =
        categoryFlag == 1 && !mapId && territory == NET_GAME_OWN_TERRITORY && !district && language < 0;
    request.kind = isReturn ? NET_GAME_RETURN_POINT : NET_GAME_BY_MAP;
    request.mapId = mapId;
    request.territory = territory;
    request.district = district;
    request.language = language;
    request.flag = categoryFlag;
    AskAnew(request);
}
void MissionCliConnectByKey(u32, const GameKey& key) {
    NetGameRequest request = {};
    request.kind = NET_GAME_BY_KEY;
    request.key = key;
    AskAnew(request);
}
void MissionCliRequestCharacterCreation(u32 option) {
    NetGameRequest request = {};
    request.kind = NET_GAME_CHARACTER_CREATION;
    request.flag = option;
    AskAnew(request);
}
void MissionCliRetry() {
    if (Connection().hasRequest) Ask(Connection().request);
}

void MissionCliCancelRequest() {
    MissionConnection& connection = Connection();
    const bool isHiddenCreation = connection.isOpen && connection.isCreation && !connection.canLeave;
    if (connection.isWithdrawn || connection.endsSilently) return;
    if (connection.isAsking) {
        connection.isWithdrawn = true;
        IsWayBack() ? NetGameClientCancel(NET_REQUEST_GAME) : NetGameClientGameCancel();
    } else if (connection.isConnecting || isHiddenCreation) {
        (connection.isConnecting ? connection.isWithdrawn : connection.endsSilently) = true;
        NetGameClientGameLeave();
        GcDisconnect();
    }
}

void MissionCliPendingStep() {
    if (!std::exchange(Connection().canLeave, false)) return;
    MissionCliDeleteReconnectRecord();
    NetGameClientGameLeave();
    GcDisconnect();
}
bool MissionCliIsBusy() {
    return Connection().canLeave || Connection().isChanging;
}
bool MissionCliIsConnected() {
    return Connection().isOpen && !Connection().isCreation;
}

void MissionChangeOver(u32 mapId, const ExeAddress& server, const GameKey& key) {
    MissionConnection& connection = Connection();
    MissionForgetLoading();
    if (!connection.isCreation) {
        connection.canLeave = false;
        connection.isChanging = connection.isOpen;
        connection.isLoadingShown = true;
        g_mission->isViewOpen = false;
        const UiMsgMapChange msg{mapId, connection.isOpen && mapId == MissionCliGetMapId(), 0};
        FrameBroadcastMsg(UI_MSG_MAP_CHANGE_START, &msg);
    }
    if (connection.isOpen) GcDisconnect();
    connection.isConnecting = true;
    GcConnect(server, {reinterpret_cast<const u8*>(&key), sizeof key});
}

void MissionConnectionTick() {
    constexpr u32 RENEWAL_MS = 60000;
    MissionConnection& connection = Connection();
    if (!MissionCliIsConnected() || TimeGetMs() - connection.recordMs < RENEWAL_MS) return;
    connection.recordMs = TimeGetMs();
    MissionReconnectWrite(g_mission->server, g_mission->gameKey);
}

// ---- While in a game ----

void MissionCliSendTravelByKey(const GameKey& key, u32 fromGame) {
    GcSendMessage(MissionCmdTravelByKey{.key = key, .fromGame = fromGame});
}
void MissionCliSendTravelToMap(u32 mapId, i32 territory, u32 district, i32 language, u32 fromGame) {
    GcSendMessage(MissionCmdTravelToMap{.mapId = mapId,
                                        .territory = territory,
                                        .district = district,
                                        .language = static_cast<u8>(language),
                                        .fromGame = fromGame});
}
void MissionCliSendTravelReturn(u32 fromGame) {
    GcSendMessage(MissionCmdTravelReturn{.fromGame = fromGame});
}

// ---- New characters ----

void MissionCliCreateCharacter(const char16_t* name, const MissionAppearance& appearance) {
    MissionCmdCreateCharacter message{.name = {}, .appearance = appearance.appearance, .reserved = appearance.reserved};
    StrCopy(message.name, name, arrsize(message.name));
    GcSendMessage(message);
}
