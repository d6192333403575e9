/*
 * Ties a player's connection to his Player and calls the modules' hooks as it comes and goes.
 * OnConnect links the two, OnReady runs enter, and Detach runs leave and unlinks them, noting when
 * he went.
 */
#include "Realm/Game/GameSession.h"

#include "Base/ExeTime.h"
#include "Net/GameWire.h"
#include "Realm/Realm.h"

namespace {

struct Modules {
    CMsgChannel channel;
    std::vector<GameHooks> hooks;
};
Modules& GetModules() {
    // Made at the first call, since modules in other files register before main, in an order
    // nobody can rely on.
    static Modules s_modules;
    return s_modules;
}

}  // namespace

CGameModule::CGameModule(std::initializer_list<MsgDefinition> receives, const GameHooks& hooks) {
    GetModules().channel.Register({}, receives);
    GetModules().hooks.push_back(hooks);
}

std::span<const GameHooks> GameGetHooks() {
    return GetModules().hooks;
}

void CGameSession::Step(CRealm& realm, u32 nowMs) {
    GameCall(&GameHooks::step, realm, nowMs);
}

CGameSession::CGameSession(CRealm* realm)
    : CMsgSession(GetModules().channel, realm->key, realm->wireHash), m_realm(realm) {}

CGameSession::~CGameSession() {
    if (m_player) Detach();
}

void CGameSession::Detach() {
    // First, while the hooks can still reach the player.
    GameCall(&GameHooks::leave, *this);
    m_player->session = nullptr;
    m_player->goneSince = ExeTimeGetMs();
    m_player = nullptr;
}

u32 CGameSession::OnConnect(const MsgHello& hello) {
    m_player = m_realm->players.Arrive(hello.key);
    if (!m_player) return NET_ERR_GAME_ENDED;
    m_player->session = this;
    return NET_SUCCESS;
}

void CGameSession::OnReady() {
    GameCall(&GameHooks::enter, *this);
}

void CGameSession::Leave(u32 reason) {
    Say(GameEnd{.reason = reason});
    Detach();
    End();
}
