/*
 * Builds and caches tables that turn a coverage value into a finished colour, one FntColor for
 * each pair of text colour and thresholds. FntColorGetRamp finds or builds an entry and resets its
 * idle count; FntColorAge raises the counts and deletes old entries. A returned ramp is therefore
 * valid only until its entry is aged out or everything is freed.
 */
#include <bit>

#include "Base/Hash.h"
#include "Graphics/Font/FntBitmapInternal.h"

namespace {

constexpr u32 MAX_IDLE_FRAMES = 6000;

struct FntColorKey {
    GrColor color;
    FntThresholds thresholds;
    u32 GetHash() const { return color ^ std::bit_cast<u32>(thresholds) * 31; }
    bool operator==(const FntColorKey&) const = default;
};

struct FntColor : FntColorKey {
    explicit FntColor(const FntColorKey& key) : FntColorKey(key) { Build(); }
    void Build();

    FntRamp m_ramp;
    u32 m_idleFrames = 0;
    THashLink m_hashLink;
};

THash<FntColor, FntColorKey>& Colors() {
    // Allocated and never destroyed, so the table outlasts the destructors of other statics.
    static auto& colors = *new THash<FntColor, FntColorKey>(&FntColor::m_hashLink);
    return colors;
}

struct Rgb {
    i32 channel[3];  // blue first
};

// The colour between two others, `step` of `steps` away from the first.
Rgb Between(const Rgb& a, const Rgb& b, i32 step, i32 steps) {
    Rgb result;
    for (u32 i = 0; i < 3; ++i)
        result.channel[i] = a.channel[i] + (b.channel[i] - a.channel[i]) * step / steps;
    return result;
}

GrColor Pack(i32 alpha, const Rgb& color) {
    return GrColorMake(static_cast<u32>(color.channel[2]), static_cast<u32>(color.channel[1]),
                       static_cast<u32>(color.channel[0]), static_cast<u32>(alpha));
}

void FntColor::Build() {
    const i32 alphaStart = thresholds.alphaStart, alphaFull = thresholds.alphaFull;
    const i32 base = thresholds.base, highlight = thresholds.highlight;
    ASSERT(base);
    const i32 textAlpha = static_cast<i32>(color >> 24);
    const Rgb text = {
        {static_cast<i32>(color & 255), static_cast<i32>(color >> 8 & 255), static_cast<i32>(color >> 16 & 255)}};
    Rgb dark, light;
    for (u32 i = 0; i < 3; ++i) {
        const i32 others = std::max(text.channel[(i + 1) % 3], text.channel[(i + 2) % 3]);
        // With alphaFull 64 and base 128, a channel of 200 darkens to 100. The light colour leans
        // towards the strongest other channel: 60 beside 120 becomes (300 + 120) / 3 = 140, and a
        // grey doubles.
        dark.channel[i] = std::min(alphaFull, base) * text.channel[i] / base;
        light.channel[i] = std::min(255, (5 * text.channel[i] + others) / 3);
    }

    i32 alpha[256];
    Rgb colors[256];
    for (i32 i = 0; i < 256; ++i) {
        // The order of the tests keeps the divisors here and below above 0: each division is
        // reached only when i lies between its two thresholds.
        alpha[i] = i <= alphaStart ? 0
                   : i < alphaFull ? textAlpha * (i - alphaStart) / (alphaFull - alphaStart)
                                   : textAlpha;
        if (i > base)
            colors[i] = i < highlight ? Between(text, light, i - base, highlight - base) : light;
        else
            colors[i] = i > alphaFull ? Between(dark, text, i - alphaFull, base - alphaFull) : dark;
        m_ramp[FONT_RAMP_NORMAL][i] = Pack(alpha[i], colors[i]);
    }
    for (u32 row = 0; row < 16; ++row) {
        const i32 shadow = alpha[16 * row];
        for (u32 i = 0; i < 256; ++i) {
            // Coverage of text over shadow: 128 over 128 gives 255 - 127 * 127 / 255 = 192. The
            // colour is then scaled by 128 / 192, as black adds nothing. A total of 0 must not
            // divide.
            const i32 total = 255 - (255 - shadow) * (255 - alpha[i]) / 255;
            const Rgb blended = total ? Between({}, colors[i], alpha[i], total) : colors[i];
            m_ramp[FONT_RAMP_BLENDED_BLACK + row][i] = Pack(total, blended);
        }
    }
}

}  // namespace

const FntRamp& FntColorGetRamp(GrColor color, const FntThresholds& thresholds) {
    const FntColorKey key{color, thresholds};
    FntColor* ramp = Colors().Find(key);
    if (!ramp) {
        ramp = new FntColor(key);
        Colors().Add(ramp);
    }
    ramp->m_idleFrames = 0;
    return ramp->m_ramp;
}

void FntColorAge(bool freeAll) {
    for (FntColor* ramp = Colors().Head(); ramp;) {
        // Fetched first, because ramp may be deleted before the loop moves on.
        FntColor* next = Colors().Next(ramp);
        if (freeAll || ++ramp->m_idleFrames > MAX_IDLE_FRAMES) delete ramp;
        ramp = next;
    }
}
