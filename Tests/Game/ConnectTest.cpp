/*
 * Plays a client against a realm in the same process and checks which interface messages and
 * network events come out, and in which order. A test fills the realm's accounts, starts it, then
 * builds a player, whose constructor logs in and enters with a character. From there each step is
 * the same: client calls go in through Do, Wait blocks until the network event that settles them,
 * and the message ids gathered by the player's frame are compared as an exact list. The reconnect
 * tests also use an archive in a temporary folder, because the record of a lost game has to
 * outlive the connection and even the run.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <memory>

#include "Base/File.h"
#include "Download/DnApi.h"
#include "Event/ProgramRun.h"
#include "Frame/FrameScene.h"
#include "Game/Char/CharCli.h"
#include "Game/Friend/Friend.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Mission/CharSummary.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/Mission/MsCliConnectInternal.h"
#include "Game/UiMsg.h"
#include "Net/MessageTest.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/MsgConn.h"
#include "Net/NetCharacter.h"
#include "Net/NetGame.h"
#include "Net/NetLogin.h"
#include "Net/RealmTest.h"
#include "Platform/PlatBase.h"
#include "Realm/Game/GameSession.h"

// The way into a game and out of it, between the real realm and an interface that only listens.

namespace {

using MsgIds = std::vector<u32>;

// A logged-in client whose one frame notes what it hears. The id list is touched only by the
// frame's callback and inside Do, so it needs no lock of its own.
class CPlayer : public CTestClient {
public:
    // The frame and its subscriptions stand before the login goes out, so no message of the later
    // steps can be missed. The constructor returns only after the character is played, so a test
    // may ask for a game at once.
    CPlayer() {
        Do([this] {
            DownloadSetEnabled(false);
            MissionCliAttachUi();
            FriendAttachUi();
            m_scene = std::make_unique<CFrameScene>();
            const FrameId frame = m_scene->Add("ui", "", {}, 0, [this](const FrameHdr& hdr, const void* msg, void*) {
                // Lower ids are dropped, since the tests compare whole lists and one stray id
                // would break them.
                if (hdr.msgId >= UI_MSG_ACCOUNT_COUNT_SET) m_msgs.push_back(hdr.msgId);
                // Sampled inside the callback, because the map is still known here and gone soon
                // after: the first test reads 1 from this field, then MISSIONS from
                // MissionCliGetMapId.
                if (hdr.msgId == UI_MSG_MISSION_RESET) m_mapAtReset = MissionCliGetMapId();
                if (hdr.msgId == UI_MSG_CONNECT_RESULT) m_result = static_cast<const UiMsgConnectResult*>(msg)->code;
                if (hdr.msgId == UI_MSG_CHAR_CREATE_FAILED) m_refusal = FrameParam(msg).Value();
            });
            // A test that expects a further message id has to add it here as well.
            for (const u32 msgId : std::initializer_list<u32>{
                     UI_MSG_MAP_CHANGE_START, UI_MSG_CONNECT_RESULT, UI_MSG_MISSION_RESET, UI_MSG_FRIEND_ADDED,
                     UI_MSG_FRIEND_REFUSED, UI_MSG_FRIEND_CHANGED, UI_MSG_FRIEND_REMOVED, UI_MSG_FRIEND_RENAMED,
                     UI_MSG_CHAR_CREATE_FAILED, UI_MSG_CHAR_CREATED, UI_MSG_MISSION_PENDING_STEP})
                FrameSubscribeMsg(frame, msgId);
            NetGameClientPortalLogin(u"anna@example.org", u"secret7", nullptr);
        });
        const NetLogin login = Wait<NetLogin>(NET_EVENT_LOGIN);
        EXPECT_EQ(login.result, u32{NET_SUCCESS});
        // The key comes with the login's answer, so this can't be joined to the Do above.
        Do([&] {
            MissionCliSetGameKey(login.loginKey);
            NetGameClientCharacterPlay(u"Anna");
        });
        Wait<NetCharacterPlayed>(NET_EVENT_CHARACTER_PLAYED);
    }
    // The scene goes first, and inside Do as it was made. Its callback writes through this, while
    // members are destroyed in reverse order, which would take m_msgs away before the scene.
    ~CPlayer() {
        Do([this] { m_scene.reset(); });
    }
    // Hands over what has gathered since the last call and leaves the list empty, so each
    // comparison covers one step only.
    MsgIds TakeMsgs() {
        MsgIds msgs;
        Do([&] { msgs.swap(m_msgs); });
        return msgs;
    }
    // Connects, then feeds the client the load message itself instead of waiting for one from the
    // realm. The map is 1 in both the request and the message, which is the value the first test
    // finds at the reset.
    void EnterMap() {
        Do([] { MissionCliConnectToMap(0, 1, NET_GAME_OWN_TERRITORY, 0, -1); });
        EXPECT_EQ(Wait<NetGameConnected>(NET_EVENT_GAME_CONNECTED).result, u32{NET_SUCCESS});
        Do([] {
            ReceiveMessage(MissionMsgLoadMap{.fileId = 1,
                                             .mapId = 1,
                                             .mapType = MISSION_MAP_GAME,
                                             .start = {},
                                             .startFacing = 0,
                                             .connectFlags = 0});
        });
    }

    u32 m_mapAtReset = 0;
    // Stays at ~0u until the first connect result, then holds the latest code.
    u32 m_result = ~0u;
    // Atomic because the test body polls it while the callback may be writing. 0 means that no
    // refusal has come.
    std::atomic<u32> m_refusal{0};

private:
    std::unique_ptr<CFrameScene> m_scene;
    MsgIds m_msgs;
};

// Anna's account has to stay the first, as the creation test takes GetAll()[0] for hers. Bert
// serves as the name already taken and as the friend to add.
void AddPlayers(CRealm& realm) {
    realm.accounts.Add(u"anna@example.org").characters = {{u"Anna", {}}};
    realm.accounts.Add(u"bert@example.org").characters = {{u"Bert", {}}};
}

bool s_turnsAway = false;
// Acts on entering only while s_turnsAway is set, so the other tests enter undisturbed. The leave
// message is said before the session ends, so the client gets both a last word and a closed
// connection.
const CGameModule s_porter({}, {.enter = [](CGameSession& session) {
                               if (!s_turnsAway) return;
                               session.Say(MissionMsgLeave());
                               session.End();
                           }});

}  // namespace

// Leaving by one's own will: the pending step ends the busy state at once, and the loss that
// follows carries NET_CANCELLED, where a cut connection gives NET_ERR_NO_SERVER.
TEST(ConnectDeathTest, AGameBeginsAndEndsAsThePlayerWants) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        AddPlayers(realm);
        realm.Start();
        CPlayer player;
        player.EnterMap();
        EXPECT_EQ(player.TakeMsgs(), (MsgIds{UI_MSG_MAP_CHANGE_START, UI_MSG_CONNECT_RESULT}));
        player.Do([] {
            EXPECT_TRUE(MissionCliIsConnected());
            EXPECT_TRUE(MissionCliIsBusy());
            MissionCliPendingStep();
            EXPECT_FALSE(MissionCliIsBusy());
        });
        EXPECT_EQ(player.Wait<NetGameLost>(NET_EVENT_GAME_LOST).reason, u32{NET_CANCELLED});
        EXPECT_EQ(player.TakeMsgs(), (MsgIds{UI_MSG_MISSION_RESET}));
        EXPECT_EQ(player.m_mapAtReset, 1u);
        player.Do([] {
            EXPECT_EQ(MissionCliGetMapId(), MISSIONS);
            EXPECT_FALSE(MissionCliIsConnected());
        });
    }()));
}

// Forces the awkward order in which the realm has said everything and hung up before the client
// gets on with the grant. The connect result must still come ahead of the pending step and the
// reset.
TEST(ConnectDeathTest, AGameSpeaksAfterTheNewsThatItStands) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        AddPlayers(realm);
        s_turnsAway = true;
        realm.Start();
        CPlayer player;
        player.Do([] {
            constexpr auto lateUntilAllIsSaid = [](const EventInfo&, const void* message) {
                if (static_cast<const EventMessage*>(message)->messageId != NET_EVENT_GAME_GRANTED) return;
                // Ends only because s_porter closes the session. With s_turnsAway unset this would
                // hold the client for good.
                while (!MsgConnIsClosedByServer(MSG_CHANNEL_GAME))
                    ExeSleep(1);
            };
            // Registered before the request, so the grant can't slip past it.
            EventRegisterHandler(EVENT_MESSAGE, lateUntilAllIsSaid, -1);
            MissionCliConnectToMap(0, 1, NET_GAME_OWN_TERRITORY, 0, -1);
        });
        player.Wait<NetGameLost>(NET_EVENT_GAME_LOST);
        EXPECT_EQ(player.TakeMsgs(), (MsgIds{UI_MSG_MAP_CHANGE_START, UI_MSG_CONNECT_RESULT,
                                             UI_MSG_MISSION_PENDING_STEP, UI_MSG_MISSION_RESET}));
    }()));
}

TEST(ConnectDeathTest, WhatIsWithdrawnEndsSilently) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        AddPlayers(realm);
        realm.world.maps.emplace_back().id = 499;  // the only one that one can travel to
        realm.Start();
        CPlayer player;
        // Request and withdrawal share one Do, so the client can't handle the answer in between.
        // The grant then reports NET_CANCELLED and the interface hears nothing, not even the start
        // of a map change.
        player.Do([] {
            MissionCliConnectToMap(0, 1, NET_GAME_OWN_TERRITORY, 0, -1);
            MissionCliCancelRequest();
        });
        EXPECT_EQ(player.Wait<NetGameGranted>(NET_EVENT_GAME_GRANTED).result, u32{NET_CANCELLED});
        EXPECT_EQ(player.TakeMsgs(), MsgIds());

        // A creation of characters shows no loading screen.
        player.Do([] { MissionCliRequestCharacterCreation(0); });
        EXPECT_EQ(player.Wait<NetGameConnected>(NET_EVENT_GAME_CONNECTED).result, u32{NET_SUCCESS});
        while (!player.Ask<bool>(MissionCliIsBusy))  // until it has opened
            ExeSleep(5);
        EXPECT_EQ(player.TakeMsgs(), (MsgIds{UI_MSG_CONNECT_RESULT}));
        player.Do([] {
            // Creating characters doesn't count as being connected, although
            // NET_EVENT_GAME_CONNECTED has arrived and the client is busy.
            EXPECT_FALSE(MissionCliIsConnected());
            MissionCliPendingStep();
        });
        player.Wait<NetGameLost>(NET_EVENT_GAME_LOST);
        EXPECT_EQ(player.TakeMsgs(), (MsgIds{UI_MSG_MISSION_RESET}));

        // Over a loading screen the player has to hear of it. Retrying keeps that in mind.
        player.Do([] { MissionCliConnectToMap(0, 500, NET_GAME_OWN_TERRITORY, 0, -1); });
        // Map 500 isn't in the world, which was given 499 only. The refusal brings a connect
        // result without a map change start, and its code lies above NET_CANCELLED, so it can't be
        // mistaken for a withdrawal.
        EXPECT_NE(player.Wait<NetGameGranted>(NET_EVENT_GAME_GRANTED).result, u32{NET_SUCCESS});
        EXPECT_EQ(player.TakeMsgs(), (MsgIds{UI_MSG_CONNECT_RESULT}));
        EXPECT_GT(player.m_result, u32{NET_CANCELLED});
    }()));
}

TEST(ConnectDeathTest, TheRealmRefusesCharactersThatCantBe) {
    EXPECT_RUN(([] {
        // Bit 20 upwards tells the two apart: 1 there fits the preview set with (1, 1) below, 2
        // doesn't.
        constexpr u32 WARDEN = 1 << 20, FORESTER = 2 << 20;
        CTestRealm realm;
        AddPlayers(realm);
        realm.Start();
        CPlayer player;
        player.Do([] { MissionCliRequestCharacterCreation(0); });
        player.Wait<NetGameConnected>(NET_EVENT_GAME_CONNECTED);
        // Sends one creation and polls until it is refused or Anna's account has a second
        // character, at most 1000 times 5 ms, about 5 seconds. The old refusal is cleared first,
        // or it would end the loop at once. A returned 0 says only that no refusal came in that
        // time.
        const auto create = [&](const char16_t* name, u32 appearance) {
            player.m_refusal = 0;
            player.Do([=] {
                MissionCliCreateCharacter(name, {appearance});
                GcFlushMessages(0);
            });
            for (u32 i = 0; i < 1000 && !player.m_refusal && realm.accounts.GetAll()[0]->characters.size() < 2; ++i)
                ExeSleep(5);
            return player.m_refusal.load();
        };
        EXPECT_EQ(create(u"Nobody Yet", WARDEN), u32{NET_ERR_NOT_NOW});  // without a profession
        player.Do([] { CharCliCreateSetPreview(1, 1); });
        EXPECT_EQ(create(u"Bert", WARDEN), u32{NET_ERR_NAME_TAKEN});
        EXPECT_EQ(create(u"x1", WARDEN), u32{NET_ERR_NAME_REFUSED});
        EXPECT_EQ(create(u"Cora Vale", FORESTER), u32{NET_ERR_NOT_NOW});  // looks like somebody else
        constexpr u32 PURPLE = 5;
        // Chosen before the one creation that succeeds, so that the colour can be looked for in
        // the summary the realm has stored.
        player.Do([] { ItemCliSetEquipColor(ITEM_EQUIP_HELM, PURPLE); });
        EXPECT_EQ(create(u"Cora Vale", WARDEN), 0u);
        CharSummary cora;
        u32 error;
        // The new character is the last of the account, behind Anna.
        ASSERT_TRUE(CharSummaryDecode(realm.accounts.GetAll()[0]->characters.back().summary, &cora, &error));
        // Only the first itemCount entries are looked at.
        const std::span worn(cora.items, cora.itemCount);
        EXPECT_TRUE(std::ranges::count(worn, PURPLE, &CharSummary::Item::color)) << "the headgear that she has chosen";
    }()));
}

TEST(ConnectDeathTest, ABrokenGameIsFoundAgain) {
    std::string folder = testing::TempDir() + "ConnectXXXXXX";
    // mkdtemp replaces the six X in place, so the folder has to be a writable string. It is made
    // and removed outside the run, which only uses it.
    ASSERT_TRUE(mkdtemp(folder.data()));
    EXPECT_RUN(([&] {
        // The record that leads back to a lost game is kept in the default archive, so one must be
        // set before the player enters.
        FileSetDefaultArchive(
            FileOpenArchive(PlatPathFromNative(folder + "/Qz.dat").c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE));
        CTestRealm realm;
        AddPlayers(realm);
        realm.Start();
        CPlayer player;
        player.EnterMap();
        realm.CutConnections();
        EXPECT_EQ(player.Wait<NetGameLost>(NET_EVENT_GAME_LOST).reason, u32{NET_ERR_NO_SERVER});
        // Drops the messages of entering and losing the game, so the empty list expected further
        // down speaks of the reconnects alone.
        player.TakeMsgs();
        player.Do([] {
            const GameKey key = MissionCliGetGameKey();
            EXPECT_TRUE(MissionCliReconnectRecordMatches(key));
            EXPECT_FALSE(MissionCliReconnectRecordMatches({}));
            EXPECT_NE(MissionCliGetLastServerAddr().port, 0);
            NetGameClientQueryDistrictCounts(0, 1, 0);  // which connects again
        });
        // The answer proves that the realm can be reached again, which the reconnects below depend
        // on.
        player.Wait<NetDistrictCounts>(NET_EVENT_DISTRICT_COUNTS);

        // Whoever doesn't wait finds it all the same: the realm has been asked, or has answered already.
        player.Do([] {
            MissionCliReconnect();
            MissionCliCancelRequest();
        });
        EXPECT_EQ(player.Wait<NetGameGranted>(NET_EVENT_GAME_GRANTED).result, u32{NET_CANCELLED});
        // Withdraws later than the case above, while the grant is being handled. The event itself
        // therefore still says NET_SUCCESS, yet no message reaches the interface.
        constexpr auto withdrawAtTheAnswer = [](const EventInfo&, const void* message) {
            if (static_cast<const EventMessage*>(message)->messageId == NET_EVENT_GAME_GRANTED)
                MissionCliCancelRequest();
        };
        player.Do([=] {
            EventRegisterHandler(EVENT_MESSAGE, withdrawAtTheAnswer, 1);
            MissionCliReconnect();
        });
        EXPECT_EQ(player.Wait<NetGameGranted>(NET_EVENT_GAME_GRANTED).result, u32{NET_SUCCESS});
        EXPECT_EQ(player.TakeMsgs(), MsgIds());

        player.Do([=] {
            // Left in place, the handler would withdraw this last attempt too. That it succeeds
            // shows that neither withdrawal has used up the record.
            EventUnregisterHandler(EVENT_MESSAGE, withdrawAtTheAnswer);
            EXPECT_TRUE(MissionCliReconnect());
        });
        EXPECT_EQ(player.Wait<NetGameConnected>(NET_EVENT_GAME_CONNECTED).result, u32{NET_SUCCESS});
        EXPECT_EQ(player.TakeMsgs(), (MsgIds{UI_MSG_MAP_CHANGE_START, UI_MSG_CONNECT_RESULT}));

        // Whoever leaves isn't asked at the next login.
        player.Do([] {
            ReceiveMessage(MissionMsgLoadMap{.fileId = 1,
                                             .mapId = 1,
                                             .mapType = MISSION_MAP_GAME,
                                             .start = {},
                                             .startFacing = 0,
                                             .connectFlags = 0});
            // Leaving of one's own accord clears the record, unlike the cut above. The key then
            // matches nothing and MissionCliReconnect returns false.
            MissionCliPendingStep();
        });
        player.Wait<NetGameLost>(NET_EVENT_GAME_LOST);
        player.Do([] {
            EXPECT_FALSE(MissionCliReconnectRecordMatches(MissionCliGetGameKey()));
            EXPECT_FALSE(MissionCliReconnect());
        });
    }()));
    std::filesystem::remove_all(folder);
}

// Four runs share one archive. The first records itself and writes RECORDED, the second writes
// LATER over it, the third plays the first back, and the fourth must still find LATER. The
// playback sees its own write, as the check in enterRecorded holds there too, but the archive
// keeps the real one.
TEST(ConnectDeathTest, APlayedBackGameLeavesTheWayBackAlone) {
    std::string folder = testing::TempDir() + "ConnectXXXXXX";
    ASSERT_TRUE(mkdtemp(folder.data()));
    const std::u16string recording = PlatPathFromNative(folder + "/run.rec");
    // Static, so the handlers can use them without a capture.
    static constexpr GameKey RECORDED = {{1}}, LATER = {{2}};
    // Opens the archive, lets start create the event context and waits until a handler has called
    // EventQuit. The loop at the end waits until no file is counted as open, so the next run finds
    // the archive released.
    const auto run = [&](auto start) {
        EXPECT_RUN(([&] {
            const HArchive archive =
                FileOpenArchive(PlatPathFromNative(folder + "/Qz.dat").c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE);
            FileSetDefaultArchive(archive);
            start();
            IoWaitForExit();
            HandleClose(archive);
            while (IoPerfGet(IOPERF_FILES))
                ExeSleep(1);
        }()));
    };
    const auto enterRecorded = [](const EventInfo&, const void*) {
        MissionReconnectWrite({}, RECORDED);
        EXPECT_TRUE(MissionCliReconnectRecordMatches(RECORDED));
        EventQuit();
    };
    const auto enterLater = [](const EventInfo&, const void*) {
        MissionReconnectWrite({}, LATER);
        EventQuit();
    };
    const auto findLater = [](const EventInfo&, const void*) {
        EXPECT_TRUE(MissionCliReconnectRecordMatches(LATER));
        EventQuit();
    };
    run([&] { EventContextCreate(enterRecorded, {}, recording.c_str()); });
    run([&] { EventContextCreate(enterLater, {}, nullptr); });
    run([&] { EventContextCreatePlayback(enterRecorded, recording.c_str()); });
    run([&] { EventContextCreate(findLater, {}, nullptr); });
    std::filesystem::remove_all(folder);
}

// Each change waits for the realm's answer before the next lookup, since the following step
// searches by the name that the last one set.
TEST(FriendDeathTest, TheServerKeepsTheList) {
    EXPECT_RUN(([] {
        CTestRealm realm;
        AddPlayers(realm);
        realm.Start();
        CPlayer player;
        // The first name is the character's, the second the one the list finds him by.
        player.Do([] { FriendAdd(u"Bert", u"Old Bert", FRIEND_CATEGORY_FRIEND); });
        EXPECT_EQ(player.Wait<NetFriendChanged>(NET_EVENT_FRIEND_CHANGED).result, u32{NET_SUCCESS});
        // No account has a character of this name, so the realm refuses.
        player.Do([] { FriendAdd(u"Nobody", u"Nobody", FRIEND_CATEGORY_FRIEND); });
        EXPECT_NE(player.Wait<NetFriendChanged>(NET_EVENT_FRIEND_CHANGED).result, u32{NET_SUCCESS});
        EXPECT_EQ(player.TakeMsgs(), (MsgIds{UI_MSG_FRIEND_ADDED, UI_MSG_FRIEND_REFUSED}));

        player.Do([] {
            // The lower case is deliberate: the lookup ignores it.
            const FriendRecord* const bert = FriendFindByName(u"old bert");
            ASSERT_TRUE(bert);
            EXPECT_EQ(bert->characterName, std::u16string(u"Bert"));
            FriendSetCategory(bert->friendId, FRIEND_CATEGORY_IGNORED);
        });
        player.Wait<NetFriendChanged>(NET_EVENT_FRIEND_CHANGED);
        player.Do([] {
            EXPECT_EQ(FriendGetCategoryCount(FRIEND_CATEGORY_IGNORED), 1u);
            FriendRename(FriendFindByName(u"Old Bert")->friendId, u"Bad Bert");
        });
        player.Wait<NetFriendRenamed>(NET_EVENT_FRIEND_RENAMED);
        player.Do([] { FriendRemove(FriendFindByName(u"Bad Bert")->friendId); });
        player.Wait<NetFriendRemoved>(NET_EVENT_FRIEND_REMOVED);
        EXPECT_EQ(player.TakeMsgs(), (MsgIds{UI_MSG_FRIEND_CHANGED, UI_MSG_FRIEND_RENAMED, UI_MSG_FRIEND_REMOVED}));

        // Fellow players of today are known here only.
        player.Do([] {
            // Two additions of the same character leave one record, as the second FriendEnum finds
            // nothing more. There is no Wait in between, because the realm isn't asked.
            FriendAdd(u"Bert", u"Bert", FRIEND_CATEGORY_PARTY);
            FriendAdd(u"Bert", u"Bert", FRIEND_CATEGORY_TRADE);
            u32 iterator = 0;
            const FriendRecord* const bert = FriendEnum(&iterator);
            EXPECT_EQ(bert->status, u32{FRIEND_STATUSES});
            EXPECT_FALSE(FriendEnum(&iterator));
            // Becoming a friend does involve the realm, hence the Wait. The messages end with a
            // removal and a new addition, not with UI_MSG_FRIEND_CHANGED as for Bert above.
            FriendSetCategory(bert->friendId, FRIEND_CATEGORY_FRIEND);
        });
        player.Wait<NetFriendChanged>(NET_EVENT_FRIEND_CHANGED);
        EXPECT_EQ(player.TakeMsgs(), (MsgIds{UI_MSG_FRIEND_ADDED, UI_MSG_FRIEND_REMOVED, UI_MSG_FRIEND_ADDED}));
    }()));
}
