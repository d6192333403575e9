#include "Graphics/Gles3/GlSoftwareInternal.h"

#include <utility>

#include "Event/Event.h"

// ---- Life ----

bool CGlSoftwareContext::MakeSurface() {
    if (!CGlContext::MakeSurface()) return false;
    m_picture = PlatPictureCreate(m_window->GetHandle(), m_backBufferDims);
    return true;
}

void CGlSoftwareContext::DropSurface() {
    PlatPictureDestroy(std::exchange(m_picture, nullptr));
    m_isFrameWaiting = false;
    CGlContext::DropSurface();
}

void CGlSoftwareContext::DropDevice() {
    for (GLsync& fence : m_fences)
        glDeleteSync(std::exchange(fence, nullptr));
    CGlContext::DropDevice();
}

// ---- Frames ----

void CGlSoftwareContext::Paint() {
    m_waitingCorners = 0;
    if (!std::exchange(m_isScenePending, false)) return;
    GLsync& fence = m_fences[m_fenceCount++ % std::size(m_fences)];
    glDeleteSync(fence);
    fence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
}

// Waits until everything is painted. That holds the next frame up least just before it draws into the window or into a
// texture with depth. If that texture were drawn while this frame is still painted, whoever reads it would wait, too.
void CGlSoftwareContext::ShowFrame() {
    if (!std::exchange(m_isFrameWaiting, false)) return;
    u8* const pixels = m_window ? PlatPictureLock(m_picture) : nullptr;
    if (!pixels) return;
    constexpr GLenum BGRA = 0x80E1, FROM_TOP = 0x93A4;  // GL_BGRA_EXT, GL_PACK_REVERSE_ROW_ORDER_ANGLE
    if (!IsInWindow()) glBindFramebuffer(GL_READ_FRAMEBUFFER, 0);
    glPixelStorei(FROM_TOP, GL_TRUE);
    glReadPixels(0, 0, static_cast<GLsizei>(m_backBufferDims.x), static_cast<GLsizei>(m_backBufferDims.y), BGRA,
                 GL_UNSIGNED_BYTE, pixels);
    glPixelStorei(FROM_TOP, GL_FALSE);
    if (!IsInWindow()) glBindFramebuffer(GL_READ_FRAMEBUFFER, m_framebuffer);
    PlatPictureShow(m_picture);
}

void CGlSoftwareContext::Present(bool skip) {
    if (skip || !m_picture) return CGlContext::Present(skip);
    Paint();
    m_isFrameWaiting = true;
    if (!EventIsFrameLate()) ShowFrame();  // else painting ends while the next frame is being prepared
}

void CGlSoftwareContext::BeginToDraw() {
    if (IsInWindow()) ShowFrame();
    m_isScenePending = true;
}

void CGlSoftwareContext::Clear(u32 flags, GrColor color) {
    BeginToDraw();
    CGlContext::Clear(flags, color);
}

// The driver works out the corners of all triangles first, and paints on other threads once it is told to. They needn't
// wait for the whole frame, but each start costs as much as many small draws: there is one for so many triangles. The
// ground near by has about as many: it comes first and takes long to paint. Textures are painted in one go, because
// whoever reads one waits as long as the driver remembers a part of it.
void CGlSoftwareContext::Draw(const DdiGeometry& geometry, u32 drawFlags) {
    constexpr u32 CORNERS = 3 * 15'000;
    if (m_waitingCorners >= CORNERS) Paint();
    BeginToDraw();
    if (IsInWindow()) m_waitingCorners += (geometry.indices.serial ? geometry.indices : geometry.vertices).count;
    CGlContext::Draw(geometry, drawFlags);
}

u32 CGlSoftwareContext::ReadBack(const DdiCmdReadBack& command) {
    Paint();
    return CGlContext::ReadBack(command);
}

// ---- Targets and textures ----

u32 CGlSoftwareContext::SetRenderTarget(DdiTexture* target, const DdiTexture* depth, bool hasDepth) {
    if (target || !IsInWindow()) Paint();
    if (target && hasDepth) ShowFrame();
    m_isScenePending = true;  // coming back to the window can clear its depth
    return CGlContext::SetRenderTarget(target, depth, hasDepth);
}

u32 CGlSoftwareContext::CopyBackBuffer(const DdiTexture& target) {
    Paint();
    const u32 result = CGlContext::CopyBackBuffer(target);
    m_isScenePending = true;
    Paint();
    return result;
}

void CGlSoftwareContext::UpdateTexture(DdiTexture& texture, const Rect4i& rect) {
    Paint();
    CGlContext::UpdateTexture(texture, rect);
}

void CGlSoftwareContext::SetTexture(u32 unit, DdiTexture* texture) {
    if (texture && texture->IsRenderTarget()) Paint();
    CGlContext::SetTexture(unit, texture);
}
