#include "Ui/Core/UiMapPicture.h"

#include "Download/DnApi.h"
#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlText.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Text/ConstFile.h"
#include "Text/ConstFont.h"
#include "Text/ConstMission.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiCtl.h"

namespace {

class CUiMapPicture : public CUiCtl {
public:
    void SetMap(u32 mapId) const {
        const HGrMaterial material = UiMapPictureMaterial(ConstMissionGetData(mapId).picture);
        CtlImgSetImage(Child(CHILD_IMAGE), material, {256, 256}, {1, 1}, {});
        HandleClose(material);
    }

private:
    enum EChild : i32 { CHILD_IMAGE = 0, CHILD_CAPTION = 1 };

    void OnFrameCreate(FrameParam createParam) override {
        const FrameId imageId = FrameCreate(m_frameId, FRAME_STYLE_FILL, CHILD_IMAGE, CtlImgProc);
        FrameSetLayer(imageId, 1);
        if (!FrameTestStyles(m_frameId, UI_MAP_PICTURE_STYLE_NO_FRAME)) FrameSubclass(imageId, UiCtlPanelProc);
        if (!FrameTestStyles(m_frameId, UI_MAP_PICTURE_STYLE_NO_CAPTION)) {
            constexpr GrColor COLOR = 0xFFE6E6E6;
            constexpr u32 STYLES =
                CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_CENTER | FRAME_STYLE_FILL;
            const FrameId id = FrameCreate(m_frameId, STYLES, CHILD_CAPTION, CtlTextProc, TextEncodeId(691));
            FrameSetTextStyle(id, TEXT_STYLE_HEADER_2);
            CtlTextSetColor(id, &COLOR);
        }
        if (createParam.Value() != MISSIONS) SetMap(createParam.Value());
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const f32 side = std::min(measure.maxSize.width, measure.maxSize.height);
        *measure.size = {side, side};
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MAP_PICTURE_MSG_SET, &CUiMapPicture::SetMap>()};
};

}  // namespace

u32 UiMapPictureProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiMapPicture>(hdr, msg, out);
}

HGrMaterial UiMapPictureMaterial(u32 fileId) {
    if (!fileId) return GrBuildColorMaterial(0xFFFF00FF, GR_MATERIAL_FLAT, 0);
    DownloadRequest({&fileId, 1}, DOWNLOAD_FLAG_HIGH_PRIORITY);
    const HGrTexture texture = GrTextureCreateFromFile(ConstFileName(fileId), 0);
    const u32 op = GR_TEXOP_BLEND, flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
    const HGrMaterial material =
        GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
    HandleClose(texture);
    return material;
}
