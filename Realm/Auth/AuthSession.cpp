/*
 * Binds a connection to the account it is logged in with and back again, by a pair of pointers
 * that SetAccount changes together, and tells friends when the account goes offline.
 */
#include "Realm/Auth/AuthSession.h"

#include "Realm/Auth/Friends.h"
#include "Realm/Realm.h"

// Made on first use, because the static modules of other files register here before main, in no
// fixed order.
static CMsgChannel& GetChannel() {
    static CMsgChannel s_channel;
    return s_channel;
}

CAuthModule::CAuthModule(std::initializer_list<MsgDefinition> receives, std::initializer_list<MsgDefinition> sends) {
    GetChannel().Register(sends, receives);
}

CAuthSession::CAuthSession(CRealm* realm) : CMsgSession(GetChannel(), realm->key, realm->wireHash), m_realm(realm) {}

CAuthSession::~CAuthSession() {
    SetAccount(nullptr);
}

void CAuthSession::OnReady() {
    Say(AuthTerritory{.territory = REALM_TERRITORY});
}

void CAuthSession::SetAccount(Account* account) {
    if (account == m_account) return;
    if (m_account) {
        m_account->session = nullptr;
        FriendsTellStatus(*m_realm, *m_account);
    }
    m_account = account;
    m_ticketDigest = account ? account->ticketDigest : GameKey{};
    m_character.clear();
    if (!account) return;
    if (account->session) {  // somewhere else: that one has to leave
        // Cleared first, so that the other session's destructor finds nothing to undo and can't
        // wipe the pointer set below.
        account->session->m_account = nullptr;
        account->session->End();
    }
    account->session = this;  // his friends hear of it with his status, which he has yet to tell
}

Character* CAuthSession::GetCharacter() {
    return m_account ? m_account->Find(m_character.c_str()) : nullptr;
}
