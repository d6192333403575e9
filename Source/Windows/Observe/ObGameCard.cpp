/*
 * Shows one observed game: the teams with names and tabards, the mission with its picture, and how
 * long the game has run. The children are made hidden and are filled when ShowGame gets a key that
 * finds a game; otherwise they are hidden and the timer stops. The running time is taken from the
 * game once and then counted on here by the timer, so the card needs no further message to go on.
 */
#include "Base/Time.h"
#include "Frame/Controls/CtlText.h"
#include "Graphics/GrFont.h"
#include "Text/ConstColor.h"
#include "Text/ConstFont.h"
#include "Text/ConstMission.h"
#include "Text/ConstTime.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiMapPicture.h"
#include "Ui/Core/UiTabard.h"
#include "Windows/Observe/ObInternal.h"

namespace {

class CObGameCard : public CUiCtl {
    enum EChild : i32 {
        CHILD_TEAM1,
        CHILD_TEAM2,
        CHILD_VERSUS,
        CHILD_MISSION,
        CHILD_TIME,
        CHILD_TABARD1,
        CHILD_TABARD2,
        CHILD_PICTURE,
        CHILDREN,
    };
    static constexpr f32 TIMER_SECONDS = 30;
    void OnFrameCreate(FrameParam) override {
        constexpr u32 LINE = CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_VCENTER, TEXT_VERSUS = 833;
        // One row for each EChild, in the same order, because the row number becomes the child
        // code by which the other methods find the frame.
        const struct {
            const char16_t* name;
            u32 styles;
            i32 textStyle;
            FrameMsgProc proc = CtlTextProc;
            FrameParam param = {};
            i32 layer = 0;
        } children[CHILDREN] = {
            {u"TxtTeam1", LINE, TEXT_STYLE_HEADER_2},
            {u"TxtTeam2", LINE, TEXT_STYLE_HEADER_2},
            {u"TxtVersus", LINE | CTLTEXT_STYLE_CENTER, TEXT_STYLE_BODY, CtlTextProc, TextEncodeId(TEXT_VERSUS)},
            {u"TxtMission", LINE, TEXT_STYLE_HEADER_1},
            {u"TxtTime", LINE, TEXT_STYLE_BODY},
            {u"TabardTeam1", 0, TEXT_STYLE_BODY, UiTabardProc, {}, -2},
            {u"TabardTeam2", 0, TEXT_STYLE_BODY, UiTabardProc, {}, -1},
            {u"ImgMission", UI_MAP_PICTURE_STYLE_NO_CAPTION, TEXT_STYLE_BODY, UiMapPictureProc, MISSIONS},
        };
        for (i32 child = 0; child < CHILDREN; ++child) {
            const auto& def = children[child];
            const FrameId id =
                FrameCreate(m_frameId, def.styles | FRAME_STYLE_HIDDEN, child, def.proc, def.param, def.name);
            FrameSetTextStyle(id, def.textStyle);
            FrameSetLayer(id, def.layer);
        }
        CtlTextSetFlags(Child(CHILD_VERSUS), GR_TEXT_HALO);
        FrameSetForm(m_frameId, u"ObGameCard");
    }
    void OnFrameTimer(const FrameMsgTimer&) override {
        constexpr u32 MINUTE_MS = 60000;
        FrameRestartTimer(m_frameId, 0, TIMER_SECONDS);
        const u32 now = TimeGetMs();
        // The timer is set again on each call and comes twice a minute, so most calls may end
        // here. The subtraction is unsigned and gives the right distance even when the millisecond
        // clock has wrapped around.
        if (now - m_lastMinuteMs < MINUTE_MS) return;
        m_minutes += (now - m_lastMinuteMs) / MINUTE_MS;
        m_lastMinuteMs = now;
        ShowTime();
    }

    void ShowGame(u32 gameKey) {
        const MissionObserve* const game = MissionCliObserveFind(gameKey);
        for (i32 child = 0; child < CHILDREN; ++child)
            FrameShow(Child(child), game);
        if (!game) return FrameKillTimer(m_frameId, 0);
        m_minutes = game->minutes;
        m_lastMinuteMs = TimeGetMs();
        ShowTime();
        FrameRestartTimer(m_frameId, 0, TIMER_SECONDS);
        ShowTeam(CHILD_TEAM1, CHILD_TABARD1, &game->teams[0]);
        // With any other count than two teams the second is null, which ShowTeam shows as the
        // wild.
        ShowTeam(CHILD_TEAM2, CHILD_TABARD2, game->teamCount == 2 ? &game->teams[1] : nullptr);
        CtlTextSetCodedText(Child(CHILD_MISSION), TextEncodeId(ConstMissionGetData(game->mapId).name));
        Send(CHILD_PICTURE, UI_MAP_PICTURE_MSG_SET, game->mapId);
    }
    // A colour id of 0 means none: the name is then in the plain text colour, and the tabard gets
    // colour 7 instead. A null team takes the same way. A team without a tabard passes null for it
    // but keeps its colour. The request lives on the stack, so it is valid only during the send.
    void ShowTeam(EChild nameChild, EChild tabardChild, const MissionObserve::Team* team) const {
        constexpr u32 COLOR_OF_NO_TEAM = 7;
        const u32 colorId = team ? team->colorId : 0;
        const GrColor color = colorId ? ConstColorGetTeamAlt(colorId) : UI_COLOR_TEXT;
        CtlTextSetCodedText(Child(nameChild), team ? team->name : TextEncodeId(OB_TEXT_THE_WILD));
        CtlTextSetColor(Child(nameChild), &color);
        const UiTabardRequest request{colorId ? colorId : COLOR_OF_NO_TEAM,
                                      team && team->hasTabard ? &team->tabard : nullptr};
        Send(tabardChild, UI_TABARD_MSG_SET, &request);
    }
    void ShowTime() const {
        constexpr u32 TEXT_ELAPSED = 829, SECONDS = 60;
        // The formatter gets seconds: 95 minutes go in as 5700.
        CtlTextSetCodedText(
            Child(CHILD_TIME),
            TextEncodeIdArgs(TEXT_ELAPSED, {{TEXT_CODED1, ConstTimeFormatElapsed(m_minutes * SECONDS)}}));
    }

    u32 m_minutes = 0, m_lastMinuteMs = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<OB_CARD_MSG_SHOW, &CObGameCard::ShowGame>()};
};

}  // namespace

u32 ObGameCardProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CObGameCard>(hdr, msg, out);
}
