#pragma once
#include "Base/Array.h"
#include "Base/Handle.h"

// Digests and the stream cipher that servers and string files use.

enum ECptAlgorithm : u32 {
    CPT_SHA1 = 0,    // 20 bytes; each group of 4 is reversed against the standard's order
    CPT_SHA256 = 1,  // 32 bytes
    CPT_RC4 = 2,
};

void CptHash(u32 algorithm, u8* digest, std::span<const u8> data);
void CptHashList(u32 algorithm, u8* digest, std::span<const std::span<const u8>> buffers);  // of all in a row

// One thread at a time uses a key. Each call goes on in the key's one stream, whichever handle it comes by.
using HCryptKey = THandle<struct HCryptKeyTag>;
HCryptKey CptKeyCreate(u32 algorithm, std::span<const u8> key);
// Enciphers and deciphers into `out`, whose content is replaced and must not be the input.
void CptKeyCrypt(HCryptKey key, TArray<u8>* out, std::span<const u8> in);
void CptKeyDerive(u32 algorithm, std::span<const u8> material, TArray<u8>* key);  // 20 bytes from any length
