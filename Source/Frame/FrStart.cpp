/*
 * Connects the event system to the frames. FrameInitialize registers the handler table, sets the
 * screen and builds the root; from then on update events advance a smoothed clock, and frame
 * events use it to lay out, feed input and draw. Changes of window size, DPI, font language or
 * resolution step meet in ApplyScreen, which sets the scale and lays everything out again. While
 * the client area is empty, updates and timers go on but nothing is drawn.
 */
#include <algorithm>
#include <utility>

#include "Base/Log.h"
#include "Base/Path.h"
#include "Base/Time.h"
#include "Event/Event.h"
#include "Frame/FrFont.h"
#include "Frame/FrInternal.h"
#include "Graphics/EvtGr.h"
#include "Graphics/GrDevice.h"
#include "Image/GrImage.h"

// Start-up, settings, and the two events that drive the interface.

namespace {

bool s_initialized;

// ---- The screen ----

bool s_hasDpiScaling;
bool s_isClientSizeValid;  // otherwise nothing is drawn
bool s_isScreenChanged;    // since it was last drawn
Coord2u s_clientSize;
u32 s_dpi[2];

// After anything that the scale of the interface depends on.
void ApplyScreen() {
    constexpr f32 LEAST_LINES = 720;  // that windows need, however fine the display is
    if (!s_initialized) return;
    // The scale follows the DPI but is capped at the height divided by 720. With DPI scaling on,
    // 1080 lines at 192 DPI give min(2, 1.5) = 1.5.
    if (s_isClientSizeValid)
        FrameSetScreen(s_clientSize, std::min(FrameDpiScale(s_dpi), static_cast<f32>(s_clientSize.y) / LEAST_LINES));
    else
        FrameSetScreen({1024, 768}, 1);
    FrameRelayoutAll();
    FrameCursorRebuild();
    s_isScreenChanged = true;
}

// ---- Captures of runs that are played back ----

constexpr char16_t CAPTURE_FOLDER[] = u"Capture";
constexpr Coord2u CAPTURE_SIZE = {640, 480};
u8** s_captureBits;  // ARGB 8888; null: no captures
u8** s_bufferBits;   // RGB 888
u32 s_captureCount;

void StartCapture() {
    TArray<PathFound> folders;
    PathFindFiles(folders, CAPTURE_FOLDER, PATH_FIND_FOLDERS);
    // Without the folder s_captureBits stays null, which is what OnFrame tests.
    if (folders.IsEmpty()) return;
    GrDeviceSetModeMetric({}, GR_MODE_HIDDEN, GR_METRIC_WIDTH, CAPTURE_SIZE.x);
    GrDeviceSetModeMetric({}, GR_MODE_HIDDEN, GR_METRIC_HEIGHT, CAPTURE_SIZE.y);
    GrDeviceSetMode({}, GR_MODE_HIDDEN);
    ASSERT(!s_captureBits);
    ASSERT(!s_bufferBits);
    s_captureBits = GrImageAlloc(GR_FORMAT_ARGB8888, CAPTURE_SIZE, 1);
    s_bufferBits = GrImageAlloc(GR_FORMAT_RGB888, CAPTURE_SIZE, 1);
}

void Capture() {
    char16_t name[16], path[260];
    // The number goes up even when the read below fails, so a lost picture leaves a gap in the
    // names. Ten digits, the extension and the terminator make 15 characters, which still fit.
    StrPrintf(name, u"%08u.bmp", s_captureCount++);
    PathJoin(path, CAPTURE_FOLDER, name, static_cast<u32>(std::size(path)));
    if (!GrDeviceReadPixels({}, GR_FORMAT_ARGB8888, CAPTURE_SIZE, s_captureBits[0])) return;
    GrImageBlt(s_bufferBits, nullptr, GR_FORMAT_RGB888, s_captureBits, nullptr, GR_FORMAT_ARGB8888, CAPTURE_SIZE, 1, 0);
    GrImageWriteFile(path, s_bufferBits, nullptr, GR_FORMAT_RGB888, CAPTURE_SIZE, 1);
}

// ---- The ticks ----

constexpr f32 SMOOTHING = 0.125f;
constexpr f32 LONG_TICK = 0.25f;    // seconds; taken as it is
constexpr f32 MAX_RENDER_STEP = 1;  // seconds that fades and animations may jump

f32 s_rawElapsed, s_elapsed;  // of the last update
f32 s_average = 0.03f;
f32 s_carry;              // time that the smoothed clock is behind the real one
f32 s_renderAccumulator;  // passed while nothing was drawn

// Evens out the ticks without losing time: what the smoothed clock has not given out yet stays in
// s_carry, and an eighth of it is added to each short tick. From an average of 0.03 and no carry,
// a tick of 46 ms gives an average of 0.03 + 0.016 / 8 = 0.032, a step of 0.032 and a carry of
// 0.014.
void OnUpdate(const u32& elapsedMs) {
    s_rawElapsed = static_cast<f32>(elapsedMs) / 1000;
    if (s_rawElapsed < LONG_TICK) {
        s_average += (s_rawElapsed - s_average) * SMOOTHING;
        s_elapsed = s_average + s_carry * SMOOTHING;
        s_carry += s_rawElapsed - s_elapsed;
    } else {
        // A long tick is passed on whole with the outstanding carry, which brings both clocks
        // level. The average is left alone, so one stall does not stretch the steps after it.
        s_elapsed = s_rawElapsed + s_carry;
        s_carry = 0;
    }
    // After a run of much shorter ticks the carry is negative and can pull the step below zero.
    // Nothing is sent then, and the carry has already booked the difference.
    if (s_elapsed <= 0) return;
    FrameReleasePendingIds();
    const FrameMsgUpdate msg{s_elapsed, s_rawElapsed};
    FrameBroadcast(FRAME_MSG_UPDATE, &msg);
}

void OnFrame(const EventInfo& info, const void* payload) {
    // Also true before the first update, when the step is still zero.
    if (s_elapsed <= 0) return;
    EventFrameInfo* const param = info.frame;
    ASSERT(param);
    const FrameMsgRenderBegin msg{s_elapsed, s_rawElapsed, param};
    FrameBroadcast(FRAME_MSG_RENDER_BEGIN, &msg);
    // Timers count the real time, not the smoothed one, and run even when nothing can be drawn.
    FrameTimerTick(s_rawElapsed);
    if (!s_isClientSizeValid) {
        s_renderAccumulator += s_elapsed;
        return;
    }
    const f32 waited = std::exchange(s_renderAccumulator, 0.0f);
    // After a pause the gathered time replaces the last step, up to the limit: 5 seconds without
    // drawing move the fades on by 1.
    const f32 renderElapsed = std::min(waited ? waited : s_elapsed, MAX_RENDER_STEP);

    // Layout comes before input and drawing, so that both work with the rectangles of this drawn
    // frame.
    FrameLayoutPass();
    const u32 nowMs = TimeGetMs();
    MouseUpdate(nowMs);
    GamepadUpdate(nowMs, *static_cast<const u32*>(payload));
    GrDeviceValidate({});
    FrameBroadcast(FRAME_MSG_PREPARE, &renderElapsed);
    FrameContentTick(renderElapsed);
    FrameCursorUpload();
    if (std::exchange(s_isScreenChanged, false)) GrDeviceClear({}, GR_CLEAR_DEPTH, 0);
    FrameCacheRender(renderElapsed);
    // After the frames, to lie over them, and before the capture, to be in the picture.
    FrameCursorDraw();
    if (s_captureBits) Capture();
    FrameBroadcast(FRAME_MSG_RENDER_END);
    GrDeviceEndFrame({});
}

// ---- Other events ----

void OnMouseCapture(const u32& show) {
    FrameShowCursor(show);
}

void OnDpi(const Coord2u& dpi) {
    s_dpi[0] = dpi.x;
    s_dpi[1] = dpi.y;
    // With an empty client area the values are only kept; the next valid size applies them.
    if (s_isClientSizeValid) ApplyScreen();
}

void OnClientSize(const Coord2u& size) {
    // An empty size leaves s_clientSize as it was. The accumulator restarts only when the area
    // turns empty, so a second empty size keeps the time gathered.
    const bool wasValid = std::exchange(s_isClientSizeValid, size.x && size.y);
    if (wasValid && !s_isClientSizeValid) s_renderAccumulator = 0;
    if (!s_isClientSizeValid) return;
    s_clientSize = size;
    ApplyScreen();
}

void OnImeState(const EventImeState& event) {
    // Input methods of that language bring windows of their own, which full screen would hide.
    constexpr u32 WITH_WINDOWS = 3;
    if (event.language == WITH_WINDOWS && !event.reserved &&
        !GrDeviceGetModeMetric({}, GR_MODE_FULL_SCREEN, GR_METRIC_DIALOG_MODE)) {
        GrDeviceSetModeMetric({}, GR_MODE_FULL_SCREEN, GR_METRIC_DIALOG_MODE, 1);
        GrDeviceSetModeMetric({}, GR_MODE_FULL_SCREEN, GR_METRIC_ANTIALIAS, 0);
    }
    KeyOnImeState(event);
}

void OnMessage(const EventMessage* event) {
    const FrameMsgNet msg{event->messageId, event->source, event->bytes, event->Data()};
    FrameBroadcast(FRAME_MSG_NET, &msg);
}

void OnEvent37() {
    FrameBroadcast(FRAME_MSG_EVENT_37);
}

// ---- Handlers by what they take ----

template <class T>
void Call(void (*handler)(const T&), const EventInfo& hdr, const void* payload) {
    const T* data = static_cast<const T*>(payload);
    ASSERT(hdr.bytes == sizeof(*data));
    handler(*data);
}
template <class T>
void Call(void (*handler)(const T*), const EventInfo&, const void* payload) {  // more follows the record
    handler(static_cast<const T*>(payload));
}
void Call(void (*handler)(), const EventInfo&, const void*) {
    handler();
}
// Makes a plain EventHandler of a typed handler; the type of its parameter picks the Call above.
// Each handler gets a function of its own, so FrameShutdown can unregister by the same pointer.
template <auto handler>
void On(const EventInfo& hdr, const void* payload) {
    Call(handler, hdr, payload);
}

constexpr struct {
    u32 id;
    EventHandler handler;
} HANDLERS[] = {
    {EVENT_UPDATE, On<OnUpdate>},
    {EVENT_FRAME, OnFrame},
    {EVENT_CHAR, On<KeyOnCharEvent>},
    {EVENT_MOUSE_CAPTURE, On<OnMouseCapture>},
    {EVENT_DPI, On<OnDpi>},
    {EVENT_IME_CANDIDATES_CHANGED, On<KeyOnImeCandidateChange>},
    {EVENT_IME_CANDIDATES_CLOSED, On<KeyOnImeCandidateClose>},
    {EVENT_IME_CANDIDATES_OPENED, On<KeyOnImeCandidateOpen>},
    {EVENT_IME_CHAR, On<KeyOnImeChar>},
    {EVENT_IME_STATE, On<OnImeState>},
    {EVENT_IME_READING, On<KeyOnImeReading>},
    {EVENT_IME_READING_CLOSED, On<KeyOnImeReadingClose>},
    {EVENT_IME_SELECTION, On<KeyOnImeLanguage>},
    {EVENT_IME_COMPOSITION, On<KeyOnImeComposition>},
    {EVENT_KEY_DOWN, On<KeyOnDownEvent>},
    {EVENT_KEY_UP, On<KeyOnUpEvent>},
    {EVENT_FOCUS_LOST, On<MouseOnFocusLostEvent>},  // before the releases that it brings
    {EVENT_MOUSE_DELTA, On<MouseOnDeltaEvent>},
    {EVENT_MOUSE_DOWN, On<MouseOnDownEvent>},
    {EVENT_MOUSE_LEAVE, On<MouseOnLeaveEvent>},
    {EVENT_MOUSE_MOVE, On<MouseOnMoveEvent>},
    {EVENT_MOUSE_UP, On<MouseOnUpEvent>},
    {EVENT_MOUSE_WHEEL, On<MouseOnWheelEvent>},
    {EVENT_MESSAGE, On<OnMessage>},
    {EVENT_INPUT_37, On<OnEvent37>},
    {EVENT_CLIENT_SIZE, On<OnClientSize>},
    {EVENT_PAD_CONNECTED, On<GamepadOnConnectEvent>},
    {EVENT_PAD_DISCONNECTED, On<GamepadOnDisconnectEvent>},
    {EVENT_PAD_AXIS, On<GamepadOnStickEvent>},
    {EVENT_PAD_BUTTON_DOWN, On<GamepadOnButtonDownEvent>},
    {EVENT_PAD_BUTTON_UP, On<GamepadOnButtonUpEvent>},
    {EVENT_TOUCH_CANCEL, On<TouchOnCancelEvent>},
    {EVENT_TOUCH_DOWN, On<TouchOnDownEvent>},
    {EVENT_TOUCH_MOVE, On<TouchOnMoveEvent>},
    {EVENT_TOUCH_UP, On<TouchOnUpEvent>},
};

}  // namespace

void FrameInitialize(HGrDevice device) {
    ASSERT(!s_initialized);
    ASSERT(device);
    if (EventContextIsPlayback()) {
        FrameShowCursor(false);
        StartCapture();
    }
    EvtGrSetDevice(device);
    for (const auto& entry : HANDLERS)
        EventRegisterHandler(entry.id, entry.handler, 0);

    s_clientSize = EventGetClientSize();
    const Coord2u dpi = EventGetDpi();
    s_dpi[0] = dpi.x;
    s_dpi[1] = dpi.y;
    // The DPI must be known here too, or the start falls back to 1024 by 768 at scale 1.
    s_isClientSizeValid = s_clientSize.x && s_clientSize.y && dpi.x && dpi.y;
    // Set directly, because ApplyScreen does nothing until s_initialized is true.
    FrameSetScreen(s_isClientSizeValid ? s_clientSize : Coord2u{1024, 768},
                   s_isClientSizeValid ? FrameDpiScale(s_dpi) : 1);
    // Having no parent makes this the root that FrameGetRoot returns.
    FrameConstruct(nullptr, 0, 0, nullptr, {}, nullptr);
    s_initialized = true;
}

void FrameShutdown() {
    // Cleared first, so that ApplyScreen stays idle if a handler changes a setting while the
    // frames go.
    if (!std::exchange(s_initialized, false)) return;
    FrameDestroy(FrameGetRoot()->m_id);
    // Leaving null behind lets a later start pass the asserts in StartCapture.
    GrImageFree(std::exchange(s_captureBits, nullptr));
    GrImageFree(std::exchange(s_bufferBits, nullptr));
    GamepadShutdown();
    FrameModelCacheFree();
    FrameFontReset();
    for (const auto& entry : HANDLERS)
        EventUnregisterHandler(entry.id, entry.handler);
}

void FrameSetLanguage(u32 language, u32 flags) {
    constexpr u32 KEEP_FONTS = 1;
    // Bit 0 leaves fonts and scale alone, and bit 1 travels in the message: flags of 3 keep the
    // fonts and send 1.
    if (!(flags & KEEP_FONTS)) {
        FrameFontSetLanguage(language);
        ApplyScreen();
    }
    FrameNonclientRedecode();
    const FrameMsgLanguage msg{language, flags >> 1 & 1};
    FrameBroadcast(FRAME_MSG_LANGUAGE, &msg);
}

void FrameSetDpiScaling(bool on) {
    if (std::exchange(s_hasDpiScaling, on) != on) ApplyScreen();
}

void FrameSetResolutionStep(i32 step) {
    FrameFontSetResolutionStep(step);
    ApplyScreen();
}

i32 FrameGetResolutionStep() {
    return FrameFontGetResolutionStep();
}

bool FrameIsResolutionStepAuto() {
    return false;
}

void FrameSetTextSize(i32 step) {
    FrameFontSetTextSize(step);
    // There is no root to lay out before the start; ApplyScreen makes this check itself.
    if (s_initialized) FrameRelayoutAll();
}

// The smaller axis counts, with 96 as scale 1: 144 by 120 gives 1.25. With scaling off or a DPI of
// 0 the answer is 1.
f32 FrameDpiScale(const u32 (&dpi)[2]) {
    const u32 least = std::min(dpi[0], dpi[1]);
    return s_hasDpiScaling && least ? static_cast<f32>(least) / 96 : 1;
}

f32 FrameGetInterfaceScale() {
    return FrameFontGetScale();
}
