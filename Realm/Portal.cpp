#include "Realm/Portal.h"

#include <charconv>

#include "Base/ByteReader.h"
#include "Base/Crypt.h"
#include "Base/Log.h"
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

    const std::string answer = Answer({reinterpret_cast<const u8*>(body.data()), length});
    m_answer = answer.empty() ? "HTTP/1.1 400 Bad Request\r\n" : "HTTP/1.1 200 OK\r\nContent-Type: text/xml\r\n";
    m_answer += "Connection: close\r\nContent-Length: " + std::to_string(answer.size()) + "\r\n\r\n" + answer;
    m_isOver = true;
    return bytes.size();
}

void CPortalSession::Send(TArray<u8>* out) {
    out->Append(reinterpret_cast<const u8*>(m_answer.data()), static_cast<u32>(m_answer.size()));
    m_answer.clear();
}

static std::u16string ToWide(std::string_view text) {
    std::u16string wide(text.size() + 1, 0);
    wide.resize(StrFromUtf8(wide.data(), std::string(text).c_str(), static_cast<u32>(wide.size())));
    return wide;
}

static std::string Refuse(u32 result) {
    return XmlWrite({{"Login", {{"result", std::to_string(result)}}}});
}

std::string CPortalSession::Answer(std::span<const u8> question) {
    CByteReader reader(question);
    const CurveKey clientKey = reader.Read<CurveKey>();
    CMsgCipher cipher;
    TArray<u8> text, out;
    if (!PortalStartCipher(&cipher, m_secret, clientKey, true)) return {};
    if (cipher.Decipher(&text, reader.Rest()) != reader.Left()) return {};
    const std::string answer = Answer(std::string_view(reinterpret_cast<const char*>(text.Data()), text.Count()));
    cipher.Encipher(&out, {reinterpret_cast<const u8*>(answer.data()), answer.size()});
    return {reinterpret_cast<const char*>(out.Data()), out.Count()};
}

std::string CPortalSession::Answer(std::string_view text) {
    XmlDocument question;
    if (!XmlRead(text, &question) || question.front().name != "Login") return {};
    const XmlElement& login = question.front();
    std::u16string email = ToWide(login.Get("name"));
    StrLower(email.data(), static_cast<u32>(email.size()));
    const std::u16string password = ToWide(login.Get("password"));
    if (email.empty() || password.empty()) return Refuse(NET_ERR_ACCOUNT_UNKNOWN);

    // As the client does it for what it tells the account server.
    const auto bytesOf = [](const std::u16string& wide) {
        return std::span(reinterpret_cast<const u8*>(wide.data()), wide.size() * sizeof(char16_t));
    };
    const std::span<const u8> parts[] = {bytesOf(email), bytesOf(password)};
    u8 digest[32];
    CptHashList(CPT_SHA256, digest, parts);

    Account* account = m_accounts->Find(email.c_str());
    if (account && !m_accounts->CheckPassword(*account, digest))
        account = nullptr;
    else if (!account)
        account = m_accounts->Create(email.c_str(), digest);
    if (!account) return Refuse(NET_ERR_ACCOUNT_UNKNOWN);
    const GameKey key = m_accounts->GiveTicket(*account);
    std::string ticket;
    for (const u8 byte : std::span(reinterpret_cast<const u8*>(&key), sizeof key)) {
        ticket += StrHexDigit(byte >> 4);
        ticket += StrHexDigit(byte & 0xF);
    }
    return XmlWrite({{"Login", {{"result", "0"}}},
                     {"Account", {{"name", std::string(email.begin(), email.end())}, {"ticket", ticket}}}});
}
