#pragma once
#include "Graphics/Gles3/GlContextInternal.h"
#include "Platform/PlatPicture.h"

// The device of a machine without a graphics card, where Mesa paints on threads of its own. It shows the same pictures;
// all that is done for the sake of this driver stands here.
//
// The driver frees a fence as soon as its last thread has passed it, though that thread may still hold the fence's lock,
// and then unlocks what is another's memory. It frees none that somebody keeps. So it must never begin to paint by
// itself, as it would before another target is drawn into, or a texture read or written that a scene may still need:
// it is told to before that, by a fence that is kept here.
class CGlSoftwareContext final : public CGlContext {
public:
    using CGlContext::CGlContext;

    void Clear(u32 flags, GrColor color) override;
    void Present(bool skip) override;
    u32 ReadBack(const DdiCmdReadBack& command) override;
    u32 CopyBackBuffer(const DdiTexture& target) override;
    u32 SetRenderTarget(DdiTexture* target, const DdiTexture* depth, bool hasDepth) override;
    void UpdateTexture(DdiTexture& texture, const Rect4i& rect) override;
    void SetTexture(u32 unit, DdiTexture* texture) override;
    void Draw(const DdiGeometry& geometry, u32 drawFlags) override;

private:
    bool MakeSurface() override;
    void DropSurface() override;
    void DropDevice() override;
    f32 FindMaxAnisotropy() const override { return 1; }  // it takes minutes for one picture of the valley with it
    bool IsInWindow() const { return m_renderTarget == DDI_INVALID_ID; }
    void BeginToDraw();
    void Paint();
    void ShowFrame();

    GLsync m_fences[256] = {};  // the last ones, in a ring: the driver paints up to 64 scenes at once
    u32 m_fenceCount = 0;
    bool m_isScenePending = false;     // something has been drawn since the last one
    u32 m_waitingCorners = 0;          // of triangles in the window that nobody has been told to paint
    PlatPicture* m_picture = nullptr;  // that frames are shown with
    bool m_isFrameWaiting = false;     // the window's buffer holds one that isn't shown yet
};
