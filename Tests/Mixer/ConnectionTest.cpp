/*
 * Checks the levels that carry sound from input channels to output channels. The fixture takes a
 * connection from a pool, gives it a matrix with one row per output and one column per input,
 * mixes samples through it and compares them with sums worked out in the test. A new level or
 * volume is reached gradually, so a test mixes past the change before it expects settled values.
 * The last test needs no pool and checks the matrices built for the speaker modes.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "Mixer/Dsp/DSPInternal.h"

using namespace Smix;

namespace {

class Connection : public testing::Test {
protected:
    // Initialises the pool anew for the size asked, so a test can call it again for another shape.
    // It should then leave alone the connection it took before.
    DSPConnectionI& Take(i32 rows, i32 columns) {
        EXPECT_EQ(m_pool.init(0, rows, columns), ResultOk);
        DSPConnectionI* connection = nullptr;
        EXPECT_EQ(m_pool.alloc(&connection), ResultOk);
        connection->reset();
        return *connection;
    }
    DSPConnectionPool m_pool;
};

}  // namespace

TEST_F(Connection, MixesEveryShapeAsThePlainSumDoes) {
    std::mt19937 random(1);
    std::uniform_real_distribution<f32> level(-1, 1);
    for (const i32 outputs : {1, 2, 4, 5, 6, 8})
        for (const i32 inputs : {1, 2, 3, 6, 8, 16}) {
            // The connection has 16 columns whatever the input count, so the narrow shapes also
            // show that spare columns add nothing.
            DSPConnectionI& connection = Take(outputs, 16);
            std::vector<f32> matrix(outputs * inputs);
            for (f32& x : matrix)
                x = level(random);
            // At half volume this adds at most 0.000025 to a sample, under the tolerance of 1e-4,
            // so the sum holds whether the level is mixed or skipped.
            if (outputs == 2 && inputs == 2) matrix[1] = matrix[2] = 0.00005f;  // not worth mixing across
            ASSERT_EQ(connection.setLevels(matrix.data(), inputs), ResultOk);
            connection.setVolume(0.5f);
            // The run of 100 has to come first: it uses up the change, and its first 64 frames are
            // not compared. The short runs then start at settled levels and cover counts that are
            // odd or very small.
            for (const u32 frames : {100u, 1u, 2u, 3u, 37u}) {  // a change lasts 64 frames
                // The output starts at 0.25 rather than 0 to show that mixing adds to what is
                // there.
                std::vector<f32> in(frames * inputs), out(frames * outputs, 0.25f);
                for (f32& x : in)
                    x = level(random);
                connection.mix(out.data(), in.data(), outputs, inputs, frames);
                for (u32 i = frames == 100 ? 64 : 0; i < frames; ++i)
                    for (i32 row = 0; row < outputs; ++row) {
                        f32 sum = 0.25f;
                        for (i32 column = 0; column < inputs; ++column)
                            sum += 0.5f * matrix[row * inputs + column] * in[i * inputs + column];
                        ASSERT_NEAR(out[i * outputs + row], sum, 1e-4) << outputs << " of " << inputs << " at " << i;
                    }
            }
        }
}

TEST_F(Connection, ChangesTakeSixtyFourFrames) {
    for (const i32 rows : {2, 6}) {
        DSPConnectionI& connection = Take(rows, 6);
        const f32 in[100] = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1,
                             1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1,
                             1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1,
                             1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
        f32 levels[6] = {1, 0.5f, 0, 0, 0, 0};
        connection.setLevels(levels, 1);
        std::vector<f32> out(rows * 100);
        // Stopping at frame 33 shows that the second call takes up the change where the first left
        // it.
        connection.mix(out.data(), in, rows, 1, 33);  // an odd part of it
        connection.mix(out.data() + 33 * rows, in, rows, 1, 67);
        for (i32 i = 0; i < 100; ++i) {
            // The rise starts from silence: frame 0 gives 0, frame 32 gives 0.5, and from frame 64
            // on it stays at 1. The second row has half the level, hence 128.
            ASSERT_NEAR(out[i * rows], std::min(i, 64) / 64.0, 1e-5) << i;
            ASSERT_NEAR(out[i * rows + 1], std::min(i, 64) / 128.0, 1e-5) << i;
        }

        connection.setLevels(levels, 1);  // nothing has changed
        std::fill(out.begin(), out.end(), 0.0f);
        connection.mix(out.data(), in, rows, 1, 100);
        // A new rise would begin at 0, so a full first sample proves that setting equal levels
        // starts none.
        EXPECT_EQ(out[0], 1);

        connection.setVolume(0);
        // This pass only carries the fall to zero. Its output is wiped, and the next pass must add
        // nothing at all.
        connection.mix(out.data(), in, rows, 1, 100);
        std::fill(out.begin(), out.end(), 0.0f);
        connection.mix(out.data(), in, rows, 1, 100);
        EXPECT_EQ(out, std::vector<f32>(rows * 100, 0.0f));
    }
}

TEST_F(Connection, KeepsLevelsAndVolumeInRange) {
    DSPConnectionI& six = Take(6, 6);
    f32 all[36], some[12], got[42];
    std::fill_n(all, 36, 0.5f);
    std::fill_n(some, 12, 1.0f);
    EXPECT_EQ(six.setLevels(nullptr, 2), ResultBadParam);
    EXPECT_EQ(six.setLevels(all, 0), ResultOk);
    ASSERT_EQ(six.setLevels(all, 6), ResultOk);
    // Only two of the six columns are given. With six rows the other four keep their 0.5, and the
    // seventh column asked for, beyond the matrix, reads as 0.
    ASSERT_EQ(six.setLevels(some, 2), ResultOk);
    ASSERT_EQ(six.getLevels(got, 7), ResultOk);
    EXPECT_EQ(std::vector<f32>(got, got + 7), (std::vector<f32>{1, 1, 0.5f, 0.5f, 0.5f, 0.5f, 0}));

    DSPConnectionI& two = Take(2, 6);
    ASSERT_EQ(two.setLevels(all, 6), ResultOk);
    ASSERT_EQ(two.setLevels(some, 2), ResultOk);
    ASSERT_EQ(two.getLevels(got, 3), ResultOk);
    // With two rows the columns that were not given are cleared instead of kept.
    EXPECT_EQ(got[2], 0);
    two.setVolume(1.5f);
    EXPECT_EQ(two.getVolume(), 1);
    // All four levels are 1 here, so left and right still cross. Unity needs them kept apart.
    EXPECT_FALSE(two.isUnity(2, 2));
    two.setUnity();
    EXPECT_TRUE(two.isUnity(2, 2));
    two.setVolume(-0.5f);
    EXPECT_FALSE(two.isUnity(2, 2));
}

TEST_F(Connection, AreHandedOutAgainInBlocks) {
    EXPECT_EQ(m_pool.init(-1, 2, 6), ResultBadParam);
    DSPConnectionI* first = nullptr;
    EXPECT_EQ(m_pool.alloc(&first), ResultUninitialised);
    ASSERT_EQ(m_pool.init(0, 2, 6), ResultOk);
    const u64 oneBlock = MemPool::currentBytes();
    DSPConnectionI* last = nullptr;
    for (i32 i = 0; i < 128; ++i)
        ASSERT_EQ(m_pool.alloc(&last), ResultOk);
    // The first block holds 128 connections, so memory grows only with the 129th.
    EXPECT_EQ(MemPool::currentBytes(), oneBlock);
    ASSERT_EQ(m_pool.alloc(&first), ResultOk);
    EXPECT_GT(MemPool::currentBytes(), oneBlock);
    EXPECT_EQ(m_pool.free(nullptr), ResultBadParam);
    ASSERT_EQ(m_pool.free(last), ResultOk);
    ASSERT_EQ(m_pool.alloc(&first), ResultOk);
    // What was freed last is handed out next.
    EXPECT_EQ(first, last);
}

// Levels of 2 to 9 for the eight speakers, so that each shows where it went.
TEST(SpeakerMix, SpreadsASoundOverTheSpeakers) {
    const SpeakerMix mix{2, 3, 4, 5, 6, 7, 8, 9};
    // For one speaker the powers are added: 2 squared, half of 4 squared, and half of 6, squared,
    // make 4 + 8 + 9 = 21, so left is about 4.58.
    const f32 left = std::sqrt(4 + 8 + 9.0f), right = std::sqrt(9 + 8 + 12.25f);
    struct Case {
        i32 mode, inputs, map, columns;
        std::vector<f32> rows;
    };
    // The rows list the levels output by output, with one column per input. No columns means that
    // no mix is built for that case. In the last case the levels are squared, and the rear ones
    // halved: 6 * 6 / 2 = 18.
    const Case cases[] = {
        {SpeakerRaw, 2, 0, 0, {}},
        {SpeakerStereo, 3, 0, 0, {}},
        {SpeakerMatrix, 8, 0, 0, {}},
        {SpeakerMono, 2, 0, 1, {left}},
        {SpeakerMono, 4, 1, 4, {2, 0, 3, 0}},
        {SpeakerMono, 9, 1, 0, {}},
        {SpeakerStereo, 1, 0, 1, {left, right}},
        {SpeakerStereo, 2, 0, 2, {left, 0, 0, right}},
        {SpeakerStereo, 8, 0, 8, {2, 0, 2, 2.5f, 3, 0, 6, 0, 0, 3, 2, 2.5f, 0, 3.5f, 0, 6.75f}},
        {SpeakerStereo, 2, 1, 2, {2.828f, 2.828f, 2.828f, 2.828f}},
        {SpeakerStereo, 3, 2, 3, {2, 0, 2, 0, 3, 0}},
        {SpeakerQuad, 1, 0, 1, {6, 7, 6, 7}},
        {SpeakerQuad, 6, 0, 6, {2, 0, 2, 1.25f, 0, 0, 0, 3, 2, 1.25f, 0, 0,
                                0, 0, 0, 1.25f, 6, 0, 0, 0, 0, 1.25f, 0, 7}},
        {SpeakerSurround, 2, 0, 2, {2, 0, 0, 3, 2, 2, 6, 0, 0, 7}},
        {SpeakerSurround, 2, 1, 2, {0, 0, 0, 0, 4, 4, 0, 0, 0, 0}},
        {Speaker5Point1, 1, 0, 1, {2, 3, 4, 5, 6, 7}},
        {Speaker5Point1, 4, 0, 4, {2, 0, 0, 0, 0, 3, 0, 0, 2, 2, 0, 0, 2.5f, 2.5f, 0, 0, 0, 0, 6, 0, 0, 0, 0, 7}},
        {Speaker7Point1, 2, 0, 2, {2, 0, 0, 3, 2, 2, 2.5f, 2.5f, 6, 0, 0, 7, 8, 0, 0, 9}},
        {SpeakerMatrix, 4, 0, 4, {4, 0, 18, 0, 0, 9, 0, 24.5f}},
    };
    for (const Case& c : cases) {
        f32 matrix[256] = {};
        // Starting at -1 shows that the count is written even when there is no mix.
        i32 columns = -1;
        buildSpeakerMix(mix, c.mode, c.inputs, c.map, matrix, &columns);
        EXPECT_EQ(columns, c.columns) << c.mode << " " << c.inputs;
        for (u32 i = 0; i < c.rows.size(); ++i)
            EXPECT_NEAR(matrix[i], c.rows[i], 1e-4) << c.mode << " " << c.inputs << " " << i;
    }
}
