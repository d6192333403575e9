/*
 * Does X25519 through OpenSSL's EVP interface, with raw 32-byte keys wrapped in EVP_PKEY objects
 * for the length of a call. Without random bytes or a key object for its own secret the program
 * ends, while a public value that doesn't work only makes PlatCurveAgree answer false.
 */
#include "Platform/PlatCurve.h"

#include <openssl/evp.h>

#include <cstdlib>

#include "Platform/PlatOwned.h"
#include "Platform/PlatSystem.h"

using Key = TOwned<EVP_PKEY, EVP_PKEY_free>;

static Key MakeKey(const PlatCurveKey& secret) {
    Key key(EVP_PKEY_new_raw_private_key(EVP_PKEY_X25519, nullptr, secret.data(), secret.size()));
    if (!key) std::abort();  // there is no memory left
    return key;
}

PlatCurveKey PlatCurveMakeSecret() {
    PlatCurveKey secret;
    const bool isRandom = PlatRandomBytes(secret);
    if (!isRandom) std::abort();
    return secret;
}

PlatCurveKey PlatCurveGetPublic(const PlatCurveKey& secret) {
    PlatCurveKey publicValue;
    std::size_t bytes = publicValue.size();
    const bool isDone = EVP_PKEY_get_raw_public_key(MakeKey(secret).get(), publicValue.data(), &bytes);
    if (!isDone) std::abort();
    return publicValue;
}

bool PlatCurveAgree(const PlatCurveKey& secret, const PlatCurveKey& publicValue, PlatCurveKey* shared) {
    const Key own = MakeKey(secret);
    const Key other(EVP_PKEY_new_raw_public_key(EVP_PKEY_X25519, nullptr, publicValue.data(), publicValue.size()));
    const TOwned<EVP_PKEY_CTX, EVP_PKEY_CTX_free> context(EVP_PKEY_CTX_new(own.get(), nullptr));
    std::size_t bytes = shared->size();
    // EVP_PKEY_derive refuses public values of small order, which lead to the same result for
    // every secret.
    return EVP_PKEY_derive_init(context.get()) > 0 && EVP_PKEY_derive_set_peer(context.get(), other.get()) > 0 &&
           EVP_PKEY_derive(context.get(), shared->data(), &bytes) > 0;
}
