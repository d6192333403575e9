#include "Net/NetLogin.h"

#include "Net/GameWire.h"
#include "Net/NetCharacter.h"
#include "Net/NetGame.h"
#include "Net/RealmTest.h"

namespace {

constexpr const char16_t* ANNA = u"Anna@Example.org";
constexpr const char16_t* PASSWORD = u"secret7";
constexpr const char16_t* HEROINE = u"Anna Of The Tarn";

void AddAnna(CRealm& realm) {
    const char16_t* const email = u"anna@example.org";
    Account& account = realm.accounts.Add(email);
    account.characters = {{HEROINE, {1, 2, 3}}, {u"Other", {}, NET_ERR_RENAME_CHARACTER}};
}

NetLogin LogIn(CTestClient& client, const char16_t* name = ANNA, const char16_t* password = PASSWORD) {
    client.Do([=] { NetGameClientPortalLogin(name, password, nullptr); });
    return client.Wait<NetLogin>(NET_EVENT_LOGIN);
}

NetGameConnected EnterGame(CTestClient& client, NetGameGranted* granted) {
    client.Do([] { NetGameClientGameRequest({.kind = NET_GAME_BY_MAP, .mapId = 1}); });
    *granted = client.Wait<NetGameGranted>(NET_EVENT_GAME_GRANTED);
    EXPECT_EQ(granted->result, u32{NET_SUCCESS});
    client.Do([&] { GcConnect(granted->server, {reinterpret_cast<const u8*>(&granted->key), sizeof granted->key}); });
    return client.Wait<NetGameConnected>(NET_EVENT_GAME_CONNECTED);
}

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
        client.Do([&] {
            CharacterInfo info;
            EXPECT_TRUE(NetGameClientCharacterEnum(1, &info));
            EXPECT_EQ(info.status, u32{NET_ERR_RENAME_CHARACTER});
            EXPECT_FALSE(NetGameClientCharacterEnum(2, &info));
            EXPECT_TRUE(NetGameClientCharacterGetSummary(HEROINE, &info));
            EXPECT_EQ(info.summaryBytes, 3u);
            EXPECT_EQ(info.gameKey, login.loginKey);
            EXPECT_EQ(NetGameClientGetHomeTerritory(), TERRITORY_AMERICA);
            EXPECT_EQ(NetGameClientGetTerritory(), TERRITORIES);
            EXPECT_TRUE(NetGameClientIsAuthConnected());
            NetGameClientCharacterPlay(HEROINE);
        });
        EXPECT_EQ(client.Wait<NetCharacterPlayed>(NET_EVENT_CHARACTER_PLAYED).result, u32{NET_SUCCESS});

        NetGameGranted granted;
        EXPECT_EQ(EnterGame(client, &granted).result, u32{NET_SUCCESS});
        EXPECT_EQ(granted.mapId, 1u);
        client.Do([] { EXPECT_EQ(NetGameClientGetTerritory(), TERRITORY_AMERICA); });

        // A key opens one connection.
        client.Do([&] { GcConnect(granted.server, {reinterpret_cast<const u8*>(&granted.key), sizeof granted.key}); });
        EXPECT_EQ(client.Wait<NetGameConnected>(NET_EVENT_GAME_CONNECTED).result, u32{NET_ERR_GAME_ENDED});

        EXPECT_EQ(EnterGame(client, &granted).result, u32{NET_SUCCESS});
        client.Do([] { NetGameClientGameLeave(); });
        EXPECT_EQ(client.Wait<NetGameLost>(NET_EVENT_GAME_LOST).reason, u32{NET_CANCELLED});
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
        EXPECT_EQ(LogIn(client, ANNA, PASSWORD).result, u32{NET_ERR_ACCOUNT_UNKNOWN});
        EXPECT_EQ(LogIn(client, u"no address", PASSWORD).result, u32{NET_ERR_ACCOUNT_UNKNOWN});
        client.Do([] { NetGameClientCharacterPlay(HEROINE); });
        EXPECT_EQ(client.Wait<NetCharacterPlayed>(NET_EVENT_CHARACTER_PLAYED).result, u32{NET_ERR_LOGIN_AGAIN});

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

TEST(Login, AnotherBuildIsToldToRestart) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        AddAnna(realm);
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
        client.Do([&] {
            EXPECT_TRUE(NetGameClientCharacterGetSummary(nullptr, &info));
            NetGameClientGameRequest({.kind = NET_GAME_BY_KEY, .key = info.gameKey});
        });
        granted = client.Wait<NetGameGranted>(NET_EVENT_GAME_GRANTED);
        EXPECT_EQ(granted.result, u32{NET_SUCCESS});
        EXPECT_EQ(granted.mapId, 1u);
    }()));
}
