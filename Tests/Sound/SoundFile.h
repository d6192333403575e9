#pragma once
#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "Base/Types.h"

// The files of Tests/Sound/Fixtures. The .mp3 are made by LAME, the .pcm hold their samples as libmpg123 decodes them.

inline std::vector<u8> ReadFixture(const std::string& name) {
    const char* folder = std::getenv("QZ_TESTS");  // set by ctest; by hand tests start in the project's folder
    const std::string path = std::string(folder ? folder : "Tests") + "/Sound/Fixtures/" + name;
    std::ifstream file(path, std::ios::binary);
    EXPECT_TRUE(file.is_open()) << "There is no " << path;
    return {std::istreambuf_iterator<char>(file), {}};
}

// A tone of 441 Hz that repeats without a seam: a header tells how much silence the encoder put around it.
inline std::vector<u8> MakeLoop() {
    constexpr u32 SAMPLES = 22'000, BEFORE = 1105, ALL = 21 * 1152;
    std::vector<u8> file = {'A', 'M', 'P'};
    for (const u32 skipped : {BEFORE, ALL - BEFORE - SAMPLES})
        for (u32 shift = 0; shift < 32; shift += 8)
            file.push_back(static_cast<u8>(skipped >> shift));
    const std::vector<u8> frames = ReadFixture("Tone.mp3");
    file.insert(file.end(), frames.begin(), frames.end());
    return file;
}
