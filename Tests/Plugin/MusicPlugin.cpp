#include <algorithm>
#include <cstdint>

// A music library such as players may have installed. What it plays is an even level, in percent: the music state that
// the game asks with. It delivers a few samples at a time, and two seconds in all.

namespace {

constexpr std::uint32_t RATE = 44100;
std::int32_t s_state;
std::uint32_t s_left;  // samples

struct Format {
    std::uint16_t tag, channels;
    std::uint32_t samplesPerSecond, bytesPerSecond;
    std::uint16_t blockAlign, bitsPerSample, extraSize;
};

}  // namespace

extern "C" {
std::int32_t ArtistryInitialize() {
    return 1;
}
void ArtistryDestroy() {}
void ArtistrySetLogging(std::int32_t) {}
std::int32_t ArtistryStart(const std::int32_t* request) {
    s_state = request[1];
    s_left = 2 * RATE;
    return s_state != 0;
}
void ArtistryStop() {
    s_left = 0;
}
std::int32_t ArtistryGetFormat(Format* format) {
    *format = {1, 1, RATE, 2 * RATE, 2, 16, 0};
    return 1;
}
std::uint32_t ArtistryGetData(std::int16_t* dest, std::uint32_t bytes) {
    const std::uint32_t samples = std::min({bytes / 2, s_left, 1000u});
    std::fill_n(dest, samples, static_cast<std::int16_t>(s_state * 32767 / 100));
    s_left -= samples;
    return samples * 2;
}
std::int32_t ArtistryGetVolume(std::uint32_t) {
    return 0;
}
}
