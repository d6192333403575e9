/*
 * Seals content in its place and opens it again with OpenSSL's ChaCha20-Poly1305. Crypt does what
 * both directions share, from key and nonce to the content; its callers then finish the context,
 * one to fetch the code and the other to check it.
 */
#include "Platform/PlatSeal.h"

#include <openssl/evp.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "Platform/PlatOwned.h"

namespace {

using Context = TOwned<EVP_CIPHER_CTX, EVP_CIPHER_CTX_free>;

// Seals or opens, as the last parameter says, and is ready for the code.
Context Crypt(const PlatSealKey& key, u64 number, std::span<const u8> head, std::span<const u8> in, u8* out,
              int seals) {
    static const EVP_CIPHER* const s_cipher = EVP_CIPHER_fetch(nullptr, "ChaCha20-Poly1305", nullptr);
    u8 nonce[12] = {};
    // The number fills the last 8 of the 12 bytes and the first 4 stay 0. Nothing else varies the
    // nonce, so a repeated number would repeat the key stream.
    std::memcpy(nonce + sizeof nonce - sizeof number, &number, sizeof number);
    Context context(EVP_CIPHER_CTX_new());
    int bytes;
    // An update without an output takes the head into the code only.
    const bool isDone = EVP_CipherInit_ex2(context.get(), s_cipher, key.data(), nonce, seals, nullptr) &&
                        EVP_CipherUpdate(context.get(), nullptr, &bytes, head.data(), static_cast<int>(head.size())) &&
                        EVP_CipherUpdate(context.get(), out, &bytes, in.data(), static_cast<int>(in.size()));
    if (!isDone) std::abort();  // there is no memory left
    return context;
}

}  // namespace

PlatSealCode PlatSealClose(const PlatSealKey& key, u64 number, std::span<const u8> head, std::span<u8> content) {
    const Context context = Crypt(key, number, head, content, content.data(), 1);
    PlatSealCode code;
    int bytes;
    const bool isDone = EVP_CipherFinal_ex(context.get(), code.data(), &bytes) &&
                        EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_AEAD_GET_TAG, sizeof code, code.data());
    if (!isDone) std::abort();  // there is no memory left
    return code;
}

bool PlatSealOpen(const PlatSealKey& key, u64 number, std::span<const u8> head, std::span<u8> content,
                  const PlatSealCode& code) {
    // The text waits here until the code has proved right, so a failure leaves the caller's
    // content untouched.
    std::vector<u8> plain(content.size());
    const Context context = Crypt(key, number, head, content, plain.data(), 0);
    PlatSealCode expected = code;
    int bytes;
    if (!EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_AEAD_SET_TAG, sizeof expected, expected.data()) ||
        !EVP_CipherFinal_ex(context.get(), expected.data(), &bytes))
        return false;
    std::ranges::copy(plain, content.begin());
    return true;
}
