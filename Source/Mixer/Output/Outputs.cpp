#include "Mixer/Output/OutputInternal.h"

namespace Smix {

std::unique_ptr<Output> createNoSoundOutput();
std::unique_ptr<Output> createNoSoundNrtOutput();
std::unique_ptr<Output> createOpenALOutput();
std::unique_ptr<Output> createWavWriterOutput();

static constexpr OutputDescription s_outputs[] = {
    {"SMIX OpenAL Output", OutputTypeOpenAL, createOpenALOutput},
    {"SMIX WavWriter Output - Non real-time", OutputTypeWavWriterNrt, createWavWriterOutput},
    {"SMIX NoSound Output", OutputTypeNoSound, createNoSoundOutput},
    {"SMIX NoSound Output - Non real-time", OutputTypeNoSoundNrt, createNoSoundNrtOutput},
};

std::span<const OutputDescription> getOutputs() {
    return s_outputs;
}

}  // namespace Smix
