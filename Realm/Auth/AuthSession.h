#pragma once
#include "Base/Str.h"
#include "Net/AuthWire.h"
#include "Realm/Accounts.h"
#include "Realm/MsgSession.h"

// A client's connection to the account server. The files beside this one deal with its messages, each with those of one
// subject. A request of somebody who isn't logged in is refused before its handler sees it.

class CRealm;

class CAuthSession : public CMsgSession {
public:
    explicit CAuthSession(CRealm* realm);
    ~CAuthSession() override;

    bool IsKnown() const override { return m_account; }

    CRealm& GetRealm() { return *m_realm; }
    Account* GetAccount() { return m_account; }  // null before the login
    void SetAccount(Account* account);
    const GameKey& GetTicketDigest() const { return m_ticketDigest; }  // by which it was logged in
    Character* GetCharacter();                             // that was chosen; null: none
    void SetCharacter(const std::u16string& name) { m_character = name; }

    void Refuse(u32 transaction, u32 result) { Say(AuthResult{.transaction = transaction, .result = result}); }
    void Accept(u32 transaction) { Refuse(transaction, NET_SUCCESS); }
    void SayAccount();  // what the account has that is logged in

private:
    u32 OnConnect(const MsgHello&) override { return NET_SUCCESS; }
    void OnReady() override;
    void* GetHandlerArgument() override { return this; }

    CRealm* m_realm;
    Account* m_account = nullptr;
    GameKey m_ticketDigest;
    std::u16string m_character;
};

// The messages that describe a character all end alike.
template <class Message>
Message AuthMakeCharacter(const Account& account, const Character& character) {
    Message message{};
    message.gameKey = account.key;
    StrCopy(message.name, character.name.c_str(), AUTH_NAME);
    message.status = character.status;
    message.bytes = std::min(static_cast<u32>(character.summary.size()), AUTH_SUMMARY);
    std::copy_n(character.summary.begin(), message.bytes, message.summary);
    return message;
}

const Character* AuthFindLastPlayed(const Account& account);  // null: nobody knows

struct CAuthModule {
    CAuthModule(std::initializer_list<MsgDefinition> receives, std::initializer_list<MsgDefinition> sends);
};

// For a request with a transaction number: the handler of somebody who is logged in.
template <auto handler, class Request>
MsgDefinition AuthReceiveAs(void (*)(CAuthSession&, Account&, const Request&)) {
    return MsgReceive<[](CAuthSession& session, const Request& request) {
        if (Account* const account = session.GetAccount())
            handler(session, *account, request);
        else if constexpr (requires { request.transaction; })
            session.Refuse(request.transaction, NET_ERR_LOGIN_AGAIN);
    }>();
}
template <auto handler>
MsgDefinition AuthReceive() {
    return AuthReceiveAs<handler>(+handler);
}
