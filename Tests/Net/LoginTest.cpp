/*
 * Plays the client's way through login, accounts and games against a realm that runs in the same
 * process. A test prepares the realm, starts it, hands requests to the client with Do and takes
 * the resulting events with Wait. A login comes first, then a character is played, and after that
 * a game can be requested and connected to with the key that was granted. Some tests put in
 * another session through makeSession or talk over a bare TCP connection. The last one records
 * such a run and plays it back without a realm.
 */
#include "Net/NetLogin.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include "Net/AuthWire.h"
#include "Net/FileRealm.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/Msg/MsgConnect.h"
#include "Net/NetCharacter.h"
#include "Net/NetDiag.h"
#include "Net/NetFriend.h"
#include "Net/NetGame.h"
#include "Net/NetInternal.h"
#include "Net/RealmTest.h"
#include "Platform/PlatFile.h"
#include "Platform/PlatStore.h"
#include "Realm/Page.h"
#include "Realm/Portal.h"

namespace {

// Differs in its capitals from the address that AddAnna files the account under, so a login with
// it also shows that case doesn't count.
constexpr const char16_t* ANNA = u"Anna@Example.org";
constexpr const char16_t* PASSWORD = u"secret7";
constexpr const char16_t* HEROINE = u"Anna Of The Tarn";

// The account gets no password here, so the first login settles it. Of its two characters the
// first has a summary of three bytes and can be played, while the second must be renamed. Callers
// add it before the realm starts.
void AddAnna(CRealm& realm) {
    const char16_t* const email = u"anna@example.org";
    Account& account = realm.accounts.Add(email);
    account.characters = {{HEROINE, {1, 2, 3}}, {u"Other", {}, NET_ERR_RENAME_CHARACTER}};
}

// The lambda copies the two pointers, not the text, so callers pass literals or constants. A
// refusal is returned like a success; a test with two logins under way waits for their events
// itself.
NetLogin LogIn(CTestClient& client, const char16_t* name = ANNA, const char16_t* password = PASSWORD) {
    client.Do([=] { NetGameClientPortalLogin(name, password, nullptr); });
    return client.Wait<NetLogin>(NET_EVENT_LOGIN);
}

// Asks for a game and connects with the key from the grant. A character must have been played
// first. The grant is handed out as well, since callers look at its map or try its key a second
// time.
NetGameConnected EnterGame(CTestClient& client, NetGameGranted* granted) {
    client.Do([] { NetGameClientGameRequest({.kind = NET_GAME_RETURN_POINT}); });
    *granted = client.Wait<NetGameGranted>(NET_EVENT_GAME_GRANTED);
    EXPECT_EQ(granted->result, u32{NET_SUCCESS});
    client.Do([&] { GcConnect(granted->server, {reinterpret_cast<const u8*>(&granted->key), sizeof granted->key}); });
    return client.Wait<NetGameConnected>(NET_EVENT_GAME_CONNECTED);
}

// Of client and realm: those that hold a small message back until the last one's receipt has come.
u32 CountSlowConnections() {
    // Client and realm share the process, so a walk over the first 256 descriptors meets both ends
    // of their connections.
    u32 slow = 0;
    for (int file = 0; file < 256; ++file) {
        sockaddr_in peer;
        socklen_t peerBytes = sizeof peer;
        int noDelay;
        socklen_t bytes = sizeof noDelay;
        // Files, listening sockets and free descriptors have no peer and are passed over, as are
        // peers that aren't IPv4.
        if (getpeername(file, reinterpret_cast<sockaddr*>(&peer), &peerBytes) || peer.sin_family != AF_INET) continue;
        slow += !getsockopt(file, IPPROTO_TCP, TCP_NODELAY, &noDelay, &bytes) && !noDelay;
    }
    return slow;
}

// Answers whatever it hears with 5000 bytes of noise. The flag keeps it silent until something has
// come and is cleared after the answer, so that the noise doesn't become an endless stream. The
// seed is fixed, so the bytes are the same in each run.
struct CNoiseSession : CSession {
    std::size_t Receive(std::span<const u8> bytes) override {
        hasHeard = true;
        return bytes.size();
    }
    void Send(TArray<u8>* out) override {
        if (hasHeard) out->Append(MakeNoise(1, 5000));
        hasHeard = false;
    }
    bool hasHeard = false;
};

}  // namespace

TEST(Login, LeadsIntoTheGame) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        AddAnna(realm);
        realm.SetMotd({'[', 'A', ']'});
        realm.Start();
        CTestClient client;
        EXPECT_EQ(client.Wait<u32>(NET_EVENT_AUTH_CONNECTION), 1u);
        EXPECT_EQ(client.Wait<i32>(NET_EVENT_AUTH_TERRITORY), TERRITORY_AMERICA);

        client.Do([] { NetGameClientPortalLogin(ANNA, PASSWORD, nullptr); });
        EXPECT_EQ(client.Wait<u32>(NET_EVENT_EMAIL_STATUS), 0u);
        const NetLogin login = client.Wait<NetLogin>(NET_EVENT_LOGIN);
        EXPECT_EQ(login.result, u32{NET_SUCCESS});
        EXPECT_EQ(std::u16string(login.accountName), ANNA);  // as it was typed
        // AddAnna's two characters have the places 0 and 1, so 2 is past the end. Before a game
        // has been granted, a character's game key is the key of the login itself.
        client.Do([&] {
            CharacterInfo info;
            EXPECT_TRUE(NetGameClientCharacterEnum(1, &info));
            EXPECT_EQ(info.status, u32{NET_ERR_RENAME_CHARACTER});
            EXPECT_FALSE(NetGameClientCharacterEnum(2, &info));
            EXPECT_TRUE(NetGameClientCharacterGetSummary(HEROINE, &info));
            EXPECT_EQ(info.summaryBytes, 3u);
            EXPECT_EQ(info.gameKey, login.loginKey);
            EXPECT_EQ(NetGameClientGetHomeTerritory(), TERRITORY_AMERICA);
            // No game has been entered yet; the same question gives TERRITORY_AMERICA after
            // EnterGame below.
            EXPECT_EQ(NetGameClientGetTerritory(), TERRITORIES);
            EXPECT_TRUE(NetGameClientIsAuthConnected());
            NetGameClientCharacterPlay(HEROINE);
        });
        EXPECT_EQ(client.Wait<NetCharacterPlayed>(NET_EVENT_CHARACTER_PLAYED).result, u32{NET_SUCCESS});

        NetGameGranted granted;
        EXPECT_EQ(EnterGame(client, &granted).result, u32{NET_SUCCESS});
        EXPECT_EQ(granted.mapId, 0u);
        client.Do([] { EXPECT_EQ(NetGameClientGetTerritory(), TERRITORY_AMERICA); });

        // Ping and traffic are known after a while.
        u32 latest = 0, average = 0, received = 0;
        // Asks up to 200 times, 20 ms apart, so for at least 4 seconds before it gives up, and
        // stops at the first rate above 0. The flush keeps messages going out meanwhile.
        for (u32 i = 0; i < 200 && !received; ++i) {
            ExeSleep(20);
            client.Do([&] {
                GcFlushMessages(16);
                NetGetPing(&latest, &average);
                received = MsgPerfGetRate(0);
            });
        }
        EXPECT_GT(received, 0u);
        EXPECT_LE(latest, 5000u);

        EXPECT_EQ(CountSlowConnections(), 0u);

        // A key opens one connection.
        client.Do([&] { GcConnect(granted.server, {reinterpret_cast<const u8*>(&granted.key), sizeof granted.key}); });
        EXPECT_EQ(client.Wait<NetGameConnected>(NET_EVENT_GAME_CONNECTED).result, u32{NET_ERR_GAME_ENDED});

        EXPECT_EQ(EnterGame(client, &granted).result, u32{NET_SUCCESS});
        client.Do([] { NetGameClientGameLeave(); });
        // Leaving by one's own wish is reported as a lost game too, with NET_CANCELLED; a
        // connection that breaks gives NET_ERR_NO_SERVER, as OutlivesItsConnection checks.
        EXPECT_EQ(client.Wait<NetGameLost>(NET_EVENT_GAME_LOST).reason, u32{NET_CANCELLED});

        client.Do([] { NetGameClientLogout(); });
        EXPECT_EQ(LogIn(client).result, u32{NET_SUCCESS});
        client.Do([] {
            CharacterInfo info;
            EXPECT_TRUE(NetGameClientCharacterGetSummary(nullptr, &info)) << "who played last is chosen";
            EXPECT_EQ(std::u16string(info.characterName), HEROINE);
        });
    }()));
}

TEST(Login, IsRefusedWithItsReason) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        AddAnna(realm);
        realm.Start();
        CTestClient client;
        EXPECT_EQ(LogIn(client, ANNA, u"secret8").result, u32{NET_SUCCESS});  // the first password counts
        client.Do([] {
            NetGameClientLogout();
            CharacterInfo info;
            EXPECT_FALSE(NetGameClientCharacterEnum(0, &info));
        });
        // PASSWORD is the wrong one here, as secret8 came first. A wrong password and an address
        // that is none get the same answer, which so doesn't tell which of the two was at fault.
        EXPECT_EQ(LogIn(client, ANNA, PASSWORD).result, u32{NET_ERR_ACCOUNT_UNKNOWN});
        EXPECT_EQ(LogIn(client, u"no address", PASSWORD).result, u32{NET_ERR_ACCOUNT_UNKNOWN});
        client.Do([] { NetGameClientCharacterPlay(HEROINE); });
        EXPECT_EQ(client.Wait<NetCharacterPlayed>(NET_EVENT_CHARACTER_PLAYED).result, u32{NET_ERR_LOGIN_AGAIN});

        // Both calls run in one go on the client, so the second finds the first still under way
        // and is refused. Its event comes first; the first login then ends by the cancel, and the
        // client can log in again.
        client.Do([] {
            NetGameClientPortalLogin(ANNA, u"secret8", nullptr);
            NetGameClientPortalLogin(ANNA, u"secret8", nullptr);
        });
        EXPECT_EQ(client.Wait<NetLogin>(NET_EVENT_LOGIN).result, u32{NET_ERR_TRANSACTION_IN_PROGRESS});
        client.Do([] { NetGameClientCancel(NET_REQUEST_LOGIN); });
        EXPECT_EQ(client.Wait<NetLogin>(NET_EVENT_LOGIN).result, u32{NET_CANCELLED});
        EXPECT_EQ(LogIn(client, ANNA, u"secret8").result, u32{NET_SUCCESS});
    }()));
}

TEST(Login, FindsNoOldGameAndComesAgainAtOnce) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        AddAnna(realm);
        realm.Start();
        CTestClient client;
        const NetLogin login = LogIn(client);
        // A character without a game carries the login's key as its game key, as the first test
        // checks. Asking for an old game by it yields NET_ERR_GAME_ENDED, not a new game.
        client.Do([&] { NetGameClientGameRequest({.kind = NET_GAME_BY_KEY, .key = login.loginKey}); });
        EXPECT_EQ(client.Wait<NetGameGranted>(NET_EVENT_GAME_GRANTED).result, u32{NET_ERR_GAME_ENDED});

        for (u32 i = 0; i < 5; ++i) {  // the portal and the account server hear of the two in any order
            client.Do([] {
                NetGameClientLogout();
                NetGameClientPortalLogin(ANNA, PASSWORD, nullptr);
            });
            EXPECT_EQ(client.Wait<NetLogin>(NET_EVENT_LOGIN).result, u32{NET_SUCCESS});
        }
    }()));
}

TEST(Login, AnotherBuildIsToldToRestart) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        AddAnna(realm);
        // One off is enough: the client keeps its own hash, the two no longer agree, and the login
        // is answered with a demand to restart.
        ++realm.wireHash;
        realm.Start();
        CTestClient client;
        EXPECT_EQ(LogIn(client).result, u32{NET_ERR_RESTART_PROGRAM});
    }()));
}

TEST(Login, OutlivesItsConnection) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        AddAnna(realm);
        realm.Start();
        CTestClient client;
        EXPECT_EQ(LogIn(client).result, u32{NET_SUCCESS});
        client.Do([] { NetGameClientCharacterPlay(HEROINE); });
        EXPECT_EQ(client.Wait<NetCharacterPlayed>(NET_EVENT_CHARACTER_PLAYED).result, u32{NET_SUCCESS});
        NetGameGranted granted;
        EXPECT_EQ(EnterGame(client, &granted).result, u32{NET_SUCCESS});

        realm.CutConnections();
        EXPECT_EQ(client.Wait<NetGameLost>(NET_EVENT_GAME_LOST).reason, u32{NET_ERR_NO_SERVER});

        // The next request logs in again by itself, and the game is still there.
        CharacterInfo info;
        // The summary is still known without a connection. Its gameKey now belongs to the running
        // game, so the request by key succeeds where FindsNoOldGameAndComesAgainAtOnce is refused.
        client.Do([&] {
            EXPECT_TRUE(NetGameClientCharacterGetSummary(nullptr, &info));
            NetGameClientGameRequest({.kind = NET_GAME_BY_KEY, .key = info.gameKey});
        });
        granted = client.Wait<NetGameGranted>(NET_EVENT_GAME_GRANTED);
        EXPECT_EQ(granted.result, u32{NET_SUCCESS});
        EXPECT_EQ(granted.mapId, 0u);
    }()));
}

TEST(Login, EndsWhenNobodyAnswersSensibly) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        realm.makeSession = [] { return std::make_unique<CNoiseSession>(); };
        realm.Start();
        CTestClient client;
        EXPECT_EQ(LogIn(client).result, u32{NET_ERR_CONNECTION});
        ExeAddress server;
        client.Do([&] {
            // The address is copied out, as the port is changed further down. No server here gets
            // as far as looking at the key, so the bytes of the address serve as one; there must
            // be at least as many as a GameKey has.
            server = *NetGetAuthServer();
            GcConnect(server, {reinterpret_cast<const u8*>(&server), sizeof(GameKey)});
        });
        EXPECT_EQ(client.Wait<NetGameConnected>(NET_EVENT_GAME_CONNECTED).result, u32{NET_ERR_NO_SERVER});

        client.Do([&] {  // nobody is there at all
            ExeAddrSetPort(1, &server);
            GcConnect(server, {reinterpret_cast<const u8*>(&server), sizeof(GameKey)});
        });
        EXPECT_EQ(client.Wait<NetGameConnected>(NET_EVENT_GAME_CONNECTED).result, u32{NET_ERR_NO_SERVER});
    }()));
}

TEST(Login, WorksWhileOthersTalkNonsense) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        AddAnna(realm);
        realm.Start();
        // Twelve callers send from 0 to 3300 bytes, 11 * 300 in the last round. With 0 bytes there
        // is no first one to set, hence the test of i further down.
        for (u32 i = 0; i < 12; ++i) {
            const int tcp = PlatTcpConnect({0x7F000001, realm.port}, 5000);
            Bytes noise = MakeNoise(i, i * 300);
            // The first byte names the kind of connection, and the rounds go through the four
            // kinds in turn: i = 1 gives CONNECT_AUTH, i = 4 CONNECT_FILE.
            constexpr u8 KINDS[] = {CONNECT_FILE, CONNECT_AUTH, CONNECT_GAME, CONNECT_PORTAL};
            if (i) noise[0] = KINDS[i % 4];
            // True for 1 and 9. A whole MsgConnect goes in front, so the noise arrives where the
            // messages after the agreement are expected.
            if (i % 8 == 1) {  // connects as it should
                const MsgConnect connect{.protocol = CONNECT_AUTH, .publicValue = {5}, .curveValue = {5}};
                noise.insert(noise.begin(), reinterpret_cast<const u8*>(&connect),
                             reinterpret_cast<const u8*>(&connect + 1));
            }
            (void)PlatTcpSendAll(tcp, noise);  // the realm may hang up before the end
            PlatTcpClose(tcp);
        }
        CTestClient client;
        EXPECT_EQ(LogIn(client).result, u32{NET_SUCCESS});
    }()));
}

TEST(Login, LeavesThePageOfHelpToBrowsers) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        const std::vector<u8> page = {'W', 'A', 'S', 'D'};
        realm.makeSession = [&page] { return std::make_unique<CPageSession>(page); };
        realm.Start();
        const int tcp = PlatTcpConnect({0x7F000001, realm.port}, 5000);
        const std::string_view question = "GET /wiki/Main_Page HTTP/1.1\r\nHost: localhost\r\n\r\n";
        EXPECT_EQ(PlatTcpSendAll(tcp, {reinterpret_cast<const u8*>(question.data()), question.size()}), PLAT_TCP_DONE);
        // Roomier than the answer, so the receive ends when the realm closes the connection and
        // not because the buffer is full; received says how much came.
        std::string answer(1000, 0);
        u32 received = 0;
        (void)PlatTcpReceiveAll(tcp, {reinterpret_cast<u8*>(answer.data()), answer.size()}, &received);  // to its end
        answer.resize(received);
        EXPECT_TRUE(answer.starts_with("HTTP/1.1 200 OK\r\n") && answer.ends_with("\r\n\r\nWASD")) << answer;
        PlatTcpClose(tcp);
    }()));
}

TEST(Login, OutlivesTheRealm) {
    EXPECT_RUN(([] {
        const CTestFolder folder;
        const std::u16string file = folder.In("Accounts.txt");
        // An optional lets the realm be destroyed and built anew in mid-test while the client
        // lives on.
        std::optional<CTestRealm> realm(std::in_place);
        // Before there are accounts, this settles the file they are kept in; the second realm
        // loads from it what the first has left.
        realm->accounts.Load(u"", file.c_str());
        AddAnna(*realm);
        // IsKeptByTheServer shows why she needs a sheet: the summary of a character who hasn't
        // played isn't kept.
        realm->accounts.FindByCharacter(HEROINE)->Find(HEROINE)->sheet = {1};  // she has played
        realm->Start();
        CTestClient client;
        EXPECT_EQ(LogIn(client).result, u32{NET_SUCCESS});
        realm.reset();
        EXPECT_EQ(client.Wait<u32>(NET_EVENT_AUTH_CONNECTION), 0u);
        constexpr u8 SETTINGS[] = {1, 2, 3}, SUMMARY[] = {4, 5, 6};
        constexpr u32 BUSY = 2, LICENCE = 25;
        // Nobody hears these now. The client holds the changes until it is connected again, while
        // the request to play, which needs an answer, fails.
        client.Do([&] {
            EXPECT_TRUE(NetGameClientSendAccountSettings(sizeof SETTINGS, SETTINGS));
            NetGameClientSendCharacterSummary(HEROINE, {}, sizeof SUMMARY, SUMMARY);
            NetGameClientFriendSetStatus(BUSY);
            NetGameClientAcceptEula(LICENCE);
            NetGameClientCharacterPlay(HEROINE);
        });
        EXPECT_EQ(client.Wait<NetCharacterPlayed>(NET_EVENT_CHARACTER_PLAYED).result, u32{NET_ERR_CONNECTION});

        realm.emplace();
        realm->accounts.Load(u"", file.c_str());
        realm->Start();
        // No login is asked for here: as after a cut connection, the request brings it along.
        client.Do([] { NetGameClientCharacterPlay(HEROINE); });
        EXPECT_EQ(client.Wait<NetCharacterPlayed>(NET_EVENT_CHARACTER_PLAYED).result, u32{NET_SUCCESS});
        NetGameGranted granted;
        EXPECT_EQ(EnterGame(client, &granted).result, u32{NET_SUCCESS});
        EXPECT_EQ(realm->accounts.FindByCharacter(HEROINE)->onlineStatus, BUSY);

        // What was changed in the meantime has come to the account.
        client.Do(NetGameClientLogout);
        // The logout clears what the client knew, so the licence, settings and summary seen now
        // come from the realm.
        EXPECT_EQ(LogIn(client).licenceVersion, LICENCE);
        client.Do([&] {
            TArray<u8> settings;
            NetGameClientGetAccountPrefData(&settings);
            EXPECT_TRUE(std::ranges::equal(settings, SETTINGS));
            CharacterInfo info;
            EXPECT_TRUE(NetGameClientCharacterGetSummary(HEROINE, &info));
            EXPECT_TRUE(std::ranges::equal(std::span(info.summary, info.summaryBytes), SUMMARY));
        });
    }()));
}

TEST(Login, WorksWhileOthersTakeAllPlaces) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        AddAnna(realm);
        realm.Start();
        std::atomic<bool> isEnding{false};
        std::atomic<u32> calls{0};
        std::thread others([&] {
            // Holds 299 silent connections: the first 299 are opened without a pause, and from the
            // 300th on the oldest is closed for each new one, with 10 ms between them. The
            // continue still counts the call, as the loop's step raises calls.
            std::deque<int> silent;
            for (; !isEnding; ++calls) {
                silent.push_back(PlatTcpConnect({0x7F000001, realm.port}, 5000));
                if (silent.size() < 300) continue;
                PlatTcpClose(silent.front());
                silent.pop_front();
                ExeSleep(10);  // so that a busy machine can log in meanwhile
            }
            for (const int tcp : silent)
                PlatTcpClose(tcp);
        });
        while (calls < 300)
            ExeSleep(1);
        CTestClient client;
        EXPECT_EQ(LogIn(client).result, u32{NET_SUCCESS});
        // Another 300 calls replace the silent connections that were open at the login, so a realm
        // that simply dropped its oldest connection would have dropped the client by now.
        const u32 before = calls;
        while (calls < before + 300)
            ExeSleep(1);
        client.Do([] { EXPECT_TRUE(NetGameClientIsAuthConnected()); });
        // Must come before join, which would otherwise wait for a loop without end.
        isEnding = true;
        others.join();
    }()));
}

TEST(Login, EndsForWhoeverAsksAndDoesNotRead) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        const Bytes noise = MakeNoise(1, 8000);
        // Makes the answers large. If each of the 1000 checks below is answered with these 8000
        // bytes, one batch asks for 8,000,000 bytes that nobody reads.
        realm.motd = noise;
        realm.Start();
        const int tcp = PlatTcpConnect({0x7F000001, realm.port}, 5000);
        const auto bytesOf = [](auto& record) { return std::span(reinterpret_cast<u8*>(&record), sizeof record); };
        CMsgAgreement agreement;
        MsgConnect connect = agreement.Ask(CONNECT_AUTH);
        EXPECT_EQ(PlatTcpSendAll(tcp, bytesOf(connect)), PLAT_TCP_DONE);
        MsgConnectReply reply;
        u32 received;
        // ASSERT leaves the lambda, since without the reply there is no cipher and the rest would
        // have nothing to go on.
        ASSERT_EQ(PlatTcpReceiveAll(tcp, bytesOf(reply), &received), PLAT_TCP_DONE);
        CMsgCipher cipher;
        ASSERT_TRUE(agreement.Agree(PlatCurveGetPublic(realm.key), reply, &cipher));
        // After the agreement comes an enciphered greeting. Its hash is the realm's own, as
        // another one is refused.
        MsgHello hello{.programId = 0, .build = 0, .wireHash = realm.wireHash, .key = {}};
        TArray<u8> greeting;
        cipher.Encipher(&greeting, bytesOf(hello));
        EXPECT_EQ(PlatTcpSendAll(tcp, greeting.Span()), PLAT_TCP_DONE);
        TArray<u8> question;
        for (u32 i = 0; i < 1000; ++i) {
            const AuthMotdCheck check{.crc = i};
            MsgEncode(&question, AuthMotdCheck::FIELDS, &check, sizeof check);
        }
        u32 asked = 0;
        // Sends the batch again and again, without receiving, until a send fails. The failing one
        // is counted too: if the third fails, asked ends at 3. A count of 1000 would mean that the
        // realm took at least 999 batches.
        for (EPlatTcp result = PLAT_TCP_DONE; result == PLAT_TCP_DONE && asked < 1000; ++asked) {
            TArray<u8> wire;
            cipher.Encipher(&wire, question.Span());
            result = PlatTcpSendAll(tcp, wire.Span());
        }
        EXPECT_LT(asked, 1000u);
        PlatTcpClose(tcp);
    }()));
}

TEST(Account, IsKeptByTheServer) {
    EXPECT_RUN(([] {
        const CTestFolder folder;
        const std::u16string file = folder.In("Accounts.txt");
        constexpr u8 SETTINGS[] = {1, 2, 3};
        GameKey friendKey;
        {
            // Client and realm end with this block, in that order, before the file is read again
            // below. So the checks at the end see what the file holds and nothing that was kept in
            // memory.
            CTestRealm realm;
            realm.accounts.Load(u"", file.c_str());
            AddAnna(realm);
            Character& heroine = *realm.accounts.FindByCharacter(HEROINE)->Find(HEROINE);
            // AddAnna gave her the same three bytes as summary that the client sends later. They
            // are emptied here, or the check at the end would pass without anything having been
            // sent.
            heroine = {HEROINE, {}, 0, {1}};  // has played
            Account& other = realm.accounts.Add(u"ben@example.org");
            other.characters = {{u"Ben Brook", {}, 0}};
            friendKey = other.key;
            // Who knows the character that gets a new name, and its game, which ends.
            Account& anna = *realm.accounts.FindByCharacter(HEROINE);
            // Three places hold the old name: a friend's entry, the guild's list of members and a
            // running game. After the rename the first two must show the new name, and the game
            // must be gone.
            other.friends = {{anna.key, CATEGORY_FRIEND, u"Annie", u"Other"}};
            realm.accounts.guilds.Found(anna, u"Other", u"Just Us", u"US");
            realm.players.Admit(anna, u"Other", 0);
            realm.Start();
            CTestClient client;
            EXPECT_EQ(LogIn(client).result, u32{NET_SUCCESS});
            client.Do([&] {
                EXPECT_TRUE(NetGameClientSendAccountSettings(sizeof SETTINGS, SETTINGS));
                NetGameClientSendCharacterSummary(HEROINE, {}, sizeof SETTINGS, SETTINGS);
                NetGameClientSendCharacterSummary(u"Other", {}, sizeof SETTINGS, SETTINGS);  // would like to be strong
                NetGameClientAcceptEula(25);
                NetGameClientCharacterRename(u"Other", u"anna");
            });
            EXPECT_EQ(client.Wait<NetCharacterRenamed>(NET_EVENT_CHARACTER_RENAMED).result, u32{NET_ERR_NAME_REFUSED});
            client.Do([] { NetGameClientCharacterRename(u"Other", u"Ben Brook"); });
            EXPECT_EQ(client.Wait<NetCharacterRenamed>(NET_EVENT_CHARACTER_RENAMED).result, u32{NET_ERR_NAME_TAKEN});
            client.Do([] {
                NetGameClientCharacterRename(u"Other", u"Another");
                NetGameClientCancel(NET_REQUEST_CHARACTER_RENAME);  // too late
            });
            // One rename, two events: the cancel is reported first, and as the request had already
            // gone out, the realm's own result follows.
            EXPECT_EQ(client.Wait<NetCharacterRenamed>(NET_EVENT_CHARACTER_RENAMED).result, u32{NET_CANCELLED});
            EXPECT_EQ(client.Wait<NetCharacterRenamed>(NET_EVENT_CHARACTER_RENAMED).result, u32{NET_SUCCESS});
            client.Do([] { NetGameClientFriendUpdate(u"Ben Brook", u"Ben", 1); });
            const NetFriendChanged added = client.Wait<NetFriendChanged>(NET_EVENT_FRIEND_CHANGED);
            EXPECT_EQ(added.user, friendKey);
            EXPECT_EQ(added.onlineStatus, 0u);

            // After a new login the client has what the realm sent, not what it remembered. The
            // friends are reported again as well, so that event is waited for once more.
            client.Do([] { NetGameClientLogout(); });
            const NetLogin login = LogIn(client);
            EXPECT_EQ(login.licenceVersion, 25u);
            client.Do([&] {
                TArray<u8> settings;
                NetGameClientGetAccountPrefData(&settings);
                EXPECT_TRUE(std::ranges::equal(settings, SETTINGS));
                CharacterInfo info;
                EXPECT_TRUE(NetGameClientCharacterGetSummary(HEROINE, &info));
                EXPECT_EQ(info.summary[2], 3);
            });
            EXPECT_EQ(client.Wait<NetFriendChanged>(NET_EVENT_FRIEND_CHANGED).user, friendKey);
            // A lone quotation mark is accepted as a friend's name, but it is kept as a curly one,
            // which the check of friendName after the reload shows.
            client.Do([&] { NetGameClientFriendRename(friendKey, u"\""); });
            EXPECT_EQ(client.Wait<NetFriendRenamed>(NET_EVENT_FRIEND_RENAMED).result, u32{NET_SUCCESS});
        }
        CAccounts accounts;
        accounts.Load(u"", file.c_str());
        Account* const account = accounts.Find(u"anna@example.org");
        ASSERT_TRUE(account);
        EXPECT_TRUE(std::ranges::equal(account->settings, SETTINGS));
        EXPECT_EQ(account->licenceVersion, 25u);
        EXPECT_TRUE(account->Find(u"Another"));
        EXPECT_TRUE(account->Find(u"Another")->summary.empty());
        EXPECT_EQ(accounts.FindByCharacter(u"Ben Brook")->friends[0].characterName, u"Another");
        EXPECT_EQ(accounts.guilds.Find(*account)->members[0].name, u"Another");
        EXPECT_EQ(account->game.character, u"");
        EXPECT_EQ(account->Find(HEROINE)->summary.size(), sizeof SETTINGS);
        EXPECT_EQ(account->friends.size(), 1u);
        EXPECT_EQ(account->friends[0].friendName, u"”");
        // The prefix $y$ marks a yescrypt hash, so the password isn't stored as it was typed.
        EXPECT_TRUE(account->password.starts_with("$y$"));
    }()));
}

TEST(Account, IsCreatedAndMoved) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        realm.Start();
        CTestClient client;
        // Called three times: the first makes the account, the second is refused, and the third is
        // asked for its address, which comes back in lower case.
        const auto create = [&] {
            client.Do([] { NetGameClientAccountCreate(ANNA, PASSWORD); });
            return client.Wait<NetAccountCreated>(NET_EVENT_ACCOUNT_CREATED);
        };
        EXPECT_EQ(create().result, u32{NET_SUCCESS});
        EXPECT_EQ(create().result, u32{NET_ERR_ACCOUNT_NAME});
        EXPECT_EQ(std::u16string(create().email), u"anna@example.org");

        EXPECT_EQ(LogIn(client).result, u32{NET_SUCCESS});  // the portal makes the same of the password
        const auto move = [&](const char16_t* password) {
            client.Do([=] { NetGameClientChangeEmail(u"New@example.org", password); });
            return client.Wait<NetEmailChanged>(NET_EVENT_EMAIL_CHANGED);
        };
        EXPECT_EQ(move(u"secret8").result, u32{NET_ERR_ACCOUNT_UNKNOWN});
        EXPECT_EQ(std::u16string(move(PASSWORD).oldAddress), u"anna@example.org");
        client.Do(NetGameClientLogout);
        EXPECT_EQ(LogIn(client, u"new@example.org").result, u32{NET_SUCCESS});
    }()));
}

TEST(Account, IsRememberedInTheKeyring) {
    EXPECT_RUN(([] {
        // The keyring's procedures are lambdas without captures, so the entry they share lives in
        // statics. An empty s_user means that nothing is stored.
        static std::u16string s_user, s_secret;
        constexpr PlatKeyring KEYRING = {[](const char16_t*, PlatSecretProc found, void* argument) {
                                             if (s_user.empty()) return false;
                                             // Lengths are passed in bytes: 7 characters make 14,
                                             // and the writer below halves them again.
                                             found(argument, s_user.c_str(), s_secret.data(),
                                                   static_cast<u32>(s_secret.size() * 2));
                                             return true;
                                         },
                                         [](const char16_t*, const char16_t* user, const void* secret, u32 bytes) {
                                             s_user = user;
                                             s_secret.assign(static_cast<const char16_t*>(secret), bytes / 2);
                                             return true;
                                         },
                                         [](const char16_t*) {
                                             const bool isThere = !s_user.empty();
                                             s_user.clear();
                                             return isThere;
                                         }};
        PlatKeyringSet(&KEYRING);
        // The realm isn't started in this test: reading, writing and deleting the credentials need
        // no answer from a server.
        CTestRealm realm;
        CTestClient client;
        const auto read = [&] {
            client.Do(NetGameClientCredentialsRead);
            return client.Wait<NetCredentials>(NET_EVENT_CREDENTIALS_READ);
        };
        EXPECT_EQ(read().result, u32{NET_ERR_NO_CREDENTIALS});
        client.Do([] { NetGameClientCredentialsWrite(ANNA, PASSWORD); });
        EXPECT_EQ(client.Wait<u32>(NET_EVENT_CREDENTIALS_WRITTEN), u32{NET_SUCCESS});
        EXPECT_EQ(std::u16string(read().account), ANNA);
        EXPECT_EQ(std::u16string(read().password), PASSWORD);
        client.Do(NetGameClientCredentialsDelete);
        EXPECT_EQ(client.Wait<u32>(NET_EVENT_CREDENTIALS_DELETED), u32{NET_SUCCESS});
        client.Do(NetGameClientCredentialsDelete);
        EXPECT_EQ(client.Wait<u32>(NET_EVENT_CREDENTIALS_DELETED), u32{NET_ERR_CREDENTIALS_DELETE});
    }()));
}

TEST(NetDiag, TellsWhichServerDoesNotAnswer) {
    EXPECT_RUN(([] {
        const CTestFolder folder;
        const std::u16string file = folder.In("Diag.log");
        // Without DISPLAY there is no X11 screen to show anything on, so the outcome is read from
        // the file and the return value.
        unsetenv("DISPLAY");
        CTestRealm realm;
        realm.Start();
        EXPECT_EQ(NetDiagRun(file.c_str()), 0);
        const HFile report = FileOpen(file.c_str(), FILE_OPEN_READ);
        const std::span<const char16_t> text = FileLockText(report);
        EXPECT_NE(std::u16string_view(text.data(), text.size()).find(u"File server: 127.0.0.1"),
                  std::u16string_view::npos);
        FileUnlock(report, text.data());
        HandleClose(report);
        // Changed on a running realm: connections from now on get noise, and the return value goes
        // from 0 to 1.
        realm.makeSession = [] { return std::make_unique<CNoiseSession>(); };
        EXPECT_EQ(NetDiagRun(file.c_str()), 1);
    }()));
}

// ---- Recordings ----

namespace {

// The handlers are plain functions, so this is how a run tells the test that it got to its end.
bool s_hasArrived = false;

// A message sends off the next request, from the territory to the lost game, so the run drives
// itself and needs no test thread that waits for events. Messages without a case are ignored.
void GoOn(const EventInfo&, const void* payload) {
    const EventMessage& message = *static_cast<const EventMessage*>(payload);
    switch (message.messageId) {
        case NET_EVENT_AUTH_TERRITORY:
            return NetGameClientPortalLogin(ANNA, PASSWORD, nullptr);
        case NET_EVENT_LOGIN:
            return NetGameClientCharacterPlay(HEROINE);
        case NET_EVENT_CHARACTER_PLAYED:
            return NetGameClientGameRequest({.kind = NET_GAME_RETURN_POINT});
        case NET_EVENT_GAME_GRANTED: {
            const NetGameGranted& granted = *static_cast<const NetGameGranted*>(message.Data());
            return GcConnect(granted.server, {reinterpret_cast<const u8*>(&granted.key), sizeof granted.key});
        }
        case NET_EVENT_GAME_CONNECTED:
            EXPECT_EQ(static_cast<const NetGameConnected*>(message.Data())->result, u32{NET_SUCCESS});
            return GcDisconnect();
        case NET_EVENT_GAME_LOST: {
            CharacterInfo info;
            EXPECT_TRUE(NetGameClientCharacterGetSummary(nullptr, &info));
            EXPECT_EQ(std::u16string(info.characterName), HEROINE);
            s_hasArrived = true;
            NetClientShutdown();
            EventQuit();
        }
    }
}

// The handler has to be there before the client starts, or an early message could be missed.
void StartGoing(const EventInfo&, const void*) {
    EventRegisterHandler(EVENT_MESSAGE, GoOn, 0);
    NetClientStart();
}

}  // namespace

TEST(Login, PlaysBackWithoutAServer) {
    const CTestFolder folder;
    const std::u16string recording = folder.In("run.rec");
    EXPECT_RUN(([&] {
        CTestRealm realm;
        AddAnna(realm);
        realm.Start();
        EventContextCreate(StartGoing, {}, recording.c_str());
        IoWaitForExit();
        EXPECT_TRUE(s_hasArrived);
        // Who gets the recording can't log in with it.
        const Bytes recorded = PlatFileRead(recording.c_str());
        const std::string_view text(reinterpret_cast<const char*>(recorded.data()), recorded.size());
        // Finds the first ticket in the recording; its value begins after the quotation mark, and
        // the first 32 characters of it must be zeros.
        const std::size_t ticket = text.find("ticket=\"");
        ASSERT_NE(ticket, text.npos);
        EXPECT_TRUE(text.substr(text.find('"', ticket) + 1).starts_with(std::string(32, '0')));
    }()));
    EXPECT_RUN(([&] {
        // No realm is built in this run and the address leads to none, so what GoOn hears must
        // come from the recording.
        NetSetAuthServer(u"127.0.0.1:1");
        EventContextCreatePlayback(StartGoing, recording.c_str());
        IoWaitForExit();
        EXPECT_TRUE(s_hasArrived);
        EXPECT_FALSE(EventPlaybackIsAstray());
    }()));
}
