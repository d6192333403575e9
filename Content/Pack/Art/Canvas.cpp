/*
 * Holds the larger parts of the canvas: noise, distances to lines and polygons, lettering through
 * FreeType, and the conversion to an image file. Drawing functions work out a coverage for each
 * pixel and blend ink into m_pixels, where colours are stored multiplied by their alpha. Text is
 * first rendered into a Gray, a picture of coverage alone, which Text and RaiseText then sample.
 * Encode comes last: it leaves the canvas unchanged and returns the bytes of the file.
 */
#include "Pack/Art/Canvas.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include "Image/GrImage.h"

namespace {

constexpr const char* DEFAULT_FONT = PACK_FONTS "LinBiolinum_RB.otf";
constexpr u32 MAX_PLAIN_PIXELS = 512 * 256;  // larger pictures are compressed

struct Gray {  // a picture of letters
    u32 width = 0, height = 0;
    std::vector<u8> cover;

    f32 At(f32 x, f32 y) const {
        // Outside there is no coverage, so callers may sample past the rim. An empty picture, as
        // after a font that failed to load, gives 0 everywhere and nothing is drawn.
        if (x < 0 || y < 0 || x >= static_cast<f32>(width) || y >= static_cast<f32>(height)) return 0;
        return static_cast<f32>(cover[static_cast<u32>(y) * width + static_cast<u32>(x)]) / 255;
    }
};

Gray RenderText(const char16_t* text, f32 height, const char* fontFile) {
    Gray gray;
    FT_Library library;
    FT_Face face;
    if (FT_Init_FreeType(&library)) return gray;
    if (!FT_New_Face(library, fontFile, 0, &face)) {
        // FreeType counts in 64ths of a point, and at 72 dots per inch a point is a pixel. The
        // width of 0 means the same as the height.
        FT_Set_Char_Size(face, 0, static_cast<FT_F26Dot6>(height * 64), 72, 72);
        const u32 ascent = static_cast<u32>(face->size->metrics.ascender >> 6);
        gray.height = static_cast<u32>(face->size->metrics.height >> 6) + 2;
        // A generous guess, cut down later: 5 letters of height 20 get 158 pixels. What still lies
        // outside is skipped by the check below.
        gray.width = static_cast<u32>(height * static_cast<f32>(std::char_traits<char16_t>::length(text)) * 1.5f) + 8;
        gray.cover.resize(gray.width * gray.height);
        // One pixel, in 64ths, as a margin for letters that reach left of their origin.
        FT_Pos pen = 64;
        u32 end = 0;
        for (; *text; ++text) {
            if (FT_Load_Char(face, *text, FT_LOAD_RENDER)) continue;
            const FT_GlyphSlot glyph = face->glyph;
            const i32 left = static_cast<i32>(pen >> 6) + glyph->bitmap_left;
            const i32 top = static_cast<i32>(ascent) - glyph->bitmap_top;
            for (u32 y = 0; y < glyph->bitmap.rows; ++y) {
                for (u32 x = 0; x < glyph->bitmap.width; ++x) {
                    const i32 toX = left + static_cast<i32>(x), toY = top + static_cast<i32>(y);
                    if (toX < 0 || toY < 0 || toX >= static_cast<i32>(gray.width) ||
                        toY >= static_cast<i32>(gray.height))
                        continue;
                    u8& cover = gray.cover[static_cast<u32>(toY) * gray.width + static_cast<u32>(toX)];
                    // The larger value wins, so that the box of one letter doesn't erase a
                    // neighbour it overlaps.
                    cover = std::max(cover, glyph->bitmap.buffer[y * static_cast<u32>(glyph->bitmap.pitch) + x]);
                    end = std::max(end, static_cast<u32>(toX) + 1);
                }
            }
            pen += glyph->advance.x;
        }
        // Cut off what no letter reached.
        for (u32 y = 0; y < gray.height; ++y)
            std::copy_n(gray.cover.begin() + y * gray.width, end, gray.cover.begin() + y * end);
        // The rows were moved together from the first one on, and as each moves towards the front,
        // none is overwritten before its turn. The width is now that of the visible letters, by
        // which callers centre the text.
        gray.width = end;
        gray.cover.resize(end * gray.height);
    }
    // This also frees the face, which belongs to the library.
    FT_Done_FreeType(library);
    return gray;
}

u32 ToByte(f32 value) {
    return static_cast<u32>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f);
}

f32 Hash(i32 x, i32 y, u32 seed) {
    u32 bits = static_cast<u32>(x) * 0x8DA6B343 ^ static_cast<u32>(y) * 0xD8163841 ^ seed * 0xCB1AB31F;
    bits = (bits ^ bits >> 15) * 0x2C1B3C6D;
    bits = (bits ^ bits >> 12) * 0x297A2D39;
    // The upper 24 bits, divided by 2 to the 24th, which a float holds exactly: from 0 up to, but
    // never reaching, 1.
    return static_cast<f32>((bits ^ bits >> 15) >> 8) / 0x1000000;
}

}  // namespace

f32 Noise(f32 x, f32 y, u32 seed, i32 period) {
    const f32 left = std::floor(x), top = std::floor(y);
    const auto ease = [](f32 t) { return t * t * (3 - 2 * t); };
    const auto mix = [](f32 a, f32 b, f32 part) { return a + (b - a) * part; };
    const f32 u = ease(x - left), v = ease(y - top);
    // The mask works for periods that are powers of two. It also wraps negative cells: with a
    // period of 8, column -1 becomes 7.
    const i32 mask = period - 1, column = static_cast<i32>(left), row = static_cast<i32>(top);
    const auto at = [=](i32 east, i32 south) { return Hash((column + east) & mask, (row + south) & mask, seed); };
    // Blends the values of the four grid points around the place. The eased fractions are flat at
    // the grid points, so no creases show between cells.
    return mix(mix(at(0, 0), at(1, 0), u), mix(at(0, 1), at(1, 1), u), v);
}

f32 NoiseLayers(f32 x, f32 y, u32 seed, u32 octaves) {
    f32 sum = 0, weight = 0.5f;
    for (u32 octave = 0; octave < octaves; ++octave, weight /= 2, x *= 2.03f, y *= 2.03f)
        sum += weight * Noise(x, y, seed + octave);
    // Divides by the sum of the weights, so that the result stays between 0 and 1: three octaves
    // weigh 0.875, and weight is then 0.0625. At least one octave is needed, or this is 0 / 0.
    return sum / (1 - 2 * weight);
}

f32 Stroke(Coord2f p, Coord2f from, Coord2f to, f32 width) {
    const Coord2f line{to.x - from.x, to.y - from.y}, way{p.x - from.x, p.y - from.y};
    const f32 square = line.x * line.x + line.y * line.y;
    // How far along the line the nearest point lies, held between its ends, which makes them
    // round. A line without length becomes a dot instead of dividing by 0.
    const f32 part = square > 0 ? std::clamp((way.x * line.x + way.y * line.y) / square, 0.0f, 1.0f) : 0;
    return Length({way.x - line.x * part, way.y - line.y * part}) - width / 2;
}

f32 Polygon(Coord2f p, std::initializer_list<Coord2f> corners) {
    f32 nearest = 1e9f;
    bool isInside = false;
    for (const Coord2f *to = corners.begin(), *from = corners.end() - 1; to != corners.end(); from = to++) {
        nearest = std::min(nearest, Stroke(p, *from, *to, 0));
        // Each edge that a ray to the right crosses flips the answer, so hollow shapes work too
        // and the direction of the corners doesn't matter. The first test also rules out level
        // edges, for which the division would fail.
        if ((to->y > p.y) != (from->y > p.y) && p.x < (from->x - to->x) * (p.y - to->y) / (from->y - to->y) + to->x)
            isInside = !isInside;
    }
    return isInside ? -nearest : nearest;
}

void CCanvas::Grain(f32 amount, u32 seed) {
    Each([&](u32 x, u32 y, Coord2f p) {
        // Two noises less 1 lie between -1 and 1, so an amount of 0.03 changes brightness by at
        // most 3 percent. One factor for all three channels keeps the hue, and alpha stays as it
        // is.
        const f32 noise = Noise(p.x * 0.9f, p.y * 0.9f, seed) + Noise(p.x * 0.25f, p.y * 0.25f, seed + 1) - 1;
        Ink& pixel = m_pixels[y * m_dims.x + x];
        for (f32* channel : {&pixel.red, &pixel.green, &pixel.blue})
            *channel *= 1 + amount * noise;
    });
}

void CCanvas::Text(const char16_t* text, Coord2f middle, f32 height, const Ink& ink, const char* fontFile) {
    const Gray gray = RenderText(text, height, fontFile ? fontFile : DEFAULT_FONT);
    // Whole pixels, as Gray doesn't interpolate: a fraction here would shift letters unevenly
    // against the grid.
    const f32 left = std::floor(middle.x - static_cast<f32>(gray.width) / 2);
    const f32 top = std::floor(middle.y - static_cast<f32>(gray.height) / 2);
    Each([&](u32 x, u32 y, Coord2f p) { Blend(x, y, ink, gray.At(p.x - left, p.y - top)); });
}

void CCanvas::RaiseText(const char16_t* text, Coord2f middle, f32 height, const Ink& ink, const char* fontFile) {
    const Gray gray = RenderText(text, height, fontFile);
    const f32 left = std::floor(middle.x - static_cast<f32>(gray.width) / 2);
    const f32 top = std::floor(middle.y - static_cast<f32>(gray.height) / 2);
    // How full the surroundings of a point are says how far inside it lies.
    const auto fullness = [&](f32 x, f32 y, f32 reach) {
        // The mean of 5 x 5 samples up to reach away: 1 deep inside a broad stroke, about a half
        // at a straight edge, 0 far outside.
        f32 sum = 0;
        for (f32 row = -1; row <= 1; row += 0.5f)
            for (f32 column = -1; column <= 1; column += 0.5f)
                sum += gray.At(x + column * reach, y + row * reach);
        return sum / 25;
    };
    Each([&](u32 x, u32 y, Coord2f p) {
        const f32 toX = p.x - left, toY = p.y - top;
        f32 shadow = 0;
        for (const f32 right : {-1.25f, 1.25f})
            for (const f32 down : {-1.25f, 1.25f})
                shadow += fullness(toX - 1.5f + right, toY - 2.5f + down, 5) / 4;
        Blend(x, y, {0, 0, 0, 0.9f}, shadow * 1.7f);
        const f32 cover = gray.At(toX, toY);
        // The shadow is blended before this, as it also falls where there is no letter.
        if (cover <= 0) return;
        // Fullness rises towards the inside, so this is negative at a left edge and positive at a
        // right one. Subtracted below, it lights the letters from the upper left.
        const f32 slopeX = fullness(toX - 1, toY, 2.5f) - fullness(toX + 1, toY, 2.5f);
        const f32 slopeY = fullness(toX, toY - 1, 2.5f) - fullness(toX, toY + 1, 2.5f);
        const f32 shine = 0.35f - std::fabs(toY / static_cast<f32>(gray.height) - 0.45f);
        Blend(x, y, Light(ink, shine * 0.6f - (slopeX * 0.6f + slopeY * 0.8f) * 2.2f), cover);
    });
}

PackData CCanvas::Encode() const {
    // Where nothing is drawn the colour of the nearest drawing stands, so that no dark rim shows between pixels.
    std::vector<Ink> pixels = m_pixels;
    // A picture without gaps needs no filling, which saves the passes.
    const bool isFull = std::ranges::all_of(m_pixels, [](const Ink& pixel) { return pixel.alpha > 0; });
    for (u32 pass = 0; pass < 3 && !isFull; ++pass) {
        // Reading from a copy lets the colour spread by one pixel in each pass, three in all,
        // whatever the order of the walk.
        const std::vector<Ink> before = pixels;
        for (u32 y = 0; y < m_dims.y; ++y) {
            for (u32 x = 0; x < m_dims.x; ++x) {
                if (before[y * m_dims.x + x].alpha > 0) continue;
                Ink sum{0, 0, 0, 0};
                for (u32 row = y ? y - 1 : 0; row <= y + 1 && row < m_dims.y; ++row) {
                    for (u32 column = x ? x - 1 : 0; column <= x + 1 && column < m_dims.x; ++column) {
                        const Ink& near = before[row * m_dims.x + column];
                        sum = {sum.red + near.red, sum.green + near.green, sum.blue + near.blue,
                               sum.alpha + near.alpha};
                    }
                }
                constexpr f32 TRACE = 1e-4f;  // rounds to alpha 0
                // The sums are weighted by alpha, so solid neighbours count most. The trace of
                // alpha is needed because the division further down could not recover a colour at
                // alpha 0.
                if (sum.alpha > 0)
                    pixels[y * m_dims.x + x] = {sum.red / sum.alpha * TRACE, sum.green / sum.alpha * TRACE,
                                                sum.blue / sum.alpha * TRACE, TRACE};
            }
        }
    }

    u8** bits = GrImageAlloc(GR_FORMAT_ARGB8888, m_dims, 1);
    bool isOpaque = true;
    for (std::size_t i = 0; i < pixels.size(); ++i) {
        const Ink& pixel = pixels[i];
        // Undoes the multiplication by alpha, as the file stores plain colours.
        const f32 scale = pixel.alpha > 0 ? 1 / pixel.alpha : 0;
        const u32 alpha = ToByte(pixel.alpha);
        isOpaque &= alpha == 255;
        reinterpret_cast<u32*>(bits[0])[i] = alpha << 24 | ToByte(pixel.red * scale) << 16 |
                                             ToByte(pixel.green * scale) << 8 | ToByte(pixel.blue * scale);
    }
    TArray<u8> file;
    // A picture of exactly 512 x 256 is still stored plain, one of 512 x 512 is packed.
    if (m_dims.x * m_dims.y <= MAX_PLAIN_PIXELS) {
        GrImageWrite(file, u"dds", bits, nullptr, GR_FORMAT_ARGB8888, m_dims, 1);
    } else {
        // DXT1 takes half the space of DXT5 but has no smooth alpha, so it is chosen when each
        // pixel's alpha rounds to 255.
        const u32 format = isOpaque ? GR_FORMAT_DXT1 : GR_FORMAT_DXT5;
        u8** packed = GrImageAlloc(format, m_dims, 1);
        GrImageBlt(packed, nullptr, format, bits, nullptr, GR_FORMAT_ARGB8888, m_dims, 1, 0);
        GrImageWrite(file, u"atex", packed, nullptr, format, m_dims, 1);
        GrImageFree(packed);
    }
    GrImageFree(bits);
    return {file.begin(), file.end()};
}
