#pragma once
#include "Frame/Controls/CtlLayout.h"
#include "Frame/FrController.h"

// A frame class written as a C++ class: one object per frame, which lives as long.
// The handlers are those of CFrameController; its destructor stands for OnFrameDestroy. The
// object's layout places the children that OnBuildLayout names.
//
//   class CtlClock : public CtlInstance<CtlClock> {
//       void OnFrameCreate(FrameParam) override { FrameSetTimer(m_frameId, 0, 1); }
//       void OnFrameTimer(const FrameMsgTimer&) override { ... }
//   };
//   FrameCreate(parentId, 0, childCode, CtlClock::FrameProc);
//
// A class that names a base or adds styles answers FRAME_MSG_CLASS_CREATE in a procedure of its own, which hands all
// other messages to FrameProc.

class CtlInstanceBase : public CFrameController {
protected:
    virtual void OnBuildLayout(Ui::CLayout&) {}                                      // once, after OnFrameCreate
    virtual void OnFrameMsg(const FrameHdr*, const void* /*msg*/, void* /*out*/) {}  // from FRAME_MSG_EX up

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        m_layout.Arrange({0, 0, layout.size.width, layout.size.height});
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const Size2f size = m_layout.Measure(measure.maxSize);
        if (size.width || size.height) *measure.size = size;
    }

    Ui::CLayout m_layout;

    void Create(FrameId frameId, const void* msg) {
        m_frameId = frameId;
        m_layout.SetFrame(frameId);
        OnFrameCreate(static_cast<const FrameMsgCreate*>(msg)->createParam);
        OnBuildLayout(m_layout);
    }
};

template <class T>
class CtlInstance : public CtlInstanceBase {
public:
    static T* Ptr(const FrameHdr* hdr) {
        ASSERT(hdr->param);
        ASSERT(*hdr->param);
        return static_cast<T*>(*hdr->param);
    }

    static u32 FrameProc(const FrameHdr* hdr, const void* msg, void* out) {
        switch (hdr->msgId) {
            case FRAME_MSG_CLASS_CREATE:
            case FRAME_MSG_CLASS_REGISTER:
            case FRAME_MSG_CLASS_UNREGISTER:
                return FrameDefProc(hdr, msg, out);
            case FRAME_MSG_CREATE: {
                ASSERT(!*hdr->param);
                T* object = new T;
                *hdr->param = object;
                object->Create(hdr->frameId, msg);
                return FrameDefProc(hdr, msg, out);
            }
            case FRAME_MSG_DESTROY: {
                T* object = Ptr(hdr);
                *hdr->param = nullptr;  // what its destructor sends here goes to the classes below
                delete object;
                return FrameDefProc(hdr, msg, out);
            }
        }
        T* object = static_cast<T*>(*hdr->param);
        if (object && hdr->msgId < FRAME_MSG_EX) return object->Dispatch(hdr, msg, out);
        if (object) static_cast<CtlInstance*>(object)->OnFrameMsg(hdr, msg, out);
        return FrameDefProc(hdr, msg, out);
    }
};
