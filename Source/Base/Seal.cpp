/*
 * Encrypts a message in place with ChaCha20 and makes a Poly1305 code over it, so that changed
 * content is refused on opening. The first batch of eight 64-byte blocks serves two ends: its
 * first block supplies the key of the code, and the other seven, followed by further batches, are
 * XORed onto the content. SealClose encrypts and then takes the code of the result; SealOpen
 * checks the code and decrypts only when it matches. A number must not be used twice with one key,
 * since both messages would get the same stream.
 */
#include "Base/Seal.h"

#include <algorithm>
#include <cstring>

#include "Base/Vector.h"

namespace {

// ---- ChaCha20 ----
// Eight blocks at a time, each in a lane of its own.

constexpr u32 LANES = 8;
constexpr u32 BLOCK_WORDS = 16;
typedef u32 Words __attribute__((vector_size(4 * LANES)));
using Blocks = u32[LANES][BLOCK_WORDS];

ALWAYS_INLINE void XorAndTurn(Words& words, const Words& other, u32 bits) {
    words ^= other;
    words = words << bits | words >> (32 - bits);
}

ALWAYS_INLINE void Mix(Words& a, Words& b, Words& c, Words& d) {
    a += b;
    XorAndTurn(d, a, 16);
    c += d;
    XorAndTurn(b, c, 12);
    a += b;
    XorAndTurn(d, a, 8);
    c += d;
    XorAndTurn(b, c, 7);
}

// Fills eight consecutive blocks, counted from `first`. The key takes words 4 to 11, the counter
// word 12 and the number words 14 and 15. The counter has 32 bits, so one message must stay below
// 2^32 blocks.
MULTIVERSION void MakeBlocks(Blocks& blocks, const SealKey& key, u64 number, u32 first) {
    u32 begin[BLOCK_WORDS] = {0x61707865, 0x3320646E, 0x79622D32, 0x6B206574};
    std::memcpy(begin + 4, key.data(), sizeof key);
    std::memcpy(begin + 14, &number, sizeof number);
    Words start[BLOCK_WORDS], x[BLOCK_WORDS];
    for (u32 i = 0; i < BLOCK_WORDS; ++i)
        start[i] = Words{} + begin[i];
    start[12] = Words{0, 1, 2, 3, 4, 5, 6, 7} + first;
    std::memcpy(x, start, sizeof x);
    for (u32 round = 0; round < 20; round += 2) {
        Mix(x[0], x[4], x[8], x[12]);
        Mix(x[1], x[5], x[9], x[13]);
        Mix(x[2], x[6], x[10], x[14]);
        Mix(x[3], x[7], x[11], x[15]);
        // The four calls before this mix the columns of the 4 by 4 words and these four the
        // diagonals, so one pass makes two rounds.
        Mix(x[0], x[5], x[10], x[15]);
        Mix(x[1], x[6], x[11], x[12]);
        Mix(x[2], x[7], x[8], x[13]);
        Mix(x[3], x[4], x[9], x[14]);
    }
    // Without adding the start, the mixing could be run backwards from a known block to the key.
    for (u32 i = 0; i < BLOCK_WORDS; ++i) {
        x[i] += start[i];
        for (u32 lane = 0; lane < LANES; ++lane)
            blocks[lane][i] = x[i][lane];
    }
}

// ---- Poly1305 ----

struct PolyKey {
    u64 factor[2], sum[2];
};

class CPoly {
public:
    // The masks keep both halves below 2^60, so that the sums in AddBlock don't overflow.
    explicit CPoly(const PolyKey& key)
        : m_r0(key.factor[0] & 0x0FFFFFFC0FFFFFFF),
          m_r1(key.factor[1] & 0x0FFFFFFC0FFFFFFC),
          m_sum{key.sum[0], key.sum[1]} {}

    void Add(std::span<const u8> data) {  // and zeros behind it up to whole blocks
        for (; data.size() >= sizeof(Block); data = data.subspan(sizeof(Block)))
            AddBlock(data.data());
        // An empty head or content adds no block at all; 20 bytes add two, the second with 12
        // zeros.
        if (data.empty()) return;
        u8 last[sizeof(Block)] = {};
        std::memcpy(last, data.data(), data.size());
        AddBlock(last);
    }
    SealCode End() const {
        // The number less the modulus, 2^130 - 5, if it isn't below that.
        u128 low = u128{m_h0} + 5, high = u128{m_h1} + static_cast<u64>(low >> 64);
        // All ones when the number plus 5 reaches 2^130, else 0. Masks choose the result, so the
        // time doesn't depend on the number.
        const u64 isTooLarge = 0 - ((m_h2 + static_cast<u64>(high >> 64)) >> 2);
        low = (static_cast<u64>(low) & isTooLarge) | (m_h0 & ~isTooLarge);
        high = (static_cast<u64>(high) & isTooLarge) | (m_h1 & ~isTooLarge);
        low += m_sum[0];
        high += m_sum[1] + static_cast<u64>(low >> 64);
        const Block words = {static_cast<u64>(low), static_cast<u64>(high)};
        SealCode code;
        std::memcpy(code.data(), words, sizeof words);
        return code;
    }

private:
    using u128 = unsigned __int128;
    using Block = u64[2];

    void AddBlock(const u8* data) {
        Block words;
        std::memcpy(words, data, sizeof words);
        u128 low = u128{m_h0} + words[0], high = u128{m_h1} + words[1] + static_cast<u64>(low >> 64);
        // The 1 is a bit put above the 16 bytes of the block.
        const u64 h0 = static_cast<u64>(low), h1 = static_cast<u64>(high), h2 = m_h2 + 1 + static_cast<u64>(high >> 64);
        // Times the factor. The modulus makes 5 of 2^130, and m_r1 is a multiple of 4.
        const u64 around = m_r1 + (m_r1 >> 2);
        low = u128{h0} * m_r0 + u128{h1} * around;
        high = u128{h0} * m_r1 + u128{h1} * m_r0 + h2 * around + static_cast<u64>(low >> 64);
        const u64 top = h2 * m_r0 + static_cast<u64>(high >> 64);
        // What lies above bit 130 comes back times 5: for top = 13 that is 3 + 12 = 15, and 13 & 3
        // = 1 stays in m_h2.
        low = u128{static_cast<u64>(low)} + (top >> 2) + (top & ~u64{3});
        high = u128{static_cast<u64>(high)} + static_cast<u64>(low >> 64);
        m_h0 = static_cast<u64>(low);
        m_h1 = static_cast<u64>(high);
        m_h2 = (top & 3) + static_cast<u64>(high >> 64);
    }

    const u64 m_r0, m_r1, m_sum[2];
    u64 m_h0 = 0, m_h1 = 0, m_h2 = 0;
};

// ---- Together ----

SealCode MakeCode(const PolyKey& key, std::span<const u8> head, std::span<const u8> sealed) {
    CPoly poly(key);
    poly.Add(head);
    poly.Add(sealed);
    // The sizes tell real zeros at an end from the ones that were filled in.
    const u64 sizes[] = {head.size(), sealed.size()};
    poly.Add({reinterpret_cast<const u8*>(sizes), sizeof sizes});
    return poly.End();
}

// Must run before Crypt, which overwrites the blocks when the content is longer than 448 bytes.
PolyKey MakePolyKey(const Blocks& blocks) {  // of the first block
    PolyKey key;
    std::memcpy(&key, blocks[0], sizeof key);
    return key;
}

// With the blocks from the second on.
void Crypt(Blocks& blocks, const SealKey& key, u64 number, std::span<u8> content) {
    constexpr std::size_t BLOCK_BYTES = sizeof blocks[0];
    std::size_t used = BLOCK_BYTES;
    for (u32 first = LANES;; first += LANES) {
        const u8* const stream = reinterpret_cast<const u8*>(blocks) + used;
        // 600 bytes take 448 from the first batch, behind the block used for the key, and 152 from
        // the next.
        const std::size_t bytes = std::min(content.size(), sizeof blocks - used);
        for (std::size_t i = 0; i < bytes; ++i)
            content[i] ^= stream[i];
        content = content.subspan(bytes);
        if (content.empty()) return;
        MakeBlocks(blocks, key, number, first);
        used = 0;
    }
}

}  // namespace

SealCode SealClose(const SealKey& key, u64 number, std::span<const u8> head, std::span<u8> content) {
    Blocks blocks;
    MakeBlocks(blocks, key, number, 0);
    const PolyKey polyKey = MakePolyKey(blocks);
    Crypt(blocks, key, number, content);
    return MakeCode(polyKey, head, content);
}

bool SealOpen(const SealKey& key, u64 number, std::span<const u8> head, std::span<u8> content, const SealCode& code) {
    Blocks blocks;
    MakeBlocks(blocks, key, number, 0);
    const SealCode expected = MakeCode(MakePolyKey(blocks), head, content);
    u8 difference = 0;
    for (u32 i = 0; i < code.size(); ++i)  // all of them, so that the time tells nothing
        difference |= static_cast<u8>(code[i] ^ expected[i]);
    // The content is still encrypted and unchanged when this fails.
    if (difference) return false;
    Crypt(blocks, key, number, content);
    return true;
}
