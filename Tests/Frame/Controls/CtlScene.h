/*
 * Puts controls under an owner frame, drives them with input and time, and turns what they tell
 * into a string that a test can compare. A notification goes from the control to OwnerProc, which
 * finds the scene in the frame's param and has Note append to the record; Told hands the record
 * over and empties it. Coded texts pass through static functions that reach the scene by one
 * shared pointer, so scenes are meant to live one after another.
 */
#pragma once
#include <string>
#include <utility>
#include <vector>

#include "Frame/Controls/CtlInternal.h"
#include "Frame/FrameScene.h"

// Controls on a screen of 1000 x 1000 units, and what they tell their parent. A coded text is "=" and the text; it
// stays undecoded while `m_holdsTexts` is set.
//
//   CCtlScene scene;
//   const FrameId id = scene.Make(CtlBtnProc, CTL_BTN_STYLE_TOGGLE, {0, 0, 100, 20});
//   scene.Click(50, 10);
//   EXPECT_EQ(scene.Told(), "8 7");  // of child 1; those of child 2 read "2:7"

class CCtlScene : public CFrameScene {
public:
    CCtlScene() {
        FrameSetTextDecoder({Decode, Cancel});
        s_scene = this;
        m_owner = FrameCreate(FRAME_ROOT, 0, 0, OwnerProc, this);
        FrameSetRect(m_owner, {}, {1000, 1000});
    }
    // The shared pointer goes first, so a text cancelled while the children end no longer touches
    // the scene. The children end here because the owner's param still leads to members that are
    // alive now.
    ~CCtlScene() {
        s_scene = nullptr;
        FrameDestroyChildren(m_owner);
    }

    // Codes count up from 1, and notifications of child 1 are written without a prefix. The tick
    // lays the control out before a test uses it.
    FrameId Make(FrameMsgProc proc, u32 styles, const Rect4f& rect, FrameParam createParam = {}) {
        const FrameId id = FrameCreate(m_owner, styles, ++m_count, proc, createParam);
        FrameSetRect(id, {rect.left, rect.bottom}, {rect.Width(), rect.Height()});
        Tick();
        return id;
    }

    void Tick(u32 ms = 16) {
        CFrameScene::Tick(ms);
        const f32 seconds = static_cast<f32>(ms) / 1000;
        const FrameMsgUpdate update{seconds, seconds};
        FrameBroadcast(FRAME_MSG_UPDATE, &update);
        FrameContentTick(seconds);
    }
    void Drag(f32 x, f32 y) {  // a move with the left button down
        Move(x, y);
        Tick();
    }
    void Key(u32 key, u32 modifiers = 0) {
        SetModifiers(modifiers);
        KeyDown(key);
        KeyUp(key);
        SetModifiers(0);
    }

    std::string Told() { return std::exchange(m_told, {}); }

    // Holding ends and the queue is emptied before the first callback, so a callback that asks for
    // another text is answered at once and doesn't disturb the loop. The + 1 skips the "=".
    void DeliverTexts() {
        m_holdsTexts = false;
        for (const Request& request : std::exchange(m_requests, {}))
            request.callback(request.argument, request.text.c_str() + 1);
    }

    const FrameId* m_endsOn = nullptr;  // ends this frame when it tells something
    bool m_holdsTexts = false;
    FrameId m_owner;

private:
    struct Request {
        std::u16string text;
        FrameTextCallback callback;
        void* argument;
    };
    static inline CCtlScene* s_scene;

    static void Decode(const char16_t* codedText, FrameTextCallback callback, void* argument) {
        // The text is copied, since it has to outlast this call.
        if (s_scene && s_scene->m_holdsTexts)
            s_scene->m_requests.push_back({codedText, callback, argument});
        else
            callback(argument, *codedText == u'=' ? codedText + 1 : codedText);
    }
    static void Cancel(FrameTextCallback, void* argument) {
        if (s_scene) std::erase_if(s_scene->m_requests, [=](const Request& r) { return r.argument == argument; });
    }

    static u32 OwnerProc(const FrameHdr* hdr, const void* msg, void*) {
        auto** scene = reinterpret_cast<CCtlScene**>(hdr->param);
        if (hdr->msgId == FRAME_MSG_CREATE)
            *scene = static_cast<const FrameMsgCreate*>(msg)->createParam.As<CCtlScene>();
        if (hdr->msgId == FRAME_MSG_NOTIFY) (*scene)->Note(*static_cast<const FrameMsgNotify*>(msg));
        return 0;
    }

    // Writes "7(2)" for notification 7 with value 2 from child 1, and "3:7(2)" from child 3. A
    // value of 0 is left out, and so is anything above 32 bits, which is taken for a pointer.
    void Note(const FrameMsgNotify& notify) {
        if (notify.notifyId < FRAME_NOTIFY_EX) return;
        if (!m_told.empty()) m_told += " ";
        if (notify.childCode != 1) m_told += std::to_string(notify.childCode) + ":";
        m_told += std::to_string(notify.notifyId);
        const i32 value = static_cast<i32>(notify.param.Value());
        const bool isPointer = notify.param.As<void>() > reinterpret_cast<void*>(0xFFFFFFFFull);
        if (value && !isPointer) m_told += "(" + std::to_string(value) + ")";
        if (m_endsOn && *m_endsOn == notify.frameId) FrameDestroy(notify.frameId);
    }

    std::string m_told;
    i32 m_count = 0;
    std::vector<Request> m_requests;
};

// What a player does with a control of 100 x 20 units at {0, 0}, and what its parent hears.
struct CtlCase {
    const char* name;
    u32 styles;
    // A plain function pointer, so the lambdas given here can't capture.
    void (*play)(CCtlScene& scene, FrameId id);
    const char* told;
};

inline void RunCtlCases(FrameMsgProc proc, FrameParam createParam, std::span<const CtlCase> cases) {
    for (const CtlCase& test : cases) {
        SCOPED_TRACE(test.name);
        CCtlScene scene;
        const FrameId id = scene.Make(proc, test.styles, {0, 0, 100, 20}, createParam);
        // Drops what the making told; parts that a play reads by itself are likewise missing from
        // the final comparison.
        scene.Told();
        test.play(scene, id);
        EXPECT_EQ(scene.Told(), test.told);
    }
}
