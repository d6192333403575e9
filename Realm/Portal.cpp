/*
 * Answers one login question with a ticket or a refusal. Hear reads the question and starts a
 * password hash, which is made while the session counts as busy. Speak looks whether the hash is
 * done, lets LogIn check it or create the account, and sends the answer, after which the session
 * is over.
 */
#include "Realm/Portal.h"

#include "Base/Crypt.h"
#include "Base/Str.h"
#include "Net/Msg/PortalXml.h"
#include "Net/NetConst.h"

constexpr std::size_t MAX_QUESTION_BYTES = 16 << 10;

std::size_t CPortalSession::Hear(std::span<const u8> words) {
    const std::string_view text(reinterpret_cast<const char*>(words.data()), words.size());
    const std::size_t end = text.find('\0');
    // A question ends with a null character; until one comes the session waits, but not beyond 16
    // KB.
    if (end == text.npos) return text.size() > MAX_QUESTION_BYTES ? SESSION_END : 0;
    const bool isFirst = !m_isOver && !m_password;
    return isFirst && OnQuestion(text.substr(0, end)) ? text.size() : SESSION_END;
}

void CPortalSession::Speak(TArray<u8>* out) {
    if (m_password && m_password->IsDone()) LogIn();
    out->Append(reinterpret_cast<const u8*>(m_answer.data()), static_cast<u32>(m_answer.size()));
    m_isOver |= !m_answer.empty();
    m_answer.clear();
}

static std::u16string ToWide(std::string_view text) {
    // UTF-16 never needs more units than UTF-8 has bytes, so this is room enough, with one unit to
    // spare.
    std::u16string wide(text.size() + 1, 0);
    wide.resize(StrFromUtf8(wide.data(), std::string(text).c_str(), static_cast<u32>(wide.size())));
    return wide;
}

void CPortalSession::Refuse(u32 result) {
    m_answer = XmlWrite({{"Login", {{"result", std::to_string(result)}}}});
}

bool CPortalSession::OnQuestion(std::string_view question) {
    XmlDocument document;
    if (!XmlRead(question, &document) || document.front().name != "Login") return false;
    const XmlElement& login = document.front();
    m_email = ToWide(login.Get("name"));
    // Before the hash and the search, so that both take the name in one spelling.
    StrLower(m_email.data(), static_cast<u32>(m_email.size()));
    const std::u16string password = ToWide(login.Get("password"));
    if (m_email.empty() || password.empty()) {
        Refuse(NET_ERR_ACCOUNT_UNKNOWN);
        return true;
    }

    // As the client does it for what it tells the account server.
    const auto bytesOf = [](const std::u16string& wide) {
        return std::span(reinterpret_cast<const u8*>(wide.data()), wide.size() * sizeof(char16_t));
    };
    const std::span<const u8> parts[] = {bytesOf(m_email), bytesOf(password)};
    CptHashList(CPT_SHA256, m_digest, parts);
    StartHash();
    return true;
}

void CPortalSession::StartHash() {
    m_password = m_accounts->StartHash(m_digest, m_accounts->Find(m_email.c_str()));
}

void CPortalSession::LogIn() {
    const PasswordHash password = std::exchange(m_password, nullptr);
    Account* account = m_accounts->Find(m_email.c_str());
    // Two sessions can ask for the same new name at once. The first to finish creates the account;
    // the second then finds a password there that its own hash wasn't made for, and has to hash
    // again with that account before it can be checked.
    const bool isNewer = account && !account->password.empty() && account->password != password->setting;
    if (isNewer) return StartHash();  // somebody else was faster
    if (account && !m_accounts->CheckPassword(*account, *password))
        account = nullptr;
    else if (!account)
        account = m_accounts->Create(m_email.c_str(), *password);
    if (!account) return Refuse(NET_ERR_ACCOUNT_UNKNOWN);

    const GameKey key = m_accounts->GiveTicket(*account);
    std::string ticket;
    // In the order of the key's bytes in memory, the high half first: 0x12 becomes "12".
    for (const u8 byte : std::span(reinterpret_cast<const u8*>(&key), sizeof key)) {
        ticket += StrHexDigit(byte >> 4);
        ticket += StrHexDigit(byte & 0xF);
    }
    m_answer = XmlWrite({{"Login", {{"result", "0"}}},
                         {"Account", {{"name", std::string(m_email.begin(), m_email.end())}, {"ticket", ticket}}}});
}
