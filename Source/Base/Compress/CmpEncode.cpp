/*
 * Turns the source into literals and matches and writes them block by block in Huffman codes.
 * Encode walks the source once and asks FindOld and FindWindow wherever it stops; InsertUpTo then
 * makes the passed positions known to later searches. Emit collects tokens and their frequencies
 * until WriteBlock writes the tables, which must come before the symbols, and starts counting
 * anew. The hash chains and the shift into the old source live on across blocks, as the decoder
 * keeps its output and its shift too.
 */
#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "Base/Compress/CmpDict.h"
#include "Base/Compress/CmpHuff.h"

// The search for matches: positions with the same first bytes form a chain, newest first, of which a
// limited number is tried. A match waits for one position, in case the next one has a longer match.

namespace {

// The hash covers exactly this many bytes, so the two change together. The header holds the number
// less 1 in 4 bits.
constexpr u32 MIN_LENGTH = 3;
constexpr u32 MIN_LENGTH_OLD = 6;
constexpr u32 LENGTH_RANGE = 255;
constexpr u32 WINDOW_HASH_BITS = 15;
constexpr u32 OLD_HASH_BITS = 18;
constexpr u32 NO_POSITION = 0xFFFFFFFF;

// Chains are tried for 255 candidates; after every 64 a match of a fair length is good enough.
constexpr u32 MAX_CANDIDATES = 255;
constexpr u32 CANDIDATE_ROUND = 64;
constexpr u32 GOOD_LENGTH = 9;
constexpr u32 GOOD_LENGTH_OLD = 12;

// A block ends when matches have become so frequent that its codes no longer suit.
constexpr u32 MATCHES_PER_BLOCK = 5120;

u32 HashWindow(const u8* at) {
    const u32 bytes = at[0] | at[1] << 8 | at[2] << 16;
    return bytes * 0x9E3779B1u >> (32 - WINDOW_HASH_BITS);
}
u32 HashOld(const u8* at) {
    u32 low;
    u16 high;
    std::memcpy(&low, at, sizeof low);
    std::memcpy(&high, at + sizeof low, sizeof high);
    return static_cast<u32>((u64{high} << 32 | low) * 0x9E3779B97F4A7C15u >> (64 - OLD_HASH_BITS));
}

// Counts equal bytes from the start, up to `limit`, which must stay inside both buffers. On a
// little-endian machine the lowest set bit of the XOR lies in the first byte that differs: bit 26
// means 26 / 8 = 3 equal bytes.
u32 CommonLength(const u8* a, const u8* b, u32 limit) {
    u32 length = 0;
    for (; length + 8 <= limit; length += 8) {
        u64 x, y;
        std::memcpy(&x, a + length, sizeof x);
        std::memcpy(&y, b + length, sizeof y);
        if (x != y) return length + static_cast<u32>(std::countr_zero(x ^ y)) / 8;
    }
    while (length < limit && a[length] == b[length])
        ++length;
    return length;
}

struct Match {
    u32 length = 0;
    u32 from = 0;  // position in the source, or in the old source
    bool old = false;
};

struct Token {
    u16 symbol;
    u16 lengthExtra;
    i32 distance;  // window: less 1; old source: offset from the place that is expected
};

class CDictEncoder {
public:
    CDictEncoder(std::span<u8> output, std::span<const u8> source, std::span<const u8> old);
    u32 Encode();

private:
    Match FindWindow(u32 at) const;
    Match FindOld(u32 at) const;
    void InsertUpTo(u32 end);
    void EmitLiteral(u8 literal) { Emit({literal, 0, 0}); }
    void EmitMatch(u32 at, const Match& match);
    void Emit(const Token& token);
    void WriteBlock();

    std::span<const u8> m_source;
    std::span<const u8> m_old;
    CCmpBitWriter m_writer;

    std::vector<u32> m_head, m_link;  // by hash, by position modulo the window
    u32 m_inserted = 0;
    std::vector<u32> m_oldHead, m_oldLink;
    i64 m_oldShift = 0;  // as in the decoder
    i64 m_lastOld = 0;

    std::vector<Token> m_tokens;
    u32 m_matches = 0;      // among them
    u32 m_matchesThen = 0;  // at the last look
    u32 m_symbolFreq[DICT_SYMBOLS_DELTA] = {};
    u32 m_distWindowFreq[DICT_DISTANCES] = {};
    u32 m_distDeltaFreq[DICT_DISTANCES_DELTA] = {};
};

// Empty window chains hold 0xFFFF7FFF: for `at` = 0 the difference in FindWindow wraps to 32769,
// just beyond the window, so the distance test also ends the chain. NO_POSITION would give 1 there
// and pass for a candidate.
CDictEncoder::CDictEncoder(std::span<u8> output, std::span<const u8> source, std::span<const u8> old)
    : m_source(source),
      m_old(old),
      m_writer(output),
      m_head(std::size_t{1} << WINDOW_HASH_BITS, NO_POSITION - DICT_WINDOW),
      m_link(std::min<std::size_t>(DICT_WINDOW, source.size())) {
    m_tokens.reserve(std::min<std::size_t>(4 * DICT_BLOCK_UNIT, source.size()));
    m_writer.Write(old.empty() ? DICT_MODE_WINDOW : DICT_MODE_DELTA, DICT_MODE_BITS);
    m_writer.Write(MIN_LENGTH - 1, 4);
    if (old.empty()) return;
    m_writer.Write(MIN_LENGTH_OLD - 1, 4);
    m_oldHead.resize(std::size_t{1} << OLD_HASH_BITS, NO_POSITION);
    m_oldLink.resize(old.size());
    for (u32 at = 0; at + MIN_LENGTH_OLD < old.size(); ++at) {
        u32& head = m_oldHead[HashOld(old.data() + at)];
        m_oldLink[at] = head;
        head = at;
    }
}

u32 CDictEncoder::Encode() {
    const u32 sourceBytes = static_cast<u32>(m_source.size());
    Match waiting;  // begins at the position before `at`
    for (u32 at = 0; at < sourceBytes;) {
        const Match old = FindOld(at);
        const Match window = FindWindow(at);
        const Match& found = window.length >= old.length ? window : old;
        // All before `at` has been emitted, except the byte at `at` - 1 while a match waits there.
        // Say 5 bytes wait at 10: if position 11 finds 5 or fewer, the match goes out and `at`
        // becomes 15; if it finds 6, byte 10 becomes a literal and the longer match waits.
        if (waiting.length && waiting.length >= found.length) {
            EmitMatch(at - 1, waiting);
            at += waiting.length - 1;
            waiting = {};
        } else {
            if (waiting.length) EmitLiteral(m_source[at - 1]);
            if (!found.length) EmitLiteral(m_source[at]);
            waiting = found;
            ++at;
        }
        InsertUpTo(at);
    }
    // No match can be waiting here: it has at least 3 bytes, and just one of them lies before
    // `at`.
    if (!m_tokens.empty()) WriteBlock();
    m_writer.Flush();
    return m_writer.Bytes();
}

// The last 3 positions are left out, since fewer than 3 bytes follow any later one and no match
// could use them. The max keeps a source under 3 bytes from wrapping.
void CDictEncoder::InsertUpTo(u32 end) {
    const u32 last = std::max(static_cast<u32>(m_source.size()), MIN_LENGTH) - MIN_LENGTH;
    for (; m_inserted < end && m_inserted < last; ++m_inserted) {
        u32& head = m_head[HashWindow(m_source.data() + m_inserted)];
        m_link[m_inserted % DICT_WINDOW] = head;
        head = m_inserted;
    }
}

Match CDictEncoder::FindWindow(u32 at) const {
    const u32 left = static_cast<u32>(m_source.size()) - at;
    if (left < MIN_LENGTH) return {};
    const u8* here = m_source.data() + at;
    const u32 longest = std::min(MIN_LENGTH + LENGTH_RANGE, left);
    Match best;
    u32 length = MIN_LENGTH - 1;
    u32 tried = 0;
    // Slots of m_link are reused every 32768 positions. That of `at` - 32768 is still intact,
    // because `at` itself goes in after the search, so the full window can be used.
    for (u32 from = m_head[HashWindow(here)]; at - from <= DICT_WINDOW; from = m_link[from % DICT_WINDOW]) {
        if (++tried > MAX_CANDIDATES || (tried % CANDIDATE_ROUND == 0 && length > GOOD_LENGTH)) break;
        const u8* there = m_source.data() + from;
        // Only a longer match is of use, and it must agree at this byte too. Of equal ones the
        // nearest stays.
        if (there[length] != here[length]) continue;
        const u32 common = CommonLength(there, here, longest);
        if (common <= length) continue;
        length = common;
        best = {length, from, false};
        if (length == longest) break;
    }
    return best;
}

Match CDictEncoder::FindOld(u32 at) const {
    const u32 left = static_cast<u32>(m_source.size()) - at;
    if (m_old.empty() || left < MIN_LENGTH_OLD) return {};
    const u8* here = m_source.data() + at;
    const u32 oldBytes = static_cast<u32>(m_old.size());
    const u32 longest = std::min(MIN_LENGTH_OLD + LENGTH_RANGE, left);
    Match best;
    u32 length = MIN_LENGTH_OLD - 1;
    u32 tried = 0;
    for (u32 from = m_oldHead[HashOld(here)]; from != NO_POSITION; from = m_oldLink[from]) {
        if (++tried > MAX_CANDIDATES || (tried % CANDIDATE_ROUND == 0 && length > GOOD_LENGTH_OLD)) break;
        // Unlike the window, the old source may end before the match does, so its size bounds this
        // look and the comparison.
        if (from + length >= oldBytes || m_old[from + length] != here[length]) continue;
        const u32 common = CommonLength(m_old.data() + from, here, std::min(longest, oldBytes - from));
        if (common <= length) continue;
        length = common;
        best = {length, from, true};
        if (length == longest) break;
    }
    return best;
}

void CDictEncoder::EmitMatch(u32 at, const Match& match) {
    const u32 range = match.length - (match.old ? MIN_LENGTH_OLD : MIN_LENGTH);
    static constexpr auto s_codeLength = [] {
        std::array<u8, LENGTH_RANGE + 1> codes{};
        // Later codes overwrite earlier ones, so each value gets the last code whose base it
        // reaches. A window match of 25 bytes is 22 above the shortest: code 13, base 20, extra 2.
        for (u32 code = 0; code < DICT_LENGTH_CODES; ++code)
            for (u32 i = DictLengthRange(code).base; i <= LENGTH_RANGE; ++i)
                codes[i] = static_cast<u8>(code);
        return codes;
    }();
    const u32 code = s_codeLength[range];
    Token token{static_cast<u16>((match.old ? DICT_FIRST_DELTA_MATCH : DICT_FIRST_WINDOW_MATCH) + code),
                static_cast<u16>(range - DictLengthRange(code).base), 0};
    if (match.old) {
        // The offset is taken before the shift moves, as OldMatch does; if the two sides moved it
        // differently, later matches would copy from the wrong place. With a shift of 20, a match
        // at 1000 from 1030 is coded as 10. If the previous old match began within 261 bytes of
        // 1030, the shift becomes 30.
        token.distance = static_cast<i32>(match.from - (at + m_oldShift));
        if (std::abs(match.from - m_lastOld) <= MIN_LENGTH_OLD + LENGTH_RANGE) m_oldShift = i64{match.from} - at;
        m_lastOld = match.from;
    } else {
        token.distance = static_cast<i32>(at - match.from - 1);
    }
    ++m_matches;
    Emit(token);
}

// Even symbols point forwards, odd ones backwards, and 0 counts as backwards: 10 becomes symbol
// 12, -10 symbol 13, 0 symbol 1.
static u32 OldDistanceSymbol(i32 offset) {
    return offset > 0 ? 2 * DictDistanceCode(static_cast<u32>(offset))
                      : 2 * DictDistanceCode(static_cast<u32>(-offset)) + 1;
}

void CDictEncoder::Emit(const Token& token) {
    m_tokens.push_back(token);
    ++m_symbolFreq[token.symbol];
    if (token.symbol >= DICT_FIRST_DELTA_MATCH)
        ++m_distDeltaFreq[OldDistanceSymbol(token.distance)];
    else if (token.symbol >= DICT_FIRST_WINDOW_MATCH)
        ++m_distWindowFreq[DictDistanceCode(static_cast<u32>(token.distance))];

    // Blocks end at whole units, as their size is counted in these. The sum below is the matches
    // so far plus those of the last unit, an estimate for one unit more: 2000, then 3600, give
    // 7200 - 2000 = 5200, and the block is written.
    if (m_tokens.size() % DICT_BLOCK_UNIT) return;
    if (m_tokens.size() == DICT_BLOCK_UNIT * DICT_BLOCK_UNITS || 2 * m_matches - m_matchesThen >= MATCHES_PER_BLOCK)
        WriteBlock();
    else
        m_matchesThen = m_matches;
}

void CDictEncoder::WriteBlock() {
    const bool delta = !m_old.empty();
    // Each constructor writes its table at once, so their order here is the one in which the
    // decoder must read them.
    const CHuffEncoder symbols(std::span<const u32>(m_symbolFreq, delta ? DICT_SYMBOLS_DELTA : DICT_SYMBOLS), m_writer);
    const CHuffEncoder distances(m_distWindowFreq, m_writer);
    std::optional<CHuffEncoder> oldDistances;
    if (delta) oldDistances.emplace(m_distDeltaFreq, m_writer);

    // 4096 tokens give 0, 4097 give 1. Only the last block may end within a unit; there the
    // decoder stops because its output is full.
    const u32 totalCode = (static_cast<u32>(m_tokens.size()) - 1) / DICT_BLOCK_UNIT;
    ASSERT(totalCode < 0x10);
    m_writer.Write(totalCode, 4);
    for (const Token& token : m_tokens) {
        symbols.WriteSymbol(m_writer, token.symbol);
        if (token.symbol < DICT_FIRST_WINDOW_MATCH) continue;
        const bool old = token.symbol >= DICT_FIRST_DELTA_MATCH;
        const u32 lengthCode = token.symbol - (old ? DICT_FIRST_DELTA_MATCH : DICT_FIRST_WINDOW_MATCH);
        m_writer.Write(token.lengthExtra, DictLengthRange(lengthCode).extraBits);
        const u32 value = static_cast<u32>(std::abs(token.distance));
        const DictRange range = DictDistanceRange(DictDistanceCode(value));
        if (old)
            oldDistances->WriteSymbol(m_writer, OldDistanceSymbol(token.distance));
        else
            distances.WriteSymbol(m_writer, DictDistanceCode(value));
        m_writer.Write(value - range.base, range.extraBits);
    }

    m_tokens.clear();
    m_matches = m_matchesThen = 0;
    std::ranges::fill(m_symbolFreq, 0);
    std::ranges::fill(m_distWindowFreq, 0);
    std::ranges::fill(m_distDeltaFreq, 0);
}

}  // namespace

u32 DictEncode(std::span<u8> output, std::span<const u8> source, std::span<const u8> oldSource) {
    return CDictEncoder(output, source, oldSource).Encode();
}
