#pragma once
#include <string_view>

#include "Realm/Accounts.h"
#include "Realm/SealedSession.h"

// The account portal: takes passwords and gives tickets for the account server. Its language stands in
// Net/Msg/PortalXml.h.

class CPortalSession : public CSealedSession {
public:
    CPortalSession(CAccounts* accounts, const PlatCurveKey& secret) : CSealedSession(secret), m_accounts(accounts) {}
    bool IsBusy() const override { return m_password != nullptr; }
    bool IsOver() const override { return m_isOver; }

protected:
    std::size_t Hear(std::span<const u8> words) override;
    void Speak(TArray<u8>* out) override;

private:
    bool OnQuestion(std::string_view question);  // false: it makes no sense
    void StartHash();
    void LogIn();
    void Refuse(u32 result);

    CAccounts* m_accounts;
    std::u16string m_email;
    u8 m_digest[32];
    PasswordHash m_password;  // that is being made
    std::string m_answer;
    bool m_isOver = false;
};
