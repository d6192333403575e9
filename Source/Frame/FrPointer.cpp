/*
 * Shows a picture from a file in a frame and, in its upper right corner, an overlay that can be
 * exchanged at run time. The frame procedure owns the picture from creation to destruction, while
 * the overlay and the frame's id are shared by the whole file, so one such frame at a time is
 * provided for. The overlay can be set only once the frame exists, and it goes away with it.
 */
#include "Frame/FrPointer.h"

#include <utility>

#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"

namespace {

struct PointerPicture {
    HGrMaterial material;
    f32 overlaySize;
};

HGrMaterial s_overlay;  // null: none
FrameId s_pointerId;

// The texture handle stays the caller's, who has to close it.
HGrMaterial CreateMaterial(HGrTexture texture) {
    const u32 op = GR_TEXOP_BLEND, flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
    return GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
}

PointerPicture* Create(const GamepadPointerCreate& create) {
    const HGrTexture texture = GrTextureCreateFromFile(create.file, GR_TEXTURE_FULL_DETAIL);
    auto* picture = new PointerPicture{CreateMaterial(texture), create.overlaySize};
    HandleClose(texture);
    return picture;
}

void Draw(FrameId frameId, const PointerPicture& picture, const FrameMsgDraw& msg) {
    const auto [width, height] = msg.size;
    if (msg.layers >> FRAME_IMAGE_LAYER & 1)
        FrameAddMaterialQuad(frameId, msg.clientRect, picture.material, {1, 1}, {}, FRAME_IMAGE_LAYER);
    // With a size of {64, 64} and a side of 24 the overlay covers {40, 40, 64, 64}; y runs
    // upwards.
    const f32 side = picture.overlaySize;
    if (msg.layers >> FRAME_OVERLAY_LAYER & 1 && s_overlay)
        FrameAddMaterialQuad(frameId, {width - side, height - side, width, height}, s_overlay, {1, 1}, {},
                             FRAME_OVERLAY_LAYER);
}

}  // namespace

u32 GamepadPointerProc(const FrameHdr* hdr, const void* msg, void* out) {
    // On creation the slot is still to be filled, so the picture may be used only by the later
    // messages.
    PointerPicture* picture = hdr->param ? static_cast<PointerPicture*>(*hdr->param) : nullptr;
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            *hdr->param = Create(*static_cast<const FrameMsgCreate*>(msg)->createParam.As<GamepadPointerCreate>());
            s_pointerId = hdr->frameId;
            break;
        case FRAME_MSG_DESTROY:
            HandleClose(picture->material);
            delete picture;
            // The shared handle is emptied as it is closed, so the next pointer frame starts
            // without an overlay.
            HandleCloseSafe(std::exchange(s_overlay, {}));
            s_pointerId = 0;
            break;
        case FRAME_MSG_DRAW:
            Draw(hdr->frameId, *picture, *static_cast<const FrameMsgDraw*>(msg));
            break;
        default:
            return FrameDefProc(hdr, msg, out);
    }
    return 0;
}

void GamepadSetOverlayImage(HGrTexture texture) {
    if (!FrameIsValid(s_pointerId)) return;
    // A null texture removes the overlay. The new material is made before the old one is closed.
    HandleCloseSafe(std::exchange(s_overlay, texture ? CreateMaterial(texture) : HGrMaterial{}));
    // The picture's own layer is unchanged and need not be built again.
    FrameInvalidateLayers(s_pointerId, 1 << FRAME_OVERLAY_LAYER);
}
