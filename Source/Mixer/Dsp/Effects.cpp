#include "Mixer/Dsp/DSPInternal.h"

namespace Smix {

std::span<const DSPDescription* const> DSPGraph::getDescriptions() {
    return {};
}

}  // namespace Smix
