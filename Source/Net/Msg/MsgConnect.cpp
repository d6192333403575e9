/*
 * Agrees on the secrets of one connection and starts its cipher with them. Each object draws its
 * own random values when it is made. The client calls Ask, then Agree with the reply, the server
 * calls Answer, and both end in Start, which feeds three shared secrets and both messages to the
 * cipher.
 */
#include "Net/Msg/MsgConnect.h"

#include "Base/BigNum.h"
#include "Base/OsStore.h"
#include "MsgWireHash.h"  // which the build makes of all *Wire.h
#include "Platform/PlatSystem.h"

// A prime p of which (p - 1) / 2 is prime as well, the least significant byte first. With the generator 4 nobody can
// force the secret into a few values, but for those that Agree refuses.
constexpr u8 MODULUS[MSG_PUBLIC_BYTES] = {0xF3, 0xF1, 0xFB, 0xB4, 0x0E, 0x14, 0x33, 0x76, 0x69, 0x93, 0xC4, 0xEE, 0x83,
                                          0x75, 0x2E, 0x93, 0x15, 0x5D, 0xBF, 0xCD, 0x64, 0x9E, 0x73, 0x68, 0xCC, 0x2B,
                                          0x01, 0x43, 0x31, 0x9D, 0x36, 0x19, 0x43, 0x1D, 0xD2, 0xC9, 0xBC, 0x1F, 0x0B,
                                          0xBC, 0xFE, 0x50, 0xFF, 0xBD, 0x6D, 0xD0, 0xE0, 0x24, 0xD8, 0x50, 0x5D, 0xB7,
                                          0x5B, 0xB6, 0x05, 0x7A, 0x3A, 0xB5, 0x95, 0x83, 0x8D, 0xCD, 0xDA, 0xF1};
constexpr u32 GENERATOR = 4;

u32 MsgGetWireHash() {
    return MSG_WIRE_HASH;
}

template <class T>
static std::span<const u8> BytesOf(const T& record) {
    return {reinterpret_cast<const u8*>(&record), sizeof record};
}

static void CopyNumber(u8 (&out)[MSG_PUBLIC_BYTES], const CBigNum& number) {
    const std::span<const u8> data = number.GetData();
    // Fills up with zeros a number that needs fewer than 64 bytes, so that both sides hash the
    // same length.
    std::memset(out, 0, sizeof out);
    std::copy(data.begin(), data.end(), out);
}

CMsgAgreement::CMsgAgreement() {
    const bool isRandom = PlatRandomBytes(m_secret);
    ASSERT(isRandom);
    CBigNum value;
    value.ModExp(CBigNum(GENERATOR), CBigNum(m_secret), CBigNum(MODULUS));
    CopyNumber(m_publicValue, value);
}

CMsgAgreement::~CMsgAgreement() {
    OsSecureZero(m_secret, sizeof m_secret);
    OsSecureZero(m_curveSecret.data(), sizeof m_curveSecret);
}

const MsgConnect& CMsgAgreement::Ask(u8 protocol) {
    // Kept in the object because Agree hashes the message as it was sent; without Ask before it,
    // the two sides would get different keys.
    m_connect.protocol = protocol;
    std::ranges::copy(m_publicValue, m_connect.publicValue);
    m_connect.curveValue = PlatCurveGetPublic(m_curveSecret);
    return m_connect;
}

bool CMsgAgreement::Agree(const PlatCurveKey& serverKey, const MsgConnectReply& reply, CMsgCipher* cipher) const {
    // The client uses its one curve secret with both of the server's values. Answer mirrors this,
    // with the fresh pair first there as well, so that the shared values match in order.
    return Start({m_curveSecret, reply.curveValue}, {m_curveSecret, serverKey}, m_connect, reply, false, cipher);
}

bool CMsgAgreement::Answer(const PlatCurveKey& serverSecret, const MsgConnect& connect, MsgConnectReply* reply,
                           CMsgCipher* cipher) const {
    // The reply has to be complete before Start, which hashes it.
    std::ranges::copy(m_publicValue, reply->publicValue);
    reply->curveValue = PlatCurveGetPublic(m_curveSecret);
    return Start({m_curveSecret, connect.curveValue}, {serverSecret, connect.curveValue}, connect, *reply, true,
                 cipher);
}

bool CMsgAgreement::Start(const CurvePair& fresh, const CurvePair& lasting, const MsgConnect& connect,
                          const MsgConnectReply& reply, bool isServer, CMsgCipher* cipher) const {
    const CBigNum modulus(MODULUS);
    CBigNum secret, square;
    // Both reach the same number, since 4^a raised to b equals 4^b raised to a.
    secret.ModExp(CBigNum(isServer ? connect.publicValue : reply.publicValue), CBigNum(m_secret), modulus);
    square.ModExp(secret, CBigNum(2), modulus);
    // Modulo a prime only 0, 1 and p - 1 have a square of 0 or 1. A public value of p - 1, for
    // instance, gives 1 or p - 1 whatever the own secret is.
    if (square.Compare(CBigNum(1)) <= 0) return false;

    u8 number[MSG_PUBLIC_BYTES];
    CopyNumber(number, secret);
    PlatCurveKey shared[2];
    const bool isSecret = PlatCurveAgree(fresh.secret, fresh.otherValue, &shared[0]) &&
                          PlatCurveAgree(lasting.secret, lasting.otherValue, &shared[1]);
    // With all that was said, so that both have to have heard the same.
    const std::span<const u8> secrets[] = {number, shared[0], shared[1], BytesOf(connect), BytesOf(reply)};
    // Without a start the cipher stays as it was, but the buffers are wiped either way.
    if (isSecret) cipher->Start(secrets, isServer);
    OsSecureZero(number, sizeof number);
    OsSecureZero(shared, sizeof shared);
    return isSecret;
}
