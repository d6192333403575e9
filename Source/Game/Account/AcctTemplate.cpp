/*
 * Turns template data into short Base64 codes and back. The two Code functions each describe one
 * layout, and CTemplateCoder runs through it either writing or reading. Decode accepts a text only
 * if encoding the result gives the same text again. Encode returns a static buffer, one for each
 * kind of data, which Decode overwrites as well.
 */
#include "Game/Account/AcctTemplate.h"

#include <algorithm>

#include "Base/Base64.h"
#include "Base/BitIo.h"
#include "Base/Str.h"
#include "Game/Item/ItemCli.h"
#include "Text/ConstChar.h"
#include "Text/ConstSkill.h"

namespace {

constexpr u32 MAX_CODE_CHARS = 128;

// Reads or writes the fields of a code, so that both ways have one description.
class CTemplateCoder {
public:
    explicit CTemplateCoder(TArray<u8>* target) : m_writer(*target), m_isWriting(true) {}
    explicit CTemplateCoder(std::span<const u8> source) : m_writer(m_none), m_reader(source) {}

    // A number below `end`.
    void Field(u32 bits, u32 end, u32* value) {
        // Writing forces a value into its range: 40 with an end of 32 is stored as 31. Reading
        // keeps the bad value and marks the code as unsound.
        if (m_isWriting)
            m_writer.Write(bits, std::min(*value, end - 1));
        else
            *value = m_reader.Read(bits);
        if (*value >= end) m_isSound = false;
    }
    bool Finish() {
        if (m_isWriting) m_writer.Flush();
        // Writing always succeeds. Reading fails if a field was out of range or the bits ran out.
        return m_isWriting || (m_isSound && !m_reader.IsPastEnd());
    }

private:
    // Gives the writer a target while reading. It must stand before m_writer, as members are built
    // in this order.
    TArray<u8> m_none;
    CBitWriter m_writer;
    CBitReader m_reader{{}};
    bool m_isWriting = false;
    bool m_isSound = true;
};

bool Code(CTemplateCoder& coder, AccountTemplateDataSkill* data) {
    u32 type = ACCOUNT_TEMPLATE_TYPE_SKILL;
    // The end of 1 makes each type but 0 unsound.
    coder.Field(4, ACCOUNT_TEMPLATE_TYPE_SKILL + 1, &type);
    coder.Field(4, CHAR_PROFESSIONS, &data->profPrimary);
    coder.Field(4, CHAR_PROFESSIONS, &data->profSecondary);
    coder.Field(4, TEMPLATE_ATTRIBS + 1, &data->attribCount);
    // A count that is too large is noticed only in Finish, so the loop needs its own limit: 15
    // read from 4 bits still gives 12 turns.
    for (u32 i = 0; i < std::min(data->attribCount, TEMPLATE_ATTRIBS); ++i) {
        coder.Field(6, CHAR_ATTRIBS, &data->attrib[i]);
        coder.Field(5, 32, &data->attribValue[i]);
    }
    for (u32& skill : data->skill) {
        // SKILLS also means an empty place. Without this the limit in Field would write the last
        // skill instead.
        if (skill == SKILLS) skill = 0;
        coder.Field(12, SKILLS, &skill);
    }
    return coder.Finish();
}

bool Code(CTemplateCoder& coder, AccountTemplateDataEquip* data) {
    u32 type = ACCOUNT_TEMPLATE_TYPE_EQUIP;
    coder.Field(4, ACCOUNT_TEMPLATE_TYPES, &type);
    // Stops at once, since the fields that follow have another layout in the other type.
    if (type != ACCOUNT_TEMPLATE_TYPE_EQUIP) return false;
    coder.Field(3, ITEM_PVP_INFO_ENTRIES + 1, &data->count);
    for (AccountTemplateDataEquip::Entry& entry :
         std::span(data->entries).first(std::min(data->count, ITEM_PVP_INFO_ENTRIES))) {
        coder.Field(4, ITEM_EQUIP_SLOTS, &entry.equipSlot);
        coder.Field(9, ITEM_PVP_ITEM_COUNT, &entry.pvpItemIndex);
        coder.Field(2, arrsize(entry.unlockIds) + 1, &entry.unlockCount);
        for (u32 i = 0; i < std::min(entry.unlockCount, arrsize(entry.unlockIds)); ++i)
            coder.Field(9, ITEM_PVP_UNLOCK_COUNT, &entry.unlockIds[i]);
        coder.Field(4, 16, &entry.dye);
    }
    return coder.Finish();
}

// Takes a copy, because Code needs data that it may change.
template <class Data>
const char16_t* Encode(Data data) {
    TArray<u8> bytes;
    CTemplateCoder coder(&bytes);
    Code(coder, &data);
    char code[MAX_CODE_CHARS];
    static char16_t s_code[MAX_CODE_CHARS];
    std::copy_n(code, Base64Encode(bytes.Span(), arrsize(code), code), s_code);
    return s_code;
}

// Any text may be put before us. A code is one that we would write ourselves.
template <class Data>
bool Decode(const char16_t* text, Data* out) {
    const u32 chars = StrLen(text);
    if (!chars || chars >= MAX_CODE_CHARS) return false;
    char code[MAX_CODE_CHARS];
    // A '-' is read as '/'. Letters beyond ASCII become spaces, which no code holds; a plain cast
    // would turn U+0141 into a valid 'A'.
    for (u32 i = 0; i < chars; ++i)
        code[i] = text[i] == '-' ? '/' : text[i] < 0x80 ? static_cast<char>(text[i]) : ' ';
    u8 bytes[MAX_CODE_CHARS];
    const u32 count = Base64Decode({code, chars}, arrsize(bytes), bytes);
    CTemplateCoder coder(std::span<const u8>{bytes, count});
    Data data{};
    if (!Code(coder, &data)) return false;
    const char16_t* const again = Encode(data);
    // Turns down codes with anything extra, such as set bits behind the last field. `out` is
    // written only after this, so a failure leaves it alone.
    if (StrLen(again) != chars || !std::equal(code, code + chars, again)) return false;
    *out = data;
    return true;
}

template <class Data>
bool Decode(const char16_t* code, Data* data, u32* error) {
    const bool isCode = Decode(code, data);
    *error = isCode ? ACCOUNT_TEMPLATE_SUCCESS : ACCOUNT_TEMPLATE_BAD_CODE;
    return isCode;
}

}  // namespace

const char16_t* AccountCliTemplateEncodeSkills(const AccountTemplateDataSkill& data) {
    return Encode(data);
}

const char16_t* AccountCliTemplateEncodeEquip(const AccountTemplateDataEquip& data) {
    return Encode(data);
}

bool AccountCliTemplateDecodeSkills(const char16_t* code, AccountTemplateDataSkill* data, u32* error) {
    return Decode(code, data, error);
}

bool AccountCliTemplateDecodeEquip(const char16_t* code, AccountTemplateDataEquip* data, u32* error) {
    return Decode(code, data, error);
}

// At most one of the two can succeed, as both layouts begin with the type.
u32 AcctCliTemplateGetCodeType(const char16_t* code) {
    AccountTemplateDataSkill skills;
    if (Decode(code, &skills)) return ACCOUNT_TEMPLATE_TYPE_SKILL;
    AccountTemplateDataEquip equip;
    return Decode(code, &equip) ? ACCOUNT_TEMPLATE_TYPE_EQUIP : ACCOUNT_TEMPLATE_TYPES;
}

bool AccountCliTemplateUsesSecondary(const AccountTemplateDataSkill& data) {
    if (!data.profSecondary) return false;
    for (u32 i = 0; i < std::min(data.attribCount, TEMPLATE_ATTRIBS); ++i) {
        if (ConstAttribGetData(data.attrib[i]).profession == data.profSecondary) return true;
    }
    const auto isSecondary = [&](u32 skill) {
        // Data from elsewhere may hold SKILLS for an empty place, which must not reach the table.
        return skill && skill < SKILLS && ConstSkillGetData(skill).profession == data.profSecondary;
    };
    return std::any_of(std::begin(data.skill), std::end(data.skill), isSecondary);
}

void AccountCliTemplateDropUnusedSecondary(AccountTemplateDataSkill* data) {
    if (!AccountCliTemplateUsesSecondary(*data)) data->profSecondary = 0;
}
