/*
 * Plays mouse and key input to buttons in a CCtlScene and compares the codes that their parent is
 * told. 7 stands for a click, 8 and 9 for getting checked and unchecked, and a prefix such as "2:"
 * tells which control spoke. Told() hands over the codes and empties the list, so a case that
 * calls it midway compares just the rest at its end. The later tests look at ideal sizes and at a
 * flashing caption instead.
 */
#include "Frame/Controls/CtlBtn.h"

#include "Frame/Controls/CtlScene.h"

namespace {

void ClickIt(CCtlScene& scene, FrameId) {
    scene.Click(50, 10);
}

}  // namespace

TEST(CtlBtn, TellsClicks) {
    // A case has a name, the styles of the button, the steps, and the codes that are left when the
    // steps are done.
    static constexpr CtlCase CASES[] = {
        {"click", 0, ClickIt, "7"},
        {"released beside it", 0,
         [](CCtlScene& scene, FrameId id) {
             scene.Move(50, 10);
             scene.Press();
             EXPECT_TRUE(CtlBtnIsPushed(id));
             // y = 30 is below the button. While the mouse button is held, the pushed look follows
             // the pointer, and the place of the release decides about the click.
             scene.Move(50, 30);
             EXPECT_FALSE(CtlBtnIsPushed(id));
             scene.Release();
         },
         ""},
        {"released on it after all", 0,
         [](CCtlScene& scene, FrameId) {
             scene.Move(50, 10);
             scene.Press();
             scene.Move(50, 30);
             scene.Move(50, 10);
             scene.Release();
         },
         "7"},
        {"right button", 0, [](CCtlScene& scene, FrameId) { scene.Click(50, 10, 2); }, ""},
        {"disabled", 0,
         [](CCtlScene& scene, FrameId id) {
             FrameEnable(id, false);
             scene.Click(50, 10);
             // A click made by code is ignored on a disabled button as well.
             CtlBtnClick(id);
         },
         ""},
        {"disabled while it is pushed", 0,
         [](CCtlScene& scene, FrameId id) {
             scene.Move(50, 10);
             scene.Press();
             // Disabling drops the press, and enabling does not bring it back. The one 7 comes
             // from the full click at the end.
             FrameEnable(id, false);
             scene.Release();
             FrameEnable(id, true);
             scene.Click(50, 10);
         },
         "7"},
        {"twice", 0,
         [](CCtlScene& scene, FrameId) {
             scene.Click(50, 10);
             // The second press of a double click arrives as a different kind of press and has to
             // count as a normal one, or quick clicks would get lost.
             scene.Press(0, EVENT_MOUSE_DOUBLE_CLICK);
             scene.Release();
         },
         "7 7"},
        {"on the press", CTL_BTN_STYLE_CLICK_ON_PRESS,
         [](CCtlScene& scene, FrameId) {
             scene.Move(50, 10);
             scene.Press();
             // The click is told before the release. Told() has emptied the list, so the "" of
             // this case means that the release adds nothing.
             EXPECT_EQ(scene.Told(), "7");
             scene.Release();
         },
         ""},
        {"check box", CTL_BTN_STYLE_TOGGLE,
         [](CCtlScene& scene, FrameId id) {
             // A change of state is told before the click that caused it: 8 7 for on, 9 7 for off.
             scene.Click(50, 10);
             EXPECT_TRUE(CtlBtnIsChecked(id));
             scene.Click(50, 10);
             CtlBtnSetChecked(id, true);  // tells nobody
         },
         "8 7 9 7"},
        {"the parent ends it", CTL_BTN_STYLE_TOGGLE,
         [](CCtlScene& scene, FrameId id) {
             // The parent destroys the button on the first code, 8. The 7 must not follow, and the
             // button may not touch its frame after telling.
             scene.m_endsOn = &id;
             scene.Click(50, 10);
             EXPECT_FALSE(FrameIsValid(id));
         },
         "8"},
    };
    RunCtlCases(CtlBtnProc, {}, CASES);
}

TEST(CtlBtn, AnswersItsKeys) {
    static constexpr CtlCase CASES[] = {
        {"none", 0, [](CCtlScene& scene, FrameId) { scene.Key(KEY_ENTER); }, ""},
        {"with nobody else", CTL_BTN_STYLE_KEYS,
         [](CCtlScene& scene, FrameId) {
             // Enter and Space click, Escape does not.
             scene.Key(KEY_ENTER);
             scene.Key(KEY_SPACE);
             scene.Key(KEY_ESCAPE);
         },
         "7 7"},
        {"before the focus", CTL_BTN_STYLE_KEYS_ALT | CTL_BTN_STYLE_KEY_9,
         [](CCtlScene& scene, FrameId) {
             // The second button has the focus, yet Enter and Escape go to the first one. Space is
             // left to the focus, which gives "2:7".
             FrameSetFocus(scene.Make(CtlBtnProc, 0, {200, 0, 300, 20}));
             scene.Key(KEY_ENTER);
             scene.Key(KEY_SPACE);  // for the focus
             scene.Key(KEY_ESCAPE);
         },
         "7 2:7 7"},
        {"after the focus, which has no use for them", CTL_BTN_STYLE_KEYS,
         [](CCtlScene& scene, FrameId) {
             // This control leaves keys unused, so they go on to the button.
             FrameSetFocus(scene.Make(CtlDefProc, 0, {200, 0, 300, 20}));
             scene.Key(KEY_ENTER);
             scene.Key(KEY_SPACE);
         },
         "7 7"},
        {"with the focus", FRAME_STYLE_TABSTOP,
         [](CCtlScene& scene, FrameId id) {
             FrameSetFocus(id);
             // None of these may click, though the button has the focus. Space shows afterwards
             // that it was listening.
             for (const u32 key : {KEY_TAB, KEY_SHIFT, KEY_ESCAPE, EKey('X')})
                 scene.Key(key);
             EXPECT_EQ(scene.Told(), "");
             scene.Key(KEY_SPACE);
         },
         "7"},
        {"the underlined letter", 0,
         [](CCtlScene& scene, FrameId id) {
             // The mark stands before the letter, so "Wi_th" answers to T, with or without Alt.
             // New text must replace the old letter: after "With_out" T is dead and O clicks.
             CtlBtnSetPlainText(id, u"Wi_th");
             scene.Key('T');
             scene.Key('T', FRAME_MODIFIER_ALT);
             EXPECT_EQ(scene.Told(), "7 7");
             CtlBtnSetText(id, u"=With_out");
             scene.Key('T');
             EXPECT_EQ(scene.Told(), "");
             scene.Key('O');
         },
         "7"},
    };
    RunCtlCases(CtlBtnProc, {}, CASES);
}

TEST(CtlBtn, RadioButtonsBesideEachOtherAreAGroup) {
    // 1 to 3 and 4 to 5 are groups, 6 is a text, 7 stands alone.
    CCtlScene scene;
    FrameId ids[8]{};
    for (u32 i = 1; i < 8; ++i) {
        const f32 x = static_cast<f32>(i) * 100;
        // The style marks the first button of a group, and the group runs on until the next mark
        // or a frame that is no radio button. So 7 is separate from 5 without a mark of its own.
        const u32 group = i == 1 || i == 4 ? CTL_BTN_STYLE_GROUP : 0;
        ids[i] =
            scene.Make(i == 6 ? CtlDefProc : CtlBtnProc, i == 6 ? 0 : CTL_BTN_STYLE_RADIO | group, {x, 0, x + 90, 20});
    }
    const auto checked = [&] {
        std::string result;
        for (const u32 i : {1, 2, 3, 4, 5, 7})
            result += CtlBtnIsChecked(ids[i]) ? static_cast<char>('0' + i) : '.';
        return result;
    };
    for (const u32 i : {2, 5, 7})
        scene.Click(static_cast<f32>(i) * 100 + 10, 10);
    EXPECT_EQ(checked(), ".2..57");
    // Drops the codes of the three clicks above.
    scene.Told();
    scene.Click(310, 10);
    EXPECT_EQ(checked(), "..3.57");
    scene.Click(410, 10);
    // Clicking a button that is checked already tells the click but no change, so there is one
    // "4:8" and two "4:7". Buttons that lose their check, here 2 and 5, tell nothing.
    scene.Click(410, 10);
    EXPECT_EQ(checked(), "..34.7");
    EXPECT_EQ(scene.Told(), "3:8 3:7 4:8 4:7 4:7");
}

TEST(CtlBtn, MeasuresWhatItShows) {
    CCtlScene scene;
    const auto sizeOf = [&](u32 styles, const char16_t* text) {
        const FrameId id = scene.Make(CtlBtnProc, styles, {0, 0, 100, 20}, text);
        return FrameGetIdealSize(id);
    };
    const f32 line = FrameGetTextHeight(scene.m_owner), insets = 8;
    // Without text the content is a square of one line height, and the insets are added on both
    // axes.
    EXPECT_EQ(sizeOf(0, nullptr), (Size2f{line + insets, line + insets}));
    EXPECT_EQ(sizeOf(CTL_BTN_STYLE_ASPECT_4_5, nullptr), (Size2f{4.5f * line + insets, line + insets}));
    const Size2f text = sizeOf(0, u"=A caption");
    EXPECT_GT(text.width, 4 * line);
    EXPECT_EQ(text, sizeOf(0, u"=A _caption"));  // the mark takes no room
    // By itself a check box asks for no extra room.
    EXPECT_EQ(text, sizeOf(CTL_BTN_STYLE_TOGGLE, u"=A caption"));

    // A skin brings the box.
    const FrameId id = scene.Make(CtlBtnProc, CTL_BTN_STYLE_TOGGLE, {0, 0, 100, 20}, u"=A caption");
    // The metrics add 20 + 5 = 25 to the width, and the box height of 30 takes the place of the
    // line height. Other messages must go on to FrameDefProc, or the button would stop working.
    FrameSubclass(id, [](const FrameHdr* hdr, const void* msg, void* out) -> u32 {
        if (hdr->msgId != CTL_BTN_MSG_GET_METRICS) return FrameDefProc(hdr, msg, out);
        *static_cast<CtlBtnMetrics*>(out) = {30, 20, 5, 0, {}};
        return 0;
    });
    EXPECT_EQ(FrameGetIdealSize(id), (Size2f{text.width + 25, 30 + insets}));
}

TEST(CtlBtn, AFlashingCaptionComesAndGoesAndStays) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlBtnProc, 0, {0, 0, 100, 20}, u"=A caption");
    // Asking moves the time on by 500 ms, which is one phase of the flash at 0.5 seconds. Two
    // calls in a row therefore see different phases.
    const auto isShown = [&] {
        scene.Tick(500);
        return !FrameContentGetLayer(FrameFromId(id), FRAME_TEXT_LAYER).empty();
    };
    CtlBtnSetFlash(id, 0.5f);
    scene.Tick(0);
    // Which phase comes first is left open; the test wants the next one to differ and the one
    // after to match.
    const bool first = isShown();
    EXPECT_NE(first, isShown());
    EXPECT_EQ(first, isShown());
    for (u32 times = 0; times < 2; ++times) {  // whether it is hidden or not
        CtlBtnSetFlash(id, 0.5f);
        isShown();
        // The second round waits one phase longer, so flashing is stopped once in each phase. The
        // caption has to be there afterwards both times, and stay.
        if (times) isShown();
        CtlBtnSetFlash(id, 0);
        EXPECT_TRUE(isShown());
        EXPECT_TRUE(isShown());
    }
}
