/*
 * Draws a rectangle of a texture in a frame and keeps track of where the whole image lies, so that
 * points can be converted between frame and image. The free functions wrap their arguments in a
 * record and send it as a message to the CImg behind the frame. CtlImgSetProps takes over an
 * image, OnMeasure derives the wanted size from it, and CtlImgDraw picks the shown part by style
 * and stores m_rect. The conversions read that rectangle, so they reflect the last drawing, not a
 * later change of image or size.
 */
#include "Frame/Controls/CtlImg.h"

#include "Base/Math.h"
#include "Frame/Controls/CtlInternal.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"

namespace {

class CImg {
public:
    CImg(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_styles(hdr->styles) {}
    // Closes the control's own handle, the duplicate made in CtlImgSetProps; the caller's handle
    // isn't touched.
    ~CImg() { HandleCloseSafe(m_image.material); }

    void OnCreate(FrameParam createParam) {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        // Without a parameter the image stays zeroed: the null material draws nothing and the zero
        // size leaves the measured size alone.
        if (createParam) CtlImgSetProps(*createParam.As<const CtlImgImage>());
    }

    u32 OnMsg(const FrameHdr* hdr, const void* msg, void*) {
        switch (hdr->msgId) {
            case FRAME_MSG_DRAW:
                CtlImgDraw(*static_cast<const FrameMsgDraw*>(msg));
                break;
            case FRAME_MSG_MEASURE:
                OnMeasure(*static_cast<const FrameMsgMeasure*>(msg));
                break;
            case FRAME_MSG_MOUSE_HOVER:
                FrameNotify(m_frameId, CTL_IMG_NOTIFY_HOVER, FrameParam(msg).Value());
                break;
            case FRAME_MSG_MOUSE_DOWN:
                FrameNotify(m_frameId, CTL_IMG_NOTIFY_MOUSE_DOWN, msg);
                break;
            case FRAME_MSG_DRAG_END:
                FrameNotify(m_frameId, CTL_IMG_NOTIFY_DRAG_END, msg);
                break;
            // y runs down in the image and up in the frame, hence the subtraction from the top.
            // With m_rect from 10 to 110 across and from 20 to 70 upwards, the image point {0.25,
            // 0.5} becomes {35, 45}.
            case CTL_IMG_MSG_TO_FRAME: {
                const auto& query = *static_cast<const CtlImgPoint*>(msg);
                ASSERT(MathRectIsValid(m_rect));
                *query.result = {m_rect.left + query.point.x * m_rect.Width(),
                                 m_rect.top - query.point.y * m_rect.Height()};
                break;
            }
            case CTL_IMG_MSG_TO_IMAGE: {
                const auto& query = *static_cast<const CtlImgPoint*>(msg);
                ASSERT(MathRectIsValid(m_rect));
                *query.result = {};
                // An empty rectangle would mean a division by zero, so the answer stays {0, 0}.
                // For a cropped image m_rect reaches beyond the frame, and points in the frame
                // give fractions of the whole image, not of the visible part.
                if (!MathRectIsEmpty(m_rect))
                    *query.result = {(query.point.x - m_rect.left) / m_rect.Width(),
                                     (m_rect.top - query.point.y) / m_rect.Height()};
                break;
            }
            case CTL_IMG_MSG_SET_IMAGE:
                CtlImgSetProps(*static_cast<const CtlImgImage*>(msg));
                break;
            // Replaces the whole list. The transforms act on the texture alone, so a redraw is
            // enough and the size stays valid.
            case CTL_IMG_MSG_SET_TEX_TRANSFORMS: {
                const auto& list = *static_cast<const CtlImgTexTransforms*>(msg);
                m_transforms.Assign(list.transforms, list.count);
                FrameInvalidate(m_frameId);
                break;
            }
            default:
                break;
        }
        return 0;  // no classes below
    }

private:
    // The new material is duplicated before the old handle is closed. In the other order, setting
    // the material that is already shown could release it in between. The caller keeps its own
    // handle.
    void CtlImgSetProps(const CtlImgImage& image) {
        const HGrMaterial old = m_image.material;
        m_image = image;
        if (image.material) m_image.material = HandleDuplicate(image.material);
        HandleCloseSafe(old);
        FrameInvalidate(m_frameId);
        FrameInvalidateSize(m_frameId);
    }

    // Scaled down to fit, but never up.
    void OnMeasure(const FrameMsgMeasure& measure) const {
        const auto [width, height] = m_image.imageSize;
        // An image without a size has no wish: the size in the message stays as it came, and the
        // divisions below never see a zero.
        if (width <= 0 || height <= 0) return;
        // An image of 200 by 100 with room for 100 by 80 gets the smallest of 1, 0.5 and 0.8, so
        // 100 by 50. One factor for both sides keeps its shape.
        const f32 scale = std::min({1.0f, measure.maxSize.width / width, measure.maxSize.height / height});
        *measure.size = {width * scale, height * scale};
    }

    void CtlImgDraw(const FrameMsgDraw& draw) {
        // Leaves before m_rect is set, so the conversions go on using the rectangle of the last
        // real drawing.
        if (!m_image.material || !CtlIsLayer(draw, FRAME_IMAGE_LAYER)) return;
        const auto [width, height] = draw.size;
        // Without a style this is final: the image is stretched over the client area.
        Rect4f quad = m_rect = draw.clientRect;
        Size2f texSize = m_image.texSize;
        Coord2f texOrigin = m_image.texOrigin;
        // How much wider than the frame the image is.
        const f32 ratio = m_image.imageSize.width * height / (m_image.imageSize.height * width);
        // A side of zero in the image or the frame makes the ratio zero, infinite or not a number.
        // The negated comparison catches the last as well, and the image is simply stretched.
        if (!(ratio > 0) || std::isinf(ratio)) {
            // Nothing to keep in shape.
        } else if (m_styles & (CTL_IMG_STYLE_FILL | CTL_IMG_STYLE_FILL_ORIGIN)) {
            // An image of 200 by 100 in a frame of 100 by 100 has ratio 2: half its width and all
            // its height are seen, and the whole image would cover 200 by 100 frame units. The
            // quad keeps the frame's size; only the texture rectangle shrinks.
            const Size2f crop{std::min(1 / ratio, 1.0f), std::min(ratio, 1.0f)};  // the part that is seen
            const Size2f whole{width / crop.width, height / crop.height};
            texSize = {texSize.width * crop.width, texSize.height * crop.height};
            Coord2f hidden;  // at the left and at the top
            // Centring moves the texture origin by half of what was cut off, and m_rect by the
            // same share in frame units. In the example 50 units are hidden at the left, a quarter
            // of the image. If both fill styles are set, this one decides.
            if (m_styles & CTL_IMG_STYLE_FILL) {
                hidden = {(whole.width - width) / 2, (whole.height - height) / 2};
                texOrigin = texOrigin + Coord2f{(m_image.texSize.width - texSize.width) / 2,
                                                (m_image.texSize.height - texSize.height) / 2};
            }
            // In the example m_rect runs from -50 to 150, so the frame's left edge converts to the
            // image fraction 50 / 200 = 0.25.
            m_rect.left = -hidden.x;
            m_rect.right = whole.width - hidden.x;
            m_rect.top = height + hidden.y;
            m_rect.bottom = m_rect.top - whole.height;
        } else if (m_styles & CTL_IMG_STYLE_FIT) {
            // Here the quad shrinks and the texture rectangle stays whole. The same image of 200
            // by 100 becomes 100 by 50, with 25 units free above and below.
            const Size2f size{width * std::min(ratio, 1.0f), height * std::min(1 / ratio, 1.0f)};
            const Coord2f corner{(width - size.width) / 2, (height - size.height) / 2};
            quad = m_rect = {corner.x, corner.y, corner.x + size.width, corner.y + size.height};
        }
        HGrModel model;
        // Returns a handle to the new model, which is needed just long enough to set the texture
        // transforms and is closed afterwards.
        FrameAddMaterialQuad(m_frameId, quad, m_image.material, texSize, texOrigin, FRAME_IMAGE_LAYER, &model);
        CtlImgApplyTextureTransforms(model);
        HandleClose(model);
    }

    void CtlImgApplyTextureTransforms(HGrModel model) const {
        for (const CtlImgTexTransform& transform : m_transforms) {
            // The axes are multiplied onto the current texture transform, so without this reset
            // each entry would build on the one before.
            GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
            GrTransformMultAxes(GR_TRANSFORM_TEXTURE, transform.xRow, transform.yRow, transform.zRow);
            GrModelSetTextureTransform(model, transform.index);
        }
    }

    const FrameId m_frameId;
    const u32 m_styles;
    // Its material is the control's own duplicate, or null; the other fields are plain copies.
    CtlImgImage m_image{};
    Rect4f m_rect;  // of the whole image, cropped parts included, when it was last drawn
    TArray<CtlImgTexTransform> m_transforms;
};

}  // namespace

u32 CtlImgProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CImg, nullptr>(hdr, msg, out);
}

Coord2f CtlImgToFrame(FrameId frameId, Coord2f imagePoint) {
    Coord2f result;
    const CtlImgPoint query{imagePoint, &result};
    FrameSendMsg(frameId, CTL_IMG_MSG_TO_FRAME, &query);
    return result;
}
Coord2f CtlImgToImage(FrameId frameId, Coord2f framePoint) {
    Coord2f result;
    const CtlImgPoint query{framePoint, &result};
    FrameSendMsg(frameId, CTL_IMG_MSG_TO_IMAGE, &query);
    return result;
}
void CtlImgSetImage(FrameId frameId, HGrMaterial material, Size2f imageSize, Size2f texSize, Coord2f texOrigin) {
    // The record's order differs from the parameters': imageSize comes last here. Three of the
    // fields are plain pairs of numbers, so check the order when changing either side.
    const CtlImgImage image{material, texSize, texOrigin, imageSize};
    FrameSendMsg(frameId, CTL_IMG_MSG_SET_IMAGE, &image);
}
// Replaces the transforms set before; an empty span leaves none to apply at the next drawing.
void CtlImgSetTexTransforms(FrameId frameId, std::span<const CtlImgTexTransform> transforms) {
    const CtlImgTexTransforms list{static_cast<u32>(transforms.size()), transforms.data()};
    FrameSendMsg(frameId, CTL_IMG_MSG_SET_TEX_TRANSFORMS, &list);
}
