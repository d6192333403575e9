#pragma once
#include <string>
#include <unordered_map>

#include "Graphics/Ddi/DdiContextInternal.h"
#include "Graphics/Gles3/GlslInternal.h"
#include "Platform/PlatGl.h"

// The OpenGL ES 3 device. All its files share this context; each holds the operations of one subject.

class CGlContext;

constexpr u32 GL_ADAPTER_FLAGS = GR_CAPS_CUBE_MIPS | GR_CAPS_TRILINEAR | GR_CAPS_GAMMA | GR_CAPS_HARDWARE_CURSOR |
                                 GR_CAPS_HARDWARE_RASTER | GR_CAPS_HARDWARE_TRANSFORM | GR_CAPS_ANY_TEXTURE_SIZE |
                                 GR_CAPS_PIXEL_SHADER_1_1 | GR_CAPS_PIXEL_SHADER_1_4 | GR_CAPS_PIXEL_SHADER_2_0 |
                                 GR_CAPS_RENDER_TARGETS | GR_CAPS_RENDER_TARGET_ALPHA | GR_CAPS_STENCIL |
                                 GR_CAPS_VERTEX_SHADER_1 | GR_CAPS_VERTEX_SHADER_2 | 0x4000000;
static_assert(GL_ADAPTER_FLAGS == 0x07B3C1F1);
constexpr u32 GL_VIDEO_MEMORY = 64 << 20;  // nobody knows: enough for good settings

constexpr u32 GL_SHADING_TESTS_KEPT_DEPTH = 0x80000000;  // of m_shadingFlags

constexpr u32 GL_UNIT_KEPT_DEPTH = 8;  // the units before it are those of passes
constexpr u32 GL_UNIT_UPLOAD = 9;      // where textures are bound to be written

struct GlDepthTexture {  // shared by the render targets of one size
    ~GlDepthTexture() { glDeleteTextures(1, &name); }
    const Coord2u dims;
    const u32 name;
};

struct GlTexture final : DdiTexture {
    ~GlTexture() override { glDeleteTextures(1, &name); }
    u32 name = 0;  // 0: there was no room
    std::shared_ptr<GlDepthTexture> depth;
};

class CGlBuffer final : public CDdiBuffer {
public:
    CGlBuffer(CGlContext& context, EDdiBuffer kind, u32 bytes, bool isPerFrame);
    ~CGlBuffer() override;
    void* Lock(u32 offset, u32 bytes, bool discard) override;
    void Unlock() override;

    struct Array {  // how the vertices of one format are read
        u32 fvf;
        u32 name;
        u32 indexSerial;  // of the index buffer that belongs to it now (DdiRange)
    };
    Array& GetArray(u32 fvf);

    CGlContext& m_context;
    u32 m_name = 0;
    std::vector<Array> m_arrays;

private:
    void* m_locked = nullptr;
    u32 m_lockedOffset = 0, m_lockedBytes = 0;
    bool m_discards = false;
};

class CGlPass final : public CDdiPass {
public:
    CGlPass(CGlContext& context, ShaderPass pass);

    struct States {
        bool blends;
        u16 source, dest;  // factors of the blend
        u16 culledFace;    // 0: none
        u16 stencilFunc, stencilOp;
        bool operator==(const States&) const = default;
    };
    States m_states;
    u32 m_samplers[SHADER_MAX_STAGES];
};

class CGlProgram final : public CDdiProgram {
public:
    ~CGlProgram() override;
    u32 m_name = 0;
    std::vector<Coord4f> m_sent;
};

class CGlContext : public CDdiContext {
public:
    using CDdiContext::CDdiContext;

    u32 Create(u32 adapter) override;
    void Destroy() override;
    u32 CheckDevice() override;
    bool MakeDevice(u32 mode) override;
    u32 Reset() override;
    void Clear(u32 flags, GrColor color) override;
    void Present(bool skip) override;
    u32 ReadBack(const DdiCmdReadBack& command) override;
    u32 CopyBackBuffer(const DdiTexture& target) override;
    u32 SetRenderTarget(DdiTexture* target, const DdiTexture* depth, bool hasDepth) override;
    void SetViewport(const Coord2i& corner, const Coord2i& dims) override;
    u32 ExecuteOther(const GrCommand& command) override;

    u32 GetTextureFormats(const DdiTexture& texture) const override;
    std::unique_ptr<DdiTexture> NewTexture() override { return std::make_unique<GlTexture>(); }
    bool MakeTexture(DdiTexture& texture) override;
    void UpdateTexture(DdiTexture& texture, const Rect4i& rect) override;
    void SetTexture(u32 unit, DdiTexture* texture) override;

    std::unique_ptr<CDdiBuffer> MakeBuffer(EDdiBuffer kind, u32 bytes, bool isPerFrame) override;
    std::unique_ptr<CDdiPass> MakePass(ShaderPass pass) override;
    CDdiProgram* MakeProgram(CDdiPass& pass, const DdiProgramKey& key) override;

    void ApplyPass(CDdiPass& pass) override;
    void ApplyProgram(CDdiProgram& program) override;
    void SendConst(const DdiProgramConst& constant, const Coord4f* values, u32 rows) override;
    void SetColorWrites(EDdiColorWrites writes) override;
    void SetDepth(const DdiDepth& depth) override;
    void Draw(const DdiGeometry& geometry, u32 drawFlags) override;

    void BindTexture(u32 unit, u32 target, u32 name);
    void BindArray(u32 name);
    u32 GetSampler(const DdiStates& states);
    u8* GetScratch(EDdiBuffer kind, u32 bytes);  // holds until the next call for the kind
    void ForgetArray(u32 name) {
        if (m_array == name) m_array = 0;
    }

protected:
    virtual bool MakeSurface();
    virtual void DropSurface();
    virtual void DropDevice();  // with everything that it holds; the next record that draws makes a new one
    virtual f32 FindMaxAnisotropy() const;

    u32 m_framebuffer = 0;  // of all textures that are drawn into

private:
    EGLContext MakeContext() const;
    void LoseDevice();
    void SetFirstStates();
    std::shared_ptr<GlDepthTexture> GetDepthTexture(const Coord2u& dims);
    void KeepDepth(std::shared_ptr<GlDepthTexture> depth, bool isForWindow);
    void AttachTarget(u32 framebuffer, const GlTexture& target, u32 depth);
    u32 CompileShader(u32 kind, const std::string& text);
    CGlProgram* LinkProgram(u32 vertex, u32 fragment);
    CGlProgram* MakeFallback(u32 fvf);

    EGLDisplay m_display = EGL_NO_DISPLAY;
    EGLConfig m_config = nullptr;
    EGLContext m_eglContext = EGL_NO_CONTEXT;
    EGLSurface m_surface = EGL_NO_SURFACE;

    std::vector<std::weak_ptr<GlDepthTexture>> m_depthTextures;
    // The last one in use: what is drawn into the window afterwards is hidden by it, too.
    std::shared_ptr<GlDepthTexture> m_keptDepth;
    Coord2i m_viewportCorner, m_viewportDims;

    // What the device has.
    u32 m_activeUnit = 0;
    u32 m_array = 0;
    u32 m_boundSamplers[SHADER_MAX_STAGES] = {};
    CGlPass::States m_states = {};
    bool m_hasStencilMarks = false;  // something was written into the stencil buffer
    f32 m_maxAnisotropy = 1;

    struct Sampler {
        DdiStates states;
        u32 name;
    };
    std::vector<Sampler> m_samplers;
    std::unordered_map<std::string, u32> m_shaderNames;               // by text; 0: refused
    std::unordered_map<u64, std::unique_ptr<CGlProgram>> m_programs;  // by vertex and fragment shader
    TArray<u8> m_scratch[DDI_BUFFERS];
};
