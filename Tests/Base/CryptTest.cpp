/*
 * Checks hashing, the stream cipher and key derivation against known answers and against equal
 * results reached in another way. A cipher key holds the position in its stream, so successive
 * calls carry on from each other and deciphering has to start with a fresh key.
 */
#include "Base/Crypt.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

std::vector<u8> Bytes(const std::string& text) {
    return {text.begin(), text.end()};
}
std::string Hex(std::span<const u8> bytes) {
    std::string out;
    for (const u8 b : bytes)
        out += {"0123456789abcdef"[b >> 4], "0123456789abcdef"[b & 15]};
    return out;
}
std::string Hash(u32 algorithm, const std::string& text) {
    u8 digest[32];
    CptHash(algorithm, digest, Bytes(text));
    return Hex(std::span(digest, algorithm == CPT_SHA1 ? 20 : 32));
}

}  // namespace

TEST(Crypt, HashesTheStandardMessages) {
    // The words of this SHA-1 come out lowest byte first: the usual a9993e36 stands here as
    // 363e99a9. SHA-256 keeps the usual order.
    EXPECT_EQ(Hash(CPT_SHA1, "abc"),
              "363e99a96a810647"
              "71253eba6cc25078"
              "9dd8d09c");
    EXPECT_EQ(Hash(CPT_SHA256, "abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    EXPECT_EQ(Hash(CPT_SHA256, ""), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
    // 56 bytes, a marker byte and 8 bytes of length make 65, one more than a block holds.
    EXPECT_EQ(Hash(CPT_SHA256, "abcdbcdecdefdefgefghfghighijhijkijkljklmklmnlmnomnopnopq"),  // needs a second block
              "248d6a61d20638b8e5c026930c3e6039a33ce45964ff2167f6ecedd419db06c1");
    EXPECT_EQ(Hash(CPT_SHA256, std::string(1000000, 'a')),
              "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0");
}

TEST(Crypt, HashesAListAsOneMessage) {
    const std::vector<u8> data = Bytes(std::string(300, 'x') + std::string(77, 'y'));
    for (const std::size_t cut : {0u, 1u, 55u, 64u, 130u, 377u}) {
        const std::span<const u8> parts[] = {std::span(data).first(cut), {}, std::span(data).subspan(cut)};
        for (const u32 algorithm : {CPT_SHA1, CPT_SHA256}) {
            // SHA-1 fills only 20 bytes; both arrays start as zeros so that the other 12 compare
            // equal.
            u8 whole[32] = {}, list[32] = {};
            CptHash(algorithm, whole, data);
            CptHashList(algorithm, list, parts);
            EXPECT_EQ(Hex(list), Hex(whole));
        }
    }
}

TEST(Crypt, EnciphersAndDeciphersOneStream) {
    const auto crypt = [](HCryptKey key, const std::vector<u8>& in) {
        TArray<u8> out;
        CptKeyCrypt(key, &out, in);
        return std::vector<u8>(out.begin(), out.end());
    };
    const HCryptKey key = CptKeyCreate(CPT_RC4, Bytes("Key"));
    // This call uses up the first five bytes of the key stream, so the next one starts at the
    // sixth.
    EXPECT_EQ(Hex(crypt(key, Bytes("Plain"))), "bbf316e8d9");
    EXPECT_EQ(Hex(crypt(key, Bytes("text"))), "40af0ad3");
    HandleClose(key);
    const HCryptKey again = CptKeyCreate(CPT_RC4, Bytes("Key"));
    EXPECT_EQ(crypt(again, {0xbb, 0xf3, 0x16, 0xe8, 0xd9, 0x40, 0xaf, 0x0a, 0xd3}), Bytes("Plaintext"));
    HandleClose(again);
}

TEST(Crypt, DerivesKeysFromMaterialOfAnyLength) {
    const auto derive = [](const std::string& material) {
        TArray<u8> key;
        CptKeyDerive(CPT_RC4, Bytes(material), &key);
        return Hex(key.Span());
    };
    // Short material is repeated up to 20 bytes, here 8 + 8 + 4.
    EXPECT_EQ(derive("12345678"), derive("12345678123456781234"));
    // The 40 added bytes are two equal blocks of 20, which cancel each other out.
    EXPECT_EQ(derive("abcdefghijklmnopqrst"), derive("abcdefghijklmnopqrst" + std::string(40, 'x')));  // folds to zeros
    EXPECT_NE(derive("abcdefghijklmnopqrst"), derive("abcdefghijklmnopqrsu"));
    EXPECT_EQ(derive("x").size(), 40u);
}
