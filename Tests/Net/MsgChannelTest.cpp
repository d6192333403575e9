/*
 * Tests how a channel packs records into bytes and unpacks them for handlers. Everything and
 * Nothing are registered on the game channel at start-up, both to send and to receive, so a test
 * can encode a record and dispatch it back into s_received or s_nothings. Meanings stays on a
 * channel local to its test. Dispatch has three outcomes here: 0 while bytes are missing,
 * MSG_FAULT for bytes that break a definition, and otherwise the message's length, even if a bad
 * value kept the handler from running.
 */
#include "Net/Msg/MsgChannel.h"

#include <cmath>

#include "Base/Log.h"
#include "Net/MessageTest.h"
#include "Net/NetGame.h"

namespace {

// The members follow FIELDS in order. Whole numbers take a u32 however narrow they travel, and the
// block and the list take two members each, a count and then the array.
struct Everything {
    static constexpr MsgField FIELDS[] = {900,       MSG_U8,      MSG_U16,    MSG_U32,     MSG_F32,
                                          MSG_ANGLE, MSG_POINT,   MSG_VECTOR, MsgText(20), MsgText(5),
                                          MSG_U8,    MsgBlock(7), MsgList(3), MSG_KEY};
    u32 id = FIELDS[0];
    u32 byte = 0, word = 0, dword = 0;
    f32 number = 0, angle = 0, point[2] = {}, vector[3] = {};
    char16_t name[20] = {}, tag[5] = {};
    u32 behind = 0;
    u32 bytes = 0;
    u8 data[7] = {};
    u32 count = 0, items[3] = {};
    GameKey key;
};
Everything MakeEverything() {
    return {.byte = 0x1FF,
            .word = 0xFFFF,
            .dword = 0x12345678,
            .number = -0.5f,
            .angle = 3,
            .point = {HUGE_VALF, 2},
            .vector = {1, 2, 3},
            .name = u"Anna of the Tarn",
            .tag = u"TARN",
            .behind = 7,
            .bytes = 3,
            .data = {1, 2, 3},
            .count = 2,
            .items = {10, 20},
            .key = {{1, 2, 3, 4}}};
}

struct Nothing {
    static constexpr MsgField FIELDS[] = {901};
    u32 id = FIELDS[0];
};

// Left as it is, this record has to pass, with some values right at the edge: small is 9 under a
// limit of 10, title is empty because it isn't needed, and point[0] is infinite. The test then
// spoils one value at a time.
struct Meanings {
    static constexpr MsgField FIELDS[] = {902,
                                          MsgBelow(10, MSG_U8),
                                          MSG_NEEDED | MSG_SKILL,
                                          MSG_SECONDS,
                                          MSG_POINT,
                                          MSG_PLACE,
                                          MSG_NEEDED | MsgCoded(8),
                                          MsgCoded(8),
                                          MsgList(4, MSG_FILE)};
    u32 id = FIELDS[0];
    u32 small = 9, skill = 1;
    f32 seconds = 0, point[2] = {HUGE_VALF, 0}, place[2] = {-5, 5};
    char16_t name[8] = {0x1234, 0x100}, title[8] = {};
    u32 fileCount = 2, files[4] = {0, 0x7FFFFFFF};
};

Everything s_received;
u32 s_nothings = 0;
const CMsgModule s_messages(MSG_CHANNEL_GAME, {MsgSend<Everything>(), MsgSend<Nothing>()},
                            {MsgReceive<[](const Everything& record) { s_received = record; }>(),
                             MsgReceive<[](const Nothing&) { ++s_nothings; }>()});

TArray<u8> Encode(const Everything& record) {
    TArray<u8> bytes;
    MsgChannelGet(MSG_CHANNEL_GAME).Encode(&bytes, &record, sizeof record);
    return bytes;
}
u32 Dispatch(std::span<const u8> bytes) {
    return MsgChannelGet(MSG_CHANNEL_GAME).Dispatch(bytes, nullptr);
}

}  // namespace

TEST(MsgChannel, CarriesEveryKindOfField) {
    const Everything sent = MakeEverything();
    ReceiveMessage(sent);
    EXPECT_EQ(s_received.byte, 0xFFu);  // only the named width travels
    // 0x1FF arrives as 0xFF. Putting the lost bit back lets one memcmp check all the other
    // members.
    s_received.byte = sent.byte;
    EXPECT_EQ(std::memcmp(&s_received, &sent, sizeof sent), 0);
}

TEST(MsgChannel, WaitsForTheRestOfAMessage) {
    TArray<u8> bytes = Encode(MakeEverything());
    // Every shorter piece, from no bytes up to one too few, has to give 0, which says that nothing
    // was used up yet.
    for (u32 i = 0; i < bytes.Count(); ++i)
        ASSERT_EQ(Dispatch(bytes.Span().first(i)), 0u) << i;
    const u32 length = bytes.Count();
    bytes.Add(0x12);  // the next one begins
    EXPECT_EQ(Dispatch(bytes.Span()), length);

    s_nothings = 0;
    // 901 is 0x385, so the id travels as 0x85, 0x03. Without fields these two bytes are the whole
    // message, and 0xFF is left for the next.
    EXPECT_EQ(Dispatch(std::to_array<u8>({901 & 0xFF, 901 >> 8, 0xFF})), 2u);
    EXPECT_EQ(s_nothings, 1u);
}

TEST(MsgChannel, RefusesWhatBreaksADefinition) {
    const TArray<u8> good = Encode(MakeEverything());
    // Offsets into the encoded MakeEverything(). The id takes 2 bytes and the fields before the
    // name 1 + 2 + 4 + 4 + 4 + 8 + 12, which makes 37. The name is a 2-byte length and 16
    // characters of 2 bytes, the tag 2 + 8, behind 1, so the block's length is at 82. Its 3 bytes
    // put the list's count at 87. Other texts or another block in MakeEverything() would move
    // these.
    constexpr u32 NAME = 37, BLOCK = 37 + 2 + 32 + 2 + 8 + 1, LIST = BLOCK + 2 + 3;
    struct Case {
        const char* what;
        u32 at;
        std::vector<u8> bytes;
    };
    // Lengths go low byte first. 20 characters leave the name no room for its closing zero, NAME +
    // 4 is its second character, and 8 and 4 are one more than the block and the list can hold.
    const Case cases[] = {
        {"unknown id", 0, {99, 3}},
        {"id beyond all", 0, {0xFF, 0xFF}},
        {"a text that fills its room", NAME, {20, 0}},
        {"an end within a text", NAME + 4, {0, 0}},
        {"a block that is too long", BLOCK, {8, 0}},
        {"a list that is too long", LIST, {4, 0}},
    };
    for (const Case& test : cases) {
        TArray<u8> bytes;
        bytes.Assign(good.Span());
        std::copy(test.bytes.begin(), test.bytes.end(), bytes.Data() + test.at);
        // The extra bytes make sure that a longer length isn't taken for a message still on its
        // way, which would give 0 instead of a fault.
        bytes.SetCountZeroed(bytes.Count() + 100);
        EXPECT_EQ(Dispatch(bytes.Span()), MSG_FAULT) << test.what;
    }
}

TEST(MsgChannel, DropsAMessageWithAValueThatCantBe) {
    // Static, because the handler is a template argument and can't capture a local.
    static u32 s_count = 0;
    CMsgChannel channel;
    const MsgDefinition sends = MsgSend<Meanings>(), receives = MsgReceive<[](const Meanings&) { ++s_count; }>();
    channel.Register({&sends, 1}, {&receives, 1});
    const auto isTaken = [&](void (*change)(Meanings&)) {
        Meanings record;
        change(record);
        TArray<u8> bytes;
        channel.Encode(&bytes, &record, sizeof record);
        // Dispatch returns the full length for a dropped message too, so only the handler's count
        // tells whether it was taken.
        const u32 before = s_count;
        EXPECT_EQ(channel.Dispatch(bytes.Span(), nullptr), bytes.Count());  // the connection goes on
        return s_count > before;
    };
    EXPECT_TRUE(isTaken([](Meanings&) {}));
    // Each change breaks one rule and leaves the rest of the record valid. A needed skill can't be
    // 0 and a needed text can't be empty, while title fails only once it holds a character that
    // can't be.
    constexpr void (*CHANGES[])(Meanings&) = {
        [](Meanings& m) { m.small = 10; },          [](Meanings& m) { m.skill = 0; },
        [](Meanings& m) { m.skill = SKILLS; },      [](Meanings& m) { m.seconds = -1; },
        [](Meanings& m) { m.seconds = HUGE_VALF; }, [](Meanings& m) { m.point[1] = NAN; },
        [](Meanings& m) { m.point[1] = 1e30f; },    [](Meanings& m) { m.place[1] = HUGE_VALF; },
        [](Meanings& m) { m.name[0] = 0; },         [](Meanings& m) { m.name[1] = 1; },
        [](Meanings& m) { m.title[0] = 1; },        [](Meanings& m) { m.files[1] = 0x80000000; },
    };
    for (const auto& change : CHANGES)
        EXPECT_FALSE(isTaken(change)) << &change - CHANGES;

    static std::u16string s_line;
    const LogSink sink = [](ELogSeverity, const char16_t* line) { s_line = line; };
    LogSinkRegister(sink);
    for (const auto& [change, member] :
         {std::pair(CHANGES[0], u"small"), {CHANGES[7], u"place"}, {CHANGES[11], u"fileCount"}}) {
        // The log has to name the member at fault. For a bad element of a list that is the list's
        // count, so files[1] is reported as fileCount.
        isTaken(change);
        EXPECT_NE(s_line.find(member), s_line.npos);
    }
    LogSinkUnregister(sink);
}

TEST(MsgChannel, TestsSeeWhatModulesSend) {
    CSentMessages sent;
    GcSendMessage(Nothing());
    GcSendMessage(MakeEverything());
    EXPECT_EQ(sent.Count(), 2u);
    sent.Take<Nothing>();
    // The watcher copies the record as the module passed it, before any narrowing, so Take returns
    // whole members.
    EXPECT_EQ(sent.Take<Everything>().dword, 0x12345678u);
    EXPECT_TRUE(sent.IsEmpty());
}
