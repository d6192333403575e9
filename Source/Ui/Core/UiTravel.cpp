#include "Ui/Core/UiTravel.h"

#include "Frame/FrApi.h"
#include "Game/Friend/Friend.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/UiMsg.h"
#include "Net/GmTerritory.h"
#include "Net/NetLogin.h"
#include "Settings/Param.h"
#include "Ui/Character/UiChSummary.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiGameInternal.h"

namespace {

UiTravelRequest s_lastRequest;
CUiChSummary s_summary;  // of the character that plays, as the account server has it

UiTravelRequest ToGame(const GameKey& key) {
    return {.gameKey = key, .kind = UI_TRAVEL_TO_GAME};
}

UiTravelRequest ToMap(u32 mapId) {
    return {.mapId = mapId, .kind = UI_TRAVEL_TO_MAP};
}

// Where the character was.
UiTravelRequest ToLastPlace() {
    const CharSummary& summary = s_summary.Get();
    if (s_summary.HasGuildHallKey()) return ToGame(summary.guildHallKey);
    UiTravelRequest request = ToMap(summary.mapId);
    if (summary.mapId >= MISSIONS) return request;
    i32 territory;
    u32 language;
    UiGetPreferredDistrict(summary.mapId, &territory, &language);
    if (GmTerritoryIsCompatible(NetGameClientGetHomeTerritory(), territory)) {
        request.territory = territory;
        request.language = static_cast<i32>(language);
    }
    return request;
}

bool IsFar(u32 category) {
    return category == MISSION_CATEGORY_EXPLORABLE || category == 14 || category == 18;
}

}  // namespace

void UiGameStartPlay(u32 mapId, const GameKey& key, u32 friendStatus, std::span<const u8> summary) {
    constexpr u32 PLAYING[] = {1, 0};
    FrameBroadcastMsg(UI_MSG_CHAR_PREPARE, PLAYING);
    FriendSetStatus(friendStatus == FRIEND_STATUSES ? u32{FRIEND_STATUS_ONLINE} : friendStatus);
    const bool isKnown = s_summary.Decode(summary);

    UiTravelRequest request;
    if (mapId != MISSIONS)
        request = ToMap(mapId);
    else if (!key.IsNone())
        request = ToGame(key);
    else if (ParamGetFlag(PARAM_RESETMAP) || !isKnown)
        request = ToMap(0);
    else
        request = ToLastPlace();
    if (request.kind == UI_TRAVEL_TO_MAP &&
        (request.mapId >= MISSIONS || ConstMissionGetData(request.mapId).category == MISSION_CATEGORY_NEVER_STORED))
        request = ToMap(0);
    UiGameTravel(request, 0);
}

void UiGameTravel(const UiTravelRequest& request, u32 fromGame) {
    if (UiGameGetScreen(GAME_CHILD_PREGAME)) FrameModelCacheFree();
    s_lastRequest = request;
    if (request.kind == UI_TRAVEL_NONE) return;
    if (MissionCliIsConnected() && !MissionCliIsObserver() && !MissionCliIsPvpMap()) {
        switch (request.kind) {
            case UI_TRAVEL_TO_GAME:
                return MissionCliSendTravelByKey(request.gameKey, fromGame);
            case UI_TRAVEL_TO_MAP:
                return MissionCliSendTravelToMap(request.mapId, request.territory, request.district, request.language,
                                                 fromGame);
            case UI_TRAVEL_RETURN:
                return MissionCliSendTravelReturn(fromGame);
        }
        return;
    }
    UiGameWait(GAME_CHILD_TRAVEL_WAIT);
    switch (request.kind) {
        case UI_TRAVEL_TO_GAME: {
            constexpr u32 MODE = 2;
            return MissionCliConnectByKey(MODE, request.gameKey);
        }
        case UI_TRAVEL_TO_MAP:
            return MissionCliConnectToMap(
                request.mapId < MISSIONS && IsFar(ConstMissionGetData(request.mapId).category), request.mapId,
                request.territory, request.district, request.language);
        case UI_TRAVEL_RETURN:
            return MissionCliConnectToMap(1, 0, request.territory, 0, -1);
    }
}

void UiGameTravelAgain() {
    UiGameTravel(s_lastRequest, 0);
}
