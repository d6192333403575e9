#include "Frame/Controls/CtlEdit.h"

#include <random>

#include "Base/Setting.h"
#include "Base/Str.h"
#include "Frame/Controls/CtlEditAutoComplete.h"
#include "Frame/Controls/CtlScene.h"
#include "Frame/Controls/CtlScroll.h"
#include "Graphics/GrDevice.h"
#include "Platform/PlatClipboard.h"
#include "Platform/PlatTime.h"
#include "Platform/PlatWindow.h"
#include "Platform/XServer.h"

namespace {

// A device that draws nothing, but counts it, and takes the commands to the input method.
class CCountingDevice {
public:
    CCountingDevice() : m_before(DdiSetEntry(GR_INTERFACE_NULL, Count)), m_device(GrDeviceCreate(GR_INTERFACE_NULL)) {}
    ~CCountingDevice() {
        HandleClose(m_device);
        DdiSetEntry(GR_INTERFACE_NULL, m_before);
    }
    static u32 CountDraws(std::span<const HGrModel> models) {
        GrDeviceFlush({});
        s_draws = 0;
        GrDeviceRender({}, models, GR_RENDER_KEEP_ORDER);
        GrDeviceFlush({});
        return s_draws;
    }

private:
    static u32 Count(u32, u32 bytes, const GrCommand* commands) {
        const u8* at = reinterpret_cast<const u8*>(commands);
        for (const u8* const end = at + bytes; at < end; at += reinterpret_cast<const GrCommand*>(at)->bytes)
            s_draws += reinterpret_cast<const GrCommand*>(at)->id == DDI_CMD_DRAW_GEOSET;
        return DDI_RESULT_OK;
    }
    static inline u32 s_draws;

    const DdiExecute m_before;
    const HGrDevice m_device;
};

std::u16string TextOf(FrameId id) {
    std::u16string text(CtlEditGetTextLength(id) + 1, u'\0');
    CtlEditGetText(id, static_cast<u32>(text.size()), text.data());
    text.resize(StrLen(text.c_str()));
    return text;
}

// Plays what a player types. Keys that are no characters stand in braces, with what is held before them:
// "abc{Left}{Shift+Home}x". A "|" that is typed at the end shows where the caret was and what was selected.
void Type(CCtlScene& scene, const char16_t* keys) {
    static const std::map<std::string, u32> KEYS_BY_NAME = {
        {"Left", KEY_LEFT}, {"Right", KEY_RIGHT},    {"Up", KEY_UP},         {"Down", KEY_DOWN},   {"Home", KEY_HOME},
        {"End", KEY_END},   {"Back", KEY_BACKSPACE}, {"Del", KEY_DELETE},    {"Enter", KEY_ENTER}, {"Esc", KEY_ESCAPE},
        {"Tab", KEY_TAB},   {"PgUp", KEY_PAGE_UP},   {"PgDn", KEY_PAGE_DOWN}};
    while (*keys) {
        if (*keys != '{') {
            const char16_t ch = *keys++;
            const u32 key = ch < 128 && std::isalnum(ch) ? static_cast<u32>(std::toupper(ch)) : u32{KEY_MINUS};
            scene.KeyDown(key);
            scene.Char(ch);
            scene.KeyUp(key);
            continue;
        }
        std::string name;
        while (*++keys != '}')
            name += static_cast<char>(*keys);
        ++keys;
        u32 modifiers = 0;
        for (const auto& [held, bit] : {std::pair{"Shift+", FRAME_MODIFIER_SHIFT}, {"Ctrl+", FRAME_MODIFIER_CTRL}}) {
            if (!name.starts_with(held)) continue;
            modifiers |= bit;
            name = name.substr(std::strlen(held));
        }
        scene.Key(KEYS_BY_NAME.contains(name) ? KEYS_BY_NAME.at(name) : static_cast<u32>(name[0]), modifiers);
    }
}

struct EditCase {
    const char* name;
    u32 styles;
    const char16_t* text;  // before, with the caret at its end
    const char16_t* keys;
    const char16_t* result;
    const char* told = nullptr;  // if it matters
};

void RunEditCases(std::span<const EditCase> cases, const Rect4f& rect) {
    for (const EditCase& test : cases) {
        SCOPED_TRACE(test.name);
        CCtlScene scene;
        const FrameId id = scene.Make(CtlEditProc, test.styles | CTL_EDIT_STYLE_KEEP_SELECTION, rect);
        CtlEditSetText(id, test.text);
        FrameSetFocus(id);
        scene.Tick();
        scene.Told();
        Type(scene, test.keys);
        scene.Tick();
        EXPECT_EQ(TextOf(id), test.result);
        const std::string told = scene.Told();
        EXPECT_EQ(told, test.told ? test.told : told);
    }
}

constexpr u32 WORDS = CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_MULTIWORD;
constexpr u32 NAME = WORDS | CTL_EDIT_STYLE_LOWERCASE | CTL_EDIT_STYLE_UPPERCASE;

}  // namespace

TEST(CtlEdit, Keys) {
    static constexpr EditCase CASES[] = {
        {"typing", 0, u"", u"ab|", u"ab|", "7 7 7"},
        {"arrows", 0, u"abcd", u"{Left}{Left}{Left}{Right}|", u"ab|cd"},
        {"arrows stop at the ends", 0, u"ab", u"{Left}{Left}{Left}x{End}{Right}y", u"xaby"},
        {"Home and End", 0, u"abcd", u"{Home}x{End}y", u"xabcdy"},
        {"Backspace and Delete", 0, u"abcd", u"{Left}{Left}{Back}{Del}|", u"a|d"},
        {"Backspace at the start tells, too", 0, u"ab", u"{Home}{Back}", u"ab", "7"},
        {"Shift selects", 0, u"abcd", u"{Left}{Shift+Left}{Shift+Left}|", u"a|d"},
        {"an arrow leaves the selection at its end", 0, u"abcdef",
         u"{Home}{Right}{Shift+Right}{Shift+Right}{Left}x{Shift+Right}{Shift+Right}{Right}y", u"axbcydef"},
        {"selected text is erased as one", 0, u"abcd", u"{Shift+Home}{Del}", u"", "7"},
        {"all", 0, u"abcd", u"{Left}{Ctrl+A}|", u"|"},
        {"by words to the left", 0, u"one two  three ", u"{Ctrl+Left}x{Ctrl+Left}{Ctrl+Left}y{Ctrl+Left}{Ctrl+Left}z",
         u"zone ytwo  xthree "},
        {"by words to the right", 0, u"one two  three", u"{Home}{Ctrl+Right}x{Ctrl+Right}y{Ctrl+Right}z",
         u"one xtwo  ythreez"},
        {"a word with Shift", 0, u"one two", u"{Shift+Ctrl+Left}|", u"one |"},
        {"two units that are one character", 0, u"a\U0001F600b", u"{Left}{Back}x{Left}{Left}{Del}|", u"|xb"},
        {"are never parted", 0, u"a\U0001F600b", u"{Home}{Right}{Right}|", u"a\U0001F600|b"},
        {"what is told", 0, u"", u"{Enter}{Esc}{Tab}", u"", "10 11 12"},
    };
    RunEditCases(CASES, {0, 0, 200, 24});
}

// What the keys of Type do to a text, worked out the plain way.
class CPlainText {
public:
    explicit CPlainText(std::size_t room) : m_room(room) {}
    const std::u16string& Get() const { return m_text; }

    void Press(std::u16string_view key) {
        if (!key.starts_with(u'{')) return Write(key);
        const bool selects = key.starts_with(u"{Shift+"), hasSelection = m_caret != m_anchor;
        key.remove_prefix(selects ? 7 : 1);
        if (key == u"Back}" || key == u"Del}") {
            if (!hasSelection) m_anchor = Step(m_caret, key == u"Del}");
            return Write({});
        }
        if (key == u"Home}") m_caret = 0;
        if (key == u"End}") m_caret = m_text.size();
        if (key == u"Left}") m_caret = hasSelection && !selects ? std::min(m_caret, m_anchor) : Step(m_caret, false);
        if (key == u"Right}") m_caret = hasSelection && !selects ? std::max(m_caret, m_anchor) : Step(m_caret, true);
        if (!selects) m_anchor = m_caret;
    }

private:
    std::size_t Step(std::size_t at, bool forward) const {  // over whole characters
        if (at == (forward ? m_text.size() : 0)) return at;
        at = forward ? at + 1 : at - 1;
        const bool isInside = at && at < m_text.size() && (m_text[at] & 0xFC00) == 0xDC00;
        return isInside ? forward ? at + 1 : at - 1 : at;
    }
    void Write(std::u16string_view typed) {  // in place of the selection
        const auto [first, last] = std::minmax(m_caret, m_anchor);
        if (m_text.size() - (last - first) + typed.size() > m_room) return;
        m_text.replace(first, last - first, typed);
        m_caret = m_anchor = first + typed.size();
    }

    std::u16string m_text;
    std::size_t m_caret = 0, m_anchor = 0;
    const std::size_t m_room;
};

TEST(CtlEdit, WritesWhatIsTypedInAnyOrder) {
    constexpr const char16_t* KEYS[] = {u"a",
                                        u"b",
                                        u" ",
                                        u"9",
                                        u"a",
                                        u"{Back}",
                                        u"{Del}",
                                        u"{Left}",
                                        u"{Shift+Left}",
                                        u"{Right}",
                                        u"{Shift+Right}",
                                        u"{Home}",
                                        u"{End}",
                                        u"{Shift+Home}",
                                        u"{Shift+End}"};
    const u32 ms = GetSetting("QZ_TEST_SECONDS", 0) * 1000, startMs = PlatTimeMs();
    u32 seed = 0;
    do {
        std::mt19937 random(seed);
        CCtlScene scene;
        const u32 styles = random() % 2 ? u32{CTL_EDIT_STYLE_MULTILINE} : 0;
        const FrameId id = scene.Make(CtlEditProc, styles | CTL_EDIT_STYLE_KEEP_SELECTION, {0, 0, 900, 300});
        const u32 room = 5 + random() % 60;
        CtlEditSetMaxChars(id, room + 1);
        FrameSetFocus(id);
        CPlainText text(room);
        std::u16string keys;
        while (keys.size() < 1000 && TextOf(id) == text.Get()) {
            const char16_t* const key = KEYS[random() % arrsize(KEYS)];
            Type(scene, key);
            text.Press(key);
            keys += key;
        }
        ASSERT_EQ(TextOf(id), text.Get())
            << "seed " << seed << ", room " << room << ": " << std::string(keys.begin(), keys.end());
    } while (++seed < 50 || PlatTimeMs() - startMs < ms);
}

TEST(CtlEdit, AcceptsWhatItsStylesAllow) {
    static constexpr EditCase CASES[] = {
        {"letters", CTL_EDIT_STYLE_ALPHA, u"", u"a1 \u00E4-\u0416", u"a\u00E4\u0416"},
        {"digits", CTL_EDIT_STYLE_NUMERIC, u"", u"1a2 \u0663", u"12"},
        {"both", CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_NUMERIC, u"", u"a1-", u"a1"},
        {"no blanks", CTL_EDIT_STYLE_NO_WHITESPACE, u"", u"a b", u"ab"},
        {"lower case", CTL_EDIT_STYLE_LOWERCASE, u"", u"aBC", u"abc"},
        {"upper case", CTL_EDIT_STYLE_UPPERCASE, u"", u"aBc", u"ABC"},
        {"single spaces between words", WORDS, u"", u"  John   Smith ", u"John Smith"},
        {"names", NAME, u"", u"hELLO wORLD", u"Hello World"},
        {"names stay names", NAME, u"Anna Bell", u"{Home}x{Ctrl+Right}{Back}", u"Xannabell"},
        {"text that is set", NAME, u" \t aNNA \n\n 1 bELL1", u"", u"Anna Bell"},
        {"control characters become blanks", 0,
         u"a\nb\x1b"
         u"c\x7f",
         u"", u"a b c "},
        {"but line breaks stay in many lines", CTL_EDIT_STYLE_MULTILINE, u"a\nb\tc", u"", u"a\nb c"},
        {"unless they are unwanted", CTL_EDIT_STYLE_MULTILINE | CTL_EDIT_STYLE_NO_NEWLINE, u"a\nb", u"{Enter}", u"ab"},
    };
    RunEditCases(CASES, {0, 0, 200, 24});
}

TEST(CtlEdit, KeepsItsLength) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlEditProc, 0, {0, 0, 100, 24});
    CtlEditSetText(id, u"abcdef");
    CtlEditSetMaxChars(id, 4);
    EXPECT_EQ(TextOf(id), u"abc");
    FrameSetFocus(id);
    Type(scene, u"{End}x");
    EXPECT_EQ(TextOf(id), u"abc");
    Type(scene, u"{Shift+Left}x");  // what is selected makes room
    EXPECT_EQ(TextOf(id), u"abx");
    CtlEditSetText(id, u"ab\U0001F600");  // half a character is none
    EXPECT_EQ(TextOf(id), u"ab");
    Type(scene, u"\U0001F600");
    EXPECT_EQ(TextOf(id), u"ab");
    Type(scene, u"{Shift+Home}\U0001F600");
    EXPECT_EQ(TextOf(id), u"\U0001F600");
    CtlEditSetMaxChars(id, 1);
    Type(scene, u"x");
    EXPECT_EQ(TextOf(id), u"");

    char16_t small[3] = {};
    CtlEditSetMaxChars(id, 100);
    CtlEditSetText(id, u"abcdef");
    CtlEditGetText(id, 3, small);
    EXPECT_EQ(std::u16string(small), u"ab");
}

TEST(CtlEditDeathTest, CtrlGoesByTheLetterOnTheKey) {
    const CXServer server;
    ASSERT_EQ(std::system("setxkbmap fr"), 0);
    EXPECT_EXIT(
        {
            PlatWindowCreate({.client = {0, 0, 64, 48}, .needsDisplay = true, .proc = PlatWindowDefault});
            CCtlScene scene;
            const FrameId id = scene.Make(CtlEditProc, CTL_EDIT_STYLE_KEEP_SELECTION, {0, 0, 100, 24});
            CtlEditSetText(id, u"abc");
            FrameSetFocus(id);
            Type(scene, u"{Ctrl+A}d");  // Q stands on it
            EXPECT_EQ(TextOf(id), u"abcd");
            Type(scene, u"{Ctrl+Q}e");
            EXPECT_EQ(TextOf(id), u"e");
            _exit(testing::Test::HasFailure());
        },
        testing::ExitedWithCode(0), "");
}

TEST(CtlEditDeathTest, APasswordHasNothingThatNobodyMeant) {
    const CXServer server;
    EXPECT_EXIT(
        {
            PlatWindowCreate({.client = {0, 0, 64, 48}, .needsDisplay = true, .proc = PlatWindowDefault});
            CCtlScene scene;
            const FrameId id = scene.Make(CtlEditProc, CTL_EDIT_STYLE_PASSWORD, {0, 0, 100, 24});
            FrameSubclass(id, [](const FrameHdr* hdr, const void* msg, void* out) {
                if (hdr->msgId == CTL_EDIT_MSG_GET_CAPS_HINT) static_cast<CtlEditCapsHint*>(out)->codedText = u"=!";
                return FrameDefProc(hdr, msg, out);
            });
            FrameSetFocus(id);
            const auto isWarnedAfterKey = [&] {
                EXPECT_EQ(std::system("xdotool keydown Caps_Lock"), 0);
                scene.KeyDown(KEY_CAPS_LOCK);
                EXPECT_EQ(std::system("xdotool keyup Caps_Lock"), 0);
                scene.KeyUp(KEY_CAPS_LOCK);
                scene.Tick(1000);
                scene.Tick();
                return FrameGetChild(id, CTL_EDIT_CHILD_CAPS_HINT) != 0;
            };
            EXPECT_TRUE(isWarnedAfterKey());
            EXPECT_FALSE(isWarnedAfterKey());
            EXPECT_TRUE(isWarnedAfterKey());

            PlatClipboardSet(u"a whole line\r\n");
            Type(scene, u"{Ctrl+V}");
            EXPECT_EQ(TextOf(id), u"a whole line");
            _exit(testing::Test::HasFailure());
        },
        testing::ExitedWithCode(0), "");
}

TEST(CtlEdit, ReadOnlyTextCanBeReadOnly) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlEditProc, 0, {0, 0, 100, 24});
    CtlEditSetText(id, u"abc");
    CtlEditSetReadOnly(id, true);
    EXPECT_TRUE(CtlEditIsReadOnly(id));
    FrameSetFocus(id);
    scene.Told();
    Type(scene, u"x{Back}{Del}{Ctrl+X}{Ctrl+V}");
    EXPECT_EQ(TextOf(id), u"abc");
    EXPECT_EQ(scene.Told(), "");
}

TEST(CtlEdit, TheMouseSelects) {
    const auto play = [](void (*mouse)(CCtlScene&, f32(*)(CCtlScene&, const char16_t*))) {
        CCtlScene scene;
        const FrameId id = scene.Make(CtlEditProc, 0, {0, 0, 300, 24});
        CtlEditSetText(id, u"one two three");
        scene.Tick();
        mouse(scene, [](CCtlScene& s, const char16_t* before) {  // where the text after it begins
            return 4 +
                   FrameMeasureText(s.m_owner, before, STR_ALL, {0, 0, 1000, 20}, FRAME_TEXT_SINGLE_LINE, -1, 0).width;
        });
        Type(scene, u"|");
        return TextOf(id);
    };
    // The first click brings the focus, and with it everything is selected.
    EXPECT_EQ(play([](auto& s, auto x) { s.Click(x(s, u"one "), 12); }), u"|");
    EXPECT_EQ(play([](auto& s, auto x) {
                  s.Click(x(s, u"one "), 12);
                  s.Click(x(s, u"one "), 12);
              }),
              u"one |two three");
    EXPECT_EQ(play([](auto& s, auto x) {
                  s.Move(x(s, u"one "), 12);
                  s.Press();
                  s.Move(x(s, u"one ") + 1, 12);  // a hand that shakes
                  s.Release();
              }),
              u"|");
    EXPECT_EQ(play([](auto& s, auto x) {
                  s.Move(x(s, u"one "), 12);
                  s.Press();
                  s.Move(x(s, u"one tw"), 12);
                  s.Release();
              }),
              u"one |o three");
    EXPECT_EQ(play([](auto& s, auto x) {
                  s.Move(x(s, u"one t"), 12);
                  s.Press();
                  s.Move(-50, 12);  // beyond the edge
                  s.Release();
              }),
              u"|wo three");
    EXPECT_EQ(play([](auto& s, auto x) {
                  s.Move(x(s, u"one t"), 12);
                  s.Press();
                  s.Release();
                  s.Press(0, EVENT_MOUSE_DOUBLE_CLICK);
                  s.Release();
                  s.Tick(400);
                  s.Press();  // a third time, by a hand that shakes
                  s.Move(x(s, u"one t") + 4, 12);
                  s.Release();
              }),
              u"one |three");
    EXPECT_EQ(play([](auto& s, auto x) {
                  s.Click(x(s, u"one "), 12);
                  s.Click(x(s, u"one "), 12);
                  s.SetModifiers(FRAME_MODIFIER_SHIFT);
                  s.Click(x(s, u"one two"), 12);
                  s.SetModifiers(0);
              }),
              u"one | three");
}

TEST(CtlEdit, AThirdClickLeavesTheWordThatTwoHaveMovedIntoView) {
    const auto replace = [](u32 clicks) {
        CCtlScene scene;
        const FrameId id = scene.Make(CtlEditProc, 0, {0, 0, 100, 24});
        CtlEditSetText(id, u"first secondary third fourth fifth");
        FrameSetFocus(id);
        Type(scene, u"{Home}");
        scene.Move(95, 12);
        for (u32 click = 0; click < clicks; ++click) {
            scene.Press(0, click == 1 ? EVENT_MOUSE_DOUBLE_CLICK : 0);
            scene.Release();
            scene.Tick();
        }
        Type(scene, u"|");
        return TextOf(id);
    };
    EXPECT_EQ(replace(2), u"first secondary |fourth fifth");
    EXPECT_EQ(replace(3), replace(2));
}

TEST(CtlEdit, TheFocusSelectsAndTells) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlEditProc, 0, {0, 0, 100, 24});
    CtlEditSetText(id, u"abc");
    FrameSetFocus(id);
    FrameSetFocus(0);
    EXPECT_EQ(scene.Told(), "8 9");
    FrameSetFocus(id);
    Type(scene, u"x");
    EXPECT_EQ(TextOf(id), u"x");
}

TEST(CtlEdit, HeldKeysEndNothing) {
    CCtlScene scene;
    FrameSetFocus(scene.Make(CtlEditProc, 0, {0, 0, 100, 24}));
    scene.Told();
    for (const u32 key : {KEY_ENTER, KEY_KEYPAD_ENTER, KEY_ESCAPE})
        scene.KeyDown(key, true);  // it was pressed before the edit had the focus
    EXPECT_EQ(scene.Told(), "");
}

TEST(CtlEdit, TheCaretIsSeenWhileItMoves) {
    const CCountingDevice device;
    CCtlScene scene;
    const FrameId id = scene.Make(CtlEditProc, CTL_EDIT_STYLE_KEEP_SELECTION, {0, 0, 100, 24});
    CtlEditSetText(id, u"abcdefghij");
    FrameSetFocus(id);
    for (u32 step = 0; step < 10; ++step) {
        scene.Tick(200);
        scene.Key(KEY_LEFT);
        scene.Tick();
        EXPECT_EQ(device.CountDraws(FrameContentGetLayer(FrameFromId(id), FRAME_CARET_LAYER)), 1u) << step;
    }
}

TEST(CtlEdit, ShowsAHintWhileItIsEmpty) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlEditProc, 0, {0, 0, 100, 24});
    const auto width = [&] { return FrameGetIdealSize(id).width; };
    const f32 empty = width();
    CtlEditSetHintText(id, u"=Your name");
    EXPECT_GT(width(), empty + 20);
    EXPECT_EQ(TextOf(id), u"");
    FrameSetFocus(id);
    Type(scene, u"{End}{Shift+Left}a");
    EXPECT_EQ(TextOf(id), u"a");
    EXPECT_LT(width(), empty + 20);
    Type(scene, u"{Back}");
    CtlEditSetHintText(id, nullptr);
    EXPECT_EQ(width(), empty);
}

TEST(CtlEdit, MayEndWheneverItTellsSomething) {
    for (const u32 styles : {u32{0}, CTL_EDIT_STYLE_MULTILINE}) {
        for (const char16_t* keys :
             {u"a", u"{Back}", u"{Del}", u"{Enter}", u"{Esc}", u"{Tab}", u"{Ctrl+X}", u"{Ctrl+V}"}) {
            CCtlScene scene;
            const FrameId id = scene.Make(CtlEditProc, styles, {0, 0, 100, 100});
            CtlEditSetText(id, u"abc");
            FrameSetFocus(id);
            scene.m_endsOn = &id;
            Type(scene, keys);
            scene.Tick();
        }
        CCtlScene scene;
        const FrameId id = scene.Make(CtlEditProc, styles, {0, 0, 100, 100});
        scene.m_endsOn = &id;
        scene.Click(50, 50);
        EXPECT_FALSE(FrameIsValid(id));
    }
}

TEST(CtlEdit, ManyLines) {
    // Ten characters or so fit on a line.
    static constexpr EditCase CASES[] = {
        {"Enter makes a line, and tells", CTL_EDIT_STYLE_MULTILINE, u"", u"a{Enter}b", u"a\nb", "7 7 10 7"},
        {"up and down keep the place", CTL_EDIT_STYLE_MULTILINE, u"abcd\nab\nabcd", u"{Down}{Down}{End}{Left}{Up}{Up}|",
         u"abc|d\nab\nabcd"},
        {"Home and End of a line", CTL_EDIT_STYLE_MULTILINE, u"ab\ncd\nef", u"{Down}{End}x{Home}y", u"ab\nycdx\nef"},
        {"of the text", CTL_EDIT_STYLE_MULTILINE, u"ab\ncd\nef", u"{Down}{Ctrl+End}x{Ctrl+Home}y", u"yab\ncd\nefx"},
        {"the last line is empty", CTL_EDIT_STYLE_MULTILINE, u"ab\n", u"{Down}x", u"ab\nx"},
        {"End behind it stays there", CTL_EDIT_STYLE_MULTILINE, u"ab\n", u"{Down}{End}x{Up}{End}y", u"aby\nx"},
        {"wrapped at a blank", CTL_EDIT_STYLE_MULTILINE, u"abcdefghij klmnopqrst", u"{End}x{Down}{End}y",
         u"abcdefghijx klmnopqrsty"},
        {"selecting lines", CTL_EDIT_STYLE_MULTILINE, u"ab\ncd\nef", u"{Right}{Shift+Down}|", u"a|d\nef"},
    };
    RunEditCases(CASES, {0, 0, 120, 100});
}

TEST(CtlEdit, ManyLinesScroll) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlEditProc, CTL_EDIT_STYLE_MULTILINE, {0, 0, 200, 100});
    const FrameId bar = FrameGetChild(id, CTL_EDIT_CHILD_SCROLL);
    const auto top = [&] {
        scene.Tick();
        return CtlScrollGetPos(bar);
    };
    CtlEditSetText(id, u"a\nb\nc");
    EXPECT_EQ(top(), 0u);
    EXPECT_EQ(CtlScrollGetPageSize(bar), 3u);
    EXPECT_FALSE(CtlScrollIsNeeded(bar));

    std::u16string text;
    for (u32 line = 0; line < 50; ++line)
        text += u"line\n";
    CtlEditSetText(id, text.c_str());
    EXPECT_EQ(top(), 0u);
    const u32 last = CtlScrollGetRange(bar).max, page = 51 - last;
    EXPECT_GT(page, 3u);

    scene.Move(50, 50);
    scene.Wheel(-60);
    EXPECT_EQ(top(), 0u);
    scene.Wheel(-60);
    EXPECT_EQ(top(), 1u);
    scene.Wheel(-60);
    scene.Wheel(120);  // the other way: the half step is forgotten
    EXPECT_EQ(top(), 0u);

    FrameNotify(bar, CTL_SCROLL_NOTIFY_POSITION, 20);
    EXPECT_EQ(top(), 20u);
    FrameNotify(bar, CTL_SCROLL_NOTIFY_PAGE_FORWARD);
    EXPECT_EQ(top(), 20 + page);
    FrameNotify(bar, CTL_SCROLL_NOTIFY_POSITION, 1000);
    EXPECT_EQ(top(), last);

    FrameSetFocus(id);
    Type(scene, u"{Ctrl+Home}");
    EXPECT_EQ(top(), 0u);
    for (u32 line = 0; line < page; ++line)
        Type(scene, u"{Down}");
    EXPECT_EQ(top(), 1u);
    Type(scene, u"{PgDn}");
    EXPECT_EQ(top(), 1 + page);
    Type(scene, u"{PgUp}");
    EXPECT_EQ(top(), 1u);
    Type(scene, u"{Ctrl+End}x");
    EXPECT_EQ(top(), last);
    EXPECT_EQ(TextOf(id), text + u"x");
    Type(scene, u"{PgUp}{PgUp}{PgUp}{PgUp}{PgUp}{PgUp}{PgUp}{PgUp}{PgUp}{PgUp}{PgUp}{PgUp}{PgUp}{PgUp}y");
    EXPECT_EQ(top(), 0u);
    EXPECT_EQ(TextOf(id), u"y" + text + u"x");
}

// ---- Input methods ----

namespace {

struct ImeScene : CCountingDevice, CCtlScene {
    void Open(u32 language = 4) {
        KeyOnImeState({0, 1, language});
        Told();
    }
    void Compose(std::u16string_view text, u32 start, u32 end, u32 caret, bool composing,
                 std::vector<EventImeRun> runs = {}) {
        EventImeComposition header{start, end, caret, composing, 0, static_cast<u32>(runs.size()), 0, 0, 0};
        header.textBytes = static_cast<u32>((text.size() + 1) * 2);
        std::string data(reinterpret_cast<const char*>(&header), sizeof header);
        data.append(reinterpret_cast<const char*>(std::u16string(text).c_str()), header.textBytes);
        if (!runs.empty()) data.append(reinterpret_cast<const char*>(runs.data()), runs.size() * sizeof runs[0]);
        std::vector<u64> aligned(data.size() / 8 + 1);
        std::memcpy(aligned.data(), data.data(), data.size());
        KeyOnImeComposition(reinterpret_cast<const EventImeComposition*>(aligned.data()));
    }
};

}  // namespace

TEST(CtlEdit, TakesWhatAnInputMethodComposes) {
    ImeScene scene;
    const FrameId id = scene.Make(CtlEditProc, CTL_EDIT_STYLE_ENABLE_IME | CTL_EDIT_STYLE_ALPHA, {0, 0, 200, 24});
    CtlEditSetText(id, u"ab");
    FrameSetFocus(id);
    scene.Compose(u"from another edit", 0, 0, 0, true);
    EXPECT_EQ(TextOf(id), u"ab");
    scene.Open();
    Type(scene, u"{End}{Left}");
    scene.Compose(u"a\u304B1b", 1, 3, 3, true, {{1, 2, 1}, {2, 3, 2}});
    scene.Tick();
    EXPECT_EQ(TextOf(id), u"a\u304B1b");
    EXPECT_EQ(scene.Told(), "7");
    scene.Compose(u"a\u304B1b", 3, 3, 3, false);  // what stays follows the rules
    EXPECT_EQ(TextOf(id), u"a\u304Bb");
    Type(scene, u"x");
    EXPECT_EQ(TextOf(id), u"a\u304Bxb");

    scene.Compose(u"a\u304Bxb\u304B", 4, 5, 5, true);
    Type(scene, u"y");  // completes it
    EXPECT_EQ(TextOf(id), u"a\u304Bxb\u304By");
    scene.Compose(u"\u304B", 0, 1, 1, true);
    FrameSetFocus(0);  // so does this
    EXPECT_EQ(TextOf(id), u"\u304B");
}

TEST(CtlEdit, SurvivesWhateverAnInputMethodSays) {
    for (const u32 styles : {u32{0}, CTL_EDIT_STYLE_MULTILINE}) {
        ImeScene scene;
        const FrameId id = scene.Make(CtlEditProc, CTL_EDIT_STYLE_ENABLE_IME | styles, {0, 0, 100, 60});
        CtlEditSetMaxChars(id, 8);
        FrameSetFocus(id);
        scene.Open();
        const std::u16string_view texts[] = {
            u"", u"abc", {u"a\0b", 3}, u"\xD800", u"much longer than the edit allows\n\n"};
        for (const std::u16string_view text : texts) {
            for (const u32 place : {0u, 2u, 40u, 0xFFFFFFFFu}) {
                for (const bool composing : {true, false}) {
                    scene.Compose(text, place, 1, place, composing,
                                  {{place, 0, 1}, {0, place, 3}, {2, 1, 99}, {0, 1, 0xFFFFFFFF}});
                    scene.Tick();
                    Type(scene, u"{Left}{Up}{End}z{Back}");
                    scene.Tick();
                }
            }
        }
        KeyOnImeLanguage({99, 0xFFFFFFFF, 3});
        EventImeCandidates candidates{1, 5, 1, 99, 7, 200, 200, 0};
        KeyOnImeCandidateOpen(&candidates);
        EventImeReading reading{0, 3, 99, 0};
        KeyOnImeReading(&reading);
        scene.Tick();
        EXPECT_TRUE(FrameGetChild(id, CTL_EDIT_CHILD_CANDIDATES));
        EXPECT_TRUE(FrameGetChild(id, CTL_EDIT_CHILD_READING));
        FrameSetFocus(0);
        EXPECT_FALSE(FrameGetChild(id, CTL_EDIT_CHILD_CANDIDATES));
        EXPECT_LE(CtlEditGetTextLength(id), 7u);
    }
}

// Whoever writes a sign types Latin letters on the way, with which somebody's name may begin.
TEST(CtlEditAutoComplete, LeavesACompositionAlone) {
    ImeScene scene;
    const FrameId id = scene.Make(CtlEditAutoCompleteProc, CTL_EDIT_STYLE_ENABLE_IME, {0, 500, 200, 524});
    CtlEditAutoCompleteSetWords(id, std::u16string_view(u"=Anna\0=Bob\0", 11));
    FrameSetFocus(id);
    scene.Open();
    scene.Tick();
    for (const char16_t* text : {u"a", u"an"}) {
        const u32 length = StrLen(text);
        scene.Compose(text, 0, length, length, true, {{0, length, 0}});
        scene.Tick();
        EXPECT_EQ(TextOf(id), text);
    }
    scene.Compose(u"\u5B89", 1, 1, 1, false);
    scene.Tick();
    EXPECT_EQ(TextOf(id), u"\u5B89");
    Type(scene, u"{Back}a");
    EXPECT_EQ(TextOf(id), u"Anna");
}
