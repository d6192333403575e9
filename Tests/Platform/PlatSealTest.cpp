/*
 * Checks sealing and opening, both of which work in place on the content and use a separate code.
 * The first test opens a published example and closes it again, which must give back the same
 * bytes and code. The second seals contents of several lengths and then changes every byte of
 * head, content and code in turn, each of which must make the opening fail.
 */
#include "Platform/PlatSeal.h"

#include <gtest/gtest.h>

#include <numeric>
#include <string_view>
#include <vector>

#include "Platform/Hex.h"

TEST(PlatSeal, IsThatOfTheStandard) {  // RFC 8439, appendix A.5
    const PlatSealKey key = FromHex<32>("1c9240a5eb55d38af333888604f6b5f0473917c1402b80099dca5cbc207075c0");
    const PlatSealCode code = FromHex<16>("eead9d67890cbb22392336fea1851f38");
    const std::vector<u8> head = FromHex("f33388860000000000004e91");
    const std::vector<u8> sealed = FromHex(
        "64a0861575861af460f062c79be643bd5e805cfd345cf389f108670ac76c8cb24c6cfc18755d43eea09ee94e382d26b0bdb7b73c321b01"
        "00d4f03b7f355894cf332f830e710b97ce98c8a84abd0b948114ad176e008d33bd60f982b1ff37c8559797a06ef4f0ef61c186324e2b35"
        "06383606907b6a7c02b0f9f6157b53c867e4b9166c767b804d46a59b5216cde7a4e99040c5a40433225ee282a1b0a06c523eaf4534d7f8"
        "3fa1155b0047718cbc546a0d072b04b3564eea1b422273f548271a0bb2316053fa76991955ebd63159434ecebb4e466dae5a1073a67276"
        "27097a1049e617d91d361094fa68f0ff77987130305beaba2eda04df997b714d6c6f2c29a6ad5cb4022b02709b");
    // Stored lowest byte first, this number is the bytes 01 to 08.
    constexpr u64 NUMBER = 0x0807060504030201;
    // Opening overwrites its input, so a copy is opened and the original stays for the comparison
    // at the end.
    std::vector<u8> content = sealed;
    ASSERT_TRUE(PlatSealOpen(key, NUMBER, head, content, code));
    EXPECT_TRUE(std::string_view(reinterpret_cast<char*>(content.data()), content.size())
                    .starts_with("Internet-Drafts are draft documents valid for a maximum of six months"));
    EXPECT_EQ(PlatSealClose(key, NUMBER, head, content), code);
    EXPECT_EQ(content, sealed);
}

TEST(PlatSeal, BreaksWithAnyChange) {
    constexpr u64 NUMBER = 5;
    const PlatSealKey key = {1, 2, 3};
    // 448 is seven blocks of 64 bytes and 449 begins another. 1442 is three runs of 448 and 98
    // bytes more, so it ends in the middle of a block.
    for (const u32 bytes : {0, 1, 16, 448, 449, 1442}) {  // the blocks of a run end at 448
        std::vector<u8> plain(bytes), head(3);
        std::iota(plain.begin(), plain.end(), u8{0});
        std::vector<u8> content = plain;
        PlatSealCode code = PlatSealClose(key, NUMBER, head, content);
        const std::vector<u8> sealed = content;
        // The spans refer to the very buffers passed to PlatSealOpen, so a change made through
        // them is seen there. With a length of 0 only head and code have bytes to change.
        for (const std::span<u8> part : {std::span(head), std::span(content), std::span<u8>(code)})
            for (u8& byte : part) {
                byte ^= 0x40;
                EXPECT_FALSE(PlatSealOpen(key, NUMBER, head, content, code));
                // The byte is put back so that every attempt differs from the sealed state in just
                // one place.
                byte ^= 0x40;
            }
        // A refused opening must leave the content sealed. Had one of the attempts decrypted it in
        // place, it would differ here and the last opening would fail.
        EXPECT_EQ(content, sealed);
        EXPECT_FALSE(PlatSealOpen(key, NUMBER + 1, head, content, code));
        EXPECT_FALSE(PlatSealOpen({}, NUMBER, head, content, code));
        EXPECT_TRUE(PlatSealOpen(key, NUMBER, head, content, code));
        EXPECT_EQ(content, plain);
    }
}
