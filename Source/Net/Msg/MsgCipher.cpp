/*
 * Cuts bytes into sealed packets and opens them again. Start makes one key for each direction from
 * the shared secrets. Each direction also counts its packets, and both sides must count alike, so
 * packets have to be opened in the order they were sealed.
 */
#include "Net/Msg/MsgCipher.h"

#include <algorithm>
#include <vector>

#include "Base/ByteReader.h"
#include "Base/Crypt.h"
#include "Base/OsStore.h"

using PacketBytes = u16;  // of the content, which follows; the code ends the packet
static_assert(sizeof(PacketBytes) + MSG_CIPHER_CONTENT + sizeof(PlatSealCode) == 1460);

CMsgCipher::~CMsgCipher() {
    for (Direction* direction : {&m_send, &m_receive})
        OsSecureZero(direction->key.data(), sizeof direction->key);
}

void CMsgCipher::Start(std::span<const std::span<const u8>> secrets, bool isServer) {
    std::vector<std::span<const u8>> parts(secrets.begin(), secrets.end());
    // Side 0 is what the client says, side 1 what the server says. The client's m_send thus gets
    // the same key as the server's m_receive.
    for (const u8 side : {0, 1}) {
        Direction& direction = isServer == (side == 1) ? m_send : m_receive;
        parts.push_back({&side, 1});
        CptHashList(CPT_SHA256, direction.key.data(), parts);
        parts.pop_back();
    }
}

// The packet's number goes into its code, so that each is good for one place.
void CMsgCipher::Encipher(TArray<u8>* out, std::span<const u8> in) {
    while (!in.empty()) {
        // 3000 bytes become packets of 1442, 1442 and 116.
        const auto bytes = static_cast<PacketBytes>(std::min<std::size_t>(in.size(), MSG_CIPHER_CONTENT));
        const u32 begin = out->Count();
        CByteWriter writer(*out);
        writer.Write(bytes);
        writer.WriteBytes(in.first(bytes));
        const std::span<u8> packet = out->Span().subspan(begin);
        const std::span<u8> head = packet.first(sizeof bytes), content = packet.subspan(sizeof bytes);
        writer.Write(PlatSealClose(m_send.key, m_send.packets++, head, content));
        in = in.subspan(bytes);
    }
}

u32 CMsgCipher::Decipher(TArray<u8>* out, std::span<const u8> in) {
    for (CByteReader reader(in);;) {
        const u32 begin = reader.Position();
        const auto bytes = reader.Read<PacketBytes>();
        // Encipher writes no empty packet. Refusing a bad length at once avoids waiting for its
        // content.
        if (reader.IsOk() && (!bytes || bytes > MSG_CIPHER_CONTENT)) return MSG_CIPHER_FAULT;
        const std::span<const u8> sealed = reader.Bytes(bytes);
        const auto code = reader.Read<PlatSealCode>();
        // The rest of a cut-off packet is still to come. Its number isn't used up, so it can be
        // offered again.
        if (!reader.IsOk()) return begin;
        const u32 said = out->Append(sealed);
        const std::span<const u8> head = in.subspan(begin, sizeof bytes);
        if (PlatSealOpen(m_receive.key, m_receive.packets++, head, out->Span().subspan(said), code)) continue;
        // Removes only the failed packet; what earlier ones in this call said stays.
        out->Truncate(said);
        return MSG_CIPHER_FAULT;
    }
}
