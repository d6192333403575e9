/*
 * Checks the message codes and the signature check of Platform/PlatSign.h against fixed data. The
 * codes are compared with published answers for keys and texts of different lengths. For
 * signatures, one valid set of key, hash and signature is accepted first, and then one part after
 * another is changed, each of which must lead to a refusal.
 */
#include "Platform/PlatSign.h"

#include <gtest/gtest.h>

#include "Platform/Hex.h"

TEST(PlatSign, CodesMessagesAsTheStandardSays) {  // RFC 4231
    const auto code = [](const std::string& key, const std::string& text) {
        // The span points into the string it is given. That holds here because key and text
        // outlive the call that uses them.
        const auto bytes = [](const std::string& of) {
            return std::span(reinterpret_cast<const u8*>(of.data()), of.size());
        };
        return PlatSignMakeCode(bytes(key), bytes(text));
    };
    // A count with a character builds a string of equal bytes, here 20 times 0x0b.
    EXPECT_EQ(code(std::string(20, '\x0b'), "Hi There"),
              FromHex<32>("b0344c61d8db38535ca8afceaf0bf12b881dc200c9833da726e9376c2e32cff7"));
    EXPECT_EQ(code("Jefe", "what do ya want for nothing?"),
              FromHex<32>("5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843"));
    EXPECT_EQ(code(std::string(20, '\xaa'), std::string(50, '\xdd')),
              FromHex<32>("773ea91e36800e46854db8ebd09181a72959098b3ef8c122d9635514ced565fe"));
}

TEST(PlatSign, TellsWhoHasSigned) {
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
    const auto ours = FromHex<32>("d9d4a795dc6b346271bb6e02f9b509407b9fea2aaa94b0cc90df47f00364fa58");
    const auto another = FromHex<32>("564fb35cf8e2e41d30e355b15be7d76089503eb52e5adc07c19af2c4e4769ce5");
    std::vector<u8> signature = FromHex(SIGNATURE);
    // The valid set must pass first, or the refusals below would prove nothing.
    EXPECT_TRUE(PlatSignVerify(KEY, ours, signature));
    // The signature is intact but belongs to another hash.
    EXPECT_FALSE(PlatSignVerify(KEY, another, signature));
    // A key without digits must be refused like any wrong one and not cause a failure of its own.
    EXPECT_FALSE(PlatSignVerify("", ours, signature));
    std::string otherKey = KEY;
    // This turns the digit 0 into 1. The text remains proper hexadecimal of the same length, so
    // the key is refused for its value and not for its form.
    otherKey[100] ^= 1;
    EXPECT_FALSE(PlatSignVerify(otherKey.c_str(), ours, signature));
    // 0xcd becomes 0xce. The change stays for the last check.
    ++signature[7];
    EXPECT_FALSE(PlatSignVerify(KEY, ours, signature));
    // A signature must be as long as the key, 256 bytes here. One of 255 must be refused without
    // reading past its end.
    signature.pop_back();
    EXPECT_FALSE(PlatSignVerify(KEY, ours, signature));
}
