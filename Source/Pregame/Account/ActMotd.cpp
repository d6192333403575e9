/*
 * Fills a panel with lines that open and close, and fades it in once there is something to show.
 * Build does the work on creation, on a change of language and on two net events: it starts an
 * empty list, then adds the messages from the file that suit the player's language and territory,
 * the seasons running now, and the two weekly rotations. Each line is a CMotdRow, which gets its
 * texts through a RowInit and afterwards looks after itself. The row count in CMotd ties the steps
 * together and has to be reset with the list.
 */
#include "Base/Log.h"
#include "Base/OsTime.h"
#include "Base/Profile.h"
#include "Base/Str.h"
#include "Base/Time.h"
#include "Base/TokenTable.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Graphics/GrFont.h"
#include "Net/NetLogin.h"
#include "Pregame/Account/ActInternal.h"
#include "Text/ConstFont.h"
#include "Text/ConstTime.h"
#include "Text/Lang.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtnExpand.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"

// The message of the day beside the login: what the account server has to say, what the season brings, and what the
// week does. A line opens when it is clicked.

namespace {

// ---- A line ----

struct RowInit {
    // An id other than TEXT_NONE wins over the string beside it; header and body are decided
    // separately.
    u32 headerId, bodyId;  // texts of the game, or TEXT_NONE and these
    const char16_t* header = u"";
    const char16_t* body = u"";
    bool isExpanded = false;
};

class CMotdRow : public CUiCtl {
    enum EChild : i32 { CHILD_BTN = 0, CHILD_HEADER = 1, CHILD_BODY = 2 };
    static constexpr f32 LEFT = 20, WIDTH = 310, GAP = 10, BTN = 16;

    void OnFrameCreate(FrameParam createParam) override {
        const RowInit& init = *createParam.As<const RowInit>();
        // Set before the children are made, because the body's hidden style and the button's check
        // mark are both taken from it.
        m_isExpanded = init.isExpanded;
        const auto encode = [](u32 textId, const char16_t* text) {
            return textId == TEXT_NONE ? TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, text}}) : TextEncodeId(textId);
        };
        constexpr u32 STYLES = UI_STYLE_IN_LAYOUT;
        const FrameId bodyId = FrameCreate(m_frameId, STYLES | (m_isExpanded ? 0 : FRAME_STYLE_HIDDEN), CHILD_BODY,
                                           CtlTextMlProc, encode(init.bodyId, init.body));
        CtlTextMlSetAnchorColor(bodyId, &ACT_COLOR_LINK);
        CtlTextMlSetSecondColor(bodyId, &ACT_COLOR_LINK_HOVERED);

        // Traditional Chinese gets the emphasised body style in full white, the other languages
        // the header style in a slightly darker tone.
        const bool isWhite = TextGetLanguage() == LANG_CHINESE_TRADITIONAL;
        const GrColor color = isWhite ? 0xFFFFFFFF : 0xFFF0F0F0;
        const FrameId headerId =
            FrameCreate(m_frameId, STYLES, CHILD_HEADER, CtlTextMlProc, encode(init.headerId, init.header));
        FrameSetTextStyle(headerId, isWhite ? TEXT_STYLE_BODY_EMPHASIS : TEXT_STYLE_HEADER_1);
        CtlTextMlSetThirdColor(headerId, &color);
        CtlTextMlSetFlags(headerId, GR_TEXT_SHADOW_DOWN_RIGHT);
        FrameSetSystemCursor(headerId, FRAME_CURSOR_LINK);
        const FrameId btnId = FrameCreate(m_frameId, 0, CHILD_BTN, UiCtlBtnExpandProc);
        CtlBtnSetChecked(btnId, m_isExpanded);
        FrameSetSystemCursor(btnId, FRAME_CURSOR_LINK);
    }

    // The gap is counted with the body, so a closed row adds exactly 0 and the sums in layout and
    // measuring need no case of their own.
    f32 MeasureBody() const { return m_isExpanded ? FrameMeasure(Child(CHILD_BODY), {WIDTH, 0}).height + GAP : 0; }
    // With a body 40 high and a header 20 high, MeasureBody gives 50: the body lies at 10, the
    // header at 60 and the button at 10 + 50 + 20 - 3 - 16 = 61, ending 3 short of the header's
    // far edge. OnFrameMeasure must agree with this: 20 + 20 + 50 = 90 leaves a gap of 10 beyond
    // the header. Closed, the header lies at 10 and the row is 40 high.
    void OnFrameLayout(const FrameMsgLayout&) override {
        const f32 body = MeasureBody();
        if (m_isExpanded) FrameSetRect(Child(CHILD_BODY), {LEFT, GAP}, {WIDTH, body - GAP});
        const Size2f header = FrameMeasure(Child(CHILD_HEADER), {WIDTH, 0});
        FrameSetRect(Child(CHILD_HEADER), {LEFT, GAP + body}, header);
        FrameSetRect(Child(CHILD_BTN), {0, GAP + body + header.height - 3 - BTN}, {BTN, BTN});
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const Size2f header = FrameMeasure(Child(CHILD_HEADER), {WIDTH, 0});
        *measure.size = {LEFT + WIDTH, header.height + 2 * GAP + MeasureBody()};
    }

    // The new state comes from m_isExpanded, not from the button, so a click on the header works
    // the same way and the button is brought into line at the end.
    void Toggle() {
        constexpr u32 FILE_TICK = 175328;
        UiPlaySound(FILE_TICK);
        m_isExpanded = !m_isExpanded;
        FrameShow(Child(CHILD_BODY), m_isExpanded);
        Rearrange();
        CtlBtnSetChecked(Child(CHILD_BTN), m_isExpanded);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const bool isToggled = notify.notifyId == CTL_BTN_NOTIFY_CHECKED || notify.notifyId == CTL_BTN_NOTIFY_UNCHECKED;
        if ((notify.childCode == CHILD_BTN && isToggled) ||
            (notify.childCode == CHILD_HEADER && notify.notifyId == FRAME_NOTIFY_MOUSE_DOWN))
            return Toggle();
        if (notify.childCode != CHILD_BODY || notify.notifyId != CTL_TEXT_ML_NOTIFY_CLICK) return;
        char16_t address[256];
        CtlTextMlGetAnchorParam(notify.frameId, notify.param.Value(), address, arrsize(address));
        // A link without a parameter of its own uses its visible text as the address.
        if (!*address) CtlTextMlGetAnchorText(notify.frameId, notify.param.Value(), address, arrsize(address));
        UiOpenUrlWide(address);
    }

    bool m_isExpanded = false;
};

// ---- Who reads it ----

constexpr CTokenTable::Token s_flagTokens[] = {
    {u"LangEnglish", 0x1},  {u"LangKorean", 0x2},    {u"LangFrench", 0x4},    {u"LangGerman", 0x8},
    {u"LangItalian", 0x10}, {u"LangSpanish", 0x20},  {u"LangCHT", 0x40},      {u"LangCHS", 0x80},
    {u"LangJPN", 0x100},    {u"LangPolish", 0x200},  {u"LangRussian", 0x400}, {u"LocAmerica", 0x10000},
    {u"LocKorea", 0x20000}, {u"LocEurope", 0x40000}, {u"LocCHT", 0x80000},    {u"LocJPN", 0x100000},
    {u"LocCHS", 0x200000},  {u"LocCHN", 0x400000},
};
// Languages take bits 0 to 10 and places bits 16 to 22. Build makes its mask by shifting, so a
// token's bit has to agree with the number of its language or territory.
static_assert(arrsize(s_flagTokens) == 18);

// Joins the flags of the words in text: "LangFrench LocEurope" gives 0x4 | 0x40000 = 0x40004.
// Empty text gives 0 and succeeds. An unknown word ends the parsing with false, and flags then
// holds only the words before it, so the caller must not use it.
bool ParseFlags(const char16_t* text, u32* flags) {
    static const CTokenTable s_tokens(s_flagTokens);
    *flags = 0;
    for (;;) {
        TArray<char16_t> word;
        if (!StrTokenize(&text, &word, u" \t\"")) return true;
        const char16_t* cursor = word.begin();
        i32 flag;
        if (!s_tokens.ParseToken(&cursor, &flag)) {
            LogMsg(LOG_ERROR, "Unknown flag token '%s' in MotD file", word.begin());
            return false;
        }
        *flags |= static_cast<u32>(flag);
    }
}

// ---- What the season and the week bring ----

struct Date {
    u32 month, day, hour;
};
struct Season {
    Date start, end;  // UTC; an end before its start lies in the next year
    u32 headerId, bodyId;
};
constexpr Season s_calendar[] = {
    {{1, 24, 20}, {2, 7, 20}, 99835, 99836},   {{6, 20, 19}, {7, 4, 19}, 99845, 99846},
    {{10, 11, 19}, {11, 2, 20}, 99855, 99856}, {{12, 12, 20}, {1, 2, 20}, 99859, 99860},
    {{1, 1, 0}, {1, 2, 20}, 99859, 99860},     {{3, 7, 19}, {3, 21, 19}, 99837, 99838},
    {{4, 1, 7}, {4, 2, 7}, 99839, 99840},      {{4, 3, 19}, {4, 17, 19}, 99841, 99842},
    {{4, 15, 19}, {5, 6, 19}, 99843, 79553},   {{7, 17, 19}, {7, 31, 19}, 99847, 99848},
    {{8, 18, 19}, {9, 1, 19}, 99849, 99850},   {{9, 6, 19}, {9, 20, 19}, 99851, 99852},
    {{10, 1, 7}, {11, 1, 8}, 99853, 99854},    {{11, 14, 20}, {11, 28, 20}, 99857, 99858},
};

// Both ends are exclusive, and the start is always put in the current year. For a season from 12
// December to 2 January the end moves to next year, as 1 < 12, which is right in December; in
// January the start lies eleven months ahead and the test fails. That is why the calendar has a
// second entry from 1 January with the same texts.
bool IsNow(const Season& season) {
    const u64 now = TimeSecondsToFileTime(TimeGetSeconds());
    OsTimeDesc desc;
    OsTimeToDesc(now, &desc);
    const auto toTime = [&](const Date& date, u32 year) {
        return OsTimeFromDesc({year, date.month, date.day, 0, date.hour, 0, 0});
    };
    return toTime(season.start, desc.year) < now &&
           now < toTime(season.end, desc.year + (season.end.month < season.start.month));
}

struct Rotation {
    u32 value;
    u32 headerId;  // the body's follows
};
// Rows are looked up by value, so their order here doesn't matter.
constexpr Rotation s_rotationA[] = {{24, 100075},  {12, 100069},  {25, 100073},  {23, 100081}, {128, 100085},
                                    {129, 100079}, {130, 100071}, {131, 100077}, {132, 100083}};
constexpr Rotation s_rotationB[] = {{28, 100057}, {9, 100065}, {14, 100063}, {92, 100067}, {6, 100059}, {30, 100061}};

// ---- The panel ----

class CMotd : public CUiCtl {
    enum EChild : i32 { CHILD_ANNOUNCE = 0, CHILD_LIST = 1 };
    static constexpr f32 FADE_SECONDS = 0.25f;

    void OnFrameCreate(FrameParam) override {
        ActAddText(m_frameId, CHILD_ANNOUNCE, 33250, u"Announce", 0, TEXT_STYLE_HEADER_2);
        FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_LIST, UiCtlViewProc, {}, u"List");
        // Build fades out from the current opacity, so starting at 0 keeps the empty panel from
        // flashing up. The list must exist by now too, since Build puts a page into it.
        FrameSetOpacity(m_frameId, 0);
        Build();
        FrameSetForm(m_frameId, u"Motd");
    }
    // A new text language also changes which messages fit the mask, so the rows are chosen anew.
    void OnFrameLanguage(const FrameMsgLanguage&) override { Build(); }
    void OnFrameNet(const FrameMsgNet& net) override {
        // The territory event makes up for a Build that had to stop because the territory wasn't
        // known yet.
        if (net.code == NET_EVENT_AUTH_TERRITORY || net.code == NET_EVENT_MOTD_REPLACED) Build();
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 FILE_BORDER = 134710;
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            UiAddBorder(m_frameId, draw.frameRect, FILE_BORDER, {128, 128}, FRAME_BACKGROUND_LAYER);
    }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {16, 16, 16, 16}; }

    void Build() {
        FrameFade(m_frameId, FrameGetOpacity(m_frameId), 0, FADE_SECONDS);
        i32 territory = TERRITORY_UNKNOWN;
        // Without a territory the panel stays faded out and the old rows and their count are left
        // untouched.
        if (NetGameClientGetAuthTerritory(&territory) == -1) return;
        m_rows = 0;
        CtlViewSetPage(Child(CHILD_LIST), 0, CtlFrameListProc);
        // Besides choosing a default, this keeps the shift below within the bits meant for places.
        if (territory < 0 || territory >= TERRITORIES) territory = TERRITORY_AMERICA;
        // One place bit and one language bit: territory 2 with language 2 gives 0x40000 | 0x4 =
        // 0x40004.
        AddMessages(0x10000u << territory | 1u << TextGetLanguage());
        // Seasons may overlap: from 15 to 17 April, 19:00 each, two of them get a row.
        for (const Season& season : s_calendar)
            if (IsNow(season)) AddRow({season.headerId, season.bodyId});
        AddRotation(s_rotationA, ConstWeeklyRotationA());
        AddRotation(s_rotationB, ConstWeeklyRotationB());
        // Starts from 0 whatever the fade above had reached. With no rows the panel remains
        // invisible.
        if (m_rows) FrameFade(m_frameId, 0, 1, FADE_SECONDS);
    }
    // Each section of the file is one message, except ChatFilter. A missing key reads as an empty
    // string, so a message without "exact" and "partial" is for everyone. An unknown flag drops
    // that message only.
    void AddMessages(u32 mask) {
        const HProfile profile = ProfileCreate();
        if (ProfileAddFile(profile, ConstFileName(FILE_MESSAGE_OF_THE_DAY))) {
            const HProfSectionEnum sections = ProfileSectionEnumCreate(profile);
            while (const char16_t* section = ProfileSectionEnumNext(sections)) {
                if (!StrCmpI(section, u"ChatFilter")) continue;
                const auto get = [&](const char16_t* key) { return ProfileGetString(profile, section, key, u""); };
                u32 exact, partial;
                if (!ParseFlags(get(u"exact"), &exact) || !ParseFlags(get(u"partial"), &partial)) continue;
                // All "exact" flags must be in the mask, but one of the "partial" flags is enough.
                // For mask 0x40004, partial 0xC (French or German) fits because of 0x4, while 0x8
                // alone doesn't. As the mask has a single language, two languages under "exact"
                // can never fit.
                if ((exact & mask) != exact || (partial && !(partial & mask))) continue;
                // The strings come from the profile, so the row is added while that is still open.
                AddRow({TEXT_NONE, TEXT_NONE, get(u"header"), get(u"text")});
            }
            HandleClose(sections);
        }
        HandleClose(profile);
    }
    // A value that isn't in the table adds no row. The body's text follows the header's: 100075
    // goes with 100076.
    void AddRotation(std::span<const Rotation> rotation, u32 value) {
        for (const Rotation& row : rotation)
            if (row.value == value) AddRow({row.headerId, row.headerId + 1});
    }
    void AddRow(RowInit row) {
        // Only the first row after a Build starts open, whichever source it came from. This must
        // be read before m_rows is raised below.
        row.isExpanded = !m_rows;
        CtlFrameListAddItem(Child(CHILD_LIST), 0, m_rows++, UiCtlProc<CMotdRow>, &row);
    }

    // Rows added since the last Build. It also serves as the next row's code in the list, and at
    // the end it decides whether the panel fades in.
    u32 m_rows = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_LANGUAGE, &CMotd::OnFrameLanguage>(),
                                             UiOn<FRAME_MSG_NET, &CMotd::OnFrameNet>()};
};

}  // namespace

u32 ActMotdProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CMotd>(hdr, msg, out);
}
