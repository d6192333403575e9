#include "Ui/Core/UiTabard.h"

#include <algorithm>
#include <list>
#include <optional>
#include <utility>

#include "Game/Guild/GuildCli.h"
#include "Game/UiMsg.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "View/CpsApi.h"

namespace {

struct TabardKey {
    u32 teamColorId;
    u32 styles;
    std::optional<GuildTabard> tabard;
    bool operator==(const TabardKey&) const = default;
};

struct Picture {
    TabardKey key;
    u32 m_refCount = 0;
    HGrMaterial material{};  // once it has been drawn
};
std::list<Picture> s_pictures;

Picture* TabardCacheAcquire(const TabardKey& key) {
    auto found = std::ranges::find(s_pictures, key, &Picture::key);
    if (found == s_pictures.end()) found = s_pictures.insert(found, {key});
    ++found->m_refCount;
    return &*found;
}

void TabardCacheRelease(Picture* picture) {
    if (!picture) return;
    ASSERT(picture->m_refCount);
    if (--picture->m_refCount) return;
    HandleCloseSafe(picture->material);
    s_pictures.remove_if([picture](const Picture& other) { return &other == picture; });
}

constexpr u32 TEXTURE_FLAGS[] = {GR_TEXFLAG_TRANSFORM, GR_TEXFLAG_TRANSFORM};
constexpr u32 LAYER_OPS[] = {GR_TEXOP_BLEND, GR_TEXOP_MODULATE};

HGrMaterial CreateLayers(std::span<const HGrTexture> textures) {
    return GrMaterialCreate(static_cast<u32>(textures.size()), textures.data(), LAYER_OPS, TEXTURE_FLAGS, nullptr,
                            nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
}

// In one pass if the device can, so that nothing beside the cape is shaded.
HGrMaterial CreateWithFolds(HGrTexture cape) {
    constexpr u32 FILE_FOLDS = 107270;
    constexpr u32 STAGES = 2, ARGUMENTS[] = {GR_STAGE_TEXTURE, GR_STAGE_TEXTURE},
                  OPS[] = {GR_TEXOP_LOAD, GR_TEXOP_MODULATE};
    constexpr i32 FIRST[STAGES] = {};  // set of coordinates, and transform
    const HGrTexture textures[] = {cape, GrTextureCreateFromFile(ConstFileName(FILE_FOLDS), GR_TEXTURE_FULL_DETAIL)};
    HGrMaterial material = GrMaterialCreateStages(1, LAYER_OPS, &STAGES, STAGES, ARGUMENTS, textures, OPS, OPS,
                                                  TEXTURE_FLAGS, FIRST, FIRST, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
    if (!GrDeviceValidateMaterial({}, material)) HandleClose(std::exchange(material, CreateLayers(textures)));
    HandleClose(textures[1]);
    return material;
}

HGrMaterial Paint(const TabardKey& key) {
    const u32 resolution = key.styles & UI_TABARD_STYLE_COMPACT ? CPS_RESOLUTION_HALF : CPS_RESOLUTION_FULL;
    const HGrTexture cape = CpsCreateTabardTexture(resolution);
    CpsPaintTabard(cape, resolution, key.teamColorId, key.tabard ? &*key.tabard : nullptr);
    GrTextureUnpack(cape, true);
    const HGrMaterial material = key.styles & UI_TABARD_STYLE_FOLDS ? CreateWithFolds(cape) : CreateLayers({&cape, 1});
    ASSERT(material);
    HandleClose(cape);
    return material;
}

class CUiTabard : public CUiCtl {
public:
    void Set(const UiTabardRequest& request) {
        TabardKey key{
            request.teamColorId, FrameTestStyles(m_frameId, UI_TABARD_STYLE_COMPACT | UI_TABARD_STYLE_FOLDS), {}};
        if (request.tabard) key.tabard = *request.tabard;
        TabardCacheRelease(std::exchange(m_picture, key.teamColorId || key.tabard ? TabardCacheAcquire(key) : nullptr));
        Redraw();
    }
    void OnGuild() {  // it has another name or cape
        if (FrameTestStyles(m_frameId, UI_TABARD_STYLE_OWN_GUILD)) ShowOwn();
    }
    void ShowOwn() {
        if (const GuildTabard* const tabard = GuildCliGetTabard(0)) Set({0, tabard});
    }

private:
    void OnFrameCreate(FrameParam request) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        if (FrameTestStyles(m_frameId, UI_TABARD_STYLE_OWN_GUILD)) {
            ShowOwn();
        } else if (request) {
            Set(*request.As<const UiTabardRequest>());
        }
    }
    void OnFrameDestroy() override { TabardCacheRelease(std::exchange(m_picture, nullptr)); }

    static Size2f Fit(Size2f room) {
        const f32 width = std::min(room.width, room.height / 2);
        return {width, 2 * width};
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        constexpr f32 WIDTH = 64;
        *measure.size = Fit({std::min(measure.maxSize.width, WIDTH), measure.maxSize.height});
    }

    // The cape lies on its side in its texture.
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!m_picture || !UiIsLayer(draw, FRAME_IMAGE_LAYER)) return;
        if (!m_picture->material) m_picture->material = Paint(m_picture->key);
        const Size2f size = Fit(draw.size);
        const f32 left = (draw.size.width - size.width) / 2, bottom = (draw.size.height - size.height) / 2;
        HGrModel model;
        FrameAddMaterialQuad(m_frameId, {left, bottom, left + size.width, bottom + size.height}, m_picture->material,
                             {1, 1}, {}, FRAME_IMAGE_LAYER, &model);
        GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
        GrTransformMultAxes(GR_TRANSFORM_TEXTURE, {0, -1, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0});
        GrModelSetTextureTransform(model, 0);
        HandleClose(model);
    }

    Picture* m_picture = nullptr;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_TABARD_MSG_SET, &CUiTabard::Set>(),
                                             UiOn<UI_MSG_GUILD_NAME_CHANGED, &CUiTabard::OnGuild>()};
};

}  // namespace

u32 UiTabardProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiTabard>(hdr, msg, out);
}

u32 UiTabardCountPictures() {
    return static_cast<u32>(s_pictures.size());
}
