#include "Net/FileCli/FileCliInternal.h"
#include "Net/FileRealm.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/Msg/MsgConnect.h"
#include "Net/Msg/PortalXml.h"
#include "Net/MsgConn.h"
#include "Net/NetCharacter.h"
#include "Net/NetGame.h"
#include "Net/NetLogin.h"
#include "Net/RealmTest.h"
#include "Platform/PlatNet.h"
#include "Realm/Portal.h"

namespace {

constexpr const char16_t* ANNA = u"anna@example.org";
constexpr const char16_t* PASSWORD = u"secret7";

// Stands between client and realm, passes on what both say, and writes it down. It can change a byte on the way.
class CRelay {
public:
    explicit CRelay(u16 realmPort) : m_realmPort(realmPort) {
        m_listener = PlatTcpListen({LOCAL_HOST, 0}, 16, &m_port);
        m_thread = std::thread([this] {
            while (!m_isEnding)
                Run();
        });
        char16_t address[32];
        StrPrintf(address, u"127.0.0.1:%u", u32{m_port});
        NetSetAuthServer(address);
    }
    ~CRelay() {
        m_isEnding = true;
        m_thread.join();
        for (const Pair& pair : m_pairs)
            Close(pair);
        PlatTcpClose(m_listener);
    }
    u16 GetPort() const { return m_port; }
    void SendTo(u16 port) { m_realmPort = port; }  // those who call from now on
    bool HasHeardTicket(CAccounts& accounts) {     // accounts know only the digest
        const std::lock_guard lock(m_lock);
        GameKey key;
        for (std::size_t at = 0; at + sizeof key <= m_heard.size(); ++at) {
            std::memcpy(&key, &m_heard[at], sizeof key);
            if (accounts.FindByTicket(key)) return true;
        }
        return false;
    }
    bool HasHeard(std::span<const u8> bytes) {
        const std::lock_guard lock(m_lock);
        return !std::ranges::search(m_heard, bytes).empty();
    }
    std::size_t GetHeardBytes() {
        const std::lock_guard lock(m_lock);
        return m_heard.size();
    }
    // The byte so far into what the client says, or the server, on the next connection of this kind.
    void ChangeByte(u8 kind, bool isServers, u32 at) {
        m_kind = kind;
        m_isServers = isServers;
        m_changeAt = at;
    }
    bool HasChanged() const { return m_changeAt == NEVER; }

private:
    static constexpr u32 LOCAL_HOST = 0x7F000001;
    static constexpr u32 NEVER = ~0u;
    struct Pair {
        int client, server;
        u8 kind = 0;
        u32 said[2] = {};
    };

    static void Close(const Pair& pair) {
        PlatTcpClose(pair.client);
        PlatTcpClose(pair.server);
    }
    void Run() {
        std::vector<PlatTcpReady> tcps = {{m_listener, false}};
        for (const Pair& pair : m_pairs)
            tcps.insert(tcps.end(), {{pair.client, false}, {pair.server, false}});
        PlatTcpWaitForAny(tcps, 5);
        for (std::size_t i = m_pairs.size(); i--;) {
            const bool isOver = (tcps[2 * i + 1].canReceive && !PassOn(m_pairs[i], false)) ||
                                (tcps[2 * i + 2].canReceive && !PassOn(m_pairs[i], true));
            if (!isOver) continue;
            Close(m_pairs[i]);
            m_pairs.erase(m_pairs.begin() + static_cast<std::ptrdiff_t>(i));
        }
        int client;
        while (PlatTcpAccept(m_listener, &client) == PLAT_TCP_DONE)
            m_pairs.push_back({client, PlatTcpConnect({LOCAL_HOST, m_realmPort}, 5000)});
    }
    bool PassOn(Pair& pair, bool isServers) {
        u8 buffer[4096];
        u32 bytes;
        if (PlatTcpReceiveSome(isServers ? pair.server : pair.client, buffer, &bytes) != PLAT_TCP_DONE) return false;
        if (!isServers && !pair.said[0]) pair.kind = buffer[0];
        const u32 changeAt = m_changeAt - pair.said[isServers];
        pair.said[isServers] += bytes;
        if (pair.kind == m_kind && isServers == m_isServers && m_changeAt != NEVER && changeAt < bytes) {
            buffer[changeAt] ^= 0x10;
            m_changeAt = NEVER;
        }
        {
            const std::lock_guard lock(m_lock);
            m_heard.insert(m_heard.end(), buffer, buffer + bytes);
        }
        return PlatTcpSendAll(isServers ? pair.client : pair.server, {buffer, bytes}) == PLAT_TCP_DONE;
    }

    std::atomic<u16> m_realmPort;
    int m_listener;
    u16 m_port;
    std::vector<Pair> m_pairs;
    std::mutex m_lock;
    Bytes m_heard;  // guarded by it
    std::atomic<u8> m_kind{0};
    std::atomic<bool> m_isServers{false};
    std::atomic<u32> m_changeAt{NEVER};
    std::atomic<bool> m_isEnding{false};
    std::thread m_thread;
};

template <class T>
std::span<const u8> BytesOf(const T& value) {
    return {reinterpret_cast<const u8*>(&value), sizeof value};
}

u32 LogIn(CTestClient& client) {
    client.Do([] { NetGameClientPortalLogin(ANNA, PASSWORD, nullptr); });
    return client.Wait<NetLogin>(NET_EVENT_LOGIN).result;
}

}  // namespace

TEST(Relay, LearnsNothing) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        realm.accounts.Add(ANNA).characters = {{u"Anna Of The Tarn", {1, 2, 3}}};
        realm.Start();
        CRelay relay(realm.port);
        realm.port = relay.GetPort();  // which it tells the client for the game
        CTestClient client;
        EXPECT_EQ(LogIn(client), u32{NET_SUCCESS});
        client.Do([] { NetGameClientCharacterPlay(u"Anna Of The Tarn"); });
        client.Do([] { NetGameClientGameRequest({.kind = NET_GAME_RETURN_POINT}); });
        const NetGameGranted granted = client.Wait<NetGameGranted>(NET_EVENT_GAME_GRANTED);
        client.Do([&] { GcConnect(granted.server, BytesOf(granted.key)); });
        EXPECT_EQ(client.Wait<NetGameConnected>(NET_EVENT_GAME_CONNECTED).result, u32{NET_SUCCESS});

        EXPECT_GT(relay.GetHeardBytes(), 1000u);
        const auto hasHeardText = [&](std::u16string_view text) {
            const Bytes narrow(text.begin(), text.end());
            return relay.HasHeard(narrow) ||
                   relay.HasHeard({reinterpret_cast<const u8*>(text.data()), text.size() * sizeof text[0]});
        };
        EXPECT_TRUE(relay.HasHeard(BytesOf(MSG_REPLY_MARK)));
        for (const char16_t* secret : {ANNA, PASSWORD, u"Anna Of"})
            EXPECT_FALSE(hasHeardText(secret));
        EXPECT_FALSE(relay.HasHeard(BytesOf(granted.key)));
        EXPECT_FALSE(relay.HasHeardTicket(realm.accounts));
        EXPECT_FALSE(relay.HasHeard(BytesOf(realm.accounts.Find(ANNA)->key)));
    }()));
}

TEST(Relay, CanChangeNothing) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        realm.accounts.Add(ANNA);
        realm.Start();
        CRelay relay(realm.port);
        CTestClient client;
        EXPECT_EQ(LogIn(client), u32{NET_SUCCESS});
        const struct {
            u8 kind;
            bool isServers;
            std::vector<u32> places;
        } CASES[] = {
            {CONNECT_AUTH, false, {4, 99, 110, 200}},
            {CONNECT_AUTH, true, {3, 67, 99, 104, 130}},
            {CONNECT_PORTAL, false, {4, 99, 110, 150}},
            {CONNECT_PORTAL, true, {3, 67, 99, 104, 130}},
        };
        for (const auto& row : CASES)
            for (const u32 at : row.places) {
                client.Do([&] {
                    NetGameClientLogout();
                    MsgConnClose(MSG_CHANNEL_AUTH);
                    relay.ChangeByte(row.kind, row.isServers, at);
                });
                EXPECT_NE(LogIn(client), u32{NET_SUCCESS}) << row.kind << " " << row.isServers << " " << at;
                EXPECT_TRUE(relay.HasChanged());
                EXPECT_EQ(LogIn(client), u32{NET_SUCCESS});
            }
    }()));
}

namespace {

constexpr u32 FILE_IDS[] = {5000};

void FillArchive(const std::u16string& path, const Bytes& content) {
    CTestArchive(path).Write(FILE_IDS[0], 0, content);
}

// Answers what the client's archive has then.
Bytes Fetch(const CTestArchive& client, EFileCliState expected) {
    g_fcPauseMs = 1;
    FcStart(client.file, nullptr, false);
    FcRequestFiles(FILE_IDS, 1);
    FcProgress progress;
    EXPECT_EQ(WaitForFiles(&progress), expected);
    FcStop();
    return client.Read(FILE_IDS[0], 0);
}

}  // namespace

TEST(Relay, CanChangeNoFile) {
    EXPECT_RUN(([] {
        const CTestFolder folder;
        const Bytes content = MakeNoise(1, 100'000);
        FillArchive(folder.In("server.snapshot"), content);
        CFileRealm realm;
        realm.files.AddArchive(folder.In("server.snapshot").c_str());
        realm.Start();
        CRelay relay(realm.GetPort());
        RunClient([&] {
            u32 run = 0;
            for (const bool isServers : {false, true})
                for (const u32 at : {3, 50, 99, 110, 150, 50'000}) {
                    if (!isServers && at > 1000) continue;  // the client says less
                    relay.ChangeByte(CONNECT_FILE, isServers, at);
                    const CTestArchive client(folder.In(std::to_string(++run).c_str()));
                    EXPECT_TRUE(Fetch(client, FILECLI_STATE_DONE) == content) << isServers << " " << at;
                    EXPECT_TRUE(relay.HasChanged());
                }
        });
        EXPECT_FALSE(relay.HasHeard(std::span(content).first(16)));
    }()));
}

TEST(Relay, CantSwapAFile) {
    EXPECT_RUN(([] {
        const CTestFolder folder;
        const Bytes content = MakeNoise(1, 5000), other = MakeNoise(2, 5000);
        FillArchive(folder.In("server.snapshot"), content);
        FillArchive(folder.In("other.snapshot"), other);
        CFileRealm impostor, realm;
        impostor.key = PlatCurveMakeSecret();
        impostor.files.AddArchive(folder.In("other.snapshot").c_str());
        realm.files.AddArchive(folder.In("server.snapshot").c_str());
        impostor.Start();
        realm.Start();
        CRelay relay(impostor.GetPort());
        RunClient([&] {
            const CTestArchive client(folder.In("client.dat"));
            EXPECT_TRUE(Fetch(client, FILECLI_STATE_CONNECT_FAILURE).empty());
            EXPECT_GT(impostor.connections, 0u);
            relay.SendTo(realm.GetPort());
            EXPECT_TRUE(Fetch(client, FILECLI_STATE_DONE) == content);
        });
    }()));
}

TEST(Relay, RepeatsALoginInVain) {
    const PlatCurveKey realm = PlatCurveMakeSecret();
    CAccounts accounts;
    CMsgAgreement client;
    const MsgConnect connect = client.Ask(CONNECT_PORTAL);
    const auto begin = [&](CPortalSession& session, TArray<u8>* reply) {
        EXPECT_EQ(session.Receive(BytesOf(connect)), sizeof connect);
        session.Send(reply);
        EXPECT_EQ(reply->Count(), sizeof(MsgConnectReply));
    };
    CPortalSession session(&accounts, realm), repeated(&accounts, realm);
    TArray<u8> reply, question, answer;
    begin(session, &reply);
    CMsgCipher cipher;
    ASSERT_TRUE(client.Agree(PlatCurveGetPublic(realm), *reinterpret_cast<MsgConnectReply*>(reply.Data()), &cipher));
    const std::string text = XmlWrite({{"Login", {{"name", "anna@example.org"}, {"password", "secret7"}}}});
    cipher.Encipher(&question, {reinterpret_cast<const u8*>(text.c_str()), text.size() + 1});
    EXPECT_EQ(session.Receive(question.Span()), question.Count());
    while (answer.IsEmpty())
        session.Send(&answer);
    const GameKey ticket = accounts.Find(ANNA)->ticketDigest;
    EXPECT_FALSE(ticket.IsNone());

    reply.Truncate(0);
    begin(repeated, &reply);
    EXPECT_EQ(repeated.Receive(question.Span()), SESSION_END);
    EXPECT_FALSE(repeated.IsBusy());
    EXPECT_EQ(accounts.Find(ANNA)->ticketDigest, ticket);
}

// Somebody else listens where the realm should be: it hears nothing that it could use, and can't answer.
TEST(Relay, CantStandInForTheRealm) {
    EXPECT_RUN(([] {
        CTestRealm impostor;
        impostor.accounts.Add(ANNA);
        impostor.key = PlatCurveMakeSecret();
        impostor.Start();
        CTestClient client;
        EXPECT_NE(LogIn(client), u32{NET_SUCCESS});
        EXPECT_TRUE(impostor.accounts.Find(ANNA)->ticketDigest.IsNone());
    }()));
}
