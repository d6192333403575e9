/*
 * Loads a sound script from chunk data of the sound type and runs it for up to 20 steps, stopping
 * early once SndScriptRun returns zero.
 */
#include "Sound/SndScriptInternal.h"

// A sound script runs for a while, without sound.

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    const std::span<const u8> data(bytes, size);
    if (RiffGetType(data) != RIFF_TYPE_SOUND) return 0;
    const HRiff riff = RiffOpen(RIFF_OPEN_IN_PLACE, data);
    const HSndScriptCode code = SndScriptLoad(u"Fuzz", riff);
    HandleClose(riff);
    const HSndScriptContext context = SndScriptCreate(code, {}, 0, 0);
    for (u32 i = 0; i < 20 && SndScriptRun(context); ++i)
        continue;
    HandleClose(context);
    HandleClose(code);
    SndShutdown();
    return 0;
}
