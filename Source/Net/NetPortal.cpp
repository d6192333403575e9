#include <algorithm>
#include <string>
#include <vector>

#include "Base/ByteReader.h"
#include "Base/DnsName.h"
#include "Base/Log.h"
#include "Base/OsStore.h"
#include "Base/Prop.h"
#include "Base/Str.h"
#include "Net/Msg/PortalXml.h"
#include "Net/Msg/ServerKey.h"
#include "Net/NetInternal.h"
#include "Net/NetLogin.h"
#include "Platform/PlatHttp.h"
#include "Platform/PlatLogin.h"
#include "Settings/Param.h"

// The account portal is a web service. It takes a password, or the ticket of a platform, and answers with the game
// accounts that belong to it, each with a ticket for the account server:
//
//   <Login game="qz1" name="anna@example.org" password="..." character="Anna"/>
//   <Login result="0"><Account name="anna@example.org" ticket="00112233445566778899AABBCCDDEEFF"/></Login>
//
// When it wants a second proof, it answers <Login result="0" code="4" session="..."/> and gets
//
//   <Code session="..." code="12345678" remember="1"/>

namespace {

constexpr u32 TIMEOUT_MS = 30'000;
constexpr u32 STATUS_OK = 200;
constexpr std::string_view SECURE = "https://", PLAIN = "http://";

struct Account {
    std::u16string name;
    GameKey ticket;
};

struct Portal {
    PlatHttp* http = nullptr;
    CurveKey secret = {}, realmKey = {};  // of the latest question to a portal on this machine; 0: it went elsewhere
    u32 number = 0;                       // of the latest question; 0: nobody waits for the answer
    char16_t loginName[NET_ACCOUNT_CHARS] = {};
    bool isOfPlatform = false;
    std::string session;
    std::vector<Account> accounts;
    std::vector<const char16_t*> names;  // of the accounts
    bool isWaitingForTicket = false;     // of the platform
    std::string platformTicket;
};
Portal s_portal;

std::string ToUtf8(const char16_t* text) {
    std::string out(StrUtf8Bytes(text), '\0');
    out.resize(StrToUtf8(out.data(), text, static_cast<u32>(out.size())));
    return out;
}

void Wipe(std::string& text) {
    OsSecureZero(text.data(), static_cast<u32>(text.size()));
    text.clear();
}
void Wipe(XmlDocument& document) {
    for (XmlElement& element : document)
        for (auto& [name, value] : element.attributes)
            Wipe(value);
}

struct AnswerHead {  // of NET_EVENT_PORTAL; the text follows
    u32 number;
    u32 status;
};

bool Decipher(TArray<u8>* out, std::span<const u8> answer) {
    CByteReader reader(answer);
    const auto seed = reader.Read<PortalSeed>();
    CMsgCipher cipher;
    return PortalStartCipher(&cipher, s_portal.secret, s_portal.realmKey, seed, false) &&
           cipher.Decipher(out, reader.Rest()) == reader.Left();
}

void OnAnswer(void* argument, u32 status, std::string_view body) {
    const std::span<const u8> bytes(reinterpret_cast<const u8*>(body.data()), body.size());
    TArray<u8> event;
    CByteWriter writer(event);
    writer.Write(AnswerHead{static_cast<u32>(reinterpret_cast<std::uintptr_t>(argument)), status});
    if (s_portal.secret == CurveKey{})
        writer.WriteBytes(bytes);
    else if (status == STATUS_OK && !Decipher(&event, bytes))
        event.Truncate(sizeof(AnswerHead));  // somebody else has answered
    NetPost(NET_EVENT_PORTAL, event.Data(), event.Count());
    OsSecureZero(event.Data(), event.Count());
}

void Stop() {
    s_portal.number = 0;
    if (s_portal.http) PlatHttpClose(s_portal.http);
    s_portal.http = nullptr;
    OsSecureZero(s_portal.secret.data(), sizeof s_portal.secret);
}

// The question as it travels; empty when nobody is there who may hear it.
std::string Encipher(std::string question) {
    const ExeAddress local{.host = 127};
    s_portal.secret = CurveMakeSecret();
    CMsgCipher cipher;
    TArray<u8> out;
    if (ServerKeyFind(local, &s_portal.realmKey) &&
        PortalStartCipher(&cipher, s_portal.secret, s_portal.realmKey, {}, false)) {
        out.Append(CurveGetPublic(s_portal.secret));
        cipher.Encipher(&out, {reinterpret_cast<const u8*>(question.data()), question.size()});
    }
    Wipe(question);
    return {reinterpret_cast<const char*>(out.Data()), out.Count()};
}

void Ask(XmlDocument question) {
    Stop();
    s_portal.number = NetNextNumber();
    if (EventContextIsPlayback()) return;
    const std::string url = NetPortalGetUrl();
    if (url.empty()) LogMsg(LOG_ERROR, "The account portal can only be reached with https");
    std::string body = XmlWrite(question);
    Wipe(question);
    if (url.starts_with(PLAIN)) body = Encipher(std::move(body));
    if (!url.empty() && !body.empty())
        s_portal.http = PlatHttpPost(url.c_str(), "text/xml", std::move(body), TIMEOUT_MS, OnAnswer,
                                     reinterpret_cast<void*>(std::uintptr_t{s_portal.number}));
    if (!s_portal.http) OnAnswer(reinterpret_cast<void*>(std::uintptr_t{s_portal.number}), 0, {});
}

// ---- A login ----

void End(u32 result) {
    NetTransaction request = NetTakeKind(NET_REQUEST_LOGIN);
    NetFinish(request, result);
}

bool Begin(const char16_t* loginName) {  // false: another one is running, which the event tells
    NetLogin record{};
    StrCopy(record.accountName, loginName, NET_ACCOUNT_CHARS);
    const bool isRunning = NetIsRequestRunning(NET_REQUEST_LOGIN);
    NetRequest(NET_REQUEST_LOGIN, {}, NET_EVENT_LOGIN, {reinterpret_cast<const u8*>(&record), sizeof record});
    return !isRunning;
}

void GoOnWith(const Account& account) {
    NetTicket ticket{.name = {}, .account = {}, .ticket = account.ticket, .isOfPlatform = s_portal.isOfPlatform};
    StrCopy(ticket.name, s_portal.loginName, NET_ACCOUNT_CHARS);
    StrCopy(ticket.account, account.name.c_str(), NET_ACCOUNT_CHARS);
    NetLoginWithTicket(ticket);
}

bool ReadAccount(const XmlElement& element, Account* account) {
    char16_t name[NET_ACCOUNT_CHARS];
    const std::string nameText(element.Get("name")), ticket(element.Get("ticket"));
    StrFromUtf8(name, nameText.c_str(), arrsize(name));
    account->name = name;
    const char* digits = ticket.c_str();
    return element.name == "Account" && *name && ticket.size() == 2 * sizeof account->ticket &&
           StrParseHex(&digits, sizeof account->ticket, reinterpret_cast<u8*>(&account->ticket), nullptr);
}

void OnAnswer(const XmlDocument& answer) {
    const XmlElement& login = answer.front();
    if (const u32 result = login.GetNumber("result")) return End(result);
    if (const u32 codeKind = login.GetNumber("code")) {
        s_portal.session = login.Get("session");
        NetPost(NET_EVENT_ONE_TIME_CODE, &codeKind, sizeof codeKind);
        return;
    }
    for (std::size_t i = 1; i < answer.size(); ++i)
        if (!ReadAccount(answer[i], &s_portal.accounts.emplace_back())) return End(NET_ERR_CONNECTION);
    for (const Account& account : s_portal.accounts)
        s_portal.names.push_back(account.name.c_str());
    if (s_portal.accounts.empty()) return End(NET_ERR_NO_GAME_ACCOUNT);
    if (s_portal.accounts.size() == 1) return GoOnWith(s_portal.accounts.front());
    for (const Account& account : s_portal.accounts)  // whoever logs in again has chosen before
        if (account.name == NetLoginGetAccount()) return GoOnWith(account);
    End(NET_ERR_CHOOSE_ACCOUNT);
}

void Login(const char16_t* loginName, XmlDocument question, bool isOfPlatform) {
    if (!Begin(loginName)) return Wipe(question);
    StrCopy(s_portal.loginName, loginName, NET_ACCOUNT_CHARS);
    s_portal.isOfPlatform = isOfPlatform;
    s_portal.names.clear();
    s_portal.accounts.clear();
    Ask(std::move(question));
}

}  // namespace

// A password goes over the net enciphered, or doesn't leave this machine.
std::string NetPortalGetUrl() {
    constexpr std::string_view LOCAL = "127.0.0.1";
    std::string url = ToUtf8(ParamGetString(PARAM_PORTAL));
    if (url.empty()) {
        char16_t host[128];
        if (const ExeAddress* const given = NetGetAuthServer()) {
            ExeAddrToString(*given, host, arrsize(host), EXE_ADDR_HOST_AND_PORT);
        } else {
            char16_t name[100];
            DnsNameBuild(0, u"Auth", 1, 1, arrsize(name), name, 0);
            StrPrintf(host, u"%s:%u", name, NET_DEFAULT_PORT);
        }
        url = ToUtf8(host);
    }
    const auto isLocal = [&](std::string_view address) {
        if (!address.starts_with(LOCAL) || address.find('@') != address.npos) return false;
        return address.size() == LOCAL.size() || address[LOCAL.size()] == ':' || address[LOCAL.size()] == '/';
    };
    if (url.starts_with(SECURE)) return url;
    if (url.starts_with(PLAIN)) return isLocal(std::string_view(url).substr(PLAIN.size())) ? url : std::string();
    return std::string(isLocal(url) ? PLAIN : SECURE) + url;
}

void NetPortalCancel() {
    Stop();
}

void NetPortalReset() {
    Stop();
    Wipe(s_portal.platformTicket);
    s_portal = {};
}

void NetPortalOnAnswer(std::span<const u8> data) {
    CByteReader reader(data);
    const AnswerHead head = reader.Read<AnswerHead>();
    if (!reader.IsOk() || head.number != s_portal.number) return;
    Stop();
    const std::span<const u8> body = reader.Rest();
    XmlDocument answer;
    if (head.status == STATUS_OK && XmlRead({reinterpret_cast<const char*>(body.data()), body.size()}, &answer) &&
        answer.front().name == "Login" && !answer.front().Get("result").empty()) {
        OnAnswer(answer);
    } else {
        LogMsg(LOG_ERROR, "The account portal doesn't answer as it should (%u)", head.status);
        End(NET_ERR_CONNECTION);
    }
    Wipe(answer);
}

void NetPortalHideTickets(std::span<u8> data) {
    constexpr std::string_view NAME = "ticket=\"";
    for (auto at = data.begin();;) {
        at = std::search(at, data.end(), NAME.begin(), NAME.end());
        if (at == data.end()) return;
        for (at += NAME.size(); at != data.end() && *at != '"'; ++at)
            *at = '0';  // it can still be read
    }
}

void NetGameClientPortalLogin(const char16_t* loginName, const char16_t* password, const char16_t* character) {
    if (!loginName) return NetAuthConnect();
    XmlDocument question(1);
    question[0].name = "Login";
    auto& attributes = question[0].attributes;
    attributes.reserve(4);  // so that no copy of the password stays behind
    attributes.emplace_back("game", ProductGetGameCode8());
    attributes.emplace_back("name", ToUtf8(loginName));
    attributes.emplace_back("password", ToUtf8(password ? password : u""));
    if (character && *character) attributes.emplace_back("character", ToUtf8(character));
    Login(loginName, std::move(question), false);
}

void NetGameClientPortalLoginSecondary(const char16_t* oneTimeCode, bool isRemembered) {
    if (!NetIsRequestRunning(NET_REQUEST_LOGIN)) return;
    Ask({{"Code",
          {{"session", s_portal.session}, {"code", ToUtf8(oneTimeCode)}, {"remember", isRemembered ? "1" : "0"}}}});
}

NetPortalAccounts NetGameClientGetPortalAccounts() {
    return {s_portal.names.data(), static_cast<u32>(s_portal.names.size())};
}

void NetGameClientChooseAccount(const char16_t* name) {
    if (!Begin(s_portal.loginName)) return;
    for (const Account& account : s_portal.accounts)
        if (account.name == name) return GoOnWith(account);
    End(NET_ERR_NO_GAME_ACCOUNT);
}

// ---- Through the platform ----

bool NetGameClientPlatformLoginAvailable() {
    IPlatLogin* const platform = PlatLoginGet();
    return ParamGetFlag(PARAM_PLATFORM_LOGIN) || (platform && platform->HasLogin());
}

bool NetGameClientPlatformCanLink() {
    return false;
}

u32 NetGameClientPlatformGetText(u32 string) {
    constexpr u32 TEXTS[] = {382144, 79626, 79624, 79627, 79628, 79629, 79630, 79631, 79632, 79625};
    if (string >= arrsize(TEXTS)) ASSERT_SWITCH(string);
    return TEXTS[string];
}

void NetGameClientPlatformRequestTicket() {
    Wipe(s_portal.platformTicket);
    s_portal.isWaitingForTicket = true;
    const auto post = [](std::span<const u8> ticket) {
        NetPost(NET_EVENT_PLATFORM_ANSWER, ticket.data(), static_cast<u32>(ticket.size()));
    };
    if (EventContextIsPlayback()) return;
    IPlatLogin* const platform = PlatLoginGet();
    if (!platform || !platform->RequestTicket("auth", post)) post({});
}

void NetPortalOnPlatformTicket(std::span<const u8> ticket) {
    if (!s_portal.isWaitingForTicket) return;
    s_portal.isWaitingForTicket = false;
    for (const u8 byte : ticket) {
        s_portal.platformTicket += StrHexDigit(byte >> 4);
        s_portal.platformTicket += StrHexDigit(byte & 0xF);
    }
    const u32 result = ticket.empty() ? NET_ERR_CONNECTION : NET_SUCCESS;
    NetPost(NET_EVENT_PLATFORM_TICKET, &result, sizeof result);
}

void NetGameClientPlatformCancelTicket() {
    s_portal.isWaitingForTicket = false;
    Wipe(s_portal.platformTicket);
}

void NetGameClientPlatformLogin(bool isCreating, const char16_t* displayName) {
    XmlElement login{
        "Login",
        {{"game", ProductGetGameCode8()}, {"platform", s_portal.platformTicket}, {"create", isCreating ? "1" : "0"}}};
    if (displayName) login.attributes.emplace_back("display", ToUtf8(displayName));
    Login(u"", {std::move(login)}, true);
}

void NetGameClientPlatformLink() {
    constexpr u32 RESULT = NET_ERR_NO_LINKING;
    NetPost(NET_EVENT_PLATFORM_LINK, &RESULT, sizeof RESULT);
}
