/*
 * Walks a stored geometry chunk from front to back and appends its expanded form to a byte array.
 * The sections follow in a fixed order, which is not that of their flag bits, and nothing tells
 * where one begins, so each step must consume exactly its own bytes or all behind it is misread.
 * The header is written first to hold its place and once more at the end, when the sections have
 * supplied their counts. Most read errors are not tested on the spot: they stay in the reader
 * until the final check.
 */
#include "Model/MdlDecompInternal.h"

// The geometry of a stored model: a header, then the sections that its flags announce. Most are only moved behind the
// longer header of the expanded form, which holds their counts; meshes and cloths are built anew.

namespace {

enum ESection : u32 {
    SECTION_VERTEX_GROUPS = 0x1,  // no section: the vertices of all meshes tell their group
    SECTION_LIGHTS = 0x2,
    SECTION_CLOUDS = 0x4,
    SECTION_MESHES = 0x8,
    SECTION_COLLISION = 0x10,
    SECTION_CLOTHS = 0x20,
    SECTION_LIGHT_ANIMS = 0x40,
    SECTION_LIGHTNINGS = 0x80,
    SECTION_VIS_OBJECTS = 0x100,
    SECTION_STREAKS = 0x200,
    SECTION_TAGGED_COLLISION = 0x400,
};

// The stored header is the beginning of the expanded one.
constexpr u32 STORED_HEADER_BYTES = offsetof(MdlFileGeometry, lightCount);
static_assert(STORED_HEADER_BYTES == 48);

// The size follows from counts in the header alone, except for the names of constants. Shaders are
// counted only when there are layered materials. One shader takes 9 bytes, or 10 if
// `texCoordByteFlag` is not zero.
void SkipMaterials(CByteReader& reader, const MdlFileGeometry& header) {
    if (header.layeredMtlCount)
        reader.Skip(8u * header.layeredMtlCount + (header.texCoordByteFlag ? 10u : 9u) * header.shaderCount);
    if (!header.binaryMtlCount) return;
    reader.Skip(9u * header.binaryMtlCount + (header.texCoordByteFlag ? 4u : 3u) * header.binaryTextureCount);
    reader.Skip(8u * header.binaryMtlConstCount);
    // The strings have no stored length, so they must be parsed one by one to find where the next
    // field begins.
    for (u32 i = 0; i < header.binaryMtlConstCount; ++i)
        if (!RiffParseStrA(reader)) reader.Fail();
    reader.Skip(8u * header.binaryMtlUvAnimCount);
}

// All four key counts come before the keys. With 2 color keys and value counts of 1, 0 and 3, the
// keys take 7 * 2 + 8 * 4 = 46 bytes. The sums have 64 bits, so large counts cannot wrap to a
// small skip.
void SkipLightAnim(CByteReader& reader) {
    reader.Skip(8);
    const u64 colorKeys = reader.Read<u32>();
    u64 valueKeys = 0;
    for (u32 i = 0; i < 3; ++i)
        valueKeys += reader.Read<u32>();
    reader.Skip(7 * colorKeys + 8 * valueKeys);
}

// An empty layer is an error. 36 indices and 8 vertices take 72 + 96 = 168 bytes.
void SkipCollisionLayer(CByteReader& reader) {
    const u64 indexCount = reader.Read<u32>(), vertexCount = reader.Read<u32>();
    if (!indexCount || !vertexCount) reader.Fail();
    reader.Skip(2 * indexCount + 12 * vertexCount);
}

void SkipTaggedCollisionLayer(CByteReader& reader) {
    reader.Skip(4);
    SkipCollisionLayer(reader);
}

void SkipVisObjects(CByteReader& reader) {
    reader.Skip(8 * u64{reader.Read<u32>()});
}

bool Expand(CByteReader& reader, TArray<u8>* out) {
    MdlFileGeometry header = {};
    // These limits hold before the counts serve as sizes in SkipMaterials.
    if (!reader.ReadTo(&header, STORED_HEADER_BYTES) || header.layeredMtlCount > 254 || header.binaryMtlCount > 254 ||
        header.binaryMtlConstCount > 255 || header.shaderCount > 127 || header.binaryMtlUvAnimCount > 255 ||
        header.texCoordByteFlag > 7)
        return false;
    CByteWriter writer(*out);
    const u32 headerPlace = writer.Position();
    // What lies behind the stored 48 bytes is still zero, so a section that is absent leaves its
    // count at 0.
    writer.Write(header);

    const auto has = [&](u32 section) { return (header.sectionFlags & section) != 0; };
    const auto copy = [&](u64 bytes) { writer.WriteBytes(reader.Bytes(bytes)); };
    // The span is taken before skipping. If 100 bytes were left and 60 are left afterwards, the
    // first 40 are copied.
    const auto copySkipped = [&](const auto& skip) {  // what `skip` passes over
        const std::span<const u8> rest = reader.Rest();
        skip();
        if (reader.IsOk()) writer.WriteBytes(rest.first(rest.size() - reader.Left()));
    };
    // The count is not copied with the records: it is returned for the header. The loop ends at
    // the first broken record, so a huge count cannot keep it busy.
    const auto copyRecords = [&](void (*skipRecord)(CByteReader&)) {
        const u32 count = reader.Read<u32>();
        copySkipped([&] {
            for (u32 i = 0; i < count && reader.IsOk(); ++i)
                skipRecord(reader);
        });
        // Without this, the cast would turn 0x10001 records into 1.
        if (count > 0xFFFF) reader.Fail();
        return static_cast<u16>(count);
    };

    if (has(SECTION_LIGHTS)) {
        const u32 count = reader.Read<u32>();
        if (count > 4) return false;
        copy(28 * count);
        header.lightCount = static_cast<u8>(count);
    }
    if (has(SECTION_LIGHT_ANIMS)) header.lightAnimCount = copyRecords(SkipLightAnim);
    // Materials have no flag. When their counts are zero, this copies nothing.
    copySkipped([&] { SkipMaterials(reader, header); });
    if (has(SECTION_CLOTHS)) {
        // Cloths change size, so the stored size is only a placeholder. It is replaced by what was
        // written behind the two words, hence the 8: from place 200 to 1208 that makes 1000.
        const u32 storedBytes = reader.Read<u32>(), count = reader.Read<u32>();
        const u32 bytesPlace = writer.Position();
        writer.Write(storedBytes);
        writer.Write(count);
        CByteReader cloths = reader.Part(storedBytes);
        if (!count || !MdlDecompCloth(cloths, count, out)) return false;
        writer.Overwrite(bytesPlace, writer.Position() - bytesPlace - 8);
    }
    if (has(SECTION_LIGHTNINGS)) {
        // Held in 64 bits so that the products below cannot wrap.
        const u64 systems = reader.Read<u32>(), sources = reader.Read<u32>(), targets = reader.Read<u32>();
        if (!systems || systems > 0xFFFF || !sources || !targets) return false;
        copy(48 * systems + 24 * sources + 16 * targets);
        header.lightningSystemCount = static_cast<u16>(systems);
    }
    if (has(SECTION_MESHES)) {
        header.meshCount = reader.Read<u32>();
        if (header.meshCount > 254) return false;
        for (u32 i = 0; i < header.meshCount; ++i)
            if (!MdlDecompMesh(reader, out, has(SECTION_VERTEX_GROUPS), header.detailThresholds)) return false;
    }
    if (has(SECTION_COLLISION)) header.collisionCount = copyRecords(SkipCollisionLayer);
    if (has(SECTION_TAGGED_COLLISION)) header.taggedCollisionCount = copyRecords(SkipTaggedCollisionLayer);
    if (has(SECTION_STREAKS)) {
        // The upper limits also make the counts fit the bytes of the header.
        const u32 systems = reader.Read<u32>(), streaks = reader.Read<u32>();
        if (!systems || systems > 32 || !streaks || streaks > 255) return false;
        copy(16 * systems + 84 * streaks);
        header.streakSystemCount = static_cast<u8>(systems);
        header.streakCount = static_cast<u8>(streaks);
    }
    if (has(SECTION_VIS_OBJECTS)) header.visObjectListCount = copyRecords(SkipVisObjects);
    if (has(SECTION_CLOUDS)) {
        // The block is copied whole by its stored size; its counts move to the header and are not
        // compared with that size.
        header.cloudBlockBytes = reader.Read<u32>();
        header.cloudCount = reader.Read<u32>();
        header.emitterCount = reader.Read<u32>();
        header.cloudKeyCount = reader.Read<u32>();
        if (!header.cloudCount || !header.emitterCount) return false;
        copy(header.cloudBlockBytes);
    }
    writer.Overwrite(headerPlace, header);
    // Bytes left over are an error too: the sections did not match the flags.
    return reader.IsOk() && reader.IsAtEnd();
}

}  // namespace

// Four bytes or fewer count as a model without geometry: that succeeds, with no output and no
// flags. Otherwise the flags are picked out first, and a new reader starts again at the header.
bool MdlDecompGeometry(std::span<const u8> stored, TArray<u8>* out, u32* classFlags) {
    *classFlags = 0;
    if (stored.size() <= 4) return true;
    CByteReader reader(stored);
    reader.Skip(offsetof(MdlFileGeometry, classFlags));
    *classFlags = reader.Read<u32>();
    reader = CByteReader(stored);
    return Expand(reader, out);
}
