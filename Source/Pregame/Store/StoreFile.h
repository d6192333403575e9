#pragma once
#include "Base/Types.h"

// The pictures of the store's entries. Each file is asked for once and announced once, with STORE_MSG_FILE_READY, by
// the first call that finds it loaded.

bool StoreFileFetch(u32 fileId);  // whether it is loaded; 0 never is
void StoreFilePrefetchCategory(u32 category);
void StoreFileReleaseAll();
