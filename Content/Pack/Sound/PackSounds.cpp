/*
 * Encodes waves for the client and packs the sounds listed in Sounds.txt. PackSounds checks each
 * line and queues a job, which makes the sound, encodes it with SoundEncode and stores it under
 * the listed ids. If the line names a category, the wave goes to an id of its own and the listed
 * ids get a script from SoundPickOne that plays it.
 */
#include <lame/lame.h>

#include <memory>
#include <sstream>

#include "Pack/Pack.h"
#include "Pack/Sound/Script.h"
#include "Pack/Sound/Sounds.h"
#include "Text/ConstFile.h"

// The sounds as the client reads them: MP3 frames behind a small header that says how much silence the encoder has
// put around the sound. Without it loops have gaps, and clicks come late.

namespace {

// The frame length of MPEG-1 Layer III, which holds for sample rates of 32 kHz and above; lower
// ones have 576.
constexpr u32 FRAME_SAMPLES = 1152;
constexpr u32 DECODER_DELAY = 529;
constexpr int SOUND_KBITS = 64, MUSIC_KBITS = 80;

}  // namespace

std::vector<u8> SoundEncode(const Sound& sound) {
    const std::unique_ptr<lame_global_flags, int (*)(lame_t)> lame(lame_init(), lame_close);
    const bool isStereo = !sound.right.empty();
    lame_set_in_samplerate(lame.get(), WAVE_RATE);
    lame_set_out_samplerate(lame.get(), WAVE_RATE);
    lame_set_num_channels(lame.get(), isStereo ? 2 : 1);
    lame_set_mode(lame.get(), isStereo ? JOINT_STEREO : MONO);
    lame_set_brate(lame.get(), isStereo ? MUSIC_KBITS : SOUND_KBITS);
    // The tag would take up a frame of its own at the start, which holds no sound but would upset
    // the count of silence.
    lame_set_bWriteVbrTag(lame.get(), 0);
    lame_init_params(lame.get());

    const int samples = static_cast<int>(sound.left.size());
    const u32 before = static_cast<u32>(lame_get_encoder_delay(lame.get())) + DECODER_DELAY;
    // LAME's bound for one call is 1.25 times the samples plus 7200 bytes; the second 7200 is for
    // the flush.
    std::vector<u8> frames(sound.left.size() + sound.left.size() / 4 + 7200 + 7200);
    const f32* right = isStereo ? sound.right.data() : sound.left.data();
    int bytes = lame_encode_buffer_ieee_float(lame.get(), sound.left.data(), right, samples, frames.data(),
                                              static_cast<int>(frames.size()));
    bytes += lame_encode_flush(lame.get(), frames.data() + bytes, static_cast<int>(frames.size()) - bytes);
    frames.resize(static_cast<std::size_t>(bytes));

    // Must come after the flush, which still produces frames. With 3 frames, 1105 samples before
    // and 1000 of sound, 3456 - 1105 - 1000 = 1351 are left behind it.
    const u32 all = static_cast<u32>(lame_get_frameNum(lame.get())) * FRAME_SAMPLES;
    PackData file = {'A', 'M', 'P'};
    for (const u32 skipped : {before, all - before - static_cast<u32>(samples)})
        for (u32 shift = 0; shift < 32; shift += 8)
            file.push_back(isStereo ? 0 : static_cast<u8>(skipped >> shift));  // music is streamed as it is
    file.insert(file.end(), frames.begin(), frames.end());
    return file;
}

// The ids must be distinct and at least one: names are numbered from 0 in this order, and the
// random number runs up to the count of ids less one. Pitch and play both take the random number
// drawn just before them.
std::vector<u8> SoundPickOne(const char16_t* category, std::initializer_list<u32> fileIds, u32 range) {
    CSoundScript script;
    for (const u32 fileId : fileIds)
        script.Name(fileId);
    script.Do(SND_OP_CATEGORY, SoundCategory(category)).Do(SND_OP_RANDOM, 94, 106).Do(SND_OP_PITCH);
    constexpr u32 RANGE_UNIT = 12;
    if (range) script.Do(SND_OP_RANGE, range / RANGE_UNIT);
    return script.Do(SND_OP_RANDOM, 0, fileIds.size() - 1).Do(SND_OP_PLAY).Write();
}

void PackSounds() {
    static constexpr u32 FILE_PLAIN = FILE_SOUNDS + 500;  // what scripts play
    // Ids are handed out here and not in the jobs, so they follow the order of the lines however
    // the jobs run.
    u32 plain = FILE_PLAIN;
    for (const PackLine& line : PackReadLines(PackFolder() / "Sounds/Sounds.txt")) {
        std::istringstream words(line.text);
        std::string name, category, equals;
        words >> name >> category;
        // In "coin = 7" the second word is already the sign; in "coin combat = 7" it is the
        // category and the sign comes third.
        if (category != "=") words >> equals;
        const SoundMaker make = SoundFind(name);
        if (!make || (category != "=" && equals != "=")) {
            PackError(line.place, "a line is \"name = file ids\", with the name of a sound in Content/Pack/Sound");
            continue;
        }
        // 0 doubles as the mark for a line without a category.
        const u32 script = category == "=" ? 0 : plain++;
        PackAddJob([=, place = line.place, ids = line.text.substr(line.text.find('=') + 1)] {
            PackData file = SoundEncode(make());
            if (script) {
                // From here on, file holds the script, and the loop below stores that under the
                // listed ids.
                PackStore(script, std::move(file));
                file = SoundPickOne(std::u16string(category.begin(), category.end()).c_str(), {script});
            }
            std::istringstream stream(ids);
            for (u32 fileId; stream >> fileId;)
                PackStore(fileId, file);
            if (!stream.eof()) PackError(place, "a file id is a number");
        });
    }
}
