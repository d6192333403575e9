/*
 * Runs the generators of people's models and textures, then gathers the file ids into records and
 * writes the table that ties them together. A record's place in m_records is its id; add puts that
 * id in the list of the record's type, and Write puts out the lists per race, profession and type,
 * followed by the records. The order of adding therefore fixes the ids, and the armour has to
 * start at COMPOSITE_ARMOR.
 */
#include "Base/ByteReader.h"
#include "Pack/Pack.h"
#include "Pack/People/People.h"
#include "Text/ConstChar.h"

// The data file of composites. All races and professions look alike, but for armour: each profession has records of
// its own that name the same files.

namespace {

constexpr u32 RACES = 3, TYPES = 20;
enum EType : u32 {
    TYPE_SKELETON = 1,
    TYPE_PRESENTED_SKELETON = 2,
    TYPE_BODY = 3,
    TYPE_EMBLEM = 9,
    TYPE_FACE = 10,
    TYPE_HAIR = 12,
    TYPE_ITEM = 14,
    TYPE_CROWN = 19
};

// Slots 0 to 4 belong to sex 0 and 5 to 9 to sex 1, so the skin of sex 1 is slot 8. A slot of 0
// means no file.
enum EFile : u32 { FILE_GEOMETRY = 0, FILE_COLOR = 1, FILE_DYE_MASK = 2, FILE_SKIN = 3, FILES_OF_SEX = 5, FILES = 11 };

struct Record {
    u32 type = 0, profession = 0;
    u32 files[FILES] = {};
};

class CComposites {
public:
    u16 Add(const Record& record) {
        m_records.push_back(record);
        return static_cast<u16>(m_records.size() - 1);
    }
    std::vector<u8> Write(const std::vector<u16> (&lists)[TYPES]) const;
    std::vector<Record> m_records = {{}};  // the first one stands for none
};

std::vector<u8> CComposites::Write(const std::vector<u16> (&lists)[TYPES]) const {
    TArray<u8> out;
    CByteWriter writer(out);
    writer.Write(static_cast<u8>(RACES));
    for (u32 race = 0; race < RACES; ++race)
        for (u32 profession = 0; profession < CHAR_PROFESSIONS; ++profession)
            for (u32 type = 0; type < TYPES; ++type) {
                // A copy, since the filter below would otherwise empty the list for the
                // professions that follow. Profession 0 gets no items, as armour records start at
                // profession 1.
                std::vector<u16> list = lists[type];
                if (type >= TYPE_ITEM)
                    std::erase_if(list, [&](u16 id) { return m_records[id].profession != profession; });
                writer.Write(static_cast<u16>(list.size()));
                writer.WriteArray<u16>(list);
            }
    for (const Record& record : m_records) {
        constexpr u32 PROFESSION_SHIFT = 18, TYPE_SHIFT = 22;
        // Bits 0 to 10 tell which files follow, in slot order, and the profession has to fit in
        // the four bits from 18. Type 14 for profession 2 with slots 0 to 2 and 5 to 7 gives
        // 0x38800E7.
        u32 header = record.type << TYPE_SHIFT | record.profession << PROFESSION_SHIFT;
        for (u32 i = 0; i < FILES; ++i)
            if (record.files[i]) header |= 1u << i;
        writer.Write(header);
        for (const u32 file : record.files)
            if (file) writer.Write(file);
    }
    return {out.begin(), out.end()};
}

}  // namespace

void PackPeople() {
    PackSkeletons();
    PackBodies();
    PackArmor();
    PackCapes();
    PackBeasts();
    PackSaltFace();

    CComposites composites;
    std::vector<u16> lists[TYPES];
    const auto add = [&](const Record& record) { lists[record.type].push_back(composites.Add(record)); };
    for (const u32 type : {TYPE_SKELETON, TYPE_PRESENTED_SKELETON}) {
        Record skeleton = {.type = type};
        for (u32 sex = 0; sex < 2; ++sex)
            skeleton.files[FILES_OF_SEX * sex + FILE_GEOMETRY] =
                type == TYPE_SKELETON ? GetSkeletonModel(sex) : GetPresentedSkeletonModel(sex);
        add(skeleton);
    }
    for (u32 part = 0; part < BODY_PARTS; ++part) {
        // Part types count up from 3, and 9 is the emblem, so there is room for six parts.
        Record record = {.type = TYPE_BODY + part};
        for (u32 sex = 0; sex < 2; ++sex) {
            u32* const files = record.files + FILES_OF_SEX * sex;
            files[FILE_GEOMETRY] = GetBodyModel(sex, part);
            files[FILE_COLOR] = GetBodyTexture(sex, part, PICTURE_COLOR);
            files[FILE_SKIN] = GetBodyTexture(sex, part, PICTURE_SKIN);
        }
        add(record);
    }
    for (u32 sex = 0; sex < 2; ++sex) {
        for (u32 i = 0; i < PEOPLE_FACES; ++i) {
            // The type falls as sex rises: sex 0 gets 11 and sex 1 gets 10, and hair does likewise
            // with 13 and 12. Only the slots of that sex are filled.
            Record face = {.type = TYPE_FACE + 1 - sex};
            u32* const files = face.files + FILES_OF_SEX * sex;
            files[FILE_GEOMETRY] = GetFaceModel(sex, i);
            files[FILE_COLOR] = GetFaceTexture(sex, i, PICTURE_COLOR);
            files[FILE_DYE_MASK] = GetFaceTexture(sex, i, PICTURE_DYE);
            files[FILE_SKIN] = GetFaceTexture(sex, i, PICTURE_SKIN);
            add(face);
        }
        for (u32 i = 0; i < PEOPLE_HAIR; ++i) {
            Record hair = {.type = TYPE_HAIR + 1 - sex};
            hair.files[FILES_OF_SEX * sex + FILE_GEOMETRY] = GetHairModel(sex, i);
            hair.files[FILES_OF_SEX * sex + FILE_COLOR] = GetHairTexture(sex, i);
            add(hair);
        }
    }
    add({.type = TYPE_EMBLEM, .files = {GetCapeModel(0), 0, 0, 0, 0, GetCapeModel(1)}});
    // Pads with empty records so that the first piece of armour gets the id COMPOSITE_ARMOR. The
    // loops below then give COMPOSITE_ARMOR + ((profession - 1) * ARMOR_SUITS + suit) *
    // ARMOR_PIECES + piece. The records before must not outnumber it, or resize would drop some
    // whose ids are already listed.
    composites.m_records.resize(COMPOSITE_ARMOR);
    for (u32 profession = 1; profession < CHAR_PROFESSIONS; ++profession)
        for (u32 suit = 0; suit < ARMOR_SUITS; ++suit)
            for (u32 piece = 0; piece < ARMOR_PIECES; ++piece) {
                Record record = {.type = TYPE_ITEM + piece, .profession = profession};
                const bool leavesHair = suit == SUIT_CLOTH || suit == SUIT_FEAST;  // a band
                // The type has to be settled before add, which picks the list by it. The id keeps
                // its place in the armour order.
                if (piece == ARMOR_HEAD && leavesHair) record.type = TYPE_CROWN;
                for (u32 sex = 0; sex < 2; ++sex) {
                    u32* const files = record.files + FILES_OF_SEX * sex;
                    files[FILE_GEOMETRY] = GetArmorModel(sex, suit, piece);
                    files[FILE_COLOR] = GetArmorTexture(sex, suit, piece, PICTURE_COLOR);
                    files[FILE_DYE_MASK] = GetArmorTexture(sex, suit, piece, PICTURE_DYE);
                }
                add(record);
            }
    PackStore(FILE_COMPOSITE_DATA, composites.Write(lists));
}
