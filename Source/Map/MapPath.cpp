/*
 * Reads and writes the list of file names of a layer: a signature, a version byte, then
 * zero-terminated UTF-16 names one after the other. Reading accepts either signature, while
 * writing puts down SIGNATURE alone. Both sides keep to names of 1 to MAX_NAME characters, not
 * counting the terminator.
 */
#include "Map/MapPath.h"

#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Riff.h"

namespace {

constexpr u32 SIGNATURE = 0x29939830;
constexpr u32 OLD_SIGNATURE = 0x76981124;
constexpr u8 VERSION = 1;
constexpr std::size_t MAX_NAME = 259;

}  // namespace

bool MapPathRead(std::span<const u8> data, MapNames* names) {
    CByteReader reader(data);
    if (reader.Left() < sizeof SIGNATURE + sizeof VERSION) {
        LogMsg(LOG_ERROR, "MapPath: Invalid size");
        return false;
    }
    const u32 signature = reader.Read<u32>();
    if (signature != SIGNATURE && signature != OLD_SIGNATURE) {
        LogMsg(LOG_ERROR, "MapPath: Invalid signature (expected %x, found %x)", SIGNATURE, signature);
        return false;
    }
    const u8 version = reader.Read<u8>();
    if (version != VERSION) {
        LogMsg(LOG_ERROR, "MapPath: Invalid version (found %u, expected %u)", version, VERSION);
        return false;
    }
    // The list may hold names already, so a bad name cuts it back to this length and leaves the
    // earlier ones.
    const std::size_t oldCount = names->size();
    for (std::u16string name; RiffParseStrW(reader, &name);) {
        if (name.empty() || name.size() > MAX_NAME) {
            LogMsg(LOG_ERROR, "MapPath: Invalid filename '%s'", FileGetDisplayName(name.c_str()).c_str());
            names->resize(oldCount);
            return false;
        }
        names->push_back(name);
    }
    return true;
}

void MapPathWrite(const MapNames& names, TArray<u8>* out) {
    CByteWriter writer(*out);
    writer.Write(SIGNATURE);
    writer.Write(VERSION);
    for (const std::u16string& name : names) {
        ASSERT(!name.empty() && name.size() <= MAX_NAME);
        // One more than size() takes in the terminator, by which reading finds the end of the
        // name.
        writer.WriteArray(std::span(name.c_str(), name.size() + 1));
    }
}
