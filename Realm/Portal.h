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
    bool IsOver() const override { return m_isOver; }

private:
    std::string Answer(std::span<const u8> question);
    std::string Answer(std::string_view question);

    CAccounts* m_accounts;
    const CurveKey& m_secret;  // by which clients know the realm
    std::string m_answer;
    bool m_isOver = false;
};
