/*
 * Stands in for Direct3D 9 in tests, without a graphics card. The double installs itself as the
 * platform's entry and hands out a device whose surfaces, textures and buffers are plain memory.
 * Most calls go through CD3d9Double::Call, which logs the name and returns OK or a result the test
 * has planned. States, shaders and constants are kept in the double, and each draw takes a
 * snapshot of them, so a test can look at them afterwards. Rules of use, such as the order of
 * scene calls or what a reset demands, are checked on the way and fail the running test.
 */
#include "Graphics/D3d9Double.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

namespace {

u32 GetBits(EPlatD3dFormat format) {
    switch (format) {
        case PLAT_D3D_FORMAT_R8G8B8:
            return 24;
        case PLAT_D3D_FORMAT_A8R8G8B8:
        case PLAT_D3D_FORMAT_X8R8G8B8:
        case PLAT_D3D_FORMAT_D24S8:
        case PLAT_D3D_FORMAT_R32F:
        case PLAT_D3D_FORMAT_INTZ:
            return 32;
        case PLAT_D3D_FORMAT_A8:
        case PLAT_D3D_FORMAT_L8:
        case PLAT_D3D_FORMAT_A4L4:
            return 8;
        // Also reached by the block formats, whose size CSurface works out by itself.
        default:
            return 16;
    }
}

class CSurface final : public IPlatD3dSurface {
public:
    explicit CSurface(const PlatD3dSurfaceInfo& info) : m_info(info) {
        // Relies on the DXT formats standing next to each other in the enum. They store blocks of
        // 4 x 4 pixels, 8 bytes each for DXT1 and 16 for the others, and a started block counts in
        // full: 10 x 10 in DXT1 is 3 rows of 3 blocks, 24 bytes a row.
        const bool isBlocks = info.format >= PLAT_D3D_FORMAT_DXT1 && info.format <= PLAT_D3D_FORMAT_DXT5;
        const u32 rowBytes = isBlocks ? (info.width + 3) / 4 * (info.format == PLAT_D3D_FORMAT_DXT1 ? 8 : 16)
                                      : info.width * GetBits(info.format) / 8;
        // Code that takes the bytes of a row for the pitch thus writes to the wrong place and is
        // noticed. A row of 4 pixels of 32 bits has 16 bytes but a pitch of 32.
        m_pitch = rowBytes + 16;  // wider than the row
        m_bytes.resize(std::size_t{m_pitch} * (isBlocks ? (info.height + 3) / 4 : info.height));
    }
    PlatD3dSurfaceInfo GetInfo() override { return m_info; }
    EPlatD3dResult Lock(u32, PlatD3dBits* bits) override {
        // Locks don't nest: a second one before Unlock fails the test, as does an Unlock without a
        // lock.
        EXPECT_FALSE(std::exchange(m_isLocked, true));
        *bits = {m_bytes.data(), m_pitch};
        return PLAT_D3D_OK;
    }
    void Unlock() override { EXPECT_TRUE(std::exchange(m_isLocked, false)); }
    // Sets the part of the viewport that lies on the surface. Formats that don't have 32 bits per
    // pixel are left as they are.
    void Fill(const PlatD3dViewport& viewport, GrColor color) {
        if (GetBits(m_info.format) != 32) return;
        for (u32 y = viewport.y; y < std::min(viewport.y + viewport.height, m_info.height); ++y)
            for (u32 x = viewport.x; x < std::min(viewport.x + viewport.width, m_info.width); ++x)
                std::memcpy(&m_bytes[y * m_pitch + x * 4], &color, 4);
    }

    const PlatD3dSurfaceInfo m_info;
    std::vector<u8> m_bytes;
    u32 m_pitch;
    bool m_isLocked = false;
};

// Copies byte for byte, without scaling or converting. Just the sizes in bytes are compared, and a
// mismatch leaves dest unchanged.
EPlatD3dResult Copy(IPlatD3dSurface& source, IPlatD3dSurface& dest) {
    const CSurface& from = static_cast<const CSurface&>(source);
    CSurface& to = static_cast<CSurface&>(dest);
    if (from.m_bytes.size() != to.m_bytes.size()) return PLAT_D3D_INVALID_CALL;
    to.m_bytes = from.m_bytes;
    return PLAT_D3D_OK;
}

class CTexture final : public IPlatD3dTexture {
public:
    // The surfaces are stored face by face, each with all its levels: of 3 levels, level 1 of face
    // 2 is at 2 * 3 + 1 = 7. Sizes halve per level but stay at least 1, so 16 x 4 has 2 x 1 at
    // level 3. The levels must be given as a real count, since 0 makes no surface.
    CTexture(CD3d9Double& owner, const PlatD3dTextureParams& params, u32 faces) : m_owner(owner), m_params(params) {
        for (u32 i = 0; i < faces * params.levels; ++i) {
            const u32 level = i % params.levels;
            m_surfaces.push_back(std::make_shared<CSurface>(PlatD3dSurfaceInfo{
                std::max(params.width >> level, 1u), std::max(params.height >> level, 1u), params.format}));
        }
    }
    std::shared_ptr<IPlatD3dSurface> GetSurface(u32 face, u32 level) override {
        return m_surfaces.at(face * m_params.levels + level);
    }
    EPlatD3dResult AddDirtyRect(const Rect4i&) override { return m_owner.Call("AddDirtyRect"); }
    // Goes into a list of its own and not into the log of calls, so that a test sees the value.
    void SetLod(u32 skippedLevels) override { m_owner.m_lods.push_back(skippedLevels); }
    void SetPriority(u32) override { m_owner.Call("SetPriority"); }
    void Preload() override { m_owner.Call("Preload"); }

    CD3d9Double& m_owner;
    const PlatD3dTextureParams m_params;
    std::vector<std::shared_ptr<CSurface>> m_surfaces;
};

class CBuffer final : public IPlatD3dBuffer {
public:
    CBuffer(CD3d9Double& owner, u32 bytes) : m_owner(owner), m_bytes(bytes) {}
    // The pointer is set even if a failure is planned, so the caller has to go by the result.
    // Vertex and index buffers share the name "LockBuffer" in the log.
    EPlatD3dResult Lock(u32 offset, u32 bytes, u32, void** data) override {
        EXPECT_LE(offset + bytes, m_bytes.size());
        *data = m_bytes.data() + offset;
        return m_owner.Call("LockBuffer");
    }
    void Unlock() override {}
    CD3d9Double& m_owner;
    std::vector<u8> m_bytes;
};

// Shaders and declarations keep a copy of what they were made from, as the caller's span may be
// gone by the time they are set. Setting one copies that on to the double.
struct Shader final : IPlatD3dObject {
    explicit Shader(std::span<const u32> t) : tokens(t.begin(), t.end()) {}
    std::vector<u32> tokens;
};
struct Declaration final : IPlatD3dObject {
    explicit Declaration(std::span<const PlatD3dElement> e) : elements(e.begin(), e.end()) {}
    std::vector<PlatD3dElement> elements;
};

class CDevice final : public IPlatD3dDevice {
public:
    CDevice(CD3d9Double& owner, const PlatD3dPresent& params) : m_owner(owner) { MakeTargets(params); }

    EPlatD3dResult TestCooperativeLevel() override { return m_owner.Call("TestCooperativeLevel"); }
    EPlatD3dResult Reset(const PlatD3dPresent& params) override {
        // A planned failure returns before anything changes, so the caller can try again with the
        // old targets still in place.
        if (const EPlatD3dResult result = m_owner.Call("Reset")) return result;
        // As the real one: nothing of the default pool may be left.
        m_target = m_currentDepth = nullptr;
        // With the two bindings dropped, the device holds one reference to each of its own
        // surfaces, which makes 2. More means that the caller still has one from GetBackBuffer or
        // GetDepthSurface.
        EXPECT_EQ(m_backBuffer.use_count() + m_depth.use_count(), 2);
        // The stream and the indices stay bound during a reset, so a buffer of the default pool
        // that is still set there counts as left over, too.
        for (const std::weak_ptr<IPlatD3dObject>& object : m_defaults)
            EXPECT_TRUE(object.expired()) << "still there at a reset";
        // The next reset looks just at what is made from here on.
        m_defaults.clear();
        MakeTargets(params);
        return PLAT_D3D_OK;
    }
    EPlatD3dResult Present() override {
        EXPECT_FALSE(m_isInScene);
        return m_owner.Call("Present");
    }
    EPlatD3dResult GetDisplayMode(PlatD3dMode* mode) override { return m_owner.GetDisplayMode(0, mode); }
    EPlatD3dResult SetDialogMode(bool) override { return m_owner.Call("SetDialogMode"); }
    PlatD3dGamma GetGamma() override { return m_owner.m_gamma; }
    void SetGamma(const PlatD3dGamma& gamma) override { m_owner.m_gamma = gamma; }
    void Evict() override { m_owner.Call("Evict"); }

    EPlatD3dResult BeginScene() override {
        EXPECT_FALSE(m_isInScene);
        const EPlatD3dResult result = m_owner.Call("BeginScene");
        // After a planned failure the device is outside the scene, so a Clear or a draw that
        // follows fails the test.
        m_isInScene = result == PLAT_D3D_OK;
        return result;
    }
    EPlatD3dResult EndScene() override {
        EXPECT_TRUE(std::exchange(m_isInScene, false));
        return m_owner.Call("EndScene");
    }
    EPlatD3dResult Clear(u32 flags, GrColor color, f32, u32) override {
        EXPECT_TRUE(m_isInScene);
        // Colors the bound target within the current viewport, as a real clear does. Depth and
        // stencil have no effect on memory here.
        if (flags & PLAT_D3D_CLEAR_TARGET) static_cast<CSurface&>(*m_target).Fill(m_owner.m_viewport, color);
        return m_owner.Call("Clear");
    }
    EPlatD3dResult SetViewport(const PlatD3dViewport& viewport) override {
        m_owner.m_viewport = viewport;
        return m_owner.Call("SetViewport");
    }
    EPlatD3dResult SetClipPlane(u32, const Coord4f&) override { return m_owner.Call("SetClipPlane"); }
    EPlatD3dResult SetMaterial(const PlatD3dMaterial&) override { return m_owner.Call("SetMaterial"); }
    EPlatD3dResult SetRenderState(u32 state, u32 value) override {
        // This and the other setters store the value before they ask for a result, so it is kept
        // even when the call is told to fail.
        m_owner.m_renderStates[state] = value;
        return m_owner.Call("SetRenderState");
    }
    EPlatD3dResult SetSamplerState(u32 sampler, u32 state, u32 value) override {
        m_owner.m_samplerStates[sampler][state] = value;
        return m_owner.Call("SetSamplerState");
    }
    EPlatD3dResult SetStageState(u32 stage, u32 state, u32 value) override {
        m_owner.m_stageStates[stage][state] = value;
        return m_owner.Call("SetStageState");
    }

    EPlatD3dResult GetBackBuffer(Surface* surface) override {
        *surface = m_backBuffer;
        return m_owner.Call("GetBackBuffer");
    }
    // Returns what is bound now, which is null after SetDepthSurface was given null.
    EPlatD3dResult GetDepthSurface(Surface* surface) override {
        *surface = m_currentDepth;
        return m_owner.Call("GetDepthSurface");
    }
    EPlatD3dResult SetRenderTarget(const Surface& surface) override {
        if (const EPlatD3dResult result = m_owner.Call("SetRenderTarget")) return result;
        m_target = surface;
        // As in Direct3D 9, a new target sets the viewport to its full size, so a smaller one has
        // to be set afterwards.
        m_owner.m_viewport = {0, 0, surface->GetInfo().width, surface->GetInfo().height};
        return PLAT_D3D_OK;
    }
    EPlatD3dResult SetDepthSurface(const Surface& surface) override {
        if (surface) {
            // The depth surface may be larger than the target but not smaller. It is compared with
            // the target bound at this moment, so on the way from a small pair to a large one, a
            // large depth surface set first passes, and so does one set after the target.
            EXPECT_GE(surface->GetInfo().width, m_target->GetInfo().width);
            EXPECT_GE(surface->GetInfo().height, m_target->GetInfo().height);
        }
        m_currentDepth = surface;
        // Null has a name of its own in the log, so that a test can count how often depth is
        // switched off.
        return m_owner.Call(surface ? "SetDepthSurface" : "SetNoDepthSurface");
    }
    // Render targets and depth surfaces belong to the default pool and must be released before a
    // reset; system surfaces may stay. For textures and buffers the pool passed in decides.
    EPlatD3dResult CreateRenderTarget(const PlatD3dSurfaceInfo& info, Surface* surface) override {
        return Create("CreateRenderTarget", surface, std::make_shared<CSurface>(info), true);
    }
    EPlatD3dResult CreateDepthSurface(const PlatD3dSurfaceInfo& info, Surface* surface) override {
        return Create("CreateDepthSurface", surface, std::make_shared<CSurface>(info), true);
    }
    EPlatD3dResult CreateSystemSurface(const PlatD3dSurfaceInfo& info, Surface* surface) override {
        return Create("CreateSystemSurface", surface, std::make_shared<CSurface>(info), false);
    }
    EPlatD3dResult CreateTexture(const PlatD3dTextureParams& params, Texture* texture) override {
        return Create("CreateTexture", texture, std::make_shared<CTexture>(m_owner, params, 1),
                      params.pool == PLAT_D3D_POOL_DEFAULT);
    }
    // Differs from CreateTexture in its 6 faces, so with 3 levels it has 18 surfaces.
    EPlatD3dResult CreateCubeTexture(const PlatD3dTextureParams& params, Texture* texture) override {
        return Create("CreateCubeTexture", texture, std::make_shared<CTexture>(m_owner, params, 6),
                      params.pool == PLAT_D3D_POOL_DEFAULT);
    }
    EPlatD3dResult CreateVertexBuffer(u32 bytes, u32, EPlatD3dPool pool, Buffer* buffer) override {
        return Create("CreateVertexBuffer", buffer, std::make_shared<CBuffer>(m_owner, bytes),
                      pool == PLAT_D3D_POOL_DEFAULT);
    }
    EPlatD3dResult CreateIndexBuffer(u32 bytes, u32, EPlatD3dPool pool, Buffer* buffer) override {
        return Create("CreateIndexBuffer", buffer, std::make_shared<CBuffer>(m_owner, bytes),
                      pool == PLAT_D3D_POOL_DEFAULT);
    }
    EPlatD3dResult CreateDeclaration(std::span<const PlatD3dElement> elements, Object* declaration) override {
        return Create("CreateDeclaration", declaration, std::make_shared<Declaration>(elements), false);
    }
    EPlatD3dResult CreateVertexShader(std::span<const u32> tokens, Object* shader) override {
        return Create("CreateVertexShader", shader, std::make_shared<Shader>(tokens), false);
    }
    EPlatD3dResult CreatePixelShader(std::span<const u32> tokens, Object* shader) override {
        return Create("CreatePixelShader", shader, std::make_shared<Shader>(tokens), false);
    }

    EPlatD3dResult StretchRect(const Surface& source, const Surface& dest) override {
        // Unlike Clear and the draws, this has to come outside BeginScene and EndScene.
        EXPECT_FALSE(m_isInScene);
        if (const EPlatD3dResult result = m_owner.Call("StretchRect")) return result;
        return Copy(*source, *dest);
    }
    EPlatD3dResult GetRenderTargetData(const Surface& source, const Surface& dest) override {
        if (const EPlatD3dResult result = m_owner.Call("GetRenderTargetData")) return result;
        // A target with several samples can't be read directly. The caller first has to bring it
        // into a plain one with StretchRect, which works here because the samples don't add to a
        // surface's bytes.
        return source->GetInfo().samples.type ? PLAT_D3D_INVALID_CALL : Copy(*source, *dest);
    }
    // Copies surface by surface in the order of source, so dest needs at least as many faces and
    // levels.
    EPlatD3dResult UpdateTexture(const Texture& source, const Texture& dest) override {
        const CTexture& from = static_cast<const CTexture&>(*source);
        for (u32 i = 0; i < from.m_surfaces.size(); ++i)
            Copy(*from.m_surfaces[i], *static_cast<CTexture&>(*dest).m_surfaces[i]);
        return m_owner.Call("UpdateTexture");
    }

    EPlatD3dResult SetTexture(u32 sampler, const Texture& texture) override {
        m_owner.m_textures[sampler] = texture;
        return m_owner.Call("SetTexture");
    }
    EPlatD3dResult SetStream(const Buffer& buffer, u32) override {
        m_stream = buffer;
        return m_owner.Call("SetStream");
    }
    EPlatD3dResult SetIndices(const Buffer& buffer) override {
        m_indices = buffer;
        return m_owner.Call("SetIndices");
    }
    // Vertex format and declaration replace each other, as in Direct3D 9: setting one clears the
    // other, so at a draw a test can tell which is in use.
    EPlatD3dResult SetVertexFormat(u32 fvf) override {
        m_owner.m_fvf = fvf;
        m_owner.m_declaration.clear();
        return m_owner.Call("SetVertexFormat");
    }
    EPlatD3dResult SetDeclaration(const Object& declaration) override {
        m_owner.m_fvf = 0;
        m_owner.m_declaration = static_cast<Declaration&>(*declaration).elements;
        return m_owner.Call("SetDeclaration");
    }
    EPlatD3dResult SetVertexShader(const Object& shader) override {
        // Null means no shader and shows as an empty list of tokens.
        m_owner.m_vertexShader = shader ? static_cast<Shader&>(*shader).tokens : std::vector<u32>();
        return m_owner.Call("SetVertexShader");
    }
    EPlatD3dResult SetPixelShader(const Object& shader) override {
        m_owner.m_pixelShader = shader ? static_cast<Shader&>(*shader).tokens : std::vector<u32>();
        return m_owner.Call("SetPixelShader");
    }
    EPlatD3dResult SetVertexConsts(u32 first, std::span<const Coord4f> values) override {
        // Range check against 256 registers: 6 values from register 250 on just fit.
        EXPECT_LE(first + values.size(), 256u);
        std::copy(values.begin(), values.end(), m_owner.m_vertexConsts + first);
        return m_owner.Call("SetVertexConsts");
    }
    EPlatD3dResult SetPixelConsts(u32 first, std::span<const Coord4f> values) override {
        EXPECT_LE(first + values.size(), 256u);
        std::copy(values.begin(), values.end(), m_owner.m_pixelConsts + first);
        return m_owner.Call("SetPixelConsts");
    }

    EPlatD3dResult Draw(EPlatD3dPrimitive primitive, u32 firstVertex, u32 primitives) override {
        EXPECT_TRUE(m_isInScene && m_stream);
        return Record("Draw", {false, false, primitive, firstVertex, primitives, {}});
    }
    EPlatD3dResult DrawIndexed(EPlatD3dPrimitive primitive, i32 baseVertex, u32 minIndex, u32 vertices, u32 firstIndex,
                               u32 primitives) override {
        EXPECT_TRUE(m_isInScene && m_stream && m_indices);
        const std::vector<u8>& bytes = static_cast<CBuffer&>(*m_indices).m_bytes;
        const u16* indices = reinterpret_cast<const u16*>(bytes.data()) + firstIndex;
        // Each index must lie in the range the caller announced: with minIndex 4 and 8 vertices, 4
        // to 11. Three indices per primitive are read, as for a list of triangles.
        for (u32 i = 0; i < primitives * 3; ++i)
            EXPECT_TRUE(indices[i] >= minIndex && indices[i] < minIndex + vertices);
        EXPECT_EQ(baseVertex, 0);
        return Record("DrawIndexed", {true, false, primitive, firstIndex, primitives, {}});
    }
    EPlatD3dResult DrawFromMemory(EPlatD3dPrimitive primitive, u32 primitives, const void* vertices,
                                  u32 stride) override {
        EXPECT_TRUE(m_isInScene);
        // 10 primitives take 20 vertices as separate lines, 11 as a strip, where neighbors share
        // one, and 30 as triangles.
        const u32 count = primitive == PLAT_D3D_LINES        ? primitives * 2
                          : primitive == PLAT_D3D_LINE_STRIP ? primitives + 1
                                                             : primitives * 3;
        const u8* bytes = static_cast<const u8*>(vertices);
        // The vertices are copied into the record, since the caller may reuse its memory right
        // after the draw.
        return Record("DrawFromMemory", {false, true, primitive, 0, primitives, {bytes, bytes + count * stride}});
    }

private:
    // Runs for a new device and after each reset. The depth surface takes size and samples from
    // the back buffer and differs in its format alone; both are bound at once, and the viewport
    // covers them.
    void MakeTargets(const PlatD3dPresent& params) {
        m_owner.m_present = params;
        m_backBuffer = m_target = std::make_shared<CSurface>(params.backBuffer);
        PlatD3dSurfaceInfo depth = params.backBuffer;
        depth.format = params.depthFormat;
        m_depth = m_currentDepth = std::make_shared<CSurface>(depth);
        m_owner.m_viewport = {0, 0, depth.width, depth.height};
    }
    // Adds the states, shaders and first texture as they are at this moment, so later changes
    // don't alter an earlier draw. A draw that is told to fail is recorded as well.
    EPlatD3dResult Record(const char* call, CD3d9Double::DrawCall draw) {
        draw.renderStates = m_owner.m_renderStates;
        draw.stageStates = m_owner.m_stageStates;
        draw.vertexShader = m_owner.m_vertexShader;
        draw.pixelShader = m_owner.m_pixelShader;
        draw.texture = m_owner.m_textures[0];
        m_owner.m_draws.push_back(std::move(draw));
        return m_owner.Call(call);
    }
    template <class T, class Made>
    EPlatD3dResult Create(const char* call, std::shared_ptr<T>* object, std::shared_ptr<Made> made, bool isDefault) {
        // On a planned failure the caller's pointer stays as it was, and the object just made goes
        // away with the argument.
        if (const EPlatD3dResult result = m_owner.Call(call)) return result;
        // Has to come before the move below, which leaves made empty.
        if (isDefault) m_defaults.push_back(made);
        *object = std::move(made);
        return PLAT_D3D_OK;
    }

    CD3d9Double& m_owner;
    // The first two are the device's own surfaces, the last two what is bound now; after
    // MakeTargets they are the same.
    Surface m_backBuffer, m_depth, m_target, m_currentDepth;
    Buffer m_stream, m_indices;
    // Weak, so that the list doesn't itself keep alive what Reset expects to be gone.
    std::vector<std::weak_ptr<IPlatD3dObject>> m_defaults;
    bool m_isInScene = false;
};

}  // namespace

// Begins as a card that can do everything asked about here. A test that wants a lesser one changes
// m_caps before the code under test calls GetCaps.
CD3d9Double::CD3d9Double() {
    m_caps = {.rasterizes = true,
              .transforms = true,
              .hasGamma = true,
              .hasAnisotropy = true,
              .hasTrilinear = true,
              .hasCubeMips = true,
              .hasAnyTextureSize = true,
              .maxAnisotropy = 16,
              .maxClipPlanes = 6,
              .maxVertexConsts = 256,
              .maxBlendStages = 8,
              .maxTextures = 8,
              .vertexShader = 0xFFFE0300,
              .pixelShader = 0xFFFF0300};
    PlatD3d9Set(this);
}
// The device and its objects refer to this double, so none of them may be called after it is gone.
CD3d9Double::~CD3d9Double() {
    PlatD3d9Set(nullptr);
}

// Plans a result for the next calls of that name, in place of an earlier plan. With 2 times for
// "Present", the first two return the result and the third is OK again.
void CD3d9Double::Answer(const char* call, EPlatD3dResult result, u32 times) {
    m_answers[call] = {result, times};
}
u32 CD3d9Double::Count(const char* call) const {
    return static_cast<u32>(std::count(m_calls.begin(), m_calls.end(), call));
}
// Logs the name first, so Count includes calls that fail. A plan that is used up stays in place
// with 0 times, which is tested before counting down so that it can't wrap around.
EPlatD3dResult CD3d9Double::Call(const char* name) {
    m_calls.push_back(name);
    const auto found = m_answers.find(name);
    if (found == m_answers.end() || !found->second.times) return PLAT_D3D_OK;
    --found->second.times;
    return found->second.result;
}

EPlatD3dResult CD3d9Double::GetIdentifier(u32, PlatD3dIdentifier* identifier) {
    *identifier = m_identifier;
    return Call("GetIdentifier");
}
// The first mode in the list is also the current one, so the list must not be empty.
EPlatD3dResult CD3d9Double::GetDisplayMode(u32, PlatD3dMode* mode) {
    *mode = m_modes[0];
    return Call("GetDisplayMode");
}
u32 CD3d9Double::GetModeCount(u32, EPlatD3dFormat) {
    return static_cast<u32>(m_modes.size());
}
EPlatD3dResult CD3d9Double::GetMode(u32, EPlatD3dFormat, u32 index, PlatD3dMode* mode) {
    *mode = m_modes.at(index);
    return Call("GetMode");
}
EPlatD3dResult CD3d9Double::GetCaps(u32, PlatD3dCaps* caps) {
    *caps = m_caps;
    return Call("GetCaps");
}
EPlatD3dResult CD3d9Double::CheckFormat(u32, EPlatD3dFormat, u32, EPlatD3dFormat format) {
    // A missing format is refused without an entry in the log, so Count("CheckFormat") tells how
    // many of the formats asked for were there.
    const bool isMissing = std::count(m_missingFormats.begin(), m_missingFormats.end(), format);
    return isMissing ? PLAT_D3D_NOT_AVAILABLE : Call("CheckFormat");
}
EPlatD3dResult CD3d9Double::CheckDepthMatch(u32, EPlatD3dFormat, EPlatD3dFormat, EPlatD3dFormat) {
    return Call("CheckDepthMatch");
}
// Answers two kinds of question: samples by quality exist if m_qualities isn't 0, and a plain
// number of samples exists if m_samples lists it. Neither is logged or can be planned with Answer.
EPlatD3dResult CD3d9Double::CheckSamples(u32, EPlatD3dFormat, u32 samples, u32* qualities) {
    *qualities = samples == PLAT_D3D_SAMPLES_BY_QUALITY ? m_qualities : 0;
    const bool has = samples == PLAT_D3D_SAMPLES_BY_QUALITY ? m_qualities > 0
                                                            : std::count(m_samples.begin(), m_samples.end(), samples);
    return has ? PLAT_D3D_OK : PLAT_D3D_NOT_AVAILABLE;
}
EPlatD3dResult CD3d9Double::CreateDevice(u32, u32 processing, const PlatD3dPresent& params,
                                         std::unique_ptr<IPlatD3dDevice>* device) {
    // Kept even if the creation fails, so after several tries a test sees the processing of the
    // last one. The caller's device is only set on success.
    m_processing = processing;
    const EPlatD3dResult result = Call("CreateDevice");
    if (result == PLAT_D3D_OK) *device = std::make_unique<CDevice>(*this, params);
    return result;
}
// Fills in the sizes in either case; the return value tells the caller whether they may be used.
bool CD3d9Double::GetMemory(u32, PlatD3dMemory* memory) {
    *memory = {u"Test card", m_dedicatedMemory, m_sharedMemory};
    return m_hasDxgi;
}
