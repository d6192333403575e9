/*
 * Builds a flat material from a single colour when the frame is created and draws it over the
 * client rectangle on the selection layer.
 */
#include "Windows/Hud/GmOverlay.h"

#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Ui/Core/UiCtl.h"

namespace {

class COverlay : public CUiCtl {
public:
    // The material is held as long as the control, since each draw uses it.
    ~COverlay() override { HandleClose(m_material); }

private:
    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        const HGrTexture texture = GrBuildColorTexture(*createParam.As<const GrColor>());
        const u32 op = GR_TEXOP_BLEND, flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
        m_material = GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
        // The texture handle serves only to build the material, so it is given back here.
        HandleClose(texture);
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (draw.layers & 1 << FRAME_SELECTION_LAYER)
            FrameAddMaterialQuad(m_frameId, draw.clientRect, m_material, {1, 1}, {}, FRAME_SELECTION_LAYER);
    }

    HGrMaterial m_material;
};

}  // namespace

u32 GmOverlayProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<COverlay>(hdr, msg, out);
}
