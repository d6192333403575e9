/*
 * Shows one image out of an image list in a frame, and reports hovering, mouse presses and the end
 * of a drag to the owner. The control holds a duplicate of the list's handle from SetImage until
 * the next one or its destruction. An image is drawn and measured only when both a list and an
 * index are set. Every message also goes on to FrameDefProc.
 */
#include "Frame/Controls/CtlImageList.h"

#include "Frame/Controls/CtlInternal.h"

namespace {

class CImageList {
public:
    CImageList(const FrameHdr* hdr) : m_frameId(hdr->frameId) {}
    ~CImageList() { HandleCloseSafe(m_imageList); }

    void OnCreate(FrameParam createParam) {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        if (createParam) SetImage(*createParam.As<const CtlImageListImage>());
    }

    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
        switch (hdr->msgId) {
            case FRAME_MSG_DRAW: {
                const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
                if (HasImage() && CtlIsLayer(draw, FRAME_IMAGE_LAYER))
                    FrameAddImage(m_frameId, draw.clientRect, m_imageList, m_imageIndex, FRAME_IMAGE_LAYER);
                break;
            }
            case FRAME_MSG_MEASURE:
                if (HasImage())
                    *static_cast<const FrameMsgMeasure*>(msg)->size = FrameImageListGetImageDims(m_imageList);
                break;
            case FRAME_MSG_MOUSE_HOVER:
                FrameNotify(hdr->frameId, CTL_IMAGE_LIST_NOTIFY_HOVER, FrameParam(msg).Value());
                break;
            case FRAME_MSG_MOUSE_DOWN:
                FrameNotify(hdr->frameId, CTL_IMAGE_LIST_NOTIFY_MOUSE_DOWN, msg);
                break;
            case FRAME_MSG_DRAG_END:
                FrameNotify(hdr->frameId, CTL_IMAGE_LIST_NOTIFY_DRAG_END, msg);
                break;
            case CTL_IMAGE_LIST_MSG_GET_IMAGE: {
                // The answer carries a duplicate instead of the control's own handle, so it
                // outlasts a later SetImage or the end of the control. Without a list the handle
                // is empty.
                auto* image = static_cast<CtlImageListImage*>(out);
                ASSERT(image);
                *image = {m_imageList ? HandleDuplicate(m_imageList) : HFrameImageList{}, m_imageIndex};
                break;
            }
            case CTL_IMAGE_LIST_MSG_GET_IMAGE_INDEX:
                *static_cast<u32*>(out) = m_imageIndex;
                break;
            // A list must have been set before, or there is nothing to index. The default index of
            // CtlImageListImage takes the image away but keeps the list.
            case CTL_IMAGE_LIST_MSG_SET_IMAGE_INDEX:
                ASSERT(m_imageList);
                m_imageIndex = FrameParam(msg).Value();
                Redraw();
                break;
            case CTL_IMAGE_LIST_MSG_SET_IMAGE:
                SetImage(*static_cast<const CtlImageListImage*>(msg));
                break;
            default:
                break;
        }
        return FrameDefProc(hdr, msg, out);
    }

private:
    bool HasImage() const { return m_imageList && m_imageIndex != CtlImageListImage{}.imageIndex; }
    // Layers are named by a bit mask here, so a layer number of 2 would become 4.
    void Redraw() { FrameInvalidateLayers(m_frameId, 1 << FRAME_IMAGE_LAYER); }

    void SetImage(const CtlImageListImage& image) {
        ASSERT(image.imageList);
        // The new handle is duplicated before the old one is closed, so setting the same list
        // again works.
        HandleCloseSafe(std::exchange(m_imageList, HandleDuplicate(image.imageList)));
        m_imageIndex = image.imageIndex;
        Redraw();
        // Another list may have other dimensions, so a redraw alone isn't enough.
        FrameInvalidateSize(m_frameId);
    }

    const FrameId m_frameId;
    HFrameImageList m_imageList;
    u32 m_imageIndex = CtlImageListImage{}.imageIndex;
};

}  // namespace

u32 CtlImageListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CImageList, nullptr>(hdr, msg, out);
}

CtlImageListImage CtlImageListGetImage(FrameId frameId) {
    return CtlAsk<CtlImageListImage>(frameId, CTL_IMAGE_LIST_MSG_GET_IMAGE);
}
u32 CtlImageListGetImageIndex(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_IMAGE_LIST_MSG_GET_IMAGE_INDEX);
}
void CtlImageListSetImageIndex(FrameId frameId, u32 imageIndex) {
    FrameSendMsg(frameId, CTL_IMAGE_LIST_MSG_SET_IMAGE_INDEX, imageIndex);
}
// The control makes its own duplicate, so the caller keeps its handle and still has to close it.
void CtlImageListSetImage(FrameId frameId, HFrameImageList imageList, u32 imageIndex) {
    const CtlImageListImage image{imageList, imageIndex};
    FrameSendMsg(frameId, CTL_IMAGE_LIST_MSG_SET_IMAGE, &image);
}
