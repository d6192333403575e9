#pragma once
#include <span>
#include <string>

#include "Setup/DnSurface.h"

struct OsInputEvent;

// The controls of the program's own windows. A dialog (Setup/DnDialog.h) owns them and draws them in the order in
// which they were added. Rectangles are in design units, colours 0xAARRGGBB. An id of 0 stands for none.

enum EDnFlag : u32 {
    DN_ACTIVATES = 0x1,
    DN_DEFAULT = 0x4,  // Enter presses it when no focused button takes the key
    DN_HOVERS = 0x8,
    DN_FOCUSES = 0x10,
    DN_HIGHLIGHTED = 0x20,  // what Enter would press
    DN_PRESSED = 0x40,
    DN_FOCUSED = 0x80,
    DN_HOVERED = 0x100,
};

// Text flags besides EOsText. Characters are 15 units high without a size.
constexpr u32 DN_TEXT_BOLD = 0x20, DN_TEXT_UNDERLINED = 0x40;
constexpr u32 DN_TEXT_SIZE_18 = 0x80, DN_TEXT_SIZE_22 = 0x100, DN_TEXT_SIZE_36 = 0x200;

u32 DnGetFont(u32 textFlags);  // of a dialog

class CDnControl {
public:
    CDnControl(i32 id, const Rect4i& rect, u32 flags = 0) : m_id(id), m_rect(rect), m_flags(flags) {}
    virtual ~CDnControl() = default;
    virtual void Draw(const CDnSurface& surface) = 0;
    virtual void SetText(std::u16string_view) {}
    virtual void SetValue(u32) {}
    // Of a focused control, the wheel above it and the pointer that has pressed it. True when it was of use.
    virtual bool OnInput(const OsInputEvent&) { return false; }

    bool Has(u32 flags) const { return (m_flags & flags) == flags; }
    void SetFlags(u32 value, u32 mask) { m_flags = (m_flags & ~mask) | (value & mask); }

    const i32 m_id;
    const Rect4i m_rect;

private:
    u32 m_flags;
};

class CDnText : public CDnControl {
public:
    CDnText(i32 id, const Rect4i& rect, GrColor color, u32 textFlags, std::u16string_view text, u32 flags = 0)
        : CDnControl(id, rect, flags), m_color(color), m_textFlags(textFlags), m_text(text) {}
    void Draw(const CDnSurface& surface) override;
    void SetText(std::u16string_view text) override { m_text = text; }

protected:
    void DrawLines(const CDnSurface& surface, const Rect4i& box, GrColor color, u32 textFlags) const;

    GrColor m_color;
    u32 m_textFlags;
    std::u16string m_text;
};

class CDnButton : public CDnText {
public:
    CDnButton(i32 id, const Rect4i& rect, GrColor face, GrColor color, u32 extraFlags, std::u16string_view text)
        : CDnText(id, rect, color, OS_TEXT_CENTER | OS_TEXT_MIDDLE, text, extraFlags | DN_ACTIVATES | DN_FOCUSES),
          m_face(face) {}
    void Draw(const CDnSurface& surface) override;

private:
    GrColor m_face;
};

class CDnChoice : public CDnText {  // a line of text that acts as a button
public:
    CDnChoice(i32 id, const Rect4i& rect, GrColor color, GrColor focusColor, u32 textFlags, std::u16string_view text)
        : CDnText(id, rect, color, textFlags, text, DN_ACTIVATES | DN_HOVERS | DN_FOCUSES), m_focusColor(focusColor) {}
    void Draw(const CDnSurface& surface) override;

private:
    GrColor m_focusColor;
};

class CDnLink : public CDnText {
public:
    CDnLink(i32 id, const Rect4i& rect, GrColor color, GrColor hoverColor, std::u16string_view text)
        : CDnText(id, rect, color, DN_TEXT_UNDERLINED, text, DN_ACTIVATES | DN_HOVERS | DN_FOCUSES),
          m_hoverColor(hoverColor) {}
    void Draw(const CDnSurface& surface) override;

private:
    GrColor m_hoverColor;
};

class CDnFill : public CDnControl {
public:
    CDnFill(const Rect4i& rect, GrColor color) : CDnControl(0, rect), m_color(color) {}
    void Draw(const CDnSurface& surface) override { surface.Fill(m_rect, m_color); }

private:
    GrColor m_color;
};

class CDnFrame : public CDnControl {
public:
    CDnFrame(const Rect4i& rect, GrColor color) : CDnControl(0, rect), m_color(color) {}
    void Draw(const CDnSurface& surface) override { surface.Frame(m_rect, m_color, 2); }

private:
    GrColor m_color;
};

class CDnPattern : public CDnControl {  // stripes, a whole number of pixels wide each
public:
    CDnPattern(const Rect4i& rect, std::span<const GrColor> colors);  // that live as long
    void Draw(const CDnSurface& surface) override;

private:
    std::span<const GrColor> m_colors;
};

class CDnHighlight : public CDnControl {  // a band of light that runs over the pixels between two colours
public:
    CDnHighlight(i32 id, const Rect4i& rect, GrColor high, GrColor base, GrColor low);
    void Draw(const CDnSurface& surface) override;
    void SetValue(u32 position) override { m_position = static_cast<i32>(position); }  // in pixels; 0: no light

private:
    GrColor m_base, m_low;
    u8 m_ramp[64][3];
    i32 m_position = 0;
};

class CDnBar : public CDnControl {
public:
    CDnBar(i32 id, const Rect4i& rect, GrColor color) : CDnControl(id, rect), m_color(color) {}
    void Draw(const CDnSurface& surface) override;
    void SetValue(u32 value) override;  // 0 to 4096

private:
    GrColor m_color;
    u32 m_value = 0;
};

class CDnPercentBar : public CDnControl {
public:
    CDnPercentBar(i32 id, const Rect4i& rect, GrColor color, GrColor textColor)
        : CDnControl(id, rect), m_color(color), m_textColor(textColor) {}
    void Draw(const CDnSurface& surface) override;
    void SetValue(u32 value) override;  // 0 to 100

private:
    GrColor m_color, m_textColor;
    u32 m_value = 0;
};

// ---- Pictures ----
// From PNG or JPEG files that are part of the program.
struct DnPicture {
    Coord2u dims;
    std::vector<GrColor> pixels;
};
DnPicture DnPictureDecode(std::span<const u8> file);  // empty when it is none

class CDnPicture : public CDnControl {  // covers the rectangle; what lies beyond is cropped
public:
    CDnPicture(const Rect4i& rect, std::span<const u8> file);
    void Draw(const CDnSurface& surface) override;

private:
    DnPicture m_image;
    DnPicture m_scaled;  // for the size at which it was drawn last
};

class CDnPictureBar : public CDnControl {
public:
    CDnPictureBar(i32 id, const Rect4i& rect, GrColor unfilled, std::span<const u8> file);
    void Draw(const CDnSurface& surface) override;
    void SetValue(u32 value) override;  // 0 to 100

private:
    GrColor m_unfilled;
    DnPicture m_fillImage;
    DnPicture m_scaled;
    u32 m_value = 0;
};
