/*
 * Turns input tests into comparisons of strings. Add gives each frame a Node, and Proc looks it up
 * for every message, writes a word for it into the log through Describe, runs the test's handler
 * and then the default procedure. The input methods keep the mouse's place, buttons and modifiers,
 * build events from them and hand these to the engine, while Tick moves the clock and runs the
 * passes that depend on it. RunFrameCases gives each case a scene of its own, drops what the setup
 * logged and compares the rest.
 */
#pragma once
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "Frame/FrInternal.h"

// A screen of 1000 x 1000 units with named frames that write down what they are told. The engine is driven as
// the event system drives it, but with a clock of its own.
//
//   CFrameScene scene;
//   scene.Add("a", "", {0, 0, 100, 100});
//   scene.Click(50, 50);
//   EXPECT_EQ(scene.Log(), "a.hover+ a.down0 a.up0");

// The engine's clock goes on from test to test.
inline u32 s_testClock;

class CFrameScene {
public:
    using Handler = std::function<void(const FrameHdr& hdr, const void* msg, void* out)>;

    CFrameScene() {
        // The two sizes differ, so the second call is a change of size whatever an earlier scene
        // left behind.
        FrameSetScreen({1024, 768}, 1);
        FrameSetScreen({1000, 1000}, 1);
        m_root = FrameConstruct(nullptr, 0, 0, nullptr, {}, nullptr);
        Tick();
    }
    // The engine outlives the scene, so keys and mouse are let go before the frames end. The nodes
    // are members and still exist while FrameDestroy sends messages that point to them.
    ~CFrameScene() {
        m_quiet = true;
        for (const u32 key : m_keys)
            KeyUp(key);
        MouseOnLeaveEvent();
        FrameDestroy(m_root);
        FrameReleasePendingIds();
    }

    // The name is also the log's; a frame's child code is the number of frames before it.
    FrameId Add(const std::string& name, const std::string& parent, const Rect4f& rect, u32 styles = 0,
                Handler handler = {}) {
        // The engine keeps the node's address, so each node has its own allocation and stays put
        // when m_nodes grows.
        auto node = std::make_unique<Node>();
        node->scene = this;
        node->name = name;
        node->handler = std::move(handler);
        Node* const added = node.get();
        m_nodes.push_back(std::move(node));
        // The node is already in the list here, so handlers that run during the creation can find
        // it by name, and the first frame gets child code 1.
        added->id = FrameCreate(parent.empty() ? FRAME_ROOT : Id(parent), styles, static_cast<i32>(m_nodes.size()),
                                Proc, added);
        // A handler may have ended the frame during its creation; then there is nothing to place.
        if (FrameIsValid(added->id)) FrameSetRect(added->id, {rect.left, rect.bottom}, {rect.Width(), rect.Height()});
        return added->id;
    }
    FrameId Id(const std::string& name) const {
        // Searches from the newest, so a name used twice means the later frame. Nodes of destroyed
        // frames stay in the list and still give their old id.
        for (auto node = m_nodes.rbegin(); node != m_nodes.rend(); ++node) {
            if ((*node)->name == name) return (*node)->id;
        }
        ADD_FAILURE() << "no frame " << name;
        return 0;
    }
    // Unlike Id, this reaches every frame of that name, and an unknown name is passed over without
    // a failure.
    void On(const std::string& name, Handler handler) {
        for (const auto& node : m_nodes) {
            if (node->name == name) node->handler = handler;
        }
    }

    // Mouse and gamepad come last, so they meet the frames where this tick's layout has put them.
    // The timers take seconds: 16 ms become 0.016.
    void Tick(u32 ms = 16) {
        s_testClock += ms;
        FrameReleasePendingIds();
        FrameTimerTick(static_cast<f32>(ms) / 1000);
        FrameLayoutPass();
        MouseUpdate(s_testClock);
        GamepadUpdate(s_testClock, ms);
    }

    // What happened since the last call.
    std::string Log() {
        std::string log;
        log.swap(m_log);
        return log;
    }
    // Lasts until the scene ends, since nothing sets m_quiet back.
    void Mute() { m_quiet = true; }
    // Puts a space between words but none before the first. Tests also call it to set marks such
    // as "|" between two stages.
    void Note(const std::string& text) {
        if (!m_quiet) m_log += (m_log.empty() ? "" : " ") + text;
    }

    // ---- Input, in screen units ----
    EventMouse Mouse(u32 button, u32 flags = 0) const {
        EventMouse event;
        event.button = button;
        event.flags = flags;
        // Events carry the place as a part of the screen: 50 units become 0.05.
        event.point = {m_x / 1000, m_y / 1000};
        event.buttonState = m_buttons;
        event.modifiers = m_modifiers;
        return event;
    }
    void Move(f32 x, f32 y) {
        m_x = x;
        m_y = y;
        MouseOnMoveEvent(Mouse(EVENT_MOUSE_NO_BUTTON));
    }
    void Press(u32 button = 0, u32 flags = 0) {
        // The state changes before the event is built, so a press of button 1 already reports bit
        // 2 in buttonState, and the matching release no longer does.
        m_buttons |= 1u << button;
        MouseOnDownEvent(Mouse(button, flags));
    }
    void Release(u32 button = 0) {
        m_buttons &= ~(1u << button);
        MouseOnUpEvent(Mouse(button));
    }
    // The move comes first, so a frame hears that it is hovered before it hears the press.
    void Click(f32 x, f32 y, u32 button = 0) {
        Move(x, y);
        Press(button);
        Release(button);
    }
    void Wheel(f32 amount) {
        EventMouse event = Mouse(0);
        event.wheel = amount;
        MouseOnWheelEvent(event);
    }
    void KeyDown(u32 key, bool repeat = false, char16_t sign = 0) {
        // Kept for the destructor, which lets go of every key listed here. KeyUp removes nothing,
        // so a key that the test released gets a second key-up at the end.
        m_keys.push_back(key);
        KeyOnDownEvent({key, repeat, m_modifiers, sign});
    }
    void KeyUp(u32 key) { KeyOnUpEvent({key, 0, m_modifiers}); }
    void Char(char16_t character, bool repeat = false) { KeyOnCharEvent({character, repeat, m_modifiers}); }
    void SetModifiers(u32 modifiers) { m_modifiers = modifiers; }
    // Only builds the event; the test passes it to the engine itself.
    EventTouch Touch(u32 touch, f32 x, f32 y) const { return {touch, {x / 1000, y / 1000}, 0, 0}; }

private:
    // Lives as long as the scene, even when its frame is gone, because the engine holds a plain
    // pointer to it.
    struct Node {
        CFrameScene* scene;
        std::string name;
        FrameId id = 0;
        Handler handler;
    };

    static u32 Proc(const FrameHdr* hdr, const void* msg, void* out) {
        if (!hdr->frameId) return 0;
        // The creation message stores the node as the frame's parameter, and the later messages
        // read it from there.
        if (hdr->msgId == FRAME_MSG_CREATE)
            *hdr->param = static_cast<const FrameMsgCreate*>(msg)->createParam.As<Node>();
        Node* const node = static_cast<Node*>(*hdr->param);
        // Set before FrameCreate returns to Add, so that Id already works in a handler that runs
        // during the creation.
        node->id = hdr->frameId;
        node->scene->Note(*node, hdr->msgId, msg);
        const Handler handler = node->handler;  // it may end the node's frame or set another one
        if (handler) handler(*hdr, msg, out);
        return FrameDefProc(hdr, msg, out);
    }

    void Note(const Node& node, u32 msgId, const void* msg) {
        const std::string text = Describe(msgId, msg);
        // An empty text stands for a message that the log leaves out.
        if (!text.empty()) Note(node.name + "." + text);
    }

    static std::string Describe(u32 msgId, const void* msg) {
        // The same pointer is read in several ways here. Only the case for the message at hand
        // knows which one fits, so use the others nowhere else.
        const std::string sign = FrameParam(msg).Value() ? "+" : "-";
        const auto* mouse = static_cast<const FrameMsgMouse*>(msg);
        const auto* drag = static_cast<const FrameMsgDrag*>(msg);
        const auto* key = static_cast<const FrameMsgKey*>(msg);
        const auto* touch = static_cast<const FrameMsgTouch*>(msg);
        switch (msgId) {
            case FRAME_MSG_ACTIVATE:
                return "active" + sign;
            case FRAME_MSG_CHAR:
                return "char" + std::string(1, static_cast<char>(key->key));
            case FRAME_MSG_DESTROY:
                return "destroy";
            case FRAME_MSG_FOCUS:
                return "focus" + sign;
            case FRAME_MSG_KEY_DOWN:
                return "key" + std::to_string(key->key) + (key->repeat ? "r" : "");
            case FRAME_MSG_KEY_UP:
                return "keyup" + std::to_string(key->key);
            case FRAME_MSG_MOUSE_DOWN:
                return "down" + std::to_string(mouse->button);
            case FRAME_MSG_MOUSE_UP:
                return "up" + std::to_string(mouse->button) + (mouse->inside ? "" : "out");
            case FRAME_MSG_MOUSE_MOVE:
                // Moves without a pressed button are left out, or each of them would fill the log.
                return mouse->buttonState ? mouse->inside ? "drag" : "dragout" : "";
            case FRAME_MSG_MOUSE_DELTA:
                return "delta";
            case FRAME_MSG_MOUSE_HOVER:
                return "hover" + sign;
            case FRAME_MSG_MOUSE_WHEEL:
                return "wheel" + std::to_string(static_cast<int>(mouse->amount));
            case FRAME_MSG_SCROLL:
                return "scroll";
            case FRAME_MSG_DRAG_END:
                return "end" + std::to_string(drag->accept.Value());
            case FRAME_MSG_DRAG_MOVE:
                return "source" + std::to_string(drag->accept.Value());
            case FRAME_MSG_DROP:
                return "drop";
            case FRAME_MSG_DRAG_HOVER:
                return "target" + sign;
            case FRAME_MSG_DRAG_OVER:
                return "over";
            case FRAME_MSG_TOUCH_UP:
                return "touchup" + std::to_string(touch->touch);
            case FRAME_MSG_TOUCH_DOWN:
                return "touch" + std::to_string(touch->touch);
            case FRAME_MSG_TOUCH_MOVE:
                return "touchmove" + std::to_string(touch->touch) + (touch->value ? "" : "out");
            case FRAME_MSG_TOUCH_CANCEL:
                return "touchcancel" + std::to_string(touch->touch);
            case FRAME_MSG_MOVE_BEGIN:
                return "movebegin";
            case FRAME_MSG_MOVE_END:
                return "moveend";
            case FRAME_MSG_SIZE_BEGIN:
                return "sizebegin";
            case FRAME_MSG_SIZE_END:
                return "sizeend";
            default:
                return "";
        }
    }

    std::vector<std::unique_ptr<Node>> m_nodes;
    FrameId m_root = 0;
    std::string m_log;
    bool m_quiet = false;
    f32 m_x = 0, m_y = 0;
    u32 m_buttons = 0;
    u32 m_modifiers = 0;
    std::vector<u32> m_keys;
};

// An input case: what is on the screen, what the player does, who hears of it.
struct FrameCase {
    const char* name;
    std::function<void(CFrameScene&)> scene;
    std::function<void(CFrameScene&)> play;
    const char* log;
};

// The tick and the first Log throw away what the setup caused, so a case's text begins with what
// play does. The order of the words counts as much as the words.
inline void RunFrameCases(std::span<const FrameCase> cases) {
    for (const FrameCase& test : cases) {
        SCOPED_TRACE(test.name);
        CFrameScene scene;
        test.scene(scene);
        scene.Tick();
        scene.Log();
        test.play(scene);
        EXPECT_EQ(scene.Log(), test.log);
    }
}
