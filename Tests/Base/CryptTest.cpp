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
    EXPECT_EQ(Hash(CPT_SHA1, "abc"),
              "363e99a96a810647"
              "71253eba6cc25078"
              "9dd8d09c");
    EXPECT_EQ(Hash(CPT_SHA256, "abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    EXPECT_EQ(Hash(CPT_SHA256, ""), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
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
            u8 whole[32] = {}, list[32] = {};
            CptHash(algorithm, whole, data);
            CptHashList(algorithm, list, parts);
            EXPECT_EQ(Hex(list), Hex(whole));
        }
    }
}

TEST(Crypt, CodesMessagesAsTheStandardSays) {
    const auto code = [](const std::string& key, const std::string& text) {
        const std::vector<u8> data = Bytes(text);
        const std::span<const u8> parts[] = {std::span(data).first(5), std::span(data).subspan(5)};
        u8 digest[32];
        CptMac(digest, Bytes(key), parts);
        return Hex(digest);
    };
    EXPECT_EQ(code(std::string(20, '\x0b'), "Hi There"),
              "b0344c61d8db38535ca8afceaf0bf12b881dc200c9833da726e9376c2e32cff7");
    EXPECT_EQ(code("Jefe", "what do ya want for nothing?"),
              "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843");
    EXPECT_EQ(code(std::string(20, '\xaa'), std::string(50, '\xdd')),
              "773ea91e36800e46854db8ebd09181a72959098b3ef8c122d9635514ced565fe");
}

TEST(Crypt, EnciphersAndDeciphersOneStream) {
    const auto crypt = [](HCryptKey key, const std::vector<u8>& in) {
        TArray<u8> out;
        CptKeyCrypt(key, &out, in);
        return std::vector<u8>(out.begin(), out.end());
    };
    const HCryptKey key = CptKeyCreate(CPT_RC4, Bytes("Key"));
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
    EXPECT_EQ(derive("12345678"), derive("12345678123456781234"));
    EXPECT_EQ(derive("abcdefghijklmnopqrst"), derive("abcdefghijklmnopqrst" + std::string(40, 'x')));  // folds to zeros
    EXPECT_NE(derive("abcdefghijklmnopqrst"), derive("abcdefghijklmnopqrsu"));
    EXPECT_EQ(derive("x").size(), 40u);
}

TEST(Crypt, TellsWhoHasSigned) {
    // Both made by openssl, with a key of which only this half is left.
    constexpr char KEY[] =
        "E11C55624D7CCBBE9DA2E74BC762C451827D58F209D4DB78D09ACB9F5FC6C7EA3572F3162D5121DFDE4C44269B0358E7C251"
        "025671DEB3E6EDBD120F225E8C839AA9451DC5C125AD4DC8A30F02A6C68BC12A5301C0E335C8DA8A12AC913BB6606D46519D"
        "6EA4031B220A40C87E081C7F22DCB2AAA864CC90E96707698E9B6A40450BAE4589A1C90FDB044C515CD7D1EA10D015767BC6"
        "E7D1FA068BB838866C6920848EDC05C7B3C93EFA6E5C189B7F2D078A7445CB186FCB8A6902E1AB80D9BC7E4F2626CD3B2216"
        "05CE6154B8FE21A5C999051C5253C141B9EAF851A2A8F1ED55417633586FAA4CD3FD640B96AE23089ED1CF6B974C7D55DBB9"
        "F53AD2F5C69F";
    constexpr char SIGNATURE[] =
        "1f33852f6d12bacd73bd89e6dfd6394d55f75c138dcaa3f37c4b7b3cba51482f065ad7a1380b021864808de5e19b67729e3f"
        "febe35c67d4357b5ae06326925f5ddf7e32ff746c126568ea2e4565b3a2a3b85ea38e1032504b63545d18e7deca21e0591c1"
        "c6c60f3e6ecbb8fb858df316e65d92f949eb7f0350f1363811094159f2b4329541ec87b7d6243d45797793f6261d9e2854bf"
        "eb9b1a7f3c321570368a5c4ef6d4ea25bd90f60fa294bf752b22540da2f7ab0f2760d2cc69326effbec574b7f254b76f749d"
        "61bc33fea4773eca14a671fd241565c11f2906d3099a63997590e90b4e3977a48108015eba8ff89d96aa8e4766e8596d061d"
        "5efc6e7abf96";
    std::vector<u8> signature;
    for (const char* at = SIGNATURE; *at; at += 2)
        signature.push_back(static_cast<u8>(std::stoul(std::string(at, 2), nullptr, 16)));
    const auto isSigned = [&](const char* key, const std::string& text) {
        u8 digest[32];
        CptHash(CPT_SHA256, digest, Bytes(text));
        return CptVerify(key, digest, signature);
    };
    EXPECT_TRUE(isSigned(KEY, "a new version of the program"));
    EXPECT_FALSE(isSigned(KEY, "another version of the program"));
    EXPECT_FALSE(isSigned("", "a new version of the program"));
    std::string otherKey = KEY;
    otherKey[100] ^= 1;
    EXPECT_FALSE(isSigned(otherKey.c_str(), "a new version of the program"));
    ++signature[7];
    EXPECT_FALSE(isSigned(KEY, "a new version of the program"));
    signature.pop_back();
    EXPECT_FALSE(isSigned(KEY, "a new version of the program"));
}
