#include "Realm/Portal.h"

#include <charconv>

#include "Base/ByteReader.h"
#include "Base/Crypt.h"
#include "Base/Str.h"
#include "Net/NetConst.h"

constexpr std::size_t MAX_HEAD_BYTES = 8 << 10;
constexpr std::size_t MAX_BODY_BYTES = 16 << 10;

// Of the header "Content-Length", whose name may be written in any case; 0: there is none.
static std::size_t GetContentLength(std::string_view head) {
    constexpr std::string_view NAME = "\r\ncontent-length:";
    std::string lower(head);
    for (char& c : lower)
        c = static_cast<char>(CharToLowerAscii(static_cast<u8>(c)));
    std::size_t at = lower.find(NAME);
    if (at == lower.npos) return 0;
    at = lower.find_first_not_of(' ', at + NAME.size());
    std::size_t length = 0;
    if (at != lower.npos) std::from_chars(lower.data() + at, lower.data() + lower.size(), length);
    return length;
}

std::size_t CPortalSession::Receive(std::span<const u8> bytes) {
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    const std::size_t headEnd = text.find("\r\n\r\n");
    if (headEnd == text.npos) return text.size() > MAX_HEAD_BYTES ? SESSION_END : 0;
    const std::size_t length = GetContentLength(text.substr(0, headEnd));
    if (m_isOver || length > MAX_BODY_BYTES) return SESSION_END;
    const std::string_view body = text.substr(headEnd + 4);
    if (body.size() < length) return 0;
    Hear({reinterpret_cast<const u8*>(body.data()), length});
    return bytes.size();
}

void CPortalSession::Send(TArray<u8>* out) {
    if (m_password && m_password->IsDone()) LogIn();
    out->Append(reinterpret_cast<const u8*>(m_answer.data()), static_cast<u32>(m_answer.size()));
    m_answer.clear();
}

static std::u16string ToWide(std::string_view text) {
    std::u16string wide(text.size() + 1, 0);
    wide.resize(StrFromUtf8(wide.data(), std::string(text).c_str(), static_cast<u32>(wide.size())));
    return wide;
}

void CPortalSession::Answer(std::string_view text) {
    const PortalSeed seed = CurveMakeSecret();
    CMsgCipher cipher;
    TArray<u8> sealed;
    if (!text.empty() && PortalStartCipher(&cipher, m_secret, m_clientKey, seed, true)) {
        sealed.Append(seed);
        cipher.Encipher(&sealed, {reinterpret_cast<const u8*>(text.data()), text.size()});
    }
    m_answer = text.empty() ? "HTTP/1.1 400 Bad Request\r\n" : "HTTP/1.1 200 OK\r\nContent-Type: text/xml\r\n";
    m_answer += "Connection: close\r\nContent-Length: " + std::to_string(sealed.Count()) + "\r\n\r\n";
    m_answer.append(reinterpret_cast<const char*>(sealed.Data()), sealed.Count());
    m_isOver = true;
}

void CPortalSession::Refuse(u32 result) {
    Answer(XmlWrite({{"Login", {{"result", std::to_string(result)}}}}));
}

void CPortalSession::Hear(std::span<const u8> question) {
    CByteReader reader(question);
    m_clientKey = reader.Read<CurveKey>();
    CMsgCipher cipher;
    TArray<u8> text;
    XmlDocument document;
    if (!PortalStartCipher(&cipher, m_secret, m_clientKey, {}, true) ||
        cipher.Decipher(&text, reader.Rest()) != reader.Left() ||
        !XmlRead({reinterpret_cast<const char*>(text.Data()), text.Count()}, &document) ||
        document.front().name != "Login")
        return Answer({});
    const XmlElement& login = document.front();
    m_email = ToWide(login.Get("name"));
    StrLower(m_email.data(), static_cast<u32>(m_email.size()));
    const std::u16string password = ToWide(login.Get("password"));
    if (m_email.empty() || password.empty()) return Refuse(NET_ERR_ACCOUNT_UNKNOWN);

    // As the client does it for what it tells the account server.
    const auto bytesOf = [](const std::u16string& wide) {
        return std::span(reinterpret_cast<const u8*>(wide.data()), wide.size() * sizeof(char16_t));
    };
    const std::span<const u8> parts[] = {bytesOf(m_email), bytesOf(password)};
    CptHashList(CPT_SHA256, m_digest, parts);
    StartHash();
}

void CPortalSession::StartHash() {
    m_password = m_accounts->StartHash(m_digest, m_accounts->Find(m_email.c_str()));
}

void CPortalSession::LogIn() {
    const PasswordHash password = std::exchange(m_password, nullptr);
    Account* account = m_accounts->Find(m_email.c_str());
    const bool isNewer = account && !account->password.empty() && account->password != password->setting;
    if (isNewer) return StartHash();  // somebody else was faster
    if (account && !m_accounts->CheckPassword(*account, *password))
        account = nullptr;
    else if (!account)
        account = m_accounts->Create(m_email.c_str(), *password);
    if (!account) return Refuse(NET_ERR_ACCOUNT_UNKNOWN);

    const GameKey key = m_accounts->GiveTicket(*account);
    std::string ticket;
    for (const u8 byte : std::span(reinterpret_cast<const u8*>(&key), sizeof key)) {
        ticket += StrHexDigit(byte >> 4);
        ticket += StrHexDigit(byte & 0xF);
    }
    Answer(XmlWrite({{"Login", {{"result", "0"}}},
                     {"Account", {{"name", std::string(m_email.begin(), m_email.end())}, {"ticket", ticket}}}}));
}
