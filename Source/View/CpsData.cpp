/*
 * Turns the composite data file into three flat tables, held in a state that lasts as long as the
 * program, and answers lookups with views into them. The lists are read first, then the records,
 * and then the ids in the lists are checked against the records. A fault at any step empties
 * everything, so lookups see a complete set or none.
 */
#include "View/CpsData.h"

#include <vector>

#include "Base/ByteReader.h"
#include "Base/File.h"
#include "Text/ConstChar.h"
#include "View/CpsApi.h"

namespace {

struct TypeLists {  // of a race; places in the pool
    u16 count[CHAR_PROFESSIONS][CPS_TYPES];
    u32 offset[CHAR_PROFESSIONS][CPS_TYPES];
};

struct Tables {
    std::vector<TypeLists> types;
    std::vector<u16> ids;
    std::vector<CpsDataItem> items;
};
Tables& State() {
    static Tables& tables = *new Tables;
    return tables;
}

bool ReadTypeLists(CByteReader* reader, Tables* tables) {
    if (reader->IsAtEnd()) return false;
    tables->types.resize(reader->Read<u8>());
    for (TypeLists& race : tables->types)
        for (u32 profession = 0; profession < CHAR_PROFESSIONS; ++profession)
            for (u32 type = 0; type < CPS_TYPES; ++type) {
                const u32 count = reader->Read<u16>();
                race.count[profession][type] = static_cast<u16>(count);
                // Taken before the ids are pushed: if the first list holds 3 ids, it starts at 0
                // and the next one at 3.
                race.offset[profession][type] = static_cast<u32>(tables->ids.size());
                // Checked before reading, so a damaged count cannot fill the pool with ids that
                // are not there.
                if (count * sizeof(u16) > reader->Left()) return reader->Fail();
                for (u32 i = 0; i < count; ++i)
                    tables->ids.push_back(reader->Read<u16>());
            }
    return reader->IsOk();
}

bool ReadItems(CByteReader* reader, Tables* tables) {
    while (reader->Left() >= sizeof(u32)) {
        CpsDataItem& item = tables->items.emplace_back();
        // Bits 0 to 10 say which file ids follow. A header whose low bits are 0x009 is followed by
        // two words, for file[0] and file[3], and the other files stay 0.
        item.header = reader->Read<u32>();
        for (u32 file = 0; file < CPS_DATA_FILES; ++file)
            if (item.header >> file & 1) item.file[file] = reader->Read<u32>();
    }
    return reader->IsOk();
}

// Lists name only composites that there are.
bool AreListsValid(const Tables& tables) {
    for (const u16 id : tables.ids)
        if (id >= tables.items.size()) return false;
    return true;
}

}  // namespace

bool CpsDataParse(std::span<const u8> data) {
    Tables& tables = State();
    tables = {};
    CByteReader reader(data);
    if (ReadTypeLists(&reader, &tables) && ReadItems(&reader, &tables) && AreListsValid(tables)) return true;
    tables = {};
    return false;
}

void CpsDataLoad(u32 fileId) {
    const HFile file = FileOpenId(fileId, FILE_OPEN_READ);
    if (!file) ASSERT_FAIL("Failed to open composite data file");
    const std::span<const u8> data = FileLock(file);
    const bool isValid = CpsDataParse(data);
    // The tables hold copies, so the file can be let go before the result is acted on; it is
    // closed by the time it may be deleted.
    FileUnlock(file, data.data());
    HandleClose(file);
    if (isValid) return;
    FileDeleteId({}, fileId);  // so that the next start fetches it again
    FileSetAutoWrite({}, true);
    ASSERT_FAIL("Failed to parse composite data file (corrupt)");
}

std::span<const u16> CpsDataGetTypeList(u32 type, u32 race, u32 profession) {
    ASSERT(profession < CHAR_PROFESSIONS);
    ASSERT(type < CPS_TYPES);
    const Tables& tables = State();
    if (race >= tables.types.size()) return {};
    if (!tables.types[race].count[profession][type]) {
        const u32 chapter = ConstCharGetProfessionChapter(profession);
        // Chapters count from 1, so chapter 3 leads to race 2; 0 or one beyond the table leads to
        // race 0. The list found there may be empty too.
        race = chapter && chapter <= tables.types.size() ? chapter - 1 : 0;
    }
    const TypeLists& lists = tables.types[race];
    return {tables.ids.data() + lists.offset[profession][type], lists.count[profession][type]};
}

const CpsDataItem& CpsDataGetItem(u32 id) {
    ASSERT(id != 0);
    ASSERT(id < State().items.size());
    return State().items[id];
}

std::span<const CpsDataItem> CpsDataGetItems() {
    return State().items;
}

bool CpsDataGetFileFlag(u32 file) {
    static constexpr bool s_fileFlags[] = {false, true, true, true, true, false, true, true, true, true, false};
    ASSERT(file < arrsize(s_fileFlags));
    return s_fileFlags[file];
}
