/*
 * Feeds a byte stream through a message channel whose receive handlers encode each record straight
 * back into s_again, and aborts if those bytes differ from the ones Dispatch took. Each pass drops
 * the taken bytes from the front, and the run ends when Dispatch returns 0 or MSG_FAULT.
 */
#include <algorithm>
#include <cstdlib>

#include "Net/AuthWire.h"
#include "Net/GameWire.h"
#include "Net/Msg/MsgChannel.h"

// What a server may send: a message that is accepted says the same when it is sent again.

static CMsgChannel s_channel;
static TArray<u8> s_again;

template <class Record>
static void SendAgain(const Record& record) {
    s_again.Truncate(0);
    s_channel.Encode(&s_again, &record, sizeof record);
}

template <class... Records>
static void Register() {
    // The same records are registered in both directions, since SendAgain encodes through the very
    // channel that dispatched them.
    const MsgDefinition sends[] = {MsgSend<Records>()...};
    const MsgDefinition receives[] = {MsgReceive<SendAgain<Records>>()...};
    s_channel.Register(sends, receives);
}

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    Register<GamePong, GameServerLoad, AuthTerritory, AuthResult, AuthPreferences, AuthAccount, AuthCharacter,
             AuthLoginDone, AuthCharacterPlayed, AuthGameGranted, AuthMotd, AuthDistrictCounts, AuthFriend,
             AuthShopOffer, AuthShopReceipt>();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    std::span<const u8> rest(bytes, size);
    for (;;) {
        s_again.Truncate(0);
        const u32 taken = s_channel.Dispatch(rest, nullptr);
        if (!taken || taken == MSG_FAULT) return 0;
        const bool isDropped = s_again.IsEmpty();  // for a value that can't be
        if (!isDropped && !std::ranges::equal(s_again, rest.first(taken))) std::abort();
        rest = rest.subspan(taken);
    }
}
