#include <gtest/gtest.h>

#include <string>

#include "Base/Math.h"
#include "Base/Str.h"
#include "Event/ProgramRun.h"
#include "Frame/FrFont.h"
#include "Frame/FrameScene.h"

namespace {

struct FrameText : testing::Test {
    // Runs after the members are built, so the scene and its frame exist before the screen gets
    // this size.
    FrameText() { FrameSetScreen({1024, 768}, 1); }

    // The rectangle is far wider than any text here, so the result is the width of the text and
    // not of the room.
    f32 WidthOf(const char16_t* text) {
        return FrameMeasureText(m_id, text, STR_ALL, {0, 0, 100000, 1000}, FRAME_TEXT_SINGLE_LINE, 0, 0).width;
    }
    // What each line draws.
    std::u16string Lines(const char16_t* text, const Rect4f& rect, u32 layoutFlags = 0) {
        // Measuring appends to the array, so without this the lines of an earlier call would come
        // back too.
        m_lines.Truncate(0);
        FrameTextParams params;
        // The flags say which of the pointers below are filled in, so a pointer and its flag
        // belong together.
        params.flags = FRAME_TEXT_PARAM_LINE_DATA | FRAME_TEXT_PARAM_CHARS;
        params.lineData = &m_lines;
        params.chars = &m_used;
        FrameMeasureText(m_id, text, STR_ALL, rect, layoutFlags, 0, 0, &params);
        std::u16string joined;
        // Only the first line goes without a bar before it. An empty line adds nothing but its
        // bar, so two breaks in a row show as "||".
        for (const FrameTextLine& line : m_lines)
            joined += (&line == m_lines.begin() ? u"" : u"|") + std::u16string(line.text, line.charsDrawn);
        return joined;
    }

    CFrameScene m_scene;
    // Has to stay below m_scene, as members are built in this order and its initializer uses the
    // scene.
    const FrameId m_id = m_scene.Add("text", "", {0, 0, 100, 100});
    TArray<FrameTextLine> m_lines;
    u32 m_used = 0;
};

using FrameTextDeathTest = FrameText;

}  // namespace

TEST_F(FrameText, BreaksLinesWhereReadersExpectIt) {
    // Spaces at a break belong to neither line. A break at the very end adds no empty line, and a
    // forced one counts even after an opening bracket. A word wider than the room is cut inside,
    // "extra|ordin|ary", but starts on a line of its own instead of filling up the one after "so".
    // Japanese letters may part anywhere. Taking the room from a text keeps the cases independent
    // of the font's real widths.
    const struct {
        const char16_t* text;
        const char16_t* room;  // the lines are as wide as this text
        const char16_t* lines;
    } cases[] = {
        {u"one two three", u"one two", u"one two|three"},
        {u"one two three", u"one two t", u"one two|three"},
        {u"one   two", u"one t", u"one|two"},
        {u"one\ntwo", u"one two three", u"one|two"},
        {u"one\n\ntwo", u"one two three", u"one||two"},
        {u"one\n", u"one two three", u"one"},
        {u"one (\ntwo", u"one two three", u"one (|two"},
        {u"extraordinary", u"extra", u"extra|ordin|ary"},
        {u"so extraordinary", u"extra", u"so|extra|ordin|ary"},
        {u"\u3042\u3044\u3046\u3048", u"\u3042\u3044\u3046", u"\u3042\u3044\u3046|\u3048"},
        {u"", u"one", u""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Lines(c.text, {0, 0, WidthOf(c.room), 1000}), c.lines);
}

TEST_F(FrameTextDeathTest, UsesTheRoomThatWasMeasuredForIt) {
    const auto check = [&] {
        std::u16string text;
        for (u32 i = 0; i < 60; ++i)
            text += u"line\n";
        // Registers 14, 21 and 28 pixels as steps 0, 1 and 2 (21 / 7 - 2 = 1), the same ratios as
        // the scales 1, 1.5 and 2 below.
        for (u32 height = 14; height <= 28; height += 7)
            FrameFontRegister(0, height / 7 - 2, 0, 0, {height, height}, {}, {}, 0);
        for (const f32 scale : {1.0f, 1.5f, 2.0f}) {
            FrameSetScreen({1920, 1080}, scale);
            // A unit spans as many pixels as the scale says, so at 2 a pixel is half a unit.
            EXPECT_EQ(FrameGetPixelSize(), 1 / scale);
            const Size2f size = FrameMeasureText(m_id, text.c_str(), STR_ALL, {0, 0, 500, 100000}, 0, 0, 0);
            // Lays the text out in exactly the size measured before. If the two roundings
            // differed, the last of the 60 lines could fall out.
            Lines(text.c_str(), {10, 20, 10 + size.width, 20 + size.height});
            EXPECT_EQ(m_lines.Count(), 60u);
            // Line breaks count as used characters too: 60 times 5 makes 300.
            EXPECT_EQ(m_used, text.size());
            // The first line touches the upper edge and the last one the lower, as y grows
            // upwards.
            EXPECT_NEAR(m_lines[0].rect.top, 20 + size.height, 1);
            EXPECT_NEAR(m_lines.Top()->rect.bottom, 20, 1);
        }
    };
    EXPECT_RUN(check());  // registrations last as long as the program
}

TEST_F(FrameText, LiesWhereTheFlagsSay) {
    const Rect4f rect{10, 10, 210, 110};
    const f32 width = WidthOf(u"word"), height = FrameGetTextHeight(m_id);
    // No flags means left and top. Where two flags of one direction meet, right wins over center,
    // and so does bottom. The middle of the rectangle is {110, 60}.
    const struct {
        u32 flags;
        f32 left, bottom;
    } cases[] = {
        {0, 10, 110 - height},
        {FRAME_TEXT_ALIGN_CENTER, 110 - width / 2, 110 - height},
        {FRAME_TEXT_ALIGN_CENTER | FRAME_TEXT_ALIGN_RIGHT, 210 - width, 110 - height},
        {FRAME_TEXT_VALIGN_CENTER, 10, 60 - height / 2},
        {FRAME_TEXT_VALIGN_CENTER | FRAME_TEXT_VALIGN_BOTTOM, 10, 10},
    };
    for (const auto& c : cases) {
        Lines(u"word", rect, c.flags);
        EXPECT_NEAR(m_lines[0].rect.left, c.left, 0.5f) << c.flags;
        EXPECT_NEAR(m_lines[0].rect.bottom, c.bottom, 0.5f) << c.flags;
        // Lines start at whole units, which is why the places above may be off by half a unit.
        EXPECT_EQ(m_lines[0].rect.left, MathRound(m_lines[0].rect.left));
    }
    EXPECT_EQ(Lines(u"word", {50, 50, 40, 40}), u"");  // turned inside out
}

TEST_F(FrameText, GoesOnWhereThePieceBeforeItEnded) {
    // The extra unit leaves room for rounding, so that "second" still fits behind "first ".
    const f32 room = WidthOf(u"first second") + 1;
    const Rect4f rect{0, 0, room, 200};
    // Carries the end of one piece to the start of the next, so all three calls must share it.
    Coord2f offset;
    Rect4f bounds;
    FrameTextParams params;
    params.flags = FRAME_TEXT_PARAM_OFFSET | FRAME_TEXT_PARAM_LINE_DATA | FRAME_TEXT_PARAM_BOUNDS;
    params.offset = &offset;
    params.lineData = &m_lines;
    params.bounds = &bounds;
    for (const char16_t* piece : {u"first ", u"second", u" third"})
        FrameMeasureText(m_id, piece, STR_ALL, rect, 0, 0, 0, &params);
    ASSERT_EQ(m_lines.Count(), 4u);  // the last piece leaves the first line at once
    EXPECT_EQ(m_lines[0].rect.bottom, m_lines[1].rect.bottom);
    EXPECT_NEAR(m_lines[1].rect.left, m_lines[0].rect.right, 1);
    // " third" no longer fits behind "second". It leaves an empty line record there and goes on
    // below, at the left edge and without its space.
    EXPECT_EQ(m_lines[2].charsDrawn, 0u);
    EXPECT_EQ(std::u16string(m_lines[3].text, m_lines[3].charsDrawn), u"third");
    EXPECT_LT(m_lines[3].rect.top, m_lines[1].rect.bottom);
    EXPECT_EQ(m_lines[3].rect.left, 0);
}

TEST_F(FrameText, EndsInDotsWhereThePieceOfALineHasNoMoreRoom) {
    // Just wide enough for "first second", so the first piece is shown whole and the second has to
    // be cut.
    const Rect4f rect{0, 0, WidthOf(u"first second"), 200};
    Coord2f offset;
    FrameTextParams params;
    params.flags = FRAME_TEXT_PARAM_OFFSET | FRAME_TEXT_PARAM_LINE_DATA | FRAME_TEXT_PARAM_DOTS;
    params.offset = &offset;
    params.lineData = &m_lines;
    for (const char16_t* piece : {u"first ", u"second third"})
        FrameMeasureText(m_id, piece, STR_ALL, rect, FRAME_TEXT_SINGLE_LINE, 0, 0, &params);
    // One record for each piece, although both stand on the same line.
    ASSERT_EQ(m_lines.Count(), 2u);
    const std::u16string shown(m_lines[1].text, m_lines[1].charsDrawn);
    EXPECT_TRUE(shown.starts_with(u"sec"));
    EXPECT_TRUE(shown.ends_with(u"..."));
    EXPECT_LE(m_lines[1].rect.right, rect.right + 1);
}

// ---- Decoding ----

namespace {

// A request is known by this pair, and Cancel looks for both parts.
struct Pending {
    FrameTextCallback callback;
    void* argument;
};
std::vector<Pending> s_pending;

// Answers nothing by itself. The test calls the callbacks later, with a text of its own choice.
void Decode(const char16_t*, FrameTextCallback callback, void* argument) {
    s_pending.push_back({callback, argument});
}
void Cancel(FrameTextCallback callback, void* argument) {
    std::erase_if(s_pending, [=](const Pending& p) { return p.callback == callback && p.argument == argument; });
}

}  // namespace

TEST_F(FrameText, IsDecodedForLivingFramesOnly) {
    std::string heard;
    m_scene.On("text", [&](const FrameHdr& hdr, const void* msg, void*) {
        if (hdr.msgId == FRAME_MSG_TEXT_READY)
            heard += std::to_string(static_cast<const FrameMsgTextReady*>(msg)->tag) + " ";
    });
    FrameDecodeText(m_id, u"plain", 1);  // nobody decodes yet
    EXPECT_EQ(heard, "1 ");
    FrameSetTextDecoder({Decode, Cancel});
    FrameDecodeText(m_id, u"coded", 2);
    FrameDecodeText(m_id, u"coded", 3);
    // A tag stands for one request per frame. The second with tag 2 drops the first and queues up
    // behind tag 3, so with the title three are left, and the answers arrive as 3, then 2.
    FrameDecodeText(m_id, u"other", 2);  // in place of the first
    FrameSetTitle(m_id, u"title");
    EXPECT_EQ(std::u16string(FrameGetTitle(m_id)), u"");
    ASSERT_EQ(s_pending.size(), 3u);
    // Empties the list before the first callback runs, so a callback that changes s_pending can't
    // disturb the loop.
    for (const Pending& pending : std::exchange(s_pending, {}))
        pending.callback(pending.argument, u"decoded");
    EXPECT_EQ(heard, "1 3 2 ");
    EXPECT_EQ(std::u16string(FrameGetTitle(m_id)), u"decoded");
    FrameDecodeText(m_id, u"coded", 4);
    // Asks for the title again, which makes two requests together with tag 4. Destroying the frame
    // must cancel both.
    FrameNonclientRedecode();
    EXPECT_EQ(s_pending.size(), 2u);
    FrameDestroy(m_id);
    EXPECT_TRUE(s_pending.empty());
}

// ---- Fonts and styles ----

TEST(FrameFontDeathTest, ComesFromTheNearestRegistration) {
    const auto check = [] {
        const auto add = [](u32 language, u32 step, u32 font, u32 height, i32 offset) {
            // u32{} gives both branches of the condition the same type. Font 2 alone is bold.
            FrameFontRegister(language, step, font, font == 2 ? u32{GR_TEXT_BOLD} : 0, {height, height}, {}, {},
                              offset);
        };
        add(0, 0, 0, 10, 0);
        add(0, 0, 2, 20, 3);
        add(0, 1, 0, 15, 0);
        add(3, 0, 0, 12, 0);
        // Heights are registered in pixels but returned in units, so each expectation is
        // multiplied by the size of a pixel.
        const f32 pixel = FrameGetPixelSize();
        EXPECT_EQ(FrameFontGet(1).height, 10 * pixel);  // a gap looks like the font before it
        // Font 9 lies beyond the last one registered and looks like font 2, with its flags too.
        EXPECT_EQ(FrameFontGet(9).height, 20 * pixel);
        EXPECT_EQ(FrameFontGet(9).flags, u32{GR_TEXT_BOLD});
        FrameFontSetLanguage(3);
        // Language 3 has only font 0, and the gap is filled from there and not from font 2 of
        // language 0.
        EXPECT_EQ(FrameFontGet(2).height, 12 * pixel);
        FrameFontSetLanguage(5);                        // has none
        FrameFontSetTextSize(3);                        // two steps above the last one
        // Language 5 falls back on language 0, whose last step is 1. Each step beyond adds 15
        // percent, and 19.5 is cut to 19.
        EXPECT_EQ(FrameFontGet(0).height, 19 * pixel);  // 15 x 1.3
        EXPECT_EQ(FrameFontGetScale(), 1);              // the text size isn't the interface's
        FrameFontSetTextSize(0);
        FrameFontSetScale(1.4f);
        // The scale snaps to a registered step: 15 pixels against the 10 of step 0 are closest to
        // 1.4.
        EXPECT_EQ(FrameFontGetScale(), 1.5f);
        FrameFontSetResolutionStep(1);
        EXPECT_EQ(FrameFontGetScale(), 1.7f);  // 15 x 1.15 = 17 whole pixels
        FrameFontSetResolutionStep(-2);
        // Two steps down from step 1 is one below the smallest registered, where 9 pixels stand
        // against 10.
        EXPECT_EQ(FrameFontGetScale(), 0.9f);

        FrameTextStyleRegister(1, 2, 0, 0xFF102030, u"Big");
        FrameTextStyleRegister(3, 0, 0, 0xFF405060, nullptr);
        EXPECT_EQ(FrameTextStyleFind(u"bIG"), 1);
        EXPECT_EQ(FrameTextStyleFind(u"none"), -1);
        // Unlike a font, a style in a gap doesn't take after the one before it but is plain white.
        // Beyond the end, the last style counts.
        EXPECT_EQ(FrameTextStyleGet(2).color, 0xFFFFFFFFu);
        EXPECT_EQ(FrameTextStyleGet(7).color, 0xFF405060u);
    };
    EXPECT_RUN(check());
}
