#include "Game/Account/AccountWire.h"
#include "Game/Mission/MissionWire.h"
#include "Realm/Game/Battles.h"
#include "Realm/Game/GameSession.h"
#include "Realm/Game/State.h"
#include "Realm/Game/Zone.h"
#include "Realm/Realm.h"
#include "Text/ConstMission.h"

// What a client hears because of its account: whether it is played by touch, and that it's in a land of which it
// doesn't have the campaign yet. New characters are told how to walk and talk, and where they fight, how to do that;
// who waits for the first battle is told what the flags are for.

namespace {

const CNote s_touch(u"Touch");
const CNote s_taught(u"Taught");  // a bit for each lesson

void TellControls(CGameSession& session) {
    const Player& player = session.GetPlayer();
    if (!session.GetRealm().world.FindMap(player.mapId)) return;  // he can't come in
    const u32 isTouched = s_touch.Get(player.account->notes);
    session.Say(MissionMsgConfig{.name = u"MobileHUD", .value = isTouched});  // no less: it may have been another's
}

void TellTrial(const Player& player) {
    const u32 world = ConstMissionGetData(player.zone->map.id).world, campaign = world - 1;
    if (!world || !player.zone->map.isOutpost || player.account->holdings.access >> campaign & 1) return;
    if (!player.zone->realm.catalog.IsOpen()) return;
    player.session->Say(AccountMsgPromotions{.promotionCount = 1, .promotions = {campaign}});
    player.session->Say(AccountMsgAnnounce{.kind = ACCOUNT_ANNOUNCE_AGAIN, .promotion = campaign, .current = 1});
}

enum ELesson : u32 { LESSON_TALK, LESSON_FIGHT, LESSON_FLAGS };
constexpr u32 TEXT_LESSON = 62292, TEXT_GAMEPAD_LESSON = 62325;  // + the lesson; the last one needs no keys

void Teach(Player& player, ELesson lesson) {
    constexpr u32 MS = 20'000;
    const u32 taught = s_taught.Get(player.sheet.notes);
    if (taught >> lesson & 1) return;
    s_taught.Set(player.sheet.notes, {taught | 1u << lesson});
    CText gamepad;
    if (lesson != LESSON_FLAGS) gamepad.Add(TEXT_GAMEPAD_LESSON + lesson);
    ShowHint(player, TEXT_LESSON + lesson, TEXT_LESSON + lesson, MS, HINT_PLAIN, gamepad);
}

// A popup needs the game's view, which the client makes when it has its character.
void Pass(CZone& zone, f32) {
    static const TState<bool> s_isTold;
    for (Player* const player : zone.GetPlayers()) {
        if (BattleIsAwaited(*player->party)) Teach(*player, LESSON_FLAGS);
        if (std::exchange(s_isTold[*player], true)) continue;
        TellTrial(*player);
        if (player->agent->level == 1) Teach(*player, zone.map.isOutpost ? LESSON_TALK : LESSON_FIGHT);
    }
}

const CGameModule s_module({}, {.enter = TellControls, .pass = Pass});

}  // namespace
