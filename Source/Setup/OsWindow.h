#pragma once
#include <string_view>
#include <vector>

#include "Base/Coord.h"

struct OsInputEvent;
struct PlatFont;
struct PlatWindow;

// Plain windows that the program draws itself, for the time before the game's interface exists and for when it
// can't be used. A window has a design size; everything outside of Paint counts in its units, whatever the scale
// of the screen is. Windows belong to the thread that creates them. Without a display there are none: they are
// closed from the start, so no loop waits for a click that can't come.
//
//   CMyWindow window;
//   while (!window.IsDone() && OsWindowPump(true)) {
//   }

enum EOsText : u32 {
    OS_TEXT_CENTER = 0x1,
    OS_TEXT_RIGHT = 0x2,
    OS_TEXT_MIDDLE = 0x4,
    OS_TEXT_BOTTOM = 0x8,
    OS_TEXT_WRAP = 0x10,
};

struct OsWindowImage {
    u8* pixels;  // blue, green, red; rows from the top
    u32 width, height;
    u32 rowBytes;
};

class COsWindow {
public:
    COsWindow(const char16_t* title, Coord2u designSize);
    virtual ~COsWindow();
    COsWindow(const COsWindow&) = delete;
    COsWindow& operator=(const COsWindow&) = delete;

    virtual void Refresh() {}                     // whenever no message is waiting
    virtual void OnEvent(const OsInputEvent&) {}  // positions in design units
    virtual void Paint(const OsWindowImage&) {}

    bool IsOpen() const { return m_window; }
    void Close();  // the object stays
    void Repaint();
    void Resize(Coord2u designSize);  // and centres it on the screen
    void SetTimer(u32 periodMs);      // OS_INPUT_TIMER; 0 stops it
    Coord2u GetDesignSize() const { return m_designSize; }

    // ---- Text ----
    u32 AddFont(i32 height, bool isBold, bool isUnderlined, const char* face = nullptr);  // as PlatFontParams
    u32 GetLineHeight(u32 font) const;                           // and the gap that some languages want
    u32 MeasureText(u32 font, std::u16string_view text);         // the width
    u32 FitText(u32 font, std::u16string_view text, u32 width);  // how many characters fit
    // Takes the next line from the text. It ends at "\n", with OS_TEXT_WRAP also where the width does.
    std::u16string_view TakeLine(u32 font, u32 width, u32 flags, std::u16string_view* text);
    void DrawText(u32 font, GrColor color, const Rect4i& box, u32 flags, std::u16string_view line);  // while painting

private:
    struct Font;
    PlatFont* GetFont(u32 font);
    i32 ToPixels(i32 units) const;
    u32 ToUnits(u32 pixels) const;
    Rect4i PlaceOnScreen() const;
    static i64 Procedure(PlatWindow* window, u32 message, u64 wParam, i64 lParam);

    PlatWindow* m_window = nullptr;
    Coord2u m_designSize;
    u32 m_dpi;
    std::vector<Font> m_fonts;
    std::vector<u8> m_pixels;
    OsWindowImage* m_image = nullptr;  // while painting
};

// Handles at most one message. False when none of these windows is open.
bool OsWindowPump(bool wait);
// Runs what takes its time on a thread of its own. Meanwhile the windows stay alive but take no input.
void OsWindowWaitFor(void (*proc)(void* argument), void* argument);
// Closes them all, for good, as the user would. Any thread.
void OsWindowEndAll();
