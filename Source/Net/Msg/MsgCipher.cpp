#include "Net/Msg/MsgCipher.h"

#include <algorithm>
#include <vector>

#include "Base/ByteReader.h"
#include "Base/OsStore.h"

namespace {

using PacketBytes = u16;        // of the content, which follows
constexpr u32 CODE_BYTES = 16;  // at the end of each packet
constexpr u32 CONTENT_MAX_BYTES = 1460 - sizeof(PacketBytes) - CODE_BYTES;

void MakeKey(u8 (&key)[32], std::span<const std::span<const u8>> secrets, u8 purpose) {
    std::vector<std::span<const u8>> parts(secrets.begin(), secrets.end());
    parts.push_back({&purpose, 1});
    CptHashList(CPT_SHA256, key, parts);
}

HCryptKey MakeStream(std::span<const std::span<const u8>> secrets, u8 purpose) {
    u8 material[32];
    MakeKey(material, secrets, purpose);
    TArray<u8> key;
    CptKeyDerive(CPT_RC4, material, &key);
    const HCryptKey stream = CptKeyCreate(CPT_RC4, key.Span());
    OsSecureZero(key.Data(), key.Count());
    OsSecureZero(material, sizeof material);
    // The beginning of a stream tells something about its key, so nobody gets to see it.
    constexpr u8 BEGINNING[3072] = {};
    TArray<u8> unused;
    CptKeyCrypt(stream, &unused, BEGINNING);
    return stream;
}

// The number of the packet goes into its code, so that each is good for one place.
void MakeCode(u8 (&code)[32], const u8 (&key)[32], u64 number, std::span<const u8> packet) {
    const std::span<const u8> parts[] = {{reinterpret_cast<const u8*>(&number), sizeof number}, packet};
    CptMac(code, key, parts);
}

}  // namespace

CMsgCipher::~CMsgCipher() {
    for (Direction* direction : {&m_send, &m_receive}) {
        HandleCloseSafe(direction->key);
        OsSecureZero(direction->codeKey, sizeof direction->codeKey);
    }
}

void CMsgCipher::Start(std::span<const std::span<const u8>> secrets, bool isServer) {
    for (const u8 purpose : {0, 1}) {
        Direction& direction = isServer == (purpose == 1) ? m_send : m_receive;
        direction.key = MakeStream(secrets, purpose);
        MakeKey(direction.codeKey, secrets, static_cast<u8>(purpose + 2));
    }
}

void CMsgCipher::Encipher(TArray<u8>* out, std::span<const u8> in) {
    while (!in.empty()) {
        const std::size_t bytes = std::min<std::size_t>(in.size(), CONTENT_MAX_BYTES);
        CptKeyCrypt(m_send.key, &m_send.content, in.first(bytes));
        const u32 begin = out->Count();
        CByteWriter writer(*out);
        writer.Write(static_cast<PacketBytes>(bytes));
        writer.WriteBytes(m_send.content.Span());
        u8 code[32];
        MakeCode(code, m_send.codeKey, m_send.packets++, out->Span().subspan(begin));
        writer.WriteBytes({code, CODE_BYTES});
        in = in.subspan(bytes);
    }
}

u32 CMsgCipher::Decipher(TArray<u8>* out, std::span<const u8> in) {
    for (CByteReader reader(in);;) {
        const u32 begin = reader.Position();
        const u32 bytes = reader.Read<PacketBytes>();
        if (reader.IsOk() && (!bytes || bytes > CONTENT_MAX_BYTES)) return MSG_CIPHER_FAULT;
        const std::span<const u8> content = reader.Bytes(bytes), received = reader.Bytes(CODE_BYTES);
        if (!reader.IsOk()) return begin;
        u8 code[32], difference = 0;
        MakeCode(code, m_receive.codeKey, m_receive.packets++, in.subspan(begin, sizeof(PacketBytes) + bytes));
        for (u32 i = 0; i < CODE_BYTES; ++i)  // all of them, so that the time tells nothing
            difference |= static_cast<u8>(code[i] ^ received[i]);
        if (difference) return MSG_CIPHER_FAULT;
        CptKeyCrypt(m_receive.key, &m_receive.content, content);
        out->Append(m_receive.content.Span());
    }
}
