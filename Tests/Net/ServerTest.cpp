#include "Realm/Server.h"

#include <gtest/gtest.h>

#include <string>

namespace {

struct Diary final : ISessions {
    struct Session final : CSession {
        Session(std::string* text, u8 name) : m_text(text), m_name(static_cast<char>(name)) {}
        ~Session() override { *m_text += std::string("-") + m_name; }
        std::size_t Receive(std::span<const u8> bytes) override {
            for (const u8 byte : bytes)
                *m_text += static_cast<char>(byte);
            return bytes.size();
        }
        void Send(TArray<u8>*) override {}

        std::string* m_text;
        char m_name;
    };
    std::unique_ptr<CSession> Create(u8 protocol) override { return std::make_unique<Session>(&text, protocol); }

    std::string text;
};

}  // namespace

// A player who leaves says so at his login, whose connection is the older one, and then ends both.
TEST(Server, HearsWhatCameAtOnceFromTheOldestConnectionFirst) {
    Diary diary;
    CServer server(&diary);
    ASSERT_TRUE(server.Listen({0x7F000001, 0}));
    int clients[3];
    for (const u8 name : {'a', 'b', 'c'}) {
        int& client = clients[name - 'a'];
        client = PlatTcpConnect({0x7F000001, server.GetPort()}, 1000);
        ASSERT_EQ(PlatTcpSendAll(client, {&name, 1}), PLAT_TCP_DONE);
        while (diary.text.empty() || diary.text.back() != name)
            server.Run(10);
    }
    const u8 word = '!';
    PlatTcpClose(clients[1]);
    ASSERT_EQ(PlatTcpSendAll(clients[2], {&word, 1}), PLAT_TCP_DONE);
    ASSERT_EQ(PlatTcpSendAll(clients[0], {&word, 1}), PLAT_TCP_DONE);
    PlatTcpClose(clients[0]);
    while (diary.text.size() < 9)
        server.Run(10);
    EXPECT_EQ(diary.text, "abc!-b!-a");
    PlatTcpClose(clients[2]);
}
