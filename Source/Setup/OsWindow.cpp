/*
 * Runs the dialogs' windows: their native window, picture, fonts and text, and the message loop
 * they share. Sizes and mouse positions are in design units of 96 per inch and are converted with
 * the screen's dpi on the way in and out. Native messages arrive in Procedure, which paints or
 * passes translated input to OnEvent; painting fills a picture in memory that is then shown in one
 * go. All windows stand in one list in the order of their creation, and only the last gets input.
 * OsWindowPump drives them until none is open.
 */
#include "Setup/OsWindow.h"

#include <algorithm>
#include <atomic>

#include "Base/Assert.h"
#include "Base/Str.h"
#include "Event/OsInput.h"
#include "Event/OsInputWindow.h"
#include "Platform/PlatText.h"
#include "Platform/PlatThread.h"
#include "Platform/PlatTime.h"
#include "Platform/PlatWindow.h"
#include "Text/Lang.h"

struct COsWindow::Font {
    PlatFontParams params;  // in design units
    PlatFont* font;         // null until it is needed
};

namespace {

constexpr const char* CLASS_NAME = "Halcyra_Dialog_Class";
constexpr u8 BACKGROUND = 0xD8;
constexpr u32 WAIT_MS = 5;

std::vector<COsWindow*> s_windows;
// Atomic, so that OsWindowEndAll may be called from another thread than the one that pumps. Once
// set it is not reset, and windows made later don't open.
std::atomic<bool> s_isEnding{false};
bool s_isInputOff = false;

bool IsAnyOpen() {
    return std::ranges::any_of(s_windows, &COsWindow::IsOpen);
}

void CloseAll() {
    // Closing only destroys the native windows; the list changes in the constructor and destructor
    // alone, so it may be walked here.
    for (COsWindow* window : s_windows)
        window->Close();
}

// Chinese and Japanese lines break anywhere, but not the words of other languages in them.
std::size_t FindBreak(std::u16string_view line, std::size_t fitting) {
    // Expects `fitting` to be less than the line's length, as it looks at the character behind the
    // break. For "Install now" with 9 fitting, the break goes back from the middle of "now" to 8,
    // then over the blank to 7, which leaves "Install". A word too long for a line is cut at
    // `fitting`, and at least one character is taken, so that callers always get on.
    const auto isInWord = [line](std::size_t at) { return line[at] > u' ' && line[at] < u'\x2E80'; };
    std::size_t end = fitting;
    while (end && isInWord(end) && isInWord(end - 1))
        --end;
    while (end && line[end - 1] == u' ')
        --end;
    return std::max<std::size_t>(1, end ? end : fitting);
}

bool HasPosition(u32 event) {
    return event == OS_INPUT_MOUSE_DOWN || event == OS_INPUT_MOUSE_MOVE || event == OS_INPUT_MOUSE_UP ||
           event == OS_INPUT_MOUSE_WHEEL;
}

}  // namespace

COsWindow::COsWindow(const char16_t* title, Coord2u designSize) : m_designSize(designSize), m_dpi(PlatGetDpi()) {
    s_windows.push_back(this);
    // The object is usable without a native window: closing, resizing, timers and repainting then
    // do nothing. It is in the list already, as the destructor expects.
    if (s_isEnding) return;
    m_window = PlatWindowCreate({.title = title,
                                 .className = CLASS_NAME,
                                 .client = PlaceOnScreen(),
                                 .isDialog = true,
                                 .needsDisplay = true,
                                 .proc = Procedure,
                                 .owner = this});
    if (m_window) PlatWindowShow(m_window, true);
}

COsWindow::~COsWindow() {
    // A window must not be destroyed from within its own Paint.
    ASSERT(!m_image);
    Close();
    for (const Font& font : m_fonts)
        if (font.font) PlatFontDestroy(font.font);
    std::erase(s_windows, this);
}

i32 COsWindow::ToPixels(i32 units) const {
    // Rounds towards zero, so there and back may lose a unit: at 120 dpi 13 units are 16 pixels,
    // and those are 12 units.
    return units * static_cast<i32>(m_dpi) / 96;
}
u32 COsWindow::ToUnits(u32 pixels) const {
    return pixels * 96 / m_dpi;
}

Rect4i COsWindow::PlaceOnScreen() const {
    const Rect4i screen = PlatDisplayGetRect(nullptr);
    const i32 width = ToPixels(static_cast<i32>(m_designSize.x)), height = ToPixels(static_cast<i32>(m_designSize.y));
    // Centred, but a window larger than the screen starts at its left or top edge and runs over on
    // the other side. On a screen 1920 wide at 144 dpi, 560 units are 840 pixels and start at 540.
    const i32 left = screen.left + std::max(0, (screen.Width() - width) / 2);
    const i32 top = screen.top + std::max(0, (screen.Height() - height) / 2);
    return {left, top, left + width, top + height};
}

void COsWindow::Close() {
    // The member is cleared by the destroy message in Procedure, which also covers windows that
    // the system closes.
    if (m_window) PlatWindowDestroy(m_window);
}

void COsWindow::Resize(Coord2u designSize) {
    m_designSize = designSize;
    if (!m_window) return;
    PlatWindowSetRect(m_window, PlaceOnScreen());
    PlatWindowInvalidate(m_window);
}

void COsWindow::SetTimer(u32 periodMs) {
    if (m_window) PlatWindowSetTimer(m_window, periodMs);
}

void COsWindow::Repaint() {
    // A picture in progress means that Paint has led back here; a second start would reassign the
    // pixels it is drawing on.
    if (!m_window || m_image) return;
    const Rect4i client = PlatWindowGetRect(m_window);
    const u32 width = static_cast<u32>(client.Width()), height = static_cast<u32>(client.Height());
    m_pixels.assign(std::size_t{width} * height * 3, BACKGROUND);
    OsWindowImage image = {m_pixels.data(), width, height, width * 3};
    // Points to a local variable and is therefore set only while Paint runs. DrawText relies on
    // it.
    m_image = &image;
    Paint(image);
    m_image = nullptr;
    PlatWindowDrawImage(m_window, image.pixels, image.width, image.height, image.rowBytes);
}

i64 COsWindow::Procedure(PlatWindow* native, u32 message, u64 wParam, i64 lParam) {
    COsWindow& window = *static_cast<COsWindow*>(PlatWindowGetOwner(native));
    OsInputEvent event;
    switch (message) {
        case PLAT_MSG_DESTROY:
            window.m_window = nullptr;
            return 0;
        case PLAT_MSG_PAINT:
            window.Repaint();
            return 0;
        case PLAT_MSG_CLOSE:
            // Whoever opened the youngest window waits for its answer.
            if (s_isInputOff || &window != s_windows.back()) return 0;
            break;
        default:
            // Older windows, and all of them during OsWindowWaitFor, swallow their messages here.
            // Destroying and painting are handled above, so they still work.
            if (s_isInputOff || &window != s_windows.back()) return 0;
            if (!OsInputTranslate(native, message, wParam, lParam, &event)) break;
            if (HasPosition(event.type)) {
                // From pixels to design units: at 144 dpi, 300 becomes 200. Other events are
                // passed on as they are.
                event.x = event.x * 96 / static_cast<i32>(window.m_dpi);
                event.y = event.y * 96 / static_cast<i32>(window.m_dpi);
            }
            window.OnEvent(event);
            return 0;
    }
    return PlatWindowDefault(native, message, wParam, lParam);
}

// ---- Text ----

u32 COsWindow::AddFont(i32 height, bool isBold, bool isUnderlined, const char* face) {
    // Callers hold the index and not a pointer, since the vector may move its entries as it grows.
    m_fonts.push_back({{height, isBold, isUnderlined, face}, nullptr});
    return static_cast<u32>(m_fonts.size()) - 1;
}

PlatFont* COsWindow::GetFont(u32 font) {
    Font& entry = m_fonts[font];
    if (!entry.font) {
        PlatFontParams params = entry.params;
        // Scales a copy: the entry keeps design units, from which GetLineHeight calculates.
        params.height = ToPixels(params.height);
        entry.font = PlatFontCreate(params);
    }
    return entry.font;
}

u32 COsWindow::GetLineHeight(u32 font) const {
    const u32 height = static_cast<u32>(std::abs(m_fonts[font].params.height));
    // Languages other than English get more room between lines: a height of 12 gives 14, one of 18
    // gives 21.
    const u32 gap = LangGetDefault() == LANG_ENGLISH ? 0 : height <= 11 ? 1 : height <= 17 ? 2 : 3;
    return height + gap;
}

u32 COsWindow::MeasureText(u32 font, std::u16string_view text) {
    return ToUnits(PlatTextGetWidth(GetFont(font), text));
}

u32 COsWindow::FitText(u32 font, std::u16string_view text, u32 width) {
    return PlatTextFit(GetFont(font), text, static_cast<u32>(ToPixels(static_cast<i32>(width))));
}

std::u16string_view COsWindow::TakeLine(u32 font, u32 width, u32 flags, std::u16string_view* text) {
    std::u16string_view line = text->substr(0, text->find(u'\n'));
    // Without wrapping the limit is STR_ALL, so the line isn't cut.
    if (const u32 fitting = flags & OS_TEXT_WRAP ? FitText(font, line, width) : STR_ALL; fitting < line.size())
        line = line.substr(0, FindBreak(line, fitting));
    text->remove_prefix(line.size());
    // Blanks at the break are dropped, then at most one line feed. A line wrapped just before a
    // line feed thus yields no extra empty line, while two line feeds in a row do: "A\n\nB" gives
    // "A", "" and "B".
    while (text->starts_with(u' '))
        text->remove_prefix(1);
    if (text->starts_with(u'\n')) text->remove_prefix(1);
    return line;
}

void COsWindow::DrawText(u32 fontIndex, GrColor color, const Rect4i& box, u32 flags, std::u16string_view line) {
    ASSERT(m_image);
    PlatFont* const font = GetFont(fontIndex);
    const Rect4i pixels = {ToPixels(box.left), ToPixels(box.top), ToPixels(box.right), ToPixels(box.bottom)};
    const i32 width = static_cast<i32>(PlatTextGetWidth(font, line));
    const i32 height = static_cast<i32>(PlatFontGetHeight(font));
    // Starts at the top left; the flags move it from there. A centred text wider than its box gets
    // a start left of the box.
    Coord2i at = {pixels.left, pixels.top};
    if (flags & OS_TEXT_RIGHT)
        at.x = pixels.right - width;
    else if (flags & OS_TEXT_CENTER)
        at.x += (pixels.Width() - width) / 2;
    if (flags & OS_TEXT_BOTTOM)
        at.y = pixels.bottom - height;
    else if (flags & OS_TEXT_MIDDLE)
        at.y += (pixels.Height() - height) / 2;

    Rect4i clip = {0, 0, static_cast<i32>(m_image->width), static_cast<i32>(m_image->height)};
    // Text that isn't wrapped is cut at its box. Wrapped text may stick out of it and is cut only
    // at the picture's edge.
    if (!(flags & OS_TEXT_WRAP))
        clip = {std::max(pixels.left, 0), std::max(pixels.top, 0), std::min(pixels.right, clip.right),
                std::min(pixels.bottom, clip.bottom)};
    PlatTextDraw(font, {m_image->pixels, m_image->width, m_image->height, m_image->rowBytes, 3}, at, clip, color, line);
}

// ---- All windows ----

bool OsWindowPump(bool wait) {
    // Handles one message per call and answers true. With nothing to do it refreshes the windows,
    // then returns or, when told to wait, sleeps and tries again. False means that no window is
    // open any more.
    for (bool quit = false; IsAnyOpen();) {
        if (s_isEnding) {
            CloseAll();
        } else if (PlatWindowPump(false, &quit)) {
            if (!quit) return true;
            CloseAll();  // the end of the message loop is for the game's window, too
            // The quit message has been consumed here, so it is posted again for the outer loop.
            PlatWindowPostQuit();
        } else {
            // Goes by index, because a new window makes the list grow and would invalidate
            // iterators.
            for (std::size_t i = 0; i < s_windows.size(); ++i)  // each may open others
                if (s_windows[i]->IsOpen()) s_windows[i]->Refresh();
            if (!wait) return true;
            PlatSleep(WAIT_MS);
        }
    }
    return false;
}

void OsWindowWaitFor(void (*proc)(void* argument), void* argument) {
    struct Job {
        void (*proc)(void* argument);
        void* argument;
    } job = {proc, argument};
    // The job lies on this function's stack, which is fine because the function doesn't return
    // before the thread has ended.
    const auto run = [](void* argument) {
        const Job& job = *static_cast<Job*>(argument);
        job.proc(job.argument);
        return u32{0};
    };
    PlatThread* const thread = PlatThreadCreate(run, &job, "Wait");
    // Without a thread the work is done right here, and the windows stand still meanwhile.
    if (!thread) return proc(argument);
    // Switched off before the thread is resumed, so no input gets through once the work has begun.
    s_isInputOff = true;
    PlatThreadResume(thread);
    while (!PlatThreadWait(thread, WAIT_MS))
        OsWindowPump(false);
    PlatThreadClose(thread);
    s_isInputOff = false;
}

void OsWindowEndAll() {
    // Only sets the flag. The windows are closed by the next OsWindowPump, on the thread that
    // pumps.
    s_isEnding = true;
}
