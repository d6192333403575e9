#pragma once
#include <span>

#include "Base/Types.h"

// Models travel in a compact form, the stored one. It is expanded once into the form that the loader reads; both stay
// in the archive, as streams of one file. Any thread may call; one model after the other is expanded.

// Writes the expanded streams of the model file `fileId`, of which `data` is the stored form. False when a part of it
// was damaged; the other parts are written all the same.
bool MdlBloat(u32 fileId, std::span<const u8> data);
// Writes the pictures for the interface that some model files carry. False when this one doesn't.
bool IMdlDecompUnpackUiImpostor(u32 fileId);
