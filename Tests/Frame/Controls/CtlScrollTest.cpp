/*
 * Checks a scroll bar by what it tells its parent and by the position it keeps. In the record 7
 * and 8 are a step forward and back, 9 and 10 a page forward and back, and 11 carries a new
 * position, written bare when that is 0. Y grows upwards, so a standing bar has its forward arrow
 * at the bottom and its track from 12 to 112.
 */
#include "Frame/Controls/CtlScroll.h"

#include "Frame/Controls/CtlScene.h"

namespace {

// A bar of 124 units with arrows of 12, so 100 of track: 10 positions, 4 of them seen at a time, and a thumb of 40.
struct CScrollScene : CCtlScene {
    explicit CScrollScene(u32 styles = 0, u32 min = 0) {
        const bool lies = styles & CTL_SCROLL_STYLE_HORIZONTAL;
        id = Make(CtlScrollProc, styles, lies ? Rect4f{0, 0, 124, 12} : Rect4f{0, 0, 12, 124});
        // Both ends count, so min + 9 gives 10 positions. With 4 seen at a time the last one to
        // scroll to is min + 6.
        CtlScrollSetRange(id, min, min + 9);
        CtlScrollSetPageSize(id, 4);
    }
    FrameId id;
};

}  // namespace

TEST(CtlScroll, TellsWhatThePlayerWants) {
    constexpr f32 FORWARD = 5, TRACK = 30, BACK = 120;  // on a standing bar whose thumb is at the top
    const struct {
        const char* name;
        u32 styles;
        void (*play)(CScrollScene&);
        const char* told;
    } cases[] = {
        {"arrow forward", 0, [](CScrollScene& s) { s.Click(6, FORWARD); }, "7"},
        {"arrow back", 0, [](CScrollScene& s) { s.Click(6, BACK); }, "8"},
        {"track", 0, [](CScrollScene& s) { s.Click(6, TRACK); }, "9"},
        {"track before the thumb", 0,
         [](CScrollScene& s) {
             // The thumb now covers 12 to 52, so a click at 100 lies before it.
             CtlScrollSetPos(s.id, 6);
             s.Click(6, 100);
         },
         "10"},
        {"reversed", CTL_SCROLL_STYLE_REVERSED,
         [](CScrollScene& s) {
             s.Click(6, FORWARD);
             s.Click(6, 100);  // the thumb is at the bottom
         },
         "8 9"},
        {"lying", CTL_SCROLL_STYLE_HORIZONTAL,
         [](CScrollScene& s) {
             s.Click(120, 6);
             s.Click(5, 6);
             s.Click(80, 6);
         },
         "7 8 9"},
        {"keys", 0,
         [](CScrollScene& s) {
             // Six of the seven keys tell something; KEY_HOME adds nothing.
             FrameSetFocus(s.id);
             for (const u32 key : {KEY_DOWN, KEY_RIGHT, KEY_UP, KEY_LEFT, KEY_PAGE_DOWN, KEY_PAGE_UP, KEY_HOME})
                 s.Key(key);
         },
         "7 7 8 8 9 10"},
        {"held arrow, which rests while the pointer is elsewhere", 0,
         [](CScrollScene& s) {
             s.Move(6, FORWARD);
             s.Press();
             // The press itself tells 7. The first repeat comes between 490 and 510 ms of holding,
             // and two more within the next 195.
             s.Tick(490);
             EXPECT_EQ(s.Told(), "7");
             s.Tick(20);
             EXPECT_EQ(s.Told(), "7");
             s.Tick(195);
             EXPECT_EQ(s.Told(), "7 7");
             s.Drag(6, TRACK);
             s.Tick(200);
             EXPECT_EQ(s.Told(), "");
             s.Drag(6, FORWARD);
             s.Tick(100);
             s.Release();
             s.Tick(500);
         },
         "7"},
        {"drag", 0,
         [](CScrollScene& s) {
             s.Move(6, 100);
             s.Press();
             // The thumb has 60 units for 6 steps, so 10 units make one. From the grab at 100, y =
             // 99 changes nothing, 90 gives 1 and 80 gives 2; 0 is held at 6, -50 changes nothing
             // more, and 200 leads back to 0.
             for (const f32 y : {99.f, 90.f, 80.f, 0.f, -50.f, 200.f})
                 s.Drag(6, y);
             s.Release();
         },
         "11(1) 11(2) 11(6) 11"},
        {"drag, reversed", CTL_SCROLL_STYLE_REVERSED,
         [](CScrollScene& s) {
             s.Move(6, 30);
             s.Press();
             s.Drag(6, 50);
             s.Release();
         },
         "11(2)"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        CScrollScene scene(test.styles);
        test.play(scene);
        EXPECT_EQ(scene.Told(), test.told);
    }
}

TEST(CtlScroll, KeepsPositionsWhereThereIsSomethingToSee) {
    CScrollScene scene(0, 100);
    // The last position keeps a full page in view: 109 - 4 + 1 = 106, then 107 - 4 + 1 = 104. A
    // page of 8 shows the whole range, which leaves only 100 and nothing to drag.
    CtlScrollSetPos(scene.id, 200);
    EXPECT_EQ(CtlScrollGetPos(scene.id), 106u);
    CtlScrollSetRange(scene.id, 100, 107);
    EXPECT_EQ(CtlScrollGetPos(scene.id), 104u);
    EXPECT_TRUE(CtlScrollIsNeeded(scene.id));
    CtlScrollSetPageSize(scene.id, 8);
    EXPECT_EQ(CtlScrollGetPos(scene.id), 100u);
    EXPECT_FALSE(CtlScrollIsNeeded(scene.id));
    scene.Move(6, 60);
    scene.Press();
    scene.Drag(6, 20);
    EXPECT_EQ(scene.Told(), "");
    CtlScrollSetPageSize(scene.id, 0);
    EXPECT_EQ(CtlScrollGetPageSize(scene.id), 1u);
}

TEST(CtlScroll, ShowsWhatIsAskedFor) {
    // `end` is exclusive and the bar moves as little as it can. From 0, showing 5 to 7 takes
    // position 8 - 4 = 4. A stretch longer than the page need only fill it: 1 to 5 moves 3 to 2,
    // while 0 to 9 already fills the view at 3.
    const struct {
        u32 pos, first, end;
        const char* told;
    } cases[] = {
        {0, 5, 8, "11(4)"}, {0, 1, 3, ""}, {6, 2, 3, "11(2)"}, {3, 1, 6, "11(2)"}, {3, 0, 10, ""}, {0, 9, 30, "11(6)"},
    };
    for (const auto& test : cases) {
        CScrollScene scene;
        CtlScrollSetPos(scene.id, test.pos);
        CtlScrollEnsureVisible(scene.id, test.first, test.end);
        EXPECT_EQ(scene.Told(), test.told) << test.pos << " " << test.first;
    }
}

TEST(CtlScroll, GlidesToItsTarget) {
    CScrollScene scene;
    CtlScrollSetRange(scene.id, 0, 1000);
    CtlScrollSmoothScroll(scene.id, 100);
    // Were this not held at 0, the three amounts would add up to -1850 and the glide could not end
    // at 50.
    CtlScrollSmoothScroll(scene.id, -2000);
    CtlScrollSmoothScroll(scene.id, 50);
    for (u32 i = 0; i < 100; ++i)
        scene.Tick();
    const std::string told = scene.Told();
    // The leading space demands something told earlier, so a single jump to 50 would fail.
    EXPECT_TRUE(told.ends_with(" 11(50)")) << told;
    scene.Tick();
    EXPECT_EQ(scene.Told(), "");
}
