#include "Graphics/Ddi/DdiDrawInternal.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "Base/Time.h"
#include "Graphics/Ddi/DdiContextInternal.h"
#include "Graphics/Ddi/ShaderGenInternal.h"
#include "Graphics/GrPerf.h"
#include "Graphics/GrTransform.h"

namespace {

constexpr u32 MAX_LIGHTS = 7;  // of a kind: more don't fit into the key of a program

constexpr GrMatrix34 IDENTITY = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}};

constexpr Coord4f ToVector(GrColor color) {
    constexpr f32 SCALE = 1.0f / 255;
    return {(color >> 16 & 0xFF) * SCALE, (color >> 8 & 0xFF) * SCALE, (color & 0xFF) * SCALE, (color >> 24) * SCALE};
}

constexpr Coord4f operator*(const Coord4f& a, f32 b) {
    return {a.x * b, a.y * b, a.z * b, a.w * b};
}
constexpr Coord4f operator+(const Coord4f& a, const Coord4f& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
}

}  // namespace

// ---- The batch ----

void CDdiDraw::Forget() {
    m_colorWrites = DDI_COLOR_WRITES_ALL;
    m_depth = {};
}

void CDdiDraw::AllowWrites() {
    if (m_colorWrites != DDI_COLOR_WRITES_ALL) m_context.SetColorWrites(m_colorWrites = DDI_COLOR_WRITES_ALL);
    if (std::exchange(m_depth.isWritten, true)) return;
    m_context.SetDepth(m_depth);
}

void CDdiDraw::EndGroup() {
    for (Chain& chain : m_chains) {
        m_order.Append(chain.items.Span());
        chain.items.Truncate(0);
        chain.fvf = 0;
    }
}

// Into the order in which the draws are done. What the device has no room for is left out.
void CDdiDraw::BuildItems(const DdiCmdDrawBatch& batch) {
    m_items.Truncate(0);
    m_order.Truncate(0);
    const DdiCmdSetShader* shader = nullptr;
    const DdiCmdSetMaterial* material = nullptr;
    u32 group = 0;
    const u8* const end = reinterpret_cast<const u8*>(&batch) + batch.batchBytes;
    for (const u8* at = reinterpret_cast<const u8*>(&batch + 1); at < end;) {
        const GrCommand* record = reinterpret_cast<const GrCommand*>(at);
        at += record->bytes;
        if (record->id == DDI_CMD_SET_SHADER) {
            shader = static_cast<const DdiCmdSetShader*>(record);
            continue;
        }
        if (record->id == DDI_CMD_SET_MATERIAL) {
            material = static_cast<const DdiCmdSetMaterial*>(record);
            continue;
        }
        ASSERT(shader && material);
        const bool isDynaset = record->id == DDI_CMD_DRAW_DYNASET;
        const auto* draw = reinterpret_cast<const DdiCmdDrawGeoset*>(record);
        if (draw->group != group) EndGroup();
        group = draw->group;
        Item item = {draw, material, shader, {}, {}};
        const bool hasRoom = isDynaset ? m_context.m_buffers.PrepareDynaset(
                                             *reinterpret_cast<const DdiCmdDrawDynaset*>(record), &item.geometry)
                                       : m_context.m_buffers.PrepareGeoset(*draw, shader->flags, &item.geometry);
        if (!hasRoom) continue;
        // Read here, where one model comes right after the other: between two draws the driver has the caches.
        item.world = item.geometry.isWorldSpace ? IDENTITY : DdiModelGetWorldMatrix(draw->model, draw->submodel);
        Chain* chain = m_chains;
        while (chain != m_chains + CHAINS - 1 && chain->fvf && chain->fvf != item.geometry.fvf)
            ++chain;
        chain->fvf = item.geometry.fvf;
        chain->items.Add(m_items.Add(item));
    }
    EndGroup();
}

u32 CDdiDraw::Run(const DdiCmdDrawBatch& batch) {
    if (const u32 result = m_context.BeginBatch(batch.ambient)) return result;
    BuildItems(batch);
    m_material = nullptr;
    m_frustum = DDI_INVALID_ID;
    m_program = nullptr;
    u32 draws = 0, materials = 0, passes = 0, vertices[2] = {};
    for (u32 first = 0, end; first < m_order.Count(); first = end) {
        // All draws of one shader record go through its first pass, then through the next one.
        const DdiCmdSetShader* shader = m_items[m_order[first]].shader;
        for (end = first; end < m_order.Count() && m_items[m_order[end]].shader == shader;)
            ++end;
        const CDdiShaders::Passes& shaderPasses = m_context.m_shaders.Get(shader->shader);
        for (u32 pass = 0; pass < shaderPasses.size(); ++pass) {
            m_context.ApplyPass(*shaderPasses[pass]);
            m_material = nullptr;
            for (u32 i = first; i < end; ++i) {
                const Item& item = m_items[m_order[i]];
                if (item.material != m_material) {
                    m_material = item.material;
                    m_context.m_textureUsage = item.material->usage;
                    BindTextures(*shaderPasses[pass], item.material->material);
                    ++passes;
                    materials += !pass;
                }
                DrawItem(item, *shaderPasses[pass], pass);
                ++draws;
                if (!pass) vertices[item.geometry.isWorldSpace] += item.geometry.vertices.count;
            }
        }
    }
    m_context.m_textures.Bind({});
    m_context.EndBatch();
    const auto count = [&](u32 counter, u32 amount) {
        if (amount) m_context.m_renderer.DdiPerfAddCounter(counter, amount);
    };
    count(GR_COUNTER_DRAW_CALLS, draws);
    count(GR_COUNTER_MATERIALS, materials);
    count(GR_COUNTER_MATERIAL_PASSES, passes);
    count(GR_COUNTER_VERTICES_HARDWARE_TRANSFORM, vertices[false]);
    count(GR_COUNTER_VERTICES_SOFTWARE_TRANSFORM, vertices[true]);
    return DDI_RESULT_OK;
}

// ---- One draw ----

void CDdiDraw::DrawItem(const Item& item, CDdiPass& pass, u32 passIndex) {
    const DdiCmdDrawGeoset& draw = *item.draw;
    const u32 passFlags = pass.m_pass.flags, shaderFlags = item.shader->flags;
    SelectLights(item);
    CDdiProgram* program = GetProgram(item, pass);
    if (!program) return;
    if (program != m_program) {
        m_program = program;
        m_context.ApplyProgram(*program);
    }
    const EDdiColorWrites colorWrites = passFlags & GR_PASS_NO_COLOR     ? DDI_COLOR_WRITES_NONE
                                        : passFlags & GR_PASS_ALPHA_ONLY ? DDI_COLOR_WRITES_ALPHA
                                                                         : DDI_COLOR_WRITES_ALL;
    if (colorWrites != m_colorWrites) m_context.SetColorWrites(m_colorWrites = colorWrites);
    SetDepth(shaderFlags, draw.flags, passFlags, passIndex);
    if (shaderFlags & DDI_SHADER_FACTOR_ZERO)
        m_textureFactor = 0;
    else if (shaderFlags & DDI_SHADER_FACTOR_DRAW_COLOR)
        m_textureFactor = draw.color;
    if (draw.frustum != m_frustum) SetView(draw.frustum);
    std::memcpy(static_cast<void*>(m_world.row), &item.world, sizeof item.world);
    SendConsts(item, pass);
    m_context.Draw(item.geometry, draw.flags);
}

void CDdiDraw::BindTextures(const CDdiPass& pass, u32 material) {
    const std::span<const u32> layers = m_context.m_renderer.DdiMaterialGetLayers(material);
    const std::vector<ShaderUnit>& units = pass.m_pass.units;
    u32 ids[SHADER_MAX_STAGES];
    for (u32 i = 0; i < units.size(); ++i) {
        const i32 layer = units[i].layer;
        ids[i] = layer >= 0 && static_cast<u32>(layer) < layers.size() ? layers[layer] : DDI_INVALID_ID;
    }
    m_context.m_textures.Bind({ids, units.size()});
}

// Of those that reach the draw. Vertices with a colour are lit already.
void CDdiDraw::SelectLights(const Item& item) {
    const bool isLit = item.shader->flags & DDI_SHADER_LIT && !(item.geometry.fvf & GR_FVF_DIFFUSE);
    const u32 mask = isLit ? item.draw->lightMask : 0;
    const bool noDirectional = item.draw->flags & GR_MATERIAL_NO_DIRECTIONAL_LIGHT;
    m_lights.directionalCount = m_lights.pointCount = 0;
    m_lights.ambient = isLit ? Coord4f{} : Coord4f{1, 1, 1, 0};
    for (u32 left = mask; left;) {
        const u32 slot = 31 - std::countl_zero(left);
        left &= ~(1u << slot);
        const DdiLight& light = m_context.m_lights[slot];
        m_lights.ambient = m_lights.ambient + light.ambient;
        if (light.type == GR_LIGHT_OMNI) {
            if (m_lights.pointCount < MAX_LIGHTS) m_lights.point[m_lights.pointCount++] = slot;
        } else if (!noDirectional && m_lights.directionalCount < MAX_LIGHTS) {
            m_lights.directional[m_lights.directionalCount++] = slot;
        }
    }
}

CDdiProgram* CDdiDraw::GetProgram(const Item& item, CDdiPass& pass) {
    const u32 drawFlags = item.draw->flags;
    const DdiHaze& haze = m_context.m_haze;
    const EShaderFog fog = !haze.isOn || drawFlags & GR_MATERIAL_NO_HAZE ? SHADER_FOG_NONE
                           : haze.hasRange                               ? SHADER_FOG_HEIGHT
                                                                         : SHADER_FOG_DISTANCE;
    u32 flags = pass.m_pass.generatorFlags;
    if (drawFlags & GR_MATERIAL_WRAP_LIGHTING) flags |= SHADERGEN_WRAP_LIGHTING;
    const DdiProgramKey key = {
        item.geometry.fvf,
        ShaderKeyMake(m_lights.directionalCount, m_lights.pointCount, fog, flags) | m_context.m_shadingFlags};
    for (const CDdiPass::Variant& variant : pass.m_variants)
        if (variant.key == key) return variant.program;
    CDdiProgram* program = m_context.MakeProgram(pass, key);
    pass.m_variants.push_back({key, program});
    return program;
}

void CDdiDraw::SetDepth(u32 shaderFlags, u32 drawFlags, u32 passFlags, u32 passIndex) {
    DdiDepth depth;
    if (!m_context.m_hasDepth) {
        depth.func = DDI_DEPTH_ALWAYS;
        depth.isWritten = false;
    } else {
        // A later pass goes where the first one left its depth, if it left any.
        if (passIndex && !(passFlags & GR_PASS_DEPTH_LESSEQUAL) && !(drawFlags & GR_MATERIAL_NO_DEPTH_WRITE))
            depth.func = DDI_DEPTH_EQUAL;
        if (shaderFlags & DDI_SHADER_BLENDS)
            depth.isWritten = shaderFlags & DDI_SHADER_LATER_PASS_DEPTH_EQUAL && !(drawFlags & GR_MATERIAL_SORT_MASK);
    }
    if (passFlags & GR_PASS_NO_DEPTH_WRITE) depth.isWritten = false;
    if (passFlags & GR_PASS_NO_DEPTH_TEST) depth.isTested = false;
    if (shaderFlags & DDI_SHADER_DEPTH_BIAS) depth.bias = passIndex;
    if (depth != m_depth) m_context.SetDepth(m_depth = depth);
}

// ---- Matrices ----

CDdiDraw::Matrix CDdiDraw::Multiply(const Matrix& a, const Matrix& b) {
    Matrix result;
    for (u32 i = 0; i < 4; ++i) {
        const Coord4f& row = a.row[i];
        result.row[i] = b.row[0] * row.x + b.row[1] * row.y + b.row[2] * row.z + b.row[3] * row.w;
    }
    return result;
}

CDdiDraw::Matrix CDdiDraw::Transpose(const GrMatrix44& matrix) {
    Matrix result;
    for (u32 i = 0; i < 4; ++i)
        result.row[i] = {matrix.m[0][i], matrix.m[1][i], matrix.m[2][i], matrix.m[3][i]};
    return result;
}

// From the snapshot that the draw goes with.
void CDdiDraw::SetView(u32 frustum) {
    m_frustum = frustum;
    GrMatrix44 view, projection;
    Coord3f eye;
    m_context.m_renderer.DdiFrustumGetMatrices(frustum, &view, &projection, &eye);
    m_eye = {eye.x, eye.y, eye.z, 1};
    m_view = Transpose(view);
    m_projection = Transpose(projection);
    if (!m_context.m_clipPlanes.empty()) ClipByProjection(m_context.m_clipPlanes[0]);
    if (m_context.m_depthFromMinusOne) m_projection.row[2] = m_projection.row[2] * 2 + m_projection.row[3] * -1;
    const Coord2f shift = m_context.m_clipShift;
    m_projection.row[0] = m_projection.row[0] + m_projection.row[3] * shift.x;
    m_projection.row[1] = m_projection.row[1] + m_projection.row[3] * shift.y;
    m_viewProjection = Multiply(m_projection, m_view);
}

// The plane takes the place of the near one: the depth becomes the distance from it, 1 where the view ends. The eye
// has to be behind the plane, as it is in a mirror.
void CDdiDraw::ClipByProjection(const Coord4f& plane) {
    GrMatrix view = {{}, GR_MATRIX_SCALED | GR_MATRIX_NON_UNIFORM_SCALE};
    std::memcpy(view.m, m_view.row, sizeof view.m);
    const GrMatrix toWorld = GrMatrixInverse(view);
    const f32 world[4] = {plane.x, plane.y, plane.z, plane.w};
    f32 distance[4] = {0, 0, 0, plane.w};  // the plane in view space
    for (u32 i = 0; i < 4; ++i)
        for (u32 j = 0; j < 3; ++j)
            distance[i] += world[j] * toWorld.m[j][i];

    // The corner of the far end that lies farthest from the plane. There w is 1.
    const Coord4f &x = m_projection.row[0], &y = m_projection.row[1], &w = m_projection.row[3];
    const f32 depth = w.z != 0 ? (1 - w.w) / w.z : (1 - m_projection.row[2].w) / m_projection.row[2].z;
    f32 farthest = 0;
    for (f32 side : {-1.0f, 1.0f})
        for (f32 height : {-1.0f, 1.0f}) {
            const f32 cornerX = (side - x.z * depth - x.w) / x.x, cornerY = (height - y.z * depth - y.w) / y.y;
            farthest =
                std::max(farthest, distance[0] * cornerX + distance[1] * cornerY + distance[2] * depth + distance[3]);
        }
    const f32 scale = farthest > 0 ? 1 / farthest : 1;
    m_projection.row[2] = Coord4f{distance[0], distance[1], distance[2], distance[3]} * scale;
}

// ---- Constants ----

void CDdiDraw::SendConsts(const Item& item, const CDdiPass& pass) {
    for (const DdiProgramConst& constant : m_program->m_consts) {
        const std::span<const Coord4f> values = GetConst(constant.id, item, pass);
        const u32 rows = std::min(constant.rows, static_cast<u32>(values.size()));
        if (!std::memcmp(constant.sent, values.data(), rows * sizeof(Coord4f))) continue;
        std::memcpy(constant.sent, values.data(), rows * sizeof(Coord4f));
        m_context.SendConst(constant, values.data(), rows);
    }
}

std::span<const Coord4f> CDdiDraw::Rows(const Matrix& matrix) {
    m_result = matrix;
    return m_result.row;
}
std::span<const Coord4f> CDdiDraw::One(const Coord4f& value) {
    m_result.row[0] = value;
    return {m_result.row, 1};
}

// Holds until the next call.
std::span<const Coord4f> CDdiDraw::GetConst(u32 id, const Item& item, const CDdiPass& pass) {
    const DdiCmdDrawGeoset& draw = *item.draw;
    const DdiHaze& haze = m_context.m_haze;
    if (id >= SHADER_CONST_BUILTINS) return One(GetMaterialConst(id - SHADER_CONST_BUILTINS, draw));
    if (id >= SHADER_CONST_LIGHT_DIR_DIFFUSE && id < SHADER_CONST_TEX_TRANS) return One(GetLightConst(id));
    if (id >= SHADER_CONST_TEX_TRANS && id < SHADER_CONST_CAMERA_POSITION) {
        const std::span<const i32> transforms = pass.m_pass.texTransforms;
        const u32 coord = id - SHADER_CONST_TEX_TRANS;
        const i32 none = -1;
        const std::span<const i32> wanted =
            coord < transforms.size() ? transforms.subspan(coord, 1) : std::span(&none, 1);
        return Rows(Transpose(m_context.m_renderer.DdiModelGetTexCoordMatrices(draw.model, wanted)[0]));
    }
    switch (id) {
        case SHADER_CONST_PROJECTION:
            return m_projection.row;
        case SHADER_CONST_VIEW:
            return m_view.row;
        case SHADER_CONST_VIEW_PROJ:
            return m_viewProjection.row;
        case SHADER_CONST_WORLD:
            return m_world.row;
        case SHADER_CONST_WORLD_VIEW:
            return Rows(Multiply(m_view, m_world));
        case SHADER_CONST_WORLD_VIEW_PROJ:
            return Rows(Multiply(m_viewProjection, m_world));
        case SHADER_CONST_LIGHT_AMBIENT:
            return One(m_lights.ambient);
        case SHADER_CONST_CAMERA_POSITION:
            return One(m_eye);
        case SHADER_CONST_MODEL_COLOR:
            return One(ToVector(draw.color));
        case SHADER_CONST_TIME: {  // starts over every 8 hours, before the steps get coarse
            const f32 seconds = static_cast<f32>(TimeGetFileTime() % 288'000'000'000) / 10'000'000;
            return One({seconds, seconds, seconds, seconds});
        }
        case SHADER_CONST_HAZE_COLOR:
            return One(ToVector(haze.color | 0xFF000000));
        case SHADER_CONST_HAZE_HEIGHT:
            return One(haze.range);
        case SHADER_CONST_HAZE_PARAMS:
            return One(haze.params);
        case SHADER_CONST_BONES: {
            const std::span<const GrMatrix34> groups = DdiModelGetGroupMatrices(draw.model, draw.submodel);
            return {reinterpret_cast<const Coord4f*>(groups.data()), groups.size() * 3};
        }
        case SHADER_CONST_TEXTURE_FACTOR:
            return One(ToVector(m_textureFactor));
        case SHADER_CONST_FOG_COLOR:
            return One(ToVector(pass.m_pass.hazeColor.value_or(haze.color)));
        case SHADER_CONST_BUMP_MATRICES:
            return GetBumpMatrices(draw, pass);
        default:
            ASSERT_SWITCH(id);
    }
}

Coord4f CDdiDraw::GetLightConst(u32 id) const {
    const u32 kind = (id - SHADER_CONST_LIGHT_DIR_DIFFUSE) / 8, index = (id - SHADER_CONST_LIGHT_DIR_DIFFUSE) % 8;
    const bool isPoint = id >= SHADER_CONST_LIGHT_PT_DIFFUSE, isColor = kind % 2 == 0;
    if (index >= (isPoint ? m_lights.pointCount : m_lights.directionalCount)) return {};
    const DdiLight& light = m_context.m_lights[(isPoint ? m_lights.point : m_lights.directional)[index]];
    return isColor ? light.color : light.vector;
}

// The draw's own value, else the device's.
Coord4f CDdiDraw::GetMaterialConst(u32 index, const DdiCmdDrawGeoset& draw) const {
    const DdiMatConst* end = draw.consts + draw.constCount;
    const DdiMatConst* found =
        std::lower_bound(draw.consts, end, index, [](const DdiMatConst& c, u32 i) { return c.index < i; });
    if (found != end && found->index == index)
        return {found->value[0], found->value[1], found->value[2], found->value[3]};
    const std::span<const Coord4f> values = m_context.m_renderer.DdiDeviceGetConstants(m_context.m_deviceId);
    return index < values.size() ? values[index] : Coord4f{};
}

std::span<const Coord4f> CDdiDraw::GetBumpMatrices(const DdiCmdDrawGeoset& draw, const CDdiPass& pass) {
    const std::vector<i32>& transforms = pass.m_pass.texTransforms;
    const std::span<const GrMatrix22> matrices =
        m_context.m_renderer.DdiModelGetPerturbMatrices(draw.model, transforms);
    for (u32 i = 0; i < transforms.size(); ++i) {
        const auto& m = matrices[i].m;
        const bool isBump = transforms[i] != -1 && transforms[i] & 0x100;
        m_bumpMatrices[i] = isBump ? Coord4f{m[0][0], m[0][1], m[1][0], m[1][1]} : Coord4f{};
    }
    return m_bumpMatrices;
}
