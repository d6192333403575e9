#include "Download/DnManifest.h"

#include "Base/ByteReader.h"
#include "Base/File.h"
#include "Download/DnArchive.h"
#include "Text/ConstFile.h"

std::vector<u32> DnManifestRead(EDnManifest manifest) {
    if (DownloadArchiveIsWhole()) return {};
    const HFile file = FileOpenId(FILE_MANIFESTS, FILE_OPEN_READ);
    if (!file) return {};
    const std::span<const u8> data = FileLock(file);
    CByteReader reader(data);
    TArray<u32> ids;
    for (u32 list = 0; list <= manifest; ++list)
        reader.ReadArray(&ids, reader.Read<u32>());
    FileUnlock(file, data.data());
    HandleClose(file);
    // None may take the place of what the program keeps for itself.
    const auto isBad = [](u32 fileId) { return fileId <= FILE_RECONNECT || fileId & FILE_ID_RESERVED_BIT; };
    return reader.IsOk() && std::ranges::none_of(ids, isBad) ? std::vector<u32>(ids.begin(), ids.end())
                                                             : std::vector<u32>();
}
