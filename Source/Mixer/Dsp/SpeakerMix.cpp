/*
 * Builds the matrix that spreads input channels over the speakers of a mode, with a row for each
 * speaker and a column for each input. buildSpeakerMix checks the counts, picks a layout and hands
 * the levels to a Builder, which zeroes the matrix and fills in single cells. The build methods
 * name speakers, not rows; set looks up the row and drops a speaker that the mode lacks, so one
 * method can serve several modes. The column count stays 0 when nothing was built.
 */
#include <algorithm>
#include <cmath>

#include "Mixer/Dsp/DSPInternal.h"

namespace Smix {

namespace {

enum ESpeaker : i32 { FL, FR, C, LFE, BL, BR, SL, SR };

// The row that a speaker has in a mode's output; -1: the mode doesn't have it.
constexpr i32 ROWS[][MAX_SPEAKERS] = {
    {-1, -1, -1, -1, -1, -1, -1, -1},  // raw
    {0, -1, -1, -1, -1, -1, -1, -1},   // mono
    {0, 1, -1, -1, -1, -1, -1, -1},    // stereo
    {0, 1, -1, -1, 2, 3, -1, -1},      // quad
    {0, 1, 2, -1, 3, 4, -1, -1},       // surround
    {0, 1, 2, 3, 4, 5, -1, -1},        // 5.1
    {0, 1, 2, 3, 4, 5, 6, 7},          // 7.1
    {0, 1, -1, -1, -1, -1, -1, -1},    // matrix
};

class Builder {
public:
    Builder(const f32* levels, i32 speakerMode, i32 columns, f32* matrix)
        : m_levels(levels), m_mode(speakerMode), m_columns(columns), m_matrix(matrix) {
        std::fill_n(matrix, speakerModeChannels(speakerMode) * columns, 0.0f);
    }
    void set(ESpeaker speaker, i32 input, f32 level) const {
        // It overwrites and doesn't add, so of two calls for one cell the last one counts.
        if (const i32 row = ROWS[m_mode][speaker]; row >= 0) m_matrix[row * m_columns + input] = level;
    }
    void copy(ESpeaker speaker, i32 input, f32 share = 1) const { set(speaker, input, m_levels[speaker] * share); }

    void buildMono(i32 inputs) const;
    void buildStereo(i32 inputs) const;
    void buildMatrix(i32 inputs) const;
    void buildSurround(i32 inputs) const;  // quad, and all with a centre

private:
    // Adds powers, half of the centre's and a quarter of the back's: with all levels at 1 it gives
    // sqrt(1.75), about 1.32.
    f32 fold(ESpeaker front, ESpeaker back) const {
        const f32 center = m_levels[C];
        return std::sqrt(m_levels[front] * m_levels[front] + 0.5f * center * center +
                         0.25f * m_levels[back] * m_levels[back]);
    }
    const f32* m_levels;
    i32 m_mode, m_columns;
    f32* m_matrix;
};

void Builder::buildMono(i32 inputs) const {
    // For two inputs the matrix has one column too, so just column 0 may be written.
    if (inputs <= 2) return set(FL, 0, fold(FL, BL));
    if (inputs == 4) {
        copy(FL, 0);
        return set(FL, 2, 0.5f * m_levels[BL]);
    }
    for (i32 i = 0; i < inputs; ++i)
        set(FL, i, m_levels[i]);
}

void Builder::buildStereo(i32 inputs) const {
    if (inputs <= 2) {
        set(FL, 0, fold(FL, BL));
        // The right channel's column is 0 for mono, where both sides share the input, and 1 for
        // stereo.
        return set(FR, inputs - 1, fold(FR, BR));
    }
    copy(FL, 0);
    copy(FR, 1);
    if (inputs == 4) {
        set(FL, 2, 0.5f * m_levels[BL]);
        return set(FR, 3, 0.5f * m_levels[BR]);
    }
    for (const ESpeaker speaker : {FL, FR}) {
        set(speaker, 2, 0.5f * m_levels[C]);
        set(speaker, 3, 0.5f * m_levels[LFE]);
    }
    set(FL, 4, 0.5f * m_levels[BL]);
    set(FR, 5, 0.5f * m_levels[BR]);
    if (inputs == 8) {
        set(FL, 6, 0.75f * m_levels[SL]);
        set(FR, 7, 0.75f * m_levels[SR]);
    }
}

void Builder::buildMatrix(i32 inputs) const {
    const auto square = [this](ESpeaker speaker) { return m_levels[speaker] * m_levels[speaker]; };
    const f32 center = 0.707f * square(C);
    // The backs enter the left output with a minus and the right one with a plus, which puts them
    // out of phase. With BL alone at 1, one input goes left at -0.872 and right at 0.49.
    const f32 leftBack = -0.872f * square(BL), leftCross = -0.49f * square(BR);
    const f32 rightBack = 0.872f * square(BR), rightCross = 0.49f * square(BL);
    if (inputs == 1) {
        set(FL, 0, square(FL) + center + leftBack + leftCross);
        return set(FR, 0, square(FR) + center + rightCross + rightBack);
    }
    if (inputs == 2) {
        set(FL, 0, square(FL) + center + leftBack);
        set(FL, 1, center + leftCross);
        set(FR, 0, center + rightCross);
        return set(FR, 1, square(FR) + center + rightBack);
    }
    set(FL, 0, square(FL));
    set(FR, 1, square(FR));
    if (inputs == 4) {
        set(FL, 2, 0.5f * square(BL));
        return set(FR, 3, 0.5f * square(BR));
    }
    for (const ESpeaker speaker : {FL, FR}) {
        set(speaker, 2, 0.5f * square(C));
        set(speaker, 3, 0.5f * m_levels[LFE]);
    }
    set(FL, 4, square(BL));
    set(FR, 5, square(BR));
}

void Builder::buildSurround(i32 inputs) const {
    const bool isQuad = m_mode == SpeakerQuad;
    if (inputs == 1) {
        for (i32 i = FL; i <= SR; ++i)
            copy(static_cast<ESpeaker>(i), 0);
        // Quad has no centre speaker, so that level is added to the fronts. These calls replace
        // what the loop has set.
        if (isQuad) {
            set(FL, 0, m_levels[C] + m_levels[FL]);
            set(FR, 0, m_levels[C] + m_levels[FR]);
        }
        return;
    }
    if (inputs <= 4) {
        const bool isStereo = inputs == 2;
        copy(FL, 0);
        copy(FR, 1);
        // Centre and LFE have no input of their own here, so each takes half of both fronts.
        for (const i32 input : {0, 1}) {
            copy(C, input, 0.5f);
            copy(LFE, input, 0.5f);
        }
        const f32 back = isStereo || m_mode == SpeakerSurround || m_mode == Speaker5Point1 ? 1 : 0.5f;
        copy(BL, isStereo ? 0 : 2, back);
        copy(BR, isStereo ? 1 : 3, back);
        // In 7.1 with four inputs, the back and side speakers share a rear input by halves.
        copy(SL, isStereo ? 0 : 2, isStereo ? 1 : 0.5f);
        return copy(SR, isStereo ? 1 : 3, isStereo ? 1 : 0.5f);
    }
    // From six inputs on, the channels come in the order of ESpeaker, so a speaker's number is
    // also its column.
    for (i32 i = FL; i <= BR; ++i)
        copy(static_cast<ESpeaker>(i), i);
    if (isQuad) {
        // The loop above has no effect for centre and LFE in quad, so their inputs are spread over
        // the speakers there are.
        for (const ESpeaker speaker : {FL, FR})
            set(speaker, 2, 0.5f * m_levels[C]);
        for (const ESpeaker speaker : {FL, FR, BL, BR})
            set(speaker, 3, 0.25f * m_levels[LFE]);
    }
    if (m_mode == Speaker7Point1) {
        // Six inputs have no side channels, so a side speaker gets half of the front and half of
        // the back one.
        copy(SL, inputs == 8 ? 6 : 0, inputs == 8 ? 1 : 0.5f);
        copy(SR, inputs == 8 ? 7 : 1, inputs == 8 ? 1 : 0.5f);
        if (inputs == 6) {
            copy(SL, 4, 0.5f);
            copy(SR, 5, 0.5f);
        }
    } else if (inputs == 8) {  // no speakers at the sides
        for (const ESpeaker speaker : {FL, BL})
            set(speaker, 6, 0.5f * m_levels[SL]);
        for (const ESpeaker speaker : {FR, BR})
            set(speaker, 7, 0.5f * m_levels[SR]);
    }
}

}  // namespace

void buildSpeakerMix(const SpeakerMix& mix, i32 speakerMode, i32 inChannels, i32 speakerMap, f32* matrix,
                     i32* columns) {
    *columns = 0;
    // Callers have to look at the column count: an early return leaves the matrix untouched.
    if (speakerMode < SpeakerMono || speakerMode > SpeakerMatrix || inChannels < 1 || inChannels > MAX_MATRIX) return;
    const f32 levels[MAX_SPEAKERS] = {mix.frontLeft, mix.frontRight, mix.center,   mix.lfe,
                                      mix.backLeft,  mix.backRight,  mix.sideLeft, mix.sideRight};

    // More than eight inputs land here even when speakerMap is 0, and then alternate between left
    // and right.
    if (speakerMode != SpeakerMono && (speakerMap != 0 || inChannels > 8)) {
        const Builder builder(levels, speakerMode, inChannels, matrix);
        const bool hasCenter = ROWS[speakerMode][C] >= 0;
        for (i32 i = 0; i < inChannels; ++i) {
            if (speakerMap != 1) {
                builder.copy(i % 2 ? FR : FL, i);
            } else if (hasCenter) {
                builder.copy(C, i);
            } else {
                // 0.707 on two speakers has the power of 1 on one.
                builder.set(FL, i, 0.707f * mix.center);
                builder.set(FR, i, 0.707f * mix.center);
            }
        }
        *columns = inChannels;
        return;
    }
    // This leaves 1, 2, 4, 6 and 8 inputs, the counts that the build methods tell apart.
    if (inChannels > 8 || (inChannels != 1 && inChannels % 2)) return;
    if (speakerMode == SpeakerMatrix && inChannels == 8) return;

    *columns = speakerMode == SpeakerMono && inChannels == 2 ? 1 : inChannels;
    const Builder builder(levels, speakerMode, *columns, matrix);
    switch (speakerMode) {
        case SpeakerMono:
            return builder.buildMono(inChannels);
        case SpeakerStereo:
            return builder.buildStereo(inChannels);
        case SpeakerMatrix:
            return builder.buildMatrix(inChannels);
        default:
            return builder.buildSurround(inChannels);
    }
}

}  // namespace Smix
