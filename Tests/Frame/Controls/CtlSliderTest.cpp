/*
 * Checks the slider and the progress bar by playing input or time on a fresh control and comparing
 * what its parent hears. For the slider 7 is the grab, 8 a changed value and 9 the release with
 * the final value; the progress bar tells 7 when it reaches its end. Most cases run through
 * RunCtlCases, and the sweep builds its own scenes because its range varies.
 */
#include "Frame/Controls/CtlSlider.h"

#include "Frame/Controls/CtlProgress.h"
#include "Frame/Controls/CtlScene.h"

// The thumb is 8 units wide, so it moves 92 units on a track of 100, and its middle stands at 4 + 92 x value / range.

TEST(CtlSlider, FollowsThePointerAndTheKeys) {
    static constexpr CtlSliderRange RANGE{0, 4};
    static constexpr CtlCase CASES[] = {
        {"drag", 0,
         [](CCtlScene& scene, FrameId id) {
             scene.Move(4, 10);
             scene.Press();
             // With a range of 4 a step is 92 / 4 = 23 units, and the nearest value counts. From
             // 4, x = 10 is 0.26 steps and stays 0, 20 is 0.7 and gives 1, 40 is 1.57 and gives 2,
             // and 300 is held at 4.
             for (const f32 x : {10.f, 20.f, 28.f, 40.f, 300.f})
                 scene.Drag(x, 10);
             scene.Release();
             EXPECT_EQ(CtlSliderGetValue(id), 4);
         },
         "7 8(1) 8(2) 8(4) 9(4)"},
        {"grabbed at its edge it doesn't jump", 0,
         [](CCtlScene& scene, FrameId) {
             scene.Move(7, 10);
             scene.Press();
             scene.Release();
         },
         "7 9"},
        {"press on the track", 0,
         [](CCtlScene& scene, FrameId) {
             scene.Move(75, 10);
             scene.Press();
             EXPECT_EQ(scene.Told(), "7 8(1)");
             // The press moves one step and the next waits about 250 ms. The value stops at 3,
             // where the thumb covers 69 to 77 and so lies under the pointer at 75.
             scene.Tick(240);
             EXPECT_EQ(scene.Told(), "");
             scene.Tick(20);
             EXPECT_EQ(scene.Told(), "8(2)");
             scene.Tick(250);
             EXPECT_EQ(scene.Told(), "8(3)");
             scene.Tick(1000);
             scene.Release();
         },
         "9(3)"},
        {"keys", 0,
         [](CCtlScene& scene, FrameId id) {
             FrameSetFocus(id);
             // On a lying slider KEY_DOWN raises the value and KEY_UP lowers it; the last KEY_UP
             // finds it at 0 and tells nothing.
             for (const u32 key : {KEY_RIGHT, KEY_DOWN, KEY_LEFT, KEY_UP, KEY_UP})
                 scene.Key(key);
         },
         "8(1) 8(2) 8(1) 8"},
        {"keys, standing", CTL_SLIDER_STYLE_VERTICAL,
         [](CCtlScene& scene, FrameId id) {
             FrameSetFocus(id);
             for (const u32 key : {KEY_UP, KEY_UP, KEY_DOWN})
                 scene.Key(key);
         },
         "8(1) 8(2) 8(1)"},
        {"by its owner", 0, [](CCtlScene&, FrameId id) { CtlSliderSetValue(id, 3); }, ""},
        {"the parent ends it", 0,
         [](CCtlScene& scene, FrameId id) {
             // The frame ends while it is telling its 7, so neither a value nor a release may
             // follow.
             scene.m_endsOn = &id;
             scene.Click(75, 10);
         },
         "7"},
    };
    RunCtlCases(CtlSliderProc, &RANGE, CASES);
}

TEST(CtlSlider, SweepsOverAnyRangeInASecond) {
    for (const i32 range : {10, 1000}) {
        CCtlScene scene;
        const CtlSliderRange create{-range, range};
        const FrameId id = scene.Make(CtlSliderProc, 0, {0, 0, 100, 20}, &create);
        scene.Move(99, 10);
        scene.Press();
        // Uses up the wait before the sweep. Half a second then covers half of the 2 x range,
        // which ends near 0. For the range of 10 a tick of 20 ms is worth 0.4 values, so fractions
        // have to add up.
        scene.Tick(250);
        for (u32 ms = 0; ms < 500; ms += 20)
            scene.Tick(20);
        EXPECT_NEAR(CtlSliderGetValue(id), 0, range / 5);
        for (u32 ms = 0; ms < 600; ms += 20)
            scene.Tick(20);
        scene.Release();
        EXPECT_EQ(CtlSliderGetValue(id), range);
    }
}

TEST(CtlProgress, RunsToItsEnd) {
    static constexpr CtlCase CASES[] = {
        {"up", 0,
         [](CCtlScene& scene, FrameId id) {
             CtlProgressSetMax(id, 7);
             CtlProgressSetPercent(id, 50);
             // Half of 7 is rounded down to 3, and the lost half doesn't come back later.
             EXPECT_EQ(CtlProgressGetValue(id), 3u);
             CtlProgressSetIncrementsPerSecond(id, 10);
             scene.Tick(150);
             EXPECT_EQ(CtlProgressGetValue(id), 4u);
             // 150 ms are worth 1.5 and 60 ms another 0.6, so the second step comes only if the
             // fraction is kept.
             scene.Tick(60);
             EXPECT_EQ(CtlProgressGetValue(id), 5u);
             scene.Tick(9000);
             // A further tick at the end doesn't tell 7 again.
             scene.Tick(9000);
             EXPECT_EQ(CtlProgressGetValue(id), 7u);
         },
         "7"},
        {"down", 0,
         [](CCtlScene& scene, FrameId id) {
             CtlProgressSetValue(id, 2);
             CtlProgressSetIncrementsPerSecond(id, -10);
             scene.Tick(1000);
             EXPECT_EQ(CtlProgressGetValue(id), 0u);
         },
         "7"},
        {"from beyond its end", 0,
         [](CCtlScene& scene, FrameId id) {
             CtlProgressSetValue(id, 200);
             CtlProgressSetIncrementsPerSecond(id, 1);
             scene.Tick();
         },
         "7"},
    };
    RunCtlCases(CtlProgressProc, {}, CASES);
}
