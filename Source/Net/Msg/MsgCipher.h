#pragma once
#include "Base/Array.h"
#include "Platform/PlatSeal.h"

// What two sides say who share a secret. It travels in packets that nobody else can read, and none can be changed, left
// out or repeated without the other side noticing.

constexpr u32 MSG_CIPHER_CONTENT = 1442;  // bytes at most in a packet, which then has 1460
constexpr u32 MSG_CIPHER_FAULT = ~0u;

class CMsgCipher {
public:
    CMsgCipher() = default;
    ~CMsgCipher();
    CMsgCipher(const CMsgCipher&) = delete;
    CMsgCipher& operator=(const CMsgCipher&) = delete;

    void Start(std::span<const std::span<const u8>> secrets, bool isServer);  // once
    // Appends packets. The two directions may be used by different threads.
    void Encipher(TArray<u8>* out, std::span<const u8> in);
    // Appends what the whole packets at the front say, and answers their bytes; MSG_CIPHER_FAULT when one isn't what
    // the other side has sent.
    [[nodiscard]] u32 Decipher(TArray<u8>* out, std::span<const u8> in);

private:
    struct Direction {
        PlatSealKey key;
        u64 packets = 0;
    };
    Direction m_send, m_receive;
};
