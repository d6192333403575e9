#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Party/PartyCli.h"
#include "Game/Party/PartyEnter.h"
#include "Game/Party/PartyWire.h"
#include "Game/UiMsg.h"
#include "GameView/GmView.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Settings/Pref.h"
#include "Windows/Core/GmViewWindows.h"
#include "Windows/Party/GmSelectMission.h"
#include "Windows/Party/GmVote.h"

namespace {

using MissionVoteDeathTest = InGameDeathTest;

constexpr CInGame::Options LARGE{.dims = {1024, 768}};

FrameId In(u32 dialog, i32 child) {
    return FrameGetChild(DialogGetFrame(GetGameView(), dialog), child);
}

TEST_F(MissionVoteDeathTest, AMissionAndItsFoesAreChosenOrLeftToChance) {
    static constexpr u32 FOES = 3, FIRST_NAME = 60502, FIRST_VALUE = 70;  // people, who are foes here
    static std::vector<std::pair<u32, u32>> s_chosen;
    static constexpr auto offer = [] {
        PartyMissionList list;
        for (const u32 mapId : {1u, 1u})
            list.mapIds.Add(mapId);
        for (u32 foe = 0; foe < FOES; ++foe)
            list.foes.Add({FIRST_VALUE + foe, FIRST_NAME + 2 * foe, FIRST_NAME + 2 * foe + 1});
        const FrameId id = DialogShow(GetGameView(), DLG_SELECT_MISSION, true, &list);
        FrameSubclass(id, [](const FrameHdr* hdr, const void* msg, void* out) {
            const auto* notify = static_cast<const FrameMsgNotify*>(msg);
            if (hdr->msgId != FRAME_MSG_NOTIFY_SELF || notify->notifyId != SELECT_MISSION_NOTIFY_CHOSEN)
                return FrameDefProc(hdr, msg, out);
            s_chosen.push_back({notify->param.As<const u32>()[0], notify->param.As<const u32>()[1]});
            *static_cast<u32*>(out) = true;  // the party stays here
            return 0u;
        });
    };
    Play({Do(offer), Shot("SelectMission"), Do([] {
              CtlBtnClick(In(DLG_SELECT_MISSION, SELECT_MISSION_CHILD_ACCEPT));
              EXPECT_FALSE(DialogGetFrame(GetGameView(), DLG_SELECT_MISSION));
              offer();
          }),
          Do([] {
              const FrameId foesId = FrameGetChild(In(DLG_SELECT_MISSION, SELECT_MISSION_CHILD_FOES), 0);
              CtlDropListSelect(foesId, 2);
              const FrameId missionId =
                  CtlFrameListGetItemFrameId(In(DLG_SELECT_MISSION, SELECT_MISSION_CHILD_LIST), 1);
              ClickOn(missionId);
              EventMouse again = MakeMouseEvent(GetMiddle(missionId), 0, true);
              again.flags = EVENT_MOUSE_DOUBLE_CLICK;
              MouseOnDownEvent(again);  // the window closes
              ASSERT_EQ(s_chosen.size(), 2u);
              EXPECT_EQ(s_chosen[0].first, 1u);
              EXPECT_LT(s_chosen[0].second - FIRST_VALUE, FOES);
              EXPECT_EQ(s_chosen[1], std::pair(1u, FIRST_VALUE + 1));
              offer();
              ClientReceive(
                  PartyMsgOwn{.party = PartyCliGetPartyId(), .isLeader = 0, .isActive = 0, .mode = 0, .entering = 0});
              EXPECT_FALSE(DialogGetFrame(GetGameView(), DLG_SELECT_MISSION)) << "somebody else chooses now";
          })},
         LARGE);
}

TEST_F(MissionVoteDeathTest, APlayerIsReportedForTheLastReason) {
    static constexpr u32 LAST_REASON = 4;
    static constexpr auto open = [](u32 canLeech) {
        const UiMsgVoteOpen vote{canLeech, u"Corin Reedcutter"};
        FrameBroadcastMsg(UI_MSG_VOTE_OPEN, &vote);
    };
    Play({Do([] {
              PrefSetValue(PREF_VALUE_VOTE, CHAR_VOTE_LEECH);
              open(false);
              EXPECT_TRUE(CtlBtnIsChecked(In(DLG_VOTE, 0)));
          }),
          Shot("Vote"), Do([] {
              CtlBtnClick(In(DLG_VOTE, GM_VOTE_CHILD_VOTE));
              EXPECT_EQ(TakeSent<CharAskVote>()->reason, 2u);  // the one that was shown
              open(true);
              EXPECT_TRUE(CtlBtnIsChecked(In(DLG_VOTE, 5)));
              CtlBtnClick(In(DLG_VOTE, 2));
              CtlBtnClick(In(DLG_VOTE, GM_VOTE_CHILD_CANCEL));
              EXPECT_FALSE(DialogGetFrame(GetGameView(), DLG_VOTE));
              EXPECT_EQ(PrefGetValue(PREF_VALUE_VOTE), LAST_REASON);
          })},
         LARGE);
}

}  // namespace
