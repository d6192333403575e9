/*
 * Sets up and tears down the EGL context and its window surface, and clears, presents, reads back
 * and switches targets. Create only proves that OpenGL ES 3 is there; the lasting context comes
 * with the first surface in MakeSurface, which CheckDevice calls when there is none. DropSurface
 * keeps the context for a new window size, DropDevice gives up both, and after LoseDevice the next
 * CheckDevice starts afresh. Textures drawn into share one framebuffer object, and the depth of
 * the last one can be kept to test drawing in the window.
 */
#include <algorithm>
#include <utility>

#include "Base/Log.h"
#include "Graphics/Gles3/GlContextInternal.h"
#include "Image/ImgFlip.h"
#include "Image/ImgFormat.h"

// The device: its surface on the window, its targets, and what happens to them as a whole.

// ---- Life ----

u32 CGlContext::Create(u32 adapter) {
    if (adapter) return DDI_RESULT_NO_DEVICE;
    if (!CreateWindow()) return DDI_RESULT_NO_DEVICE;
    m_display = PlatGlDisplay(m_window->GetHandle());
    if (m_display == EGL_NO_DISPLAY) {
        LogMsg(LOG_ERROR, "eglInitialize failed: 0x%04x", static_cast<u32>(eglGetError()));
        return DDI_RESULT_NO_API;
    }
    if (!PlatGlChooseConfig(m_display, m_window->GetHandle(), &m_config)) return DDI_RESULT_NO_DEVICE;
    // The probe only shows whether the driver can make an ES 3 context with this config.
    // MakeSurface makes the one that is used, together with the first surface.
    const EGLContext probe = MakeContext();
    if (probe == EGL_NO_CONTEXT) {
        LogMsg(LOG_ERROR, "The driver has no OpenGL ES 3: 0x%04x", static_cast<u32>(eglGetError()));
        return DDI_RESULT_NO_API;
    }
    eglDestroyContext(m_display, probe);
    m_caps = GL_ADAPTER_FLAGS;
    m_depthFromMinusOne = true;
    m_maxBones = 67;
    m_settings.hasCovers = true;
    return DDI_RESULT_OK;
}

void CGlContext::Destroy() {
    DropDevice();
    DestroyWindow();
}

u32 CGlContext::CheckDevice() {
    return m_surface != EGL_NO_SURFACE || MakeSurface() ? DDI_RESULT_OK : DDI_RESULT_NO_DEVICE;
}

EGLContext CGlContext::MakeContext() const {
    const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 3, EGL_NONE};
    eglBindAPI(EGL_OPENGL_ES_API);
    return eglCreateContext(m_display, m_config, EGL_NO_CONTEXT, version);
}

// Leaves the new surface current, or returns false with m_surface empty, so that CheckDevice can
// try again. An existing context keeps its objects and states; only a new one gets SetFirstStates,
// which needs it to be current already.
bool CGlContext::MakeSurface() {
    if (!m_window || !m_config) return false;
    m_surface = PlatGlCreateSurface(m_display, m_config, m_window->GetHandle());
    if (m_surface == EGL_NO_SURFACE) {
        LogMsgThrottled(LOG_ERROR, __FILE__, __LINE__, "No surface to draw on: 0x%04x",
                        static_cast<u32>(eglGetError()));
        return false;
    }
    const bool isNew = m_eglContext == EGL_NO_CONTEXT;
    if (isNew) m_eglContext = MakeContext();
    // This also fails if MakeContext gave no context. LoseDevice then takes back the surface, so
    // nothing half made stays behind.
    if (!eglMakeCurrent(m_display, m_surface, m_surface, m_eglContext)) {
        LoseDevice();
        return false;
    }
    EGLint width = 0, height = 0;
    eglQuerySurface(m_display, m_surface, EGL_WIDTH, &width);
    eglQuerySurface(m_display, m_surface, EGL_HEIGHT, &height);
    m_backBufferDims = {static_cast<u32>(width), static_cast<u32>(height)};
    if (isNew) SetFirstStates();
    // A driver may have forgotten it while the context had no surface.
    constexpr GLenum BACK = GL_BACK;
    glDrawBuffers(1, &BACK);
    glReadBuffer(BACK);
    ApplyViewport();
    return true;
}

void CGlContext::DropSurface() {
    eglMakeCurrent(m_display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    if (m_surface != EGL_NO_SURFACE) eglDestroySurface(m_display, m_surface);
    m_surface = EGL_NO_SURFACE;
    // Only now does Mesa look which surfaces are gone. If the next one got the same address first, the context would
    // keep the buffers of this one as long as it lives.
    eglMakeCurrent(m_display, EGL_NO_SURFACE, EGL_NO_SURFACE, m_eglContext);
}

// What calls GL to delete itself, as CGlProgram does, has to go while the context is current.
// Samplers and the framebuffer are just forgotten: their names go with the context, which shares
// nothing. If m_framebuffer weren't 0, AttachTarget would bind a name that the next context
// doesn't know.
void CGlContext::DropDevice() {
    m_shaders.DestroyAll();
    m_programs.clear();
    m_shaderNames.clear();
    m_samplers.clear();
    m_textures.DestroyAll();
    m_buffers.DestroyAll();
    KeepDepth(nullptr, false);
    m_framebuffer = 0;
    ResetTarget();
    DropSurface();
    eglMakeCurrent(m_display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroyContext(m_display, std::exchange(m_eglContext, EGL_NO_CONTEXT));
}

// The error is read before DropDevice, whose own EGL calls would overwrite it. The renderer is
// told last, when nothing of the old device is left.
void CGlContext::LoseDevice() {
    LogMsgThrottled(LOG_ERROR, __FILE__, __LINE__, "The graphics device is lost: 0x%04x",
                    static_cast<u32>(eglGetError()));
    DropDevice();
    m_renderer.DdiDeviceReset(m_deviceId);
}

void CGlContext::SetFirstStates() {
    // With the default of 4, OpenGL would take a row of 5 bytes to fill 8. With 1 the rows follow
    // each other without gaps.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    m_activeUnit = m_array = 0;
    std::fill(std::begin(m_boundSamplers), std::end(m_boundSamplers), 0);
    // A new context starts with these values. ApplyPass leaves out calls for what the cache
    // already holds, so a cache that differed from the context would keep a wrong state in place.
    m_states = {false, GL_ONE, GL_ZERO, 0, GL_ALWAYS, GL_KEEP};
    m_hasStencilMarks = false;
    m_draw.Forget();
    // What vertices don't have.
    glVertexAttrib4f(GLSL_ATTRIBUTE_COLOR, 1, 1, 1, 1);

    m_maxAnisotropy = FindMaxAnisotropy();
    m_settings.anisotropy = m_maxAnisotropy > 1 ? 4 : 0;
    WriteMetric(GR_METRIC_CAPS, m_caps);
    WriteMetric(GR_METRIC_VIDEO_MEMORY, GL_VIDEO_MEMORY);
    for (const u32 family : {GR_METRIC_VENDOR_FAMILY, GR_METRIC_VENDOR_FAMILY2})
        WriteMetric(family, 1);  // a middling card, as the first start takes it
}

// Stays at 1 if the driver doesn't list the extension, where the query would be an error.
// GetSampler then sets no anisotropy, and the setting becomes 0 instead of 4.
f32 CGlContext::FindMaxAnisotropy() const {
    constexpr GLenum MAX_ANISOTROPY = 0x84FF;  // GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT
    f32 most = 1;
    GLint count = 0;
    glGetIntegerv(GL_NUM_EXTENSIONS, &count);
    for (GLint i = 0; i < count; ++i)
        if (!StrCmp(reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, i)), "GL_EXT_texture_filter_anisotropic"))
            glGetFloatv(MAX_ANISOTROPY, &most);
    return most;
}

// ---- Settings ----

// Also without a surface: the next record that draws tries again.
bool CGlContext::MakeDevice(u32) {
    const Rect4i client = PlatWindowGetRect(m_window->GetHandle());
    const Coord2u dims = {static_cast<u32>(client.Width()), static_cast<u32>(client.Height())};
    if (m_surface != EGL_NO_SURFACE && dims != m_backBufferDims) DropSurface();  // the context keeps the rest
    m_backBufferDims = dims;
    if (CheckDevice() == DDI_RESULT_OK) eglSwapInterval(m_display, GetMetric(GR_METRIC_VSYNC, 1) != 0);
    WriteMetric(GR_METRIC_DESKTOP_REFRESH, PlatDisplayGetRefreshRate(m_window->GetHandle()));
    return true;
}

u32 CGlContext::Reset() {
    m_textures.ForgetFailed();  // the rest lasts
    return DDI_RESULT_OK;
}

u32 CGlContext::ExecuteOther(const GrCommand& command) {
    if (command.id == DDI_CMD_PERF_HUD || command.id == DDI_CMD_PERF_GRAPH || command.id == DDI_CMD_DESTROY_RESOURCE)
        return DDI_RESULT_OK;  // there is no performance overlay
    LogMsg(LOG_DEBUG, "GlES DDI command not implemented: %d", command.id);
    return DDI_RESULT_BAD_COMMAND;
}

// ---- Frames ----

void CGlContext::Clear(u32 flags, GrColor color) {
    // glClear obeys the write masks, which the last draw may have left off.
    m_draw.AllowWrites();
    if (flags & GR_CLEAR_COLOR)
        glClearColor((color >> 16 & 0xFF) / 255.0f, (color >> 8 & 0xFF) / 255.0f, (color & 0xFF) / 255.0f,
                     (color >> 24) / 255.0f);
    if (flags & GR_CLEAR_DEPTH && m_renderTarget == DDI_INVALID_ID) KeepDepth(nullptr, false);
    const Coord2u target = GetTargetDims();
    // glClear ignores the viewport but heeds the scissor, so a smaller viewport becomes a scissor
    // for this one clear. It must be off again afterwards: SetRenderTarget clears the whole window
    // without touching it.
    const bool isWhole = m_viewportDims == Coord2i{static_cast<i32>(target.x), static_cast<i32>(target.y)};
    if (!isWhole) {
        glEnable(GL_SCISSOR_TEST);
        glScissor(m_viewportCorner.x, m_viewportCorner.y, m_viewportDims.x, m_viewportDims.y);
    }
    // Depth and stencil share their memory: it is quicker to clear both.
    const bool clearsStencil = flags & GR_CLEAR_STENCIL || (flags & GR_CLEAR_DEPTH && !m_hasStencilMarks);
    glClear((flags & GR_CLEAR_COLOR ? GL_COLOR_BUFFER_BIT : 0) | (flags & GR_CLEAR_DEPTH ? GL_DEPTH_BUFFER_BIT : 0) |
            (clearsStencil ? GL_STENCIL_BUFFER_BIT : 0));
    if (!isWhole) glDisable(GL_SCISSOR_TEST);
}

void CGlContext::Present(bool skip) {
    if (!skip && !eglSwapBuffers(m_display, m_surface)) LoseDevice();
}

// Reads the current target into scratch memory with 4 bytes a pixel, from which convert fills the
// caller's bits. An empty target counts as success and leaves those bits untouched. glReadPixels
// starts with the bottom row, hence the flip.
u32 CGlContext::ReadBack(const DdiCmdReadBack& command) {
    const Coord2u dims = GetTargetDims();
    if (!dims.x || !dims.y) return DDI_RESULT_OK;
    const u32 pitch = dims.x * sizeof(GrColor);
    u8* pixels = GetScratch(DDI_BUFFER_VERTICES, pitch * dims.y);
    glReadPixels(0, 0, static_cast<GLsizei>(dims.x), static_cast<GLsizei>(dims.y), GL_RGBA, GL_UNSIGNED_BYTE, pixels);
    if (m_renderTarget == DDI_INVALID_ID)  // the window's alpha means nothing
        for (u32 i = 3; i < pitch * dims.y; i += sizeof(GrColor))
            pixels[i] = 0xFF;
    ImgFlip(&pixels, GR_FORMAT_ABGR8888, dims, 1, false, true);
    command.convert(command.bits, command.format, command.dims, pixels, GR_FORMAT_ABGR8888, dims, pitch);
    return DDI_RESULT_OK;
}

// ---- Targets ----

std::shared_ptr<GlDepthTexture> CGlContext::GetDepthTexture(const Coord2u& dims) {
    // The list holds weak pointers, so it keeps no depth alive by itself. With the expired ones
    // gone first, each lock below gives a depth that can be asked for its size.
    std::erase_if(m_depthTextures, [](const auto& depth) { return depth.expired(); });
    for (const std::weak_ptr<GlDepthTexture>& depth : m_depthTextures)
        if (auto found = depth.lock(); found->dims == dims) return found;
    u32 name;
    glGenTextures(1, &name);
    BindTexture(GL_UNIT_UPLOAD, GL_TEXTURE_2D, name);
    glTexStorage2D(GL_TEXTURE_2D, 1, GL_DEPTH24_STENCIL8, static_cast<GLsizei>(dims.x), static_cast<GLsizei>(dims.y));
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC, GL_LEQUAL);
    std::shared_ptr<GlDepthTexture> depth(new GlDepthTexture{dims, name});
    m_depthTextures.push_back(depth);
    return depth;
}

void CGlContext::KeepDepth(std::shared_ptr<GlDepthTexture> depth, bool isForWindow) {
    m_keptDepth = std::move(depth);
    // The test is on only in the window and only at the same size: in a window of 1920 x 1080 a
    // depth of 960 x 540 isn't tested, though it stays kept. MakeProgram looks for the same flag
    // in its key.
    const bool isTested = isForWindow && m_keptDepth && m_keptDepth->dims == m_backBufferDims;
    m_shadingFlags = isTested ? GL_SHADING_TESTS_KEPT_DEPTH : 0;
    if (isTested) BindTexture(GL_UNIT_KEPT_DEPTH, GL_TEXTURE_2D, m_keptDepth->name);
}

void CGlContext::AttachTarget(u32 framebuffer, const GlTexture& target, u32 depth) {
    // The one framebuffer object changes its attachments from target to target. A depth of 0
    // detaches the former one.
    if (!m_framebuffer) glGenFramebuffers(1, &m_framebuffer);
    glBindFramebuffer(framebuffer, m_framebuffer);
    glFramebufferTexture2D(framebuffer, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, target.name, 0);
    glFramebufferTexture2D(framebuffer, GL_DEPTH_STENCIL_ATTACHMENT, GL_TEXTURE_2D, depth, 0);
}

// Without a depth of their own the targets of one size share one.
u32 CGlContext::SetRenderTarget(DdiTexture* target, const DdiTexture* depth, bool hasDepth) {
    if (target) {
        GlTexture& texture = static_cast<GlTexture&>(*target);
        if (depth) {
            AttachTarget(GL_FRAMEBUFFER, texture, static_cast<const GlTexture*>(depth)->name);
            KeepDepth(nullptr, false);
            return DDI_RESULT_OK;
        }
        if (hasDepth && !texture.depth) texture.depth = GetDepthTexture(texture.dims);
        AttachTarget(GL_FRAMEBUFFER, texture, hasDepth ? texture.depth->name : 0);
        // A target without depth leaves the kept one alone, so that it can still be tested once
        // the window is back. The test is off meanwhile: a target with depth would otherwise read
        // what it is writing.
        KeepDepth(hasDepth ? texture.depth : m_keptDepth, false);
        return DDI_RESULT_OK;
    }
    // m_renderTarget and m_hasDepth must still describe the target that is being left.
    const bool hadDepth = m_renderTarget != DDI_INVALID_ID && m_hasDepth;
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    KeepDepth(m_keptDepth, true);
    if (hadDepth && m_shadingFlags) {  // which takes the place of the window's own
        m_draw.AllowWrites();
        glClear(GL_DEPTH_BUFFER_BIT);
    }
    return DDI_RESULT_OK;
}

u32 CGlContext::CopyBackBuffer(const DdiTexture& target) {
    // Only the draw side is bound, and the blit reads from where the read side points, so the
    // window has to be the current target. Both rectangles have the size of the texture, so
    // nothing is scaled.
    AttachTarget(GL_DRAW_FRAMEBUFFER, static_cast<const GlTexture&>(target), 0);
    const GLint width = static_cast<GLint>(target.dims.x), height = static_cast<GLint>(target.dims.y);
    glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    return DDI_RESULT_OK;
}

void CGlContext::SetViewport(const Coord2i& corner, const Coord2i& dims) {
    m_viewportCorner = corner;
    m_viewportDims = dims;
    glViewport(corner.x, corner.y, dims.x, dims.y);
}
