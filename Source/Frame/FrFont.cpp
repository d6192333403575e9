/*
 * Chooses, builds and caches the interface fonts. Registration fills a table by language, size
 * step and font. FrameFontGet goes through GetCached, which takes the row for the current language
 * and the sum of the three steps and builds a font on first use. The cache doesn't record the
 * language or step it was built for, so whatever changes one of them must call FrameFontReset. The
 * scale functions work from the heights of font 0 in the same table.
 */
#include "Frame/FrFont.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "Base/Math.h"
#include "Frame/FrApi.h"

namespace {

constexpr u32 BUILT_IN_HEIGHT = 14;
constexpr f32 SCALE_PER_MISSING_STEP = 0.15f;  // for sizes larger than any that was registered

struct FontFile {
    std::u16string name;
    FrameFontRange range;
};

struct FontData {
    u32 flags = 0;
    Coord2u cell;  // height 0: not registered
    i32 offset = 0;
    std::vector<FontFile> files;  // none: the built-in font
};
using SizeStep = std::vector<FontData>;  // by font

struct CachedFont {
    HGrFont font;
    u32 flags;
    u32 height;  // pixels
    f32 offset;
};

std::vector<std::vector<SizeStep>> s_registered;  // by language and size step
TArray<CachedFont> s_cache;                       // by font; null = not built
u32 s_language;
i32 s_textSizeStep, s_resolutionStep, s_scaleStep;

// The fonts of a language and size step, or null. Larger sizes than any that was registered are scaled.
const SizeStep* FrameFontGetData(u32 language, i32 sizeStep, f32* scale) {
    *scale = 1;
    // A language without steps falls back to language 0; the next test catches language 0 being
    // empty too.
    if (language >= s_registered.size() || s_registered[language].empty()) language = 0;
    if (s_registered.empty() || s_registered[language].empty()) return nullptr;
    const std::vector<SizeStep>& steps = s_registered[language];
    const i32 last = static_cast<i32>(steps.size()) - 1;
    // With steps 0 to 2 registered, step 4 takes the fonts of step 2 at 1 + 0.15 * 2 = 1.3.
    // Negative steps take step 0 at scale 1.
    if (sizeStep > last) *scale = 1 + SCALE_PER_MISSING_STEP * static_cast<f32>(sizeStep - last);
    const SizeStep& fonts = steps[static_cast<u32>(std::clamp(sizeStep, 0, last))];
    return fonts.empty() ? nullptr : &fonts;
}

u32 GetHeight(const SizeStep* fonts) {  // of font 0
    return fonts ? (*fonts)[0].cell.y : 0;
}

// The font is created at its registered cell size; the scale goes into the line height and the
// offset, and the height's fraction is cut off. With files, the height comes from the font's
// metrics and not from the cell.
CachedFont Build(const FontData& data, f32 scale) {
    CachedFont built{{}, data.flags, data.cell.y, static_cast<f32>(data.offset) * scale};
    if (data.files.empty()) {
        built.font = GrFontCreateDefault();
    } else {
        built.font = GrFontCreate(false, data.cell);
        for (const FontFile& file : data.files) {
            if (!file.name.empty())
                GrFontAddFile(built.font, static_cast<char16_t>(file.range.first),
                              static_cast<char16_t>(file.range.last), file.name.c_str());
        }
        built.height = GrFontGetMetrics(built.font).y;
    }
    built.height = static_cast<u32>(static_cast<f32>(built.height) * scale);
    return built;
}

const CachedFont& GetCached(u32 fontIndex) {
    if (fontIndex < s_cache.Count() && s_cache[fontIndex].font) return s_cache[fontIndex];
    // The maximum keeps the list from shrinking when a low slot is still unbuilt.
    s_cache.SetCountZeroed(std::max(fontIndex + 1, s_cache.Count()));

    f32 scale;
    const SizeStep* fonts = FrameFontGetData(s_language, s_textSizeStep + s_resolutionStep + s_scaleStep, &scale);
    // A font that isn't registered looks like the nearest one before it.
    u32 source = fonts ? std::min(fontIndex, static_cast<u32>(fonts->size()) - 1) : 0;
    // With fonts 0, 1 and 4 registered, 3 walks back to 1, while 9 starts at 4, the last one. The
    // walk ends at 0, so font 0 must be registered if a step has any.
    while (source && !(*fonts)[source].cell.y)
        --source;
    if (!s_cache[source].font) {
        const FontData builtIn{0, {BUILT_IN_HEIGHT, BUILT_IN_HEIGHT}, 0, {}};
        const FontData& data = fonts ? (*fonts)[source] : builtIn;
        const u32 height = data.cell.y;
        ASSERT(height != 0);
        s_cache[source] = Build(data, scale);
    }
    if (source != fontIndex) {
        s_cache[fontIndex] = s_cache[source];
        // FrameFontReset closes both slots, so the copy needs a handle of its own.
        s_cache[fontIndex].font = HandleDuplicate(s_cache[source].font);
    }
    return s_cache[fontIndex];
}

}  // namespace

void FrameFontRegister(u32 language, u32 sizeStep, u32 font, u32 flags, Coord2u extents,
                       std::span<const char16_t* const> files, std::span<const FrameFontRange> ranges, i32 offset) {
    ASSERT(extents.y);
    ASSERT(files.size() == ranges.size());
    if (language >= s_registered.size()) s_registered.resize(language + 1);
    if (sizeStep >= s_registered[language].size()) s_registered[language].resize(sizeStep + 1);
    SizeStep& fonts = s_registered[language][sizeStep];
    if (font >= fonts.size()) fonts.resize(font + 1);
    FontData& data = fonts[font];
    ASSERT(!data.cell.y);
    data = {flags, extents, offset, {}};
    for (std::size_t i = 0; i < files.size(); ++i)
        data.files.push_back({files[i] ? files[i] : u"", ranges[i]});
    FrameFontReset();  // a text may have been drawn in another font until now
}

FrameFont FrameFontGet(u32 font) {
    const CachedFont& cached = GetCached(font);
    const f32 pixel = FrameGetPixelSize();
    // The height is cached in pixels, the offset in frame units: with a pixel of 0.8 units, an
    // offset of 3 is 3.75 pixels, rounds to 4 and comes back as 3.2.
    return {cached.font, static_cast<f32>(cached.height) * pixel, cached.flags,
            MathRound(cached.offset / pixel) * pixel};
}

f32 FrameFontGetScale() {
    const i32 scale = s_scaleStep + s_resolutionStep;
    ASSERT(scale > -10);
    if (scale < 0) return static_cast<f32>(1 + 0.1 * scale);
    f32 own, factor;
    const SizeStep* base = FrameFontGetData(0, 0, &own);
    const SizeStep* current = FrameFontGetData(s_language, scale, &factor);
    if (current == base || !GetHeight(base) || !GetHeight(current)) return factor;
    // A height of 18 at factor 1.15 gives floor(20.7) = 20, and over a base of 14 about 1.43. The
    // floor follows the cut in Build.
    return std::floor(static_cast<f32>(GetHeight(current)) * factor) / static_cast<f32>(GetHeight(base));
}

// Compares font 0 of the larger steps with step 0, in language 0. Heights of 14, 16 and 20 give
// ratios of 1.14 and 1.43, so a wanted 1.2 picks step 1; on a tie the smaller step stays. The loop
// ends at the first ratio above the wanted one, which relies on heights that grow with the step.
void FrameFontSetScale(f32 wanted) {
    i32 best = 0;
    const u32 base = s_registered.empty() || s_registered[0].empty() || s_registered[0][0].empty()
                         ? 0
                         : GetHeight(&s_registered[0][0]);
    f32 bestDistance = std::fabs(1 - wanted);
    for (u32 step = 1; base && step < s_registered[0].size(); ++step) {
        const SizeStep& fonts = s_registered[0][step];
        if (fonts.empty() || !GetHeight(&fonts)) continue;
        const f32 ratio = static_cast<f32>(GetHeight(&fonts)) / static_cast<f32>(base);
        if (std::fabs(ratio - wanted) < bestDistance) {
            best = static_cast<i32>(step);
            bestDistance = std::fabs(ratio - wanted);
        }
        if (ratio > wanted) break;
    }
    if (best == s_scaleStep) return;
    s_scaleStep = best;
    FrameFontReset();
}

i32 FrameFontGetScaleStep() {
    return s_scaleStep;
}

void FrameFontSetLanguage(u32 language) {
    s_language = language;
    FrameFontReset();
}

void FrameFontSetResolutionStep(i32 step) {
    s_resolutionStep = step;
    FrameFontReset();
}

i32 FrameFontGetResolutionStep() {
    return s_resolutionStep;
}

void FrameFontSetTextSize(i32 step) {
    if (step == s_textSizeStep) return;
    s_textSizeStep = step;
    FrameFontReset();
}

void FrameFontReset() {
    for (const CachedFont& cached : s_cache)
        HandleCloseSafe(cached.font);
    s_cache.Truncate(0);
}
