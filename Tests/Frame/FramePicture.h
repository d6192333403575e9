#pragma once
#include <functional>

#include "Frame/FrFont.h"
#include "Frame/FrInternal.h"
#include "Graphics/GrTexture.h"
#include "Graphics/Picture.h"

// A screen on which frames are really drawn, in memory. Each frame draws what a function says.
//
//   CFramePicture picture({640, 480});
//   picture.Add(FRAME_ROOT, {10, 10, 100, 50}, [](FrameId id, const FrameMsgDraw& msg) { FrameAddArt(id, ...); });
//   picture.Tick();
//   EXPECT_TRUE(picture.m_device.LooksLike("Name"));

class CFramePicture {
public:
    using DrawFunction = std::function<void(FrameId frameId, const FrameMsgDraw& msg)>;

    explicit CFramePicture(const Coord2u& dims, const char* room = "Frame") : m_device(dims, room) {
        FrameSetScreen(dims, 1);
        m_root = FrameConstruct(nullptr, 0, 0, nullptr, {}, nullptr);
    }
    ~CFramePicture() {
        FrameDestroy(m_root);
        FrameReleasePendingIds();
        FrameModelCacheFree();
        FrameFontReset();
    }

    // The procedure stands below the one that draws.
    FrameId Add(FrameId parentId, const Rect4f& rect, DrawFunction draw, u32 styles = 0) {
        const Class create{std::move(draw)};
        const FrameId id = FrameCreate(parentId, styles, 0, Proc, &create);
        FrameSetRect(id, {rect.left, rect.bottom}, {rect.Width(), rect.Height()});
        return id;
    }

    void Tick(f32 seconds = 0.016f) {
        FrameReleasePendingIds();
        FrameTimerTick(seconds);
        FrameLayoutPass();
        FrameContentTick(seconds);
        FrameCursorUpload();
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF30506A);
        FrameCacheRender(seconds);
        FrameCursorDraw();
        GrDeviceFlush({});
        GrDeviceEndFrame({});
        GrTextureWaitForFiles();  // the next picture is whole, however slow the disk is
    }

    CPictureDevice m_device;

private:
    struct Class {
        DrawFunction draw;
    };
    static u32 Proc(const FrameHdr* hdr, const void* msg, void* out) {
        Class* frame = hdr->param ? static_cast<Class*>(*hdr->param) : nullptr;
        switch (hdr->msgId) {
            case FRAME_MSG_CLASS_CREATE:
                *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = FrameStockPartProc;
                return 0;
            case FRAME_MSG_CREATE:
                *hdr->param = new Class(*static_cast<const FrameMsgCreate*>(msg)->createParam.As<const Class>());
                return 0;
            case FRAME_MSG_DESTROY:
                delete frame;
                return 0;
            case FRAME_MSG_DRAW_PART:  // no background but what the function draws
                if (!static_cast<const FrameMsgDrawPart*>(msg)->part) return 0;
                break;
            case FRAME_MSG_DRAW:
                if (frame->draw) frame->draw(hdr->frameId, *static_cast<const FrameMsgDraw*>(msg));
                return 0;
            default:
                break;
        }
        return FrameDefProc(hdr, msg, out);
    }

    FrameId m_root;
};
