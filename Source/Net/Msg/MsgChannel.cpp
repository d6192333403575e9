/*
 * Turns records in memory into the shorter bytes of a message and back, guided by the message's
 * list of fields. Register fills two tables indexed by id. Encode finds the definition by the
 * record's first word and writes field after field; Dispatch reads the id, decodes into a record
 * on the stack, checks the values and calls the handler. Both walk the record by the same sizes,
 * so EncodeField and DecodeField must change together.
 */
#include "Net/Msg/MsgChannel.h"

#include <algorithm>
#include <cmath>

#include "Base/ByteReader.h"
#include "Base/CodedText.h"
#include "Base/Log.h"

constexpr u32 MAX_IDS = 1024;

// ---- Fields ----

static void EncodeField(CByteWriter& wire, MsgField field, CByteReader& record) {
    // What the size counts depends on the type: bytes for an integer or a block, characters with
    // the terminator for text, items for a list.
    const u32 size = MsgFieldSize(field);
    switch (MsgFieldType(field)) {
        case MSG_TYPE_SCALAR:
        case MSG_TYPE_SPACE:
        case MSG_TYPE_SECONDS:
            wire.WriteBytes(record.Bytes(4 * MsgFieldComponents(field)));
            break;
        case MSG_TYPE_INTEGER:
            // An integer fills 4 bytes in the record whatever its size. The low bytes come first,
            // so 300 with size 2 goes out as 2C 01.
            wire.WriteBytes(record.Bytes(4).first(size));
            break;
        case MSG_TYPE_TEXT:
        case MSG_TYPE_CODED: {
            // In the record text takes its full size in whole words: size 5 is 10 bytes, rounded
            // up to 12. On the wire "abc" is a count of 3 and 6 bytes, without the terminator.
            const std::span<const u8> text = record.Bytes((2 * size + 3) & ~3u);
            const auto* const chars = reinterpret_cast<const char16_t*>(text.data());
            const auto count = static_cast<u16>(std::find(chars, chars + size, 0) - chars);
            ASSERT(count < size);
            wire.Write(count);
            wire.WriteBytes(text.first(2 * std::size_t{count}));
            break;
        }
        case MSG_TYPE_BLOCK:
        case MSG_TYPE_LIST: {
            const u32 elementBytes = MsgFieldType(field) == MSG_TYPE_LIST ? 4 : 1;
            const u32 count = record.Read<u32>();
            ASSERT(count <= size);
            wire.Write(static_cast<u16>(count));
            wire.WriteBytes(record.Bytes((elementBytes * size + 3) & ~3u).first(elementBytes * count));
            break;
        }
        case MSG_TYPE_KEY:
            wire.WriteBytes(record.Bytes(16));
            break;
    }
}

// Answers the place behind the field, or null when the bytes break its definition. A fault of the reader is left to the
// caller.
static u8* DecodeField(u8* record, MsgField field, CByteReader& wire) {
    const u32 size = MsgFieldSize(field);
    switch (MsgFieldType(field)) {
        case MSG_TYPE_SCALAR:
        case MSG_TYPE_SPACE:
        case MSG_TYPE_SECONDS:
            wire.ReadTo(record, 4 * MsgFieldComponents(field));
            return record + 4 * MsgFieldComponents(field);
        case MSG_TYPE_INTEGER:
            // Clears the high bytes that a short integer doesn't bring along.
            std::memset(record, 0, 4);
            wire.ReadTo(record, size);
            return record + 4;
        case MSG_TYPE_TEXT:
        case MSG_TYPE_CODED: {
            const u32 count = wire.Read<u16>();
            // Equal to the size is too long already, as the terminator needs a place. Checking
            // before the read keeps the characters within the field.
            if (count >= size) return nullptr;
            auto* const chars = reinterpret_cast<char16_t*>(record);
            wire.ReadTo(chars, 2 * count);
            // A zero among the counted characters would end the text early for the handler, though
            // EncodeField counts only up to the first one.
            if (wire.IsOk() && std::find(chars, chars + count, 0) != chars + count) return nullptr;
            const u32 bytes = (2 * size + 3) & ~3u;
            // Writes the terminator and clears the rest, as the record starts out with whatever
            // was on the stack. With size 5 and 3 characters these are bytes 6 to 11.
            std::memset(record + 2 * count, 0, bytes - 2 * count);
            return record + bytes;
        }
        case MSG_TYPE_BLOCK:
        case MSG_TYPE_LIST: {
            const u32 elementBytes = MsgFieldType(field) == MSG_TYPE_LIST ? 4 : 1;
            const u32 count = wire.Read<u16>();
            // Here the count may equal the size, since no terminator follows.
            if (count > size) return nullptr;
            std::memcpy(record, &count, sizeof count);
            record += sizeof count;
            const u32 bytes = (elementBytes * size + 3) & ~3u;
            wire.ReadTo(record, elementBytes * count);
            std::memset(record + elementBytes * count, 0, bytes - elementBytes * count);
            return record + bytes;
        }
        case MSG_TYPE_KEY:
            wire.ReadTo(record, 16);
            return record + 16;
    }
    return nullptr;
}

static bool IsNumberUsable(MsgField field, f32 value) {
    // Either infinity passes for MSG_TYPE_SPACE and for no other type.
    if (std::isinf(value)) return MsgFieldType(field) == MSG_TYPE_SPACE;
    const f32 least = MsgFieldType(field) == MSG_TYPE_SECONDS ? 0 : -MSG_NUMBER_END;
    return value >= least && value <= MSG_NUMBER_END;  // which a NaN is not
}

static bool IsIntegerUsable(MsgField field, u32 value) {
    const u32 end = MsgFieldEnd(field);
    // Zero is judged by MSG_NEEDED alone, anything else by the end, where 0 means no limit. With
    // an end of 10, 9 passes and 10 doesn't.
    return value ? !end || value < end : !(field & MSG_NEEDED);
}

// Whether the value is one that its field allows.
static bool IsUsable(MsgField field, const u8* record) {
    switch (MsgFieldType(field)) {
        case MSG_TYPE_SCALAR:
        case MSG_TYPE_SPACE:
        case MSG_TYPE_SECONDS: {
            const std::span numbers(reinterpret_cast<const f32*>(record), MsgFieldComponents(field));
            return std::ranges::all_of(numbers, [field](f32 value) { return IsNumberUsable(field, value); });
        }
        case MSG_TYPE_INTEGER:
            return IsIntegerUsable(field, *reinterpret_cast<const u32*>(record));
        case MSG_TYPE_TEXT:
        case MSG_TYPE_CODED: {
            const auto* const text = reinterpret_cast<const char16_t*>(record);
            // Empty text never reaches TextValidateCoded; it passes unless the field is needed.
            return *text ? MsgFieldType(field) == MSG_TYPE_TEXT || TextValidateCoded(text) : !(field & MSG_NEEDED);
        }
        case MSG_TYPE_LIST: {
            const auto* const list = reinterpret_cast<const u32*>(record);
            // The first word is the count, which DecodeField has held to the field's size. An
            // empty list passes.
            return std::ranges::all_of(std::span(list + 1, *list),
                                       [field](u32 item) { return IsIntegerUsable(field, item); });
        }
        case MSG_TYPE_BLOCK:
        case MSG_TYPE_KEY:
            break;
    }
    return true;
}

static void LogUnusable(const MsgDefinition& definition, u32 offset) {
    // Finds the first member that ends behind the offset, which needs the members in order of
    // their ends. With ends at 4, 8 and 20, offset 8 belongs to the third.
    const auto member = std::ranges::upper_bound(definition.members, offset, {}, &MsgMember::end);
    LogMsg(LOG_ERROR, "Message %u is dropped: its %s can't be that", static_cast<u32>(definition.fields[0]),
           member == definition.members.end() ? "data" : std::string(member->name).c_str());
}

// ---- Messages ----

void MsgEncode(TArray<u8>* out, std::span<const MsgField> fields, const void* record, u32 bytes) {
    ASSERT(bytes == MsgGetRecordBytes(fields));
    CByteReader reader({static_cast<const u8*>(record), bytes});
    CByteWriter wire(*out);
    wire.Write(static_cast<u16>(reader.Read<u32>()));
    // The first entry of the list is the id, which is written above: 4 bytes in the record, 2 on
    // the wire.
    for (const MsgField field : fields.subspan(1))
        EncodeField(wire, field, reader);
}

void CMsgChannel::Add(std::vector<MsgDefinition>& all, std::span<const MsgDefinition> added) {
    for (const MsgDefinition& definition : added) {
        const u32 id = definition.fields[0];
        ASSERT(id < MAX_IDS);
        // Ids skipped by this get definitions without fields, which Encode and Dispatch take for
        // unregistered.
        if (id >= all.size()) all.resize(id + 1);
        ASSERT(all[id].fields.empty());  // two modules use the same id
        all[id] = definition;
    }
}

void CMsgChannel::Register(std::span<const MsgDefinition> sends, std::span<const MsgDefinition> receives) {
    Add(m_sends, sends);
    Add(m_receives, receives);
}

void CMsgChannel::Encode(TArray<u8>* out, const void* record, u32 bytes) const {
    const u32 id = *static_cast<const u32*>(record);
    ASSERT(id < m_sends.size() && !m_sends[id].fields.empty());
    MsgEncode(out, m_sends[id].fields, record, bytes);
}

u32 CMsgChannel::Dispatch(std::span<const u8> bytes, void* user) const {
    CByteReader wire(bytes);
    const u32 id = wire.Read<u16>();
    if (!wire.IsOk()) return 0;
    if (id >= m_receives.size() || m_receives[id].fields.empty()) {
        LogMsg(LOG_ERROR, "Unknown message - msgId = %u", id);
        return MSG_FAULT;
    }
    const MsgDefinition& definition = m_receives[id];
    // Not cleared, so DecodeField has to write each field to its full padded length.
    alignas(8) u8 record[MSG_RECORD_MAX_BYTES];
    std::memcpy(record, &id, sizeof id);
    u8* at = record + sizeof id;
    // 0 can stand for none, because the first field begins at offset 4, behind the id.
    u32 unusable = 0;  // where the first value stands that can't be
    for (u32 i = 1; i < definition.fields.size(); ++i) {
        u8* const next = DecodeField(at, definition.fields[i], wire);
        // Has to come before the look at `next`: a count that was cut off may look wrong, too, and
        // the message is merely incomplete. The caller offers it again from its id when more has
        // come.
        if (!wire.IsOk()) return 0;
        if (!next) {
            LogMsg(LOG_ERROR, "Damaged message - msgId = %u", id);
            return MSG_FAULT;
        }
        // Goes on after a bad value, for the message's length is known only behind its last field.
        // So this message alone is dropped, and the next one can still be found.
        if (!unusable && !IsUsable(definition.fields[i], at)) unusable = static_cast<u32>(at - record);
        at = next;
    }
    if (unusable)
        LogUnusable(definition, unusable);
    else
        definition.handler(user, record);
    return wire.Position();
}

// ---- The client's channels ----

static CMsgChannel* GetChannels() {
    // Made at the first call, so that static initialisers of other modules can register before
    // anything here has been initialised.
    static CMsgChannel s_channels[MSG_CHANNELS];
    return s_channels;
}

void MsgChannelRegister(u32 channel, std::span<const MsgDefinition> sends, std::span<const MsgDefinition> receives) {
    ASSERT(channel < MSG_CHANNELS);
    GetChannels()[channel].Register(sends, receives);
}

const CMsgChannel& MsgChannelGet(u32 channel) {
    ASSERT(channel < MSG_CHANNELS);
    return GetChannels()[channel];
}
