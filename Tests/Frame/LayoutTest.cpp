/*
 * Checks where frames end up: by anchors, measured sizes, forms, layout items, margins, scrolling
 * and the screen, and how the transform follows. The tests build a small tree in a CFrameScene,
 * change it through the Frame functions, and call scene.Tick() to lay it out before they read
 * m_outerRect or m_clientRect. Rectangles are written left, bottom, right, top with y growing
 * upwards. The outer rectangle is in screen coordinates, not relative to the parent.
 */
#include "Frame/FrameScene.h"
#include "Graphics/GrTransform.h"

namespace {

Rect4f RectOf(FrameId id) {
    return FrameFromId(id)->m_outerRect;
}

// The answer goes through the pointer inside the measure message, not through the out argument.
// Other messages are left unanswered.
CFrameScene::Handler Measuring(Size2f size) {
    return [size](const FrameHdr& hdr, const void* msg, void*) {
        if (hdr.msgId == FRAME_MSG_MEASURE) *static_cast<const FrameMsgMeasure*>(msg)->size = size;
    };
}

}  // namespace

TEST(FrameRect, KeepsItsAnchorsWhenTheParentGrows) {
    constexpr u32 L = FRAME_ANCHOR_LEFT, R = FRAME_ANCHOR_RIGHT, B = FRAME_ANCHOR_BOTTOM, T = FRAME_ANCHOR_TOP;
    const struct {
        u32 anchors;
        // The parent gains 100 in width and 200 in height. Held right and top, the child moves by
        // the whole gain: left 60 to 160, bottom 20 to 220. Held on opposite sides it stretches,
        // and held nowhere it moves by half the gain, left 40 to 90.
        Rect4f before, after;  // in a parent of 100 x 100, then of 200 x 300
    } cases[] = {
        {L | B, {10, 20, 40, 60}, {10, 20, 40, 60}},
        {R | T, {60, 20, 90, 60}, {160, 220, 190, 260}},
        {L | R | B | T, {10, 20, 40, 60}, {10, 20, 140, 260}},
        {0, {40, 20, 60, 60}, {90, 120, 110, 160}},
    };
    for (const auto& test : cases) {
        CFrameScene scene;
        scene.Add("p", "", {0, 0, 100, 100});
        const FrameId id = scene.Add("c", "p", {});
        scene.Tick();
        FrameSetRectAnchored(id, {test.before.left, test.before.bottom}, {test.before.Width(), test.before.Height()},
                             test.anchors);
        scene.Tick();
        EXPECT_EQ(RectOf(id), test.before) << test.anchors;
        FrameSetSize(scene.Id("p"), {200, 300});
        scene.Tick();
        EXPECT_EQ(RectOf(id), test.after) << test.anchors;
    }
}

TEST(FrameRect, TakesItsSizeFromWhoeverKnowsIt) {
    CFrameScene scene;
    scene.Add("p", "", {0, 0, 500, 400});
    scene.Add("measured", "p", {}, 0, Measuring({30, 20}));
    scene.Add("hanging", "p", {}, 0, Measuring({30, 20}));
    FrameSetRectAnchored(scene.Id("hanging"), {0, 0}, {}, FRAME_ANCHOR_LEFT | FRAME_ANCHOR_TOP);
    scene.Add("least", "p", {0, 0, 10, 10});
    // A lower bound for each axis: the height of 10 is raised to 50, while 0 leaves the width
    // alone.
    FrameSetDefSize(scene.Id("least"), {0, 50});
    scene.Add("fill", "p", {0, 0, 10, 10}, FRAME_STYLE_FILL);
    scene.Tick();
    scene.Tick();
    EXPECT_EQ(RectOf(scene.Id("measured")), (Rect4f{0, 0, 30, 20}));
    EXPECT_EQ(RectOf(scene.Id("hanging")).Height(), 20);
    EXPECT_EQ(RectOf(scene.Id("least")), (Rect4f{0, 0, 10, 50}));
    EXPECT_EQ(RectOf(scene.Id("fill")), (Rect4f{0, 0, 500, 400}));

    // An empty size leaves the extent to the measure handler, and the position then names the
    // anchored corner. From the right top corner {10, 100}, 30 x 20 reaches to 10 - 30 = -20 and
    // 100 - 20 = 80.
    FrameSetRectAnchored(scene.Id("hanging"), {10, 100}, {}, FRAME_ANCHOR_RIGHT | FRAME_ANCHOR_TOP);
    scene.On("measured", Measuring({60, 20}));
    FrameInvalidateSize(scene.Id("measured"));
    scene.Tick();
    EXPECT_EQ(RectOf(scene.Id("hanging")), (Rect4f{-20, 80, 10, 100}));
    EXPECT_EQ(RectOf(scene.Id("measured")), (Rect4f{0, 0, 60, 20}));
}

TEST(FrameRect, KeepsPopupsOnTheScreen) {
    CFrameScene scene;
    scene.Add("p", "", {900, 0, 1000, 100});
    // On the screen this would be {950, -20, 1050, 30}. The screen is 1000 x 1000, so the popup is
    // pushed 50 to the left and 20 up and keeps its size.
    scene.Add("off", "p", {50, -20, 150, 30}, FRAME_STYLE_POPUP);
    scene.Add("large", "p", {0, 0, 2000, 10}, FRAME_STYLE_POPUP);
    // A modal popup ignores its place in p and is centred on the screen: 500 - 50 = 450 and 500 -
    // 25 = 475.
    scene.Add("modal", "p", {0, 0, 100, 50}, FRAME_STYLE_POPUP | FRAME_STYLE_MODAL);
    scene.Tick();
    EXPECT_EQ(RectOf(scene.Id("off")), (Rect4f{900, 0, 1000, 50}));
    EXPECT_EQ(RectOf(scene.Id("large")), (Rect4f{0, 0, 1000, 10}));
    EXPECT_EQ(RectOf(scene.Id("modal")), (Rect4f{450, 475, 550, 525}));
}

TEST(FrameRect, TellsChangesOnceAndRestsThen) {
    CFrameScene scene;
    u32 layouts = 0, rects = 0;
    const FrameId id = scene.Add("a", "", {0, 0, 100, 100}, 0, [&](const FrameHdr& hdr, const void*, void* out) {
        if (hdr.msgId == FRAME_MSG_GET_INSETS) *static_cast<Rect4f*>(out) = {5, 6, 7, 8};
        layouts += hdr.msgId == FRAME_MSG_LAYOUT;
        rects += hdr.msgId == FRAME_MSG_RECT_CHANGED;
    });
    scene.Tick();
    scene.Tick();
    EXPECT_EQ(layouts, 1u);
    EXPECT_EQ(rects, 1u);
    EXPECT_EQ(FrameFromId(id)->m_clientRect, (Rect4f{5, 6, 93, 92}));
    FrameMove(id, {0.05f, 0});
    scene.Tick();
    EXPECT_EQ(rects, 1u);
    // Moving without resizing tells the new rectangle but lays nothing out again, so layouts stays
    // at one until it is asked for explicitly.
    FrameMove(id, {10, 0});
    scene.Tick();
    EXPECT_EQ(layouts, 1u);
    EXPECT_EQ(rects, 2u);
    FrameInvalidateLayout(id);
    scene.Tick();
    EXPECT_EQ(layouts, 2u);
}

TEST(FrameRect, ScrollsAndClipsChildren) {
    CFrameScene scene;
    scene.Add("p", "", {100, 100, 200, 200});
    scene.Add("c", "p", {0, 0, 50, 50});
    scene.Tick();
    // The offset is added to the child's place, 100 + 70 = 170. The child then reaches up to 220
    // while p ends at 200, and the part below 200 keeps it visible. At 101 it would start at 201,
    // with nothing left to see.
    FrameSetScroll(scene.Id("p"), {0, 70});
    scene.Tick();
    EXPECT_EQ(RectOf(scene.Id("c")), (Rect4f{100, 170, 150, 220}));
    EXPECT_TRUE(FrameIsVisible(scene.Id("c")));
    scene.Move(120, 210);  // outside what the parent shows
    EXPECT_FALSE(FrameIsHovered(scene.Id("c")));
    scene.Move(120, 190);
    EXPECT_TRUE(FrameIsHovered(scene.Id("c")));
    FrameSetScroll(scene.Id("p"), {0, 101});
    scene.Tick();
    EXPECT_FALSE(FrameIsVisible(scene.Id("c")));

    // A popup lies outside its parent, and so does what scrolls in it.
    scene.Add("menu", "p", {150, 0, 250, 50}, FRAME_STYLE_POPUP);
    scene.Add("item", "menu", {0, 0, 100, 20});
    FrameSetScroll(scene.Id("menu"), {0, 5});
    scene.Tick();
    EXPECT_TRUE(FrameIsVisible(scene.Id("item")));
}

TEST(FrameScreen, NeverShowsLessThanTheWindowsNeed) {
    const struct {
        Coord2u pixels;
        Size2f size;
        // At 1000 x 700 a scale of 0.9 gives about 1111 x 778 units, and a pixel covers 1 / 0.9 of
        // them. The 640 x 480 row also expects a larger size, yet a pixel size of 1, so one column
        // can't be derived from the other. An empty window must still give a pixel size of 1.
        f32 pixelSize;
    } cases[] = {
        {{1920, 1080}, {1920, 1080}, 1},
        {{1024, 768}, {1024, 768}, 1},
        {{1000, 700}, {1000 / 0.9f, 700 / 0.9f}, 1 / 0.9f},
        {{640, 480}, {792, 594}, 1},
        {{0, 0}, {0, 0}, 1},
    };
    CFrameScene scene;
    for (const auto& test : cases) {
        FrameSetScreen(test.pixels, 1);
        EXPECT_NEAR(FrameGetScreenSize().width, test.size.width, 0.01f);
        EXPECT_NEAR(FrameGetScreenSize().height, test.size.height, 0.01f);
        EXPECT_FLOAT_EQ(FrameGetPixelSize(), test.pixelSize);
    }
}

TEST(FrameMeasure, FallsBackFromTheClassToTheFormToTheItems) {
    CFrameScene scene;
    const FrameId id = scene.Add("a", "", {});
    EXPECT_EQ(FrameGetIdealSize(id), (Size2f{0, 0}));
    scene.Add("left", "a", {}, 0, Measuring({30, 10}));
    scene.Add("right", "a", {}, 0, Measuring({50, 40}));
    FrameLayoutAdd(id, FrameGetChildCode(scene.Id("left")), FRAME_LAYOUT_LEFT);
    FrameLayoutAdd(id, FrameGetChildCode(scene.Id("right")), FRAME_LAYOUT_PARENT | FRAME_LAYOUT_RIGHT);
    const f32 spacing = FrameGetTextStyleHeight(0);
    // The items form one row: the widths and the gap add up, and the height is the larger of 10
    // and 40.
    EXPECT_EQ(FrameGetIdealSize(id), (Size2f{80 + spacing, 40}));

    const FrameFormControl control{99, 0, 0, 0, 0, 0, 0, 0};
    FrameRegisterForm(id, u"MeasureTest", {200, 100}, {&control, 1});
    EXPECT_EQ(FrameGetIdealSize(id), (Size2f{200, 100}));
    FrameSetDefSize(id, {120, 40});
    // The width of 80 passed in gives way to the default of 120. The height passed in is 0, so the
    // form supplies its 100, which is above the default of 40.
    EXPECT_EQ(FrameMeasure(id, {80, 0}), (Size2f{120, 100}));
    scene.On("a", [](const FrameHdr& hdr, const void* msg, void* out) {
        if (hdr.msgId == FRAME_MSG_GET_INSETS) *static_cast<Rect4f*>(out) = {1, 2, 3, 4};
        if (hdr.msgId == FRAME_MSG_MEASURE) *static_cast<const FrameMsgMeasure*>(msg)->size = {7, 0};
    });
    // The fallback works for each axis by itself. The handler's width of 7 counts, plus insets 1 +
    // 3; its height of 0 leaves the form's 100, plus 2 + 4. The default width of 120 doesn't raise
    // the ideal size.
    EXPECT_EQ(FrameGetIdealSize(id), (Size2f{11, 106}));
}

TEST(FrameLayoutItems, PinChildrenToTheParentAndToEachOther) {
    CFrameScene scene;
    const FrameId id = scene.Add("p", "", {0, 0, 200, 100});
    const i32 a = FrameGetChildCode(scene.Add("a", "p", {}, 0, Measuring({30, 10})));
    const i32 b = FrameGetChildCode(scene.Add("b", "p", {}, 0, Measuring({20, 20})));
    const i32 c = FrameGetChildCode(scene.Add("c", "p", {}, 0, Measuring({10, 10})));
    FrameLayoutAdd(id, a, FRAME_LAYOUT_LEFT | FRAME_LAYOUT_BOTTOM);
    // No sibling is named, and b ends up beside a, the item added before it.
    FrameLayoutAdd(id, b, FRAME_LAYOUT_RIGHT_OF | FRAME_LAYOUT_BOTTOM | FRAME_LAYOUT_SPACED);
    // c measures 10 wide but takes a's width of 30, so it covers 0 to 30 and stands on a's top
    // edge at 10.
    FrameLayoutAdd(id, c, FRAME_LAYOUT_ABOVE | FRAME_LAYOUT_CENTER | FRAME_LAYOUT_MATCH_SIBLING, a);
    scene.Tick();
    const f32 spacing = FrameGetTextStyleHeight(0);
    EXPECT_EQ(RectOf(scene.Id("a")), (Rect4f{0, 0, 30, 10}));
    EXPECT_EQ(RectOf(scene.Id("b")), (Rect4f{30 + spacing, 0, 50 + spacing, 20}));
    EXPECT_EQ(RectOf(scene.Id("c")), (Rect4f{0, 10, 30, 20}));
    // Such a child lays its parent out again when it changes.
    scene.On("a", Measuring({40, 10}));
    FrameInvalidateSize(scene.Id("a"));
    scene.Tick();
    EXPECT_EQ(RectOf(scene.Id("b")).left, 40 + spacing);
}

TEST(FrameForm, PlacesControlsAsTheyWereDrawn) {
    const struct {
        const char* name;
        FrameFormControl control;
        // Controls count y downwards from the form's top, the result upwards from the parent's
        // bottom: 400 - 20 = 380 is the top edge, 356 the bottom. Held right, x gains the parent's
        // extra 100. Held at the bottom, the control keeps its 300 - 20 - 24 = 256 below it.
        // Without flags it moves by half the extra, 150 + 50 = 200. With the centre flags x counts
        // from the middle, 250 + 10 - 50 = 210.
        Rect4f rect;  // in a parent of 500 x 400; the form has 400 x 300
    } cases[] = {
        {"top left", {0, 10, 20, 80, 24, FRAME_FORM_LEFT | FRAME_FORM_TOP, 0, 0}, {10, 356, 90, 380}},
        {"right", {0, 10, 20, 80, 24, FRAME_FORM_RIGHT | FRAME_FORM_TOP, 0, 0}, {110, 356, 190, 380}},
        {"bottom", {0, 10, 20, 80, 24, FRAME_FORM_LEFT | FRAME_FORM_BOTTOM, 0, 0}, {10, 256, 90, 280}},
        {"stretched", {0, 10, 20, 80, 24, 0xF, 0, 0}, {10, 256, 190, 380}},
        {"same place from the centre", {0, 150, 100, 100, 50, 0, 0, 0}, {200, 200, 300, 250}},
        {"offset from the centre",
         {0, 10, 0, 100, 50, FRAME_FORM_HCENTER | FRAME_FORM_VCENTER, 0, 0},
         {210, 175, 310, 225}},
        {"least size", {0, 0, 0, 0, 0, FRAME_FORM_LEFT | FRAME_FORM_TOP, 60, 30}, {0, 370, 60, 400}},
    };
    CFrameScene scene;
    u32 number = 0;
    for (const auto& test : cases) {
        const std::string name = std::to_string(number);
        const FrameId parent = scene.Add("p" + name, "", {0, 0, 500, 400});
        const FrameId id = scene.Add("c" + name, "p" + name, {});
        FrameSetPosition(id, {});
        FrameFormControl control = test.control;
        control.childCode = FrameGetChildCode(id);
        // Names the forms F00 to F06, one for each case. The single digit is enough for ten cases.
        const char16_t formName[] = {u'F', u'0', static_cast<char16_t>(u'0' + number++), 0};
        FrameRegisterForm(parent, formName, {400, 300}, {&control, 1});
        scene.Tick();
        EXPECT_EQ(RectOf(id), test.rect) << test.name;
    }
}

TEST(FrameMargins, ShrinkAsFramesAreStacked) {
    CFrameScene scene;
    const FrameId id = scene.Add("a", "", {}, 0, Measuring({30, 20}));
    const struct {
        u32 flags;
        FrameMarginsParams params;
        // Without a stack flag the margins stay as they were. Filling the width and stacking
        // sideways uses up the width, and the empty rest collapses to the middle, 50 to 50. In the
        // centred row 60 replaces the measured width, while the height of 20 still comes from the
        // handler.
        Rect4f rect, left;  // what is left of {0, 0, 100, 50}
    } cases[] = {
        {FRAME_MARGIN_LEFT | FRAME_MARGIN_BOTTOM | FRAME_MARGIN_STACK_H, {}, {0, 0, 30, 20}, {30, 0, 100, 50}},
        {FRAME_MARGIN_FILL_H | FRAME_MARGIN_TOP | FRAME_MARGIN_STACK_V, {}, {0, 30, 100, 50}, {0, 0, 100, 30}},
        {FRAME_MARGIN_FILL_H | FRAME_MARGIN_TOP | FRAME_MARGIN_STACK_H, {}, {0, 30, 100, 50}, {50, 0, 50, 50}},
        {FRAME_MARGIN_CENTER, {4, 60}, {20, 15, 80, 35}, {0, 0, 100, 50}},
        {FRAME_MARGIN_RIGHT | FRAME_MARGIN_TOP, {1 | 16, 10, 5}, {90, 45, 100, 50}, {0, 0, 100, 50}},
    };
    for (const auto& test : cases) {
        Rect4f margins{0, 0, 100, 50};
        // The call writes the size it used back into params, so it gets a copy of the table's
        // entry.
        FrameMarginsParams params = test.params;
        FrameMarginsLayout(id, test.flags, &margins, &params);
        scene.Tick();
        EXPECT_EQ(RectOf(id), test.rect) << test.flags;
        EXPECT_EQ(margins, test.left) << test.flags;
        EXPECT_EQ(params.size, (Size2f{test.rect.Width(), test.rect.Height()}));
    }
    Rect4f margins{0, 0, 100, 50};
    Size2f used;
    FrameMarginsMeasure(id, FRAME_MARGIN_LEFT | FRAME_MARGIN_BOTTOM | FRAME_MARGIN_STACK_H, &margins, &used);
    FrameMarginsMeasure(id, FRAME_MARGIN_LEFT | FRAME_MARGIN_BOTTOM | FRAME_MARGIN_STACK_H, &margins, &used);
    EXPECT_EQ(used, (Size2f{60, 20}));
    // After two frames of 30 the left margin is at 60, so of the 500 asked for only 40 are left.
    // The margin stops at the right edge and used grows to 100.
    FrameMarginsReserve(500, FRAME_MARGIN_LEFT, &margins, &used);
    EXPECT_EQ(margins, (Rect4f{100, 0, 100, 50}));
    EXPECT_EQ(used, (Size2f{100, 20}));
}

TEST(FrameTransform, PutsTheClientCornerWhereItIsOnTheScreen) {
    CFrameScene scene;
    scene.Add("p", "", {100, 200, 500, 600}, FRAME_STYLE_NORMALIZED_INPUT);
    const FrameId id = scene.Add("c", "p", {50.4f, 100, 150, 200}, 0, [](const FrameHdr& hdr, const void*, void* out) {
        if (hdr.msgId == FRAME_MSG_GET_INSETS) *static_cast<Rect4f*>(out) = {10, 10, 10, 10};
    });
    scene.Tick();
    const Frame* frame = FrameFromId(id);
    // Of the viewport, from -1 to 1: the client corner lies at {160, 310}, on whole pixels.
    const auto corner = [] {
        // Takes the local origin through the view, then the projection. Both are the current
        // matrices, so the result belongs to the frame last passed to FrameApplyTransform.
        return GrMatrixTransformPoint(*GrTransformGetCurrent(GR_TRANSFORM_PROJECTION),
                                      GrMatrixTransformPoint(*GrTransformGetCurrent(GR_TRANSFORM_VIEW), {}));
    };
    FrameApplyTransform(frame);
    EXPECT_EQ(FrameGetFrameViewport(frame), (Rect4f{100, 200, 500, 600}));
    // 100 + 50.4 + 10 = 160.4 becomes 160, which is 60 from the left edge of p, the viewport, 400
    // wide.
    EXPECT_NEAR(corner().x, -1 + 2 * 60.0f / 400, 1e-5f);
    EXPECT_NEAR(corner().y, -1 + 2 * 110.0f / 400, 1e-5f);
    // p itself is placed within the screen, 1000 wide, and not within its own rectangle.
    FrameApplyTransform(FrameFromId(scene.Id("p")));
    EXPECT_NEAR(corner().x, -1 + 2 * 100.0f / 1000, 1e-5f);

    FrameSetProjection(scene.Id("p"), 1, 100, 0);
    const GrMatrix& square = *GrTransformGetCurrent(GR_TRANSFORM_PROJECTION);
    EXPECT_FLOAT_EQ(square.m[0][0], square.m[1][1]);
}
