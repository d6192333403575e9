/*
 * Lists the available outputs, pairing a display name and a type with the function that creates
 * the output.
 */
#include "Mixer/Output/OutputInternal.h"

namespace Smix {

static constexpr OutputDescription s_outputs[] = {
    {"SMIX DirectSound Output", OutputTypeDirectSound, createDSoundOutput},
    {"SMIX WinMM Output", OutputTypeWinMM, createWinMMOutput},
    {"SMIX WASAPI Output", OutputTypeWasapi, createWasapiOutput},
    {"SMIX ASIO Output", OutputTypeAsio, createAsioOutput},
    {"SMIX OpenAL Output", OutputTypeOpenAL, createOpenALOutput},
    {"SMIX WavWriter Output - Non real-time", OutputTypeWavWriterNrt, createWavWriterOutput},
    {"SMIX NoSound Output", OutputTypeNoSound, createNoSoundOutput},
    {"SMIX NoSound Output - Non real-time", OutputTypeNoSoundNrt, createNoSoundNrtOutput},
};

// The table has static storage, so the span stays valid for the whole run and no caller has to
// free it.
std::span<const OutputDescription> getOutputs() {
    return s_outputs;
}

}  // namespace Smix
