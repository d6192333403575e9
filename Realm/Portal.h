#pragma once
#include <string_view>

#include "Net/Msg/PortalXml.h"
#include "Realm/Accounts.h"
#include "Realm/Server.h"

// The account portal: a web service that takes passwords and gives tickets for the account server. Its language stands
// in Net/Msg/PortalXml.h.

constexpr u8 CONNECT_PORTAL = 'P';  // of "POST"

class CPortalSession : public CSession {
public:
    CPortalSession(CAccounts* accounts, const CurveKey& secret) : m_accounts(accounts), m_secret(secret) {}
    std::size_t Receive(std::span<const u8> bytes) override;
    void Send(TArray<u8>* out) override;
    bool IsBusy() const override { return m_password != nullptr; }
    bool IsOver() const override { return m_isOver; }

private:
    void Hear(std::span<const u8> question);
    void StartHash();
    void LogIn();
    void Refuse(u32 result);
    void Answer(std::string_view text);  // nothing: the question makes no sense

    CAccounts* m_accounts;
    const CurveKey& m_secret;  // by which clients know the realm
    CurveKey m_clientKey;
    std::u16string m_email;
    u8 m_digest[32];
    PasswordHash m_password;  // that is being made
    std::string m_answer;
    bool m_isOver = false;
};
