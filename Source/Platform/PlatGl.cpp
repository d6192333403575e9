#include "Platform/PlatGl.h"

#include <EGL/eglext.h>
#include <X11/Xlib.h>

#include <algorithm>
#include <cstdlib>
#include <string>
#include <string_view>
#include <thread>

#include "Platform/PlatWindow.h"

namespace {

// How the X server stores the window's pixels; a surface must store them alike.
EGLint GetVisual(const PlatNativeWindow& native) {
    XWindowAttributes attributes;
    if (!native.display || !XGetWindowAttributes(static_cast<Display*>(native.display), native.window, &attributes))
        return 0;
    return static_cast<EGLint>(XVisualIDFromVisual(attributes.visual));
}

// Set before there is a second thread: whoever reads the environment while it changes may crash.
[[maybe_unused]] const bool s_isTuned = [] {
    // Mesa's software renderer reads two sizes of a texture only where the change from one to the other would show.
    setenv("GALLIVM_PERF", "brilinear", false);
    // It paints with a thread on each processor, and all wait for the one that shares its processor with this thread.
    constexpr u32 MANY = 8;
    if (const u32 processors = std::thread::hardware_concurrency(); processors >= MANY)
        setenv("LP_NUM_THREADS", std::to_string(processors - 1).c_str(), false);
    return true;
}();

EGLDisplay OpenDisplay(EGLenum platform) {
    // A connection of its own to the X server: that of the windows closes with the last of them.
    const EGLDisplay display = eglGetPlatformDisplay(platform, EGL_DEFAULT_DISPLAY, nullptr);
    return display != EGL_NO_DISPLAY && eglInitialize(display, nullptr, nullptr) ? display : EGL_NO_DISPLAY;
}

}  // namespace

EGLDisplay PlatGlDisplay(PlatWindow* window) {
    return OpenDisplay(PlatWindowGetNative(window).window ? EGL_PLATFORM_X11_KHR : EGL_PLATFORM_SURFACELESS_MESA);
}

bool PlatGlIsSoftware() {
    EGLDisplay display = OpenDisplay(EGL_PLATFORM_X11_KHR);
    if (display == EGL_NO_DISPLAY) display = OpenDisplay(EGL_PLATFORM_SURFACELESS_MESA);
    const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 3, EGL_NONE};
    eglBindAPI(EGL_OPENGL_ES_API);
    const EGLContext context = eglCreateContext(display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, version);
    if (context == EGL_NO_CONTEXT) return false;
    const bool isCurrent = eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context);
    const char* const name = isCurrent ? reinterpret_cast<const char*>(glGetString(GL_RENDERER)) : nullptr;
    const bool isSoftware = name && std::string_view(name).starts_with("llvmpipe");
    eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroyContext(display, context);
    return isSoftware;
}

bool PlatGlChooseConfig(EGLDisplay display, PlatWindow* window, EGLConfig* config) {
    const PlatNativeWindow native = PlatWindowGetNative(window);
    const EGLint wanted[] = {EGL_RENDERABLE_TYPE,
                             EGL_OPENGL_ES3_BIT,
                             EGL_COLOR_BUFFER_TYPE,
                             EGL_RGB_BUFFER,
                             EGL_RED_SIZE,  // at least: more come first, and a 16-bit screen has no more
                             5,
                             EGL_GREEN_SIZE,
                             5,
                             EGL_BLUE_SIZE,
                             5,
                             EGL_DEPTH_SIZE,
                             24,
                             EGL_STENCIL_SIZE,
                             8,
                             EGL_SURFACE_TYPE,
                             native.window ? EGL_WINDOW_BIT : EGL_PBUFFER_BIT,
                             EGL_NONE};
    constexpr EGLint MOST = 64;
    EGLConfig configs[MOST];
    EGLint count = 0;
    if (!eglChooseConfig(display, wanted, configs, MOST, &count) || !count) return false;
    const EGLint visual = GetVisual(native);
    // Nobody sees the alpha of a window, but where there is none Mesa converts every picture that is read.
    for (const EGLint alpha : {8, 0}) {
        const EGLConfig* found = std::find_if(configs, configs + count, [&](EGLConfig candidate) {
            EGLint itsVisual = 0, itsAlpha = 0;
            eglGetConfigAttrib(display, candidate, EGL_NATIVE_VISUAL_ID, &itsVisual);
            eglGetConfigAttrib(display, candidate, EGL_ALPHA_SIZE, &itsAlpha);
            return (!visual || itsVisual == visual) && itsAlpha == alpha;
        });
        if (found != configs + count) {
            *config = *found;
            return true;
        }
    }
    return false;  // the window would show noise
}

EGLSurface PlatGlCreateSurface(EGLDisplay display, EGLConfig config, PlatWindow* window) {
    if (const PlatNativeWindow native = PlatWindowGetNative(window); native.window) {
        XWindowAttributes attributes;  // with them the other connection sees the new size
        XGetWindowAttributes(static_cast<Display*>(native.display), native.window, &attributes);
        if (PlatDisplayIsLost()) return EGL_NO_SURFACE;  // the library would crash
        return eglCreateWindowSurface(display, config, native.window, nullptr);
    }
    const Rect4i client = PlatWindowGetRect(window);
    const EGLint dims[] = {EGL_WIDTH, client.Width(), EGL_HEIGHT, client.Height(), EGL_NONE};
    return eglCreatePbufferSurface(display, config, dims);
}
