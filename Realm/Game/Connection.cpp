#include <ctime>

#include "Net/GameWire.h"
#include "Realm/Game/GameSession.h"
#include "Realm/Game/Texts.h"
#include "Realm/Game/Zone.h"
#include "Realm/Realm.h"

// How the connection does, and the server.

static void OnPing(CGameSession& session, const GamePing& ping) {
    session.Say(GamePong{.timeMs = ping.timeMs});
}

static void TellLoad(CRealm& realm, u32 nowMs) {
    constexpr u32 INTERVAL_MS = 1000;
    static u32 s_since = nowMs, s_steps = 0;
    static std::clock_t s_processor = std::clock();
    ++s_steps;
    const u32 passed = nowMs - s_since;
    if (passed < INTERVAL_MS) return;
    const f32 seconds = static_cast<f32>(passed) / 1000;
    const std::clock_t processor = std::clock();
    const GameServerLoad load{.processorShare = static_cast<f32>(processor - s_processor) / CLOCKS_PER_SEC / seconds,
                              .ticksPerSecond = static_cast<f32>(s_steps) / seconds};
    s_since = nowMs;
    s_steps = 0;
    s_processor = processor;
    for (const auto& player : realm.players.GetAll())
        if (player->session) player->session->Say(load);
}

static void WarnOfLosses(CRealm& realm, u32 nowMs) {
    constexpr u32 INTERVAL_MS = 60'000;
    static const TState<std::optional<u32>> s_lastWarning;
    std::optional<u32>& lastMs = s_lastWarning[realm];
    if (!realm.accounts.HasFailed() || (lastMs && nowMs - *lastMs < INTERVAL_MS)) return;
    lastMs = nowMs;
    for (const auto& player : realm.players.GetAll())
        if (player->agent) TellPlayer(*player, TEXT_NOT_SAVED);
}

static const CGameModule s_connection({MsgReceive<OnPing>()}, {.step = TellLoad});
static const CGameModule s_disk({}, {.step = WarnOfLosses});
