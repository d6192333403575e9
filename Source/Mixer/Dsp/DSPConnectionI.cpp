#include <xmmintrin.h>

#include <algorithm>
#include <cmath>

#include "Mixer/Dsp/DSPInternal.h"

namespace Smix {

namespace {

constexpr i32 RAMP_FRAMES = 64;
constexpr f32 RAMP_LEAST = 1e-6f;     // all steps of a frame together
constexpr f32 CROSS_LEAST = 0.0001f;  // what doesn't reach it isn't mixed across

// What lies beyond left and right, folded into two speakers.
struct Fold {
    f32 left, right;
};
constexpr Fold FOLD_4[] = {{1, 0}, {0, 1}, {0.707f, 0.707f}, {-0.707f, -0.707f}};
constexpr Fold FOLD_8[] = {{1, 0},           {0, 1},           {0.707f, 0.707f}, {0, 0},
                           {-0.872f, 0.49f}, {-0.49f, 0.872f}, {1, 0},           {0, 1}};

// The level of a channel that nobody gave one.
f32 getInitialLevel(i32 row, i32 column, f32 pan, i32 columns, i32 speakerMode) {
    const f32 identity = row == column ? 1 : 0;
    if (speakerMode == SpeakerMono) return row == 0 ? 1 : 0;
    if (speakerMode < SpeakerStereo || speakerMode > SpeakerMatrix) return identity;
    if (row > 1) return columns <= 2 ? 0 : identity;
    const f32 right = (pan + 1) / 2;
    if (columns == 1) return std::sqrt(row ? right : 1 - right);
    const f32 gain = row ? std::min(2 * right, 1.0f) : std::min(2 * (1 - right), 1.0f);
    if (columns == 2) return identity * gain;
    if (speakerMode != SpeakerStereo || (columns != 4 && columns != 6 && columns != 8)) return identity;
    const Fold fold = columns == 4 ? FOLD_4[column] : FOLD_8[column];
    return gain * (row ? fold.right : fold.left);
}

// ---- Mixing ----
using Gains = f32[MAX_MATRIX][MAX_MATRIX];  // by input and output

void mixPlain(f32* out, const f32* in, i32 outChannels, i32 inChannels, const Gains& gains, u32 frames) {
    for (u32 i = 0; i < frames; ++i, out += outChannels, in += inChannels)
        for (i32 column = 0; column < inChannels; ++column)
            for (i32 row = 0; row < outChannels; ++row)
                out[row] += gains[column][row] * in[column];
}

// Frames of 2, 4, 6 or 8 channels fill whole vectors, one or two frames at a time.
template <i32 OUT>
void mixWide(f32* out, const f32* in, i32 inChannels, const Gains& gains, u32 frames) {
    constexpr i32 STEP = OUT % 4 ? 2 : 1, VECTORS = OUT * STEP / 4;
    __m128 wide[MAX_MATRIX][VECTORS];
    for (i32 column = 0; column < inChannels; ++column)
        for (i32 v = 0; v < VECTORS; ++v) {
            const f32* gain = gains[column];
            const i32 first = v * 4;
            wide[column][v] = _mm_setr_ps(gain[first % OUT], gain[(first + 1) % OUT], gain[(first + 2) % OUT],
                                          gain[(first + 3) % OUT]);
        }
    u32 i = 0;
    for (; i + STEP <= frames; i += STEP, out += STEP * OUT, in += STEP * inChannels) {
        __m128 sums[VECTORS];
        for (i32 v = 0; v < VECTORS; ++v)
            sums[v] = _mm_loadu_ps(out + v * 4);
        for (i32 column = 0; column < inChannels; ++column) {
            const __m128 first = _mm_set1_ps(in[column]);
            const __m128 last = STEP == 2 ? _mm_set1_ps(in[inChannels + column]) : first;
            for (i32 v = 0; v < VECTORS; ++v) {
                const bool isSplit = STEP == 2 && v * 4 < OUT && v * 4 + 4 > OUT;
                const __m128 x = isSplit ? _mm_movelh_ps(first, last) : v * 4 < OUT ? first : last;
                sums[v] = _mm_add_ps(sums[v], _mm_mul_ps(wide[column][v], x));
            }
        }
        for (i32 v = 0; v < VECTORS; ++v)
            _mm_storeu_ps(out + v * 4, sums[v]);
    }
    mixPlain(out, in, OUT, inChannels, gains, frames - i);
}

void mixMonoToStereo(f32* out, const f32* in, const Gains& gains, u32 frames) {
    const __m128 gain = _mm_setr_ps(gains[0][0], gains[0][1], gains[0][0], gains[0][1]);
    u32 i = 0;
    for (; i + 4 <= frames; i += 4, out += 8) {
        const __m128 x = _mm_loadu_ps(in + i);
        _mm_storeu_ps(out, _mm_add_ps(_mm_loadu_ps(out), _mm_mul_ps(_mm_unpacklo_ps(x, x), gain)));
        _mm_storeu_ps(out + 4, _mm_add_ps(_mm_loadu_ps(out + 4), _mm_mul_ps(_mm_unpackhi_ps(x, x), gain)));
    }
    mixPlain(out, in + i, 2, 1, gains, frames - i);
}

void mixStereoStraight(f32* out, const f32* in, const Gains& gains, u32 frames) {
    const __m128 gain = _mm_setr_ps(gains[0][0], gains[1][1], gains[0][0], gains[1][1]);
    u32 i = 0;
    for (; i + 2 <= frames; i += 2, out += 4, in += 4)
        _mm_storeu_ps(out, _mm_add_ps(_mm_loadu_ps(out), _mm_mul_ps(_mm_loadu_ps(in), gain)));
    if (i < frames) {
        out[0] += gains[0][0] * in[0];
        out[1] += gains[1][1] * in[1];
    }
}

}  // namespace

void DSPConnectionI::reset() {
    const std::size_t count = static_cast<std::size_t>(m_rows) * m_columns;
    for (f32* levels : {m_level, m_target, m_current, m_delta})
        std::fill_n(levels, count, 0.0f);
    m_volume = 1;
    m_levelsSet = false;
    m_isChanged = false;
    m_rampCount = 0;
    m_shape = 0;
    m_isSilent = false;
}

void DSPConnectionI::copyFrom(const DSPConnectionI& other) {
    reset();
    m_volume = other.m_volume.load();
    if (other.m_levelsSet) {
        for (i32 row = 0; row < std::min(m_rows, other.m_rows); ++row)
            for (i32 column = 0; column < std::min(m_columns, other.m_columns); ++column)
                setLevel(row, column, other.getLevel(row, column));
        m_levelsSet = true;
    }
    m_isChanged = true;
}

void DSPConnectionI::setUnity() {
    for (i32 row = 0; row < m_rows; ++row)
        for (i32 column = 0; column < m_columns; ++column)
            for (f32* levels : {m_level, m_target, m_current})
                levels[at(row, column)] = row == column ? 1 : 0;
    m_volume = 1;
    m_levelsSet = true;
    m_isChanged = false;
    m_rampCount = 0;
    m_isSilent = false;
}

i32 DSPConnectionI::setInitialLevels(f32 pan, i32 rows, i32 columns, i32 speakerMode) {
    for (i32 row = 0; row < std::min(rows, m_rows); ++row)
        for (i32 column = 0; column < std::min(columns, m_columns); ++column)
            setLevel(row, column, getInitialLevel(row, column, pan, columns, speakerMode));
    m_levelsSet = true;
    m_isChanged = true;
    return ResultOk;
}

i32 DSPConnectionI::setLevels(const f32* matrix, i32 columns) {
    if (!matrix || columns < 0) return ResultBadParam;
    if (columns == 0) return ResultOk;
    const bool keepsOthers = m_rows == 6 && columns <= 2;
    for (i32 row = 0; row < m_rows; ++row)
        for (i32 column = 0; column < m_columns; ++column) {
            if (column < columns)
                setLevel(row, column, matrix[row * columns + column]);
            else if (!keepsOthers)
                setLevel(row, column, 0);
        }
    m_levelsSet = true;
    m_isChanged = true;
    return ResultOk;
}

i32 DSPConnectionI::getLevels(f32* matrix, i32 columns) const {
    if (!matrix || columns < 0) return ResultBadParam;
    for (i32 row = 0; row < m_rows; ++row)
        for (i32 column = 0; column < columns; ++column)
            matrix[row * columns + column] = column < m_columns ? getLevel(row, column) : 0;
    return ResultOk;
}

i32 DSPConnectionI::setVolume(f32 volume) {
    volume = std::clamp(volume, -1.0f, 1.0f);
    if (m_volume.exchange(volume) != volume) m_isChanged = true;
    return ResultOk;
}

bool DSPConnectionI::isUnity(i32 outChannels, i32 inChannels) const {
    if (m_volume != 1 || outChannels != inChannels) return false;
    if (!m_levelsSet) return true;
    for (i32 row = 0; row < outChannels; ++row)
        for (i32 column = 0; column < inChannels; ++column) {
            const f32 level = row < m_rows && column < m_columns ? getLevel(row, column) : 0;
            if (level != (row == column ? 1 : 0)) return false;
        }
    return true;
}

void DSPConnectionI::updateTarget(i32 outChannels, i32 inChannels, i32 speakerMode) {
    const bool isSet = m_levelsSet;
    const i32 shape = isSet ? 0 : outChannels * 256 + inChannels;
    if (!m_isChanged.exchange(false) && shape == m_shape) return;
    const bool isStraight = outChannels == inChannels;
    const bool isAtOnce = !isSet && m_shape == 0 && isStraight && m_volume == 1;
    m_shape = shape;
    const f32 volume = m_volume;
    m_isSilent = volume == 0;
    f32 steps = 0;
    for (i32 row = 0; row < m_rows; ++row)
        for (i32 column = 0; column < m_columns; ++column) {
            const std::size_t i = at(row, column);
            f32 level = getLevel(row, column);
            if (!isSet) {
                if (row >= outChannels || column >= inChannels)
                    level = 0;
                else if (isStraight)
                    level = row == column ? 1 : 0;
                else
                    level = getInitialLevel(row, column, 0, inChannels, speakerMode);
            }
            m_target[i] = volume * level;
            m_delta[i] = (m_target[i] - m_current[i]) / RAMP_FRAMES;
            steps += std::abs(m_delta[i]);
        }
    m_rampCount = RAMP_FRAMES;
    if (isAtOnce || steps < RAMP_LEAST) endRamp();
}

void DSPConnectionI::endRamp() {
    std::copy_n(m_target, static_cast<std::size_t>(m_rows) * m_columns, m_current);
    m_rampCount = 0;
}

void DSPConnectionI::settle(i32 outChannels, i32 inChannels, i32 speakerMode) {
    updateTarget(outChannels, inChannels, speakerMode);
    if (m_rampCount) endRamp();
}

void DSPConnectionI::mixRamp(f32* out, const f32* in, i32 outChannels, i32 inChannels, u32 frames) {
    const i32 rows = std::min(outChannels, m_rows), columns = std::min(inChannels, m_columns);
    if (outChannels == 2 && rows == 2) {  // two frames fill a vector
        for (i32 column = 0; column < columns; ++column) {
            f32& left = m_current[at(0, column)];
            f32& right = m_current[at(1, column)];
            const f32 leftStep = m_delta[at(0, column)], rightStep = m_delta[at(1, column)];
            __m128 gain = _mm_setr_ps(left, right, left + leftStep, right + rightStep);
            const __m128 step = _mm_setr_ps(2 * leftStep, 2 * rightStep, 2 * leftStep, 2 * rightStep);
            const f32* x = in + column;
            f32* y = out;
            for (u32 i = 0; i + 2 <= frames; i += 2, y += 4, x += 2 * inChannels) {
                const __m128 pair = _mm_movelh_ps(_mm_set1_ps(x[0]), _mm_set1_ps(x[inChannels]));
                _mm_storeu_ps(y, _mm_add_ps(_mm_loadu_ps(y), _mm_mul_ps(gain, pair)));
                gain = _mm_add_ps(gain, step);
            }
            if (frames % 2) {
                y[0] += _mm_cvtss_f32(gain) * x[0];
                y[1] += _mm_cvtss_f32(_mm_shuffle_ps(gain, gain, 1)) * x[0];
            }
            left += leftStep * static_cast<f32>(frames);
            right += rightStep * static_cast<f32>(frames);
        }
        return;
    }
    for (u32 i = 0; i < frames; ++i, out += outChannels, in += inChannels)
        for (i32 row = 0; row < rows; ++row)
            for (i32 column = 0; column < columns; ++column) {
                f32& gain = m_current[at(row, column)];
                out[row] += in[column] * gain;
                gain += m_delta[at(row, column)];
            }
}

void DSPConnectionI::mix(f32* out, const f32* in, i32 outChannels, i32 inChannels, u32 frames, i32 speakerMode) {
    if (!in) return;
    updateTarget(outChannels, inChannels, speakerMode);
    if (m_rampCount > 0) {
        const u32 count = std::min(frames, static_cast<u32>(m_rampCount));
        mixRamp(out, in, outChannels, inChannels, count);
        if (m_rampCount == static_cast<i32>(count))
            endRamp();
        else
            m_rampCount -= static_cast<i32>(count);
        out += count * outChannels;
        in += count * inChannels;
        frames -= count;
    }
    if (frames == 0 || m_isSilent) return;

    Gains gains;
    for (i32 column = 0; column < inChannels; ++column)
        for (i32 row = 0; row < outChannels; ++row)
            gains[column][row] = row < m_rows && column < m_columns ? m_current[at(row, column)] : 0;
    if (outChannels == 2 && inChannels == 1) return mixMonoToStereo(out, in, gains, frames);
    if (outChannels == 2 && inChannels == 2 && std::abs(gains[0][1]) < CROSS_LEAST &&
        std::abs(gains[1][0]) < CROSS_LEAST)
        return mixStereoStraight(out, in, gains, frames);
    switch (outChannels) {
        case 2:
            return mixWide<2>(out, in, inChannels, gains, frames);
        case 4:
            return mixWide<4>(out, in, inChannels, gains, frames);
        case 6:
            return mixWide<6>(out, in, inChannels, gains, frames);
        case 8:
            return mixWide<8>(out, in, inChannels, gains, frames);
        default:
            return mixPlain(out, in, outChannels, inChannels, gains, frames);
    }
}

// ---- The pool ----
i32 DSPConnectionPool::init(i32 count, i32 maxOutputChannels, i32 maxInputChannels) {
    if (count < 0 || maxOutputChannels < 1 || maxOutputChannels > MAX_MATRIX || maxInputChannels > MAX_MATRIX)
        return ResultBadParam;
    close();
    m_blockSize = (count + 128) / 128 * 128;
    m_rows = maxOutputChannels;
    m_columns = std::max(maxInputChannels, m_rows);
    return addBlock();
}

i32 DSPConnectionPool::addBlock() {
    if (m_blocks.size() == MAX_BLOCKS) return ResultInternal;
    const std::size_t matrix = static_cast<std::size_t>(m_rows) * m_columns;
    Block block;
    if (!block.levels.alloc(m_blockSize * matrix * 4)) return ResultNoMemory;
    block.connections.reset(new DSPConnectionI[m_blockSize]);
    f32* levels = block.levels.data();
    m_free.reserve((m_blocks.size() + 1) * m_blockSize);
    for (i32 i = 0; i < m_blockSize; ++i) {
        DSPConnectionI& connection = block.connections[i];
        connection.m_rows = m_rows;
        connection.m_columns = m_columns;
        for (f32** part : {&connection.m_level, &connection.m_target, &connection.m_current, &connection.m_delta}) {
            *part = levels;
            levels += matrix;
        }
        m_free.push_back(&connection);
    }
    m_blocks.push_back(std::move(block));
    return ResultOk;
}

i32 DSPConnectionPool::alloc(DSPConnectionI** connection) {
    if (m_blockSize == 0) return ResultUninitialised;
    if (!connection) return ResultBadParam;
    if (m_free.empty()) SMIX_TRY(addBlock());
    *connection = m_free.back();
    m_free.pop_back();
    return ResultOk;
}

i32 DSPConnectionPool::free(DSPConnectionI* connection) {
    if (!connection) return ResultBadParam;
    connection->m_inputLink.Unlink();
    connection->m_outputLink.Unlink();
    connection->m_input = connection->m_output = nullptr;
    m_free.push_back(connection);
    return ResultOk;
}

void DSPConnectionPool::close() {
    m_free.clear();
    m_blocks.clear();
    m_blockSize = 0;
}

}  // namespace Smix
