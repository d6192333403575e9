#include "Platform/PlatWindowFind.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <ranges>
#include <string>
#include <vector>

#include "Platform/PlatBase.h"

namespace {

template <class T>
std::vector<T> GetProperty(Display* display, Window window, const char* name, Atom type) {
    Atom actualType;
    int format;
    unsigned long count, left;
    unsigned char* data = nullptr;
    const Atom property = XInternAtom(display, name, False);
    if (XGetWindowProperty(display, window, property, 0, 0x10000, False, type, &actualType, &format, &count, &left,
                           &data))
        return {};
    std::vector<T> values;
    if (data && actualType == type) {
        const T* first = reinterpret_cast<const T*>(data);
        values.assign(first, first + count);
    }
    if (data) XFree(data);
    return values;
}

// The windows that the window manager lists, or those on the root when there is none; the newest last.
std::vector<Window> ListWindows(Display* display, Window root) {
    std::vector<Window> windows = GetProperty<Window>(display, root, "_NET_CLIENT_LIST", XA_WINDOW);
    if (!windows.empty()) return windows;
    Window parent, *children = nullptr;
    unsigned count = 0;
    if (XQueryTree(display, root, &root, &parent, &children, &count) && children) {
        windows.assign(children, children + count);
        XFree(children);
    }
    return windows;
}

bool IsWanted(Display* display, Window window, std::string_view classPrefix, std::string_view title) {
    XClassHint hint{};
    if (!XGetClassHint(display, window, &hint)) return false;
    const bool isClass = hint.res_class && std::string_view(hint.res_class).starts_with(classPrefix);
    if (hint.res_name) XFree(hint.res_name);
    if (hint.res_class) XFree(hint.res_class);
    if (!isClass) return false;
    const Atom utf8 = XInternAtom(display, "UTF8_STRING", False);
    const std::vector<char> name = GetProperty<char>(display, window, "_NET_WM_NAME", utf8);
    return std::string_view(name.data(), name.size()) == title;
}

void Activate(Display* display, Window root, Window window) {
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = XInternAtom(display, "_NET_ACTIVE_WINDOW", False);
    event.xclient.format = 32;
    event.xclient.data.l[0] = 2;  // the user asked for it
    XSendEvent(display, root, False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
    XMapRaised(display, window);
    XSync(display, False);
}

}  // namespace

bool PlatWindowActivate(std::u16string_view classPrefix, std::u16string_view title) {
    Display* display = XOpenDisplay(nullptr);
    if (!display) return false;
    // A window may go away while it is asked about; by default that would end this program.
    const XErrorHandler handler = XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
    const Window root = DefaultRootWindow(display);
    const std::string wantedClass = PlatToUtf8(classPrefix);
    const std::string wantedTitle = PlatToUtf8(title);
    bool isFound = false;
    for (const Window window : ListWindows(display, root) | std::views::reverse) {
        isFound = IsWanted(display, window, wantedClass, wantedTitle);
        if (!isFound) continue;
        Activate(display, root, window);
        break;
    }
    XCloseDisplay(display);
    XSetErrorHandler(handler);
    return isFound;
}
