/*
 * Turns a request into a sample or a stream in stages: the mode is settled, the codecs are asked
 * in turn which of them accepts the data, then storage is made and filled. What the search finds
 * travels in one Opened value, from which the sample and stream paths take what they need. A
 * non-blocking call keeps its input in a request, hands back an unfinished sound at once and
 * leaves the same stages to the loader, which completes that sound in place. A stream joins the
 * system's list of streams last, once the rest of it is ready.
 */
#include <algorithm>
#include <cstring>

#include "Mixer/File/CodecInternal.h"
#include "Mixer/Sound/StreamInternal.h"
#include "Mixer/System/SystemInternal.h"

// From a name, a block of memory or a caller's function to a sound.

namespace Smix {

constexpr u32 MEMORY_MODES = ModeOpenMemory | ModeMemoryPoint;
constexpr u32 ONLY_3D_MODES = RELATIVE_MODES | ROLLOFF_MODES;
constexpr u32 STREAM_BLOCK_BYTES = 16384;  // that the file reads ahead
constexpr f32 STREAM_DECODE_MS = 400;      // that a stream has ready

// What a codec has accepted.
struct SystemI::Opened {
    std::shared_ptr<Codec> codec;
    std::unique_ptr<Metadata> tags;  // read in front of the sound
    WaveFormat format;
    u32 mode = 0;
    TBuffer<u8> memory;          // that the codec reads
    SoundI* prepared = nullptr;  // the caller sees how far it is
};

// Settles contradictions in a fixed order: a stream beats a compressed sample, which beats a plain
// one. Mode2D drops the flags that only make sense in 3D; without it, a rolloff flag alone is
// enough to switch Mode3D on.
static u32 normaliseMode(u32 mode) {
    if (mode & ModeStream) mode &= ~(ModeSample | ModeCompressedSample);
    if (mode & ModeCompressedSample) mode &= ~ModeSample;
    if (mode & Mode2D) mode &= ~ONLY_3D_MODES;
    if (mode & ONLY_3D_MODES) mode |= Mode3D;
    return mode;
}

bool SystemI::hasHardwareVoices(u32 mode) const {
    const ChannelPool* pool = mode & Mode3D ? m_output->m_channelPool3D : m_output->m_channelPool2D;
    return m_output->hasSamples() && pool && pool->getCount();
}

// ---- The door's call ----
i32 SystemI::createSound(const void* nameOrData, u32 mode, const CreateSoundExInfo* info, SoundI** sound) {
    if (!m_isInitialised) return ResultUninitialised;
    if (!sound || (!nameOrData && !(mode & ModeOpenUser))) return ResultBadParam;
    *sound = nullptr;
    if (info && info->size != CreateSoundExInfo::SIZE) return ResultBadParam;
    // Only info knows how long a block in memory is, and the later steps read info->length for
    // these modes without asking again whether info is there.
    if (mode & MEMORY_MODES && !(info && info->length)) return ResultBadParam;
    if (mode & ModeHardware && mode & ModeMemoryPoint && !(mode & ModeStream)) return ResultNeedsSoftware;
    SMIX_TRY(mode & ModeNonBlocking ? openLater(nameOrData, mode, info, sound)
                                    : createSoundInternal(nameOrData, mode, info, nullptr, sound));
    // Both ways of opening are linked here, on the caller's thread, so createSoundInternal leaves
    // the list alone when the loader runs it.
    m_sounds.Link(*sound);
    return ResultOk;
}

// The caller may free its name or block as soon as this returns, so both are copied into the
// request. With ModeMemoryPoint only the pointer is kept, and the block has to outlive the sound.
// ResultOk means no more than that the request is queued; the outcome shows in m_openState.
i32 SystemI::openLater(const void* nameOrData, u32 mode, const CreateSoundExInfo* info, SoundI** sound) {
    auto request = std::make_shared<LoaderRequest>();
    request->mode = mode;
    if (info) request->info = *info;
    request->hasInfo = info;
    if (mode & ModeOpenMemory) {
        if (!request->memory.alloc(info->length)) return ResultNoMemory;
        std::memcpy(request->memory.data(), nameOrData, info->length);
        request->data = request->memory.data();
    } else if (mode & ModeMemoryPoint || !nameOrData) {
        request->data = nameOrData;
    } else if (mode & ModeUnicodeName) {
        const auto* name = static_cast<const char16_t*>(nameOrData);
        // The name is stored as raw bytes with its own two-byte terminator, since a std::string
        // adds just one zero byte: three characters take (3 + 1) * 2 = 8 bytes.
        request->name.assign(reinterpret_cast<const char*>(name), (std::char_traits<char16_t>::length(name) + 1) * 2);
    } else {
        request->name = static_cast<const char*>(nameOrData);
    }

    SoundI* made = nullptr;
    // The kind of object is fixed now, before the data has been seen, and createSoundInternal
    // casts it to Stream or Sample by the mode. The tests here and there have to agree.
    if (mode & ModeStream) {
        made = new Stream;
    } else if (!(mode & ModeSoftware) && hasHardwareVoices(normaliseMode(mode))) {
        SMIX_TRY(m_output->createSample(mode, nullptr, &made));
    } else {
        made = new SampleSoftware;
    }
    made->m_system = this;
    made->m_mode = mode;
    made->m_openState = OpenLoading;
    made->m_request = request;
    made->setSoundGroup(info ? info->initialSoundGroup : nullptr);
    // Everything the loader needs must be in place before add(), because its thread may start on
    // the request at once.
    request->sound = made;
    if (const i32 result = m_loader.add(request)) {
        made->m_openState = OpenFailed;
        made->release();
        return result;
    }
    *sound = made;
    return ResultOk;
}

// On the caller's thread, or on the loader's with a sound that the caller already has.
i32 SystemI::createSoundInternal(const void* nameOrData, u32 mode, const CreateSoundExInfo* info, SoundI* prepared,
                                 SoundI** sound) {
    mode = normaliseMode(mode);
    // Even an explicit wish for hardware falls back to software when the output has no voices for
    // it; the next line then refuses if the software mixer is off.
    if (!(mode & ModeSoftware) && !hasHardwareVoices(mode)) mode = (mode & ~ModeHardware) | ModeSoftware;
    if (mode & ModeSoftware && m_setup.initFlags & InitSoftwareDisable) return ResultNeedsSoftware;
    // Raw data and data from the caller's function have no header, so the format must come from
    // info.
    if (mode & (ModeOpenUser | ModeOpenRaw) &&
        (!info || info->format == FormatNone || info->channels < 1 || info->frequency <= 0)) {
        return ResultBadParam;
    }

    Opened opened;
    opened.prepared = prepared;
    if (mode & ModeStream && mode & ModeOpenMemory) {  // the caller's block may go before the stream
        if (!opened.memory.alloc(info->length)) return ResultNoMemory;
        std::memcpy(opened.memory.data(), nameOrData, info->length);
        nameOrData = opened.memory.data();
    }
    SMIX_TRY(probe(nameOrData, mode, info, &opened));
    if (opened.format.channels > m_setup.format.maxInputChannels) return ResultTooManyChannels;
    // Owns a new sound until all has gone well, so that an early return frees it. A prepared sound
    // belongs to the caller and is not freed here.
    std::unique_ptr<SoundI> made;
    if (mode & ModeStream) {
        if (!prepared) made = std::make_unique<Stream>();
        auto* stream = static_cast<Stream*>(prepared ? prepared : made.get());
        SMIX_TRY(openStream(*stream, info, opened));
    } else {
        SMIX_TRY(openSamples(nameOrData, info, opened, static_cast<Sample*>(prepared), &made));
    }
    *sound = prepared ? prepared : made.release();
    return ResultOk;
}

// ---- Which codec understands it ----
i32 SystemI::probe(const void* nameOrData, u32 mode, const CreateSoundExInfo* info, Opened* opened) {
    const bool isWide = mode & ModeUnicodeName;
    std::unique_ptr<File> file;
    if (mode & MEMORY_MODES) {
        file = createMemoryFile();
    } else if (mode & ModeOpenUser) {
        file = createNullFile();
        // When both flags are set, the caller's function wins over raw data.
        mode &= ~ModeOpenRaw;
    } else if (info && info->userOpen && info->userClose && info->userRead && info->userSeek) {
        file = createUserFile(*info);
    } else if (isNetName(nameOrData, isWide)) {
        file = createNetFile();
        if (opened->prepared) opened->prepared->m_openState = OpenConnecting;
    } else {
        file = createDiskFile();
    }
    SMIX_TRY(file->open(nameOrData, info ? info->length : 0, isWide, info ? info->key : nullptr));
    if (opened->prepared && opened->prepared->m_openState == OpenConnecting) {
        opened->prepared->m_openState = OpenBuffering;
    }
    // Set before the codecs look, so that they find the sound's start at the offset and not at the
    // start of the file.
    if (info && info->fileOffset) file->setStartOffset(info->fileOffset);

    for (const auto make : getCodecs()) {
        std::unique_ptr<Codec> codec = make();
        const i32 type = codec->getType();
        if (mode & ModeOpenUser) {
            if (type != CodecTypeUser) continue;
        } else if (mode & ModeOpenRaw) {
            // Raw and user codecs take part only when the mode asks for them; otherwise the loop
            // below passes over them.
            if (type != CodecTypeRaw) continue;
        } else if (type == CodecTypeRaw || type == CodecTypeUser) {
            continue;
        } else if (info && info->suggestedCodec && type != info->suggestedCodec) {
            continue;
        }
        const i32 result = codec->open(file.get(), mode, info);
        if (!result) {
            SMIX_TRY(codec->getWaveFormat(0, &opened->format));
            if (info && info->speakerMap) {
                opened->format.channelMask = info->speakerMap == 1 ? CHANNEL_MASK_ALL_MONO : CHANNEL_MASK_ALL_STEREO;
            }
            if (opened->tags) {
                if (!codec->m_metadata) codec->m_metadata = std::make_unique<Metadata>();
                codec->m_metadata->merge(*opened->tags);
            }
            // The codecs have only borrowed the file so far, which lets the next one try after a
            // refusal. The one that accepts now owns it, and the file lives as long as that codec.
            codec->m_ownedFile = std::move(file);
            opened->codec = std::move(codec);
            opened->mode = opened->codec->m_mode;
            return ResultOk;
        }
        // A tag reader may refuse the sound and still have read something. The first such tags are
        // kept and merged into the codec that accepts later.
        if (type == CodecTypeTags && !opened->tags) opened->tags = std::move(codec->m_metadata);
        // These two results mean "not my format", the end of file because a short file can run out
        // while a header is read. Any other failure ends the search.
        if (result != ResultBadFormat && result != ResultFileEof) return result;
    }
    return ResultBadFormat;
}

// ---- Samples ----
// What a file says about loops and places holds where the caller doesn't say it.
static u32 completeMode(u32 mode, const WaveFormat& format) {
    if (!(mode & (Mode2D | Mode3D))) mode |= format.mode & Mode3D ? Mode3D : Mode2D;
    if (mode & Mode3D) mode &= ~Mode2D;
    // The caller's loop flags replace the file's altogether, and just one flag is left. If the
    // caller gives none and the file says bidi, the result is ModeLoopBidi.
    u32 loops = mode & LOOP_MODES ? mode & LOOP_MODES : format.mode & LOOP_MODES;
    loops = loops & ModeLoopNormal ? ModeLoopNormal : loops & ModeLoopBidi ? ModeLoopBidi : ModeLoopOff;
    return (mode & ~LOOP_MODES) | loops;
}

void SystemI::describe(SoundI& sound, const WaveFormat& format, u32 mode, const CreateSoundExInfo* info) {
    sound.m_system = this;
    // A group that the sound already has stays, such as one set while the request was being
    // queued.
    if (!sound.m_group) sound.m_group = info && info->initialSoundGroup ? info->initialSoundGroup : &m_soundGroup;
    if (!(mode & ModeNoName) && format.name[0]) {
        sound.m_name = format.name;
        sound.m_isNamed = true;
    }
    sound.m_format = format.format;
    sound.m_channels = format.channels;
    sound.m_channelMask = format.channelMask;
    sound.m_defaults.frequency = format.frequency;
    sound.m_length = format.lengthPcm;
    sound.m_mode = mode;
    sound.m_loopLength = format.lengthPcm;
    if (format.loopEnd || format.loopStart) {
        sound.setLoopPoints(format.loopStart, UnitPcm, format.loopEnd, UnitPcm);
    }
    if (info) {
        sound.m_userData = info->userData;
        sound.m_pcmRead = info->pcmRead;
        sound.m_pcmSetPosition = info->pcmSetPosition;
    }
}

// `sample` is empty for a new one.
i32 SystemI::createSample(u32 mode, const WaveFormat& format, const CreateSoundExInfo* info, Sample* prepared,
                          std::unique_ptr<SoundI>* made) {
    // A sample needs its whole length up front. Streams of unknown length get past this because
    // openStream asks for a ring with a length of its own.
    if (format.lengthPcm == LENGTH_UNKNOWN) return ResultNoMemory;
    mode = completeMode(mode, format);
    if (mode & ModeSoftware) {
        if (format.channels > MAX_VOICES) return ResultTooManyChannels;
        if (!prepared) *made = std::make_unique<SampleSoftware>();
        auto* sample = static_cast<SampleSoftware*>(prepared ? prepared : made->get());
        SMIX_TRY(sample->alloc(format, !(mode & ModeMemoryPoint)));
        describe(*sample, format, mode, info);
        return ResultOk;
    }

    // If the output can't hold all channels in one sample, each channel gets a mono sample of its
    // own: six channels with a limit of two make six parts, not three pairs. MAX_VOICES bounds the
    // number of parts.
    const i32 most = m_output->getSampleMaxChannels(mode, format.format);
    if (format.channels > MAX_VOICES && format.channels > most) return ResultTooManyChannels;
    if (format.channels <= most) {
        SoundI* sample = prepared;
        SMIX_TRY(m_output->createSample(mode, &format, &sample));
        if (!prepared) made->reset(sample);
        describe(*sample, format, mode, info);
        return ResultOk;
    }
    if (!prepared) *made = std::make_unique<Sample>();
    auto* sample = static_cast<Sample*>(prepared ? prepared : made->get());
    WaveFormat part = format;
    part.channels = 1;
    part.channelMask = 0;
    for (i32 i = 0; i < format.channels; ++i) {
        SoundI* voice = nullptr;
        SMIX_TRY(m_output->createSample(mode, &part, &voice));
        sample->m_parts.push_back(static_cast<Sample*>(voice));
        describe(*voice, part, mode, nullptr);
    }
    describe(*sample, format, mode, info);
    return ResultOk;
}

i32 SystemI::openSamples(const void* data, const CreateSoundExInfo* info, Opened& opened, Sample* prepared,
                         std::unique_ptr<SoundI>* made) {
    Codec& codec = *opened.codec;
    // A count from the caller overrides the file's. With 10 wanted and 4 in the file, places 0 to
    // 3 are filled and 4 to 9 stay empty; with 2 wanted, only the first two are loaded.
    const i32 count = info && info->subSoundCount ? info->subSoundCount : codec.m_subSoundCount;
    if (count < 0) return ResultBadParam;
    if (!count) {
        SMIX_TRY(createSample(opened.mode, opened.format, info, prepared, made));
        return fillSample(static_cast<Sample&>(prepared ? *prepared : **made), 0, data, info, opened);
    }

    // The whole only holds the others. Places that the file has no sound for are the caller's.
    if (!prepared) *made = std::make_unique<SampleSoftware>();
    SoundI& whole = prepared ? *prepared : **made;
    WaveFormat format;
    std::memcpy(format.name, opened.format.name, sizeof(format.name));
    format.frequency = opened.format.frequency;
    describe(whole, format, completeMode(opened.mode, format), info);
    whole.m_subSounds.resize(static_cast<u32>(count));
    const std::span<const i32> inclusion(info ? info->inclusion : nullptr,
                                         info && info->inclusion ? static_cast<u32>(info->inclusionCount) : 0);
    for (i32 i = 0; i < std::min(count, codec.m_subSoundCount); ++i) {
        // A sound left out by the list keeps its empty place, so the indices of the others don't
        // shift.
        if (!inclusion.empty() && std::ranges::find(inclusion, i) == inclusion.end()) continue;
        std::unique_ptr<SoundI> part;
        SMIX_TRY(codec.getWaveFormat(i, &format));
        SMIX_TRY(createSample(opened.mode, format, nullptr, nullptr, &part));
        SMIX_TRY(fillSample(static_cast<Sample&>(*part), i, data, info, opened));
        SMIX_TRY(whole.setSubSound(i, part.release()));
    }
    return ResultOk;
}

static void addCues(SoundI& sound, const Codec& codec) {
    for (const CodecCue& cue : codec.m_cues)
        sound.addSyncPoint(cue.offset, UnitPcm, cue.name.c_str(), nullptr);
}

i32 SystemI::fillSample(Sample& sample, i32 index, const void* data, const CreateSoundExInfo* info, Opened& opened) {
    const std::shared_ptr<Codec>& codec = opened.codec;
    if (!index) addCues(sample, *codec);
    if (opened.mode & ModeMemoryPoint) {
        SMIX_TRY(codec->canPoint());
        u32 bytes = 0;
        SMIX_TRY(samplesToBytes(sample.m_length, &bytes, sample.m_channels, sample.m_format));
        // Added in 64 bits so that the sum can't wrap before the check. With a start offset of
        // 100, a data offset of 44 and 1000 bytes in the block, 800 bytes of sound end at 944 and
        // pass, while 900 end at 1044 and give ResultFileBad.
        const u64 offset = u64{codec->getFile()->getStartOffset()} + codec->m_dataOffset;
        if (offset + bytes > info->length) return ResultFileBad;
        SMIX_TRY(sample.setDataPointer(static_cast<u8*>(const_cast<void*>(data)) + offset));
    } else {
        // All sounds of a file share one codec, so it must be moved to this one before each load.
        SMIX_TRY(codec->setPosition(index, 0, UnitPcm));
        sample.m_codec = codec;
        // The codec stays attached here, and nothing has been decoded yet.
        if (opened.mode & ModeOpenOnly) return ResultOk;
        const i32 result = sample.load();
        // A file that ends early still gives a sound, with what could be read.
        if (result && result != ResultFileEof) return result;
    }
    sample.m_codec = nullptr;  // and with it goes the file
    // The tags are moved, not copied, so they go to the first sound alone. `codec` refers to the
    // pointer in `opened`, which still holds it after the line above.
    if (index == 0) sample.m_metadata = std::move(codec->m_metadata);
    return ResultOk;
}

// ---- Streams ----
i32 SystemI::openStream(Stream& stream, const CreateSoundExInfo* info, Opened& opened) {
    // The ring is memory of the stream's own, so ModeMemoryPoint must not reach createSample,
    // which would then ask for no buffer.
    const u32 mode = completeMode(opened.mode & ~ModeMemoryPoint, opened.format);
    describe(stream, opened.format, mode, info);
    // The codec reads from this block, so the two move into the stream together and opened.codec
    // is empty from here on.
    stream.m_memory = std::move(opened.memory);
    stream.m_codec = std::move(opened.codec);
    addCues(stream, *stream.m_codec);

    constexpr u32 CHUNKS = 8, MIN_CHUNK = 256;                               // of the ring; frames
    const f32 frequency = std::min(opened.format.frequency, MAX_FREQUENCY);  // whatever a damaged file says
    const u32 wanted = info && info->decodeBufferFrames ? info->decodeBufferFrames
                                                        : static_cast<u32>(STREAM_DECODE_MS * frequency / 1000);
    WaveFormat ring = opened.format;
    // At 8000 Hz the 400 ms are 3200 frames, so a chunk has 400. A wish for 1000 frames would give
    // 125, which is raised to 256 and makes a ring of 2048.
    const u32 chunk = std::max(wanted / CHUNKS, MIN_CHUNK);
    ring.lengthPcm = chunk * CHUNKS;
    // The file's loop points belong to the stream. The ring itself repeats from end to end,
    // whatever loop mode the stream has.
    ring.loopStart = ring.loopEnd = 0;
    ring.name[0] = 0;
    std::unique_ptr<SoundI> sample;
    SMIX_TRY(createSample((mode & ~LOOP_MODES) | ModeLoopNormal, ring, nullptr, nullptr, &sample));
    SMIX_TRY(stream.open(static_cast<Sample*>(sample.release()), chunk));
    if (!(mode & (MEMORY_MODES | ModeOpenUser))) {
        const i32 result = stream.m_codec->getFile()->enableDoubleBuffer(STREAM_BLOCK_BYTES);
        if (result && result != ResultFileEof) return result;
    }
    // Comes last because the stream thread may use the stream as soon as it is in the list.
    return addStream(&stream);
}

}  // namespace Smix
