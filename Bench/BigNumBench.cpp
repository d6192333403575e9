/*
 * Raises one fixed 512-bit number to the power of another, modulo a third, with CBigNum and with
 * OpenSSL directly. Both take the same operands, and their conversion from bytes stays outside the
 * timed loops.
 */
#include "Base/BigNum.h"

#include <benchmark/benchmark.h>
#include <openssl/bn.h>

#include <random>

// One power of a key agreement: 512 bits each. Ours is OpenSSL's, too, with the making of its numbers. A connection
// needs two.

namespace {

struct Operands {
    u8 base[64], exponent[64], modulus[64];
    Operands() {
        std::mt19937 random(1);
        for (auto* number : {&base, &exponent, &modulus})
            for (u8& b : *number)
                b = static_cast<u8>(random());
        // The lowest byte comes first. An odd modulus is what Montgomery multiplication needs, and
        // the top bit makes it a full 512 bits long.
        modulus[0] |= 1;
        modulus[63] |= 0x80;
    }
};
const Operands s_operands;

void ModExp512Ours(benchmark::State& state) {
    const CBigNum base(s_operands.base), exponent(s_operands.exponent), modulus(s_operands.modulus);
    CBigNum power;
    for (auto _ : state) {
        power.ModExp(base, exponent, modulus);
        benchmark::DoNotOptimize(power.GetData().data());
    }
}
BENCHMARK(ModExp512Ours)->Name("ModExp512/ours");

void ModExp512Openssl(benchmark::State& state) {
    BN_CTX* context = BN_CTX_new();
    BIGNUM* base = BN_lebin2bn(s_operands.base, 64, nullptr);
    BIGNUM* exponent = BN_lebin2bn(s_operands.exponent, 64, nullptr);
    BIGNUM* modulus = BN_lebin2bn(s_operands.modulus, 64, nullptr);
    BIGNUM* power = BN_new();
    // The flag on the exponent sends BN_mod_exp down its constant-time path, which costs more than
    // the default one.
    BN_set_flags(exponent, BN_FLG_CONSTTIME);
    for (auto _ : state)
        BN_mod_exp(power, base, exponent, modulus, context);
    for (BIGNUM* number : {base, exponent, modulus, power})
        BN_free(number);
    BN_CTX_free(context);
}
BENCHMARK(ModExp512Openssl)->Name("ModExp512/openssl");

}  // namespace
