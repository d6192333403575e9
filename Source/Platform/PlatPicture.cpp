#include "Platform/PlatPicture.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XShm.h>
#include <sys/ipc.h>
#include <sys/shm.h>

#include <memory>

#include "Platform/PlatWindow.h"
#include "Platform/PlatWindowInternal.h"

namespace {

bool s_isRefused;

}  // namespace

struct PlatPicture {
    ~PlatPicture();
    bool Create(PlatWindow* owner);

    Display* display = nullptr;  // a connection of its own: another thread uses that of the windows
    ::Window window = 0;
    GC gc = nullptr;
    XImage* image = nullptr;
    XShmSegmentInfo segment = {0, -1, nullptr, False};
    bool isAttached = false, isBeingShown = false;
};

bool PlatPicture::Create(PlatWindow* owner) {
    const PlatNativeWindow native = PlatWindowGetNative(owner);
    if (!native.display) return false;
    XSync(static_cast<Display*>(native.display), False);  // the other connection has to see the window
    if (PlatDisplayIsLost()) return false;
    display = XOpenDisplay(DisplayString(static_cast<Display*>(native.display)));
    if (!display) return false;
    PlatEndWithDisplay(display);
    window = native.window;
    XWindowAttributes attributes;
    if (!XShmQueryExtension(display) || !XGetWindowAttributes(display, window, &attributes)) return false;
    const Rect4i client = PlatWindowGetRect(owner);
    image = XShmCreateImage(display, attributes.visual, static_cast<u32>(attributes.depth), ZPixmap, nullptr, &segment,
                            static_cast<u32>(client.Width()), static_cast<u32>(client.Height()));
    if (!image || image->bits_per_pixel != 32 || image->byte_order != LSBFirst || image->red_mask != 0xFF0000 ||
        image->blue_mask != 0xFF || image->bytes_per_line != image->width * 4)
        return false;
    segment.shmid = shmget(IPC_PRIVATE, static_cast<std::size_t>(image->bytes_per_line) * image->height, 0600);
    if (segment.shmid < 0) return false;
    void* const pixels = shmat(segment.shmid, nullptr, 0);
    if (pixels != reinterpret_cast<void*>(-1)) {
        image->data = segment.shmaddr = static_cast<char*>(pixels);
        // A server on another machine offers the extension, too, and only refuses the memory.
        s_isRefused = false;
        const auto old = XSetErrorHandler([](Display*, XErrorEvent*) { return s_isRefused = true, 0; });
        XShmAttach(display, &segment);
        XSync(display, False);
        XSetErrorHandler(old);
        isAttached = !s_isRefused;
    }
    shmctl(segment.shmid, IPC_RMID, nullptr);  // it lasts as long as somebody has it
    gc = XCreateGC(display, window, 0, nullptr);
    return isAttached;
}

PlatPicture::~PlatPicture() {
    if (display && !PlatDisplayIsLost()) {
        if (isAttached) XShmDetach(display, &segment);
        if (gc) XFreeGC(display, gc);
        XCloseDisplay(display);
    }
    if (segment.shmaddr) shmdt(segment.shmaddr);
    if (!image) return;
    image->data = nullptr;
    XDestroyImage(image);
}

PlatPicture* PlatPictureCreate(PlatWindow* window) {
    auto picture = std::make_unique<PlatPicture>();
    return picture->Create(window) ? picture.release() : nullptr;
}

void PlatPictureDestroy(PlatPicture* picture) {
    delete picture;
}

u8* PlatPictureLock(PlatPicture* picture) {
    const int shown = XShmGetEventBase(picture->display) + ShmCompletion;
    while (picture->isBeingShown && !PlatDisplayIsLost()) {
        XEvent event;
        XNextEvent(picture->display, &event);
        if (event.type == shown) picture->isBeingShown = false;
    }
    return PlatDisplayIsLost() ? nullptr : reinterpret_cast<u8*>(picture->image->data);
}

void PlatPictureShow(PlatPicture* picture) {
    const XImage& image = *picture->image;
    XShmPutImage(picture->display, picture->window, picture->gc, picture->image, 0, 0, 0, 0,
                 static_cast<u32>(image.width), static_cast<u32>(image.height), True);
    XFlush(picture->display);
    picture->isBeingShown = true;
}
