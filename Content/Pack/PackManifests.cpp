/*
 * Sorts the ids of all packed files into download manifests and adds these to the pack as one more
 * file. It has to run when the other files are in the map, since an id that comes later is in no
 * list.
 */
#include "Download/DnManifest.h"
#include "Pack/Pack.h"
#include "Pack/Sound/Sounds.h"
#include "Text/ConstFile.h"

static EDnManifest GetManifest(u32 fileId) {
    constexpr u32 FILE_COMPASS_PICTURES = 409500;
    constexpr struct {
        u32 first;
        EDnManifest manifest;  // of the ids from there on
    } RANGES[] = {
        {0, DN_MANIFEST_START},
        {ConstFileText(1, 0), DN_MANIFEST_LATE},
        {FILE_GLYPHS, DN_MANIFEST_START},
        {FILE_MAP, DN_MANIFEST_GAME},
        {FILE_CHARACTER_TEXTURES, DN_MANIFEST_START},
        {FILE_MODELS, DN_MANIFEST_GAME},
        {FILE_PEOPLE, DN_MANIFEST_START},
        {FILE_BOAR, DN_MANIFEST_GAME},
        {FILE_MODEL_TEXTURES, DN_MANIFEST_START},                // also of the rocks behind the login
        {u32{FILE_SOUNDS} + SOUND_LOOP_WIND, DN_MANIFEST_GAME},  // the first ones are heard there
        {FILE_PREGAME_TEXTURES, DN_MANIFEST_START},
        {FILE_BOOK_PICTURES, DN_MANIFEST_LATE},
        {FILE_COMPASS_PICTURES, DN_MANIFEST_GAME},
        {FILE_SKILL_ICONS, DN_MANIFEST_GAME},  // the large ones, too: the skill bar shows them
    };
    EDnManifest manifest = DN_MANIFEST_START;
    // The last range that starts at or below the id wins, so the table must stay in ascending
    // order. An id from FILE_MAP up to just before FILE_CHARACTER_TEXTURES ends with
    // DN_MANIFEST_GAME.
    for (const auto& range : RANGES)
        if (fileId >= range.first) manifest = range.manifest;
    return manifest;
}

void PackManifests(PackFiles* files) {
    std::vector<u32> lists[DN_MANIFESTS];
    for (const auto& [fileId, streams] : *files)
        lists[GetManifest(fileId)].push_back(fileId);
    PackData data;
    const auto add = [&data](const void* bytes, std::size_t count) {
        data.insert(data.end(), static_cast<const u8*>(bytes), static_cast<const u8*>(bytes) + count);
    };
    // The lists follow each other in the order of EDnManifest, each behind its count: ids 7 and 9
    // become the words 2, 7, 9. An empty list still writes its 0, so that the next ones can be
    // found.
    for (const std::vector<u32>& list : lists) {
        const u32 count = static_cast<u32>(list.size());
        add(&count, sizeof count);
        add(list.data(), list.size() * sizeof(u32));
    }
    (*files)[FILE_MANIFESTS][0] = std::move(data);
}
