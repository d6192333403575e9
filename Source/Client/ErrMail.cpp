#include "Client/ErrMail.h"

#include <atomic>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Base/Str.h"
#include "Platform/PlatNet.h"
#include "Platform/PlatTime.h"
#include "Platform/PlatTls.h"

namespace {

constexpr ErrMailServer SERVERS[] = {{"crash.halcyra.example:6112", 60000}};
constexpr std::string_view DOMAIN = "halcyra.example";
constexpr std::string_view SENDER = "noreply@halcyra.example";
constexpr std::string_view RECIPIENTS = "crash@halcyra.example";  // ';' separates several
constexpr u16 SMTP_PORT = 25;
constexpr u32 MAX_NOTES = 512;

// Servers refuse lines that don't end with CR LF, as those that the user types. Every line that begins with a dot gets
// another one: a dot alone would end the mail.
std::string MakeLines(std::string_view text) {
    std::string out;
    out.reserve(text.size() + 16);
    char last = '\n';
    for (const char c : text) {
        if (c == '\n' && last != '\r') out += '\r';
        if (c == '.' && last == '\n') out += '.';
        out += last = c;
    }
    return out;
}

std::string MakeMail(const ErrReport& report, const char* notes, bool withReplyAddress) {
    const char* file = report.file;
    for (const char* at = file; *at; ++at)
        if (*at == '\\' || *at == '/') file = at + 1;
    const std::string_view reply = withReplyAddress && *report.replyAddress ? report.replyAddress : SENDER;

    std::string mail;
    mail.append("From: ").append(SENDER).append(" <").append(SENDER).append(">\r\nTo: ").append(RECIPIENTS);
    mail.append("\r\nSubject: Error:").append(report.kind).append(" ").append(report.program).append(" (").append(file);
    mail.append(":").append(std::to_string(report.line)).append(*notes ? ") (notes)" : ")");
    mail.append("\r\nContent-Type: text/plain; charset=\"utf-8\"\r\n\r\n");
    std::string body = report.text;
    body.append("\r\n*--> Email from <--*\r\n").append(reply).append("\r\n\r\n").append(notes);
    return mail + MakeLines(body) + "\r\n.\r\n";
}

// To the server: over TLS when it can, so that nobody else reads the report.
class CLine {
public:
    explicit CLine(int tcp) : m_tcp(tcp) {}
    ~CLine() {
        if (m_tls)
            PlatTlsClose(m_tls);
        else
            PlatTcpClose(m_tcp);
    }
    CLine(const CLine&) = delete;
    CLine& operator=(const CLine&) = delete;

    bool IsSecret() const { return m_tls; }
    bool MakeSecret(const char* host, u32 timeoutMs, bool* isImpostor) {
        m_tls = PlatTlsStart(std::exchange(m_tcp, PLAT_TCP_NONE), host, timeoutMs, isImpostor);
        return m_tls;
    }

    void Say(std::string_view text) const {
        const std::span<const u8> bytes(reinterpret_cast<const u8*>(text.data()), text.size());
        m_tls ? PlatTlsSendAll(m_tls, bytes) : PlatTcpSendAll(m_tcp, bytes);
    }
    bool Hear(std::string* text) const {  // appends what has come in a moment; false at the end
        u8 buffer[1460];
        u32 bytes = 0;
        if (!m_tls && !PlatTcpWait(m_tcp, 100)) return true;
        const EPlatTcp result =
            m_tls ? PlatTlsReceiveSome(m_tls, buffer, &bytes) : PlatTcpReceiveSome(m_tcp, buffer, &bytes);
        text->append(reinterpret_cast<const char*>(buffer), bytes);
        return result == PLAT_TCP_DONE || (m_tls && result == PLAT_TCP_WOULD_BLOCK);
    }

private:
    PlatTls* m_tls = nullptr;
    int m_tcp = PLAT_TCP_NONE;
};

// The IPv4 addresses of a host; none after a while.
std::vector<u32> Resolve(const char* host) {
    struct Answer {
        std::vector<u32> hosts;
        CPlatEvent event;
    } answer;
    const auto take = [](void* argument, std::span<const u32> hosts) {
        Answer& answer = *static_cast<Answer*>(argument);
        answer.hosts.assign(hosts.begin(), hosts.end());
        answer.event.Set();
    };
    if (PlatLookup(host, take, &answer)) answer.event.Wait();
    return answer.hosts;
}

}  // namespace

struct CErrMail::Job {
    std::string mail;
    std::string host;
    u16 port = SMTP_PORT;
    u32 timeoutMs = 0;
    std::atomic<bool> isCancelled{false};

    static u32 Run(void* argument) {  // answers 0 when the mail is sent
        const std::unique_ptr<std::shared_ptr<Job>> job(static_cast<std::shared_ptr<Job>*>(argument));
        return (*job)->Send() ? 0 : 1;
    }

    bool Send() {
        const std::vector<u32> addresses = Resolve(host.c_str());
        for (const bool isSecret : {true, false})
            for (const u32 address : addresses) {
                const int tcp = PlatTcpConnect({address, port}, timeoutMs / 2);
                if (tcp == PLAT_TCP_NONE) continue;
                CLine line(tcp);
                bool isImpostor = false;
                if (!isSecret || line.MakeSecret(host.c_str(), timeoutMs / 2, &isImpostor)) return Talk(line);
                if (isImpostor) return false;
            }
        return false;
    }

    // What is said in answer to each reply. Other lines are passed over; the server closes when it has enough. One that
    // has offered TLS hears nothing more without it.
    bool Talk(CLine& line) {
        const auto say = [&line](std::string_view text) { line.Say(text); };
        if (port != SMTP_PORT) say("\x08");
        enum { HELLO, OFFER, SECRET, FROM, TO, DATA, MAIL, END } state = HELLO;
        bool offersTls = false;
        const std::string hello = "ehlo " + std::string(DOMAIN) + "\r\n",
                          from = "mail from:<" + std::string(SENDER) + ">\r\n";
        std::string_view recipients = RECIPIENTS;
        std::string received;
        while (!isCancelled) {
            if (!line.Hear(&received)) break;
            for (std::size_t end; (end = received.find('\n')) != received.npos; received.erase(0, end + 1)) {
                if (state == OFFER && end >= 12 && !StrCmpI(&received[4], "starttls", 8)) offersTls = true;
                if (end < 4 || received[3] != ' ') continue;  // more lines of the same reply follow
                const bool isRefused = received[0] != (state == MAIL ? '3' : '2');
                if (isRefused && (state == SECRET || state == END)) return false;
                if (isRefused && state == OFFER) {  // by an older one
                    say("helo " + std::string(DOMAIN) + "\r\n");
                    state = FROM;
                }
                if (isRefused) continue;
                switch (state) {
                    case HELLO:
                        say(hello);
                        state = OFFER;
                        break;
                    case OFFER:
                        if (offersTls && !line.IsSecret()) {
                            say("starttls\r\n");
                            state = SECRET;
                            break;
                        }
                        [[fallthrough]];
                    case FROM:
                        say(from);
                        state = TO;
                        break;
                    case SECRET:
                        if (bool isImpostor; !line.MakeSecret(host.c_str(), timeoutMs / 2, &isImpostor)) return false;
                        received.clear();  // what came before that doesn't count
                        say(hello);
                        state = OFFER;
                        break;
                    case TO: {
                        recipients.remove_prefix(std::min(recipients.find_first_not_of(' '), recipients.size()));
                        const std::size_t next = recipients.find(';');
                        say("rcpt to:<" + std::string(recipients.substr(0, next)) + ">\r\n");
                        if (next == recipients.npos)
                            state = DATA;
                        else
                            recipients.remove_prefix(next + 1);
                        break;
                    }
                    case DATA:
                        say("data\r\n");
                        state = MAIL;
                        break;
                    case MAIL:
                        say(mail);
                        state = END;
                        break;
                    case END:
                        say("quit\r\n");
                        return true;
                }
            }
        }
        return state == END && !isCancelled;  // some servers just close when they have it
    }
};

CErrMail::CErrMail(const ErrReport& report) : CErrMail(report, SERVERS) {}

CErrMail::CErrMail(const ErrReport& report, std::span<const ErrMailServer> servers)
    : m_report(report), m_servers(servers) {}

CErrMail::~CErrMail() {
    StopAttempt();
}

void CErrMail::Start(const char16_t* notes, bool withReplyAddress) {
    char text[1536];
    char16_t cut[MAX_NOTES];
    StrCopy(cut, notes, MAX_NOTES);
    StrToUtf8(text, cut, sizeof text);
    if (*text) StrPrintf(m_notes, "User notes:\r\n%s\r\n", text);
    m_withReplyAddress = withReplyAddress;
    StartAttempt();
}

void CErrMail::StartAttempt() {
    StopAttempt();
    const ErrMailServer& server = m_servers[m_attempts++];
    m_job = std::make_shared<Job>();
    m_job->mail = MakeMail(m_report, m_notes, m_withReplyAddress);
    const char* const colon = StrChr(server.address, ':');
    m_job->host = colon ? std::string(server.address, colon) : server.address;
    if (colon) m_job->port = static_cast<u16>(StrToUnsigned(colon + 1));
    m_job->timeoutMs = server.timeoutMs;
    m_deadline = PlatTimeMs() + server.timeoutMs;
    auto* const argument = new std::shared_ptr<Job>(m_job);
    m_thread = PlatThreadCreate(Job::Run, argument, "ErrMail");
    if (m_thread)
        PlatThreadResume(m_thread);
    else
        delete argument;
}

void CErrMail::StopAttempt() {
    if (m_job) m_job->isCancelled = true;
    if (m_thread) PlatThreadClose(m_thread);
    m_thread = nullptr;
}

EErrMail CErrMail::Poll(u32* secondsLeft) {
    const i32 left = static_cast<i32>(m_deadline - PlatTimeMs());
    *secondsLeft = left > 0 ? static_cast<u32>(left) / 1000 : 0;
    const bool hasEnded = !m_thread || PlatThreadWait(m_thread, 0);
    if (m_thread && hasEnded && !PlatThreadGetExitCode(m_thread)) return ERR_MAIL_SENT;
    if (!hasEnded && left > 0) return ERR_MAIL_SENDING;
    if (m_attempts == m_servers.size()) return ERR_MAIL_FAILED;
    StartAttempt();
    return ERR_MAIL_SENDING;
}
