/*
 * Shows frames through memory shared with the X server by the MIT-SHM extension. Create opens a
 * second connection to the window's server, makes an image over a new segment and has both sides
 * attach it. After that PlatPictureLock and PlatPictureShow take turns on the same pixels: showing
 * asks the server for a completion event, and the next lock looks for that event before it lets
 * the caller write again.
 */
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

int s_extension;  // number of its requests
bool s_isRefused;
XErrorHandler s_otherErrors;

// The window may close while a picture is on its way, and a server on another machine refuses the memory.
int OnError(Display* display, XErrorEvent* error) {
    // XQueryExtension has filled in the number, so errors of other requests still reach the
    // handler that was there before.
    if (error->request_code != s_extension) return s_otherErrors(display, error);
    s_isRefused = true;
    return 0;
}

}  // namespace

struct PlatPicture {
    ~PlatPicture();
    bool Create(PlatWindow* owner, const Coord2u& dims);

    Display* display = nullptr;  // a connection of its own: another thread uses that of the windows
    ::Window window = 0;
    GC gc = nullptr;
    XImage* image = nullptr;
    XShmSegmentInfo segment = {0, -1, nullptr, False};
    bool isAttached = false;
};

bool PlatPicture::Create(PlatWindow* owner, const Coord2u& dims) {
    const PlatNativeWindow native = PlatWindowGetNative(owner);
    if (!native.display) return false;
    XSync(static_cast<Display*>(native.display), False);  // the other connection has to see the window
    if (PlatDisplayIsLost()) return false;
    display = XOpenDisplay(DisplayString(static_cast<Display*>(native.display)));
    if (!display) return false;
    PlatEndWithDisplay(display);
    window = native.window;
    XWindowAttributes attributes;
    int firstEvent, firstError;
    if (!XQueryExtension(display, "MIT-SHM", &s_extension, &firstEvent, &firstError) ||
        !XGetWindowAttributes(display, window, &attributes))
        return false;
    // A second picture finds OnError installed already; kept as the other handler, it would call
    // itself without end.
    if (const XErrorHandler old = XSetErrorHandler(OnError); old != OnError) s_otherErrors = old;
    image = XShmCreateImage(display, attributes.visual, static_cast<u32>(attributes.depth), ZPixmap, nullptr, &segment,
                            dims.x, dims.y);
    // These masks and this byte order put blue in byte 0 and red in byte 2. Lines must follow each
    // other without a gap: 640 pixels take 2560 bytes.
    if (!image || image->bits_per_pixel != 32 || image->byte_order != LSBFirst || image->red_mask != 0xFF0000 ||
        image->blue_mask != 0xFF || image->bytes_per_line != image->width * 4)
        return false;
    segment.shmid = shmget(IPC_PRIVATE, static_cast<std::size_t>(image->bytes_per_line) * image->height, 0600);
    if (segment.shmid < 0) return false;
    void* const pixels = shmat(segment.shmid, nullptr, 0);
    if (pixels != reinterpret_cast<void*>(-1)) {
        image->data = segment.shmaddr = static_cast<char*>(pixels);
        s_isRefused = false;
        XShmAttach(display, &segment);
        // The attach is only queued until now; the round trip makes sure that OnError has run
        // before its answer is read.
        XSync(display, False);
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
    // The pixels belonged to the segment, which is detached by now.
    image->data = nullptr;
    XDestroyImage(image);
}

PlatPicture* PlatPictureCreate(PlatWindow* window, const Coord2u& dims) {
    auto picture = std::make_unique<PlatPicture>();
    return picture->Create(window, dims) ? picture.release() : nullptr;
}

void PlatPictureDestroy(PlatPicture* picture) {
    delete picture;
}

u8* PlatPictureLock(PlatPicture* picture) {
    if (PlatDisplayIsLost()) return nullptr;
    // Without that event the server has yet to come to the last picture, or has refused it.
    XEvent event;
    // XSync with True also throws the waiting events away, so a late completion isn't taken for
    // that of the next picture.
    if (!XCheckTypedEvent(picture->display, XShmGetEventBase(picture->display) + ShmCompletion, &event))
        XSync(picture->display, True);
    return PlatDisplayIsLost() ? nullptr : reinterpret_cast<u8*>(picture->image->data);
}

void PlatPictureShow(PlatPicture* picture) {
    const XImage& image = *picture->image;
    XShmPutImage(picture->display, picture->window, picture->gc, picture->image, 0, 0, 0, 0,
                 static_cast<u32>(image.width), static_cast<u32>(image.height), True);
    XFlush(picture->display);
}
