/*
 * Makes HMAC codes with a shared key and checks RSA signatures with a public key, both over
 * SHA-256 and through OpenSSL. For a check, the hexadecimal modulus first becomes a key object,
 * which then judges the signature against a digest that the caller has already computed. Nothing
 * is kept between calls.
 */
#include "Platform/PlatSign.h"

#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/param_build.h>
#include <openssl/rsa.h>

#include <cstdlib>

#include "Platform/PlatOwned.h"

std::array<u8, 32> PlatSignMakeCode(std::span<const u8> key, std::span<const u8> message) {
    std::array<u8, 32> code;
    if (!HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), message.data(), message.size(), code.data(),
              nullptr))
        std::abort();  // there is no memory left
    return code;
}

static TOwned<EVP_PKEY, EVP_PKEY_free> MakePublicKey(const char* modulus) {
    constexpr u32 EXPONENT = 65537;
    BIGNUM* number = nullptr;
    // Allocates the number, because the pointer comes in null; the next line takes ownership of
    // it.
    BN_hex2bn(&number, modulus);
    const TOwned<BIGNUM, BN_free> owned(number);
    const TOwned<OSSL_PARAM_BLD, OSSL_PARAM_BLD_free> builder(OSSL_PARAM_BLD_new());
    OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_N, number);
    OSSL_PARAM_BLD_push_uint(builder.get(), OSSL_PKEY_PARAM_RSA_E, EXPONENT);
    const TOwned<OSSL_PARAM, OSSL_PARAM_free> parameters(OSSL_PARAM_BLD_to_param(builder.get()));
    const TOwned<EVP_PKEY_CTX, EVP_PKEY_CTX_free> context(EVP_PKEY_CTX_new_from_name(nullptr, "RSA", nullptr));
    // Stays null when the key can't be built, which the caller has to test.
    EVP_PKEY* key = nullptr;
    if (EVP_PKEY_fromdata_init(context.get()) > 0)
        EVP_PKEY_fromdata(context.get(), &key, EVP_PKEY_PUBLIC_KEY, parameters.get());
    return TOwned<EVP_PKEY, EVP_PKEY_free>(key);
}

bool PlatSignVerify(const char* modulus, std::span<const u8, 32> digest, std::span<const u8> signature) {
    constexpr int MIN_BITS = 2048;
    const TOwned<EVP_PKEY, EVP_PKEY_free> key = MakePublicKey(modulus);
    if (!key || EVP_PKEY_get_bits(key.get()) < MIN_BITS) return false;
    const TOwned<EVP_PKEY_CTX, EVP_PKEY_CTX_free> context(EVP_PKEY_CTX_new(key.get(), nullptr));
    // The order matters: padding and digest type can only be set once the context is initialised
    // for verifying. A mismatch gives 0 and an error may give a negative number, so only results
    // above 0 count.
    return EVP_PKEY_verify_init(context.get()) > 0 &&
           EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) > 0 &&
           EVP_PKEY_CTX_set_signature_md(context.get(), EVP_sha256()) > 0 &&
           EVP_PKEY_verify(context.get(), signature.data(), signature.size(), digest.data(), digest.size()) > 0;
}
