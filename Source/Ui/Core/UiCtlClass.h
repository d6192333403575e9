#pragma once
#include "Ui/Core/UiCtlInstance.h"

// The procedure of a controller that needs more than UiCtlInstanceProc. It has any of these:
//
//   static constexpr FrameMsgProc BASE = UiCtlTipProc;         // the class below
//   static void Register();                                    // what all its frames share; both or none
//   static void Unregister();
//   bool OnMessage(u32 msgId, const void* msg, void* out);     // sees all first; true: the message is done with

template <class T>
u32 UiCtlClassProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            if constexpr (requires { T::BASE; }) *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = T::BASE;
            return 0;
        case FRAME_MSG_CLASS_REGISTER:
            if constexpr (requires { T::Register(); }) T::Register();
            return 0;
        case FRAME_MSG_CLASS_UNREGISTER:
            if constexpr (requires { T::Register(); }) T::Unregister();
            return 0;
    }
    if constexpr (requires { &T::OnMessage; }) {
        if (hdr->param && *hdr->param && UiCtlInstancePtr<T>(hdr)->OnMessage(hdr->msgId, msg, out)) return 0;
    }
    return UiCtlInstanceProc<T>(hdr, msg, out);
}

template <class T>
const T& UiMsgAs(const void* msg) {
    ASSERT(msg);
    return *static_cast<const T*>(msg);
}

// A child that only shows something: the mouse passes through it.
inline FrameId UiCreatePassive(FrameId parentId, u32 styles, i32 childCode, FrameMsgProc proc,
                               FrameParam createParam = {}, i32 layer = 0) {
    const FrameId frameId = FrameCreate(parentId, styles, childCode, proc, createParam);
    FrameSetLayer(frameId, layer);
    FrameSetMouseFlags(frameId, 0, FRAME_ALL_FLAGS);
    return frameId;
}

inline void UiDestroyChild(FrameId parentId, i32 childCode) {  // if it is there
    if (const FrameId childId = FrameGetChild(parentId, childCode)) FrameDestroy(childId);
}

inline bool UiIsClick(const FrameMsgMouse& mouse) {  // a press of the left button
    return mouse.button == 0 && mouse.buttonState;
}
