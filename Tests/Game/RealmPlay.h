#pragma once
#include <gtest/gtest.h>

#include <filesystem>

#include "Game/Char/CharAskWire.h"
#include "Game/Mission/MissionWire.h"
#include "Platform/PlatBase.h"
#include "Realm/Auth/AuthSession.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Minds.h"
#include "Realm/Game/Walking.h"
#include "Realm/Realm.h"

// Players of a realm without clients and without sockets. What they ask for is done when the call returns, and time
// passes only when the test says so. All ground is open.

inline std::u16string GetSampleWorld() {
    const auto program = std::filesystem::read_symlink("/proc/self/exe");
    return PlatPathFromNative((program.parent_path() / "../../../Content/World").string());
}
inline void LoadSampleWorld(CRealm& realm, const std::string& accountsPath = {}) {
    EXPECT_TRUE(realm.LoadWorld(GetSampleWorld().c_str(), PlatPathFromNative(accountsPath).c_str()));
}
inline void RemoveAccounts(const std::string& path) {
    for (const char* ending : {"", ".lock", ".copy", ".damaged"})
        std::filesystem::remove(path + ending);
}

// One end of a connection, the other one is the realm's session.
class CTestConnection {
public:
    CTestConnection() = default;
    CTestConnection(CTestConnection&&) = default;
    virtual ~CTestConnection() = default;

    // False: the realm has cut it.
    bool AskBytes(std::span<const u8> plain) {
        TArray<u8> wire;
        m_cipher->Encipher(&wire, plain);
        m_session->BeginStep();
        return m_session->Receive(wire.Span()) != SESSION_END;
    }
    template <class Record>
    void Ask(const Record& record) {
        TArray<u8> plain;
        MsgEncode(&plain, Record::FIELDS, &record, sizeof record);
        EXPECT_TRUE(AskBytes(plain.Span()));
    }
    // Whether this very message has come since the last Forget.
    template <class Record>
    bool HasHeard(const Record& record) {
        Listen();
        TArray<u8> bytes;
        MsgEncode(&bytes, Record::FIELDS, &record, sizeof record);
        return !std::ranges::search(m_heard, bytes).empty();
    }
    void Forget() { TakeHeard(); }
    TArray<u8> TakeHeard() {
        Listen();
        return std::exchange(m_heard, {});
    }

protected:
    virtual void AwaitNews() {}  // that comes without having been asked for
    bool IsSealed() const { return m_cipher != nullptr; }
    template <class Hello>
    void Connect(CRealm& realm, u8 protocol, const Hello& hello) {
        const auto bytesOf = [](const auto& record) {
            return std::span(reinterpret_cast<const u8*>(&record), sizeof record);
        };
        CMsgAgreement agreement;
        m_cipher = std::make_unique<CMsgCipher>();
        m_session = realm.Create(protocol);
        m_session->Receive(bytesOf(agreement.Ask(protocol)));
        TArray<u8> reply;
        m_session->Send(&reply);
        EXPECT_TRUE(agreement.Agree(PlatCurveGetPublic(realm.key),
                                    *reinterpret_cast<const MsgConnectReply*>(reply.Data()), m_cipher.get()));
        AskBytes(bytesOf(hello));
        m_heard.Truncate(0);
    }

    std::unique_ptr<CSession> m_session;

private:
    void Listen() {
        AwaitNews();
        TArray<u8> wire;
        m_session->Send(&wire);
        EXPECT_EQ(m_cipher->Decipher(&m_heard, wire.Span()), wire.Count());
    }

    std::unique_ptr<CMsgCipher> m_cipher;
    TArray<u8> m_heard;
};

// Somebody who has logged in at the account server.
class CTestLogin : public CTestConnection {
public:
    CTestLogin(CRealm& realm, Account& account) {
        Connect(realm, CONNECT_AUTH, MsgHello{.programId = 0, .build = 0, .wireHash = realm.wireHash, .key = {}});
        static_cast<CAuthSession&>(*m_session).SetAccount(&account);
    }
};

class CTestPlayer : public CTestConnection {
public:
    // One of Anna's characters, or else a copy of the first one on an account of its own.
    CTestPlayer(CRealm& realm, const char16_t* name, u32 mapId) : m_realm(realm) {
        Account* account = realm.accounts.FindByCharacter(name);
        if (!account) {
            account = &realm.accounts.Add(name);
            account->characters.push_back({name, realm.accounts.Find(u"anna@example.org")->characters[0].summary});
        }
        m_account = account;
        Connect(realm.players.Admit(*account, name, mapId).key);
    }
    // Who is awaited after a restart.
    CTestPlayer(CRealm& realm, const char16_t* name) : m_realm(realm), m_account(realm.accounts.FindByCharacter(name)) {
        ComeBack();
    }

    Account* GetAccount() const { return m_account; }
    Player& operator*() { return static_cast<CGameSession&>(*m_session).GetPlayer(); }
    Player* operator->() { return &**this; }
    bool IsPlaying() const { return m_session->IsKnown(); }  // else the realm has sent him away
    Inventory& GetInventory() { return (*this)->sheet.inventory; }

    void Pass(f32 seconds) {
        for (constexpr f32 STEP = 0.05f; seconds > 0; seconds -= STEP)
            MindsStep(*(*this)->zone, STEP);
    }
    void FollowTravel() { Return(m_realm.players.Find(*m_account)->key); }
    void Return(GameKey key) { Connect(key); }
    void CutOff() { (*this)->session->Leave(); }
    void ComeBack() {  // after that
        GameKey& key = m_realm.players.Find(*m_account)->key;
        Return(key = MakeKey());
    }

    Agent& Find(std::u16string_view person) {
        for (auto& [id, agent] : (*this)->zone->agents)
            if (agent.person && agent.person->key == person && agent.IsAlive()) return agent;
        std::abort();
    }
    void TalkTo(std::u16string_view person) {
        WalkPlace(*(*this)->agent, Find(person).point + Coord2f{50, 0});
        Ask(CharAskInteract{.agentId = Find(person).id});
    }
    u32 GetItemId(std::u16string_view key) {  // the first of its kind, 0 none
        for (const Place& place : GetInventory().GetPlaces())
            if (const ItemPtr& item = GetInventory().At(place); item && item->kind.key == key) return item->id;
        return 0;
    }
    u32 Count(std::u16string_view key) { return GetInventory().Count(*m_realm.world.FindItem(key)); }

private:
    void AwaitNews() override {
        if (IsPlaying() && (*this)->zone) FactsTell(*(*this)->zone);
    }
    void Connect(GameKey key) {
        CTestConnection::Connect(m_realm, CONNECT_GAME,
                                 MsgHello{.programId = 0, .build = 0, .wireHash = m_realm.wireHash, .key = key});
        Ask(MissionCmdMapLoaded{.isLoaded = 1});
    }

    CRealm& m_realm;
    Account* m_account;
};
