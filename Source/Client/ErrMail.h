#pragma once
#include <memory>
#include <span>

#include "Base/ErrReport.h"
#include "Platform/PlatThread.h"

// Mails a crash report to the maker, from the process that shows its dialog. The mail goes out on a thread of
// its own; the dialog asks about twenty times a second how far it is:
//
//   CErrMail mail(report);
//   mail.Start(notes, true);
//   while ((state = mail.Poll(&secondsLeft)) == ERR_MAIL_SENDING) ...

struct ErrMailServer {
    const char* address;  // "host:port"; without a port it's 25
    u32 timeoutMs;
};

enum EErrMail : u32 { ERR_MAIL_SENDING, ERR_MAIL_SENT, ERR_MAIL_FAILED };

class CErrMail {
public:
    explicit CErrMail(const ErrReport& report);  // which outlives the process's mails
    CErrMail(const ErrReport& report, std::span<const ErrMailServer> servers);
    ~CErrMail();  // gives up what isn't sent yet
    CErrMail(const CErrMail&) = delete;
    CErrMail& operator=(const CErrMail&) = delete;

    void Start(const char16_t* notes, bool withReplyAddress);  // once
    EErrMail Poll(u32* secondsLeft);                           // tries the next server when one has failed

private:
    struct Job;
    void StartAttempt();
    void StopAttempt();

    const ErrReport& m_report;
    std::span<const ErrMailServer> m_servers;
    char m_notes[1536 + 32] = {};
    bool m_withReplyAddress = false;
    u32 m_attempts = 0;
    u32 m_deadline = 0;
    std::shared_ptr<Job> m_job;
    PlatThread* m_thread = nullptr;
};
