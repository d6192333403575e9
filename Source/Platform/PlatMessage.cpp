/*
 * Shows a text in an SDL message box, and hides another process's windows through an X connection
 * that lasts for one call. For that, HideBelow walks the window tree down from the root.
 */
#include "Platform/PlatMessage.h"

#include <SDL.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>

#include <cstdio>

#include "Platform/PlatBase.h"

namespace {

// Programs put their number on their windows. The window manager may have set them into frames of its own.
void HideBelow(Display* display, Window window, Atom pidName, i32 process) {
    Atom type;
    int format;
    unsigned long count, left;
    unsigned char* data = nullptr;
    XGetWindowProperty(display, window, pidName, 0, 1, False, XA_CARDINAL, &type, &format, &count, &left, &data);
    // Xlib returns 32-bit properties as an array of long, whatever the size of long.
    const bool isFound = data && count == 1 && static_cast<i32>(*reinterpret_cast<long*>(data)) == process;
    if (data) XFree(data);
    if (isFound) {
        XUnmapWindow(display, window);
        // No need to go deeper: the children of an unmapped window disappear with it.
        return;
    }
    Window root, parent, *children = nullptr;
    u32 childCount = 0;
    XQueryTree(display, window, &root, &parent, &children, &childCount);
    for (u32 i = 0; i < childCount; ++i)
        HideBelow(display, children[i], pidName, process);
    if (children) XFree(children);
}

}  // namespace

void PlatMessageShow(const char16_t* caption, const char16_t* text) {
    const std::string title = PlatToUtf8(caption);
    const std::string message = PlatToUtf8(text);
    if (SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_INFORMATION, title.c_str(), message.c_str(), nullptr))
        std::fprintf(stderr, "%s: %s\n", title.c_str(), message.c_str());
}

void PlatWindowsHide(i32 process) {
    Display* const display = XOpenDisplay(nullptr);
    if (!display) return;
    // Xlib's own handler would end the program. With this one, a window that has closed yields no
    // data and no children, and the walk goes on.
    const auto old = XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });  // windows may close meanwhile
    HideBelow(display, DefaultRootWindow(display), XInternAtom(display, "_NET_WM_PID", False), process);
    // Waits for the server to handle every request, so that late errors still meet the handler
    // above.
    XSync(display, False);
    XSetErrorHandler(old);
    XCloseDisplay(display);
}
