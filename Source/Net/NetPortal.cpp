/*
 * Turns a password or a platform's ticket into a ticket for the account server. Login registers
 * the request and Ask sends the question, by https or, to a local address, through a
 * CLocalQuestion. Both ways report by an event, so NetPortalOnAnswer handles the answer away from
 * the network's threads. The login then ends, waits for a code, leaves the choice among several
 * accounts to the player, or goes on in NetLoginWithTicket. s_portal holds the one question that
 * can be open, and its number tells a current answer from a late one.
 */
#include <algorithm>
#include <string>
#include <vector>

#include "Base/ByteReader.h"
#include "Base/DnsName.h"
#include "Base/Handle.h"
#include "Base/Lock.h"
#include "Base/Log.h"
#include "Base/OsStore.h"
#include "Base/Prop.h"
#include "Base/Socket.h"
#include "Base/Str.h"
#include "Net/Msg/MsgCall.h"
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

struct Account {
    std::u16string name;
    GameKey ticket;
};

class CLocalQuestion;

// It has no lock, so callbacks on other threads must leave it alone and post an event instead.
// names points into the strings of accounts, so the two are cleared and filled together.
struct Portal {
    PlatHttp* http = nullptr;
    CLocalQuestion* local = nullptr;
    u32 number = 0;  // of the latest question; 0: nobody waits for the answer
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
    // Has to come before clear, which sets the size to 0 and can leave the characters in memory.
    OsSecureZero(text.data(), static_cast<u32>(text.size()));
    text.clear();
}
// Wipes the values, where passwords and tickets are. The elements and the attribute names stay.
void Wipe(XmlDocument& document) {
    for (XmlElement& element : document)
        for (auto& [name, value] : element.attributes)
            Wipe(value);
}

struct AnswerHead {  // of NET_EVENT_PORTAL; the text follows
    u32 number;
    u32 status;
};

// The number itself travels as the pointer, which must not be dereferenced. There is nothing to
// free, and a late callback can't reach a dead object through it.
void* ToArgument(u32 number) {
    return reinterpret_cast<void*>(std::uintptr_t{number});
}

void OnAnswer(void* argument, u32 status, std::string_view body) {  // any thread
    // Number and status go in front of the text, in the order in which NetPortalOnAnswer reads
    // them. Status 0 stands for no answer at all.
    TArray<u8> event;
    CByteWriter writer(event);
    writer.Write(AnswerHead{static_cast<u32>(reinterpret_cast<std::uintptr_t>(argument)), status});
    writer.WriteBytes({reinterpret_cast<const u8*>(body.data()), body.size()});
    NetPost(NET_EVENT_PORTAL, event.Data(), event.Count());
    // The text can hold tickets, so the buffer is cleared before it is freed.
    OsSecureZero(event.Data(), event.Count());
}

// A question to the realm of this machine, as Net/Msg/PortalXml.h says. The socket ends on its own time and on other
// threads, after the portal has let go of it.
class CLocalQuestion : public CRefObject {
public:
    CLocalQuestion(u32 number, std::string text) : m_number(number), m_text(std::move(text)) {}
    // The text holds a password, a code or a platform's ticket, the answer the tickets of the
    // accounts.
    ~CLocalQuestion() override {
        Wipe(m_text);
        OsSecureZero(m_answer.Data(), m_answer.Count());
    }

    void Ask(const ExeAddress& realm) {
        const MsgConnect& connect = m_call.Begin(CONNECT_PORTAL, realm);
        // Taken before the connect, as Notify may run on another thread before IoSocketConnect
        // returns. OnEnd gives it back.
        AddRef();  // the socket's
        // Held over the call, so that a Notify on another thread waits until m_connectId is
        // written.
        CAutoLock lock(m_lock);
        IoSocketConnect(&m_connectId, realm, Notify, this, {reinterpret_cast<const u8*>(&connect), sizeof connect},
                        TIMEOUT_MS, 0, 0, 0, 0);
    }
    // Ends the socket, or the attempt to connect if there is no socket yet. The object lives on
    // until OnEnd has released the socket's reference, and m_isClosed keeps OnEnd from posting an
    // answer.
    void Close() {
        CAutoLock lock(m_lock);
        m_isClosed = true;
        if (m_sock)
            IoSocketDisconnect(m_sock);
        else
            IoSocketConnectCancel(Notify, m_connectId);
    }

private:
    static u32 Notify(CNtSocket* sock, u32 code, void* record, void** user) {
        CLocalQuestion* const question = static_cast<CLocalQuestion*>(*user);
        switch (code) {
            case NOTIFY_SOCK_CONNECTED: {
                CAutoLock lock(question->m_lock);
                question->m_sock = sock;
                // The result is 0 when Close came before the connection stood.
                return !question->m_isClosed;
            }
            case NOTIFY_SOCK_READ:
                return question->OnRead(static_cast<IoSocketReadRecord*>(record));
            case NOTIFY_SOCK_CLOSED:
            case NOTIFY_SOCK_CONNECT_FAILED:
                question->OnEnd(sock);
                break;
        }
        return 0;
    }

    bool OnRead(IoSocketReadRecord* read) {
        CAutoLock lock(m_lock);
        // The text must go out once only, in the read that completes the agreement. Earlier m_call
        // isn't ready for it, and later reads only add to m_answer.
        const bool wasAgreed = m_call.IsAgreed();
        const u32 taken = m_call.Hear(&m_answer, {read->buffer, read->bytes});
        if (m_isClosed || taken == MSG_CIPHER_FAULT) return false;
        // Hear may take less than it was given, and the socket is told how much.
        read->consumed = taken;
        if (wasAgreed || !m_call.IsAgreed()) return true;
        TArray<u8> words;
        // The null goes along as the end of the text: 200 characters make 201 bytes.
        m_call.Say(&words, {reinterpret_cast<const u8*>(m_text.c_str()), m_text.size() + 1});
        return IoSocketSend(m_sock, words.Data(), words.Count());
    }
    // The end of the connection is also the end of the answer: what was heard until then is posted
    // with STATUS_OK. If nothing was heard the status is 0, the same as for a connection that
    // failed.
    void OnEnd(CNtSocket* sock) {
        {
            CAutoLock lock(m_lock);
            m_sock = nullptr;
            const std::string_view answer(reinterpret_cast<const char*>(m_answer.Data()), m_answer.Count());
            if (!m_isClosed) OnAnswer(ToArgument(m_number), answer.empty() ? 0 : STATUS_OK, answer);
            m_isClosed = true;
            if (sock) IoSocketDelete(sock);
        }
        // Stands outside the block above, because this may be the last reference, and the lock is
        // a member of the object that would go with it.
        Release();
    }

    const u32 m_number;
    CCritSect m_lock;  // guards the rest
    std::string m_text;
    TArray<u8> m_answer;
    // Close needs it to cancel the attempt as long as m_sock is null.
    u32 m_connectId = 0;
    CNtSocket* m_sock = nullptr;  // null before it stands, and after its end
    bool m_isClosed = false;      // nobody wants to know any more
    CMsgCall m_call;
};

// With the number at 0, an answer that is already posted no longer matches. May be called when no
// question is open.
void Stop() {
    s_portal.number = 0;
    if (s_portal.http) PlatHttpClose(s_portal.http);
    if (s_portal.local) {
        s_portal.local->Close();
        s_portal.local->Release();
    }
    s_portal.http = nullptr;
    s_portal.local = nullptr;
}

// ---- A login ----

void End(u32 result) {
    // For a login that ends at the portal. One that gets a ticket keeps its request, which
    // OnLoginDone in NetLogin.cpp finishes with the account server's result.
    NetTransaction request = NetTakeKind(NET_REQUEST_LOGIN);
    NetFinish(request, result);
}

void OnPatienceEnds(const EventTimer& timer) {
    // Timers aren't cancelled, so one of an earlier question can still fire and is recognised by
    // its number. After an answer the number is 0, so a player who is looking for a code isn't
    // hurried.
    if (!s_portal.number || timer.argument != ToArgument(s_portal.number)) return;
    Stop();
    End(NET_ERR_CONNECTION);
}

void Ask(XmlDocument question) {
    Stop();
    s_portal.number = NetNextNumber();
    void* const number = ToArgument(s_portal.number);
    // 30'000 / 1000.0f gives 30 seconds. Number and timer are made in playback too; only the
    // network is left out.
    EventTimerCreate(TIMEOUT_MS / 1000.0f, OnPatienceEnds, number);
    if (EventContextIsPlayback()) return;
    const NetPortalPlace portal = NetPortalFind();
    std::string text = XmlWrite(question);
    Wipe(question);
    if (portal.IsLocal()) {
        s_portal.local = new CLocalQuestion(s_portal.number, std::move(text));
        // The portal's own reference, which Stop releases. The call below adds the one of the
        // socket.
        s_portal.local->AddRef();
        s_portal.local->Ask(portal.local);
        return;
    }
    if (portal.url.empty())
        LogMsg(LOG_ERROR, "The account portal can only be reached with https");
    else
        s_portal.http = PlatHttpPost(portal.url.c_str(), "text/xml", std::move(text), TIMEOUT_MS, OnAnswer, number);
    // Without a usable address, or when the post couldn't start, an event with status 0 is posted,
    // so the login ends through NetPortalOnAnswer like any other failure.
    if (!s_portal.http) OnAnswer(number, 0, {});
}

bool Begin(const char16_t* loginName) {  // false: another one is running, which the event tells
    NetLogin record{};
    StrCopy(record.accountName, loginName, NET_ACCOUNT_CHARS);
    // Asked before NetRequest, which registers this login and would make the answer true.
    const bool isRunning = NetIsRequestRunning(NET_REQUEST_LOGIN);
    NetRequest(NET_REQUEST_LOGIN, {}, NET_EVENT_LOGIN, {reinterpret_cast<const u8*>(&record), sizeof record});
    return !isRunning;
}

// name is what the player typed, account what the portal calls it. NetLogin.cpp takes the first as
// the address when the email is changed, and compares the second to see whether the account is the
// same.
void GoOnWith(const Account& account) {
    NetTicket ticket{.name = {}, .account = {}, .ticket = account.ticket, .isOfPlatform = s_portal.isOfPlatform};
    StrCopy(ticket.name, s_portal.loginName, NET_ACCOUNT_CHARS);
    StrCopy(ticket.account, account.name.c_str(), NET_ACCOUNT_CHARS);
    NetLoginWithTicket(ticket);
}

// On false the account may be half filled, and the caller ends the login. A ticket needs two
// digits for each byte, so the 32 digits of the sample above make 16 bytes; the length is checked
// before the digits are parsed.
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
    // The request stays open here. NetGameClientPortalLoginSecondary goes on with it and sends the
    // session back.
    if (const u32 codeKind = login.GetNumber("code")) {
        s_portal.session = login.Get("session");
        NetPost(NET_EVENT_ONE_TIME_CODE, &codeKind, sizeof codeKind);
        return;
    }
    for (std::size_t i = 1; i < answer.size(); ++i)
        if (!ReadAccount(answer[i], &s_portal.accounts.emplace_back())) return End(NET_ERR_CONNECTION);
    // Only after the last account is in place: emplace_back can move the elements, and a short
    // string may keep its characters inside itself, so earlier pointers would go stale.
    for (const Account& account : s_portal.accounts)
        s_portal.names.push_back(account.name.c_str());
    if (s_portal.accounts.empty()) return End(NET_ERR_NO_GAME_ACCOUNT);
    if (s_portal.accounts.size() == 1) return GoOnWith(s_portal.accounts.front());
    for (const Account& account : s_portal.accounts)  // whoever logs in again has chosen before
        if (account.name == NetLoginGetAccount()) return GoOnWith(account);
    // The request ends, but the accounts stay with their tickets, so NetGameClientChooseAccount
    // can start a new request without asking the portal again.
    End(NET_ERR_CHOOSE_ACCOUNT);
}

void Login(const char16_t* loginName, XmlDocument question, bool isOfPlatform) {
    // Nothing in s_portal may change before this check, or the login that is running would lose
    // its name and accounts.
    if (!Begin(loginName)) return Wipe(question);
    StrCopy(s_portal.loginName, loginName, NET_ACCOUNT_CHARS);
    s_portal.isOfPlatform = isOfPlatform;
    s_portal.names.clear();
    s_portal.accounts.clear();
    Ask(std::move(question));
}

}  // namespace

// A password goes over the net enciphered, or doesn't leave this machine.
NetPortalPlace NetPortalFind() {
    constexpr std::u16string_view SECURE = u"https://", PLAIN = u"http://";
    // The parameter comes first, then the account server that was given, then a name built for
    // DNS.
    std::u16string place = ParamGetString(PARAM_PORTAL);
    if (place.empty()) {
        char16_t host[128];
        if (const ExeAddress* const given = NetGetAuthServer()) {
            ExeAddrToString(*given, host, arrsize(host), EXE_ADDR_HOST_AND_PORT);
        } else {
            // At most 99 characters; with the colon, up to ten digits and the null that makes 111,
            // which fits into the 128 of host.
            char16_t name[100];
            DnsNameBuild(0, u"Auth", 1, 1, arrsize(name), name, 0);
            StrPrintf(host, u"%s:%u", name, NET_DEFAULT_PORT);
        }
        place = host;
    }
    if (place.starts_with(SECURE)) return {ToUtf8(place.c_str()), {}};
    const bool isPlain = place.starts_with(PLAIN);
    if (isPlain) place.erase(0, PLAIN.size());
    ExeAddress local;
    // The scheme has been cut off by now, so a local address is found with http in front or
    // without. With https it has already been returned as a url.
    if (ExeAddrFromString(&local, place.c_str(), NET_DEFAULT_PORT) && ServerKeyIsLocal(local)) return {{}, local};
    // A bare host gets https in front. One that came with http and isn't local gives an empty url,
    // for which Ask sends nothing and reports a failure.
    return {isPlain ? std::string() : "https://" + ToUtf8(place.c_str()), {}};
}

// Drops only the question; the login request isn't touched here.
void NetPortalCancel() {
    Stop();
}

void NetPortalReset() {
    // Comes before the assignment below, which would overwrite http and local without closing or
    // releasing them.
    Stop();
    Wipe(s_portal.platformTicket);
    s_portal = {};
}

void NetPortalOnAnswer(std::span<const u8> data) {
    CByteReader reader(data);
    const AnswerHead head = reader.Read<AnswerHead>();
    // Late answers end here: after Stop the number is 0, after a newer Ask it is another one.
    if (!reader.IsOk() || head.number != s_portal.number) return;
    // Each question is answered once. The body lies in the event's data and not in the connection
    // that is closed here, so it stays readable.
    Stop();
    const std::span<const u8> body = reader.Rest();
    XmlDocument answer;
    // An answer without a result is turned away too, so that it can't pass for 0, which is a
    // success.
    if (head.status == STATUS_OK && XmlRead({reinterpret_cast<const char*>(body.data()), body.size()}, &answer) &&
        answer.front().name == "Login" && !answer.front().Get("result").empty()) {
        OnAnswer(answer);
    } else {
        LogMsg(LOG_ERROR, "The account portal doesn't answer as it should (%u)", head.status);
        End(NET_ERR_CONNECTION);
    }
    Wipe(answer);
}

// Works in place on the raw bytes, so the length and the quotes stay: the value AB12 becomes 0000.
// A value without a closing quote is overwritten to the end of the data.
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
    // Three attributes are always added and the character makes four. One more needs a larger
    // reserve.
    attributes.reserve(4);  // so that no copy of the password stays behind
    attributes.emplace_back("game", ProductGetGameCode8());
    attributes.emplace_back("name", ToUtf8(loginName));
    attributes.emplace_back("password", ToUtf8(password ? password : u""));
    if (character && *character) attributes.emplace_back("character", ToUtf8(character));
    Login(loginName, std::move(question), false);
}

void NetGameClientPortalLoginSecondary(const char16_t* oneTimeCode, bool isRemembered) {
    // The code belongs to the login that is still open, so Ask is called without Begin. Once that
    // login has ended, a code does nothing.
    if (!NetIsRequestRunning(NET_REQUEST_LOGIN)) return;
    Ask({{"Code",
          {{"session", s_portal.session}, {"code", ToUtf8(oneTimeCode)}, {"remember", isRemembered ? "1" : "0"}}}});
}

NetPortalAccounts NetGameClientGetPortalAccounts() {
    return {s_portal.names.data(), static_cast<u32>(s_portal.names.size())};
}

void NetGameClientChooseAccount(const char16_t* name) {
    // Runs under the login name typed before. A name that isn't among the accounts ends the new
    // request with NET_ERR_NO_GAME_ACCOUNT.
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
    // Index 0 is the icon, and the ten entries have to match NET_PLATFORM_TEXTS.
    constexpr u32 TEXTS[] = {382144, 79626, 79624, 79627, 79628, 79629, 79630, 79631, 79632, 79625};
    if (string >= arrsize(TEXTS)) ASSERT_SWITCH(string);
    return TEXTS[string];
}

void NetGameClientPlatformRequestTicket() {
    Wipe(s_portal.platformTicket);
    // Set before the platform is asked, as NetPortalOnPlatformTicket drops an answer that nobody
    // waits for.
    s_portal.isWaitingForTicket = true;
    const auto post = [](std::span<const u8> ticket) {
        NetPost(NET_EVENT_PLATFORM_ANSWER, ticket.data(), static_cast<u32>(ticket.size()));
    };
    if (EventContextIsPlayback()) return;
    IPlatLogin* const platform = PlatLoginGet();
    // Without a platform, or when it refuses, an empty ticket is posted, so the caller still gets
    // NET_EVENT_PLATFORM_TICKET, with NET_ERR_CONNECTION.
    if (!platform || !platform->RequestTicket("auth", post)) post({});
}

void NetPortalOnPlatformTicket(std::span<const u8> ticket) {
    // Lets one answer through for a request, and none after NetGameClientPlatformCancelTicket.
    if (!s_portal.isWaitingForTicket) return;
    s_portal.isWaitingForTicket = false;
    for (const u8 byte : ticket) {
        // The high half comes first: the byte 0x3C gives the digit for 3, then the one for 12.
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

// Sends the ticket that NetPortalOnPlatformTicket has stored, so
// NetGameClientPlatformRequestTicket must have succeeded before.
void NetGameClientPlatformLogin(bool isCreating, const char16_t* displayName) {
    XmlElement login{
        "Login",
        {{"game", ProductGetGameCode8()}, {"platform", s_portal.platformTicket}, {"create", isCreating ? "1" : "0"}}};
    if (displayName) login.attributes.emplace_back("display", ToUtf8(displayName));
    Login(u"", {std::move(login)}, true);
}

// Answers by an event although the result is fixed, in keeping with NetGameClientPlatformCanLink,
// which is always false.
void NetGameClientPlatformLink() {
    constexpr u32 RESULT = NET_ERR_NO_LINKING;
    NetPost(NET_EVENT_PLATFORM_LINK, &RESULT, sizeof RESULT);
}
