#include "Base/Compress.h"

#include <benchmark/benchmark.h>
#include <libdeflate.h>
#include <zlib.h>

#include <fstream>
#include <iterator>
#include <random>
#include <string>
#include <vector>

// Files of 256 KiB, unpacked. The formats are close relatives; the label tells how small each makes them.
// Peers compress at level 6, which searches as hard as ours. Ours may take a tenth longer than libdeflate: the bits of
// its stream begin at the top of each word, so that the data is turned round before it can be read eight bytes at once.

namespace {

using Bytes = std::vector<u8>;
constexpr std::size_t FILE_BYTES = 256 * 1024;

// This program itself.
Bytes ReadProgram() {
    std::ifstream file("/proc/self/exe", std::ios::binary);
    Bytes data(16 * 1024 * 1024);
    file.read(reinterpret_cast<char*>(data.data()), static_cast<std::streamsize>(data.size()));
    data.resize(static_cast<std::size_t>(file.gcount()));
    return data;
}

// Words of which some are frequent and most are rare.
Bytes MakeText() {
    std::mt19937 random(1);
    std::vector<std::string> words(5000);
    for (std::string& word : words)
        for (u32 i = 2 + random() % 9; i; --i)
            word += static_cast<char>('a' + std::min(random() % 26, random() % 26));
    Bytes text;
    while (text.size() < 4 * 1024 * 1024) {
        const std::string& word = words[random() % (1 + random() % words.size())];
        text.insert(text.end(), word.begin(), word.end());
        text.push_back(random() % 12 ? ' ' : '\n');
    }
    return text;
}

u32 Pack(Bytes& packed, std::span<const u8> data) {
    return CmpCompress(packed, data);
}
void Unpack(std::span<u8> data, const Bytes& packed) {
    (void)CmpDecompress(data, packed);
}

u32 PackDeflate(Bytes& packed, std::span<const u8> data) {
    static libdeflate_compressor* const s_compressor = libdeflate_alloc_compressor(6);
    return static_cast<u32>(
        libdeflate_deflate_compress(s_compressor, data.data(), data.size(), packed.data(), packed.size()));
}
void UnpackDeflate(std::span<u8> data, const Bytes& packed) {
    static libdeflate_decompressor* const s_decompressor = libdeflate_alloc_decompressor();
    libdeflate_deflate_decompress(s_decompressor, packed.data(), packed.size(), data.data(), data.size(), nullptr);
}

u32 PackZlib(Bytes& packed, std::span<const u8> data) {
    uLongf bytes = packed.size();
    compress2(packed.data(), &bytes, data.data(), data.size(), 6);
    return static_cast<u32>(bytes);
}
void UnpackZlib(std::span<u8> data, const Bytes& packed) {
    uLongf bytes = data.size();
    uncompress(data.data(), &bytes, packed.data(), packed.size());
}

void Measure(benchmark::State& state, Bytes (*make)(), u32 (*pack)(Bytes&, std::span<const u8>),
             void (*unpack)(std::span<u8>, const Bytes&)) {
    const Bytes data = make();
    std::vector<Bytes> files;
    std::size_t packedBytes = 0;
    for (std::size_t at = 0; at + FILE_BYTES <= data.size(); at += FILE_BYTES) {
        Bytes packed(FILE_BYTES + 1024);
        packed.resize(pack(packed, std::span(data).subspan(at, FILE_BYTES)));
        packedBytes += packed.size();
        files.push_back(std::move(packed));
    }
    Bytes output(FILE_BYTES);
    for (auto _ : state)
        for (const Bytes& packed : files)
            unpack(output, packed);
    const std::size_t bytes = files.size() * FILE_BYTES;
    state.SetBytesProcessed(static_cast<i64>(state.iterations() * bytes));
    state.SetLabel("to " + std::to_string(packedBytes * 1000 / bytes) + "/1000");
}

}  // namespace

BENCHMARK_CAPTURE(Measure, , ReadProgram, Pack, Unpack)->Name("UnpackProgram/ours");
BENCHMARK_CAPTURE(Measure, , ReadProgram, PackDeflate, UnpackDeflate)->Name("UnpackProgram/libdeflate");
BENCHMARK_CAPTURE(Measure, , ReadProgram, PackZlib, UnpackZlib)->Name("UnpackProgram/zlib");
BENCHMARK_CAPTURE(Measure, , MakeText, Pack, Unpack)->Name("UnpackText/ours");
BENCHMARK_CAPTURE(Measure, , MakeText, PackDeflate, UnpackDeflate)->Name("UnpackText/libdeflate");
BENCHMARK_CAPTURE(Measure, , MakeText, PackZlib, UnpackZlib)->Name("UnpackText/zlib");
