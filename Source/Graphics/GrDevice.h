#pragma once
#include <span>

#include "Graphics/Ddi.h"
#include "Graphics/GrTypes.h"

// The graphics device: its window and settings, and the queue through which everything is drawn. Calls only
// write records; GrDeviceFlush hands them to the back end, GrDeviceEndFrame also shows the picture.
//
//   HGrDevice device = GrDeviceCreate();  // the first one is the default device
//   GrDeviceValidate({});
//   GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF000000);
//   GrDeviceRender({}, models, 0);
//   GrDeviceEndFrame({});
//
// A draw fixes its objects, colour, snapshot of the view and lights at GrDeviceRender. The transforms of a
// model, the bytes of dynasets and the global material constants are read during the flush: whoever draws
// one model twice with different transforms flushes in between.

// ---- Modes and metrics ----
enum EGrMode : u32 {
    GR_MODE_FULL_SCREEN = 0,
    GR_MODE_HIDDEN = 1,
    GR_MODE_WINDOWED = 2,
    GR_MODES = 3,
};

enum EGrMetric : u32 {
    GR_METRIC_COLOR_BITS = 0,   // full screen; above 16 means 32
    GR_METRIC_FORCE_RESET = 1,  // has no meaning of its own; a change rebuilds the device
    GR_METRIC_DIALOG_MODE = 2,  // dialogs over full screen; excludes anti-aliasing
    GR_METRIC_FPS_LIMIT = 3,    // 0: none
    GR_METRIC_GAMMA = 4,        // 16.16 fixed point; 0 means 1.0
    GR_METRIC_ANTIALIAS = 5,    // 0 none, 1 to 4: 2, 3, 4 and 8 samples
    GR_METRIC_WINDOW_X = 6,
    GR_METRIC_WINDOW_Y = 7,
    GR_METRIC_REFRESH_RATE = 8,    // full screen; 0: the adapter's
    GR_METRIC_SHADER_QUALITY = 9,  // 0 (no programmable effects) to 3, the default
    GR_METRIC_WIDTH = 10,          // written back after each reset
    GR_METRIC_HEIGHT = 11,
    GR_METRIC_ANISOTROPIC = 12,     // 1 forces it for every texture
    GR_METRIC_TEXTURE_DETAIL = 13,  // top mip levels to leave out, 0 to 2
    GR_METRIC_TRILINEAR = 14,
    GR_METRIC_VSYNC = 15,
    GR_METRIC_BORDERLESS = 16,  // windowed: 0 framed, 1 borderless on the work area, 2 on the whole monitor
    // Written by the back end.
    GR_METRIC_PCI_DEVICE = 17,
    GR_METRIC_PCI_VENDOR = 18,
    GR_METRIC_CAPS = 19,  // EGrCaps
    GR_METRIC_VENDOR_FAMILY = 20,
    GR_METRIC_VENDOR_FAMILY2 = 21,
    GR_METRIC_DESKTOP_REFRESH = 22,
    GR_METRIC_VIDEO_MEMORY = 25,  // bytes
    GR_METRICS = 26,
};

// Settings that changed since the back end last took them over: the mask of DDI_CMD_VALIDATE.
enum EGrPending : u32 {
    GR_PENDING_COLOR_BITS = 0x1,
    GR_PENDING_FORCE_RESET = 0x4,
    GR_PENDING_DIALOG_MODE = 0x8,
    GR_PENDING_FPS_LIMIT = 0x10,
    GR_PENDING_GAMMA = 0x20,
    GR_PENDING_ANTIALIAS = 0x100,
    GR_PENDING_WINDOW_POSITION = 0x400,
    GR_PENDING_REFRESH = 0x800,
    GR_PENDING_SHADER_QUALITY = 0x1000,
    GR_PENDING_SIZE = 0x2000,
    GR_PENDING_ANISOTROPIC = 0x4000,
    GR_PENDING_TEXTURE_DETAIL = 0x8000,
    GR_PENDING_TITLE = 0x10000,
    GR_PENDING_TRILINEAR = 0x20000,
    GR_PENDING_BORDERLESS = 0x82400,
    GR_PENDING_ALL = 0xFFF7FFFF,  // after a change of mode
};

// Of the device (GR_METRIC_CAPS) and of an adapter.
enum EGrCaps : u32 {
    GR_CAPS_CUBE_MIPS = 0x1,
    GR_CAPS_ANISOTROPY_4 = 0x2,
    GR_CAPS_ANISOTROPY_8 = 0x4,
    GR_CAPS_ANISOTROPY_16 = 0x8,
    GR_CAPS_TRILINEAR = 0x10,
    GR_CAPS_GAMMA = 0x20,
    GR_CAPS_HARDWARE_CURSOR = 0x40,
    GR_CAPS_HARDWARE_RASTER = 0x80,
    GR_CAPS_HARDWARE_TRANSFORM = 0x100,
    GR_CAPS_PROGRAM_MATERIALS = 0x200,  // no back end sets it
    GR_CAPS_SAMPLES_2 = 0x400,
    GR_CAPS_SAMPLES_3 = 0x800,
    GR_CAPS_SAMPLES_4 = 0x1000,
    GR_CAPS_SAMPLES_8 = 0x2000,
    GR_CAPS_ANY_TEXTURE_SIZE = 0x4000,
    GR_CAPS_PIXEL_SHADER_1_1 = 0x8000,
    GR_CAPS_PIXEL_SHADER_1_4 = 0x10000,
    GR_CAPS_PIXEL_SHADER_2_0 = 0x20000,
    GR_CAPS_PIXEL_SHADER_3_0 = 0x40000,
    GR_CAPS_REFERENCE_DEVICE = 0x80000,
    GR_CAPS_RENDER_TARGETS = 0x100000,
    GR_CAPS_RENDER_TARGET_ALPHA = 0x200000,
    GR_CAPS_DEPTH_TEXTURES = 0x400000,
    GR_CAPS_STENCIL = 0x800000,
    GR_CAPS_VERTEX_SHADER_1 = 0x1000000,
    GR_CAPS_VERTEX_SHADER_2 = 0x2000000,
    GR_CAPS_DX9 = 0x8000000,
};

// ---- Life ----
u32 GrDeviceChooseInterface();  // EGrInterface; chosen once, by asking the back ends
HGrDevice GrDeviceCreate(u32 interfaceId = GR_INTERFACE_CHOSEN, u32 adapter = 0);  // null when it fails
bool GrDeviceExists();
void GrDeviceMakeDefault(HGrDevice device);
bool GrDeviceValidate(HGrDevice device);  // hands changed settings to the back end; once a frame

// ---- Adapters; they work without a device ----
bool GrDeviceGetAdapterInfo(u32 interfaceId, u32 adapter, std::span<char16_t> name, u32* flags, u32* videoMemory);
bool GrDeviceEnumMode(u32 interfaceId, u32 adapter, u32 index, u32* width, u32* height, u32* colorBits,
                      u32* refreshRate);  // false past the last mode

// ---- Settings ----
u32 GrDeviceGetMetric(HGrDevice device, u32 metric);  // in the current mode; 0 when it was never set there
u32 GrDeviceGetModeMetric(HGrDevice device, u32 mode, u32 metric);
void GrDeviceSetModeMetric(HGrDevice device, u32 mode, u32 metric, u32 value);
u32 GrDeviceGetMode(HGrDevice device);
void GrDeviceSetMode(HGrDevice device, u32 mode);  // takes effect at the next GrDeviceValidate
void GrDeviceSetTitle(HGrDevice device, const char16_t* title);
void GrDeviceSetDisableMask(HGrDevice device, u32 caps);
bool GrDeviceValidateMaterial(HGrDevice device, HGrMaterial material);  // whether the device can draw it
void* GrDeviceGetWindow(HGrDevice device);                              // the system's handle
u32 GrDeviceGetResetCount(HGrDevice device);  // after a reset the contents of render targets are lost
u32 GrDeviceGetEndSceneCount(HGrDevice device);

enum EGrDebug : u32 {
    GR_DEBUG_NONE = 0,
    GR_DEBUG_NO_CULLING = 1,  // 2 to 5 look like 0
    GR_DEBUGS = 6,
};
u32 GrDeviceGetDebugMode(HGrDevice device);
void GrDeviceSetDebugMode(HGrDevice device, u32 mode);
u32 GrDeviceGetState(HGrDevice device);  // 0 while nothing unusual is shown
void GrSetDebugSwitch(bool on);
void GrDeviceShowPerf(HGrDevice device, bool on);

// ---- Drawing ----
void GrDeviceClear(HGrDevice device, u32 flags, GrColor color);  // EGrClear; within the viewport
void GrDeviceSetViewport(HGrDevice device, const Rect4f& rect);  // fractions of the target, y upwards
// Null texture: the back buffer, with the viewport that was last set for it. A texture starts with all of it.
void GrDeviceSetRenderTarget(HGrDevice device, HGrTexture texture, bool useDepth, HGrTexture depthTexture = {});
void GrDeviceSetHaze(HGrDevice device, GrColor color, f32 start, f32 end);       // 0, 0, 0: off
void GrDeviceSetHazeRange(HGrDevice device, f32 nearDistance, f32 farDistance);  // used when far > near
void GrDevicePushHaze(HGrDevice device);
void GrDevicePopHaze(HGrDevice device);
void GrDeviceSetClipPlanes(HGrDevice device, std::span<const Coord4f> planes);  // world space; the first one counts
void GrDeviceSetMaterialConstant(HGrDevice device, u32 constant, const Coord4f& value);

enum EGrRender : u32 {
    GR_RENDER_KEEP_ORDER = 1,  // of the list, inside each sort group; and cull nothing
    GR_RENDER_OVERLAY = 2,     // only the group GR_SORT_OVERLAY, which is left out otherwise
    GR_RENDER_GROUND = 4,      // only the groups 1 to 3
    GR_RENDER_REST = 8,        // only the others
};
void GrDeviceRender(HGrDevice device, std::span<const HGrModel> models, u32 flags);

// True when the back end took the last queued command.
bool GrDeviceFlush(HGrDevice device);
void GrDeviceEndScene(HGrDevice device);  // flushes and makes the device's surfaces anew
void GrDeviceEndFrame(HGrDevice device);  // flushes, shows the picture and does the work between two frames

// ---- Pictures ----
void GrDeviceCopyBackBuffer(HGrDevice device, HGrTexture dest);  // of the same size
// Reads the current target into an image of tightly packed rows, in an uncompressed format.
bool GrDeviceReadPixels(HGrDevice device, u32 format, const Coord2u& dims, void* bits);
void GrDevicePrepareTextures(HGrDevice device, std::span<const HGrTexture> textures);  // create them at the next flush

// ---- Window ----
void GrDeviceSetCursor(HGrDevice device, HGrTexture texture, const Coord2u& hotSpot);  // null: none

enum EGrIme : u32 {
    GR_IME_OFF = 0,
    GR_IME_ON = 1,
    GR_IME_CLOSE_CANDIDATES = 2,
    GR_IME_CHOOSE_CANDIDATE = 3,    // value 2
    GR_IME_SET_CANDIDATE_PAGE = 4,  // starts at value 2
    GR_IME_CANCEL = 5,
    GR_IME_COMPLETE = 6,
};
void GrDeviceImeCommand(HGrDevice device, u32 operation, u32 value = 0, u32 value2 = 0);
