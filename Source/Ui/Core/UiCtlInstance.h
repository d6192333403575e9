#pragma once
#include "Frame/FrController.h"

// The controller of a frame of the game's interface: one object for each frame, made on message 9 and
// deleted on message 11, with one handler for each engine message. A handler never stops a message: the
// classes below get it, too. Classes keep their own messages in a procedure of their own:
//
//   class CClock : public CUiCtlInstance {
//   public:
//       static u32 FrameProc(const FrameHdr* hdr, const void* msg, void* out);
//       void OnFrameCreate(FrameParam) override { FrameSetTimer(m_frameId, 0, 1); }
//       void OnFrameTimer(const FrameMsgTimer&) override { ... }
//   };
//
//   u32 CClock::FrameProc(const FrameHdr* hdr, const void* msg, void* out) {
//       switch (hdr->msgId) {
//           case FRAME_MSG_CLASS_CREATE:  // names its base and adds styles: there is no object yet
//               *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlBtnProc;
//               return 0;
//           case CLOCK_MSG_SET:
//               UiCtlInstancePtr<CClock>(hdr)->Set(FrameParam(msg).Value());
//               return 0;
//       }
//       return UiCtlInstanceProc<CClock>(hdr, msg, out);
//   }
//
// A class without messages of its own passes UiCtlInstanceProc<CClock> to FrameCreate.

class CUiCtlInstance : public CFrameController {};

template <class T>
T* UiCtlInstancePtr(const FrameHdr* hdr) {
    ASSERT(hdr->param);
    T* ptr = static_cast<T*>(*hdr->param);
    ASSERT(ptr);
    return ptr;
}

template <class T>
u32 UiCtlInstanceProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CREATE) {
        ASSERT(!*hdr->param);
        T* object = new T;
        *hdr->param = object;
        object->SetFrame(hdr->frameId);
    }
    // Before its creation and after its destruction the frame may still be one of the classes below.
    if (!hdr->param || !*hdr->param) return FrameDefProc(hdr, msg, out);
    const u32 result = UiCtlInstancePtr<T>(hdr)->Dispatch(hdr, msg, out);
    if (hdr->msgId == FRAME_MSG_DESTROY) {
        T* object = UiCtlInstancePtr<T>(hdr);
        *hdr->param = nullptr;
        delete object;
    }
    return result;
}
