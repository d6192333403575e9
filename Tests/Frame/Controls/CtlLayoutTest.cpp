/*
 * Builds rows and columns from three children of known sizes and checks both the size that the
 * layout asks for and where it puts each child. A case opens a group, adds children and ends the
 * group; then Measure, Arrange and a tick follow, and the children's rects are read from their
 * frames. Coordinates grow upwards, so a column from the top starts at 100 and works down.
 */
#include "Frame/Controls/CtlLayout.h"

#include "Frame/FrameScene.h"

namespace {

using namespace Ui;

// A frame of 200 x 100 with the children 1, 2 and 3, which want 20 x 10, 30 x 20 and 40 x 30.
class CLayoutScene : public CFrameScene {
public:
    CLayoutScene() {
        parent = FrameCreate(FRAME_ROOT, 0, 0, nullptr);
        FrameSetRect(parent, {}, {200, 100});
        for (i32 code = 1; code <= 3; ++code)
            FrameCreate(parent, 0, code, Proc);
        // The layout finds children by their codes in this frame, so it has to know the frame
        // before it measures or arranges.
        layout.SetFrame(parent);
    }
    FrameId Child(i32 code) const { return FrameGetChild(parent, code); }
    Rect4f RectOf(i32 code) {
        Coord2f position;
        Size2f size;
        FrameGetGeometry(Child(code), &position, &size);
        return {position.x, position.y, position.x + size.width, position.y + size.height};
    }

    FrameId parent;
    CLayout layout;

private:
    // The width gives way to the offered maximum, the height doesn't. Child 3 wants 10 + 10 * 3 =
    // 40 by 30.
    static u32 Proc(const FrameHdr* hdr, const void* msg, void*) {
        if (hdr->msgId != FRAME_MSG_MEASURE) return 0;
        const auto& measure = *static_cast<const FrameMsgMeasure*>(msg);
        const f32 code = static_cast<f32>(FrameGetChildCode(hdr->frameId));
        *measure.size = {std::min(10 + 10 * code, measure.maxSize.width), 10 * code};
        return 0;
    }
};

// Also ends the group, so the caller begins one just before and must not end that one again.
void AddThree(CLayout& layout, u32 hPlace, u32 vPlace) {
    for (i32 code = 1; code <= 3; ++code)
        layout.AddFrame(code, hPlace, vPlace, true);
    layout.End();
}

}  // namespace

TEST(CtlLayout, PlacesChildrenInRowsAndColumns) {
    const struct {
        const char* name;
        void (*build)(CLayoutScene&);
        Size2f size;
        Rect4f rects[3];
    } cases[] = {
        {"column",
         [](CLayoutScene& s) {
             s.layout.BeginColumn(HPLACE_LEFT, VPLACE_TOP, true);
             AddThree(s.layout, HPLACE_LEFT, VPLACE_TOP);
         },
         {40, 60},
         {{0, 90, 20, 100}, {0, 70, 30, 90}, {0, 40, 40, 70}}},
        {"row from the right, in the middle of the height",
         [](CLayoutScene& s) {
             s.layout.BeginRow(HPLACE_FILL, VPLACE_FILL, true);
             AddThree(s.layout, HPLACE_RIGHT, VPLACE_CENTER);
         },
         {90, 30},
         {{180, 45, 200, 55}, {150, 40, 180, 60}, {110, 35, 150, 65}}},
        {"column of full width with a gap",
         [](CLayoutScene& s) {
             s.layout.BeginColumn(HPLACE_FILL, VPLACE_TOP, true);
             s.layout.AddFrame(1, HPLACE_FILL, VPLACE_TOP, true);
             s.layout.AddCustom(5, HPLACE_LEFT, VPLACE_TOP);
             // Both places of child 1 take up height: 10 + 5 + 10 + 20 + 30 = 75. Its rect is the
             // later one, whose top is 100 - 10 - 5 = 85.
             AddThree(s.layout, HPLACE_FILL, VPLACE_TOP);  // 1 again: the last place counts
         },
         {40, 75},
         {{0, 75, 200, 85}, {0, 55, 200, 75}, {0, 25, 200, 55}}},
        {"hidden children take no space",
         [](CLayoutScene& s) {
             // Without child 2 the column is 10 + 30 = 40 high and child 3 moves up to 90. Child 2
             // isn't placed and stays at the corner.
             FrameShow(s.Child(2), false);
             s.layout.BeginColumn(HPLACE_LEFT, VPLACE_TOP, true);
             AddThree(s.layout, HPLACE_LEFT, VPLACE_TOP);
         },
         {40, 40},
         {{0, 90, 20, 100}, {0, 0, 30, 20}, {0, 60, 40, 90}}},
        {"unless they keep it",
         [](CLayoutScene& s) {
             FrameShow(s.Child(2), false);
             s.layout.BeginColumn(HPLACE_LEFT, VPLACE_TOP, true);
             s.layout.AddFrame(2, HPLACE_LEFT, VPLACE_TOP, true)->SetKeepSpaceWhenHidden(true);
             s.layout.AddFrame(1, HPLACE_LEFT, VPLACE_TOP, true);
             s.layout.End();
         },
         {30, 30},
         {{0, 70, 20, 80}, {0, 80, 30, 100}, {0, 0, 40, 30}}},
        {"sizes and borders",
         [](CLayoutScene& s) {
             // The border is left, bottom, right, top. The width is 1 + 25 + 50 + 35 + 3 = 114, as
             // child 2 grows to its minimum and child 3 shrinks to its maximum; the height is 2 +
             // 30 + 4 = 36. A 0 in the dimensions leaves that direction free.
             s.layout.BeginRow(HPLACE_LEFT, VPLACE_TOP, true)->SetBorder({1, 2, 3, 4});
             s.layout.AddFrame(1, HPLACE_LEFT, VPLACE_TOP, true)->SetDims({25, 15}, DIMS_FIXED);
             s.layout.AddFrame(2, HPLACE_LEFT, VPLACE_TOP, true)->SetDims({50, 0}, DIMS_MIN);
             s.layout.AddFrame(3, HPLACE_LEFT, VPLACE_TOP, true)->SetDims({35, 0}, DIMS_MAX);
             s.layout.End();
         },
         {114, 36},
         {{1, 81, 26, 96}, {26, 76, 76, 96}, {76, 66, 111, 96}}},
        {"a row in the middle of a column",
         [](CLayoutScene& s) {
             s.layout.BeginColumn(HPLACE_FILL, VPLACE_FILL, true);
             // The false keeps child 1 out of the column's length: the layout measures 30, the
             // height of the row, not 40. Child 1 is centred in the whole area instead.
             s.layout.AddFrame(1, HPLACE_CENTER, VPLACE_CENTER, false);
             s.layout.BeginRow(HPLACE_CENTER, VPLACE_BOTTOM, true);
             s.layout.AddFrame(2, HPLACE_LEFT, VPLACE_BOTTOM, true);
             s.layout.AddFrame(3, HPLACE_LEFT, VPLACE_BOTTOM, true);
             s.layout.End();
             s.layout.End();
         },
         {70, 30},
         {{90, 45, 110, 55}, {65, 0, 95, 20}, {95, 0, 135, 30}}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        CLayoutScene scene;
        test.build(scene);
        // An empty size sets no limit, so this is what the layout would like to have.
        EXPECT_EQ(scene.layout.Measure({}), test.size);
        scene.layout.Arrange({0, 0, 200, 100});
        scene.Tick();
        for (i32 code = 1; code <= 3; ++code)
            EXPECT_EQ(scene.RectOf(code), test.rects[code - 1]) << code;
    }
}

TEST(CtlLayout, MeasuresNoMoreThanFits) {
    CLayoutScene scene;
    EXPECT_EQ(scene.layout.Measure({}), (Size2f{}));
    scene.layout.Arrange({0, 0, 200, 100});  // nothing to place

    // The limit belongs to the row itself: its children want 90 together, and it reports 50.
    scene.layout.BeginRow(HPLACE_LEFT, VPLACE_TOP, true)->SetDims({50, 0}, DIMS_MAX);
    AddThree(scene.layout, HPLACE_LEFT, VPLACE_TOP);
    EXPECT_EQ(scene.layout.Measure({}), (Size2f{50, 30}));
    EXPECT_EQ(scene.layout.Measure({40, 15}), (Size2f{40, 15}));

    scene.layout.Clear();
    EXPECT_EQ(scene.layout.Measure({}), (Size2f{}));
}
