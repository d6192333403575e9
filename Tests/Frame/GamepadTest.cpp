/*
 * Checks how a gamepad moves the pointer between frames, clicks, drags, and turns buttons into
 * keys. Pad sends events straight to the engine, CFrameScene supplies the frames, the clock and
 * the log, and most checks are rows for RunFrameCases. ThreeButtons and SmallButtons lay out the
 * screen that many of them share. The engine keeps its gamepad settings from one scene to the
 * next, so each test starts with a GamepadGuard, which being declared first is destroyed after the
 * scenes.
 */
#include "Frame/FrameScene.h"

namespace {

// Button numbers as the events carry them; the same numbers index the arrays of bindings.
constexpr u32 ACCEPT = 1, CANCEL = 2, DOWN = 13, LEFT = 14, UP = 15, RIGHT = 16, OTHER = 5;

// Sends events and nothing more. What depends on time or layout follows in the scene's next Tick,
// which the test must call itself.
struct Pad {
    explicit Pad(CFrameScene& scene) : scene(scene) {}
    void Down(u32 button) { GamepadOnButtonDownEvent({0, button}); }
    void Up(u32 button) { GamepadOnButtonUpEvent({0, button}); }
    void Press(u32 button) {
        Down(button);
        Up(button);
    }
    void Stick(f32 x, f32 y, u32 axis = 0) { GamepadOnStickEvent({0, axis, x, y}); }
    CFrameScene& scene;
};

// Three buttons in a row inside a navigation root, the pointer on the first.
void ThreeButtons(CFrameScene& scene) {
    FrameGamepadSupportEnable();
    GamepadSetPointerImage(u"pointer", {20, 20}, {-10, -10}, 8);
    GamepadSetSpeed(0.05f, 0);
    scene.Tick(3000);  // the mouse has rested
    scene.Add("root", "", {0, 0, 600, 600});
    for (u32 i = 0; i < 3; ++i) {
        const std::string name(1, static_cast<char>('a' + i));
        // a, b and c span x 100 to 150, 200 to 250 and 300 to 350, so their middles are at 125,
        // 225 and 325, all at y 125. The places in the cases below rest on these numbers.
        const f32 x = 100 + static_cast<f32>(i) * 100;
        const FrameId id = scene.Add(name, "root", {x, 100, x + 50, 150});
        FrameSetGamepadFlags(id, FRAME_GAMEPAD_NAVIGABLE | FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
    }
    // Lays the buttons out before the pointer is sent to one of them.
    scene.Tick();
    Pad(scene).Stick(0, 0);
    FrameGamepadEnable(scene.Id("root"));
    GamepadMovePointer({125, 125});
    // Lets the pointer settle on a while the log still belongs to the setup, so the cases begin
    // with a.hover- and not with a.hover+.
    scene.Tick();
    scene.Tick();
}

// The same, smaller than the pointer and side by side.
void SmallButtons(CFrameScene& scene) {
    ThreeButtons(scene);
    // a, b and c now span x 118 to 132, 134 to 148 and 150 to 164. The picture is 20 wide around
    // the pointer, so at 125 it covers 115 to 135 and reaches into b.
    for (f32 x = 118; const char* name : {"a", "b", "c"}) {
        FrameSetRect(scene.Id(name), {x, 118}, {14, 14});
        x += 16;
    }
}

struct GamepadGuard {  // leaves the gamepad's settings as a new program has them
    ~GamepadGuard() {
        const FrameGamepadButtonKeys none[GAMEPAD_BUTTON_COUNT]{};
        const u32 actions[GAMEPAD_AXIS_COUNT]{}, keys[OS_GAMEPAD_MODIFIER_COUNT]{};
        // Empties the bindings of each modifier level, as a binding left on one would turn buttons
        // into keys in a later test.
        for (u32 level = 0; level < OS_GAMEPAD_MODIFIER_COUNT; ++level)
            FrameGamepadSetBindings(level, none, actions);
        FrameGamepadSetModifierKeys(keys);
        FrameSetGamepadModifierMode(false);
        FrameSetGamepadMode(false, -1);
        GamepadSetSpeed(1, 0);
    }
};

}  // namespace

// Each case starts with the pointer placed by its setup and reads the way it took from the hover
// words.
TEST(FrameGamepad, JumpsBetweenControlsAndClicksThem) {
    GamepadGuard guard;
    const FrameCase cases[] = {
        {"a direction", ThreeButtons,
         [](CFrameScene& s) {
             Pad(s).Press(RIGHT);
             s.Tick();
             Pad(s).Press(RIGHT);
             s.Tick();
             // c is the last in the row, so this press logs nothing, and the press to the left
             // then leads back to b.
             Pad(s).Press(RIGHT);
             s.Tick();
             Pad(s).Press(LEFT);
             s.Tick();
         },
         "a.hover- b.hover+ b.hover- c.hover+ c.hover- b.hover+"},
        {"to what lies around it, where no other control is",
         [](CFrameScene& s) {
             ThreeButtons(s);
             // cards lies behind the three buttons and around them. The first press still goes to
             // b, the next finds nothing but cards below it, and the last changes nothing.
             FrameSetLayer(s.Add("cards", "root", {0, 90, 600, 600}), -1);
             FrameSetGamepadFlags(s.Id("cards"), FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SELF_NAVIGATE, 0);
         },
         [](CFrameScene& s) {
             for (const u32 direction : {RIGHT, DOWN, UP}) {
                 Pad(s).Press(direction);
                 s.Tick();
             }
         },
         "a.hover- b.hover+ b.hover- cards.hover+"},
        {"to another row, though nothing lies straight above or below",
         [](CFrameScene& s) {
             ThreeButtons(s);
             // options spans x 400 to 450 and c 300 to 350, so they share no column. Of the three
             // presses one leads there and one back.
             FrameSetGamepadFlags(s.Add("options", "root", {400, 20, 450, 40}), FRAME_GAMEPAD_CANDIDATE, 0);
             GamepadMovePointer({325, 125});
             s.Tick();
         },
         [](CFrameScene& s) {
             for (const u32 direction : {RIGHT, DOWN, UP}) {
                 Pad(s).Press(direction);
                 s.Tick();
             }
         },
         "c.hover- options.hover+ options.hover- c.hover+"},
        {"from a picture in a small control to the next",
         [](CFrameScene& s) {
             SmallButtons(s);
             // The picture gets no gamepad flags but lies on top of a and takes the hover. The
             // jump starts from it and must still find b.
             s.Add("picture", "a", {2, 2, 12, 12});
             s.Tick();
             GamepadMovePointer({125, 125});
             s.Tick();
         },
         [](CFrameScene& s) {
             Pad(s).Press(RIGHT);
             s.Tick();
         },
         "picture.hover- b.hover+"},
        {"from a text to the control beside it, which the pointer's picture covers",
         [](CFrameScene& s) {
             SmallButtons(s);
             // Without this flag a is no target for jumps any more. At 128 the pointer's picture
             // covers x 118 to 138, over the edge of b at 134, and b must still count as lying to
             // the right.
             FrameSetGamepadFlags(s.Id("a"), 0, FRAME_GAMEPAD_CANDIDATE);
             GamepadMovePointer({128, 125});
             s.Tick();
         },
         [](CFrameScene& s) {
             Pad(s).Press(RIGHT);
             s.Tick();
         },
         "a.hover- b.hover+"},
        {"from a disabled control to the next",
         [](CFrameScene& s) {
             SmallButtons(s);
             FrameEnable(s.Id("a"), false);
             s.Tick();
         },
         [](CFrameScene& s) {
             Pad(s).Press(RIGHT);
             s.Tick();
         },
         "b.hover+"},
        {"down from what is dragged over a large frame, past what lies a little higher",
         [](CFrameScene& s) {
             ThreeButtons(s);
             FrameSetMouseFlags(s.Id("root"), FRAME_MOUSE_DROP, 0);
             FrameSetGamepadFlags(s.Add("bar", "root", {130, 20, 150, 40}), FRAME_GAMEPAD_CANDIDATE, 0);
             FrameSetMouseFlags(s.Id("bar"), FRAME_MOUSE_DROP, 0);
             // The pointer is over a, which takes no drops, so the drag's target is root. The
             // press must lead to bar at y 20 to 40, although bar lies a little to the right.
             GamepadMovePointer({125, 110});
             s.Tick();
             FrameDragDropBegin(s.Id("b"), 0, FRAME_DROP_ON_PRESS, 1, {});
             s.Tick();
         },
         [](CFrameScene& s) {
             Pad(s).Press(DOWN);
             s.Tick();
             // Ends the drag inside the case, which gives b.end0 and bar.target-: nobody accepted,
             // so the value is 0.
             FrameDragDropCancel();
         },
         "root.over b.source0 root.target- bar.target+ bar.over b.source0 b.end0 bar.target-"},
        {"from between two rows to what lies aside",
         [](CFrameScene& s) {
             ThreeButtons(s);
             // At y 90 the pointer is below the row, which starts at 100, and so over root. a lies
             // straight above it, and the press to the right goes to b.
             GamepadMovePointer({125, 90});
             s.Tick();
         },
         [](CFrameScene& s) {
             Pad(s).Press(RIGHT);
             s.Tick();
         },
         "root.hover- b.hover+"},
        {"on and on while the direction is held", ThreeButtons,
         [](CFrameScene& s) {
             Pad(s).Down(RIGHT);
             s.Tick();
             // After 316 ms the held direction has jumped once, to b. The second jump falls after
             // the mark, within the next 116 ms.
             s.Tick(300);
             s.Note("|");
             s.Tick(100);
             s.Tick();
             Pad(s).Up(RIGHT);
             GamepadMovePointer({125, 125});
             s.Tick();
             // A whole second without a further jump shows that the release ended the repetition.
             s.Tick(1000);
         },
         "a.hover- b.hover+ | b.hover- c.hover+ c.hover- a.hover+"},
        {"a click", ThreeButtons, [](CFrameScene& s) { Pad(s).Press(ACCEPT); }, "a.down0 a.up0"},
        {"a click that shows something else", ThreeButtons,
         [](CFrameScene& s) {
             Pad(s).Down(ACCEPT);
             // a vanishes under a held button, and next appears in its place. The press still
             // belongs to a, which hears the drag and the release outside; next gets neither and
             // is hovered afterwards.
             FrameShow(s.Id("a"), false);
             s.Add("next", "root", {100, 100, 150, 150});
             s.Tick();
             s.Tick();
             Pad(s).Up(ACCEPT);
             s.Tick();
         },
         "a.down0 a.dragout a.up0out a.hover- next.hover+"},
        {"a flick jumps", ThreeButtons,
         [](CFrameScene& s) {
             // Two ticks are 32 ms of pushing before the stick is back at rest, and that makes one
             // jump.
             Pad(s).Stick(1, 0);
             s.Tick();
             s.Tick();
             Pad(s).Stick(0, 0);
             for (int i = 0; i < 10; ++i)
                 s.Tick();
         },
         "a.hover- b.hover+"},
        {"a long push glides", ThreeButtons,
         [](CFrameScene& s) {
             Pad(s).Stick(1, 0);
             // After 30 ticks, or 480 ms, the same push counts as gliding. At the low speed set by
             // ThreeButtons the pointer doesn't leave a, so the log stays empty.
             for (int i = 0; i < 30; ++i)
                 s.Tick();
             Pad(s).Stick(0, 0);
             for (int i = 0; i < 10; ++i)
                 s.Tick();
         },
         ""},
        {"the mouse takes over after a second", ThreeButtons,
         [](CFrameScene& s) {
             // This click comes right after the gamepad was used and leaves no word in the log.
             // The same click 1100 ms later reaches b.
             s.Click(225, 125);
             s.Note("|");
             s.Tick(1100);
             s.Click(225, 125);
         },
         "| a.hover- b.hover+ b.down0 b.up0"},
        {"a mouse that is nudged takes nothing away from it",
         [](CFrameScene& s) {
             ThreeButtons(s);
             for (const char* name : {"b", "c"})
                 FrameSetMouseFlags(s.Id(name), FRAME_MOUSE_DROP, 0);
         },
         [](CFrameScene& s) {
             Pad(s).Down(ACCEPT);
             FrameDragDropBegin(s.Id("a"), 0, FRAME_DROP_ON_RELEASE, 1, {});
             Pad(s).Press(RIGHT);
             s.Tick();
             // Drops the words of the jump to b. The log then begins with the mark, so the mouse's
             // first move and the wait caused none.
             s.Log();
             s.Move(325, 125);
             s.Tick(1100);
             // The pause is long enough for the mouse, but it moves by one unit only. Had it taken
             // over, the drop would have gone to c at 326 instead of b.
             s.Move(326, 125);
             s.Note("|");
             Pad(s).Up(ACCEPT);
         },
         "| b.over a.end0 b.target- a.up0out"},
        {"into a menu and back, and into a dialog", ThreeButtons,
         [](CFrameScene& s) {
             // Neither the menu nor the dialog is passed to FrameGamepadEnable: the pointer enters
             // them once they exist and the ticks have run. Cancel destroys the menu and brings
             // the pointer back to a.
             FrameSetGamepadFlags(s.Add("menu", "a", {300, 0, 310, 10}, FRAME_STYLE_EPHEMERAL), FRAME_GAMEPAD_NAVIGABLE,
                                  0);
             s.Tick();
             s.Tick();
             Pad(s).Press(CANCEL);
             s.Tick();
             FrameSetGamepadFlags(s.Add("dialog", "", {700, 700, 800, 800}, FRAME_STYLE_MODAL), FRAME_GAMEPAD_NAVIGABLE,
                                  0);
             s.Tick();
             s.Tick();
         },
         "a.hover- menu.hover+ menu.destroy a.hover+ a.hover- dialog.hover+"},
        {"from a window that closes into the one below", ThreeButtons,
         [](CFrameScene& s) {
             FrameSetGamepadFlags(s.Add("window", "", {700, 700, 800, 800}), FRAME_GAMEPAD_NAVIGABLE, 0);
             // A plain window is entered by this call. When it is destroyed the pointer returns to
             // the area of root, and the log names root itself, not a.
             FrameGamepadEnable(s.Id("window"));
             s.Tick();
             s.Tick();
             FrameDestroy(s.Id("window"));
             s.Tick();
             s.Tick();
         },
         "a.hover- window.hover+ window.destroy root.hover+"},
        {"inside a window that is no root", ThreeButtons,
         [](CFrameScene& s) {
             FrameGamepadToggleOverride();
             GamepadRemoveRoot(s.Id("root"));
             FrameSetGamepadFlags(s.Id("root"), FRAME_GAMEPAD_SCOPE, 0);
             Pad(s).Press(RIGHT);
             s.Tick();
             // The override is a toggle that GamepadGuard doesn't reset, so it has to be switched
             // an even number of times.
             FrameGamepadToggleOverride();
         },
         "a.hover- b.hover+"},
    };
    RunFrameCases(cases);
}

// What is pushed and held when the pointer comes or goes is meant for what was there before.
TEST(FrameGamepad, TheSticksAndTheCrossAreThePointersWhileItIsThere) {
    GamepadGuard guard;
    CFrameScene scene;
    ThreeButtons(scene);
    // Fills the screen behind the other frames and has the focus, so it hears the stick and the
    // keys that the pointer leaves over. It logs "push" for a sideways stick and "rest" for x = 0.
    const FrameId view = scene.Add("view", "", {0, 0, 1000, 1000}, 0, [&](const FrameHdr& hdr, const void* msg, void*) {
        if (hdr.msgId == FRAME_MSG_GAMEPAD_STICK)
            scene.Note(static_cast<const FrameMsgGamepadStick*>(msg)->x ? "push" : "rest");
    });
    FrameSetGamepadFlags(view, FRAME_GAMEPAD_STICK_ROOT, 0);
    FrameSetLayer(view, -1);
    FrameSetFocus(view);
    FrameGamepadButtonKeys buttons[GAMEPAD_BUTTON_COUNT]{};
    // Gives the cross a key, so that a press the pointer doesn't take shows up as key 65.
    buttons[RIGHT].key = 'A';
    const u32 actions[GAMEPAD_AXIS_COUNT] = {1};
    FrameGamepadSetBindings(0, buttons, actions);
    // Outside root, which ends at 600, and away from the three buttons.
    GamepadMovePointer({900, 900});
    scene.Tick();
    scene.Log();

    Pad(scene).Press(RIGHT);
    Pad(scene).Stick(1, 0);
    EXPECT_EQ(scene.Log(), "");
    // The pointer goes while the stick is still pushed. That push belongs to it to the end, so
    // even the change to 0.9 isn't passed on.
    GamepadRemoveRoot(scene.Id("root"));
    Pad(scene).Stick(0.9f, 0);
    EXPECT_EQ(scene.Log(), "");
    // Back at rest the stick is free again: this event is the first that view hears, and the new
    // push and the button follow.
    Pad(scene).Stick(0, 0);
    Pad(scene).Stick(1, 0);
    Pad(scene).Press(RIGHT);
    EXPECT_EQ(scene.Log(), "rest push view.key65 view.keyup65");
}

TEST(FrameGamepad, DoublePressesComeInPairs) {
    GamepadGuard guard;
    CFrameScene scene;
    ThreeButtons(scene);
    std::string doubles;
    // The name is captured by value, as the loop's variable is gone when the handler runs.
    for (const char* name : {"a", "b"})
        scene.On(name, [&, name](const FrameHdr& hdr, const void* msg, void*) {
            if (hdr.msgId == FRAME_MSG_MOUSE_DOWN)
                doubles +=
                    name +
                    std::string(static_cast<const FrameMsgMouse*>(msg)->flags & EVENT_MOUSE_DOUBLE_CLICK ? "2 " : "1 ");
        });
    scene.Tick(500);
    // The tick after each press puts 100 ms between presses, near enough for a double press.
    const auto press = [&](u32 button) {
        Pad(scene).Press(button);
        scene.Tick(100);
    };
    // The third press starts a new pair instead of being a double once more, hence 1 2 1 2.
    for (int i = 0; i < 4; ++i)
        press(ACCEPT);
    EXPECT_EQ(std::exchange(doubles, {}), "a1 a2 a1 a2 ");
    press(ACCEPT);
    // The jump to b breaks the pair: the next press counts as a first one there, and the one after
    // it as its double.
    press(RIGHT);
    press(ACCEPT);
    press(ACCEPT);
    EXPECT_EQ(doubles, "a1 b1 b2 ");
}

TEST(FrameGamepad, ButtonsAreKeysByTheActiveLevel) {
    GamepadGuard guard;
    FrameGamepadSupportEnable();
    const auto bindings = [](CFrameScene& s) {
        s.Add("a", "", {0, 0, 10, 10});
        FrameSetFocus(s.Id("a"));
        FrameGamepadButtonKeys buttons[GAMEPAD_BUTTON_COUNT]{};
        const u32 actions[GAMEPAD_AXIS_COUNT]{};
        // The three values are the key of a plain press, of a tap and of a hold. Button 6 sends
        // 'T' (84) when tapped and 'H' (72) when held.
        buttons[OTHER] = {'A', 0, 0};
        buttons[6] = {0, 'T', 'H'};
        // Key 200 is the modifier of level 1 below, so button 7 switches the level instead of
        // sending a key to a.
        buttons[7] = {200, 0, 0};
        FrameGamepadSetBindings(0, buttons, actions);
        // The array is used again, so button 6 keeps its tap and hold keys on level 1 too. The
        // search at the end of the test relies on it.
        buttons[OTHER] = {'B', 0, 0};
        buttons[7] = {'X', 0, 0};
        FrameGamepadSetBindings(1, buttons, actions);
        // The index is the level: level 0 needs no key, 200 stands for level 1 and 201 for level
        // 2.
        const u32 keys[] = {0, 200, 201};
        FrameGamepadSetModifierKeys(keys);
    };
    const FrameCase cases[] = {
        {"plain", bindings, [](CFrameScene& s) { Pad(s).Press(OTHER); }, "a.key65 a.keyup65"},
        {"level 1 while its button is held", bindings,
         [](CFrameScene& s) {
             Pad(s).Down(7);
             Pad(s).Press(OTHER);
             Pad(s).Up(7);
             Pad(s).Press(OTHER);
         },
         "a.key66 a.keyup66 a.key65 a.keyup65"},
        {"level 1 until its button is pressed again", bindings,
         [](CFrameScene& s) {
             FrameSetGamepadModifierMode(true);
             Pad(s).Press(7);
             Pad(s).Press(OTHER);
             // Button 7 is bound to 'X' on level 1, yet this press goes back to level 0 and logs
             // no key.
             Pad(s).Press(7);
             Pad(s).Press(OTHER);
             // The mode outlasts the scene, and the guard resets it only after the whole test, so
             // the next case needs it off here.
             FrameSetGamepadModifierMode(false);
         },
         "a.key66 a.keyup66 a.key65 a.keyup65"},
        {"a tap", bindings,
         [](CFrameScene& s) {
             Pad(s).Down(6);
             s.Tick(200);
             Pad(s).Up(6);
         },
         "a.key84 a.keyup84"},
        {"a tap after a long frame", bindings,
         [](CFrameScene& s) {
             Pad(s).Down(6);
             // All 300 ms lie in the first tick after the press and still make a tap. In the next
             // case a short tick comes first, and the same 300 ms make a hold, so one slow frame
             // doesn't turn a tap into a hold.
             s.Tick(300);
             Pad(s).Up(6);
         },
         "a.key84 a.keyup84"},
        {"a hold", bindings,
         [](CFrameScene& s) {
             Pad(s).Down(6);
             s.Tick();
             s.Tick(300);
             Pad(s).Up(6);
         },
         "a.key72 a.keyup72"},
        {"a frame that wants the button itself", bindings,
         [](CFrameScene& s) {
             s.Add("view", "", {0, 0, 10, 10}, 0, [](const FrameHdr& hdr, const void*, void* out) {
                 // Writing 1 into out claims the button. Its key 'A' is then not sent, although a
                 // has the focus, and the log stays empty.
                 if (hdr.msgId == FRAME_MSG_GAMEPAD_BUTTON_DOWN) *static_cast<u32*>(out) = 1;
             });
             FrameSetGamepadFlags(s.Id("view"), FRAME_GAMEPAD_BUTTON_ROOT, 0);
             Pad(s).Press(OTHER);
         },
         ""},
    };
    RunFrameCases(cases);

    // Uses the bindings that the last case left in the engine. Each call goes on from the binding
    // it is given: first button 6 on level 0, then the same button on level 1, then nothing. Slot
    // 1 is the tap key.
    FrameGamepadBinding found;
    EXPECT_TRUE(FrameGamepadFindBinding('T', &found));
    EXPECT_EQ(found.button, 6u);
    EXPECT_EQ(found.slot, 1u);
    EXPECT_TRUE(FrameGamepadFindBinding('T', &found));
    EXPECT_EQ(found.modifier, 1u);
    EXPECT_FALSE(FrameGamepadFindBinding('T', &found));
}

TEST(FrameGamepad, ClosesTheTipThatTheMouseOpened) {
    GamepadGuard guard;
    FrameGamepadSupportEnable();
    CFrameScene scene;
    FrameSetTip(scene.Add("a", "", {0, 0, 100, 100}), 0, FrameDefProc);
    scene.Tick();
    scene.Move(50, 50);
    EXPECT_TRUE(FrameGetChild(FRAME_ROOT, FRAME_CHILD_TIP));
    // A stick at rest moves nothing, but the event alone is enough to close the tip. The next move
    // of the mouse opens it again without a tick.
    Pad(scene).Stick(0, 0);
    EXPECT_FALSE(FrameGetChild(FRAME_ROOT, FRAME_CHILD_TIP));
    scene.Move(51, 50);
    EXPECT_TRUE(FrameGetChild(FRAME_ROOT, FRAME_CHILD_TIP));
}
