/*
 * Lists the effects and holds what they share: setting defaults, showing a value and a cosine
 * table. DSPEffect::process copies the block when some channel is not heard, then calls run, which
 * works on the heard ones, or onUnheard when there are none.
 */
#include <cmath>
#include <cstdio>
#include <cstring>
#include <numbers>

#include "Mixer/Dsp/EffectInternal.h"

namespace Smix {

std::span<const DSPDescription* const> DSPGraph::getDescriptions() {
    static constexpr const DSPDescription* ALL[] = {
        &g_oscillator, &g_lowpass,    &g_itLowpass,  &g_lowpassSimple, &g_highpass,     &g_echo,
        &g_flange,     &g_distortion, &g_normalize,  &g_paramEq,       &g_pitchShifter, &g_chorus,
        &g_reverb,     &g_itEcho,     &g_compressor, &g_sfxReverb,
    };
    return ALL;
}

void DSPEffect::pass(const f32* in, f32* out, u32 frames, i32 channels) {
    if (in != out) std::memcpy(out, in, std::size_t{frames} * channels * sizeof(f32));
}

void DSPEffect::process(const f32* in, f32* out, u32 frames, i32 channels, i32) {
    // Six channels make 63; bits of the mask beyond the channels fall away.
    const u32 all = (1u << channels) - 1, heard = m_speakerMask & all;
    if (heard != all) pass(in, out, frames, channels);
    if (heard)
        run(in, out, frames, channels, heard);
    else
        onUnheard();
}

i32 setDefaultParameters(DSPI& unit) {
    for (i32 i = 0; const DSPParameterDesc& parameter : unit.getDescription().parameters)
        SMIX_TRY(unit.setParameter(i++, parameter.defaultValue));
    return ResultOk;
}

i32 show(f32 value, f32* result, char* text, const char* format, f32 scale) {
    *result = value;
    // The text needs room for 32 characters; a longer result is cut.
    std::snprintf(text, 32, format, f64{value * scale});
    return ResultOk;
}

CosineTable::CosineTable() {
    for (i32 i = 0; i < QUARTER; ++i)
        m_values[i] = static_cast<f32>(std::cos(i * std::numbers::pi / 2 / QUARTER));
}

const CosineTable& CosineTable::get() {
    static const CosineTable s_table;
    return s_table;
}

f32 CosineTable::operator()(f32 turns) const {
    // The cosine is even, so the sign can go. Half a turn is 16384 and gives -m_values[0] = -1.
    const i32 at = std::abs(static_cast<i32>(turns * (4 * QUARTER))) % (4 * QUARTER);
    switch (at / QUARTER) {
        case 0:
            return m_values[at];
        case 1:
            // Mirrored quarters count down from the last entry, as 2 * QUARTER - at would start
            // one past the table.
            return -m_values[2 * QUARTER - 1 - at];
        case 2:
            return -m_values[at - 2 * QUARTER];
        default:
            return m_values[4 * QUARTER - 1 - at];
    }
}

}  // namespace Smix
