/*
 * Turns a press and drag into the position of a stick and tells the parent about it. Press
 * remembers the pointer and its point as the centre and creates the knob there, Move measures the
 * drag from that centre and sends it to both knob and parent, and Release removes the knob. Mouse
 * and touch share these three steps, and one pointer at a time holds the stick.
 */
#include "Windows/Core/GmCtlVirtualJoystick.h"

#include <cmath>
#include <optional>

#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr f32 RADIUS = 30;  // of the stick's way
constexpr u32 MSG_ENABLE = FRAME_MSG_EX;
// The same number as MSG_ENABLE; they don't clash, as each goes to a frame of another class.
constexpr u32 KNOB_MSG_SET_STICK = FRAME_MSG_EX;  // Coord2f

class CKnob : public CUiCtl {
    void OnFrameCreate(FrameParam) override { FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS); }

    void SetStick(const Coord2f& stick) {
        m_stick = stick;
        // The background doesn't depend on the stick, so only the knob's layer is drawn again.
        FrameInvalidateLayers(m_frameId, 1 << FRAME_IMAGE_LAYER);
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr GrColor BACKGROUND = 0x80202020, KNOB = 0xFFFFFFFF;
        constexpr f32 HALF = 13;
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            UiAddTint(m_frameId, draw.frameRect, BACKGROUND, FRAME_BACKGROUND_LAYER);
        // Maps -1..1 to 0..60: a stick at rest puts the knob at (30, 30), the middle of its
        // square.
        const Coord2f at = (m_stick + Coord2f{1, 1}) * RADIUS;
        if (UiIsLayer(draw, FRAME_IMAGE_LAYER))
            UiAddTint(m_frameId, {at.x - HALF, at.y - HALF, at.x + HALF, at.y + HALF}, KNOB, FRAME_IMAGE_LAYER);
    }

    Coord2f m_stick;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<KNOB_MSG_SET_STICK, &CKnob::SetStick>()};
};

class CJoystick : public CUiCtl {
    static constexpr i32 CHILD_KNOB = 1;

    // A button and a touch may have the same number, so the kind is part of the comparison.
    struct Pointer {
        u32 id;  // a button or a touch
        bool isMouse;
        bool operator==(const Pointer&) const = default;
    };

    void OnFrameCreate(FrameParam createParam) override {
        // Without a parameter the defaults hold: curved, with exponent 3.
        if (createParam) m_response = *createParam.As<const GmJoystickResponse>();
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        FrameSetTouchFlags(m_frameId, FRAME_TOUCH_SINGLE, 0);
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = measure.maxSize; }

    void EnableMouse(bool isEnabled) {
        constexpr u32 BUTTONS = FRAME_MOUSE_LEFT | FRAME_MOUSE_MIDDLE | FRAME_MOUSE_RIGHT;
        FrameSetMouseFlags(m_frameId, isEnabled ? BUTTONS : 0, FRAME_ALL_FLAGS);
    }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (mouse.inside) Press({mouse.button, true}, mouse.point);
    }
    void OnFrameMouseMove(const FrameMsgMouse& mouse) override {
        if (m_pointer && m_pointer->isMouse) Move(mouse.point);
    }
    void OnFrameMouseUp(const FrameMsgMouse& mouse) override { Release({mouse.button, true}); }

    void OnFrameTouchDown(const FrameMsgTouch& touch) override {
        if (touch.value) Press({touch.touch, false}, touch.point);
    }
    void OnFrameTouchMove(const FrameMsgTouch& touch) override {
        // An empty m_pointer equals no Pointer, so movement without a press is ignored.
        if (m_pointer == Pointer{touch.touch, false}) Move(touch.point);
    }
    void OnFrameTouchUp(const FrameMsgTouch& touch) override { Release({touch.touch, false}); }
    void OnFrameTouchCancel(const FrameMsgTouch& touch) override { OnFrameTouchUp(touch); }

    void Press(Pointer pointer, Coord2f point) {
        // A second finger or button is ignored while the first one holds the stick.
        if (m_pointer) return;
        m_pointer = pointer;
        m_origin = point;
        FrameSetRect(FrameCreate(m_frameId, 0, CHILD_KNOB, UiCtlProc<CKnob>), point - Coord2f{RADIUS, RADIUS},
                     {2 * RADIUS, 2 * RADIUS});
        FrameNotify(m_frameId, GM_JOYSTICK_NOTIFY_HELD, true);
    }

    void Move(Coord2f point) {
        constexpr f32 DEAD_ZONE_SQ = 0.00001f;
        const Coord2f drag = (point - m_origin) * (1 / RADIUS);
        const f32 length = std::hypot(drag.x, drag.y);
        // Limits the length to 1 and keeps the direction: a drag of 60 has length 2 and is halved.
        GmJoystickState state{drag * (1 / std::max(length, 1.0f)), {}};
        // Below this threshold the output stays zero. A drag of 15 gives a stick of 0.5 and,
        // curved with exponent 3, an output of 0.5 * 0.125 = 0.0625. From length 1 on the factor
        // is 1, so full deflection gives full output.
        if (length * length > DEAD_ZONE_SQ)
            state.output =
                state.stick * (m_response.isCurved && length < 1 ? std::pow(length, m_response.exponent) : 1);
        Send(CHILD_KNOB, KNOB_MSG_SET_STICK, &state.stick);
        FrameNotify(m_frameId, GM_JOYSTICK_NOTIFY_MOVE, &state);
    }

    void Release(Pointer pointer) {
        // Letting go of another button or finger must not drop the stick.
        if (m_pointer != pointer) return;
        m_pointer.reset();
        FrameDestroyChildren(m_frameId);
        FrameNotify(m_frameId, GM_JOYSTICK_NOTIFY_HELD, false);
    }

    GmJoystickResponse m_response;
    std::optional<Pointer> m_pointer;  // that holds the stick
    Coord2f m_origin;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<MSG_ENABLE, &CJoystick::EnableMouse>()};
};

}  // namespace

u32 GmCtlVirtualJoystickProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CJoystick>(hdr, msg, out);
}

void GmCtlVirtualJoystickEnable(FrameId frameId, bool enable) {
    FrameSendMsg(frameId, MSG_ENABLE, enable);
}
