/*
 * Keeps the login at the account server: the ticket that succeeded last, the one being tried and
 * the account data, all in s_state. A ticket from the portal enters through NetLoginWithTicket and
 * goes out by SendLogin; what the server tells of the account is gathered aside until OnLoginDone
 * puts it in force or drops it. When the connection breaks, the last ticket stays and
 * NetLoginOnConnected repeats it, after which OnSuccess sends again what the player changed
 * meanwhile. Settings and an accepted licence that come while no login is in force are stored and
 * ask for a connection.
 */
#include "Net/NetLogin.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "Base/Crypt.h"
#include "Base/Str.h"
#include "Net/AuthWire.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/MsgConn.h"
#include "Net/NetInternal.h"
#include "Settings/Pref.h"

namespace {

// The defaults are what the getters answer before a login. OnAccount fills everything but
// territory, settings and acceptedLicence, which have sources of their own.
struct Account {
    i32 homeTerritory = TERRITORY_UNKNOWN;
    i32 territory = TERRITORIES;  // of the district
    u32 type = 0;
    u64 access = 0;
    u64 rights = 0;
    u32 licenceVersion = 0;
    u32 renamesUsed = 0;
    u32 mailStatus = 0;
    std::vector<std::pair<u32, u32>> features;  // and how many of each
    TArray<u8> settings;
    u32 acceptedLicence = 0;  // by the player, in this session
};

// A login can be unanswered (number isn't 0) though nobody waits for it any more (hasNext is
// false), so the two are kept apart. isKnown outlives isInForce: a broken connection ends only the
// second.
struct State {
    NetTicket last;        // of the login that succeeded last: it can be repeated
    bool isKnown = false;  // the one above
    NetTicket next;        // of the login that is running
    bool hasNext = false;  // the one above
    u32 number = 0;        // of the login that was sent; 0: it has been answered
    bool isNext = false;   // it was sent with the next ticket
    bool isInForce = false;
    Account account;
    Account incomingAccount;  // what a login brings counts when it succeeds
    std::vector<CharacterInfo> incomingCharacters;
};
State s_state;

// Pass s_state.next or s_state.last itself, not a copy: the address decides isNext, by which
// OnLoginDone tells a new login from a repeated one. The new number replaces that of a login still
// unanswered, whose answer then no longer matches.
void SendLogin(const NetTicket& ticket) {
    s_state.isInForce = false;  // a login ends the one before
    s_state.isNext = &ticket == &s_state.next;
    s_state.number = NetNextNumber();
    AuthLogin message{.transaction = s_state.number, .account = {}, .ticket = ticket.ticket};
    StrCopy(message.account, ticket.account, AUTH_ACCOUNT);
    MsgConnSend(MSG_CHANNEL_AUTH, message);
    MsgConnFlush(MSG_CHANNEL_AUTH);
}

void SendLogout(bool isLast) {
    MsgConnSend(MSG_CHANNEL_AUTH, AuthLogout{.isLast = isLast});
    MsgConnFlush(MSG_CHANNEL_AUTH);
}

// Goes to the incoming account even when no login is running, unlike OnAccount, so these settings
// count only through a login that succeeds.
void OnPreferences(const AuthPreferences& message) {
    s_state.incomingAccount.settings.Assign(message.data, message.bytes);
}

void OnAccount(const AuthAccount& message) {
    // While a login is unanswered the data belongs to it and must not touch the current account,
    // since the login may still fail. At other times it is a change of the current account.
    Account& account = s_state.number ? s_state.incomingAccount : s_state.account;
    const u64 oldRights = account.rights;
    account.homeTerritory = message.homeTerritory;
    account.type = message.type;
    account.access = u64{message.accessHigh} << 32 | message.accessLow;
    account.rights = u64{message.rightsHigh} << 32 | message.rightsLow;
    account.licenceVersion = message.licenceVersion;
    account.renamesUsed = message.renamesUsed;
    account.mailStatus = message.mailStatus;
    account.features.clear();
    // Ids and amounts come with a count each. With 5 ids and 3 amounts only the first 3 pairs are
    // taken, so no entry lacks its partner.
    for (u32 i = 0; i < std::min(message.featureCount, message.amountCount); ++i)
        account.features.emplace_back(message.features[i], message.amounts[i]);
    // Whatever else the message changed, equal rights give NET_EVENT_ACCOUNT_UPGRADED. During a
    // login neither event is posted.
    if (!s_state.number)
        NetPost(oldRights == account.rights ? NET_EVENT_ACCOUNT_UPGRADED : NET_EVENT_RIGHTS_UPDATED, nullptr, 0);
}

void OnCharacter(const AuthCharacter& message) {
    const CharacterInfo info = NetCharacterFrom(message);
    // During a login the characters are collected, so that OnSuccess can replace the whole list at
    // once. One that comes at another time is new.
    if (s_state.number) {
        s_state.incomingCharacters.push_back(info);
    } else {
        NetCharacterAdd(info);
        NetPost(NET_EVENT_CHARACTER_CREATED, nullptr, 0);
    }
}

void OnSuccess(const AuthLoginDone& message) {
    // Has to be worked out before last is overwritten below. A repeated login is for the same
    // account by its nature, a new ticket only if its account name equals the last one's.
    const bool isSameAccount =
        s_state.isKnown && (!s_state.isNext || !StrCmp(s_state.next.account, s_state.last.account));
    // former keeps what was set while the login ran or the connection was down, which the server's
    // data would otherwise replace. For another account it is dropped.
    const Account former = std::exchange(s_state.account, std::move(s_state.incomingAccount));
    NetCharacterSetAll(s_state.incomingCharacters, isSameAccount ? nullptr : message.characterName);
    if (isSameAccount) NetPost(NET_EVENT_CHARACTER_CREATED, nullptr, 0);  // or deleted, while the connection was broken
    if (s_state.isNext) s_state.last = s_state.next;
    s_state.isKnown = true;
    // Set before the settings and the licence are sent again below: without it both calls would
    // only store their value and ask for a connection.
    s_state.isInForce = true;
    NetFriendTellStatus();
    if (!isSameAccount) return;
    // The incoming account still has TERRITORIES here, because the login's messages don't carry
    // the district.
    s_state.account.territory = former.territory;
    // All of it may have changed in the meantime.
    NetGameClientSendAccountSettings(former.settings.Count(), former.settings.Data());
    if (former.acceptedLicence) NetGameClientAcceptEula(former.acceptedLicence);
    NetCharacterTellAgain();
}

void FillRecord(NetLogin& record, const AuthLoginDone& message) {
    // After a success OnSuccess has already run, so this is the licence of the new account.
    if (!message.result) record.licenceVersion = s_state.account.licenceVersion;
    record.loginKey = message.loginKey;
    record.hasGame = message.hasGame;
    std::ranges::copy(message.territories, record.territories);
    record.server = MsgConnGetServer(MSG_CHANNEL_AUTH);
    record.refusedTerritory = message.refusedTerritory;
    record.suspensionMinutes = message.suspensionMinutes;
    record.suspensionReason = message.suspensionReason;
    record.diagnosticA = static_cast<i16>(message.diagnostics[0]);
    record.diagnosticB = static_cast<u16>(message.diagnostics[1]);
    record.diagnosticC = static_cast<u16>(message.diagnostics[2]);
    record.diagnosticD = static_cast<i16>(message.diagnostics[3]);
}

void OnLoginDone(const AuthLoginDone& message) {
    // The answer to a login that a newer SendLogin replaced, or that NetLoginOnNoServer gave up,
    // doesn't match and only clears the incoming data.
    if (s_state.number && message.transaction == s_state.number) {
        s_state.number = 0;
        NetTransaction request;
        // NetLoginCancel clears hasNext but leaves the number, so a cancelled login is still
        // answered here; request then stays empty and a success isn't wanted. A repeated login has
        // no request and is always wanted.
        if (s_state.isNext && s_state.hasNext) request = NetTakeKind(NET_REQUEST_LOGIN);
        const bool isWanted = request.number || !s_state.isNext;
        s_state.hasNext = false;
        if (!message.result && isWanted) {
            OnSuccess(message);
            NetSendWaiting();
        } else if (s_state.isNext && s_state.isKnown) {
            // A new login failed or was cancelled while an earlier one is known. Sending the new
            // one ended the earlier one, so that is repeated; the failure is still reported below.
            SendLogin(s_state.last);  // which is in force no longer
        } else if (message.result) {
            // A first or a repeated login was refused and there is nothing to fall back on. The
            // login's own request was taken out above, so it ends with the server's result instead
            // of this error.
            s_state.isKnown = false;
            NetEndRequests(NET_ERR_LOGIN_AGAIN);
        } else {
            // It succeeded after it had been cancelled, and no earlier login is known, so the
            // server is told to end it.
            SendLogout(false);
        }
        if (request.number) {
            FillRecord(request.Get<NetLogin>(), message);
            if (!message.result) NetPost(NET_EVENT_EMAIL_STATUS, &s_state.account.mailStatus, sizeof(u32));
            NetFinish(request, message.result);
        }
    }
    // Done on every path, or the pieces of an old login would mix with those of the next one, and
    // the characters would add up.
    s_state.incomingAccount = {};
    s_state.incomingCharacters.clear();
}

void OnDistrict(const AuthDistrict& message) {
    NetLoginSetDistrict(message.territory);
}

const CMsgModule s_messages(MSG_CHANNEL_AUTH,
                            {MsgSend<AuthLogin>(), MsgSend<AuthLogout>(), MsgSend<AuthAcceptEula>(),
                             MsgSend<AuthAccountCreate>(), MsgSend<AuthEmailChange>(), MsgSend<AuthValidationResend>(),
                             MsgSend<AuthAccountSettings>()},
                            {MsgReceive<OnPreferences>(), MsgReceive<OnAccount>(), MsgReceive<OnCharacter>(),
                             MsgReceive<OnLoginDone>(), MsgReceive<OnDistrict>()});

// By which the servers know a password. The address is in lower case.
void GetDigest(const char16_t* email, const char16_t* password, u8 (&digest)[AUTH_DIGEST]) {
    // The raw UTF-16 bytes without the null: a text of 5 characters gives 10 bytes.
    const auto bytesOf = [](const char16_t* text) {
        return std::span<const u8>(reinterpret_cast<const u8*>(text), sizeof(char16_t) * StrLen(text));
    };
    const std::span<const u8> parts[] = {bytesOf(email), bytesOf(password)};
    CptHashList(CPT_SHA256, digest, parts);
}

void CopyLower(char16_t (&out)[NET_ACCOUNT_CHARS], const char16_t* email) {
    StrCopy(out, email, NET_ACCOUNT_CHARS);
    // Runs over the whole array, also behind the null, so out has to be initialised; the callers
    // pass fields of zeroed records.
    for (char16_t& c : out)
        c = CharToLowerAscii(c);
}

}  // namespace

// ---- For the other parts ----

bool NetLoginIsKnown() {
    return s_state.isKnown;
}
bool NetLoginIsInForce() {
    return s_state.isInForce;
}

// The login under way goes first; if it fails, OnLoginDone falls back to the known one by itself.
void NetLoginOnConnected() {
    if (s_state.hasNext)
        SendLogin(s_state.next);
    else if (s_state.isKnown)
        SendLogin(s_state.last);
}

// Gives up the running login but keeps last, isKnown and the account, so the getters go on
// answering and a later connection can repeat the login.
void NetLoginOnNoServer() {
    NetPortalCancel();
    s_state.isInForce = false;
    s_state.hasNext = false;
    s_state.number = 0;
    s_state.incomingAccount = {};
    s_state.incomingCharacters.clear();
}

// The login may already be at the server, so number stays. OnLoginDone then sees that nobody
// waits, and goes back to the known login or logs out.
void NetLoginCancel() {
    NetPortalCancel();
    s_state.hasNext = false;
}

void NetLoginWithTicket(const NetTicket& ticket) {
    s_state.next = ticket;
    s_state.hasNext = true;
    // Without a connection the ticket waits in next until NetLoginOnConnected sends it.
    if (NetAuthIsConnected()) SendLogin(s_state.next);
}

void NetLoginSetDistrict(i32 territory) {
    s_state.account.territory = territory;
}

void NetLoginReset() {
    s_state = {};
}

const char16_t* NetLoginGetAccount() {
    return s_state.last.account;
}

// ---- Login and logout ----

void NetGameClientLogout() {
    // Comes first, since NetGameClientSendAccountSettings refuses everything once NetLoginReset
    // has cleared isKnown.
    PrefFlushRemote();
    NetPortalCancel();
    NetForgetRequests();
    if (NetAuthIsConnected()) SendLogout(false);
    NetLoginReset();
    NetCharacterReset();
}

bool NetGameClientIsAuthConnected() {
    return s_state.isKnown && NetAuthIsConnected();
}

// ---- The account ----

i32 NetGameClientGetHomeTerritory() {
    return s_state.account.homeTerritory;
}
i32 NetGameClientGetTerritory() {
    return s_state.account.territory;
}
u32 NetGameClientAccountGetType() {
    return s_state.account.type;
}
u32 NetGameClientAccountGetLoginKind() {
    return s_state.last.isOfPlatform ? 2 : 1;
}

void NetGameClientAccountGetLoginName(char16_t* buffer, u32 chars) {
    ASSERT(buffer);
    StrCopy(buffer, s_state.last.name, chars);
}

u64 NetGameClientAccountGetAccess(u32) {
    return s_state.account.access;
}
u64 NetGameClientAccountGetRights(u32) {
    return s_state.account.rights;
}

u32 NetGameClientAccountGetFeature(u32 feature) {
    for (const auto& [id, amount] : s_state.account.features)
        if (id == feature) return amount;
    return 0;
}

u32 NetGameClientAccountGetRenamesUsed() {
    return s_state.account.renamesUsed;
}
// Counts on this side only; the next AuthAccount sets the number anew.
void NetLoginAddRenameUsed() {
    ++s_state.account.renamesUsed;
}

bool NetGameClientSendAccountSettings(u32 bytes, const void* data) {
    ASSERT(bytes <= NET_ACCOUNT_SETTINGS_MAX);
    if (!s_state.isKnown) return false;
    const std::span<const u8> settings(static_cast<const u8*>(data), bytes);
    // Compared before Assign overwrites the old settings. While a login is in force equal ones
    // aren't sent again, and the result is still true.
    const bool isNew = !std::ranges::equal(settings, s_state.account.settings.Span());
    s_state.account.settings.Assign(settings);
    if (!s_state.isInForce) {
        NetAuthConnect();  // the login sends them
    } else if (isNew) {
        AuthAccountSettings message{.transaction = 0, .bytes = bytes, .data = {}};
        std::ranges::copy(settings, message.data);
        NetRequest(NET_REQUEST_ACCOUNT_SETTINGS, message);
    }
    return true;
}

void NetGameClientGetAccountPrefData(TArray<u8>* data) {
    data->Assign(s_state.account.settings.Span());
}

// The full version is kept so that OnSuccess can tell it again, but only its low byte is sent: 258
// (0x102) goes out as 2.
void NetGameClientAcceptEula(u32 version) {
    s_state.account.acceptedLicence = version;
    if (!s_state.isInForce) return NetAuthConnect();  // the login tells it
    MsgConnSend(MSG_CHANNEL_AUTH, AuthAcceptEula{.version = version & 0xFF});
    MsgConnFlush(MSG_CHANNEL_AUTH);
}

void NetGameClientAccountCreate(const char16_t* email, const char16_t* password) {
    NetCancelRequests();
    NetAccountCreated record{};
    CopyLower(record.email, email);
    record.server = MsgConnGetServer(MSG_CHANNEL_AUTH);
    AuthAccountCreate message{.transaction = 0, .email = {}, .digestBytes = AUTH_DIGEST, .digest = {}};
    StrCopy(message.email, record.email, AUTH_ACCOUNT);
    GetDigest(record.email, password, message.digest);
    NetRequest(NET_REQUEST_ACCOUNT_CREATE, message, NET_EVENT_ACCOUNT_CREATED, record);
}

void NetGameClientChangeEmail(const char16_t* newAddress, const char16_t* password) {
    NetEmailChanged record{};
    CopyLower(record.oldAddress, s_state.last.name);
    CopyLower(record.newAddress, newAddress);
    AuthEmailChange message{.transaction = 0,
                            .newAddress = {},
                            .proofBytes = AUTH_DIGEST,
                            .proof = {},
                            .digestBytes = AUTH_DIGEST,
                            .digest = {}};
    StrCopy(message.newAddress, record.newAddress, AUTH_ACCOUNT);
    // The address is part of each digest, so a new address changes the digest though the password
    // stays the same. That is why both pairs are sent, the old one as proof.
    GetDigest(record.oldAddress, password, message.proof);
    GetDigest(record.newAddress, password, message.digest);
    NetRequest(NET_REQUEST_EMAIL_CHANGE, message, NET_EVENT_EMAIL_CHANGED, record);
}

void NetGameClientResendValidation() {
    NetRequest(NET_REQUEST_VALIDATION, AuthValidationResend{}, NET_EVENT_VALIDATION_SENT, NET_SUCCESS);
}
