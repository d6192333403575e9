#pragma once
#include <span>

#include "Base/Array.h"
#include "Base/Types.h"

// Models travel in a compact form, the stored one. It is expanded once into the form that the loader reads; both stay
// in the archive, as streams of one file. Any thread may call; one model after the other is expanded.

// Appends the expanded streams (MODEL_STREAM_EXPANDED, MODEL_STREAM_COLLISION) of the stored form `data`; nothing when
// it is no model. False when a part of it was damaged; the other parts are there all the same.
bool MdlExpand(u32 fileId, std::span<const u8> data, TArray<u8>* model, TArray<u8>* collision);
// Writes the expanded streams of the model file `fileId`, of which `data` is the stored form. Answers as MdlExpand.
bool MdlBloat(u32 fileId, std::span<const u8> data);
// Writes the pictures for the interface that some model files carry. False when this one doesn't.
bool IMdlDecompUnpackUiImpostor(u32 fileId);
