#include "Base/Crc.h"

#include <benchmark/benchmark.h>
#include <isa-l/crc.h>
#include <libdeflate.h>

#include <vector>

// Blocks of an archive, 256 KiB each. Ours and ISA-L make the same multiplications, of which the processor does so many
// and no more.

namespace {

const std::vector<u8> s_block(256 * 1024, 0x5A);

template <class Crc>
void Measure(benchmark::State& state, const Crc& crc) {
    u32 value = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(value = crc(value));
    state.SetBytesProcessed(static_cast<i64>(state.iterations() * s_block.size()));
}
BENCHMARK_CAPTURE(Measure, , [](u32 crc) { return CrcCompute(crc, s_block); })->Name("Crc32/ours");
BENCHMARK_CAPTURE(Measure, , [](u32 crc) {
    return crc32_gzip_refl(crc, s_block.data(), s_block.size());
})->Name("Crc32/isal");
BENCHMARK_CAPTURE(Measure, , [](u32 crc) {
    return libdeflate_crc32(crc, s_block.data(), s_block.size());
})->Name("Crc32/libdeflate");

}  // namespace
