/*
 * Draws the dialog controls: texts, buttons, links, patterns, bars and pictures. Each Draw paints
 * the control's present state onto the surface it gets; patterns, highlights and pictures first
 * turn their rectangle into pixels with ToPixels, because they work on single columns or pixels.
 * The controls with text share DrawLines, and the fonts come from DnGetFont. Pictures are decoded
 * once, in the constructor, and scaled again when their size in pixels changes.
 */
#include "Setup/DnCtl.h"

#include <algorithm>

#include "Base/Assert.h"
#include "Base/Str.h"
#include "Image/ImgScale.h"
#include "Platform/PlatImage.h"

// ---- Texts and buttons ----

u32 DnGetFont(u32 textFlags) {
    const u32 size = textFlags & DN_TEXT_SIZE_36   ? 3
                     : textFlags & DN_TEXT_SIZE_22 ? 2
                     : textFlags & DN_TEXT_SIZE_18 ? 1
                                                   : 0;
    const u32 style = textFlags & DN_TEXT_UNDERLINED ? 2 : textFlags & DN_TEXT_BOLD ? 1 : 0;
    // Four sizes with three styles each make 0 to 11: size 22 in bold is 2 * 3 + 1 = 7. Underlined
    // wins over bold, and a larger size over a smaller one.
    return size * 3 + style;
}

namespace {

constexpr GrColor BLACK = 0xFF000000;

Rect4i Inset(const Rect4i& rect, i32 by) {
    return {rect.left + by, rect.top + by, rect.right - by, rect.bottom - by};
}

GrColor Shift(GrColor color, i32 delta) {
    // Alpha stays as it is and each channel stops at 0 or 255: 0xFFECE9D8 shifted by 64 is white,
    // by -64 it is 0xFFACA998.
    GrColor out = color & 0xFF000000;
    for (u32 bit = 0; bit < 24; bit += 8)
        out |= static_cast<u32>(std::clamp(static_cast<i32>(color >> bit & 255) + delta, 0, 255)) << bit;
    return out;
}

// The light edges are the left and the top, the dark ones the right and the bottom. The dark width
// includes an outermost line in the half tone.
struct Bevel {
    i32 lightWidth, darkWidth, lightDelta;
};
// With a delta of -64 the left and top edges get the same dark tone as the others, so a pressed
// button looks pushed in.
constexpr Bevel RAISED = {1, 2, 64}, SUNKEN = {2, 2, -64}, SUNKEN_HIGHLIGHTED = {1, 1, -64};

void DrawBevel(const CDnSurface& surface, const Rect4i& rect, GrColor face, const Bevel& bevel) {
    const GrColor light = Shift(face, bevel.lightDelta), dark = Shift(face, -64);
    // The mask drops the bit that each channel shifts into its neighbour: 0xACA998 becomes
    // 0x56544C.
    const GrColor half = (face & 0xFF000000) | (dark >> 1 & 0x7F7F7F);
    const Rect4i inner = {rect.left + bevel.lightWidth, rect.top + bevel.lightWidth, rect.right - bevel.darkWidth,
                          rect.bottom - bevel.darkWidth};
    surface.Fill(inner, face);
    surface.Fill({rect.left, rect.top, inner.right, inner.top}, light);
    surface.Fill({rect.left, inner.top, inner.left, inner.bottom}, light);
    surface.Fill({inner.right, rect.top, rect.right - 1, rect.bottom - 1}, dark);
    surface.Fill({rect.left, inner.bottom, inner.right, rect.bottom - 1}, dark);
    surface.Fill({rect.right - 1, rect.top, rect.right, rect.bottom}, half);
    surface.Fill({rect.left, rect.bottom - 1, rect.right - 1, rect.bottom}, half);
}

}  // namespace

void CDnText::DrawLines(const CDnSurface& surface, const Rect4i& box, GrColor color, u32 textFlags) const {
    COsWindow& window = *surface.GetWindow();
    const u32 font = DnGetFont(textFlags);
    Rect4i rest = box;
    // TakeLine moves text past the line it returns, which brings the loop to its end. The last
    // line may begin inside the box and reach below it.
    for (std::u16string_view text = m_text; !text.empty() && rest.top < rest.bottom;) {
        const std::u16string_view line = window.TakeLine(font, static_cast<u32>(box.Width()), textFlags, &text);
        window.DrawText(font, color, rest, textFlags, line);
        rest.top += static_cast<i32>(window.GetLineHeight(font));
    }
}

void CDnText::Draw(const CDnSurface& surface) {
    DrawLines(surface, m_rect, m_color, m_textFlags);
}

void CDnButton::Draw(const CDnSurface& surface) {
    if (m_rect.Width() < 2 || m_rect.Height() < 2) return;
    const bool isHighlighted = Has(DN_HIGHLIGHTED), isPressed = Has(DN_PRESSED);
    if (isHighlighted) surface.Frame(m_rect, BLACK, 1);
    DrawBevel(surface, isHighlighted ? Inset(m_rect, 1) : m_rect, m_face,
              !isPressed      ? RAISED
              : isHighlighted ? SUNKEN_HIGHLIGHTED
                              : SUNKEN);
    const Rect4i& r = m_rect;
    // Both boxes have the same size, so a press moves the label by one to the right and down
    // without changing where its lines break.
    const Rect4i box =
        isPressed ? Rect4i{r.left + 1, r.top + 1, r.right, r.bottom} : Rect4i{r.left, r.top, r.right - 1, r.bottom - 1};
    DrawLines(surface, box, m_color, m_textFlags);
    // An inset of 4 takes 8 off the width and the height, so a smaller button would have nothing
    // left to frame.
    if (Has(DN_FOCUSED) && m_rect.Width() > 8 && m_rect.Height() > 8) surface.DottedFrame(Inset(m_rect, 4));
}

void CDnChoice::Draw(const CDnSurface& surface) {
    DrawLines(surface, m_rect, Has(DN_FOCUSED) ? m_focusColor : m_color,
              m_textFlags | (Has(DN_HOVERED) ? u32{DN_TEXT_UNDERLINED} : 0));
}

void CDnLink::Draw(const CDnSurface& surface) {
    DrawLines(surface, m_rect, Has(DN_HOVERED) ? m_hoverColor : m_color, m_textFlags);
    if (!Has(DN_FOCUSED)) return;
    COsWindow& window = *surface.GetWindow();
    const u32 font = DnGetFont(m_textFlags);
    surface.DottedFrame({m_rect.left, m_rect.top, m_rect.left + static_cast<i32>(window.MeasureText(font, m_text)) + 1,
                         m_rect.top + static_cast<i32>(window.GetLineHeight(font)) + 2});
}

// ---- Patterns and bars ----

CDnPattern::CDnPattern(const Rect4i& rect, std::span<const GrColor> colors) : CDnControl(0, rect), m_colors(colors) {
    // Draw takes an index modulo the number of colors, so there has to be at least one.
    [[maybe_unused]] const std::size_t patternCount = colors.size();
    ASSERT(patternCount);
}

void CDnPattern::Draw(const CDnSurface& surface) {
    const Rect4i pixels = surface.ToPixels(m_rect);
    // One design unit in whole pixels, but no less than 1: a window of 1500 pixels over a design
    // of 600 gives 2, one of 500 gives 1.
    const i32 stripe = std::max(1u, surface.GetSize().x / surface.GetWindow()->GetDesignSize().x);
    for (i32 x = pixels.left; x < pixels.right; ++x)
        surface.FillPixels({x, pixels.top, x + 1, pixels.bottom},
                           m_colors[static_cast<u32>((x - pixels.left) / stripe) % m_colors.size()]);
}

CDnHighlight::CDnHighlight(i32 id, const Rect4i& rect, GrColor high, GrColor base, GrColor low)
    : CDnControl(id, rect), m_base(base), m_low(low) {
    // Step 0 adds nothing, step 63 the whole way from low to high. With 255 and 192 in a channel,
    // step k adds k. The subtraction is unsigned, so high must not be below low in any channel.
    for (u32 k = 0; k < arrsize(m_ramp); ++k)
        for (u32 i = 0; i < 3; ++i)
            m_ramp[k][i] = static_cast<u8>(k * ((high >> 8 * i & 255) - (low >> 8 * i & 255)) / 63);
}

void CDnHighlight::Draw(const CDnSurface& surface) {
    const Rect4i pixels = surface.ToPixels(m_rect);
    // Lightens what is already on the surface, and there just the pixels between base and low in
    // all three channels. The control must therefore be drawn after what it shines on.
    const auto isLit = [this](const u8* pixel) {
        for (u32 i = 0; i < 3; ++i)
            if (pixel[i] < (m_base >> 8 * i & 255) || pixel[i] > (m_low >> 8 * i & 255)) return false;
        return true;
    };
    for (i32 y = pixels.top; y < pixels.bottom; ++y) {
        for (i32 x = pixels.left; x < pixels.right; ++x) {
            // The same along a diagonal, so the light is a slanted band reaching back 127 from
            // m_position. It is brightest at a distance of 64, with step 63, and fades to both
            // sides: 80 takes step 47, and 1 and 127 take step 0.
            const i32 distance = m_position - (x - pixels.left + y - pixels.top);
            u8* const pixel = surface.Pixel(x, y);
            if (distance <= 0 || distance >= 128 || !isLit(pixel)) continue;
            const u8* const add = m_ramp[63 - std::min(std::abs(distance - 64), 63)];
            for (u32 i = 0; i < 3; ++i)
                pixel[i] = static_cast<u8>(std::min(255, pixel[i] + add[i]));
        }
    }
}

void CDnBar::SetValue(u32 value) {
    m_value = std::min(value, 4096u);
}

void CDnBar::Draw(const CDnSurface& surface) {
    Rect4i pixels = surface.ToPixels(m_rect);
    // The value counts in 4096ths, so 1024 fills 75 of 300 pixels. Dividing first would give 0 for
    // anything below 4096.
    pixels.right = pixels.left + pixels.Width() * static_cast<i32>(m_value) / 4096;
    surface.FillPixels(pixels, m_color);
}

void CDnPercentBar::SetValue(u32 value) {
    m_value = std::min(value, 100u);
}

void CDnPercentBar::Draw(const CDnSurface& surface) {
    surface.Frame(m_rect, m_color, 2);
    Rect4i inner = Inset(m_rect, 2);
    // Adding 50 rounds to the nearest: 35 percent of 30 is 10.5 and fills 11.
    inner.right = inner.left + (static_cast<i32>(m_value) * inner.Width() + 50) / 100;
    surface.Fill(inner, m_color);
    char16_t text[16];
    StrPrintf(text, u"%u%%", m_value);
    surface.GetWindow()->DrawText(DnGetFont(0), m_textColor, m_rect, OS_TEXT_CENTER | OS_TEXT_MIDDLE, text);
}

// ---- Pictures ----

DnPicture DnPictureDecode(std::span<const u8> file) {
    DnPicture picture;
    // A failed decoding gives an empty picture, whatever was filled in before, and the
    // constructors below assert on that.
    if (!PlatImageDecode(file, &picture.dims, &picture.pixels)) return {};
    return picture;
}

namespace {

DnPicture Scale(const DnPicture& source, const Coord2u& dims) {
    constexpr f32 SHARPNESS = 0.5f;
    DnPicture scaled = {dims, std::vector<GrColor>(std::size_t{dims.x} * dims.y)};
    if (!scaled.pixels.empty()) ImgScale(scaled.pixels.data(), dims, source.pixels.data(), source.dims, SHARPNESS);
    return scaled;
}

// The middle of the picture, in the proportions of `dims`.
DnPicture Crop(const DnPicture& source, const Coord2u& dims) {
    // Keeps the full width or the full height: 800 x 600 for a target of 400 x 400 leaves 600 x
    // 600, beginning 100 from the left. The products are taken in u64 so they don't overflow, and
    // a target side of 0 divides by 1.
    const u64 width = std::min<u64>(source.dims.x, u64{source.dims.y} * dims.x / std::max(dims.y, 1u));
    const u64 height = std::min<u64>(source.dims.y, u64{source.dims.x} * dims.y / std::max(dims.x, 1u));
    DnPicture part = {{static_cast<u32>(width), static_cast<u32>(height)}, {}};
    part.pixels.reserve(width * height);
    const GrColor* row = source.pixels.data() + (source.dims.y - height) / 2 * source.dims.x;
    row += (source.dims.x - width) / 2;
    for (u64 y = 0; y < height; ++y, row += source.dims.x)
        part.pixels.insert(part.pixels.end(), row, row + width);
    return part;
}

void DrawPicture(const CDnSurface& surface, const Rect4i& pixels, const DnPicture& picture, i32 width) {
    // Steps by the picture's own width but draws just the first columns, which lets a bar show a
    // part. The picture needs as many rows as the rectangle, so both callers scale it to that size
    // first.
    const GrColor* row = picture.pixels.data();
    for (i32 y = pixels.top; y < pixels.bottom; ++y, row += picture.dims.x)
        for (i32 x = 0; x < width; ++x)
            DnBlendPixel(surface.Pixel(pixels.left + x, y), row[x]);
}

Coord2u SizeOf(const Rect4i& pixels) {
    return {static_cast<u32>(pixels.Width()), static_cast<u32>(pixels.Height())};
}

}  // namespace

CDnPicture::CDnPicture(const Rect4i& rect, std::span<const u8> file)
    : CDnControl(0, rect), m_image(DnPictureDecode(file)) {
    ASSERT(!m_image.pixels.empty());
}

void CDnPicture::Draw(const CDnSurface& surface) {
    const Rect4i pixels = surface.ToPixels(m_rect);
    const Coord2u dims = SizeOf(pixels);
    // Starts from the decoded picture each time, so repeated resizing doesn't add up losses.
    if (m_scaled.dims != dims) m_scaled = Scale(Crop(m_image, dims), dims);
    DrawPicture(surface, pixels, m_scaled, pixels.Width());
}

CDnPictureBar::CDnPictureBar(i32 id, const Rect4i& rect, GrColor unfilled, std::span<const u8> file)
    : CDnControl(id, rect), m_unfilled(unfilled), m_fillImage(DnPictureDecode(file)) {
    ASSERT(!m_fillImage.pixels.empty());
}

void CDnPictureBar::SetValue(u32 value) {
    m_value = std::min(value, 100u);
}

void CDnPictureBar::Draw(const CDnSurface& surface) {
    const Rect4i pixels = surface.ToPixels(m_rect);
    const Coord2u dims = SizeOf(pixels);
    // No Crop here: the whole picture is stretched to the proportions of the bar.
    if (m_scaled.dims != dims) m_scaled = Scale(m_fillImage, dims);
    // Rounded to the nearest pixel, and both parts meet at this edge: 200 pixels at 37 percent
    // split into 74 and 126.
    const i32 filled = (pixels.Width() * static_cast<i32>(m_value) + 50) / 100;
    DrawPicture(surface, pixels, m_scaled, filled);
    surface.FillPixels({pixels.left + filled, pixels.top, pixels.right, pixels.bottom}, m_unfilled);
}
