#include "Frame/Controls/CtlEditAutoComplete.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Chat/ChatEdit.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Chat/CommCli.h"
#include "Game/Guild/GuildCli.h"
#include "Game/UiMsg.h"
#include "GameView/GmView.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Text/TextId.h"
#include "View/AvApi.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Chat/GmChatMarkup.h"

namespace {

class ChatDeathTest : public InGameDeathTest {};

enum EPart : i32 { BUTTON, MESSAGE, NAME, FILTERS, LOG, TABS };

FrameId GetChat() {
    return FrameGetChild(GetGameView(), CONTROL_CHAT);
}
FrameId Get(EPart part) {
    return FrameGetChild(GetChat(), part);
}
FrameId GetList() {
    return FrameGetChild(Get(LOG), 0);
}
FrameId GetLine(u32 relation = CTL_FRAME_LIST_LAST) {
    FrameId id;
    CtlFrameListGetRelatedItem(GetList(), relation, 0, &id, nullptr);
    return id;
}
std::u16string Read(FrameId lineId) {
    TArray<char16_t> text;
    if (lineId) CtlTextMlGetText(FrameGetChild(lineId, 0), &text);
    return text.IsEmpty() ? u"" : text.Data();
}
std::u16string ReadEdit(EPart part) {
    char16_t text[200];
    CtlEditGetText(Get(part), arrsize(text), text);
    return text;
}
std::u16string Send(std::u16string_view message) {  // what goes to the server
    TypeText(message);
    PressKey(KEY_ENTER);
    const std::optional<ChatCmdSend> sent = TakeSent<ChatCmdSend>();
    return sent ? sent->text : u"";
}
void Hear(u32 commType, const char16_t* sender, const char16_t* text) {
    ChatMsgName line{.commType = commType, .text = {}, .sender = {}, .second = {}};
    StrCopy(line.text, text, arrsize(line.text));
    StrCopy(line.sender, sender, arrsize(line.sender));
    ClientReceive(line);
}

}  // namespace

TEST(ChatMarkup, KeepsWhatWasTypedQuotedAndLinksTemplates) {
    const std::u16string disclaimers[] = {u"S:", u"E:"};
    const std::u16string code = AccountCliTemplateEncodeSkills({1, 0, 0, {}, {}, {1, 2}});
    const std::u16string bracket = u"[Mine;" + code + u"]";
    const auto quoted = [](const std::u16string& words) {
        const std::string count = std::to_string(words.size());
        return u"<quote=" + std::u16string(count.begin(), count.end()) + u">" + words;
    };
    const struct {
        u32 commType;
        std::u16string words, shown;
        std::size_t links = 0;
    } cases[] = {
        {COMM_ALL, u"<c=#f00>red", quoted(u"<c=#f00>red")},
        {COMM_PARTY, u"a<p><p>b<b>c<p>", quoted(u"a") + quoted(u"b<b>c<p>")},
        {COMM_TRADE, bracket, quoted(bracket)},
        {COMM_GUILD, u"[a;!]" + bracket, quoted(u"[a;!]" + bracket)},
        {COMM_GUILD, u"<b>" + bracket + u"<b>",
         quoted(u"<b>") + u"<a=2 color=@Quest>[S:</a><a=2 color=4292927712><quote=4>Mine</a><a=2 color=@Quest>]</a>" +
             quoted(u"<b>"),
         1},
    };
    for (const auto& test : cases) {
        std::u16string line = u"Ann: <quote>" + test.words;
        EXPECT_EQ(GmChatMarkUp(&line, test.commType, 0, disclaimers).size(), test.links);
        EXPECT_TRUE(line == u"Ann: " + test.shown) << &test - cases;
    }
    // A name that looks like the beginning of somebody's words is none.
    const std::u16string name = quoted(u"<quote>Bob") + u": ";
    std::u16string line = name + u"<quote><b>";
    GmChatMarkUp(&line, COMM_ALL, 0, disclaimers);
    EXPECT_TRUE(line == name + quoted(u"<b>"));
}

TEST_F(ChatDeathTest, SendsWhatIsTypedToTheChannelOfItsTab) {
    Play({Do([] { GetRealm().accounts.guilds.all.clear(); }),
          Until("she has no guild", [] { return !GuildCliGetPlayerGuild(); }), Do([] {
              PressKey(KEY_ENTER);
              KeyOnDownEvent({KEY_ENTER, 1, 0});  // held a little too long
              EXPECT_TRUE(Send(u"Hello") == u"!Hello");
              EXPECT_FALSE(FrameIsShown(Get(MESSAGE)) || FrameGetFocus());  // it was opened for one line
          }),
          Until("the realm says it to all",
                [] { return Read(GetLine()) == u"<a=1>Anna Of The Tarn</a>: <quote=5>Hello"; }),
          Do([] {
              TypeKey('3', u'#', FRAME_MODIFIER_SHIFT);
              TypeKey('4', u'$', FRAME_MODIFIER_SHIFT);  // an empty line changes its tab
              EXPECT_TRUE(Send(u"Iron") == u"$Iron");
              TypeKey('2', u'@', FRAME_MODIFIER_SHIFT);
              EXPECT_TRUE(Send(u"Hi") == u"@Hi") << "the realm tells that she has no guild";

              for (const auto& [typed, sent] :
                   {std::pair{u"#Run", u"#Run"}, {u"/wave", u"/wave"}, {u"  ", u""}, {u"/HELP", u""}}) {
                  PressKey(KEY_ENTER);
                  EXPECT_TRUE(Send(typed) == sent);
              }
              PressKey(KEY_ENTER);
              PressKey(KEY_UP);
              PressKey(KEY_UP);
              EXPECT_TRUE(ReadEdit(MESSAGE) == u"/wave");
              PressKey(KEY_ESCAPE);

              PressKey(KEY_ENTER);
              EXPECT_TRUE(Send(u"안녕").empty());  // not in this territory
              EXPECT_TRUE(FrameHasFocus(Get(MESSAGE)));
          }),
          Do([] {
              FrameDestroy(GetChat());  // as at the end of a map
              FrameCreate(GetGameView(), 0, CONTROL_CHAT, GmChatProc);
              EXPECT_TRUE(ReadEdit(MESSAGE) == u"안녕");
              EXPECT_TRUE(FrameHasFocus(Get(MESSAGE)));
          })});
}

TEST_F(ChatDeathTest, AClickOnTheSelectedTabLeadsToItsLine) {
    Play({Do([] {
        EXPECT_FALSE(FrameGetFocus());
        ClickOn(FrameGetChild(Get(TABS), ~CtlPageGetSelectedPage(Get(TABS))));
        EXPECT_TRUE(Send(u"Hello") == u"!Hello");
    })});
}

TEST_F(ChatDeathTest, WhoeverClicksOnTheFirstHintAndThenFollowsItCanTalk) {
    Play({Do([] {
              PrefSetFlag(PREF_FLAG_CHAT_HINT, true);
              FrameSendMsg(GetChat(), GM_CHAT_MSG_OPEN_TEMPORARY);
          }),
          Do([] {
              ClickOn(Get(MESSAGE));
              PressKey(KEY_ENTER);
              EXPECT_TRUE(Send(u"Hello") == u"!Hello");
              PressKey(KEY_ENTER);
              ClickOn(Get(MESSAGE));
              PressKey(KEY_ENTER);
              EXPECT_FALSE(FrameGetFocus()) << "now he knows";
          })});
}

TEST_F(ChatDeathTest, TheSignThatIsTypedChoosesTheChannelWhateverItsKey) {
    static const struct {
        u32 key;
        char16_t sign;
        u32 modifiers;
        const char16_t* sent;
    } s_lines[] = {
        {KEY_QUOTE, u'\u00C4', FRAME_MODIFIER_SHIFT, u"!\u00C4hm"},  // German
        {'2', u'2', FRAME_MODIFIER_SHIFT, u"!2hm"},                  // French
        {'3', u'"', 0, u"\"Ann,hm"},
        {'Q', u'@', FRAME_MODIFIER_ALT, u"@hm"},
        {KEY_BACKSLASH, u'#', 0, u"#hm"},
        {'1', u'!', FRAME_MODIFIER_SHIFT, u"!hm"},
    };
    static const std::remove_extent_t<decltype(s_lines)> s_firstKeys[] = {
        {'7', u'/', FRAME_MODIFIER_SHIFT, u"/hm"},  // German
        {KEY_SLASH, u'!', 0, u"!hm"},               // French
        {KEY_RIGHT_BRACKET, u'$', 0, u"$hm"},
        {KEY_BACKSLASH, u'#', 0, u"#hm"},  // German and British
        {KEY_SLASH, u'/', 0, u"/hm"},
    };
    Play({Do([] {
        Hear(COMM_WHISPER, u"Ann", u"Are you there?");
        for (const auto& line : s_lines) {
            PressKey(KEY_ENTER);
            TypeKey(line.key, line.sign, line.modifiers);
            if (line.sign == u'"') PressKey(KEY_TAB);  // to her who spoke last
            EXPECT_TRUE(Send(u"hm") == line.sent) << &line - s_lines;
        }
        for (const auto& line : s_firstKeys) {  // also without a line
            TypeKey(line.key, line.sign, line.modifiers);
            EXPECT_TRUE(Send(u"hm") == line.sent) << &line - s_firstKeys;
        }
        TypeKey('3', u'"');  // French
        EXPECT_FALSE(FrameGetFocus()) << "a skill's key";
        for (const bool hasGuild : {true, false}) {
            if (!hasGuild) FrameBroadcastMsg(UI_MSG_GUILD_RESET);
            TypeKey(KEY_QUOTE, u'"', FRAME_MODIFIER_SHIFT);
            PressKey(KEY_TAB);
            EXPECT_TRUE(Send(u"hm") == u"\"Ann,hm");
        }
        PressKey(KEY_ENTER);
        EXPECT_TRUE(Send(u"@hm") == u"@hm") << "the realm tells that she has no guild";
        AvSetManualTarget(0);
        PressKey(KEY_ENTER, FRAME_MODIFIER_CTRL);
        EXPECT_TRUE(FrameHasFocus(Get(NAME))) << "whoever whispers to nobody is asked for a name";
    })});
}

TEST_F(ChatDeathTest, EscapeClosesALineThatHasLostTheKeyboardAlsoWhereItLeavesWindowsOpen) {
    static const auto loseAndClose = [](bool keepsWindows) {
        PrefSetFlag(PREF_FLAG_ESCAPE_KEEPS_WINDOWS, keepsWindows);
        PressKey(KEY_ENTER);
        EXPECT_TRUE(FrameHasFocus(Get(MESSAGE)));
        FrameSetFocus(0);  // as a click into the world
        PressKey(KEY_ESCAPE);
        EXPECT_FALSE(FrameIsShown(Get(MESSAGE)));
    };
    Play({Do([] { loseAndClose(false); }), Do([] { loseAndClose(true); }), Do([] {
              FrameSendMsg(GetChat(), GM_CHAT_MSG_OPEN);
              PressKey(KEY_ESCAPE);
              EXPECT_TRUE(FrameIsShown(Get(MESSAGE))) << "the whole chat is a window";
          })});
}

TEST_F(ChatDeathTest, WhispersToWhoeverIsClickedOrNamedOrSpokeLast) {
    Play({Do([] { Hear(COMM_TRADE, u"Mira Vale", u"Selling iron and amber."); }), Do([] {
              ClickOn(FrameGetRelative(FrameGetChild(GetLine(), 0), FRAME_REL_CHILD_FIRST));
              EXPECT_EQ(CtlEditGetSelection(Get(NAME)).max, 0u) << "a long name would show its end";
              EXPECT_TRUE(Send(u"How much?") == u"\"Mira Vale,How much?");

              TypeKey(KEY_QUOTE, u'"', FRAME_MODIFIER_SHIFT);  // the name is all selected
              TypeText(u"bob");
              PressKey(KEY_TAB);
              EXPECT_TRUE(Send(u"hi") == u"\"Bob,hi");

              TypeKey(KEY_QUOTE, u'"', FRAME_MODIFIER_SHIFT);
              TypeText(u"ann,");
              EXPECT_TRUE(Send(u"yes, you") == u"\"Ann,yes, you");

              Hear(COMM_WHISPER, u"Old Tom", u"Are you there?");
              PressKey(KEY_BACKSPACE);
              EXPECT_EQ(Send(std::u16string(200, u'a')).size(), 121u);
              EXPECT_TRUE(ReadEdit(NAME) == u"Old Tom");

              PrefSetFlag(PREF_FLAG_FRIENDS_WHISPER_ONLY, true);
              Hear(COMM_WHISPER, u"Stranger", u"psst");
              EXPECT_TRUE(CtEditGetLastWhisperName() == std::u16string_view(u"Old Tom"));

              TypeKey(KEY_QUOTE, u'"', FRAME_MODIFIER_SHIFT);
              PressKey(KEY_BACKSPACE);  // now all names are offered
          }),
          Do([] {
              FrameId offeredId;
              CtlFrameListGetRelatedShownItem(FrameGetChild(Get(NAME), CHILD_CANDIDATE_LIST), CTL_FRAME_LIST_FIRST, 0,
                                              &offeredId, nullptr);
              ClickOn(offeredId);
              const std::u16string name = ReadEdit(NAME);
              EXPECT_FALSE(name.empty());
              EXPECT_TRUE(Send(u"hello") == u"\"" + name + u",hello");
          })});
}

TEST_F(ChatDeathTest, ALineReachesNobodyButWhomItNames) {
    static const auto waitForNames = Until("the offered names", [] {
        FrameId offeredId = 0;
        CtlFrameListGetRelatedShownItem(FrameGetChild(Get(NAME), CHILD_CANDIDATE_LIST), CTL_FRAME_LIST_FIRST, 0,
                                        &offeredId, nullptr);
        return offeredId != 0;
    });
    Play({Do([] {
              Hear(COMM_WHISPER, u"Annika", u"Are you there?");
              TypeKey(KEY_QUOTE, u'"', FRAME_MODIFIER_SHIFT);  // without a line
          }),
          waitForNames, Do([] {
              EXPECT_TRUE(ReadEdit(NAME) == u"Annika");
              EXPECT_TRUE(Send(u"Ann, hello") == u"\"Ann, hello") << "she isn't who is offered for these letters";
              PressKey(KEY_ENTER);
              TypeKey(KEY_QUOTE, u'"', FRAME_MODIFIER_SHIFT);  // in a line
              EXPECT_TRUE(Send(u"Old Tom,hello") == u"\"Old Tom,hello");
              TypeKey(KEY_QUOTE, u'"', FRAME_MODIFIER_SHIFT);
              EXPECT_TRUE(Send(u",hello") == u"\"Old Tom,hello") << "he is still there";
              TypeKey(KEY_QUOTE, u'"', FRAME_MODIFIER_SHIFT);
              EXPECT_TRUE(Send(u"#hello") == u"#hello");

              ClickOn(Get(BUTTON));
          }),
          Do([] {
              ClickOn(FrameGetChild(Get(TABS), ~5));
              EXPECT_TRUE(Send(u"Mira Vale, hello") == u"\"Mira Vale, hello");
              PressKey(KEY_BACKSPACE);  // answers
              EXPECT_TRUE(Send(u"Yes, I am") == u"\"Annika,Yes, I am");
              ClickOn(Get(BUTTON));

              TypeKey(KEY_QUOTE, u'"', FRAME_MODIFIER_SHIFT);
              PressKey(KEY_BACKSPACE);
          }),
          waitForNames, Do([] {
              PressKey(KEY_ESCAPE);
              EXPECT_FALSE(FrameIsShown(Get(NAME))) << "the names that are offered go with the line";
              PressKey(KEY_ENTER);
              EXPECT_TRUE(FrameHasFocus(Get(NAME)));
          })});
}

TEST_F(ChatDeathTest, ShowsFiltersAndRecyclesItsLines) {
    static u32 s_wheeledFrom;
    static const auto isAtEnd = [] {
        const CtlViewScrollData scroll = CtlViewGetVScrollData(GetList());
        return scroll.position + scroll.pageSize > scroll.max;
    };
    Play({Do([] { Hear(COMM_WHISPER, u"Old Tom", u"Are you there?"); }),
          Until("the whisper", [] { return Read(GetLine()).starts_with(u"<a=1>Old Tom</a> whispers: "); }), Do([] {
              Hear(COMM_GUILD, u"Old Tom", u"The hall is open tonight.");
              CommCliPostCodedText(COMM_SYSTEM, TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, u"You receive 40 gold."}}));
              Hear(COMM_PARTY, u"Bjarne Stonehand", u"Wait for me at the gate!");
              Hear(COMM_ALL, u"Mira Vale", u"<b>Good</b> evening, all.");
              CommCliPostCodedText(COMM_ERROR, TextEncodeId(TEXT_NO));
          }),
          Until("the line", [] { return Read(GetLine()).ends_with(u"<quote=25><b>Good</b> evening, all."); }), Do([] {
              PressKey(KEY_BACKSLASH);  // it began half open, for who is new to it
              PressKey(KEY_BACKSLASH);
          }),
          Shot("ChatOpen", CONTROL_CHAT), Do([] {
              ClickOn(FrameGetChild(Get(FILTERS), 0));
              EXPECT_FALSE(FrameIsShown(GetLine()));
              Hear(COMM_ALL, u"Mira Vale", u"Is anybody here?");
          }),
          Do([] {}, 15), Do([] {
              ClickOn(FrameGetChild(Get(FILTERS), 0));
              EXPECT_TRUE(FrameIsShown(GetLine()));
          }),
          Do([] {
              const FrameId before = CtlFrameListGetItems(GetList()).end()[-2];
              EXPECT_GT(std::abs(GetMiddle(GetLine()).y - GetMiddle(before).y), 10) << "one lies upon the other";
              PrefSetFlag(PREF_FLAG_CHAT_TIMESTAMPS, true);
          }),
          Until("its time", [] { return Read(GetLine()).starts_with(u"<c="); }), Do([] {
              Hear(COMM_ALL, u"Echo", u"first");
              for (u32 i = 0; i < 511; ++i)
                  Hear(COMM_ALL, u"Echo", u"again");
          }),
          Do([] {
              EXPECT_TRUE(Read(GetLine(CTL_FRAME_LIST_FIRST)).ends_with(u"first"));
              EXPECT_TRUE(isAtEnd());
              s_wheeledFrom = CtlViewGetVScrollData(GetList()).position;
              EventMouse wheel = MakeMouseEvent(GetMiddle(Get(LOG)), EVENT_MOUSE_NO_BUTTON, false);
              wheel.wheel = 120;
              MouseOnWheelEvent(wheel);
          }),
          Until("the wheel", [] { return CtlViewGetVScrollData(GetList()).position == s_wheeledFrom - 32; }), Do([] {
              CtlViewSetVScrollPos(GetList(), 1000);
              Hear(COMM_ALL, u"Echo", u"last");
          }),
          Do([] {
              EXPECT_TRUE(Read(GetLine()).ends_with(u"last"));
              EXPECT_LT(CtlViewGetVScrollData(GetList()).position, 1000u);  // the lines that she reads stay put
              PressKey(KEY_BACKSLASH);
          }),
          Do([] {
              EXPECT_TRUE(isAtEnd());
              constexpr u32 TEXT_ALLIANCE_NEWS = 32921, TEXT_FRIEND_LEFT = 70172;
              const auto post = [](u32 textId, const char16_t* text, const char16_t* shown) {
                  CommCliPostCodedText(COMM_SYSTEM, TextEncodeIdArgs(textId, {{TEXT_STR1, text}}));
                  EXPECT_TRUE(Read(GetLine()).ends_with(shown)) << textId;
              };
              post(TEXT_ALLIANCE_NEWS, u"We <3 the Valley", u"Alliance news: <quote=16>We <3 the Valley");
              post(TEXT_FRIEND_LEFT, u"my <3", u"<quote=5>my <3 has gone offline.");
          })});
}
