/*
 * Turns the preferences of one location, account or character, into a byte blob and puts such a
 * blob back into them. PrefBlobWrite takes the current values from the getters, and a CRecord
 * around each kind fills in the size once the content is written. PrefBlobRead first lifts an
 * older blob to the current form, one Convert per version, and then hands each record to the
 * reader for its tag. Nothing is stored before the conversion has succeeded. For values and
 * windows a map of keys says which entries follow, so writer and reader must walk it in the same
 * ascending order.
 */
#include <cmath>

#include "Base/BitIo.h"
#include "Base/ByteReader.h"
#include "Base/Str.h"
#include "Settings/PrefInternal.h"
#include "Text/ConstKey.h"

// The form in which servers keep preferences: a u16 version, then records {u8 tag, u16 bytes, content}. Maps have a
// bit for every key (PrefConst.cpp). Older builds left older versions, which are converted step by step.

namespace {

constexpr u32 VERSION_ACCT = 8;
// Convert sends character versions above 3 to ConvertChar4, so raising this number needs a new
// branch there. Account versions from 4 on pass through Convert unchanged.
constexpr u32 VERSION_CHAR = 5;

// Kept blobs contain these letters, so they must not change. PrefBlobWrite doesn't emit
// TAG_OLD_KEYS, but converted account blobs still carry it to PrefBlobRead.
enum ETag : u8 {
    TAG_FLAGS = 'f',     // u8 n, u8 known[n], u8 set[n]
    TAG_KEYS = 'K',      // u16 count, {u16 key, u16 command}[count]: those that aren't bound by default
    TAG_STRINGS = 's',   // of each string: u8 units with the terminator, u16 text[units]
    TAG_VALUES = 'v',    // u8 n, u8 keys[n]; then bits for each key: 2 for the size, 4 << size of the stored form
    TAG_WINDOWS = 'w',   // u8 n, u8 keys[n]; then a window for each key
    TAG_OLD_KEYS = 'k',  // u8 count, {u8 key, u8 command}[count]
};

// ---- Maps of keys ----

constexpr u32 MAP_BYTES = 32;  // of any map that is read; bytes beyond it have no keys yet

// A set of keys below 256, one bit each. Key 37 is bit 5 of byte 4 and raises used to 8 bytes.
// Read leaves used alone, so a map that was read isn't fit for Write.
struct KeyMap {
    u8 bytes[MAP_BYTES] = {};
    u32 used = 0;  // whole words of 32 bits

    void Set(u32 key) {
        bytes[key / 8] |= 1 << key % 8;
        used = std::max(used, (key / 32 + 1) * 4);
    }
    bool IsSet(u32 key) const { return bytes[key / 8] >> key % 8 & 1; }
    void Write(CByteWriter& writer) const { writer.WriteBytes({bytes, used}); }
    void Read(CByteReader& reader, u32 count) {
        // All count bytes are taken from the reader, even those that don't fit, so that it stands
        // behind the map afterwards. A shorter map leaves the remaining keys unset.
        const std::span<const u8> source = reader.Bytes(count);
        std::copy_n(source.begin(), std::min<std::size_t>(source.size(), MAP_BYTES), bytes);
    }
};

// Preferences by their key, or PREF_NONE where a key has none in this location.
constexpr u32 PREF_NONE = 0xFFFFFFFF;
constexpr u32 MAX_KEYS = MAP_BYTES * 8;

// The search ends at the first preference with this key, whatever its location. Keys must
// therefore be unique within a kind, across locations too, or the later preference is never found.
template <class GetInfo>
u32 FindKey(u32 location, u32 key, u32 count, GetInfo getInfo) {
    for (u32 pref = 0; pref < count; ++pref) {
        const auto& info = getInfo(pref);
        if (info.key == key) return info.location == location ? pref : PREF_NONE;
    }
    return PREF_NONE;
}

// ---- Windows ----
// An axis is a position and an extent, in one byte each or in two. The side it hangs on decides what they are.

constexpr u8 WINDOW_SHORT_X = 0x20;
constexpr u8 WINDOW_SHORT_Y = 0x40;
constexpr u8 WINDOW_MAXIMIZED = 0x80;

// One flag covers both numbers, so a wide extent also makes a small position take two bytes.
// WriteWindow sets the flag from the same IsShort that WriteAxis asks, which keeps the flag and
// the bytes in agreement.
struct Axis {
    i32 position, extent;
    bool IsShort() const { return extent <= 254 && std::abs(position) <= 126; }
};

// The clamp keeps positions within an i16. Infinities and NaN become 0, as lround has no defined
// result for them.
i32 ToUnits(f32 value) {
    return std::isfinite(value) ? static_cast<i32>(std::lround(std::clamp(value, -32768.0f, 32767.0f))) : 0;
}

// With the low side alone, 10 and 110 give position 10 and extent 100. With the high side alone
// the coordinates count from there, so 110 and 10 give the same pair. With both sides or neither
// the extent is the sum: 10 and 20 give 10 and 30. A negative extent becomes 0.
Axis EncodeAxis(bool isLow, bool isHigh, f32 p0, f32 p1) {
    const i32 a = ToUnits(p0), b = ToUnits(p1);
    const i32 extent = isLow == isHigh ? a + b : isLow ? b - a : a - b;
    return {isHigh && !isLow ? b : a, std::clamp(extent, 0, 0x7FFF)};
}

// The inverse of EncodeAxis, given the same two anchors: position 10 and extent 30 with both sides
// give 10 and 30 - 10 = 20. Fractions are lost in between, as the axis holds whole units.
void DecodeAxis(bool isLow, bool isHigh, const Axis& axis, f32* p0, f32* p1) {
    const f32 position = static_cast<f32>(axis.position), extent = static_cast<f32>(axis.extent);
    *p0 = isHigh && !isLow ? position + extent : position;
    *p1 = isLow == isHigh ? extent - position : isLow ? position + extent : position;
}

void WriteAxis(CByteWriter& writer, const Axis& axis) {
    if (axis.IsShort()) {
        writer.Write(static_cast<i8>(axis.position));
        writer.Write(static_cast<u8>(axis.extent));
    } else {
        writer.Write(static_cast<i16>(axis.position));
        writer.Write(static_cast<u16>(axis.extent));
    }
}

// The position comes before the extent, as WriteAxis puts them. Each read has its own statement,
// which fixes their order.
Axis ReadAxis(CByteReader& reader, bool isShort) {
    Axis axis;
    axis.position = isShort ? reader.Read<i8>() : reader.Read<i16>();
    axis.extent = isShort ? reader.Read<u8>() : reader.Read<u16>();
    return axis;
}

void WriteWindow(CByteWriter& writer, const PrefWindow& window) {
    const u32 flags = window.flags;
    const Axis x = EncodeAxis(flags & PREF_WINDOW_LEFT, flags & PREF_WINDOW_RIGHT, window.left, window.right);
    const Axis y = EncodeAxis(flags & PREF_WINDOW_TOP, flags & PREF_WINDOW_BOTTOM, window.top, window.bottom);
    // The anchors move down one bit over the place of PREF_WINDOW_DEFAULT, which makes room for
    // the short and maximized bits. Visible, left and top are 0xD and become 0x7, or 0x67 if both
    // axes are short.
    u32 packed = (flags & PREF_WINDOW_VISIBLE) | (flags >> 1 & 0x1E);
    if (x.IsShort()) packed |= WINDOW_SHORT_X;
    if (y.IsShort()) packed |= WINDOW_SHORT_Y;
    if (flags & PREF_WINDOW_MAXIMIZED) packed |= WINDOW_MAXIMIZED;
    writer.Write(static_cast<u8>(packed));
    WriteAxis(writer, x);
    WriteAxis(writer, y);
}

// Takes 5 to 9 bytes, depending on the short bits. Callers use it to step over a window as well,
// so it must consume exactly what WriteWindow wrote.
PrefWindow ReadWindow(CByteReader& reader) {
    const u32 packed = reader.Read<u8>();
    const Axis x = ReadAxis(reader, packed & WINDOW_SHORT_X);
    const Axis y = ReadAxis(reader, packed & WINDOW_SHORT_Y);
    PrefWindow window{(packed & PREF_WINDOW_VISIBLE) | (packed & 0x1E) << 1};
    if (packed & WINDOW_MAXIMIZED) window.flags |= PREF_WINDOW_MAXIMIZED;
    DecodeAxis(window.flags & PREF_WINDOW_LEFT, window.flags & PREF_WINDOW_RIGHT, x, &window.left, &window.right);
    DecodeAxis(window.flags & PREF_WINDOW_TOP, window.flags & PREF_WINDOW_BOTTOM, y, &window.top, &window.bottom);
    // The default has no bit of its own here. Nothing but a window that was never moved has neither anchors nor a size.
    constexpr u32 anchors = PREF_WINDOW_LEFT | PREF_WINDOW_TOP | PREF_WINDOW_RIGHT | PREF_WINDOW_BOTTOM;
    if (!(window.flags & anchors) && !x.extent && !y.extent) window.flags |= PREF_WINDOW_DEFAULT;
    return window;
}

// ---- Writing ----

class CRecord {
public:
    // Reserves the size, which isn't known yet. Declare the record before anything that writes its
    // content, so that its destructor runs last.
    CRecord(CByteWriter& writer, ETag tag) : m_writer(writer) {
        writer.Write(tag);
        m_start = writer.Position();
        writer.Write(u16{0});
    }
    // The size leaves out the tag and its own two bytes: with m_start at 3 and the end at 10, the
    // content has 5 bytes.
    ~CRecord() { m_writer.Overwrite(m_start, static_cast<u16>(m_writer.Position() - m_start - 2)); }

private:
    CByteWriter& m_writer;
    u32 m_start;
};

// Two maps tell a flag that is off from one that isn't in the blob: the reader clears the first
// and leaves the second alone.
void WriteFlags(CByteWriter& writer, u32 location) {
    const CRecord record(writer, TAG_FLAGS);
    KeyMap known, set;
    for (u32 pref = 0; pref < PREF_FLAGS; ++pref) {
        const PrefFlagInfo& info = PrefInfoFlag(pref);
        if (info.location != location) continue;
        known.Set(info.key);
        if (PrefGetFlag(pref)) set.Set(info.key);
    }
    // One count serves both maps. If the highest known key is 70 and the highest set one is 3,
    // both take 12 bytes.
    set.used = known.used;
    writer.Write(static_cast<u8>(known.used));
    known.Write(writer);
    set.Write(writer);
}

// Keys with their default binding are left out, and the reader keeps whatever binding they have at
// that time. The count is filled in after the loop.
void WriteKeys(CByteWriter& writer) {
    const CRecord record(writer, TAG_KEYS);
    const auto keys = PrefGetKeys(), defaults = ConstKeyGetDefaultBindings();
    const u32 countAt = writer.Position();
    writer.Write(u16{0});
    u16 count = 0;
    for (u32 key = 0; key < KEYS; ++key) {
        if (keys[key] == defaults[key]) continue;
        ASSERT(keys[key] <= 0xFFFF);
        writer.Write(static_cast<u16>(key));
        writer.Write(static_cast<u16>(keys[key]));
        ++count;
    }
    writer.Overwrite(countAt, count);
}

// Strings carry no key: the reader matches them by their order in the table within this location.
// A new string must therefore come behind the existing ones of its location.
void WriteStrings(CByteWriter& writer, u32 location) {
    const CRecord record(writer, TAG_STRINGS);
    for (u32 pref = 0; pref < PREF_STRINGS; ++pref) {
        if (PrefInfoString(pref).location != location) continue;
        const char16_t* text = PrefGetString(pref);
        const u32 chars = std::min(StrLen(text), 254u);  // the size has one byte
        writer.Write(static_cast<u8>(chars + 1));
        writer.WriteArray(std::span(text, chars));
        writer.Write(char16_t{0});
    }
}

void WriteValues(CByteWriter& writer, TArray<u8>& blob, u32 location) {
    const CRecord record(writer, TAG_VALUES);
    KeyMap keys;
    for (u32 pref = 0; pref < PREF_VALUES; ++pref)
        if (PrefInfoValue(pref).location == location) keys.Set(PrefInfoValue(pref).key);
    writer.Write(static_cast<u8>(keys.used));
    keys.Write(writer);
    CBitWriter bits(blob);
    // The bits go out by key, not by preference, because the reader finds the values by walking
    // the map. FindKey leads from the key back to the preference.
    for (u32 key = 0; key < MAX_KEYS; ++key) {
        if (!keys.IsSet(key)) continue;
        const u32 stored = PrefGetStoredForm(FindKey(location, key, PREF_VALUES, PrefInfoValue));
        // The reader takes the width from these two bits, not from the bounds. A stored 5 costs 2
        // + 4 bits; 200 is beyond 0x7F and costs 2 + 16.
        const u32 size = stored < 0x8 ? 0 : stored < 0x80 ? 1 : stored < 0x8000 ? 2 : 3;
        bits.Write(2, size);
        bits.Write(4 << size, stored);
    }
    // The last bits must be in the blob before the record's destructor measures it.
    bits.Flush();
}

// Windows in their default place are left out, so reading the blob doesn't touch them.
void WriteWindows(CByteWriter& writer, u32 location) {
    const CRecord record(writer, TAG_WINDOWS);
    KeyMap keys;
    for (u32 pref = 0; pref < PREF_WINDOWS; ++pref) {
        const PrefWindowInfo info = PrefInfoWindow(pref);
        if (info.location == location && !PrefIsWindowDefault(pref)) keys.Set(info.key);
    }
    writer.Write(static_cast<u8>(keys.used));
    keys.Write(writer);
    for (u32 key = 0; key < MAX_KEYS; ++key)
        if (keys.IsSet(key)) WriteWindow(writer, PrefGetWindow(FindKey(location, key, PREF_WINDOWS, PrefInfoWindow)));
}

// ---- Reading ----

void ReadFlags(CByteReader& reader, u32 location) {
    const u32 count = reader.Read<u8>();
    KeyMap known, set;
    known.Read(reader, count);
    set.Read(reader, count);
    // Both maps must be whole. With a cut second map, flags that are on would be read as off.
    if (!reader.IsOk()) return;
    for (u32 pref = 0; pref < PREF_FLAGS; ++pref) {
        const PrefFlagInfo& info = PrefInfoFlag(pref);
        if (info.location == location && known.IsSet(info.key)) PrefStoreFlag(pref, set.IsSet(info.key));
    }
}

template <class Count, class Number>
void ReadKeys(CByteReader& reader, u32 location) {
    // Starts from the present bindings, since the record lists differences and the whole table is
    // stored at once.
    u32 keys[KEYS];
    std::copy_n(PrefGetKeys().data(), KEYS, keys);
    for (u32 count = reader.Read<Count>(); count; --count) {
        const u32 key = reader.Read<Number>();
        const u32 command = reader.Read<Number>();
        // The count may promise more pairs than the record has. Those read before the end still
        // take effect.
        if (!reader.IsOk()) break;
        // A later build may have more keys and commands.
        const bool isKnown = command < KEYS || (command >= CONST_KEY_FIRST && command < CONST_KEY_END);
        if (key < KEYS && isKnown) keys[key] = command;
    }
    if (location == PREF_LOCATION_ACCT) PrefStoreKeys(keys);
}

void ReadStrings(CByteReader& reader, u32 location) {
    for (u32 pref = 0; pref < PREF_STRINGS; ++pref) {
        if (PrefInfoString(pref).location != location) continue;
        char16_t text[256] = {};
        // The number includes the terminator: 1 is an empty text, which is stored, and 0 means no
        // text, which leaves the preference alone. At most 255 units are read, so the last of the
        // 256 stays zero.
        const u32 chars = reader.Read<u8>();
        if (reader.ReadTo(text, chars * sizeof *text) && chars) PrefStoreString(pref, text);
    }
}

void ReadValues(CByteReader& reader, u32 location) {
    KeyMap keys;
    // Keys beyond the map's 32 bytes can be ignored without losing the place, because their values
    // lie behind those of all lower keys.
    keys.Read(reader, reader.Read<u8>());
    CBitReader bits(reader.Rest());
    for (u32 key = 0; key < MAX_KEYS; ++key) {
        if (!keys.IsSet(key)) continue;
        // The value is read before its key is looked up. An unknown key must still use up its
        // bits, or all values behind it would be misread.
        const u32 stored = bits.Read(4u << bits.Read(2));
        if (bits.IsPastEnd()) return;
        const u32 pref = FindKey(location, key, PREF_VALUES, PrefInfoValue);
        if (pref != PREF_NONE) PrefSetStoredForm(pref, stored);
    }
}

void ReadWindows(CByteReader& reader, u32 location) {
    KeyMap keys;
    keys.Read(reader, reader.Read<u8>());
    for (u32 key = 0; key < MAX_KEYS; ++key) {
        if (!keys.IsSet(key)) continue;
        // Read even if the key turns out to be unknown, because the next window begins where this
        // one ends.
        const PrefWindow window = ReadWindow(reader);
        if (!reader.IsOk()) return;
        const u32 pref = FindKey(location, key, PREF_WINDOWS, PrefInfoWindow);
        if (pref != PREF_NONE) PrefStoreWindow(pref, window);
    }
}

// ---- Older versions ----

// Each copies a blob's records into the form of the next version. False for what it doesn't know.
using Converter = bool (*)(u8 tag, CByteReader& reader, CByteWriter& writer);

void Copy(CByteReader& reader, CByteWriter& writer, u32 bytes) {
    writer.WriteBytes(reader.Bytes(bytes));
}

// These records have no size yet, so an unknown tag can't be stepped over. False makes
// PrefBlobRead give up the whole blob.
bool CopyOldKeys(u8 tag, CByteReader& reader, CByteWriter& writer) {
    if (tag != TAG_OLD_KEYS) return false;
    const u8 count = reader.Read<u8>();
    writer.Write(tag);
    writer.Write(count);
    Copy(reader, writer, count * 2);
    return true;
}

bool ConvertAcct1(u8 tag, CByteReader& reader, CByteWriter& writer) {
    if (tag != TAG_FLAGS) return CopyOldKeys(tag, reader, writer);
    const u16 old = reader.Read<u16>();
    writer.Write(tag);
    writer.Write(u16{0x78});
    // The new form adds a map of known flags, here bits 3 to 6. Bits 3 to 5 keep their meaning and
    // bit 6 is inverted: 0x08 becomes 0x48, and 0x50 becomes 0x10.
    writer.Write(static_cast<u16>((old & 0x38) | (~old & 0x40)));
    return true;
}

// Puts the map length in front of the flags; the two u16 maps themselves stay as they are.
bool ConvertAcct2(u8 tag, CByteReader& reader, CByteWriter& writer) {
    if (tag != TAG_FLAGS) return CopyOldKeys(tag, reader, writer);
    writer.Write(tag);
    writer.Write(u8{2});
    Copy(reader, writer, 4);
    return true;
}

// Gives each record its size. The tag is written before it is checked, which does no harm because
// Convert drops the output on false.
bool ConvertAcct3(u8 tag, CByteReader& reader, CByteWriter& writer) {
    const CRecord record(writer, static_cast<ETag>(tag));
    const u8 count = reader.Read<u8>();
    writer.Write(count);
    if (tag != TAG_WINDOWS) {
        // Flags, old keys and strings all have two bytes per count: two maps, pairs of bytes, or
        // UTF-16 units.
        Copy(reader, writer, count * 2);
        return tag == TAG_FLAGS || tag == TAG_OLD_KEYS || tag == TAG_STRINGS;
    }
    const std::span<const u8> keys = reader.Bytes(count);
    writer.WriteBytes(keys);
    for (u32 key = 0; key < keys.size() * 8; ++key) {
        if (!(keys[key / 8] >> key % 8 & 1)) continue;
        PrefWindow window = ReadWindow(reader);
        if (key >= 44 && key <= 72) window.flags &= ~PREF_WINDOW_VISIBLE;
        WriteWindow(writer, window);
    }
    return true;
}

// The old form lists just the flags that are on, so the same bits serve as the known and the set
// map.
bool ConvertChar3(u8 tag, CByteReader& reader, CByteWriter& writer) {
    if (tag != TAG_FLAGS) return CopyOldKeys(tag, reader, writer);
    const u16 known = reader.Read<u16>();
    writer.Write(tag);
    writer.Write(known);
    writer.Write(known);
    return true;
}

// Carries over the flags alone. Old keys and windows are read past and dropped, as the character's
// blob no longer takes them from here.
bool ConvertChar4(u8 tag, CByteReader& reader, CByteWriter& writer) {
    if (tag == TAG_FLAGS) {
        const CRecord record(writer, TAG_FLAGS);
        writer.Write(u8{2});
        Copy(reader, writer, 4);
        return true;
    }
    const u8 count = reader.Read<u8>();
    if (tag == TAG_OLD_KEYS) return reader.Skip(count * 2);
    if (tag != TAG_WINDOWS) return false;
    // Windows differ in length, so the way past them is to read one for each bit in the map.
    for (const u8 keys : reader.Bytes(count))
        for (i32 windows = std::popcount(keys); windows; --windows)
            ReadWindow(reader);
    return true;
}

// The first step of the character's has no records: {u8 flags, {u8 key, u8 command}...}.
void ConvertChar2(CByteReader& reader, CByteWriter& writer) {
    const u16 flags = reader.Read<u8>() & 7;
    writer.Write(TAG_FLAGS);
    // The three flags move to keys 3 to 5: 5 becomes 0x28.
    writer.Write(static_cast<u16>(flags << 3));
    // The pairs have no count of their own and fill the rest of the blob; the new count has one
    // byte.
    const u32 pairs = std::min(reader.Left() / 2, 0xFFu);
    if (!pairs) return;
    writer.Write(TAG_OLD_KEYS);
    writer.Write(static_cast<u8>(pairs));
    Copy(reader, writer, pairs * 2);
}

// Takes the records of one version and leaves those of the next.
bool Convert(u32 location, u32 version, TArray<u8>& records) {
    // The reader looks into records while the writer fills a second array. They may change places
    // only when all is copied.
    TArray<u8> converted;
    CByteReader reader(records.Span());
    CByteWriter writer(converted);
    if (location == PREF_LOCATION_ACCT) {
        if (version >= 4) return true;  // only the number changed
        static constexpr Converter s_steps[] = {ConvertAcct1, ConvertAcct2, ConvertAcct3};
        while (!reader.IsAtEnd())
            if (!s_steps[version - 1](reader.Read<u8>(), reader, writer)) return false;
    } else if (version == 2) {
        ConvertChar2(reader, writer);
    } else {
        // Version 1 of the character's has no conversion, so such a blob is ignored.
        if (version < 2) return false;
        while (!reader.IsAtEnd())
            if (!(version == 3 ? ConvertChar3 : ConvertChar4)(reader.Read<u8>(), reader, writer)) return false;
    }
    records.Swap(converted);
    // A blob of an old form that ends too early is dropped as a whole, whereas a cut record of the
    // current form still gives what it has.
    return reader.IsOk();
}

// Windows that have looked different since that version.
void ResetChangedWindows(u32 version) {
    static constexpr struct { u32 version, window; } s_rows[] = {{4, 19}, {4, 59}, {5, 7}, {6, 76}, {7, 58}};
    for (const auto& row : s_rows)
        if (row.version == version) PrefStoreWindow(row.window, PrefGetDefaultWindow(row.window));
}

}  // namespace

void PrefBlobWrite(u32 location, TArray<u8>& blob) {
    ASSERT(location == PREF_LOCATION_ACCT || location == PREF_LOCATION_CHAR);
    CByteWriter writer(blob);
    writer.Write(static_cast<u16>(location == PREF_LOCATION_ACCT ? VERSION_ACCT : VERSION_CHAR));
    WriteFlags(writer, location);
    if (location == PREF_LOCATION_ACCT) WriteKeys(writer);
    WriteStrings(writer, location);
    WriteValues(writer, blob, location);
    WriteWindows(writer, location);
}

// Version 0 and versions newer than this build are ignored and change nothing. An account blob of
// version 2 runs through ConvertAcct2 and ConvertAcct3, then through four steps that leave it as
// it is.
void PrefBlobRead(u32 location, std::span<const u8> blob) {
    CByteReader header(blob);
    const u32 version = header.Read<u16>();
    const u32 current = location == PREF_LOCATION_ACCT ? VERSION_ACCT : VERSION_CHAR;
    if (!version || version > current) return;
    TArray<u8> records;
    records.Append(header.Rest());
    for (u32 step = version; step < current; ++step)
        if (!Convert(location, step, records)) return;

    CByteReader reader(records.Span());
    while (!reader.IsAtEnd()) {
        const u8 tag = reader.Read<u8>();
        const u32 bytes = reader.Read<u16>();
        // A reader of its own confines damage to the record: the next one starts where the size
        // says, however much was used. Unknown tags are passed over in the same way.
        CByteReader record = reader.Part(std::min(bytes, reader.Left()));  // of a cut record what there is
        switch (tag) {
            case TAG_FLAGS:
                ReadFlags(record, location);
                break;
            case TAG_KEYS:
                ReadKeys<u16, u16>(record, location);
                break;
            case TAG_OLD_KEYS:
                ReadKeys<u8, u8>(record, location);
                break;
            case TAG_STRINGS:
                ReadStrings(record, location);
                break;
            case TAG_VALUES:
                ReadValues(record, location);
                break;
            case TAG_WINDOWS:
                ReadWindows(record, location);
                break;
        }
    }
    // This has to follow the records, which would otherwise overwrite the defaults. It needs the
    // version the blob came with, not the one it was converted to.
    if (location == PREF_LOCATION_ACCT) ResetChangedWindows(version);
}
