/*
 * Packs a character summary into bytes and reads them back. Encoding appends the current version;
 * decoding tries the short forms first and then takes the current version alone. A full record is
 * read into a local copy, which reaches the caller only after the item count and the reads have
 * passed.
 */
#include "Game/Mission/CharSummary.h"

#include "Base/ByteReader.h"

// Version 6: u16 version, u16 map, u32 location, u32 appearance, the key of the guild hall, u32 bits, u8 number of
// items, 4 unused bytes; then for each item u16 composite, u16 colour, u8 flag.

namespace {

constexpr u16 VERSION = 6;

enum EBits : u32 {  // where each begins
    BITS_CHAPTER = 0,
    BITS_LEVEL = 4,
    BITS_PVP = 9,
    BITS_SECONDARY_PROFESSION = 10,
    BITS_DISPLAY = 14,
};

// Takes a single zero byte, for appearance 0, or 8 bytes that begin with the appearance. Level,
// items and other fields not set here keep what the caller had.
bool DecodeShort(std::span<const u8> bytes, CharSummary* summary) {
    const bool isEmpty = bytes.size() == 1 && !bytes[0];
    if (!isEmpty && bytes.size() != 8) return false;
    summary->appearance = isEmpty ? 0 : CByteReader(bytes).Read<u32>();
    summary->mapId = 0;
    summary->locationWord = MISSION_LOCATION_UNKNOWN;
    summary->guildHallKey = {};
    return true;
}

}  // namespace

void CharSummaryEncode(const CharSummary& summary, TArray<u8>* bytes) {
    ASSERT(summary.itemCount <= CHAR_SUMMARY_ITEMS);
    CByteWriter writer(*bytes);
    writer.Write(VERSION);
    writer.Write(static_cast<u16>(summary.mapId));
    writer.Write(summary.locationWord);
    writer.Write(summary.appearance);
    writer.Write(summary.guildHallKey);
    // Chapter 1, level 20 and secondary profession 3 give 1 | 20 << 4 | 3 << 10, which is 0xD41.
    // The masks protect the neighbouring bits: level 32 becomes 0.
    writer.Write((summary.chapter & 0xF) << BITS_CHAPTER | (summary.level & 0x1F) << BITS_LEVEL |
                 (summary.isPvp & 1) << BITS_PVP | (summary.secondaryProfession & 0xF) << BITS_SECONDARY_PROFESSION |
                 (summary.displayFlag & 1) << BITS_DISPLAY);
    writer.Write(static_cast<u8>(summary.itemCount));
    writer.Write(u32{0});
    for (u32 i = 0; i < summary.itemCount; ++i) {
        writer.Write(static_cast<u16>(summary.items[i].compositeId));
        writer.Write(static_cast<u16>(summary.items[i].color));
        writer.Write(static_cast<u8>(summary.items[i].flag));
    }
}

bool CharSummaryDecode(std::span<const u8> bytes, CharSummary* summary, u32* error) {
    *error = 0;
    // A full record has at least 37 bytes, so its length can't be taken for a short form.
    if (DecodeShort(bytes, summary)) return true;
    CByteReader reader(bytes);
    const u16 version = reader.Read<u16>();
    // Bytes too few to hold a version don't count as an older one.
    if (version != VERSION) {
        *error = reader.IsOk() && version < VERSION;
        return false;
    }
    CharSummary read;
    read.mapId = reader.Read<u16>();
    read.locationWord = reader.Read<u32>();
    read.appearance = reader.Read<u32>();
    read.guildHallKey = reader.Read<GameKey>();
    const u32 bits = reader.Read<u32>();
    read.chapter = bits >> BITS_CHAPTER & 0xF;
    read.level = bits >> BITS_LEVEL & 0x1F;
    read.isPvp = bits >> BITS_PVP & 1;
    read.secondaryProfession = bits >> BITS_SECONDARY_PROFESSION & 0xF;
    read.displayFlag = bits >> BITS_DISPLAY & 1;
    read.itemCount = reader.Read<u8>();
    reader.Skip(4);
    // Must come before the loop, which would otherwise write past the array.
    if (read.itemCount > CHAR_SUMMARY_ITEMS) return false;
    for (u32 i = 0; i < read.itemCount; ++i) {
        read.items[i].compositeId = reader.Read<u16>();
        read.items[i].color = reader.Read<u16>();
        read.items[i].flag = reader.Read<u8>();
    }
    if (!reader.IsOk()) return false;
    *summary = read;
    return true;
}
