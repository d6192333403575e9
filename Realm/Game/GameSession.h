#pragma once
#include "Realm/Game/Players.h"
#include "Realm/MsgSession.h"

// A player's connection to the game server. Each module of the game has a file of its own beside this one, which
// registers its messages:
//
//   static void OnWalk(CGameSession& session, const AgentWalk& walk) { ...; session.Say(AgentMoves{...}); }
//   static const CGameModule s_module({MsgReceive<OnWalk>()}, {.enter = SendAgents});
//
// What a message asks for is the player's wish and no more: the handler checks every value in it.

class CRealm;

struct GameHooks {
    void (*enter)(CGameSession& session) = nullptr;    // the player can hear us now
    void (*leave)(CGameSession& session) = nullptr;    // or his connection has broken
    void (*step)(CRealm& realm, u32 nowMs) = nullptr;  // many times a second
};
struct CGameModule {
    CGameModule(std::initializer_list<MsgDefinition> receives, const GameHooks& hooks = {});
};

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
