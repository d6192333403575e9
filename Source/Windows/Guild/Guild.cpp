/*
 * Builds the guild window and keeps what it remembers in s_context, which outlives the frames.
 * CGuildWindow holds one content frame and rebuilds it when guild data are loaded or reset or the
 * player joins a guild: CGuildNav for a player with a guild, the invitations page for one without.
 * CGuildNav puts name, status and a travel button beside its pages, and messages about guild data
 * lead back to its Refresh.
 */
#include "Windows/Guild/Guild.h"

#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Text/ConstChar.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Ui/Core/UiApi.h"
#include "Windows/Guild/GuildUiInternal.h"

namespace {

GuildContext s_context;

class CGuildNav : public CUiCtl {
    enum EChild : i32 { CHILD_NAME, CHILD_STATUS, CHILD_TRAVEL, CHILD_PAGES };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_TO_HALL = 511, TEXT_LEAVE_HALL = 512;
        // The position in this table is the page code, from 0 for the roster to 3 for the
        // alliance, and s_context.page stores that code. Another order would make a remembered
        // page open a different one.
        constexpr struct {
            u32 title;
            FrameMsgProc proc;
        } PAGES[] = {{535, GuildRosterProc},
                     {536, GuildStatusPageProc},
                     {534, GuildInvitationsPageProc},
                     {533, GuildAllianceProc}};
        m_nameId = FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_CENTER, CHILD_NAME,
                               UiCtlHeaderTextProc, {}, u"TxtGuild");
        m_travelId = GuildUiCreateButton(m_frameId, CHILD_TRAVEL, u"BtnTravel",
                                         GuildUiIsVisitingHall() ? TEXT_LEAVE_HALL : TEXT_TO_HALL);
        FrameSetClassFlags(m_travelId, UiCtlBtnProc, UI_BTN_SMALL, 0);
        FrameSetLayer(m_travelId, 1);
        m_statusId = FrameCreate(m_frameId, 0, CHILD_STATUS, CtlTextMlProc, {}, u"TxtStatus");
        FrameSetMouseFlags(m_statusId, 0, FRAME_ALL_FLAGS);
        // Read before the page control exists, since a selection it reports while being filled
        // goes through OnFrameNotify into s_context.page and would replace the remembered page.
        const i32 savedPage = static_cast<i32>(s_context.page);
        const FrameId pagesId = FrameCreate(m_frameId, 0, CHILD_PAGES, UiCtlPageProc, {}, u"Pages");
        for (i32 code = 0; const auto& page : PAGES)
            CtlPageAddPage(pagesId, {TextEncodeId(page.title), 0, code++, page.proc, {}});
        CtlPageSelectPage(pagesId, savedPage);
        FrameSetForm(m_frameId, u"GuildNav");
        Refresh();
    }

    // Reads the values anew instead of taking them from a message, so one handler serves many
    // messages and the first fill too. The name, status and travel frames must exist by then.
    void Refresh() const {
        CtlTextSetCodedText(m_nameId, GuildUiFormatName(GuildCliGetName(0), GuildCliGetTag(0)));
        CtlTextMlSetCodedText(m_statusId, GetStatusText());
        FrameShow(m_travelId, GuildUiCanTravel() && GuildCliGetStatus(0) >= GUILD_STATUS_HALL);
    }

    static const char16_t* GetStatusText() {
        constexpr u32 TEXT_STATUS = 31242, TEXT_HAS_NONE = 537;
        u32 faction, points;
        GuildCliGetAllianceFaction(&faction, &points);
        // Zero means none: 0 gives TEXT_HAS_NONE, while 7 gives TEXT_NUMBER with 7. A faction from
        // GUILD_NO_FACTION upwards also shows TEXT_HAS_NONE.
        const u32 place = GuildCliGetValue1(0);
        const u32 factionName = faction < GUILD_NO_FACTION ? ConstCharGetFactionName(faction) : TEXT_HAS_NONE;
        return TextEncodeIdArgs(
            TEXT_STATUS, {{TEXT_NUM1, GuildCliGetValue2(0)},
                          {TEXT_NUM2, points},
                          {TEXT_NUM3, GuildCliGetValue3(0)},
                          {TEXT_CODED1, TextEncodeId(UiErrorTypeGetText(GuildCliGetRegion(0)))},
                          {TEXT_CODED2, TextEncodeIdArgs(place ? TEXT_NUMBER : TEXT_HAS_NONE, {{TEXT_NUM1, place}})},
                          {TEXT_CODED3, TextEncodeId(factionName)}});
    }

    // A refused or cancelled journey gives back the button that the click disabled.
    void OnStay() const { FrameEnable(m_travelId, true); }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_PAGES && notify.notifyId == CTL_PAGE_NOTIFY_SELECT)
            s_context.page = notify.param.Value();
        if (notify.childCode != CHILD_TRAVEL || notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        // Disabled before the broadcast, so that a second click cannot repeat the request and a
        // refusal arriving during the broadcast can still enable the button through OnStay.
        FrameEnable(m_travelId, false);
        if (GuildUiIsVisitingHall()) return FrameBroadcastMsg(UI_MSG_GUILD_LEAVE_HALL);
        // The message carries the address of this local, which is valid only until the broadcast
        // returns.
        const GameKey key = GuildCliGetPlayerGuildKey();
        FrameBroadcastMsg(UI_MSG_GUILD_TRAVEL_HALL, &key);
    }

    FrameId m_nameId = 0, m_statusId = 0, m_travelId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PARTY_REFUSED, &CGuildNav::OnStay>(),
                                             UiOn<UI_MSG_TRAVEL_CANCELLED, &CGuildNav::OnStay>(),
                                             UiOn<UI_MSG_GUILD_INFO_UPDATED, &CGuildNav::Refresh>(),
                                             UiOn<UI_MSG_GUILD_INFO_ADDED, &CGuildNav::Refresh>(),
                                             UiOn<UI_MSG_GUILD_ALLIANCE_ADD, &CGuildNav::Refresh>(),
                                             UiOn<UI_MSG_GUILD_ALLIANCE_REMOVE, &CGuildNav::Refresh>(),
                                             UiOn<UI_MSG_GUILD_VALUE1_CHANGED, &CGuildNav::Refresh>(),
                                             UiOn<UI_MSG_GUILD_VALUE2_CHANGED, &CGuildNav::Refresh>(),
                                             UiOn<UI_MSG_GUILD_VALUE3_CHANGED, &CGuildNav::Refresh>(),
                                             UiOn<UI_MSG_GUILD_FACTION_CHANGED, &CGuildNav::Refresh>(),
                                             UiOn<UI_MSG_GUILD_STATUS_CHANGED, &CGuildNav::Refresh>(),
                                             UiOn<UI_MSG_GUILD_NAME_CHANGED, &CGuildNav::Refresh>()};
};

class CGuildWindow : public CUiCtl {
    static constexpr i32 CHILD_CONTENT = 0;

    void OnFrameCreate(FrameParam) override { Build(); }
    // Replies reach GuildTransactionOnReply through this window's handler, so its transactions are
    // dropped along with it.
    void OnFrameDestroy() override { GuildTransactionDropAll(); }
    void OnReply(const UiMsgGuildReply& reply) const { GuildTransactionOnReply(reply); }
    // Destroys the old content first, so repeated messages leave at most one frame under
    // CHILD_CONTENT. Until the guild data are loaded the window stays empty, and
    // UI_MSG_GUILD_LOADED then builds it.
    void Build() const {
        UiDestroyChild(m_frameId, CHILD_CONTENT);
        if (!GuildCliIsLoaded()) return;
        FrameCreate(m_frameId, FRAME_STYLE_FILL, CHILD_CONTENT,
                    GuildCliGetPlayerGuild() ? UiCtlProc<CGuildNav> : GuildInvitationsPageProc);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_GUILD_JOINED, &CGuildWindow::Build>(),
                                             UiOn<UI_MSG_GUILD_RESET, &CGuildWindow::Build>(),
                                             UiOn<UI_MSG_GUILD_LOADED, &CGuildWindow::Build>(),
                                             UiOn<UI_MSG_GUILD_TRANSACTION_REPLY, &CGuildWindow::OnReply>()};
};

}  // namespace

u32 GuildWindowProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGuildWindow>(hdr, msg, out);
}

GuildContext& GuildContextGet() {
    return s_context;
}

// Assigns in place, so references from GuildContextGet and pointers to its members, such as the
// one the alliance categories hold, stay valid.
void GuildContextReset() {
    s_context = {};
}
