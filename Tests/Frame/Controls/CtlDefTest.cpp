#include "Frame/Controls/CtlDef.h"

#include "Frame/Controls/CtlView.h"
#include "Frame/FrameScene.h"

namespace {

// A dialog with the controls a, b and c in a box, d that takes no focus, e, and a popup p. Child codes are
// their letters.
struct CDialogScene : CFrameScene {
    FrameId dialog = Make(FRAME_ROOT, 'D', FRAME_STYLE_HIDDEN, CtlDefDlgProc);
    FrameId a = Make(dialog, 'a', FRAME_STYLE_TABSTOP);
    FrameId box = Make(dialog, 'x', 0, nullptr);
    FrameId b = Make(box, 'b', FRAME_STYLE_TABSTOP);
    FrameId c = Make(box, 'c', FRAME_STYLE_TABSTOP);
    FrameId d = Make(dialog, 'd', 0);
    FrameId e = Make(dialog, 'e', FRAME_STYLE_TABSTOP);

    CDialogScene() {
        FrameShow(dialog, true);
        Tick();
    }
    static FrameId Make(FrameId parent, i32 code, u32 styles, FrameMsgProc proc = CtlDefProc) {
        const FrameId id = FrameCreate(parent, styles, code, proc);
        FrameSetRect(id, {static_cast<f32>(code - 'a') * 50, 0}, {50, 50});
        if (proc != CtlDefProc) FrameSetRect(id, {0, 0}, {500, parent ? 50.f : 500.f});
        return id;
    }
    char Focus() const {
        const FrameId id = FrameGetFocus();
        return id ? static_cast<char>(FrameGetChildCode(id)) : '-';
    }
    void Tab(u32 modifiers = 0) {
        SetModifiers(modifiers);
        KeyDown(KEY_TAB);
        KeyUp(KEY_TAB);
        SetModifiers(0);
    }
};

}  // namespace

TEST(CtlDef, TabGoesRoundTheDialog) {
    CDialogScene scene;
    FrameSetFocus(scene.a);
    std::string order;
    for (u32 step = 0; step < 5; ++step) {
        scene.Tab();
        order += scene.Focus();
    }
    for (u32 step = 0; step < 5; ++step) {
        scene.Tab(FRAME_MODIFIER_SHIFT);
        order += scene.Focus();
    }
    EXPECT_EQ(order,
              "bceab"
              "aecba");
}

TEST(CtlDef, TabSkipsWhatCannotTakeTheFocus) {
    const struct {
        const char* name;
        void (*change)(CDialogScene&);
        char start;
        u32 modifiers;
        char focus;
    } cases[] = {
        {"disabled", [](CDialogScene& s) { FrameEnable(s.b, false); }, 'a', 0, 'c'},
        {"hidden", [](CDialogScene& s) { FrameShow(s.c, false); }, 'e', FRAME_MODIFIER_SHIFT, 'b'},
        {"in a hidden box", [](CDialogScene& s) { FrameShow(s.box, false); }, 'a', 0, 'e'},
        {"in a disabled box", [](CDialogScene& s) { FrameEnable(s.box, false); }, 'a', 0, 'e'},
        {"transparent", [](CDialogScene& s) { FrameSetOpacity(s.b, 0); }, 'a', 0, 'c'},
        {"with Ctrl", [](CDialogScene&) {}, 'a', FRAME_MODIFIER_CTRL, 'a'},
        {"with Alt and Shift", [](CDialogScene&) {}, 'a', FRAME_MODIFIER_ALT | FRAME_MODIFIER_SHIFT, 'a'},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        CDialogScene scene;
        FrameSetFocus(FrameGetChild(scene.dialog, test.start));
        test.change(scene);
        scene.Tick();
        scene.Tab(test.modifiers);
        EXPECT_EQ(scene.Focus(), test.focus);
    }

    CDialogScene scene;  // no dialog, no tab order
    const FrameId alone = scene.Make(FRAME_ROOT, 'z', FRAME_STYLE_TABSTOP);
    scene.Make(FRAME_ROOT, 'y', FRAME_STYLE_TABSTOP);
    FrameSetFocus(alone);
    scene.Tab();
    EXPECT_EQ(scene.Focus(), 'z');
}

TEST(CtlDef, TabStaysInAWindow) {
    CDialogScene scene;
    const FrameId window = scene.Make(FRAME_ROOT, 'w', FRAME_STYLE_POPUP, nullptr);
    const FrameId first = scene.Make(window, 'f', FRAME_STYLE_TABSTOP);
    scene.Make(window, 'g', FRAME_STYLE_TABSTOP);
    FrameSetFocus(first);
    std::string order;
    for (u32 step = 0; step < 3; ++step) {
        scene.Tab();
        order += scene.Focus();
    }
    EXPECT_EQ(order, "gfg");
}

TEST(CtlDef, TabReachesWhatIsScrolledOutOfSight) {
    CDialogScene scene;
    const CtlViewChildCreate page{0,
                                  [](const FrameHdr* hdr, const void* msg, void*) {
                                      if (hdr->msgId == FRAME_MSG_MEASURE)
                                          *static_cast<const FrameMsgMeasure*>(msg)->size = {50, 300};
                                      return 0u;
                                  },
                                  {}};
    const FrameId view = FrameCreate(scene.dialog, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, 'v', CtlViewProc, &page);
    FrameSetRect(view, {0, 100}, {100, 60});
    for (i32 code = 'p'; code <= 'r'; ++code)
        FrameSetRect(scene.Make(CtlViewGetPage(view), code, FRAME_STYLE_TABSTOP), {0, ('r' - code) * 100.0f}, {50, 50});
    scene.Tick();
    FrameSetFocus(scene.e);
    std::string order;
    for (const u32 modifiers : {0, 0, 0, 0, 0, int{FRAME_MODIFIER_SHIFT}, int{FRAME_MODIFIER_SHIFT}}) {
        scene.Tab(modifiers);
        order += scene.Focus();
        scene.Tick();
        EXPECT_TRUE(FrameIsVisible(FrameGetFocus()));
    }
    EXPECT_EQ(order, "pqrabar");
}

TEST(CtlDef, ADialogPassesTheFocusOn) {
    CDialogScene scene;
    FrameSetFocus(scene.dialog);
    EXPECT_EQ(scene.Focus(), 'a');
    scene.Click(25 + 4 * 50, 25);  // on e
    EXPECT_EQ(scene.Focus(), 'e');
    scene.Click(400, 400);  // beside all controls: the focus is in the dialog already
    EXPECT_EQ(scene.Focus(), 'e');
    FrameSetFocus(0);
    scene.Click(400, 400);
    EXPECT_EQ(scene.Focus(), 'a');

    for (const FrameId id : {scene.a, scene.b, scene.c, scene.e})
        FrameEnable(id, false);
    FrameSetFocus(0);
    FrameSetFocus(scene.dialog);
    EXPECT_EQ(scene.Focus(), '-');
}

TEST(CtlDef, ADialogEnablesItsControlsWithItselfButNoPopups) {
    CDialogScene scene;
    const FrameId popup = scene.Make(scene.dialog, 'p', FRAME_STYLE_POPUP);
    const FrameId inside = scene.Make(popup, 'q', 0);
    FrameEnable(scene.dialog, false);
    EXPECT_FALSE(FrameIsEnabled(scene.a));
    EXPECT_FALSE(FrameIsEnabled(scene.b));
    EXPECT_TRUE(FrameIsEnabled(popup));
    EXPECT_TRUE(FrameIsEnabled(inside));
    FrameEnable(scene.dialog, true);
    EXPECT_TRUE(FrameIsEnabled(scene.b));
}
