/*
 * Sends random mouse, key, touch and gamepad events to the event system and drives the frames
 * through time. A test sets the position with PointAt, mixes Act and Tick as it likes, and calls
 * LetGo once its frames are gone. Every choice is drawn from one generator, so an added, dropped
 * or reordered draw changes what a seed plays from there on. The mouse buttons held are remembered
 * between calls, so that presses and releases match.
 */
#pragma once
#include <random>

#include "Frame/FrameScene.h"

// A player who presses, moves and holds anything in any order. The same seed does the same again.

class CRandomHands {
public:
    // Keeps a view of the keys, so the caller's array has to outlive this object. It must not be
    // empty, as Act takes a remainder by its size.
    CRandomHands(u32 seed, std::span<const u32> keys) : m_random(seed), m_keys(keys) {}

    // Gives 0 to end - 1, so end must not be zero.
    u32 Below(u32 end) { return static_cast<u32>(m_random() % end); }
    // Runs in steps of a thousandth from 0 to 0.999 and never reaches 1.
    f32 Unit() { return static_cast<f32>(Below(1000)) / 1000; }
    template <class T, std::size_t size>
    const T& Pick(const T (&choices)[size]) {
        return choices[Below(size)];
    }

    void PointAt(Coord2f point) { m_point = point; }  // fractions of the screen

    void Act() {
        // Drawn before the choice of action, even where the action uses neither, as are the flags
        // below.
        const u32 button = Below(3), key = m_keys[Below(static_cast<u32>(m_keys.size()))];
        EventMouse mouse;
        mouse.flags = Below(2);
        mouse.point = m_point;
        mouse.button = button;
        // The number of cases is the weight: a move comes up 3 times in 15, a press or a release
        // of a button twice each.
        switch (Below(15)) {
            case 0:
            case 1:
            case 2:
                return Move();
            case 3:
            case 4:
                // A button that is down can't go down again, so this turn passes without an event.
                if (m_buttons >> button & 1) return;
                if (Below(2)) Move();
                // Updates the record first, so the event already contains the new button: 0b001
                // and button 2 give 0b101.
                mouse.buttonState = m_buttons |= 1u << button;
                return MouseOnDownEvent(mouse);
            case 5:
            case 6:
                if (!(m_buttons >> button & 1)) return;
                mouse.buttonState = m_buttons &= ~(1u << button);
                return MouseOnUpEvent(mouse);
            case 7:
                mouse.wheel = Below(2) ? 120 : -120;
                return MouseOnWheelEvent(mouse);
            case 8:
            case 9:
                KeyOnDownEvent({key, Below(2), 0});
                // Adding 32 turns a capital into its small letter, 'A' (65) into 'a' (97). Keys
                // below 'A' send no character.
                if (key >= 'A') KeyOnCharEvent({key + 32, 0, 0});
                return;
            case 10:
                return KeyOnUpEvent({key, 0, 0});
            case 11:
                return KeyOnCharEvent({'x', 0, 0});
            case 12: {
                const EventTouch touch{Below(3), m_point, 0, 0};
                // The second draw happens only if the first gives 0, so half are downs and a
                // quarter each moves and ups.
                return Below(2) ? TouchOnDownEvent(touch) : Below(2) ? TouchOnMoveEvent(touch) : TouchOnUpEvent(touch);
            }
            case 13: {
                const EventPadButton pad{0, Below(GAMEPAD_BUTTON_COUNT)};
                return Below(2) ? GamepadOnButtonDownEvent(pad) : GamepadOnButtonUpEvent(pad);
            }
            case 14:
                return GamepadOnStickEvent({0, Below(2), Unit() * 2 - 1, Unit() * 2 - 1});
        }
    }

    void Tick() {
        // One tick in twenty lasts three seconds, so that long waits run out as well.
        const u32 ms = Below(20) ? 50 : 3000;
        const f32 seconds = static_cast<f32>(ms) / 1000;
        // Goes ahead before the mouse and the gamepad are updated, which are both given the new
        // time.
        s_testClock += ms;
        FrameReleasePendingIds();
        const FrameMsgUpdate update{seconds, seconds};
        FrameBroadcast(FRAME_MSG_UPDATE, &update);
        FrameTimerTick(seconds);
        FrameLayoutPass();
        MouseUpdate(s_testClock);
        GamepadUpdate(s_testClock, ms);
        FrameContentTick(seconds);
    }

    // All that is held down. To be called when the frames are gone.
    void LetGo() {
        // An empty root takes the place of the frames that are gone while the releases are sent,
        // and goes again at the end.
        const FrameId rootId = FrameConstruct(nullptr, 0, 0, nullptr, {}, nullptr);
        for (u32 button = 0; button < GAMEPAD_BUTTON_COUNT; ++button)
            GamepadOnButtonUpEvent({0, button});
        for (const u32 key : m_keys)
            KeyOnUpEvent({key, 0, 0});
        FrameSetGamepadMode(false, -1);
        for (u32 button = 0; button < 3; ++button) {
            EventMouse mouse;
            mouse.button = button;
            // Each event carries what is still held after it: 0b110 without button 1 leaves 0b100.
            mouse.buttonState = m_buttons &= ~(1u << button);
            MouseOnUpEvent(mouse);
        }
        FrameDestroy(rootId);
        FrameReleasePendingIds();
    }

private:
    void Move() const {
        EventMouse mouse;
        mouse.point = m_point;
        mouse.buttonState = m_buttons;
        MouseOnMoveEvent(mouse);
    }

    std::mt19937 m_random;
    const std::span<const u32> m_keys;
    Coord2f m_point;
    u32 m_buttons = 0;
};
