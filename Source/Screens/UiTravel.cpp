/*
 * Decides where the player's character goes and gets it there. UiGameStartPlay decodes the
 * character's summary, picks a destination from its arguments or that summary, and passes it to
 * UiGameTravel. That one remembers the request for UiGameTravelAgain, then either asks the server
 * of the running game to move the player or connects anew. UiGameSendCharacterSummary works the
 * other way: it collects what the character is like now and sends it if s_summary takes it as
 * news.
 */
#include "Screens/UiTravel.h"

#include "Base/Log.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Friend/Friend.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/UiMsg.h"
#include "Net/GmTerritory.h"
#include "Net/NetCharacter.h"
#include "Net/NetLogin.h"
#include "Pregame/Character/UiChSummary.h"
#include "Screens/UiGameInternal.h"
#include "Settings/Param.h"
#include "Ui/Core/UiApi.h"
#include "View/AvApi.h"
#include "View/CpsApi.h"

namespace {

// Starts as UI_TRAVEL_NONE, so repeating before there was a request leads nowhere.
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
    // A guild hall key goes before the map. The request may carry an invalid map; UiGameStartPlay
    // replaces that with map 0.
    const CharSummary& summary = s_summary.Get();
    if (s_summary.HasGuildHallKey()) return ToGame(summary.guildHallKey);
    UiTravelRequest request = ToMap(summary.mapId);
    if (summary.mapId >= MISSIONS) return request;
    i32 territory;
    u32 language;
    UiGetPreferredDistrict(summary.mapId, &territory, &language);
    // Territory and language are set together or not at all. If the preferred territory doesn't go
    // with the home one, both keep their defaults.
    if (GmTerritoryIsCompatible(NetGameClientGetHomeTerritory(), territory)) {
        request.territory = territory;
        request.language = static_cast<i32>(language);
    }
    return request;
}

bool IsFar(u32 category) {
    return category == MISSION_CATEGORY_EXPLORABLE || category == 14 || category == 18;
}

// In the hall of his own guild the character waits for the next time.
GameKey GetHallKey() {
    // The test that the hall has a guild at all matters: without it, no hall guild and no player
    // guild would compare as equal and pass for his own hall.
    const bool isOwnHall = MissionCliGetMapCategory() == MISSION_CATEGORY_GUILD_HALL &&
                           GuildCliGetStatus(0) >= GUILD_STATUS_HALL && GuildCliGetHallGuild() &&
                           GuildCliGetHallGuild() == GuildCliGetPlayerGuild();
    return isOwnHall ? GuildCliGetPlayerGuildKey() : GameKey{};
}

}  // namespace

void UiGameStartPlay(u32 mapId, const GameKey& key, u32 friendStatus, std::span<const u8> summary) {
    constexpr UiMsgCharPrepare PLAYING{true, 0};
    FrameBroadcastMsg(UI_MSG_CHAR_PREPARE, &PLAYING);
    // FRIEND_STATUSES, one past the last status, stands for no choice and becomes online.
    FriendSetStatus(friendStatus == FRIEND_STATUSES ? u32{FRIEND_STATUS_ONLINE} : friendStatus);
    const bool isKnown = s_summary.Decode(summary);

    UiTravelRequest request;
    // The first that applies wins: an explicit map, a game key, map 0 when the reset is asked for
    // or the summary can't be decoded, and at last the place where the character was.
    if (mapId != MISSIONS)
        request = ToMap(mapId);
    else if (!key.IsNone())
        request = ToGame(key);
    else if (ParamGetFlag(PARAM_RESETMAP) || !isKnown)
        request = ToMap(0);
    else
        request = ToLastPlace();
    // The range is tested first, because the map number is then used to look up the mission's
    // data. Requests by key carry no map and are left alone.
    if (request.kind == UI_TRAVEL_TO_MAP &&
        (request.mapId >= MISSIONS || ConstMissionGetData(request.mapId).category == MISSION_CATEGORY_NEVER_STORED))
        request = ToMap(0);
    UiGameTravel(request, 0);
}

void UiGameTravel(const UiTravelRequest& request, u32 fromGame) {
    if (UiGameGetScreen(GAME_CHILD_PREGAME)) FrameModelCacheFree();
    // Stored before the test for UI_TRAVEL_NONE, so an empty request also wipes out the one
    // before.
    s_lastRequest = request;
    if (request.kind == UI_TRAVEL_NONE) return;
    // Only an ordinary game that is connected can pass the player on. Observers, PvP maps and
    // players without a connection go through a new connection below.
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
    // The waiting screen belongs to new connections; travel from a running game has returned above
    // without it.
    UiGameWait(GAME_CHILD_TRAVEL_WAIT);
    switch (request.kind) {
        case UI_TRAVEL_TO_GAME: {
            constexpr u32 MODE = 2;
            return MissionCliConnectByKey(MODE, request.gameKey);
        }
        case UI_TRAVEL_TO_MAP:
            // The category is looked up only for a valid map number; any other counts as not far.
            return MissionCliConnectToMap(
                request.mapId < MISSIONS && IsFar(ConstMissionGetData(request.mapId).category), request.mapId,
                request.territory, request.district, request.language);
        case UI_TRAVEL_RETURN:
            // Of the request only the territory is used here; district and language are the
            // defaults.
            return MissionCliConnectToMap(1, 0, request.territory, 0, -1);
    }
}

void UiGameTravelAgain() {
    UiGameTravel(s_lastRequest, 0);
}

void UiGameSetCharacterSummary(std::span<const u8> summary) {
    s_summary.Decode(summary);
}

void UiGameSendCharacterSummary(u32 mapId, u32 locationWord) {
    CpsSummary composite;
    // Without a composite of the character there is no look to report, so nothing is sent.
    if (!CpsGetSummary({}, &composite)) return;
    // Its look is what a server has told.
    if (CharCliAppearanceGet(CHAR_APPEARANCE_PROFESSION, composite.appearance) >= CHAR_PROFESSIONS)
        return LogMsg(LOG_ERROR, "Character summary profession invalid");

    CharSummary next;
    bool isPlace = true;  // where the character can be next time
    // MISSIONS means no map was given. Then the current one is used, and if there is none either,
    // nothing is sent. A map from the caller counts as a place to return to without further tests.
    if (mapId == MISSIONS) {
        mapId = MissionCliGetMapId();
        if (mapId == MISSIONS) return;
        locationWord = MissionCliGetLocationWord();
        isPlace = MissionCliGetMapCategory() != MISSION_CATEGORY_OUTPOST && MissionCliGetMap() != MISSION_MAP_GAME;
        next.guildHallKey = GetHallKey();
    }
    next.mapId = mapId;
    next.locationWord = locationWord;
    next.appearance = composite.appearance;
    // The count of the new summary is the loop's index as well, so it ends up equal to the number
    // of items copied.
    for (; next.itemCount < composite.count; ++next.itemCount) {
        const CpsSummary::Item& item = composite.items[next.itemCount];
        if (!CpsIsItemComposite(item.compositeId)) ASSERT_FAIL("Character summary item invalid");
        next.items[next.itemCount] = {item.compositeId, item.dyeColor, item.dye};
    }
    // Without a valid agent the secondary profession keeps its default. The primary one is asked
    // for only because the call returns both.
    if (const u32 agentId = CharCliGetPlayerAgent(); AvValidate(agentId)) {
        u32 primary;
        AvGetProfessions(agentId, &primary, &next.secondaryProfession);
    }
    next.chapter = CharCliGetChapter();
    next.level = CharCliGetStat(CHAR_STAT_LEVEL);
    next.isPvp = CharCliIsPvpCharacter();
    constexpr u32 HELM_IN_OUTPOSTS = 0x8;
    next.displayFlag = (CharCliGetVisibilityMask() & HELM_IN_OUTPOSTS) != 0;
    // Set compares with what is already known, so repeated calls with the same state cost no
    // message.
    if (!s_summary.Set(next, isPlace)) return;

    TArray<u8> charSummary;
    s_summary.Encode(&charSummary);
    const u32 charSummaryBytes = charSummary.Count();
    ASSERT(charSummaryBytes <= NET_CHARACTER_SUMMARY_MAX);
    NetGameClientSendCharacterSummary(MissionCliGetPlayerName(), MissionCliGetGameKey(), charSummaryBytes,
                                      charSummary.Data());
}
