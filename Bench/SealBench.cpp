#include "Base/Seal.h"

#include <benchmark/benchmark.h>
#include <openssl/evp.h>

#include <vector>

// Packets of a connection, 1442 bytes each. Ours takes longer: OpenSSL has assembler for each kind of processor, ours
// is the same C++ for all. Either is faster than any network.

namespace {

constexpr u8 HEAD[2] = {};

void SealOurs(benchmark::State& state) {
    std::vector<u8> packet(1442);
    u64 number = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(SealClose({}, number++, HEAD, packet));
    state.SetBytesProcessed(static_cast<i64>(state.iterations() * packet.size()));
}
BENCHMARK(SealOurs)->Name("Seal/ours");

void SealOpenssl(benchmark::State& state) {
    std::vector<u8> packet(1442);
    const int bytes = static_cast<int>(packet.size());
    constexpr u8 KEY[32] = {};
    u8 number[12] = {}, code[16];
    EVP_CIPHER_CTX* const context = EVP_CIPHER_CTX_new();
    EVP_EncryptInit_ex(context, EVP_chacha20_poly1305(), nullptr, KEY, nullptr);
    for (auto _ : state) {
        int done;
        ++number[4];
        EVP_EncryptInit_ex(context, nullptr, nullptr, nullptr, number);
        EVP_EncryptUpdate(context, nullptr, &done, HEAD, sizeof HEAD);
        EVP_EncryptUpdate(context, packet.data(), &done, packet.data(), bytes);
        EVP_EncryptFinal_ex(context, packet.data(), &done);
        EVP_CIPHER_CTX_ctrl(context, EVP_CTRL_AEAD_GET_TAG, sizeof code, code);
        benchmark::DoNotOptimize(code);
    }
    EVP_CIPHER_CTX_free(context);
    state.SetBytesProcessed(static_cast<i64>(state.iterations() * packet.size()));
}
BENCHMARK(SealOpenssl)->Name("Seal/openssl");

}  // namespace
