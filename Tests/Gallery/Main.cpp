#include <SDL.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "Base/Io.h"
#include "Base/Key.h"
#include "Event/Event.h"
#include "Gallery/Gallery.h"
#include "Graphics/GrDevice.h"
#include "Graphics/Picture.h"
#include "Image/GrImage.h"
#include "Image/ImgFormat.h"
#include "Platform/PlatBase.h"

// The stock controls, to look at and to play with:
//
//   Gallery                    a window
//   Gallery 1280x1024          of that size
//   Gallery 1280x1024 FOLDER   a picture of every page, without a window
//
// F1 to F5 set the size of the interface. Whoever has no gamepad at hand uses the number pad: 8 4 6 2 are the stick, 5
// and 0 the buttons A and B, 7 9 1 3 the directional pad.

namespace {

constexpr u32 FRAMES_A_PAGE = 10;  // until everything has found its place

Coord2u s_size{1024, 768};
std::string s_folder;
FrameId s_galleryId;
u32 s_frames;

// ---- The number pad as a gamepad ----

SDL_Joystick* s_pad;

void OnKey(const EventInfo& info, const void* payload) {
    const u32 key = static_cast<const EventKey*>(payload)->key;
    const bool isDown = info.id == EVENT_KEY_DOWN;
    if (key >= KEY_F1 && key < KEY_F1 + 5 && isDown) FrameSetResolutionStep(static_cast<i32>(key - KEY_F1));
    if (key < KEY_KEYPAD_0 || key > KEY_KEYPAD_0 + 9) return;
    const auto button = [&](SDL_GameControllerButton which) { SDL_JoystickSetVirtualButton(s_pad, which, isDown); };
    const auto stick = [&](int axis, i32 value) {
        SDL_JoystickSetVirtualAxis(s_pad, axis, static_cast<i16>(isDown ? value : 0));
    };
    *info.handled = 1;
    switch (key - KEY_KEYPAD_0) {
        case 0:
            return button(SDL_CONTROLLER_BUTTON_B);
        case 5:
            return button(SDL_CONTROLLER_BUTTON_A);
        case 2:
            return stick(SDL_CONTROLLER_AXIS_LEFTY, 32767);
        case 8:
            return stick(SDL_CONTROLLER_AXIS_LEFTY, -32768);
        case 4:
            return stick(SDL_CONTROLLER_AXIS_LEFTX, -32768);
        case 6:
            return stick(SDL_CONTROLLER_AXIS_LEFTX, 32767);
        case 7:
            return button(SDL_CONTROLLER_BUTTON_DPAD_UP);
        case 1:
            return button(SDL_CONTROLLER_BUTTON_DPAD_DOWN);
        case 9:
            return button(SDL_CONTROLLER_BUTTON_DPAD_LEFT);
        case 3:
            return button(SDL_CONTROLLER_BUTTON_DPAD_RIGHT);
        default:
            return;
    }
}

void AttachPad() {
    const int index = SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_GAMECONTROLLER, SDL_CONTROLLER_AXIS_MAX,
                                                SDL_CONTROLLER_BUTTON_MAX, 0);
    s_pad = index < 0 ? nullptr : SDL_JoystickOpen(index);
    if (!s_pad) return;
    EventRegisterHandler(EVENT_KEY_DOWN, OnKey, 1);
    EventRegisterHandler(EVENT_KEY_UP, OnKey, 1);
    GamepadSetPointerImage(TestFilePath("Gallery/Pointer.tga").c_str(), {24, 24}, {-12, -12}, 8);
    FrameGamepadEnable(s_galleryId);
}

// ---- Pictures ----

void WritePicture(i32 page) {
    u8** pixels = GrImageAlloc(GR_FORMAT_XRGB8888, s_size, 1);
    u8** image = GrImageAlloc(GR_FORMAT_RGB888, s_size, 1);
    const std::string path = s_folder + "/Gallery" + std::to_string(page) + ".bmp";
    const bool isRead = GrDeviceReadPixels({}, GR_FORMAT_XRGB8888, s_size, pixels[0]);
    GrImageBlt(image, nullptr, GR_FORMAT_RGB888, pixels, nullptr, GR_FORMAT_XRGB8888, s_size, 1, 0);
    if (!isRead || !GrImageWriteFile(PlatPathFromNative(path).c_str(), image, nullptr, GR_FORMAT_RGB888, s_size, 1))
        std::fprintf(stderr, "Can't write %s\n", path.c_str());
    GrImageFree(pixels);
    GrImageFree(image);
}

u32 PictureProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CREATE) FrameSubscribeMsg(hdr->frameId, FRAME_MSG_RENDER_END);
    if (hdr->msgId != FRAME_MSG_RENDER_END || ++s_frames % FRAMES_A_PAGE) return FrameDefProc(hdr, msg, out);
    const i32 page = static_cast<i32>(s_frames / FRAMES_A_PAGE) - 1;
    WritePicture(page);
    if (page + 1 < GALLERY_PAGES)
        GallerySelectPage(s_galleryId, page + 1);
    else
        EventQuit();
    return 0;
}

void Start(const EventInfo&, const void*) {
    if (!s_folder.empty()) unsetenv("DISPLAY");
    const HGrDevice device = GrDeviceCreate(GR_INTERFACE_GLES3);
    GrDeviceSetModeMetric(device, GR_MODE_WINDOWED, GR_METRIC_WIDTH, s_size.x);
    GrDeviceSetModeMetric(device, GR_MODE_WINDOWED, GR_METRIC_HEIGHT, s_size.y);
    GrDeviceSetTitle(device, u"Gallery");
    FrameInitialize(device);
    HandleClose(device);
    EventSetFrameRateLimit(60);
    EventRegisterHandler(
        EVENT_QUIT, [](const EventInfo&, const void*) { FrameShutdown(); }, 0);
    if (s_folder.empty()) FrameGamepadSupportEnable();  // before there are frames
    s_galleryId = GalleryCreate();
    if (s_folder.empty())
        AttachPad();
    else
        FrameCreate(FRAME_ROOT, FRAME_STYLE_HIDDEN, 0, PictureProc);
}

}  // namespace

int main(int count, char** arguments) {
    if (count > 1 && std::sscanf(arguments[1], "%ux%u", &s_size.x, &s_size.y) != 2) {
        std::fprintf(stderr, "Gallery [WIDTHxHEIGHT [FOLDER]]\n");
        return 1;
    }
    if (count > 2) s_folder = arguments[2];
    EventContextCreate(Start, {}, nullptr);
    IoWaitForExit();
}
