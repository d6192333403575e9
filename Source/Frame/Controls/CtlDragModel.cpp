/*
 * Keeps one model for a frame and adds it whenever the box layer is drawn; the model comes with
 * the create parameter or a later message and stays until it is replaced or the object ends.
 */
#include "Frame/Controls/CtlDragModel.h"

#include "Frame/Controls/CtlInternal.h"

namespace {

class CDragModel {
public:
    CDragModel(const FrameHdr* hdr) : m_frameId(hdr->frameId) {}
    ~CDragModel() { HandleCloseSafe(m_model); }

    void OnCreate(FrameParam createParam) {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        if (createParam) SetModel(*createParam.As<const HGrModel>());
    }
    u32 OnMsg(const FrameHdr* hdr, const void* msg, void*) {
        if (hdr->msgId == CTL_DRAG_MODEL_MSG_SET_MODEL) {
            // Both a null message and a null handle take the model away.
            SetModel(msg ? *static_cast<const HGrModel*>(msg) : HGrModel{});
        } else if (hdr->msgId == FRAME_MSG_DRAW && m_model &&
                   CtlIsLayer(*static_cast<const FrameMsgDraw*>(msg), FRAME_BOX_LAYER)) {
            FrameAddModels(m_frameId, {&m_model, 1}, FRAME_BOX_LAYER);
        }
        return 0;
    }

private:
    void SetModel(HGrModel model) {
        const HGrModel old = m_model;
        // Duplicated before the old handle is closed, so setting the model that is already held
        // keeps it alive. The caller's handle stays its own.
        m_model = model ? HandleDuplicate(model) : model;
        HandleCloseSafe(old);
        FrameInvalidate(m_frameId);
    }

    const FrameId m_frameId;
    HGrModel m_model;
};

}  // namespace

u32 CtlDragModelProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CDragModel, nullptr>(hdr, msg, out);
}

void CtlDragModelSetModel(FrameId frameId, HGrModel model) {
    FrameSendMsg(frameId, CTL_DRAG_MODEL_MSG_SET_MODEL, &model);
}
