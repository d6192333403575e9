/*
 * Checks a tabbed control by adding pages to it, clicking its tabs and reading back where its
 * frames stand. A page is the child under its own code and its tab is the child under the
 * complement of that code, so page 2 goes with child ~2, which is -3. Each test makes a scene,
 * acts on it by clicks or calls, and compares the frames, the selected page and what the parent
 * was told.
 */
#include "Frame/Controls/CtlPage.h"

#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlScene.h"

namespace {

// Pages want 50 x 30 for code 0, 60 x 40 for code 1, and so on.
u32 PageProc(const FrameHdr* hdr, const void* msg, void*) {
    if (hdr->msgId == FRAME_MSG_MEASURE) {
        const f32 code = static_cast<f32>(FrameGetChildCode(hdr->frameId));
        *static_cast<const FrameMsgMeasure*>(msg)->size = {50 + 10 * code, 30 + 10 * code};
    }
    return 0;
}

struct CPageScene : CCtlScene {
    CPageScene(u32 styles, u32 pages) : id(Make(CtlPageProc, styles, {0, 0, 200, 120})) {
        for (u32 code = 0; code < pages; ++code)
            Add(static_cast<i32>(code), u"=Tab");
    }
    // The tick lets the new page be laid out, and what the adding told is thrown away, so a test
    // starts with an empty record.
    void Add(i32 code, const char16_t* caption) {
        CtlPageAddPage(id, {caption, 0, code, PageProc, {}});
        Tick();
        Told();
    }
    Rect4f RectOf(i32 code) {
        const Frame* frame = FrameFromId(FrameGetChild(id, code));
        return frame->m_outerRect;
    }
    const FrameId id;
};

}  // namespace

TEST(CtlPage, ShowsThePageWhoseTabIsPressed) {
    CPageScene scene(0, 3);
    // Reads the state in three ways that must agree: shown pages, checked tabs and the selected
    // code. Two pages shown at once would give "01", which matches no code.
    const auto state = [&] {
        std::string shown;
        for (const i32 code : {0, 1, 2}) {
            const FrameId pageId = CtlPageGetPageFrame(scene.id, code);
            EXPECT_EQ(FrameIsShown(pageId), CtlBtnIsChecked(FrameGetChild(scene.id, ~code)));
            if (FrameIsShown(pageId)) shown += std::to_string(code);
        }
        EXPECT_EQ(shown, std::to_string(CtlPageGetSelectedPage(scene.id)));
        return shown;
    };
    EXPECT_EQ(state(), "0");
    EXPECT_EQ(scene.RectOf(2), (Rect4f{0, 0, 200, 100}));
    const Rect4f tab = scene.RectOf(~2);
    scene.Click(tab.left + 2, tab.bottom + 2);
    // The second click on the same tab adds nothing to the record.
    scene.Click(tab.left + 2, tab.bottom + 2);
    EXPECT_EQ(scene.Told(), "7(2)");
    EXPECT_EQ(state(), "2");
    CtlPageSelectPage(scene.id, 1);
    EXPECT_EQ(state(), "1");
    CtlPageDisablePage(scene.id, 2);
    EXPECT_FALSE(CtlPageIsPageEnabled(scene.id, 2));
    scene.Click(tab.left + 2, tab.bottom + 2);
    EXPECT_EQ(state(), "1");
    // Neither the selection by call nor the click on the disabled tab was told.
    EXPECT_EQ(scene.Told(), "");
    FrameNotify(CtlPageGetPageFrame(scene.id, 1), 20);
    EXPECT_EQ(scene.Told(), "8");
}

TEST(CtlPage, TabsShareTheRoom) {
    const auto widths = [](u32 styles, f32 width) {
        CPageScene scene(styles, 0);
        scene.Add(0, u"=Something longer than that");
        scene.Add(1, u"=Something long");
        scene.Add(2, u"=Short");
        FrameSetWidth(scene.id, width);
        scene.Tick();
        scene.Tick();
        return std::vector<Rect4f>{scene.RectOf(~0), scene.RectOf(~1), scene.RectOf(~2), scene.RectOf(0)};
    };
    const std::vector<Rect4f> wide = widths(0, 1000), narrow = widths(0, 150), none = widths(0, 2);
    const f32 least = wide[2].Width();
    // The narrow case rests on this: the two long tabs shrink to 50 each, while the short one is
    // below 50 and keeps its width.
    ASSERT_LT(least, 50);
    ASSERT_GT(wide[1].Width(), 50);
    EXPECT_EQ(wide[1].left, wide[0].right + 1);
    EXPECT_EQ(narrow[0].Width(), 50);
    EXPECT_EQ(narrow[1].Width(), 50);
    EXPECT_NEAR(narrow[2].Width(), least, 0.01f);

    // Only the first tab fits into its row, so the second starts a new one. Two rows of 20 leave
    // the page a top of 120 - 40 = 80.
    const std::vector<Rect4f> wrapped = widths(CTL_PAGE_STYLE_WRAP_TABS, wide[0].Width() + 10);
    EXPECT_EQ(wrapped[0].Width(), wide[0].Width());
    EXPECT_EQ(wrapped[1].left, 0);
    EXPECT_EQ(wrapped[1].top, 100);
    EXPECT_EQ(wrapped[3].top, 80);
}

TEST(CtlPage, WantsTheSizeOfItsPages) {
    const struct {
        u32 styles, pages;
        Size2f size;
    } cases[] = {
        {0, 3, {70, 70}},
        {CTL_PAGE_STYLE_FIT_HEIGHT, 3, {70, 50}},
        {CTL_PAGE_STYLE_FIT_HEIGHT | CTL_PAGE_STYLE_FIT_WIDTH, 3, {50, 50}},
        {CTL_PAGE_STYLE_AUTO_HIDE_TABS, 1, {50, 30}},
        {CTL_PAGE_STYLE_AUTO_HIDE_TABS, 2, {60, 60}},
    };
    // Three pages want at most 70 x 50, and tabs add 20 to the height. Where a size is fitted,
    // page 0, the selected one, counts instead: 30 + 20 = 50.
    for (const auto& test : cases) {
        CPageScene scene(test.styles, test.pages);
        EXPECT_EQ(FrameGetIdealSize(scene.id), test.size) << test.styles;
        const bool hidesTab = test.pages == 1;
        EXPECT_EQ(FrameIsShown(FrameGetChild(scene.id, ~0)), !hidesTab);
        EXPECT_EQ(scene.RectOf(0).Height(), hidesTab ? 120 : 100);
    }
}
