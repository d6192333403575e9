/*
 * Lets the player donate a fixed number of faction points, once he has typed his own name. The
 * page has his coded name decoded and, when the text is ready, passes it to the confirm panel. The
 * panel compares it with what is typed and notifies the page whenever the match begins or ends.
 * Refresh joins that result with the allegiance, the guild, the alliance and the points, and from
 * them sets the texts, the visible parts and the button. Answers and changes of guild or points
 * lead back to Refresh.
 */
#include "Game/Char/CharCli.h"
#include "Game/Chat/ChatFilter.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MsCli.h"
#include "Net/NetConst.h"
#include "Ui/Controls/GmCtlEditReleaseFocus.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnPage.h"

// The player gives what his faction owes him to the standing of his guild's alliance, and confirms it with his name.

namespace {

// FEW_POINTS is the highest number that still counts as few. NO_ALLEGIANCE is the answer of
// CharCliGetAllegiance that fits both factions.
constexpr u32 DONATION = 5000, FEW_POINTS = 2499, NO_ALLEGIANCE = 4;

struct FactionTexts {
    u32 title;
    u32 ready, other, few, otherAlliance, some, noGuild;  // why the player can or can't donate
    u32 confirmTitle, confirm;
};
// One row for each faction; the faction, 0 or 1, is the index here and in s_stats.
constexpr FactionTexts s_texts[] = {{1012, 1011, 1013, 1014, 1015, 1016, 1017, 1021, 1020},
                                    {1018, 31190, 31191, 31192, 31193, 31194, 31195, 1022, 1019}};
constexpr u32 s_stats[] = {CHAR_STAT_FACTION_0, CHAR_STAT_FACTION_1};

// Gives an empty string when there is no leader guild or its name isn't known, so callers can use
// the result without a null check.
const char16_t* GetLeaderName() {
    const u32 leader = GuildCliGetAllianceLeaderGuild();
    const char16_t* const name = leader ? GuildCliGetName(leader) : nullptr;
    return name ? name : u"";
}

// ---- The panel in which the name is typed; the create parameter is the faction ----

enum EConfirmMsg : u32 {
    CONFIRM_MSG_SET_NAME = FRAME_MSG_EX,  // const char16_t*
    CONFIRM_MSG_CLEAR,                    // what is typed
};
enum EConfirmNotify : u32 {
    CONFIRM_NOTIFY_MATCH = FRAME_NOTIFY_EX,  // param: whether the typed name is the player's
    CONFIRM_NOTIFY_ENTER,
};

// Knows nothing of points or guilds: it reports whether the typed name matches, and the page
// decides what follows.
class CConfirm : public CUiCtl {
    enum EChild : i32 { CHILD_TITLE, CHILD_TEXT, CHILD_EDIT };

    void OnFrameCreate(FrameParam faction) override {
        constexpr u32 TEXT_HINT = 1009;
        constexpr u32 EDIT_STYLES = CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_LOWERCASE | CTL_EDIT_STYLE_UPPERCASE |
                                    CTL_EDIT_STYLE_ENABLE_IME | CTL_EDIT_STYLE_MULTIWORD | CTL_EDIT_STYLE_NUMERIC;
        // Has to be set before the title is made, because the faction selects its text.
        m_faction = faction.Value();
        const FrameId titleId = UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TITLE, CtlTextMlProc,
                                                TextEncodeId(s_texts[m_faction].confirmTitle));
        FrameSetTextStyle(titleId, TEXT_STYLE_HEADER_2);
        // Stays empty until SetName, as the text contains the player's name.
        UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TEXT, CtlTextMlProc);
        const FrameId editId =
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | EDIT_STYLES, CHILD_EDIT, GmCtlEditReleaseFocusProc);
        CtlEditSetMaxChars(editId, NET_NAME_CHARS);
        CtlEditSetHintText(editId, TextEncodeId(TEXT_HINT));
    }
    void OnFrameEnable(bool isEnabled) override { Enable(CHILD_EDIT, isEnabled); }

    // Keeps its own copy of the name for later comparisons, then compares at once, since the edit
    // field may already hold text.
    void SetName(const char16_t* name) {
        m_name = name;
        CtlTextMlSetCodedText(
            Child(CHILD_TEXT),
            TextEncodeIdArgs(s_texts[m_faction].confirm, {{TEXT_STR1, m_name.c_str()}, {TEXT_STR2, GetLeaderName()}}));
        Compare();
    }
    // Compare withdraws an earlier match from the page. Should the edit control report the change
    // as well, the second comparison finds nothing new and sends nothing.
    void Clear() {
        CtlEditSetText(Child(CHILD_EDIT), u"");
        Compare();
    }
    void Compare() {
        char16_t typed[NET_NAME_CHARS];
        CtlEditGetText(Child(CHILD_EDIT), arrsize(typed), typed);
        // Until the name is known, m_name is empty and would equal an empty field; the first test
        // prevents that match. The comparison is exact, including upper and lower case.
        const bool isMatch = !m_name.empty() && m_name == typed;
        // Notifies on a change only. For the name Anna, typing Ann sends nothing, Anna sends true
        // and Annab sends false.
        if (std::exchange(m_isMatch, isMatch) != isMatch) FrameNotify(m_frameId, CONFIRM_NOTIFY_MATCH, isMatch);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_EDIT) return;
        if (notify.notifyId == CTL_EDIT_NOTIFY_CHANGED) Compare();
        if (notify.notifyId == CTL_EDIT_NOTIFY_ENTER && m_isMatch) FrameNotify(m_frameId, CONFIRM_NOTIFY_ENTER);
    }

    void Arrange(CUiRoom& room) override {
        const f32 line = FrameGetTextHeight(m_frameId);
        room.Top(CHILD_TITLE);
        room.Gap(line);
        room.Top(CHILD_TEXT);
        room.Gap(line);
        room.Top(CHILD_EDIT);
        room.Gap(line / 2);
    }

    u32 m_faction = 0;
    std::u16string m_name;
    // What the page was last told. It must start out equal to the page's m_isNameTyped, as the
    // first notification comes with the first difference.
    bool m_isMatch = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<CONFIRM_MSG_SET_NAME, &CConfirm::SetName>(),
                                             UiOn<CONFIRM_MSG_CLEAR, &CConfirm::Clear>()};
};

// ---- The page ----

class CAdjustFactionPage : public CVnPage {
    enum EChild : i32 { CHILD_TEXT, CHILD_TITLE, CHILD_DONATE, CHILD_EXIT, CHILD_CONFIRM, CHILD_NOTICE };

public:
    CAdjustFactionPage()
        : CVnPage({CHAR_TRANSACTION_GUILD_ADJUST_FACTION, CHILD_DONATE, CHILD_EXIT, CHILD_NOTICE, VN_SOUND_NONE}) {}

private:
    void OnOpen(const CharTransactionService& offer) override {
        constexpr u32 TEXT_DONATE = 1010;
        // The comparison turns 1 into 1 and any other value into 0, so the result is a valid index
        // into s_texts and s_stats.
        m_faction = offer.two.values[0] == 1;
        const FrameId titleId =
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTLTEXT_STYLE_RIGHT, CHILD_TITLE, CtlTextProc,
                        TextEncodeIdArgs(s_texts[m_faction].title, {{TEXT_NUM1, DONATION}, {TEXT_NUM2, DONATION}}));
        FrameSetTextStyle(titleId, TEXT_STYLE_CONTROL);
        UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TEXT, CtlTextMlProc);
        FrameSubclass(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_CONFIRM, UiCtlProc<CConfirm>, m_faction),
                      UiCtlPanelProc, UI_PANEL_DARK);
        CreateButtons(TEXT_DONATE);
        // The decoded text arrives in OnFrameTextReady. Without a coded name the panel gets no
        // name, so nothing typed can match and the donation stays disabled.
        if (const char16_t* const playerName = CharCliPlayerGetCodedName(MissionCliGetPlayerId()))
            FrameDecodeText(m_frameId, playerName, 0);
        Refresh();
    }
    void OnFrameTextReady(const FrameMsgTextReady& ready) override {
        CtCopyPlainName(m_playerName, ready.text, arrsize(m_playerName));
        Refresh();
        Send(CHILD_CONFIRM, CONFIRM_MSG_SET_NAME, m_playerName);
    }

    u32 GetPoints() const { return CharCliGetStat(s_stats[m_faction]); }
    // A player without an allegiance may donate to either faction; otherwise his must be this one.
    bool IsAllegianceRight() const {
        const u32 allegiance = CharCliGetAllegiance();
        return allegiance == NO_ALLEGIANCE || allegiance == m_faction;
    }
    bool IsAllianceRight() const {
        u32 faction, points;
        GuildCliGetAllianceFaction(&faction, &points);
        return faction == m_faction;
    }
    bool CanDonate() const {  // as soon as he has enough points
        return GuildCliGetPlayerGuild() && IsAllegianceRight() && IsAllianceRight();
    }

    // The first obstacle found is the one shown. The guild is checked before the alliance, so a
    // player without a guild reads about that and not about a wrong alliance.
    u32 GetMainText() const {
        const FactionTexts& texts = s_texts[m_faction];
        if (!IsAllegianceRight()) return texts.other;
        if (!GuildCliGetPlayerGuild()) return texts.noGuild;
        if (!IsAllianceRight()) return texts.otherAlliance;
        // 2499 points are few, 2500 to 4999 are some, and from 5000 on the donation is ready.
        return GetPoints() <= FEW_POINTS ? texts.few : GetPoints() < DONATION ? texts.some : texts.ready;
    }
    // Derives the whole display from the current state, so that it can be called after any change
    // and in any order.
    void Refresh() const {
        u32 faction, points;
        GuildCliGetAllianceFaction(&faction, &points);
        CtlTextMlSetCodedText(Child(CHILD_TEXT), TextEncodeIdArgs(GetMainText(), {{TEXT_NUM1, points},
                                                                                  {TEXT_NUM2, GetPoints()},
                                                                                  {TEXT_NUM3, DONATION},
                                                                                  {TEXT_STR1, m_playerName},
                                                                                  {TEXT_STR2, GetLeaderName()}}));
        const bool isReady = CanDonate() && GetPoints() >= DONATION;
        FrameShow(Child(CHILD_TITLE), CanDonate());
        FrameShow(Child(CHILD_CONFIRM), isReady);
        // While a donation is under way the panel stays visible but takes no input.
        Enable(CHILD_CONFIRM, isReady && !m_isIssued);
        FrameShow(Child(CHILD_DONATE), isReady);
        EnableAccept(isReady && !m_isIssued && m_isNameTyped);
        // Texts and visible parts may have changed, which affects both the arrangement and the
        // height the page asks for.
        FrameInvalidateLayout(m_frameId);
        FrameInvalidateSize(m_frameId);
    }

    void OnAccept() override {
        // If the request can't be issued, the typed name stays and the button remains usable.
        m_isIssued = CharCliGuildAdjustFaction(0, m_faction, DONATION);
        // The panel then reports the lost match, which resets m_isNameTyped, so a further donation
        // needs the name typed again.
        if (m_isIssued) Send(CHILD_CONFIRM, CONFIRM_MSG_CLEAR);  // the name has confirmed this one
        Refresh();
    }
    void OnFailed(u32) override { Refresh(); }
    void OnDone() override { Refresh(); }
    void OnStat(u32 stat) {
        // Changes of other stats don't touch this page.
        if (std::ranges::count(s_stats, stat)) Refresh();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_CONFIRM) return CVnPage::OnFrameNotify(notify);
        if (notify.notifyId == CONFIRM_NOTIFY_ENTER) return PressAccept();
        if (notify.notifyId != CONFIRM_NOTIFY_MATCH) return;
        m_isNameTyped = notify.param.Value();
        Refresh();
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 WIDTH = 400;
        const f32 line = FrameGetTextHeight(m_frameId);
        room.FitWidth(WIDTH, WIDTH);
        room.Top(CHILD_TEXT);
        room.Gap(line);
        // A hidden title is passed over together with its gap, which would otherwise leave an
        // empty line.
        if (IsShown(CHILD_TITLE)) {
            room.Top(CHILD_TITLE);
            room.Gap(line);
        }
        PlaceButtons(room, FRAME_MARGIN_TOP);
        room.Top(CHILD_CONFIRM);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        CUiCtl::OnFrameMeasure(measure);
    }  // its window fits

    u32 m_faction = 0;
    char16_t m_playerName[NET_NAME_CHARS] = {};
    // Follows CONFIRM_NOTIFY_MATCH; the page doesn't look into the edit field itself.
    bool m_isNameTyped = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_CHAR_STAT_CHANGED, &CAdjustFactionPage::OnStat>(),
                                             UiOn<UI_MSG_GUILD_JOINED, &CAdjustFactionPage::Refresh>(),
                                             UiOn<UI_MSG_GUILD_RESET, &CAdjustFactionPage::Refresh>(),
                                             UiOn<UI_MSG_GUILD_FACTION_CHANGED, &CAdjustFactionPage::Refresh>(),
                                             UiOnAll(CVnPage::HANDLERS)};
};

}  // namespace

u32 VnGuildAdjustFactionProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAdjustFactionPage>(hdr, msg, out);
}
