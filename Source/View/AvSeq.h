#pragma once
#include "Model/MdlApi.h"

// The sequences of a model by their keys.

constexpr u32 AV_SEQ_NONE = ~0u;

// One of the sequences of that id, by its index: the offset-th, from 1 on, or any for 0. AV_SEQ_NONE: it has none.
u32 AvSeqPickVariant(HModel model, u32 sequenceId, u32 offset);
f32 AvSeqGetEventTime(HModel model, u32 sequenceIndex, u32 event);  // seconds; infinity: none
