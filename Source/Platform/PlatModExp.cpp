/*
 * Computes a modular power with OpenSSL's big numbers, which are wiped when they are freed. The
 * result is padded with zero bytes to the length of power. A failed step ends the program, so a
 * caller never goes on with an unfinished power.
 */
#include "Platform/PlatModExp.h"

#include <openssl/bn.h>

#include <cstdlib>

#include "Platform/PlatOwned.h"

using Number = TOwned<BIGNUM, BN_clear_free>;

static Number Read(std::span<const u8> bytes) {
    return Number(BN_lebin2bn(bytes.data(), static_cast<int>(bytes.size()), nullptr));
}

void PlatModExp(std::span<u8> power, std::span<const u8> base, std::span<const u8> exponent,
                std::span<const u8> modulus) {
    const TOwned<BN_CTX, BN_CTX_free> context(BN_CTX_new());
    const Number result(BN_new()), b = Read(base), e = Read(exponent), m = Read(modulus);
    // Only for odd moduli, because BN_mod_exp fails on an even one when this flag is set.
    if (e && m && BN_is_odd(m.get())) BN_set_flags(e.get(), BN_FLG_CONSTTIME);
    const bool isDone = context && result && b && e && m &&
                        BN_mod_exp(result.get(), b.get(), e.get(), m.get(), context.get()) &&
                        BN_bn2lebinpad(result.get(), power.data(), static_cast<int>(power.size())) >= 0;
    if (!isDone) std::abort();  // there is no memory left
}
