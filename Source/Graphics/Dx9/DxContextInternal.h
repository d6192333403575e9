#pragma once
#include <bit>
#include <limits>
#include <map>
#include <unordered_map>

#include "Graphics/Ddi/DdiContextInternal.h"
#include "Graphics/Dx9/DxAdapterInternal.h"
#include "Graphics/Dx9/DxPerfHudInternal.h"

// The Direct3D 9 device. All its files share this context; each holds the operations of one subject.

class CDxContext;

#define DX_CHECK(result) DxCheck(result, __FILE__, __LINE__)
void DxCheck(EPlatD3dResult result, const char* file, u32 line);  // for calls that can't fail

// What one group of states has on the device. Whatever isn't set there has its default.
class CDxStates {
public:
    void Forget() { m_set = 0; }
    // Sends what changes: states that the block doesn't name return to their defaults.
    template <class Default, class Send>
    void Apply(const DdiStates& block, Default getDefault, Send send) {
        u64 mask = 0;
        for (const GrStateValue& entry : block)
            mask |= u64{1} << entry.state;
        for (u64 left = m_set & ~mask; left; left &= left - 1) {
            const u32 state = std::countr_zero(left);
            send(state, getDefault(state));
        }
        for (const GrStateValue& entry : block) {
            if (m_set >> entry.state & 1 && m_values[entry.state] == entry.value) continue;
            send(entry.state, m_values[entry.state] = entry.value);
        }
        m_set = mask;
    }

private:
    u64 m_set = 0;  // bit n: state n
    u32 m_values[64];
};

struct DxTexture final : DdiTexture {
    IPlatD3dDevice::Texture device;
    f32 usage = std::numeric_limits<f32>::infinity();  // the least of its last frame
    u32 lastFrame = 0;
    u32 skippedLevels = 0;

    bool IsManaged() const { return !IsRenderTarget(); }
    u32 GetBytes(u32 skipped) const;  // of the card's memory
};

class CDxBuffer final : public CDdiBuffer {
public:
    CDxBuffer(CDxContext& context, EDdiBuffer kind, u32 bytes, bool isPerFrame, IPlatD3dDevice::Buffer device)
        : CDdiBuffer(kind, bytes, isPerFrame), m_context(context), m_device(std::move(device)) {}
    void* Lock(u32 offset, u32 bytes, bool discard) override;
    void Unlock() override { m_device->Unlock(); }

    CDxContext& m_context;
    const IPlatD3dDevice::Buffer m_device;
};

class CDxProgram final : public CDdiProgram {
public:
    IPlatD3dDevice::Object m_vertex, m_pixel;  // without the second one the stages of the pass draw
    u32 m_fvf = 0;
    bool m_hasFog = false;
    bool operator==(const CDxProgram& other) const;
};

class CDxContext final : public CDdiContext {
public:
    using CDdiContext::CDdiContext;

    u32 Create(u32 adapter) override;
    void Destroy() override;
    u32 CheckDevice() override;
    bool MakeDevice(u32 mode) override;  // or resets it
    void ApplySettings(u32 pending) override;
    u32 Reset() override;
    Coord2u GetFullScreenDims() override;
    void Clear(u32 flags, GrColor color) override;
    void Present(bool skip) override;
    u32 ReadBack(const DdiCmdReadBack& command) override;
    u32 CopyBackBuffer(const DdiTexture& target) override;
    u32 SetRenderTarget(DdiTexture* target, const DdiTexture* depth, bool hasDepth) override;
    void SetViewport(const Coord2i& corner, const Coord2i& dims) override;
    void OnUserRequest(const WindowEvent& event) override;
    u32 ExecuteOther(const GrCommand& command) override;

    u32 GetTextureFormats(const DdiTexture& texture) const override;
    std::unique_ptr<DdiTexture> NewTexture() override { return std::make_unique<DxTexture>(); }
    bool MakeTexture(DdiTexture& texture) override;
    void MakePlaceholder(DdiTexture& texture) override;
    void UpdateTexture(DdiTexture& texture, const Rect4i& rect) override;
    void UseTexture(DdiTexture& texture) override;
    void SetTexture(u32 unit, DdiTexture* texture) override;

    std::unique_ptr<CDdiBuffer> MakeBuffer(EDdiBuffer kind, u32 bytes, bool isPerFrame) override;
    CDdiProgram* MakeProgram(CDdiPass& pass, const DdiProgramKey& key) override;

    u32 BeginBatch(GrColor ambient) override;
    void EndBatch() override;
    void ApplyPass(CDdiPass& pass) override;
    void ApplyProgram(CDdiProgram& program) override;
    void SendConst(const DdiProgramConst& constant, const Coord4f* values, u32 rows) override;
    void SetColorWrites(EDdiColorWrites writes) override;
    void SetDepth(const DdiDepth& depth) override;
    void Draw(const DdiGeometry& geometry, u32 drawFlags) override;

    void OnDriverError() { m_hasDriverError = true; }  // nothing is drawn until the frame ends and the program is told
    u32 GetCompat() const { return m_adapter.compat.flags; }

private:
    static constexpr u32 CONST_REGISTERS = 256;

    // The device
    void ChangeMode(u32 mode);
    PlatD3dMode GetDesktopMode() const;
    PlatD3dPresent GetPresentParams(u32 mode);
    bool CreateDevice(const PlatD3dPresent& params);
    void ReleaseForReset();  // all that a reset doesn't allow to be there
    void PrepareDevice();
    u32 GetDeviceCaps() const;  // EGrCaps
    void ReportDevice() const;
    void ApplyGamma();
    bool OpenScene();
    void CloseScene();
    void DrawPerfHud();
    u32 GetTargetBytes() const;
    IPlatD3dDevice::Surface ResolveBackBuffer();
    u32 CopyToSystem(const IPlatD3dDevice::Surface& source);  // into m_readBack
    u32 GetDepthFor(const Coord2u& dims, IPlatD3dDevice::Surface* depth);

    // Textures
    void ProbeFormats();
    bool SkipLevels(DxTexture* texture, u32 levels);
    u32 GetDetail(const DdiTexture& texture) const;  // levels that the setting leaves out
    void SetTextureDetail(u32 levels);
    void GovernTextures(u32 targetBytes);

    // States and shaders
    void ResetStates();
    void SetRenderState(u32 state, u32 value) { DX_CHECK(m_device->SetRenderState(state, value)); }
    void ApplyStage(u32 stage, const DdiStates& states);
    void ApplySampler(u32 unit, const DdiStates& states);
    void SetVertexFormat(u32 fvf);
    IPlatD3dDevice::Object GetShader(const ShaderProgram& program);
    bool AddVertexShader(const ShaderProgram& source, CDxProgram* program);
    bool AddConsts(const ShaderProgram& source, CDxProgram* program);

    DxAdapters m_adapters;  // held as long as the device is there
    DxAdapter m_adapter;
    std::unique_ptr<IPlatD3dDevice> m_device;
    PlatD3dPresent m_present;
    bool m_isSoftware = false;  // the processor transforms vertices
    bool m_isLost = false;
    bool m_isInScene = false, m_isInBatch = false;
    bool m_hasDriverError = false;
    u32 m_minFrameMs = 0;
    u64 m_lastPresent = 0;

    IPlatD3dDevice::Surface m_backBuffer, m_depth;
    IPlatD3dDevice::Surface m_largeDepth;  // for targets that the device's own is too small for
    IPlatD3dDevice::Surface m_readBack;

    std::unique_ptr<CDxPerfHud> m_perfHud;

    u32 m_textureFormats = 0, m_targetFormats = 0;  // a bit for each EGrFormat
    u32 m_frame = 1;
    u32 m_frameTextureBytes = 0;
    u32 m_textureDetail = 0;  // top levels that are left out
    u32 m_lastReduction = 0;  // frame in which the governor last took levels away

    // What the device has.
    CDxStates m_renderStates, m_samplerStates[SHADER_MAX_STAGES], m_stageStates[SHADER_MAX_STAGES];
    Coord4f m_vertexConsts[CONST_REGISTERS], m_pixelConsts[CONST_REGISTERS];
    GrColor m_ambient = 0;
    Coord4f m_textureFactor, m_fogColor, m_bumpMatrices[SHADER_MAX_STAGES];
    IPlatD3dDevice::Object m_vertexShader, m_pixelShader;
    u32 m_vertexFormat = 0;  // EGrFvf
    bool m_hasFog = false, m_isMultisampled = true;
    IPlatD3dDevice::Buffer m_stream, m_indices;
    u32 m_stride = 0;

    std::unordered_map<u32, IPlatD3dDevice::Object> m_declarations;      // by EGrFvf
    std::map<std::vector<u32>, IPlatD3dDevice::Object> m_shaderObjects;  // by tokens; null: refused
    std::vector<std::unique_ptr<CDxProgram>> m_programs;
};

u32 DxFormatToGr(EPlatD3dFormat format);  // of a surface that is read
u32 DxSurfaceBytes(const PlatD3dSurfaceInfo& info);

// The word of a format that needs no declaration, else 0.
u32 DxFvfFromGr(u32 fvf);
std::vector<PlatD3dElement> DxFvfGetElements(u32 fvf);
