#pragma once
#define EGL_NO_X11  // X's headers define macros such as None and Status
#include <EGL/egl.h>
#include <GLES3/gl3.h>

// OpenGL ES 3 over EGL. The graphics device calls both libraries itself; only what depends on the screen goes
// through here. Without a screen everything is drawn in memory, by the same calls.

struct PlatWindow;

// Ready for use, until the program ends; EGL_NO_DISPLAY when the system gives none.
EGLDisplay PlatGlDisplay(PlatWindow* window);
bool PlatGlIsSoftware();  // Mesa's renderer for machines without a graphics card
// A format with 8 bits a colour, 24 of depth and 8 of stencil that suits the window.
bool PlatGlChooseConfig(EGLDisplay display, PlatWindow* window, EGLConfig* config);
EGLSurface PlatGlCreateSurface(EGLDisplay display, EGLConfig config, PlatWindow* window);  // as large as the window
