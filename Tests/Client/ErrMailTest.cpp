/*
 * Plays a mail server on a thread of its own and checks what the sender of error mails says to it
 * and how it judges the outcome. A test gives the server a function that answers its lines, sends
 * the fixed report through Send, which polls until the sender has finished, and then calls Heard
 * for what came in. Heard joins the thread, so it has to be called before the server goes out of
 * scope: a std::thread that is still joinable ends the whole process when it is destroyed.
 */
#include "Client/ErrMail.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <thread>

#include "Platform/PlatNet.h"
#include "Platform/PlatTime.h"

namespace {

// Answers each line of the dialogue and keeps everything that it's told.
class CMailServer {
public:
    // The reply to each line; an empty one closes the connection.
    using Reply = std::function<std::string(const std::string& line)>;
    explicit CMailServer(Reply reply) : m_reply(std::move(reply)) {
        // Port 0 lets the system pick a free one, which m_port receives for Address. The thread
        // starts last, since Serve reads the listener.
        m_listener = PlatTcpListen({0x7F000001, 0}, 1, &m_port);
        m_thread = std::thread([this] { Serve(); });
    }
    ~CMailServer() { PlatTcpClose(m_listener); }
    std::string Address() const { return "127.0.0.1:" + std::to_string(m_port); }
    std::string Heard() {
        // The join is also what makes m_heard readable here, because Serve appends to it without a
        // lock.
        if (m_thread.joinable()) m_thread.join();
        return m_heard;
    }

private:
    void Serve() {
        // The first to come wants to talk over TLS, which this server can't.
        int tcp;
        for (const bool isWelcome : {false, true}) {
            if (!PlatTcpWait(m_listener, 10000) || PlatTcpAccept(m_listener, &tcp) != PLAT_TCP_DONE) return;
            Say(tcp, "220-welcome\r\n220 here\r\n");
            if (!isWelcome) PlatTcpClose(tcp);
        }
        bool isMail = false;
        // Start of the first line that hasn't been looked at. It outlasts a receive, so a line
        // that comes in two pieces, "mail fr" and later the rest, is found once its line end is
        // there.
        std::size_t at = 0;
        for (u8 buffer[4096]; PlatTcpWait(tcp, 10000);) {
            u32 bytes = 0;
            if (PlatTcpReceiveSome(tcp, buffer, &bytes) != PLAT_TCP_DONE) break;
            m_heard.append(reinterpret_cast<char*>(buffer), bytes);
            for (std::size_t end; (end = m_heard.find("\r\n", at)) != m_heard.npos; at = end + 2) {
                const std::string line = m_heard.substr(at, end - at);
                // Between "data" and the lone "." the lines belong to the mail and get no reply.
                // The "." does get one, and as it isn't "data" it ends this state.
                if (isMail && line != ".") continue;
                const std::string reply = m_reply(line);
                if (reply.empty()) return PlatTcpClose(tcp);
                isMail = line == "data";
                Say(tcp, reply);
            }
        }
        PlatTcpClose(tcp);
    }
    static void Say(int tcp, const std::string& text) {
        EXPECT_EQ(PlatTcpSendAll(tcp, {reinterpret_cast<const u8*>(text.data()), text.size()}), PLAT_TCP_DONE);
    }

    Reply m_reply;
    int m_listener;
    u16 m_port = 0;
    std::string m_heard;
    std::thread m_thread;
};

// Replies of two lines, with a hyphen after the first code and a space after the second, make the
// client read on to the last one. The empty reply to "quit" hangs up.
std::string Accept(const std::string& line) {
    return line == "data" ? "354 go on\r\n" : line == "quit" ? "" : "250-one\r\n250 two\r\n";
}

// The text has two lines that begin with a dot. In a mail such a dot must be doubled, as a "."
// alone would end it.
const ErrReport& Report() {
    static ErrReport report = {1,
                               "Assertion",
                               "Qz",
                               "Source/Base/File.cpp",
                               12,
                               "",
                               "me@example.com",
                               {},
                               0,
                               "*--> Crash <--*\r\n.\r\n..x\r\nend"};
    return report;
}

EErrMail Send(std::span<const ErrMailServer> servers, const char16_t* notes, bool withReplyAddress) {
    CErrMail mail(Report(), servers);
    mail.Start(notes, withReplyAddress);
    EErrMail state;
    for (u32 seconds; (state = mail.Poll(&seconds)) == ERR_MAIL_SENDING;)
        PlatSleep(5);
    return state;
}

TEST(ErrMail, SpeaksToTheServerAndEscapesTheReport) {
    CMailServer server(Accept);
    // Needs a name of its own, because the pointer from c_str() is good only while the string
    // lives.
    const std::string address = server.Address();
    const ErrMailServer servers[] = {{"127.0.0.1:1", 10000}, {address.c_str(), 10000}};  // nobody listens at the first
    EXPECT_EQ(Send(servers, u"It was\n.\nlate: ü", true), ERR_MAIL_SENT);
    // The first string stands apart because in "\x08ehlo" the e would be read as one more hex
    // digit. Of the report, "." comes out as ".." and "..x" as "...x"; in the notes a bare "\n"
    // becomes "\r\n".
    EXPECT_EQ(server.Heard(),
              "\x08"
              "ehlo halcyra.example\r\nmail from:<noreply@halcyra.example>\r\nrcpt to:<crash@halcyra.example>\r\n"
              "data\r\nFrom: noreply@halcyra.example <noreply@halcyra.example>\r\nTo: crash@halcyra.example\r\n"
              "Subject: Error:Assertion Qz (File.cpp:12) (notes)\r\n"
              "Content-Type: text/plain; charset=\"utf-8\"\r\n\r\n"
              "*--> Crash <--*\r\n..\r\n...x\r\nend\r\n*--> Email from <--*\r\nme@example.com\r\n\r\n"
              "User notes:\r\nIt was\r\n..\r\nlate: ü\r\n\r\n.\r\nquit\r\n");
}

TEST(ErrMail, GreetsAnOlderServerAgain) {
    CMailServer server([](const std::string& line) {
        // The first line has a byte before "ehlo", so this searches instead of comparing. "helo"
        // doesn't contain "ehlo" and is accepted.
        return line.find("ehlo") == line.npos ? Accept(line) : "500-what\r\n500 what\r\n";
    });
    const std::string address = server.Address();
    const ErrMailServer servers[] = {{address.c_str(), 10000}};
    EXPECT_EQ(Send(servers, u"", false), ERR_MAIL_SENT);
    EXPECT_NE(server.Heard().find("\r\nhelo halcyra.example\r\nmail from:"), std::string::npos);
}

TEST(ErrMail, TellsNothingInTheClearToAServerThatOffersMore) {
    // The first reply refuses TLS. The second agrees, but two more lines in the clear follow it,
    // which mustn't pass for answers given over TLS. In both cases the mail has to fail before
    // "mail from".
    for (const char* const reply : {"454 not now\r\n", "220 go on\r\n250 hello\r\n250 hello\r\n"}) {
        CMailServer server([&](const std::string& line) {
            return line == "starttls" ? reply : "250-one\r\n250-STARTTLS\r\n250 two\r\n";
        });
        const std::string address = server.Address();
        const ErrMailServer servers[] = {{address.c_str(), 3000}};
        EXPECT_EQ(Send(servers, u"", false), ERR_MAIL_FAILED);
        const std::string heard = server.Heard();
        const std::string_view expected = *reply == '2' ? "starttls\r\n\x16\x03" : "starttls\r\n";  // TLS begins
        EXPECT_NE(heard.find(expected), heard.npos);
        EXPECT_EQ(heard.find("mail from"), heard.npos) << reply;
    }
}

TEST(ErrMail, TheServersLastWordDecides) {
    // An empty reply hangs up when the whole mail has arrived, and that counts as sent, while a
    // refusal counts as failed. Up to the "." the server agrees to everything.
    struct {
        const char* lastReply;
        EErrMail result;
    } const cases[] = {{"", ERR_MAIL_SENT}, {"554 refused\r\n", ERR_MAIL_FAILED}, {"250 ok\r\n", ERR_MAIL_SENT}};
    for (const auto& row : cases) {
        CMailServer server([&](const std::string& line) { return line == "." ? row.lastReply : Accept(line); });
        const std::string address = server.Address();
        const ErrMailServer servers[] = {{address.c_str(), 10000}};
        EXPECT_EQ(Send(servers, u"", false), row.result) << row.lastReply;
        const std::string heard = server.Heard();
        EXPECT_EQ(heard.find("notes"), heard.npos);
        EXPECT_EQ(heard.find("me@example.com"), heard.npos) << "the user didn't want it sent";
    }
    CMailServer server([](const std::string&) { return ""; });  // closes before it has the mail
    const std::string address = server.Address();
    const ErrMailServer servers[] = {{address.c_str(), 10000}};
    EXPECT_EQ(Send(servers, u"", false), ERR_MAIL_FAILED);
    // Joins the thread; the text itself doesn't matter here.
    server.Heard();
}

}  // namespace
