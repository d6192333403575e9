#include "Game/Char/CharUiMsg.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "GameView/GmViewInternal.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Ui/Core/UiIcon.h"
#include "View/AvApi.h"
#include "View/AvUiMsg.h"
#include "Windows/AgentText/AtInternal.h"

TEST(AgentText, SpeechLosesLinksAndParagraphs) {
    const std::u16string fits(31, u'a'), cut = fits.substr(0, 28) + u"...";
    const struct {
        std::u16string text, shown;
    } CASES[] = {{u"a [b;c] d [e;f] g", u"a [b] d [e] g"},
                 {u"[a;b] [;c] [d;e]", u"[a] [;c] [d;e]"},
                 {u"[a;] [d;e]", u"[a;] [d;e]"},
                 {u"<p>one<p>two", u"onetwo"},
                 {u"<b>one<p>two", u"<b>one<p>two"},
                 {u"", u""},
                 {fits, fits},
                 {fits + u"a", cut},
                 {u"<p>" + fits, cut}};
    for (const auto& test : CASES)
        EXPECT_EQ(AtProcessSpeech(test.text, 0, true), test.shown);
    EXPECT_EQ(AtProcessSpeech(fits + fits, 0, false), fits + fits);
}

TEST(AgentText, NumbersHaveASignAndFiveDigits) {
    using Glyphs = std::vector<u8>;
    EXPECT_EQ(AtGetNumberGlyphs(0), Glyphs{0});
    EXPECT_EQ(AtGetNumberGlyphs(7), (Glyphs{FLOATER_PLUS, 7}));
    EXPECT_EQ(AtGetNumberGlyphs(-1230), (Glyphs{FLOATER_MINUS, 1, 2, 3, 0}));
    EXPECT_EQ(AtGetNumberGlyphs(100456), (Glyphs{FLOATER_PLUS, 0, 0, 4, 5, 6}));
    EXPECT_EQ(AtGetNumberGlyphs(INT32_MIN), (Glyphs{FLOATER_MINUS, 8, 3, 6, 4, 8}));
}

TEST(AgentText, TracksGoThroughTheirKeys) {
    constexpr AtKey KEYS[] = {{1, 0}, {2, 8}, {4, 0}};
    for (const bool isSmooth : {false, true}) {
        const AtTrack track = {KEYS, isSmooth};
        EXPECT_EQ(track.Evaluate(0), 0);
        EXPECT_EQ(track.Evaluate(2), 8);
        EXPECT_EQ(track.Evaluate(3), isSmooth ? 4.5f : 4);
        EXPECT_EQ(track.Evaluate(9), 0);
    }
}

namespace {

using AgentTextDeathTest = InGameDeathTest;

u32 GetOwn() {
    return CharCliAgentGetControlled();
}
Rect4f GetPlace(FrameId frameId) {
    Coord2f at;
    Size2f size;
    FrameGetGeometry(frameId, &at, &size);
    return {at.x, at.y, at.x + size.width, at.y + size.height};
}
std::vector<FrameId> GetFrames(EGmControl range) {
    std::vector<FrameId> frames;
    for (FrameId child = FrameGetRelative(GetGameView(), FRAME_REL_CHILD_FIRST); child;
         child = FrameGetRelative(GetGameView(), FRAME_REL_CHILD_NEXT, child))
        if (FrameGetChildCode(child) == GmViewAgentCode(range, GetOwn())) frames.push_back(child);
    return frames;
}
std::vector<Rect4f> GetTexts(EGmControl range) {  // that show
    std::vector<Rect4f> places;
    for (const FrameId text : GetFrames(range))
        if (FrameIsShown(text)) places.push_back(GetPlace(text));
    return places;
}
void Say(u32 agentId, u32 ms) {
    const UiMsgAgentSpeech speech = {agentId, TextEncodeId(TEXT_OK), ms, false};
    FrameBroadcastMsg(UI_MSG_AGENT_SPEECH, &speech);
}
void Hurt(i32 points) {
    const UiMsgAgentFloatNumber number = {GetOwn(), 0, nullptr, 0, 0, 0, 0, 0, 0, points};
    FrameBroadcastMsg(UI_MSG_AGENT_FLOAT_NUMBER, &number);
}

}  // namespace

TEST_F(AgentTextDeathTest, NamesAndBubblesFollowTheirAgent) {
    Play({Do([] {
              AvSetLabelFilter(AV_FILTER_CHARACTERS);
              Say(GetOwn(), 600'000);
              Say(GetOwn(), 600'000);  // in place of the first
              Say(0x7FFFFFFF, 0);
          }),
          Until("both show",
                [] { return !GetTexts(CONTROL_AGENT_NAME).empty() && !GetTexts(CONTROL_AGENT_SPEECH).empty(); }),
          Do([] {}), Do([] {
              ASSERT_EQ(GetTexts(CONTROL_AGENT_SPEECH).size(), 1u);
              const Rect4f name = GetTexts(CONTROL_AGENT_NAME)[0], bubble = GetTexts(CONTROL_AGENT_SPEECH)[0];
              EXPECT_GT(bubble.bottom, name.top);
              EXPECT_NEAR((name.left + name.right) / 2, DIMS.x / 2, 10);

              // A press on the name chooses its agent.
              u32 element;
              const FrameId hit = FrameHitTest({(name.left + name.right) / 2, (name.bottom + name.top) / 2},
                                               FRAME_MOUSE_LEFT, &element);
              EXPECT_EQ(FrameGetChildCode(hit), GmViewAgentCode(CONTROL_AGENT_NAME, GetOwn()));
              AvHideLabels();
              EXPECT_TRUE(GetTexts(CONTROL_AGENT_NAME).empty());
              Say(GetOwn(), 1);
          }),
          Until("the bubble has faded", [] { return GetFrames(CONTROL_AGENT_SPEECH).empty(); })});
}

TEST_F(AgentTextDeathTest, FloatersKeepApartAndGo) {
    Play({Do([] {}), Do([] {
              for (const i32 points : {-12, -345, 6})
                  Hurt(points);
              const UiMsgAgentFloatText text = {GetOwn(), 0, TextEncodeId(TEXT_OK), 0xFFFFFFFF, 0, 0};
              FrameBroadcastMsg(UI_MSG_AGENT_FLOAT_TEXT, &text);
              const UiMsgAgentFloatModelText modelText = {GetOwn(), 0, TextEncodeId(TEXT_OK), 0xFFFFFFFF, 0, {}};
              FrameBroadcastMsg(UI_MSG_AGENT_FLOAT_MODEL_TEXT, &modelText);
              ASSERT_EQ(GetFrames(CONTROL_AGENT_FLOATER).size(), 5u);

              std::vector<Rect4f> places;
              for (const FrameId floater : GetFrames(CONTROL_AGENT_FLOATER)) {
                  const f32 left = FrameGetPosition(floater).left;
                  places.push_back({left, 0, left + FrameMeasure(floater, {}).width, 1});
              }
              for (u32 i = 0; i < 3; ++i)
                  EXPECT_FALSE(AtOverlap(places[i], places[(i + 1) % 3]));
          }),
          Until("all are gone", [] { return GetFrames(CONTROL_AGENT_FLOATER).empty(); })});
}

TEST_F(AgentTextDeathTest, MarksOverOneHeadStackUpwards) {
    Play({Do([] {
              for (const u32 count : {1, 3}) {
                  const AtPartyCreate party = {MissionCliGetPlayerId(), count, 0xFF00FFFF};
                  FrameCreate(GetGameView(), FRAME_STYLE_PARENT_LAYOUT,
                              GmViewAgentCode(CONTROL_AGENT_PARTY_MARKER, GetOwn()), AtPartyProc, &party);
              }
              const HFrameImageList images = UiIconCreateImageList(1, true);
              const AtImageCreate image = {GetOwn(), images, FrameImageListAllocIndex(images), {}, {16, 16}};
              UiIconSetSkill(images, image.imageIndex, 1, 0);
              FrameCreate(GetGameView(), 0, GmViewAgentCode(CONTROL_AGENT_SPEECH, GetOwn()), AtImageProc, &image);
              HandleClose(images);
          }),
          Until("they keep clear of each other, below the picture", [] {
              const std::vector<Rect4f> marks = GetTexts(CONTROL_AGENT_PARTY_MARKER),
                                        images = GetTexts(CONTROL_AGENT_SPEECH);
              return marks.size() == 2 && images.size() == 1 && marks[0].top > marks[0].bottom &&
                     !AtOverlap(marks[0], marks[1]) && images[0].bottom > std::min(marks[0].bottom, marks[1].bottom);
          })});
}

// It comes while the mouse crosses its agent on the way to another name.
TEST_F(AgentTextDeathTest, ANameForTheMouseMovesNoOther) {
    const auto create = [](bool isForMouse) {
        UiMsgAgentName name{};
        name.agentId = GetOwn();
        name.name = TextEncodeId(TEXT_OK);
        name.isForMouse = isForMouse;
        return FrameCreate(GetGameView(), FRAME_STYLE_PARENT_LAYOUT, GmViewAgentCode(CONTROL_AGENT_NAME, GetOwn()),
                           AtNameProc, &name);
    };
    FrameId passing = 0, lasting = 0;
    Play({Do([&] {
              AvHideLabels();
              passing = create(true);
              lasting = create(false);
          }),
          Do([] {}), Do([&] { EXPECT_GE(GetPlace(passing).bottom + 1, GetPlace(lasting).top); })});
}

TEST_F(AgentTextDeathTest, ANameThatVanishesUnderThePointerLetsGoOfIt) {
    Play({Do([] { AvSetLabelFilter(AV_FILTER_CHARACTERS); }),
          Until("the name shows", [] { return !GetTexts(CONTROL_AGENT_NAME).empty(); }), Do([] {}), Do([] {
              PointAt(GetMiddle(GetFrames(CONTROL_AGENT_NAME)[0]));
              EXPECT_TRUE(g_gmView.Has(GM_VIEW_FLAG_HOVER_HELD));
              AvHideLabels();
              EXPECT_FALSE(g_gmView.Has(GM_VIEW_FLAG_HOVER_HELD)) << "the mouse finds nobody any more";
          })});
}
