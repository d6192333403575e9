#pragma once
#include <span>

#include "Base/Array.h"

// Files travel in their shortest form. What comes in is expanded once, by its type, before the archive keeps it.

enum EDnFileType : u32 {
    DN_FILE_OTHER = 0,  // these two are kept as they are
    DN_FILE_TEXTURE = 1,
    DN_FILE_READY = 2,  // a chunk file that its makers have expanded already
    DN_FILE_MAP_PART = 3,
    DN_FILE_MODEL = 4,
    DN_FILE_PORTRAIT_MODEL = 5,
    DN_FILE_TERRAIN_TEXTURE = 6,
};
u32 DnBloatGetFileType(std::span<const u8> data);

bool DnBloatIsForClient(std::span<const u8> data);  // only the thread of the client's event context may process it
// False when the file is no good. `replacement` gets the bytes to keep; left empty, the data itself is kept. Further
// streams are written to the file `fileId` of the default archive.
bool DnBloatProcess(u32 fileId, std::span<const u8> data, TArray<u8>* replacement);
