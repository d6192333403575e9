#include "Base/Key.h"
#include "Frame/FrKeyPress.h"
#include "Frame/FrameScene.h"

namespace {

void TwoFrames(CFrameScene& scene) {
    scene.Add("a", "", {0, 0, 100, 100});
    scene.Add("b", "", {200, 0, 300, 100});
}

CFrameScene::Handler Accepting(i32 code) {
    return [code](const FrameHdr& hdr, const void* msg, void*) {
        if (hdr.msgId == FRAME_MSG_DRAG_OVER) *static_cast<const FrameMsgDrag*>(msg)->accept.As<i32>() = code;
    };
}

void DragScene(CFrameScene& scene) {
    TwoFrames(scene);
    FrameSetMouseFlags(scene.Id("b"), FRAME_MOUSE_DROP, 0);
    scene.On("b", Accepting(5));
    scene.Move(50, 50);
}

}  // namespace

TEST(FrameMouse, GoesToTheFrameUnderThePointerOrTheHolder) {
    const FrameCase cases[] = {
        {"click", TwoFrames, [](CFrameScene& s) { s.Click(50, 50); }, "a.hover+ a.down0 a.up0"},
        {"hover moves on", TwoFrames,
         [](CFrameScene& s) {
             s.Move(50, 50);
             s.Move(250, 50);
             s.Move(600, 600);
         },
         "a.hover+ a.hover- b.hover+ b.hover-"},
        {"a held button follows the pointer off the frame", TwoFrames,
         [](CFrameScene& s) {
             s.Move(50, 50);
             s.Press();
             s.Move(250, 50);
             s.Release();
         },
         "a.hover+ a.down0 a.dragout a.up0out"},
        {"no click on what has been disabled meanwhile with all around it",
         [](CFrameScene& s) {
             TwoFrames(s);
             s.Add("c", "a", {0, 0, 50, 50});
             s.Move(25, 25);
         },
         [](CFrameScene& s) {
             s.Press();
             FrameEnable(s.Id("a"), false);
             s.Release();
         },
         "c.down0 c.up0out"},
        {"right presses need their flag", TwoFrames,
         [](CFrameScene& s) {
             s.Click(50, 50, 2);
             FrameSetMouseFlags(s.Id("a"), FRAME_MOUSE_RIGHT, 0);
             s.Click(50, 50, 2);
         },
         "a.hover+ a.hover- a.hover+ a.down2 a.up2"},
        {"a second button stays with the first one's frame", TwoFrames,
         [](CFrameScene& s) {
             s.Move(50, 50);
             s.Press();
             s.Move(250, 50);
             s.Press(2);
             s.Release(2);
             s.Release();
         },
         "a.hover+ a.down0 a.dragout a.down2 a.up2out a.up0out"},
        {"the wheel needs no hover", TwoFrames,
         [](CFrameScene& s) {
             FrameSetMouseFlags(s.Id("b"), FRAME_MOUSE_WHEEL, FRAME_ALL_FLAGS);
             s.Move(250, 50);
             s.Wheel(-120);
         },
         "b.wheel-120"},
        {"a disabled frame hides what lies behind it",
         [](CFrameScene& s) {
             TwoFrames(s);
             s.Add("c", "", {0, 0, 50, 50});
             FrameEnable(s.Id("c"), false);
         },
         [](CFrameScene& s) { s.Click(25, 25); }, ""},
        {"disabling a pressed frame releases it", TwoFrames,
         [](CFrameScene& s) {
             s.Move(50, 50);
             s.Press();
             FrameEnable(s.Id("a"), false);
             s.Release();
         },
         "a.hover+ a.down0 a.up0out a.hover-"},
        {"a modal frame shuts out what lies below",
         [](CFrameScene& s) {
             TwoFrames(s);
             s.Add("m", "", {0, 0, 10, 10}, FRAME_STYLE_MODAL | FRAME_STYLE_POPUP);
         },
         [](CFrameScene& s) { s.Click(50, 50); }, ""},
        {"but for what is always there and lies open",
         [](CFrameScene& s) {
             TwoFrames(s);
             for (const char* name : {"a", "b"})
                 FrameSetMouseFlags(s.Id(name), FRAME_MOUSE_ALWAYS, 0);
             s.Add("c", "", {200, 0, 300, 100}, FRAME_STYLE_POPUP);
             s.Add("m", "", {0, 0, 10, 10}, FRAME_STYLE_MODAL | FRAME_STYLE_POPUP);
         },
         [](CFrameScene& s) {
             s.Click(50, 50);
             s.Click(250, 50);
         },
         "a.hover+ m.active- a.down0 a.up0 a.hover-"},
        {"a frame that appears under a resting pointer is hovered", TwoFrames,
         [](CFrameScene& s) {
             s.Move(50, 50);
             s.Add("c", "", {0, 0, 100, 100});
             s.Tick();
             FrameShow(s.Id("c"), false);
             s.Tick();
         },
         "a.hover+ a.hover- c.hover+ c.hover- a.hover+"},
        {"a pointer that left the window hovers nothing", TwoFrames,
         [](CFrameScene& s) {
             s.Move(50, 50);
             MouseOnLeaveEvent();
             FrameMove(s.Id("a"), {1, 1});
             s.Tick();
         },
         "a.hover+ a.hover-"},
        {"a frame may let the pointer through",
         [](CFrameScene& s) {
             TwoFrames(s);
             s.Add("c", "", {0, 0, 100, 100}, 0, [](const FrameHdr& hdr, const void* msg, void*) {
                 const auto* test = static_cast<const FrameMsgHitTest*>(msg);
                 if (hdr.msgId == FRAME_MSG_HIT_TEST && test->point.x < 50) *test->element = 0;
             });
         },
         [](CFrameScene& s) {
             s.Move(25, 25);
             s.Move(75, 25);
         },
         "a.hover+ a.hover- c.hover+"},
    };
    RunFrameCases(cases);
}

TEST(FrameMouse, BothHalvesOfADoubleClickAreForTheSameFrame) {
    const auto clickAgain = [](CFrameScene& s) {
        s.Press(0, EVENT_MOUSE_DOUBLE_CLICK);
        s.Release();
    };
    const auto aboveAnother = [](CFrameScene& s) {
        TwoFrames(s);
        s.Add("window", "a", {0, 0, 60, 60});
        s.Move(50, 50);
    };
    const FrameCase cases[] = {
        {"twice", TwoFrames,
         [&](CFrameScene& s) {
             s.Click(50, 50);
             clickAgain(s);
         },
         "a.hover+ a.down0 a.up0 a.down0 a.up0"},
        {"the first one closes what it hits", aboveAnother,
         [&](CFrameScene& s) {
             s.Click(50, 50);
             FrameShow(s.Id("window"), false);
             clickAgain(s);
             s.Tick(600);
             s.Click(50, 50);
         },
         "window.down0 window.up0 window.hover- a.hover+ a.down0 a.up0"},
        {"the third press of a triple click hits nothing else, either", aboveAnother,
         [&](CFrameScene& s) {
             s.Click(50, 50);
             clickAgain(s);
             FrameShow(s.Id("window"), false);
             s.Tick(150);
             s.Click(50, 50);
             s.Tick(600);
             s.Click(50, 50);
         },
         "window.down0 window.up0 window.down0 window.up0 window.hover- a.hover+ a.down0 a.up0"},
        {"nor does what comes after it, when the frame means something else by then", TwoFrames,
         [&](CFrameScene& s) {
             s.Click(50, 50);
             s.Tick(200);
             FrameInvalidatePresses(s.Id("a"));
             clickAgain(s);
             s.Tick(200);
             s.Click(50, 50);  // the third of a triple click
             s.Tick(600);
             s.Click(50, 50);
         },
         "a.hover+ a.down0 a.up0 a.down0 a.up0"},
        {"what lies above counts as what is below",
         [&](CFrameScene& s) {
             aboveAnother(s);
             FrameSetMouseFlags(s.Id("window"), FRAME_MOUSE_OF_PARENT, 0);
         },
         [&](CFrameScene& s) {
             s.Click(50, 50);
             FrameMove(s.Id("window"), {200, 200});
             s.Tick();
             clickAgain(s);
         },
         "window.down0 window.up0 window.hover- a.hover+ a.down0 a.up0"},
        {"a press that puts something down is no first half",
         [](CFrameScene& s) {
             DragScene(s);
             s.Click(50, 50);
             FrameDragDropBegin(s.Id("a"), 0, FRAME_DROP_ON_PRESS, 1);
             s.Click(250, 50);
             s.Tick();
         },
         [&](CFrameScene& s) { clickAgain(s); }, "b.down0 b.up0"},
        {"the right button turns the camera at any time", aboveAnother,
         [&](CFrameScene& s) {
             for (const char* name : {"a", "window"})
                 FrameSetMouseFlags(s.Id(name), FRAME_MOUSE_RIGHT, 0);
             s.Click(50, 50, 2);
             FrameShow(s.Id("window"), false);
             s.Press(2, EVENT_MOUSE_DOUBLE_CLICK);
             s.Release(2);
         },
         "window.down2 window.up2 window.hover- a.hover+ a.down2 a.up2"},
    };
    RunFrameCases(cases);
}

TEST(FrameMouse, NobodyMeansWhatAFrameHasOnlyJustBecome) {
    const auto change = [](CFrameScene& s) { FrameInvalidatePresses(s.Id("a")); };
    const auto sell = [&](CFrameScene& s, u32 answerMs, u32 heardEach) {
        for (u32 press = 0; press < 4; ++press) {  // each second one is a double click by its time
            s.Move(50, 50);
            s.Press(0, press % 2 ? EVENT_MOUSE_DOUBLE_CLICK : 0);
            s.Release();
            s.Tick(answerMs);
            if (press % heardEach == 0) change(s);
            s.Tick(400 - answerMs);
            s.Note("|");
        }
    };
    const FrameCase cases[] = {
        {"a press that had set out before", TwoFrames,
         [&](CFrameScene& s) {
             change(s);
             s.Tick(200);
             s.Click(50, 50);
             s.Click(250, 50);
             s.Tick(200);
             s.Click(50, 50);
         },
         "a.hover+ a.hover- b.hover+ b.down0 b.up0 b.hover- a.hover+ a.down0 a.up0"},
        {"whoever goes on in his own time is heard each time, as one who sells a bag of things", TwoFrames,
         [&](CFrameScene& s) { sell(s, 50, 1); },
         "a.hover+ a.down0 a.up0 | a.down0 a.up0 | a.down0 a.up0 | a.down0 a.up0 |"},
        {"and gets through when the answers are late", TwoFrames, [&](CFrameScene& s) { sell(s, 300, 2); },
         "a.hover+ a.down0 a.up0 | | a.down0 a.up0 | |"},
        {"the second half of a double click was the first to change it", TwoFrames,
         [&](CFrameScene& s) {
             for (const u32 flags : {0u, EVENT_MOUSE_DOUBLE_CLICK, 0u, EVENT_MOUSE_DOUBLE_CLICK, 0u}) {
                 s.Move(50, 50);
                 s.Press(0, flags);
                 s.Release();
                 s.Tick(80);
                 if (flags) change(s);
                 s.Tick(170);
                 s.Note("|");
             }
         },
         "a.hover+ a.down0 a.up0 | a.down0 a.up0 | | a.down0 a.up0 | |"},
        {"his second try isn't the second half of the first", TwoFrames,
         [&](CFrameScene& s) {
             change(s);
             s.Tick(200);
             s.Click(50, 50);
             s.Tick(400);
             s.Press(0, EVENT_MOUSE_DOUBLE_CLICK);
             s.Release();
         },
         "a.hover+ a.down0 a.up0"},
        {"what is held is let go of, and nothing is clicked", TwoFrames,
         [&](CFrameScene& s) {
             s.Move(50, 50);
             s.Press();
             change(s);
             s.Note("|");
             s.Release();
         },
         "a.hover+ a.down0 a.up0out |"},
    };
    RunFrameCases(cases);
}

TEST(FrameMouse, WhoeverClicksOnAtAButtonThatChangesIsHeard) {
    constexpr u32 STEP_MS = 10, DOUBLE_CLICK_MS = 500;
    const struct {
        u32 clicks, eachMs, changeMs, atLeast, atMost;  // it changes as soon as the button is up and the realm answers
    } cases[] = {{12, 500, 80, 12, 12}, {12, 400, 80, 12, 12}, {12, 400, 190, 12, 12}, {12, 300, 80, 5, 12},
                 {12, 250, 80, 5, 12},  {12, 200, 80, 3, 12},  {12, 150, 80, 3, 12},   {3, 180, 80, 1, 1},
                 {3, 100, 80, 1, 1},    {2, 250, 80, 1, 1}};
    for (const auto& test : cases) {
        CFrameScene scene;
        TwoFrames(scene);
        u32 heard = 0, left = 0;
        scene.On("a", [&](const FrameHdr& hdr, const void*, void*) {
            if (hdr.msgId != FRAME_MSG_MOUSE_DOWN) return;
            ++heard;
            left = test.changeMs;
        });
        scene.Tick(1000);
        bool isSecond = false;
        for (u32 ms = 0; ms < test.clicks * test.eachMs; ms += STEP_MS) {
            if (ms % test.eachMs == 0) {
                scene.Move(50, 50);
                scene.Press(0, isSecond ? EVENT_MOUSE_DOUBLE_CLICK : 0);
                scene.Release();
                isSecond = !isSecond && test.eachMs <= DOUBLE_CLICK_MS;
            }
            if (left && (left -= STEP_MS) == 0) FrameInvalidatePresses(scene.Id("a"));
            scene.Tick(STEP_MS);
        }
        EXPECT_GE(heard, test.atLeast) << test.clicks << " clicks, one each " << test.eachMs;
        EXPECT_LE(heard, test.atMost) << test.clicks << " clicks, one each " << test.eachMs;
    }
}

TEST(FrameMouse, ARowOfClicksIsForWhatItHasBegunOn) {
    const auto click = [](CFrameScene& s, u32 restMs) {
        s.Click(50, 50);
        s.Tick(restMs);
    };
    const auto buttonComes = [&](CFrameScene& s) {
        TwoFrames(s);
        click(s, 100);
        FrameInvalidatePresses(s.Add("button", "a", {0, 0, 100, 100}));
        s.Tick(400);
        for (u32 press = 0; press < 3; ++press)
            click(s, 500);
    };
    const FrameCase cases[] = {
        {"until the pointer rests", buttonComes,
         [&](CFrameScene& s) {
             s.Tick(100);
             click(s, 0);
         },
         "button.down0 button.up0"},
        {"until it moves", buttonComes, [](CFrameScene& s) { s.Click(80, 50); }, "button.down0 button.up0"},
        {"which is more than to tremble, or to scroll", buttonComes,
         [](CFrameScene& s) {
             for (const f32 x : {57, 46, 60, 50}) {
                 s.Wheel(-120);
                 s.Click(x, 50);
                 s.Tick(400);
             }
         },
         ""},
        {"what was there before is meant, as a thing to which he has scrolled",
         [](CFrameScene& s) {
             for (const char* name : {"second", "first"})
                 FrameInvalidatePresses(s.Add(name, "", {0, 0, 100, 100}));
             s.Tick(1000);
         },
         [&](CFrameScene& s) {
             click(s, 200);
             FrameShow(s.Id("first"), false);
             click(s, 0);
         },
         "first.hover+ first.down0 first.up0 first.hover- second.hover+ second.down0 second.up0"},
        {"a thing that is sold makes room for the next one",
         [](CFrameScene& s) {
             s.Add("list", "", {0, 0, 100, 100});
             for (const char* thing : {"next", "sold"})
                 FrameSetMouseFlags(s.Add(thing, "list", {0, 0, 100, 100}), FRAME_MOUSE_OF_PARENT, 0);
         },
         [&](CFrameScene& s) {
             click(s, 0);
             FrameDestroy(s.Id("sold"));
             FrameInvalidatePresses(s.Id("list"));
             s.Log();
             click(s, 200);
             click(s, 400);
             click(s, 0);
         },
         "next.hover+ next.down0 next.up0"},
        {"a question that comes in place of what he has clicked on is not meant",
         [](CFrameScene& s) {
             s.Add("wait", "", {0, 0, 100, 100});
             s.Add("cancel", "wait", {0, 0, 100, 100});
         },
         [&](CFrameScene& s) {
             click(s, 0);
             FrameDestroy(s.Id("wait"));
             s.Add("question", "", {0, 0, 100, 100});
             FrameInvalidatePresses(s.Add("no", "question", {0, 0, 100, 100}));
             s.Log();
             for (const u32 restMs : {400, 500, 400, 600})
                 click(s, restMs);
             s.Note("|");
             click(s, 0);
         },
         "no.hover+ | no.down0 no.up0"},
        {"nor is one that comes where he has dropped something", TwoFrames,
         [&](CFrameScene& s) {
             s.Add("trash", "", {400, 0, 500, 100});
             s.Move(50, 50);
             s.Press();
             FrameDragDropBegin(s.Id("a"), 0, FRAME_DROP_ON_RELEASE, 1);
             s.Move(450, 50);
             s.Release();
             FrameInvalidatePresses(s.Add("ok", "", {400, 0, 500, 100}));
             s.Log();
             for (const u32 restMs : {350, 250, 400, 600}) {
                 s.Tick(restMs);
                 s.Note("|");
                 s.Click(450, 50);
             }
         },
         "a.hover- ok.hover+ | | | | ok.down0 ok.up0"},
    };
    RunFrameCases(cases);
}

TEST(FrameMouse, PointsCountFromTheClientCorner) {
    CFrameScene scene;
    Coord2f point;
    const auto noteDown = [&](const FrameHdr& hdr, const void* msg, void* out) {
        if (hdr.msgId == FRAME_MSG_GET_INSETS) *static_cast<Rect4f*>(out) = {10, 20, 30, 40};
        if (hdr.msgId == FRAME_MSG_MOUSE_DOWN) point = static_cast<const FrameMsgMouse*>(msg)->point;
    };
    scene.Add("a", "", {100, 100, 240, 260}, 0, noteDown);
    scene.Add("n", "", {300, 100, 440, 260}, FRAME_STYLE_NORMALIZED_INPUT, noteDown);
    scene.Tick();
    scene.Click(115, 125);
    EXPECT_EQ(point, (Coord2f{5, 5}));
    scene.Click(310, 220);
    EXPECT_EQ(point, (Coord2f{-1, 1}));
}

TEST(FrameMouse, MenusCloseWithAPressOutsideOrEscape) {
    const auto menus = [](CFrameScene& s) {
        TwoFrames(s);
        s.Add("menu", "b", {0, 0, 50, 50}, FRAME_STYLE_EPHEMERAL);
        s.Add("sub", "menu", {0, 0, 20, 20}, FRAME_STYLE_EPHEMERAL);
    };
    const FrameCase cases[] = {
        {"inside", menus, [](CFrameScene& s) { s.Click(210, 10); }, "sub.hover+ sub.down0 sub.up0"},
        {"on the outer menu", menus, [](CFrameScene& s) { s.Click(230, 30); }, "menu.hover+ menu.down0 menu.up0"},
        {"on the owner of the outer menu", menus, [](CFrameScene& s) { s.Click(290, 90); },
         "b.hover+ sub.destroy b.down0 b.up0"},
        {"outside", menus, [](CFrameScene& s) { s.Click(50, 50); }, "a.hover+ sub.destroy menu.destroy a.down0 a.up0"},
        {"escape closes one at a time", menus,
         [](CFrameScene& s) {
             s.KeyDown(KEY_ESCAPE);
             s.Note("|");
             s.KeyDown(KEY_ESCAPE);
         },
         "sub.destroy | menu.destroy"},
        {"escape means another frame than a hidden menu", menus,
         [](CFrameScene& s) {
             FrameSetFocus(s.Id("a"));
             FrameShow(s.Id("menu"), false);
             s.KeyDown(KEY_ESCAPE);
         },
         "a.focus+ a.key9"},
        {"escape means a question of the menu", menus,
         [](CFrameScene& s) {
             FrameSetFocus(s.Add("question", "sub", {0, 0, 9, 9}, FRAME_STYLE_MODAL));
             s.KeyDown(KEY_ESCAPE);
         },
         "question.focus+ question.key9"},
        {"another menu", menus,
         [](CFrameScene& s) {
             s.Add("new", "a", {0, 0, 9, 9}, FRAME_STYLE_EPHEMERAL);
         },
         "sub.destroy menu.destroy"},
    };
    RunFrameCases(cases);
}

TEST(FrameMouse, PopupsComeToTheFrontWhenPressed) {
    const auto popups = [](CFrameScene& s) {
        s.Add("p", "", {0, 0, 100, 100}, FRAME_STYLE_POPUP);
        s.Add("q", "", {50, 0, 150, 100}, FRAME_STYLE_POPUP);
    };
    const FrameCase cases[] = {
        {"the newest lies on top", popups, [](CFrameScene& s) { s.Move(75, 50); }, "q.hover+"},
        {"a press brings the other one up", popups,
         [](CFrameScene& s) {
             s.Click(25, 50);
             s.Move(75, 50);
             s.Move(125, 50);
         },
         "p.hover+ q.active- p.active+ p.down0 p.up0 p.hover- q.hover+"},
        {"the next one is active when the top goes", popups, [](CFrameScene& s) { FrameDestroy(s.Id("q")); },
         "q.active- p.active+ q.destroy"},
    };
    RunFrameCases(cases);
}

TEST(FrameDrag, EndsWithADropOrWithout) {
    const FrameCase cases[] = {
        {"press, drag, release over a target", DragScene,
         [](CFrameScene& s) {
             s.Press();
             FrameDragDropBegin(s.Id("a"), 0, FRAME_DROP_ON_RELEASE, 1);
             s.Move(250, 50);
             s.Release();
         },
         "a.down0 a.source0 b.target+ b.over a.source5 b.over b.drop a.end5 b.target- a.up0out"},
        {"a target that refuses", DragScene,
         [](CFrameScene& s) {
             s.On("b", Accepting(0));
             s.Press();
             FrameDragDropBegin(s.Id("a"), 0, FRAME_DROP_ON_RELEASE, 1);
             s.Move(250, 50);
             s.Release();
         },
         "a.down0 a.source0 b.target+ b.over a.source0 b.over a.end0 b.target- a.up0out"},
        {"pick up by a click, drop by a click", DragScene,
         [](CFrameScene& s) {
             s.Press();
             FrameDragDropBegin(s.Id("a"), 0, FRAME_DROP_ON_PRESS, 1);
             s.Release();
             s.Move(250, 50);
             s.Press();
             s.Release();
         },
         "a.down0 a.source0 a.up0 b.target+ b.over a.source5 b.over b.drop a.end5 b.target-"},
        {"the next click of a row chooses nothing", DragScene,
         [](CFrameScene& s) {
             s.Press();
             FrameDragDropBegin(s.Id("a"), 0, FRAME_DROP_ON_PRESS, 1);
             s.Release();
             s.Tick(120);
             s.Press();
             s.Release();
             s.Tick(400);
             s.Press();
             s.Release();
         },
         "a.down0 a.source0 a.up0 a.source0 a.source0 a.end0"},
        {"nor does a slower one that slips onto what lies beside it",
         [](CFrameScene& s) {
             DragScene(s);
             FrameSetRect(s.Id("b"), {100, 0}, {100, 100});
         },
         [](CFrameScene& s) {
             s.Move(98, 50);
             s.Press();
             FrameDragDropBegin(s.Id("a"), 0, FRAME_DROP_ON_PRESS, 1);
             s.Release();
             s.Tick(450);
             s.Move(103, 50);
             s.Press();
             s.Release();
         },
         "a.down0 a.source0 a.up0 a.source0 b.target+ b.over a.source5"},
        {"a double click on the source itself", DragScene,
         [](CFrameScene& s) {
             FrameSetMouseFlags(s.Id("a"), FRAME_MOUSE_DROP, 0);
             s.On("a", Accepting(5));
             s.Press();
             s.Release();
             FrameDragDropBegin(s.Id("a"), 0, FRAME_DROP_ON_PRESS, 1);
             s.Tick(120);
             s.Press(0, EVENT_MOUSE_DOUBLE_CLICK);
             s.Release();
         },
         "a.down0 a.up0 a.target+ a.over a.source5 a.over a.drop a.end5 a.target-"},
        {"another button looks around meanwhile",
         [](CFrameScene& s) {
             DragScene(s);
             FrameSetMouseFlags(s.Add("world", "", {300, 0, 400, 100}), FRAME_MOUSE_RIGHT, 0);
             FrameDragDropBegin(s.Id("a"), 0, FRAME_DROP_ON_PRESS, 1);
             s.Tick();
             s.Log();
         },
         [](CFrameScene& s) {
             s.Click(350, 50, 2);
             s.Tick();
             s.Note("|");
             MouseOnLeaveEvent();
             s.Move(350, 50);
         },
         "a.source0 a.hover- world.hover+ world.down2 world.up2 world.hover- a.hover+ a.source0 "
         "| a.hover- a.hover+ a.source0"},
        {"escape", DragScene,
         [](CFrameScene& s) {
             FrameDragDropBegin(s.Id("a"), 0, FRAME_DROP_ON_RELEASE, 1);
             s.KeyDown(KEY_ESCAPE);
         },
         "a.source0 a.end0"},
        {"another program comes to the front", DragScene,
         [](CFrameScene& s) {
             s.Press();
             FrameDragDropBegin(s.Id("a"), 0, FRAME_DROP_ON_RELEASE, 1);
             s.Move(250, 50);
             MouseOnFocusLostEvent();
             s.Release();
         },
         "a.down0 a.source0 b.target+ b.over a.source5 a.end0 b.target- a.up0out"},
        {"the target dies", DragScene,
         [](CFrameScene& s) {
             s.Press();
             FrameDragDropBegin(s.Id("a"), 0, FRAME_DROP_ON_RELEASE, 1);
             s.Move(250, 50);
             FrameDestroy(s.Id("b"));
             s.Release();
         },
         "a.down0 a.source0 b.target+ b.over a.source5 b.destroy a.end0 a.up0out"},
        {"the source dies", DragScene,
         [](CFrameScene& s) {
             s.Press();
             FrameDragDropBegin(s.Id("a"), 0, FRAME_DROP_ON_RELEASE, 1);
             s.Move(250, 50);
             FrameDestroy(s.Id("a"));
             s.Release();
         },
         "a.down0 a.source0 b.target+ b.over a.source5 a.destroy b.target-"},
    };
    RunFrameCases(cases);
}

TEST(FrameDrag, KeepsACopyOfTheDataAndMayBeginAgainAtItsEnd) {
    CFrameScene scene;
    u32 seen = 0, ends = 0;
    const FrameId id = scene.Add("a", "", {0, 0, 100, 100}, 0, [&](const FrameHdr& hdr, const void* msg, void*) {
        if (hdr.msgId != FRAME_MSG_DRAG_END) return;
        seen = *static_cast<const FrameMsgDrag*>(msg)->data.As<const u32>();
        if (!ends++) FrameDragDropBegin(hdr.frameId, 0, FRAME_DROP_ON_RELEASE, 2, &seen, sizeof seen);
    });
    {
        u32 data = 77;
        FrameDragDropBegin(id, 0, FRAME_DROP_ON_RELEASE, 1, &data, sizeof data);
        data = 0;
    }
    FrameDragDropCancel();
    EXPECT_EQ(seen, 77u);
    EXPECT_EQ(ends, 1u);
    FrameDragDropCancel();
    EXPECT_EQ(ends, 2u);
}

// A second hand may begin one, with the gamepad or another button.
TEST(FrameDrag, TheNextOneKeepsItsPicture) {
    CFrameScene scene;
    DragScene(scene);
    FrameId pictureId = 0;
    for (const char* name : {"a", "b"}) {
        pictureId = FrameCreateDragFrame(0, FrameDefProc, {}, {10, 10}, {});
        FrameDragDropBegin(scene.Id(name), 0, FRAME_DROP_ON_RELEASE, 1);
    }
    EXPECT_EQ(FrameGetChild(FRAME_ROOT, FRAME_CHILD_DRAG), pictureId);
    FrameDragDropCancel();
    EXPECT_FALSE(FrameGetChild(FRAME_ROOT, FRAME_CHILD_DRAG));
}

TEST(FrameKey, GoesToTheFocusOrTheBestRegistration) {
    const auto focusOnA = [](CFrameScene& s) {
        TwoFrames(s);
        FrameSetFocus(s.Id("a"));
    };
    const auto with = [focusOnA](u32 key, u32 flags) {
        return [=](CFrameScene& s) {
            focusOnA(s);
            FrameRegisterKey(s.Id("b"), key, flags);
        };
    };
    const auto type = [](u32 key, u32 modifiers = 0) {
        return [=](CFrameScene& s) {
            s.SetModifiers(modifiers);
            s.KeyDown(key);
            s.KeyUp(key);
        };
    };
    const FrameCase cases[] = {
        {"focus", focusOnA, type('A'), "a.key65 a.keyup65"},
        {"the focus beats a plain registration", with('A', 0), type('A'), "a.key65 a.keyup65"},
        {"priority beats the focus", with('A', FRAME_KEY_PRIORITY), type('A'), "b.key65 b.keyup65"},
        {"function keys beat the focus", with(KEY_F1 + 4, 0), type(KEY_F1 + 4), "b.key36 b.keyup36"},
        {"exactly the modifiers", with('H', FRAME_KEY_PRIORITY | FRAME_KEY_CTRL | FRAME_KEY_SHIFT),
         type('H', EVENT_MODIFIER_CTRL | EVENT_MODIFIER_SHIFT), "b.key72 b.keyup72"},
        {"one modifier too many", with('H', FRAME_KEY_PRIORITY | FRAME_KEY_SHIFT),
         type('H', EVENT_MODIFIER_CTRL | EVENT_MODIFIER_SHIFT), "a.key72 a.keyup72"},
        {"a sign wherever it is typed, and only there", with('$', FRAME_KEY_PRIORITY | FRAME_KEY_SIGN),
         [](CFrameScene& s) {
             s.KeyDown(KEY_RIGHT_BRACKET, false, u'$');
             s.SetModifiers(EVENT_MODIFIER_SHIFT);
             s.KeyDown('4', false, u'$');
             s.KeyDown('5', false, u'%');
             s.KeyDown(KEY_F1 + 4);  // which has the sign's number
         },
         "b.key36 b.key36 a.key53 a.key36"},
        {"any modifiers lose to the right ones",
         [](CFrameScene& s) {
             TwoFrames(s);
             FrameRegisterKey(s.Id("b"), 'A', FRAME_KEY_ANY_MODIFIERS);
             FrameRegisterKey(s.Id("a"), 'A', 0);
         },
         type('A'), "a.key65 a.keyup65"},
        {"the higher frame of two equals",
         [](CFrameScene& s) {
             TwoFrames(s);
             FrameSetLayer(s.Id("a"), 1);
             FrameRegisterKey(s.Id("a"), 'A', 0);
             FrameRegisterKey(s.Id("b"), 'A', 0);
         },
         type('A'), "a.key65 a.keyup65"},
        {"repeats only for the focus or when asked for", with('A', FRAME_KEY_PRIORITY),
         [](CFrameScene& s) {
             s.KeyDown('A');
             s.KeyDown('A', true);
             s.KeyDown('B');
             s.KeyDown('B', true);
             FrameRegisterKey(s.Id("b"), 'C', FRAME_KEY_PRIORITY | FRAME_KEY_REPEAT);
             s.KeyDown('C');
             s.KeyDown('C', true);
         },
         "b.key65 a.key66 a.key66r b.key67 b.key67r"},
        {"the release goes where the press went", focusOnA,
         [](CFrameScene& s) {
             s.KeyDown(KEY_ENTER);
             FrameSetFocus(s.Id("b"));
             s.Char('x');
             s.KeyUp(KEY_ENTER);
         },
         "a.key20 a.focus- b.focus+ a.keyup20"},
        {"characters need a key pressed in the focus", focusOnA,
         [](CFrameScene& s) {
             s.KeyDown('X');
             s.Char('x');
         },
         "a.key88 a.charx"},
        {"a registration for characters swallows them", focusOnA,
         [](CFrameScene& s) {
             FrameRegisterChar(s.Id("b"), 0);
             s.KeyDown('X');
             s.Char('x');
             s.Char('x', true);
             FrameReleaseKeys(s.Id("b"));
             s.Char('y');
         },
         "a.key88 b.charx a.chary"},
        {"a disabled focus hears nothing", focusOnA,
         [](CFrameScene& s) {
             s.KeyDown('A');
             FrameEnable(s.Id("a"), false);
             s.KeyDown('B');
             s.KeyUp('A');
         },
         "a.key65 a.keyup65"},
        {"the old focus hides the next one", focusOnA,
         [](CFrameScene& s) {
             s.On("a", [&s](const FrameHdr& hdr, const void*, void*) {
                 if (hdr.msgId == FRAME_MSG_FOCUS) FrameShow(s.Id("b"), false);
             });
             FrameSetFocus(s.Id("b"));
             s.KeyDown('A');
         },
         "a.focus-"},
        {"a hidden focus is lost", focusOnA, [](CFrameScene& s) { FrameShow(s.Id("a"), false); }, "a.focus-"},
    };
    RunFrameCases(cases);
}

TEST(FrameKey, WhoeverTypesOnDoesntMeanWhatHasComeUpMeanwhile) {
    const auto setup = [](CFrameScene& s) {
        s.Add("a", "", {0, 0, 100, 100});
        s.Add("box", "", {200, 0, 300, 100});
        s.Add("b", "box", {0, 0, 100, 100});
        FrameSetFocus(s.Id("a"));
        FrameRegisterKey(s.Id("b"), KEY_SPACE, FRAME_KEY_PRIORITY);
        FrameRegisterKey(s.Id("b"), KEY_ESCAPE, FRAME_KEY_PRIORITY);
        s.Tick(5000);
    };
    const auto type = [](CFrameScene& s, u32 key) {
        s.KeyDown(key);
        s.KeyUp(key);
        s.Tick(400);
    };
    const FrameCase cases[] = {
        {"a blank between two words, until he pauses", setup,
         [&](CFrameScene& s) {
             type(s, 'A');
             FrameInvalidatePresses(s.Id("b"));
             for (const u32 key : {u32{KEY_SPACE}, u32{'B'}, u32{KEY_SPACE}})
                 type(s, key);
             s.Tick(1000);
             type(s, KEY_SPACE);
         },
         "a.key65 a.keyup65 a.key66 a.keyup66 b.key21 b.keyup21"},
        {"a blank after a word over which he has thought for a moment", setup,
         [&](CFrameScene& s) {
             type(s, 'A');
             FrameInvalidatePresses(s.Id("b"));
             type(s, KEY_SPACE);
             s.Tick(300);  // 0.7 s in all
             type(s, 'B');
             type(s, KEY_SPACE);
         },
         "a.key65 a.keyup65 a.key66 a.keyup66"},
        {"a blank after an Enter that has opened no chat", setup,
         [&](CFrameScene& s) {
             FrameSetFocus(0);
             FrameRegisterKey(s.Id("b"), KEY_ENTER, FRAME_KEY_PRIORITY);
             FrameInvalidatePresses(s.Id("b"));
             type(s, KEY_ENTER);
             s.Tick(200);  // 0.6 s in all
             type(s, 'A');
             type(s, KEY_SPACE);
         },
         "a.focus-"},
        {"Enter, but the next one is", setup,
         [&](CFrameScene& s) {
             FrameSetFocus(0);
             FrameRegisterKey(s.Id("b"), KEY_KEYPAD_ENTER, FRAME_KEY_PRIORITY);
             FrameInvalidatePresses(s.Id("b"));
             type(s, KEY_KEYPAD_ENTER);
             s.Tick(200);
             type(s, KEY_KEYPAD_ENTER);
         },
         "a.focus- b.key105 b.keyup105"},
        {"a key that he hammers", setup,
         [&](CFrameScene& s) {
             type(s, 'A');
             FrameInvalidatePresses(s.Id("b"));
             for (u32 press = 0; press < 12; ++press) {
                 s.KeyDown(KEY_SPACE);
                 s.KeyUp(KEY_SPACE);
                 s.Tick(120);
             }
             s.Tick(1000);
             type(s, KEY_SPACE);
         },
         "a.key65 a.keyup65 b.key21 b.keyup21"},
        {"his first key, when nobody can have seen it yet", setup,
         [&](CFrameScene& s) {
             FrameInvalidatePresses(s.Id("b"));
             s.Tick(200);
             type(s, KEY_SPACE);
             s.Tick(1000);
             type(s, KEY_SPACE);
         },
         "b.key21 b.keyup21"},
        {"one that he hits while he hammers with the mouse", setup,
         [&](CFrameScene& s) {
             for (u32 click = 0; click < 8; ++click) {
                 s.Click(350, 50);
                 if (click == 1) FrameInvalidatePresses(s.Id("b"));
                 s.Tick(400);
             }
             type(s, KEY_SPACE);
             s.Tick(1000);
             type(s, KEY_SPACE);
         },
         "b.key21 b.keyup21"},
        {"the answer to what his click has brought is meant", setup,
         [&](CFrameScene& s) {
             s.Click(350, 50);
             FrameInvalidatePresses(s.Id("b"));
             s.Tick(400);
             type(s, KEY_SPACE);
         },
         "b.key21 b.keyup21"},
        {"one that changes with each press", setup,
         [&](CFrameScene& s) {
             for (u32 i = 0; i < 2; ++i) {
                 type(s, KEY_SPACE);
                 FrameInvalidatePresses(s.Id("b"));
                 s.Tick(400);
             }
         },
         "b.key21 b.keyup21 b.key21 b.keyup21"},
        {"Escape is always meant", setup,
         [&](CFrameScene& s) {
             type(s, 'A');
             FrameInvalidatePresses(s.Id("b"));
             type(s, KEY_ESCAPE);
         },
         "a.key65 a.keyup65 b.key9 b.keyup9"},
    };
    RunFrameCases(cases);
}

TEST(FrameKey, CommandsComeFromTheRemapTable) {
    CFrameScene scene;
    TwoFrames(scene);
    u32 saved[KEYS], table[KEYS];
    FrameGetKeyRemap(saved);
    FrameGetKeyRemap(table);
    table['W'] = table[KEY_UP] = 200;
    FrameSetKeyRemap(table);
    FrameRegisterKey(scene.Id("b"), 200, 0);
    scene.Log();
    scene.KeyDown('W');
    scene.KeyUp('W');
    EXPECT_EQ(scene.Log(), "b.key200 b.keyup200");
    FrameRegisterKey(scene.Id("a"), '#', FRAME_KEY_SIGN);
    FrameRegisterKey(scene.Id("b"), '!', FRAME_KEY_SIGN);
    const auto typeBoth = [&] {
        for (const char16_t sign : {u'#', u'!'}) {
            scene.KeyDown('W', false, sign);
            scene.KeyUp('W');
        }
        return scene.Log();
    };
    EXPECT_EQ(typeBoth(), "b.key200 b.keyup200 b.key33 b.keyup33") << "a command of another frame comes first";
    scene.KeyDown(KEY_ALT_GR);
    EXPECT_EQ(typeBoth(), "a.key35 a.keyup35 b.key33 b.keyup33");
    scene.KeyUp(KEY_ALT_GR);
    u32 cursor = 0, key = 0;
    EXPECT_TRUE(FrameEnumKeyRemap(200, &cursor, &key));
    EXPECT_EQ(key, u32{KEY_UP});
    EXPECT_TRUE(FrameEnumKeyRemap(200, &cursor, &key));
    EXPECT_EQ(key, u32{'W'});
    EXPECT_FALSE(FrameEnumKeyRemap(200, &cursor, &key));
    FrameSetKeyRemap(saved);
}

TEST(FrameKey, ModalFramesTakeTheFocusAndGiveItBack) {
    constexpr u32 MODAL = FRAME_STYLE_MODAL | FRAME_STYLE_POPUP;
    const auto focusOnA = [](CFrameScene& s) {
        TwoFrames(s);
        FrameSetFocus(s.Id("a"));
        FrameRegisterKey(s.Id("b"), 'B', FRAME_KEY_PRIORITY);
    };
    const FrameCase cases[] = {
        {"one", focusOnA,
         [](CFrameScene& s) {
             s.Add("m", "", {0, 0, 10, 10}, MODAL);
             s.KeyDown('B');
             FrameDestroy(s.Id("m"));
         },
         "a.focus- m.active- m.destroy a.focus+"},
        {"the lower one goes first", focusOnA,
         [](CFrameScene& s) {
             s.Add("m", "", {0, 0, 10, 10}, MODAL);
             s.Add("n", "", {0, 0, 10, 10}, MODAL);
             FrameSetFocus(s.Id("n"));
             FrameDestroy(s.Id("m"));
             s.Note("|");
             FrameDestroy(s.Id("n"));
         },
         "a.focus- n.focus+ m.destroy | n.active- n.destroy a.focus+"},
        {"another frame has taken it meanwhile", focusOnA,
         [](CFrameScene& s) {
             s.Add("m", "", {0, 0, 10, 10}, MODAL);
             FrameSetFocus(s.Id("b"));
             FrameDestroy(s.Id("m"));
         },
         "a.focus- b.focus+ m.active- m.destroy"},
        {"a hidden one shuts nobody out", focusOnA,
         [](CFrameScene& s) {
             s.Add("m", "", {0, 0, 10, 10}, MODAL);
             s.Add("n", "", {0, 0, 10, 10}, MODAL | FRAME_STYLE_HIDDEN);
             s.KeyDown('B');
             FrameShow(s.Id("m"), false);
             s.KeyUp('B');
             s.KeyDown('B');
         },
         "a.focus- b.key66"},
        {"the old focus died meanwhile", focusOnA,
         [](CFrameScene& s) {
             s.Add("m", "", {0, 0, 10, 10}, MODAL);
             FrameDestroy(s.Id("a"));
             FrameDestroy(s.Id("m"));
         },
         "a.focus- a.destroy m.active- m.destroy"},
    };
    RunFrameCases(cases);
}

TEST(FrameTouch, StaysWithTheFrameThatItBeganOn) {
    const auto touchable = [](u32 flags) {
        return [=](CFrameScene& s) {
            TwoFrames(s);
            FrameSetTouchFlags(s.Id("a"), flags, 0);
        };
    };
    const FrameCase cases[] = {
        {"off the frame", touchable(FRAME_TOUCH_SINGLE | FRAME_TOUCH_MULTI),
         [](CFrameScene& s) {
             TouchOnDownEvent(s.Touch(3, 50, 50));
             TouchOnMoveEvent(s.Touch(3, 60, 50));
             TouchOnMoveEvent(s.Touch(3, 250, 50));
             TouchOnUpEvent(s.Touch(3, 250, 50));
         },
         "a.touch3 a.touchmove3 a.touchmove3out a.touchup3"},
        {"one finger only", touchable(FRAME_TOUCH_SINGLE),
         [](CFrameScene& s) {
             TouchOnDownEvent(s.Touch(0, 50, 50));
             TouchOnDownEvent(s.Touch(1, 50, 50));
             TouchOnMoveEvent(s.Touch(0, 60, 50));
             TouchOnUpEvent(s.Touch(1, 50, 50));
         },
         "a.touch0 a.touchmove0out"},
        {"the frame dies", touchable(FRAME_TOUCH_SINGLE | FRAME_TOUCH_MULTI),
         [](CFrameScene& s) {
             TouchOnDownEvent(s.Touch(0, 50, 50));
             TouchOnDownEvent(s.Touch(1, 50, 50));
             FrameDestroy(s.Id("a"));
         },
         "a.touch0 a.touch1 a.touchcancel0 a.touchcancel1 a.destroy"},
        {"not touchable", touchable(0), [](CFrameScene& s) { TouchOnDownEvent(s.Touch(0, 50, 50)); }, ""},
    };
    RunFrameCases(cases);
}

TEST(FrameWindow, MovesSizesAndCloses) {
    const auto window = [](CFrameScene& s) {
        s.Add("w", "", {100, 100, 300, 200}, 0, [](const FrameHdr& hdr, const void* msg, void*) {
            if (hdr.msgId != FRAME_MSG_HIT_TEST_FRAME) return;
            const auto* test = static_cast<const FrameMsgHitTest*>(msg);
            if (!*test->element) return;
            if (test->point.y >= 90) *test->element = test->point.x >= 190 ? FRAME_ELEMENT_CLOSE : FRAME_ELEMENT_TITLE;
            if (test->point.y < 10 && test->point.x < 10) *test->element = FRAME_ELEMENT_BOTTOM_LEFT;
        });
    };
    const auto noteRect = [](CFrameScene& s) {
        const Rect4f& rect = FrameFromId(s.Id("w"))->m_outerRect;
        char text[64];
        std::snprintf(text, sizeof text, "%.0f,%.0f,%.0f,%.0f", rect.left, rect.bottom, rect.right, rect.top);
        s.Note(text);
    };
    const FrameCase cases[] = {
        {"a short pull isn't a move", window,
         [=](CFrameScene& s) {
             s.Move(150, 195);
             s.Press();
             s.Move(153, 195);
             s.Release();
             noteRect(s);
         },
         "100,100,300,200"},
        {"move", window,
         [=](CFrameScene& s) {
             s.Move(150, 195);
             s.Press();
             s.Move(155, 215);
             s.Release();
             noteRect(s);
         },
         "w.movebegin w.moveend 105,120,305,220"},
        {"size", window,
         [=](CFrameScene& s) {
             s.Move(105, 105);
             s.Press();
             s.Move(125, 125);
             s.Release();
             noteRect(s);
         },
         "w.sizebegin w.sizeend 120,120,300,200"},
        {"not smaller than its least size", window,
         [=](CFrameScene& s) {
             FrameSetDefSize(s.Id("w"), {150, 0});
             s.Move(105, 105);
             s.Press();
             s.Move(900, 105);
             s.Release();
             noteRect(s);
         },
         "w.sizebegin w.sizeend 150,100,300,200"},
        {"close", window, [](CFrameScene& s) { s.Click(295, 195); }, "w.destroy"},
        {"close, let go elsewhere", window,
         [](CFrameScene& s) {
             s.Move(295, 195);
             s.Press();
             s.Move(200, 150);
             s.Release();
         },
         ""},
        {"its title, with another frame held by another button",
         [=](CFrameScene& s) {
             window(s);
             s.Add("a", "", {500, 500, 600, 600});
             FrameSetMouseFlags(s.Id("a"), FRAME_MOUSE_RIGHT, 0);
         },
         [](CFrameScene& s) {
             s.Move(550, 550);
             s.Press(2);
             s.Move(150, 195);
             s.Press();
             s.Move(155, 215);
             s.Release();
             s.Release(2);
         },
         "a.hover+ a.down2 a.dragout a.down0 a.dragout a.up0out a.up2out"},
        {"disabled while it moves", window,
         [](CFrameScene& s) {
             s.Move(150, 195);
             s.Press();
             s.Move(155, 215);
             FrameEnable(s.Id("w"), false);
             s.Release();
         },
         "w.movebegin w.moveend"},
    };
    RunFrameCases(cases);
}

TEST(FrameMouse, WhoeverClicksAndThenDragsTakesItAlong) {
    CFrameScene s;
    s.Add("source", "", {0, 0, 100, 100}, 0, [](const FrameHdr& hdr, const void*, void*) {
        if (hdr.msgId == FRAME_MSG_MOUSE_DOWN) FrameDragDropBegin(hdr.frameId, 0, FRAME_DROP_ON_RELEASE, 1);
    });
    s.Add("b", "", {200, 0, 300, 100});
    FrameSetMouseFlags(s.Id("b"), FRAME_MOUSE_DROP, 0);
    u32 drops = 0;
    s.On("b", [&](const FrameHdr& hdr, const void* msg, void*) {
        if (hdr.msgId == FRAME_MSG_DRAG_OVER) *static_cast<const FrameMsgDrag*>(msg)->accept.As<i32>() = 5;
        if (hdr.msgId == FRAME_MSG_DROP) ++drops;
    });
    s.Tick(1000);
    s.Click(50, 50);
    s.Tick(400);
    s.Press(0, EVENT_MOUSE_DOUBLE_CLICK);
    EXPECT_TRUE(FrameDragDropIsActive());
    s.Move(250, 50);
    s.Release();
    EXPECT_EQ(drops, 1u);
}
