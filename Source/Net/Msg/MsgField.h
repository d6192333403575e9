#pragma once
#include <span>

#include "Base/File.h"
#include "Text/ConstChar.h"
#include "Text/ConstMission.h"
#include "Text/ConstSkill.h"

// What a message is made of. Each networked module describes its messages in one header ending in Wire.h, which the
// client and the realm share:
//
//   struct AgentTurn {  // one record for each message, with its list of fields
//       static constexpr MsgField FIELDS[] = {37, MSG_U32, MSG_ANGLE, MSG_U8};  // the id comes first
//       u32 id = FIELDS[0];
//       u32 agent;
//       f32 angle;
//       u32 kind;
//   };
//
// In a record every field begins at a multiple of 4 bytes, and every integer has 32 bits:
//
//   MSG_U8, MSG_U16, MSG_U32   u32 value; only the named width travels
//   MSG_F32, MSG_ANGLE         f32 value
//   MSG_SECONDS                f32 value from 0 on
//   MSG_TIME_LEFT              f32 value, which may be infinite: never
//   MSG_PLACE, MSG_VECTOR      f32 value[2], value[3]
//   MSG_POINT                  f32 value[2], which may be infinite: no place
//   MsgText(20)                char16_t text[20], which includes the terminator
//   MsgCoded(20)               the same, with a coded text (Base/CodedText.h) or nothing
//   MsgBlock(64)               u32 bytes; u8 data[64]
//   MsgList(16)                u32 count; u32 items[16]
//   MSG_KEY                    u8 key[16]
//
// Fields say what their values mean, so that no handler has to ask:
//
//   MsgBelow(46)               an integer below 46; MsgBelow(46, MSG_U8) travels as one byte
//   MSG_FILE, MSG_SKILL ...    what is named most often; 0 is none
//   MSG_NEEDED | MSG_FILE      0 won't do; neither does an empty text
//   MsgList(16, MSG_FILE)      each of its items is one
//
// A received record holds what its fields allow and nothing else: counts are in range, texts end, the unused rest of
// a text, block or list is 0, and numbers can be reckoned with (below MSG_NUMBER_END, never a NaN). One with a value
// that can't be is dropped, the log names the field, and the connection goes on. What only the state of the game can
// tell (is this agent there?) is for the handler to check.

// Bits 0-3 the type, bit 4 MSG_NEEDED for all but numbers, 4-7 the components less 1 of those, 8-31 the bytes or the
// greatest count, 32 and up what an integer has to be below (0: anything).
using MsgField = u64;

enum EMsgFieldType : u32 {
    MSG_TYPE_SCALAR = 1,
    MSG_TYPE_SPACE = 2,  // a number, or infinite
    MSG_TYPE_SECONDS = 3,
    MSG_TYPE_INTEGER = 4,
    MSG_TYPE_TEXT = 5,
    MSG_TYPE_BLOCK = 6,
    MSG_TYPE_LIST = 7,
    MSG_TYPE_KEY = 8,
    MSG_TYPE_CODED = 9,
};

constexpr f32 MSG_NUMBER_END = 1e9f;  // so that their squares and products are finite, too

constexpr MsgField MSG_U8 = 0x104;
constexpr MsgField MSG_U16 = 0x204;
constexpr MsgField MSG_U32 = 0x404;
constexpr MsgField MSG_F32 = MSG_TYPE_SCALAR;
constexpr MsgField MSG_ANGLE = MSG_TYPE_SCALAR;
constexpr MsgField MSG_SECONDS = MSG_TYPE_SECONDS;
constexpr MsgField MSG_TIME_LEFT = MSG_TYPE_SPACE;
constexpr MsgField MSG_PLACE = MSG_TYPE_SCALAR | 0x10;
constexpr MsgField MSG_VECTOR = MSG_TYPE_SCALAR | 0x20;
constexpr MsgField MSG_POINT = MSG_TYPE_SPACE | 0x10;
constexpr MsgField MSG_KEY = MSG_TYPE_KEY;
constexpr MsgField MSG_NEEDED = 0x10;
constexpr MsgField MsgBelow(u32 end, MsgField integer = MSG_U32) {
    return integer | u64{end} << 32;
}
constexpr MsgField MsgText(u32 chars) {
    return MSG_TYPE_TEXT | chars << 8;
}
constexpr MsgField MsgCoded(u32 chars) {
    return MSG_TYPE_CODED | chars << 8;
}
constexpr MsgField MsgBlock(u32 bytes) {
    return MSG_TYPE_BLOCK | bytes << 8;
}
constexpr MsgField MsgList(u32 count, MsgField item = MSG_U32) {
    return MSG_TYPE_LIST | count << 8 | (item & ~u64{0xFFFFFF0F});
}

// ---- What is named most often ----
constexpr MsgField MSG_FILE = MsgBelow(FILE_ID_RESERVED_BIT);
constexpr MsgField MSG_TEXT_ID = MsgBelow(TEXT_NONE + 1);
constexpr MsgField MSG_SKILL = MsgBelow(SKILLS);
constexpr MsgField MSG_MAP = MsgBelow(MISSIONS + 1);               // MISSIONS: none
constexpr MsgField MSG_MAP_U16 = MsgBelow(MISSIONS + 1, MSG_U16);  // the same
constexpr MsgField MSG_PROFESSION = MsgBelow(CHAR_PROFESSIONS);
constexpr MsgField MSG_AGENT = MSG_NEEDED | MsgBelow(0xFFFF);  // an agent's id
constexpr MsgField MSG_AGENT_OR_0 = MsgBelow(0xFFFF);
constexpr MsgField MSG_PLAYER = MsgBelow(0xFFFF);  // a player's number

constexpr u32 MSG_RECORD_MAX_BYTES = 40 << 10;

constexpr EMsgFieldType MsgFieldType(MsgField field) {
    return static_cast<EMsgFieldType>(field & 0xF);
}
constexpr u32 MsgFieldSize(MsgField field) {  // of an integer in bytes, else the greatest count
    return static_cast<u32>(field) >> 8;
}
constexpr u32 MsgFieldComponents(MsgField field) {  // of a number
    return (static_cast<u32>(field) >> 4 & 0xF) + 1;
}
constexpr u32 MsgFieldEnd(MsgField field) {  // what its integers are below; 0: they may be anything
    return static_cast<u32>(field >> 32);
}

// The size of a message's record.
constexpr u32 MsgGetRecordBytes(std::span<const MsgField> fields) {
    u32 bytes = sizeof(u32);
    for (const MsgField field : fields.subspan(1)) {
        switch (MsgFieldType(field)) {
            case MSG_TYPE_SCALAR:
            case MSG_TYPE_SPACE:
            case MSG_TYPE_SECONDS:
                bytes += 4 * MsgFieldComponents(field);
                break;
            case MSG_TYPE_INTEGER:
                bytes += 4;
                break;
            case MSG_TYPE_TEXT:
            case MSG_TYPE_CODED:
                bytes += (2 * MsgFieldSize(field) + 3) & ~3u;
                break;
            case MSG_TYPE_BLOCK:
                bytes += 4 + ((MsgFieldSize(field) + 3) & ~3u);
                break;
            case MSG_TYPE_LIST:
                bytes += 4 + 4 * MsgFieldSize(field);
                break;
            case MSG_TYPE_KEY:
                bytes += 16;
                break;
        }
    }
    return bytes;
}

// A text of odd length right before another one: the compiler would leave no gap, the record has one.
constexpr bool MsgHasHiddenGap(std::span<const MsgField> fields) {
    const auto isText = [](MsgField field) {
        return MsgFieldType(field) == MSG_TYPE_TEXT || MsgFieldType(field) == MSG_TYPE_CODED;
    };
    for (std::size_t i = 1; i + 1 < fields.size(); ++i) {
        const bool isOdd = (isText(fields[i]) && MsgFieldSize(fields[i]) % 2) ||
                           (MsgFieldType(fields[i]) == MSG_TYPE_BLOCK && MsgFieldSize(fields[i]) % 4);
        if (isOdd && (isText(fields[i + 1]) || MsgFieldType(fields[i + 1]) == MSG_TYPE_KEY)) return true;
    }
    return false;
}

template <class Record>
constexpr void MsgCheckRecord() {
    static_assert(sizeof(Record) == MsgGetRecordBytes(Record::FIELDS), "the record doesn't hold what its fields say");
    static_assert(sizeof(Record) <= MSG_RECORD_MAX_BYTES);
    static_assert(!MsgHasHiddenGap(Record::FIELDS), "give the text or block in front of a text an even length");
}
