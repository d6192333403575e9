/*
 * Picks one of a model's sequences that share an id, and finds when an event comes in a sequence.
 */
#include "View/AvSeq.h"

#include <limits>

#include "Base/Time.h"
#include "Model/MdlData.h"

u32 AvSeqPickVariant(HModel model, u32 sequenceId, u32 offset) {
    u32 count, start;
    ModelFindSequence(model, sequenceId, &count, &start);
    if (!count) return AV_SEQ_NONE;
    // Offsets wrap: with start 10 and count 3, offset 5 gives 10 + 4 % 3 = 11.
    return start + (count == 1 ? 0 : (offset ? offset - 1 : RandU32()) % count);
}

f32 AvSeqGetEventTime(HModel model, u32 sequenceIndex, u32 event) {
    if (sequenceIndex != AV_SEQ_NONE) {
        for (const ModelSeqEvent& entry : ModelGetSequenceEvents(model, sequenceIndex))
            if (entry.value == event) return entry.time;
    }
    return std::numeric_limits<f32>::infinity();
}
