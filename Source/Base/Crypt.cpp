/*
 * Computes SHA-1 and SHA-256 digests and runs RC4. CptHash passes its one buffer to CptHashList,
 * where ForEachBlock cuts and pads the message and hands each 64-byte block to Sha1Block or
 * Sha256Block, which add it to a running state. An RC4 key lives behind a handle and keeps its
 * place in the stream between calls. CptKeyDerive borrows the initial state and the round of
 * SHA-1, but not its padding.
 */
#include "Base/Crypt.h"

#include <algorithm>
#include <bit>

namespace {

constexpr u32 KEY = HANDLE_KEY("cryp");
constexpr u32 BLOCK_BYTES = 64;
constexpr u32 SHA1_INITIAL[5] = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0};

u32 ReadBig(const u8* bytes) {
    u32 word;
    std::memcpy(&word, bytes, sizeof word);
    return __builtin_bswap32(word);
}

// Cuts the buffers into blocks of 64 bytes and adds what the standard puts behind a message: the bit 1,
// zeros, and the length in bits.
template <class Process>
void ForEachBlock(std::span<const std::span<const u8>> buffers, const Process& process) {
    u8 block[BLOCK_BYTES];
    u32 used = 0;
    u64 total = 0;
    for (std::span<const u8> buffer : buffers) {
        ASSERT(buffer.data() || buffer.empty());
        total += buffer.size();
        while (!buffer.empty()) {
            // Whole blocks are taken straight from the buffer, but only while nothing waits in
            // `block`, or the bytes would get out of order.
            if (!used && buffer.size() >= BLOCK_BYTES) {
                process(buffer.data());
                buffer = buffer.subspan(BLOCK_BYTES);
                continue;
            }
            const u32 taken = static_cast<u32>(std::min<std::size_t>(BLOCK_BYTES - used, buffer.size()));
            std::memcpy(block + used, buffer.data(), taken);
            buffer = buffer.subspan(taken);
            used += taken;
            // The buffer is used up here. Its rest waits for the next one, so the places where a
            // message is cut don't change its digest.
            if (used < BLOCK_BYTES) continue;
            process(block);
            used = 0;
        }
    }
    block[used++] = 0x80;
    // The length needs the last 8 bytes. After 55 waiting bytes `used` is 56 and all fits; after
    // 56 it is 57, and the length moves to a further block.
    if (used > BLOCK_BYTES - 8) {
        std::memset(block + used, 0, BLOCK_BYTES - used);
        process(block);
        used = 0;
    }
    std::memset(block + used, 0, BLOCK_BYTES - used);
    const u64 bits = __builtin_bswap64(total * 8);
    std::memcpy(block + BLOCK_BYTES - 8, &bits, sizeof bits);
    process(block);
}

// One round of SHA-1. The caller works out `mixed` from s[1] to s[3] before the words move up by
// one place; the old s[4] lives on only in t.
void Sha1Step(u32 (&s)[5], u32 mixed, u32 constant, u32 word) {
    const u32 t = std::rotl(s[0], 5) + mixed + s[4] + constant + word;
    s[4] = s[3];
    s[3] = s[2];
    s[2] = std::rotl(s[1], 30);
    s[1] = s[0];
    s[0] = t;
}

u32 Choose(u32 x, u32 y, u32 z) {
    return (x & y) ^ (~x & z);
}
u32 Majority(u32 x, u32 y, u32 z) {
    return (x & y) ^ (x & z) ^ (y & z);
}

// Works on a copy and adds it to the old state, so each block builds on those before it.
void Sha1Block(u32 (&state)[5], const u8* block) {
    u32 w[80];
    for (u32 t = 0; t < 16; ++t)
        w[t] = ReadBig(block + 4 * t);
    for (u32 t = 16; t < 80; ++t)
        w[t] = std::rotl(w[t - 3] ^ w[t - 8] ^ w[t - 14] ^ w[t - 16], 1);
    u32 s[5];
    std::copy_n(state, 5, s);
    for (u32 t = 0; t < 20; ++t)
        Sha1Step(s, Choose(s[1], s[2], s[3]), 0x5A827999, w[t]);
    for (u32 t = 20; t < 40; ++t)
        Sha1Step(s, s[1] ^ s[2] ^ s[3], 0x6ED9EBA1, w[t]);
    for (u32 t = 40; t < 60; ++t)
        Sha1Step(s, Majority(s[1], s[2], s[3]), 0x8F1BBCDC, w[t]);
    for (u32 t = 60; t < 80; ++t)
        Sha1Step(s, s[1] ^ s[2] ^ s[3], 0xCA62C1D6, w[t]);
    for (u32 i = 0; i < 5; ++i)
        state[i] += s[i];
}

constexpr u32 SHA256_CONSTANTS[64] = {
    0x428A2F98, 0x71374491, 0xB5C0FBCF, 0xE9B5DBA5, 0x3956C25B, 0x59F111F1, 0x923F82A4, 0xAB1C5ED5,
    0xD807AA98, 0x12835B01, 0x243185BE, 0x550C7DC3, 0x72BE5D74, 0x80DEB1FE, 0x9BDC06A7, 0xC19BF174,
    0xE49B69C1, 0xEFBE4786, 0x0FC19DC6, 0x240CA1CC, 0x2DE92C6F, 0x4A7484AA, 0x5CB0A9DC, 0x76F988DA,
    0x983E5152, 0xA831C66D, 0xB00327C8, 0xBF597FC7, 0xC6E00BF3, 0xD5A79147, 0x06CA6351, 0x14292967,
    0x27B70A85, 0x2E1B2138, 0x4D2C6DFC, 0x53380D13, 0x650A7354, 0x766A0ABB, 0x81C2C92E, 0x92722C85,
    0xA2BFE8A1, 0xA81A664B, 0xC24B8B70, 0xC76C51A3, 0xD192E819, 0xD6990624, 0xF40E3585, 0x106AA070,
    0x19A4C116, 0x1E376C08, 0x2748774C, 0x34B0BCB5, 0x391C0CB3, 0x4ED8AA4A, 0x5B9CCA4F, 0x682E6FF3,
    0x748F82EE, 0x78A5636F, 0x84C87814, 0x8CC70208, 0x90BEFFFA, 0xA4506CEB, 0xBEF9A3F7, 0xC67178F2,
};

void Sha256Block(u32 (&state)[8], const u8* block) {
    u32 w[64];
    for (u32 t = 0; t < 16; ++t)
        w[t] = ReadBig(block + 4 * t);
    for (u32 t = 16; t < 64; ++t) {
        const u32 s0 = std::rotr(w[t - 15], 7) ^ std::rotr(w[t - 15], 18) ^ w[t - 15] >> 3;
        const u32 s1 = std::rotr(w[t - 2], 17) ^ std::rotr(w[t - 2], 19) ^ w[t - 2] >> 10;
        w[t] = w[t - 16] + s0 + w[t - 7] + s1;
    }
    u32 s[8];
    std::copy_n(state, 8, s);
    for (u32 t = 0; t < 64; ++t) {
        const u32 s1 = std::rotr(s[4], 6) ^ std::rotr(s[4], 11) ^ std::rotr(s[4], 25);
        const u32 s0 = std::rotr(s[0], 2) ^ std::rotr(s[0], 13) ^ std::rotr(s[0], 22);
        const u32 t1 = s[7] + s1 + Choose(s[4], s[5], s[6]) + SHA256_CONSTANTS[t] + w[t];
        const u32 t2 = s0 + Majority(s[0], s[1], s[2]);
        // Moves s[0] to s[6] up by one, from the end since the ranges overlap. The old s[7] is
        // already in t1, and s[4] now holds the old s[3], to which t1 is added.
        std::copy_backward(s, s + 7, s + 8);
        s[4] += t1;
        s[0] = t1 + t2;
    }
    for (u32 i = 0; i < 8; ++i)
        state[i] += s[i];
}

class CRc4Key : public CRefObject {
public:
    explicit CRc4Key(std::span<const u8> key) {
        for (u32 i = 0; i < 256; ++i)
            m_s[i] = static_cast<u8>(i);
        u8 j = 0;
        for (u32 i = 0; i < 256; ++i) {
            // A short key repeats. An empty one would divide by zero, which is why CptKeyCreate
            // asserts that there is a byte.
            j = static_cast<u8>(j + m_s[i] + key[i % key.size()]);
            std::swap(m_s[i], m_s[j]);
        }
    }
    // XORs the input with the key stream, so the same call enciphers and deciphers. The indices
    // are stored again at the end: 3 bytes and then 5 give the same as 8 at once.
    void Crypt(u8* out, std::span<const u8> in) {
        u8 i = m_i, j = m_j;
        for (const u8 byte : in) {
            const u8 a = m_s[++i];
            j = static_cast<u8>(j + a);
            const u8 b = m_s[j];
            m_s[i] = b;
            m_s[j] = a;
            *out++ = byte ^ m_s[static_cast<u8>(a + b)];
        }
        m_i = i;
        m_j = j;
    }

private:
    u8 m_i = 0, m_j = 0;
    u8 m_s[256];
};

}  // namespace

void CptHashList(u32 algorithm, u8* digest, std::span<const std::span<const u8>> buffers) {
    ASSERT(digest);
    switch (algorithm) {
        case CPT_SHA1: {
            u32 state[5];
            std::copy_n(SHA1_INITIAL, 5, state);
            ForEachBlock(buffers, [&](const u8* block) { Sha1Block(state, block); });
            // The words go out in the machine's order: the digest of an empty message begins with
            // EE A3 39 DA, where the standard has DA 39 A3 EE.
            std::memcpy(digest, state, sizeof state);
            break;
        }
        case CPT_SHA256: {
            u32 state[8] = {0x6A09E667, 0xBB67AE85, 0x3C6EF372, 0xA54FF53A,
                            0x510E527F, 0x9B05688C, 0x1F83D9AB, 0x5BE0CD19};
            ForEachBlock(buffers, [&](const u8* block) { Sha256Block(state, block); });
            for (u32& word : state)
                word = __builtin_bswap32(word);
            std::memcpy(digest, state, sizeof state);
            break;
        }
        default:
            ASSERT_SWITCH(algorithm);
    }
}

void CptHash(u32 algorithm, u8* digest, std::span<const u8> data) {
    CptHashList(algorithm, digest, std::span(&data, 1));
}

HCryptKey CptKeyCreate(u32 algorithm, std::span<const u8> key) {
    if (algorithm != CPT_RC4) ASSERT_SWITCH(algorithm);
    ASSERT(!key.empty());
    return HandleCreate<HCryptKey>(new CRc4Key(key), "HCryptKey", KEY);
}

void CptKeyCrypt(HCryptKey key, TArray<u8>* out, std::span<const u8> in) {
    CRc4Key* rc4 = HandleGet<CRc4Key>(key, KEY);
    ASSERT(rc4);
    out->SetCount(static_cast<u32>(in.size()));
    rc4->Crypt(out->Data(), in);
}

void CptKeyDerive(u32 algorithm, std::span<const u8> material, TArray<u8>* key) {
    if (algorithm != CPT_RC4) ASSERT_SWITCH(algorithm);
    ASSERT(!material.empty());
    u8 folded[20];
    // Material shorter than 20 bytes repeats. Bytes behind the first 20 are XORed in from the
    // start again: of 25 bytes, the last 5 change folded[0] to folded[4].
    for (std::size_t i = 0; i < sizeof folded; ++i)
        folded[i] = material[i % material.size()];
    for (std::size_t i = sizeof folded; i < material.size(); ++i)
        folded[i % sizeof folded] ^= material[i];

    u32 words[5], state[5];
    std::memcpy(words, folded, sizeof words);
    std::copy_n(SHA1_INITIAL, 5, state);
    // Five rounds without padding or word expansion, on words in the machine's order. The result
    // is added to the words and not to the initial state, so this is no SHA-1 digest.
    for (const u32 word : words)
        Sha1Step(state, Choose(state[1], state[2], state[3]), 0x5A827999, word);
    for (u32 i = 0; i < 5; ++i)
        words[i] += state[i];
    key->Assign(reinterpret_cast<const u8*>(words), sizeof words);
}
