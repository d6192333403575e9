/*
 * Plays music through a DLL that is loaded at run time from a folder named in the registry.
 * Startup loads it, binds its functions and initializes it. Start then gives out a stream number,
 * and the calls that take one have an effect only while it is the current one. Library, functions,
 * stream and state are statics of the file, which Shutdown clears except for a state of FOUND.
 */
#include "Sound/Artistry/ArtistryInternal.h"

#include "Base/OsStore.h"
#include "Base/Path.h"
#include "Platform/PlatLibrary.h"
#include "Sound/SndMusicInternal.h"

constexpr char16_t PROGRAM[] = u"DirectSong";
constexpr char16_t LIBRARY[] = u"ds_Ostrevale.dll";
constexpr u32 FOLDER_CHARS = 512;

namespace {
struct Instance {
    i32 (*initialize)();
    void (*destroy)();
    void (*setLogging)(i32 on);
    i32 (*start)(const SndMusicRequest* request);
    void (*stop)();
    i32 (*getFormat)(SndWaveFormat* format);
    u32 (*getData)(void* dest, u32 bytes);  // 0 at the end
    i32 (*getVolume)(u32 stream);
};
}  // namespace

static PlatLibrary* s_library;
static Instance s_instance;
static u32 s_stream;  // the current one; 0 without any
// Shutdown leaves this count alone, so a number kept from before a restart doesn't match the first
// new stream.
static u32 s_lastStream;
static u32 s_state;

u32 MusicPluginGetState() {
    return s_state;
}

template <class F>
static bool Bind(F** function, const char* name) {
    *function = reinterpret_cast<F*>(PlatLibrarySymbol(s_library, name));
    return *function;
}

static bool BindAll() {
    // The chain ends at the first name that the library lacks, and Startup then unloads it.
    return Bind(&s_instance.initialize, "ArtistryInitialize") && Bind(&s_instance.destroy, "ArtistryDestroy") &&
           Bind(&s_instance.setLogging, "ArtistrySetLogging") && Bind(&s_instance.start, "ArtistryStart") &&
           Bind(&s_instance.stop, "ArtistryStop") && Bind(&s_instance.getFormat, "ArtistryGetFormat") &&
           Bind(&s_instance.getData, "ArtistryGetData") && Bind(&s_instance.getVolume, "ArtistryGetVolume");
}

bool MusicPluginStartup() {
    s_state = MUSIC_PLUGIN_NONE;
    char16_t folder[FOLDER_CHARS];
    OsRegReadProgramString(PROGRAM, u"MusicPath", folder, FOLDER_CHARS);
    if (!*folder) return false;
    // Set before loading, so a library that fails to load, bind or initialize leaves FOUND behind:
    // Shutdown keeps it and turns other states into NONE.
    s_state = MUSIC_PLUGIN_FOUND;
    char16_t path[FOLDER_CHARS];
    PathJoin(path, folder, LIBRARY, FOLDER_CHARS);
    s_library = PlatLibraryLoad(path);
    if (!s_library || !BindAll() || !s_instance.initialize()) {
        MusicPluginShutdown();
        return false;
    }
    s_state = MUSIC_PLUGIN_READY;
    return true;
}

void MusicPluginShutdown() {
    if (s_instance.destroy) s_instance.destroy();
    s_instance = {};
    s_stream = 0;
    if (s_library) PlatLibraryFree(s_library);
    s_library = nullptr;
    if (s_state != MUSIC_PLUGIN_FOUND) s_state = MUSIC_PLUGIN_NONE;
}

u32 MusicPluginStart(const SndMusicRequest& request) {
    if (!s_instance.start || !s_instance.start(&request)) return 0;
    s_stream = ++s_lastStream;
    s_state = MUSIC_PLUGIN_PLAYING;
    return s_stream;
}

static bool IsCurrent(u32 stream) {
    return stream && stream == s_stream;
}

void MusicPluginStop(u32 stream) {
    if (!IsCurrent(stream)) return;
    ASSERT(s_instance.stop);
    s_instance.stop();
    s_stream = 0;
    s_state = MUSIC_PLUGIN_READY;
}

bool MusicPluginGetFormat(u32 stream, SndWaveFormat* format) {
    if (!IsCurrent(stream)) return false;
    ASSERT(s_instance.getFormat);
    return s_instance.getFormat(format);
}

u32 MusicPluginGetData(u32 stream, std::span<u8> dest) {
    if (!IsCurrent(stream)) return 0;
    ASSERT(s_instance.getData);
    u32 got = 0;
    const u32 bytes = static_cast<u32>(dest.size());
    while (got < bytes) {
        const u32 next = s_instance.getData(dest.data() + got, bytes - got);
        // The library may deliver in pieces: of 4096 bytes wanted, 3000 and then 1096 fill the
        // buffer, while 3000 and then 0 answer 3000. A count above the room left ends the loop
        // uncounted.
        if (!next || next > bytes - got) break;
        got += next;
    }
    return got;
}

i32 MusicPluginGetVolume(u32 stream) {
    if (!IsCurrent(stream)) return 0;
    ASSERT(s_instance.getVolume);
    return s_instance.getVolume(stream);
}
