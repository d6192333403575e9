#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>

#include "Base/Crypt.h"
#include "Base/Io.h"
#include "Image/GrImage.h"
#include "Pack/Pack.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatTime.h"

//   Pack CONTENT ARCHIVE [--without FILE-ID]...
//   Pack CONTENT --pictures FOLDER
//
// Writes the archive, unless it was made from the same sources. Files can be left out to see what the client does
// without them. The second form writes all pictures as the client reads them, each as a TGA file of its own.

namespace fs = std::filesystem;

namespace {

std::string ReadFile(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Everything that decides about the archive: the sources, and the code that gives them their form.
std::string HashSources(const std::set<u32>& without) {
    std::set<fs::path> files;
    for (const char* folder :
         {"", "../Source/Text", "../Source/Image", "../Source/Graphics/Font", "../Source/Base/Archive",
          "../Source/Base/Compress", "../Source/Map", "../Source/Model", "../Source/Sound"}) {
        if (!fs::exists(PackFolder() / folder)) continue;
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(PackFolder() / folder))
            if (entry.is_regular_file()) files.insert(entry.path());
    }
    std::string all;
    for (const u32 fileId : without)
        all += std::to_string(fileId) + ' ';
    for (const fs::path& file : files)
        all += fs::relative(file, PackFolder()).string() + '\0' + ReadFile(file) + '\0';
    u8 digest[32];
    CptHash(CPT_SHA256, digest, {reinterpret_cast<const u8*>(all.data()), all.size()});
    std::string text;
    for (const u8 byte : digest) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02x", byte);
        text += digits;
    }
    return text;
}

void WritePictures(const PackFiles& files, const fs::path& folder) {
    fs::create_directories(folder);
    for (const auto& [fileId, streams] : files) {
        u8** bits;
        u32 format;
        Coord2u dims;
        if (!GrImageRead(streams.begin()->second, &bits, nullptr, &format, &dims)) continue;
        u8** plain = GrImageAlloc(GR_FORMAT_ARGB8888, dims, 1);
        GrImageBlt(plain, nullptr, GR_FORMAT_ARGB8888, bits, nullptr, format, dims, 1, 0);
        const fs::path path = folder / (std::to_string(fileId) + ".tga");
        GrImageWriteFile(PlatPathFromNative(path.string()).c_str(), plain, nullptr, GR_FORMAT_ARGB8888, dims, 1);
        GrImageFree(plain);
        GrImageFree(bits);
    }
    while (IoPerfGet(IOPERF_FILES))
        PlatSleep(1);
}

bool HasErrors() {
    for (const std::string& error : PackGetErrors())
        std::fprintf(stderr, "%s\n", error.c_str());
    return !PackGetErrors().empty();
}

}  // namespace

int main(int count, char** arguments) {
    const bool isForPictures = count == 4 && !std::strcmp(arguments[2], "--pictures");
    std::set<u32> without;
    for (int i = 3; i + 1 < count && !std::strcmp(arguments[i], "--without"); i += 2)
        without.insert(static_cast<u32>(std::strtoul(arguments[i + 1], nullptr, 0)));
    const bool isComplete = isForPictures || count == 3 + 2 * static_cast<int>(without.size());
    if (!isComplete || !fs::is_directory(arguments[1])) {
        std::fprintf(stderr, "Pack CONTENT ARCHIVE [--without FILE-ID]...\nPack CONTENT --pictures FOLDER\n");
        return 2;
    }
    PackBegin(arguments[1]);
    const fs::path archive = fs::absolute(arguments[2]);
    const fs::path hashFile = archive.string() + ".sources";
    const fs::path ground = fs::path(archive).replace_extension(".ground");
    const auto describe = [&, hash = HashSources(without)] {
        std::error_code error;  // one that is missing has a size, too
        return hash + ' ' + std::to_string(fs::file_size(archive)) + ' ' + std::to_string(fs::file_size(ground, error));
    };
    if (!isForPictures && fs::exists(archive) && ReadFile(hashFile) == describe()) return 0;

    PackTexts();
    PackForms();
    PackSettings();
    PackLicence();
    PackArt();
    PackSounds();
    PackEffects();
    PackModels();
    PackPregame();
    PackPeople();
    PackEffectModels();
    PackBodySounds();
    PackItems();
    PackCipherCase();
    PackMirror();
    PackMap();
    PackFonts();
    PackFiles& files = PackRun();
    if (HasErrors()) return 1;
    if (isForPictures) {
        WritePictures(files, arguments[3]);
        return 0;
    }
    for (const u32 fileId : without)
        files.erase(fileId);
    PackManifests(&files);

    // The old archive stays until the new one is whole; a client that runs keeps it.
    const fs::path temporary = archive.string() + ".new";
    fs::remove(temporary);
    if (!PackWrite(temporary, files)) {
        std::fprintf(stderr, "%s can't be written\n", temporary.c_str());
        return 1;
    }
    fs::remove(hashFile);  // from here on the ground is another one
    PackCheck(temporary, ground);
    if (HasErrors()) {
        fs::remove(temporary);
        return 1;
    }
    fs::rename(temporary, archive);
    std::ofstream(hashFile) << describe();  // with its size: one that was cut off is made anew
    std::printf("%s: %zu files, %.1f MB\n", archive.c_str(), files.size(),
                static_cast<double>(fs::file_size(archive)) / 1e6);
    return 0;
}
