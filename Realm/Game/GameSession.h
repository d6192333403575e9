#pragma once
#include "Realm/Game/Players.h"
#include "Realm/MsgSession.h"

// A player's connection to the game server. Each module of the game has a file of its own beside this one, which
// registers its messages:
//
//   static void OnWalk(CGameSession& session, const AgentWalk& walk) { ...; session.Say(AgentMoves{...}); }
//   static const CGameModule s_module({MsgReceive<OnWalk>()}, {.enter = SendAgents});
//
// What a message asks for is the player's wish and no more: the handler checks every value in it. Most wishes count
// only from a player who stands in his map: see GameReceive in Zone.h. A module adds to the others without a change in
// their files:
//
//   people, things, maps, files of its own    World.h
//   what people do for players                Services.h
//   what one can say to them                  Talk.h
//   things in the land that can be used       Gadgets.h
//   what players win, also while cut off      MemberGain in Members.h
//   what it remembers for a while             State.h
//   what players have to know while it holds  Facts.h
//   what it keeps with an account             Realm/Notes.h

class CFacts;
class CRealm;
class CZone;
struct Agent;

struct GameHooks {
    void (*enter)(CGameSession& session) = nullptr;    // the player can hear us now
    void (*leave)(CGameSession& session) = nullptr;    // or his connection has broken
    void (*step)(CRealm& realm, u32 nowMs) = nullptr;  // many times a second

    void (*begin)(CZone& zone) = nullptr;                 // a copy of a map has its people, but no player yet
    void (*pass)(CZone& zone, f32 seconds) = nullptr;     // its time goes on, in small steps
    void (*live)(Player& player) = nullptr;               // the same, for each who is alive in it
    void (*arrive)(Player& player) = nullptr;             // he stands in it, and knows who is in his party
    void (*fall)(Agent& agent, Agent& slayer) = nullptr;  // it has just died
    void (*show)(CGameSession& session, const Agent& agent) = nullptr;  // to whoever hasn't seen it yet
    void (*part)(Player& player) = nullptr;  // he isn't here, and won't come back to this game
    void (*hold)(CFacts& facts) = nullptr;   // lists what a player has to know now
};
struct CGameModule {
    CGameModule(std::initializer_list<MsgDefinition> receives, const GameHooks& hooks = {});
};

std::span<const GameHooks> GameGetHooks();

// In all modules: GameCall(&GameHooks::arrive, player);
template <class... Args>
void GameCall(void (*GameHooks::*hook)(Args...), std::type_identity_t<Args>... args) {
    for (const GameHooks& hooks : GameGetHooks())
        if (hooks.*hook) (hooks.*hook)(args...);
}

class CGameSession : public CMsgSession {
public:
    explicit CGameSession(CRealm* realm);
    ~CGameSession() override;
    bool IsKnown() const override { return m_player; }

    CRealm& GetRealm() { return *m_realm; }
    Player& GetPlayer() { return *m_player; }
    void Leave(u32 reason = 0);  // an ENetResult; the game goes on without him

    static void Step(CRealm& realm, u32 nowMs);

private:
    void Detach();
    u32 OnConnect(const MsgHello& hello) override;
    void OnReady() override;
    void* GetHandlerArgument() override { return this; }

    CRealm* m_realm;
    Player* m_player = nullptr;
};
