#include "View/AvOverhead.h"

#include <cmath>
#include <utility>

#include "Base/Math.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Text/ConstFile.h"
#include "View/AvApi.h"

namespace {

constexpr u32 FILE_BAR = 95099, FILE_POINTER = 104587;
constexpr f32 WIDTH = 27, HEIGHT = 3, POINTER_SIZE = 9;
constexpr u32 QUADS = 4;  // a cap, what is filled, another cap, what is empty
constexpr u16 INDICES[] = {0, 2, 1, 1, 2, 3};

struct Vertex {
    Coord3f position;  // x towards the viewer's far side, y to his right, z up
    Coord2f fill, frame;
};
static_assert(sizeof(Vertex) == 28);
constexpr u32 FVF = GR_FVF_POSITION | GR_FVF_TEXCOORDS(2);

HGrMaterial s_material, s_pointerMaterial;
f32 s_phase;

HGrMaterial CreateMaterial(u32 fileId, u32 layers) {
    constexpr u32 OPS[] = {GR_TEXOP_BLEND, GR_TEXOP_BLEND}, PLAIN = GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
    constexpr u32 FLAGS[] = {PLAIN | GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR, PLAIN};
    constexpr i32 ARRAYS[] = {0, 1};
    const HGrTexture texture = GrTextureCreateFromFile(ConstFileName(fileId), 0);
    const HGrTexture textures[] = {texture, texture};
    const HGrMaterial material = GrMaterialCreate(
        layers, textures, OPS, FLAGS, ARRAYS, nullptr,
        GR_MATERIAL_NO_DEPTH_WRITE | GR_MATERIAL_DISABLE_CULLING | GR_MATERIAL_NO_HAZE, GR_SORT_TRANSLUCENT);
    HandleClose(texture);
    return material;
}

// Near the camera they would cover half the screen: from there on they don't grow any more.
f32 GetNearness(const Coord3f& top) {
    constexpr f32 FULL_SIZE = 450;
    return std::min(AvGetCameraDistance(top) / FULL_SIZE, 1.0f);
}

// Upright, and turned to the camera.
void Place(HGrModel model, const Coord3f& top, f32 above, f32 scale) {
    const f32 nearness = GetNearness(top);
    const Coord3f position = top - Coord3f{0, 0, above * nearness};
    scale *= nearness;
    const Coord2f ahead = AvGetCameraDir2() * scale, right{ahead.y, -ahead.x};
    GrTransformPush(GR_TRANSFORM_WORLD);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformMultAxes(GR_TRANSFORM_WORLD, {ahead.x, right.x, 0, position.x}, {ahead.y, right.y, 0, position.y},
                        {0, 0, -scale, position.z});
    GrModelSetTransform(model, 0);
    GrTransformPop(GR_TRANSFORM_WORLD);
}

}  // namespace

void AvOverheadStartup() {
    s_material = CreateMaterial(FILE_BAR, 2);
    s_pointerMaterial = CreateMaterial(FILE_POINTER, 1);
    s_phase = 0;
}

void AvOverheadShutdown() {
    HandleClose(std::exchange(s_material, {}));
    HandleClose(std::exchange(s_pointerMaterial, {}));
}

void AvOverheadAdvance(f32 seconds) {
    constexpr f32 RATE = 8;
    s_phase = std::fmod(s_phase + RATE * seconds, 2 * MATH_PI);
}

CAvOverhead::~CAvOverhead() {
    HandleCloseSafe(m_barModel);
    HandleCloseSafe(m_pointerModel);
    HandleCloseSafe(m_bar);
}

void CAvOverhead::Build(f32 fraction, u32 row) {
    constexpr f32 CAP = 1.0f / 63;
    constexpr u32 FILLED = 2, EMPTY = 3;
    m_fraction = fraction;
    m_row = row;
    const f32 cap = std::min(CAP, fraction / 2);
    const f32 bounds[QUADS + 1] = {0, cap, fraction - cap, fraction, 1};
    const f32 fills[QUADS] = {0, cap, 1 - cap, fraction};  // where the picture of each begins
    const auto getUv = [](f32 t, u32 pictureRow, bool isTop) {
        const f32 top = (32 * static_cast<f32>(pictureRow) + 2) / 128;
        return Coord2f{(252 * t + 2) / 256, isTop ? top : top + 0.21875f};
    };
    auto* vertex = static_cast<Vertex*>(GrDynasetLockVertices(m_bar, 4 * QUADS));
    for (u32 quad = 0; quad < QUADS; ++quad) {
        const f32 start = bounds[quad], length = bounds[quad + 1] - start;
        for (const f32 part : {0.0f, 1.0f}) {
            const f32 t = start + part * length;
            for (const bool isTop : {true, false})
                *vertex++ = {{0, WIDTH * (t - 0.5f), isTop ? HEIGHT / 2 : -HEIGHT / 2},
                             getUv(fills[quad] + part * length, quad < 3 ? FILLED : EMPTY, isTop),
                             getUv(t, row, isTop)};
        }
    }
    GrDynasetUnlockVertices(m_bar, {0, -WIDTH / 2, -HEIGHT / 2}, {0, WIDTH / 2, HEIGHT / 2});
}

void CAvOverhead::Draw(const Param& param, ModelList* models) {
    constexpr f32 LEAST_CHANGE = 0.005f;
    if (!m_bar) {
        m_bar = GrDynasetCreate(FVF);
        u16* index = GrDynasetLockIndices(m_bar, QUADS * 6);
        for (u32 quad = 0; quad < QUADS; ++quad)
            for (const u16 corner : INDICES)
                *index++ = static_cast<u16>(quad * 4 + corner);
        GrDynasetUnlockIndices(m_bar);
        Build(param.fraction, param.isLarge);
        const HGrGeoset geoset = m_bar;
        m_barModel = GrModelCreate(1, &geoset, &s_material);
    }
    if (param.isLarge != m_row || std::abs(param.fraction - m_fraction) >= LEAST_CHANGE ||
        (param.fraction == 0 && m_fraction != 0))
        Build(param.fraction, param.isLarge);
    GrModelSetColor(m_barModel, param.color);
    Place(m_barModel, param.top, 16, param.isLarge ? 2.25f : 1);
    models->Add(m_barModel);
    if (!param.hasPointer) return;

    if (!m_pointerModel) {
        constexpr f32 HALF = POINTER_SIZE / 2;
        constexpr Vertex CORNERS[] = {{{0, -HALF, HALF}, {0, 0}, {}},
                                      {{0, -HALF, -HALF}, {0, 1}, {}},
                                      {{0, HALF, HALF}, {1, 0}, {}},
                                      {{0, HALF, -HALF}, {1, 1}, {}}};
        const HGrGeoset geoset = GrGeosetCreate(4, FVF, CORNERS, std::size(INDICES), INDICES);
        m_pointerModel = GrModelCreate(1, &geoset, &s_pointerMaterial);
        HandleClose(geoset);
    }
    GrModelSetColor(m_pointerModel, param.color);
    Place(m_pointerModel, param.top, 29 + 2.5f * std::sin(s_phase), 1.5f);
    models->Add(m_pointerModel);
}
