#pragma once
#include <span>

#include "Base/Types.h"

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
//   MSG_POINT, MSG_VECTOR      f32 value[2], value[3]
//   MsgText(20)                char16_t text[20], which includes the terminator
//   MsgBlock(64)               u32 bytes; u8 data[64]
//   MsgList(16)                u32 count; u32 items[16]
//   MSG_KEY                    u8 key[16]
//
// A received record holds what its fields allow and nothing else: counts are in range, texts end, the unused rest of
// a text, block or list is 0, and no number is a NaN (infinity often stands for "no place"). What the values mean is
// for the handler to check.

using MsgField = u32;  // bits 0-3 the type, 4-7 the components less 1, 8 and up the bytes or the greatest count

enum EMsgFieldType : u32 {
    MSG_TYPE_SCALAR = 1,
    MSG_TYPE_SPACE = 2,  // places on the map and angles
    MSG_TYPE_INTEGER = 4,
    MSG_TYPE_TEXT = 5,
    MSG_TYPE_BLOCK = 6,
    MSG_TYPE_LIST = 7,
    MSG_TYPE_KEY = 8,
};

constexpr MsgField MSG_U8 = 0x104;
constexpr MsgField MSG_U16 = 0x204;
constexpr MsgField MSG_U32 = 0x404;
constexpr MsgField MSG_F32 = 0x1;
constexpr MsgField MSG_VECTOR = 0x21;
constexpr MsgField MSG_ANGLE = 0x2;
constexpr MsgField MSG_POINT = 0x12;
constexpr MsgField MSG_KEY = MSG_TYPE_KEY;
constexpr MsgField MsgText(u32 chars) {
    return MSG_TYPE_TEXT | chars << 8;
}
constexpr MsgField MsgBlock(u32 bytes) {
    return MSG_TYPE_BLOCK | bytes << 8;
}
constexpr MsgField MsgList(u32 count) {
    return MSG_TYPE_LIST | count << 8;
}

constexpr u32 MSG_RECORD_MAX_BYTES = 40 << 10;

constexpr EMsgFieldType MsgFieldType(MsgField field) {
    return static_cast<EMsgFieldType>(field & 0xF);
}
constexpr u32 MsgFieldSize(MsgField field) {  // of an integer in bytes, else the greatest count
    return field >> 8;
}
constexpr u32 MsgFieldComponents(MsgField field) {
    return (field >> 4 & 0xF) + 1;
}

// The size of a message's record.
constexpr u32 MsgGetRecordBytes(std::span<const MsgField> fields) {
    u32 bytes = sizeof(u32);
    for (const MsgField field : fields.subspan(1)) {
        switch (MsgFieldType(field)) {
            case MSG_TYPE_SCALAR:
            case MSG_TYPE_SPACE:
                bytes += 4 * MsgFieldComponents(field);
                break;
            case MSG_TYPE_INTEGER:
                bytes += 4;
                break;
            case MSG_TYPE_TEXT:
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
    for (std::size_t i = 1; i + 1 < fields.size(); ++i) {
        const auto type = MsgFieldType(fields[i]);
        const auto next = MsgFieldType(fields[i + 1]);
        const bool isOdd = (type == MSG_TYPE_TEXT && MsgFieldSize(fields[i]) % 2) ||
                           (type == MSG_TYPE_BLOCK && MsgFieldSize(fields[i]) % 4);
        if (isOdd && (next == MSG_TYPE_TEXT || next == MSG_TYPE_KEY)) return true;
    }
    return false;
}

template <class Record>
constexpr void MsgCheckRecord() {
    static_assert(sizeof(Record) == MsgGetRecordBytes(Record::FIELDS), "the record doesn't hold what its fields say");
    static_assert(sizeof(Record) <= MSG_RECORD_MAX_BYTES);
    static_assert(!MsgHasHiddenGap(Record::FIELDS), "give the text or block in front of a text an even length");
}
