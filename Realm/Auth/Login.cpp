/*
 * Answers the messages with which a client logs in and out, creates or changes its account, and
 * stores its settings. The module at the end binds each message to its handler; the handlers bound
 * with AuthReceive are also given an account. OnLogin puts the account into the session, and
 * SayAccount, which the shop calls too, reports what that account holds. Creating an account and
 * changing an address need slow hashes, so their handlers start them and answer later through
 * Await.
 */
#include "Base/Compress.h"
#include "Base/Crc.h"
#include "Base/Str.h"
#include "Realm/Auth/AuthSession.h"
#include "Realm/Auth/Friends.h"
#include "Realm/Realm.h"

// Login and logout, the account and its preferences, the message of the day.

static void OnMotdCheck(CAuthSession& session, const AuthMotdCheck& check) {
    const std::vector<u8>& text = session.GetRealm().motd;
    AuthMotd motd{};
    // Checksum 0 stands for no message, so a client that reports 0 to a realm without one gets no
    // answer.
    motd.crc = text.empty() ? 0 : CrcCompute(0, text);
    // The text is measured before it is compressed, so one longer than the buffer isn't sent even
    // if it would pack well.
    if (check.crc == motd.crc || text.size() > sizeof motd.packed) return;
    motd.size = static_cast<u32>(text.size());
    motd.bytes = CmpCompress(motd.packed, text);
    session.Say(motd);
}

static const CNote s_mailStatus(u"MailStatus");  // ENetMailStatus

// Who has never played is asked how much he wants to read of skills.
static std::vector<u8> MakeFirstSettings() {
    // Flag 79 needs 79 / 8 + 1 = 10 bytes and is bit 79 % 8 = 7 of the last one, which makes that
    // byte 0x80.
    constexpr u32 OFFER = 79, BYTES = OFFER / 8 + 1;  // as the client keeps its flags
    std::vector<u8> flags(BYTES);
    flags.back() = 1 << OFFER % 8;
    // The 21 counts what follows its zero byte: the 10 and two runs of ten flag bytes. With the
    // six bytes here the settings come to 26.
    std::vector<u8> settings = {8, 0, 'f', 1 + 2 * BYTES, 0, BYTES};
    for (u32 i = 0; i < 2; ++i)  // which are known, and which are set
        settings.insert(settings.end(), flags.begin(), flags.end());
    return settings;
}

static void OnMachine(CAuthSession&, const AuthMachine&) {}  // for the statistics of a bigger realm

// Needs an account in the session, which it reads without a check; OnLogin therefore sets it
// before calling.
void CAuthSession::SayAccount() {
    AuthAccount message{};
    static_assert(arrsize(message.features) == Holdings::MAX_FEATURES);
    message.homeTerritory = m_account->GetTerritory();
    message.accessLow = m_account->holdings.access;
    message.rightsLow = m_account->holdings.rights;
    message.licenceVersion = m_account->licenceVersion;
    message.renamesUsed = m_account->renamesUsed;
    message.mailStatus = s_mailStatus.Get(m_account->notes);
    // One index serves both arrays: the amount at a place belongs to the feature at the same
    // place. The catalog's Give refuses whatever would bring an account above MAX_FEATURES.
    for (const auto& [feature, count] : m_account->holdings.features) {
        message.features[message.featureCount++] = feature;
        message.amounts[message.amountCount++] = count;
    }
    Say(message);
}

static void OnLogin(CAuthSession& session, const AuthLogin& login) {
    // The old account goes first, so a login that fails leaves the session with none.
    session.SetAccount(nullptr);
    AuthLoginDone done{};
    done.transaction = login.transaction;
    Account* const account = session.GetRealm().accounts.FindByTicket(login.ticket);
    // The ticket alone isn't enough: the address sent with it must be the account's, in whatever
    // case. Both failures get the same answer.
    if (!account || StrCmpI(account->email.c_str(), login.account)) {
        done.result = NET_ERR_LOGIN_AGAIN;
        session.Say(done);
        return;
    }
    session.SetAccount(account);
    // Settings are made up only for an account with neither settings nor characters, so a player's
    // own are never replaced here.
    if (account->settings.empty() && account->characters.empty()) account->settings = MakeFirstSettings();
    AuthPreferences preferences{};
    // What is stored may be longer than the message has room for; the rest is left out.
    preferences.bytes = std::min(static_cast<u32>(account->settings.size()), AUTH_SETTINGS);
    std::copy_n(account->settings.begin(), preferences.bytes, preferences.data);
    session.Say(preferences);
    session.SayAccount();
    for (const Character& character : account->characters)
        session.Say(AuthMakeCharacter<AuthCharacter>(*account, character));

    done.loginKey = account->key;
    // Without a character that was played, the session gets none here and the name in the answer
    // stays empty.
    if (const Character* const last = AuthFindLastPlayed(*account)) {
        session.SetCharacter(last->name);
        StrCopy(done.characterName, last->name.c_str(), AUTH_NAME);
    }
    const Player* const player = session.GetRealm().players.Find(*account);
    // A player without a zone still has a game while the zone of the party exists.
    done.hasGame = player && (player->zone || !player->party->zone.expired());  // not one that ended with the realm
    session.Say(done);
    FriendsSayAll(session);
}

static void OnLogout(CAuthSession& session, const AuthLogout& logout) {
    // The next login may have overtaken this message at the portal.
    Account* const account = session.GetAccount();
    // If a newer login has given the account another ticket, the digests differ and that ticket
    // has to stay valid.
    if (account && account->ticketDigest == session.GetTicketDigest()) {
        account->ticketDigest = {};
        session.GetRealm().accounts.SetChanged();
    }
    session.SetAccount(nullptr);
    if (logout.isLast) session.End();
}

static void OnAccountCreate(CAuthSession& session, const AuthAccountCreate& request) {
    if (request.digestBytes != AUTH_DIGEST) return session.Refuse(request.transaction, NET_ERR_ACCOUNT_NAME);
    CAccounts& accounts = session.GetRealm().accounts;
    const PasswordHash password = accounts.StartHash(request.digest);
    // The message and the handle of the hash are captured by value because the handler has
    // returned by the time this runs. The session and the accounts are references and must still
    // exist then.
    session.Await(password, [=, &session, &accounts] {
        const bool isPossible = accounts.Create(request.email, *password);
        // Refuse with NET_SUCCESS serves as the good answer too, so both outcomes take one path.
        session.Refuse(request.transaction, isPossible ? NET_SUCCESS : NET_ERR_ACCOUNT_NAME);
    });
}

static void OnEmailChange(CAuthSession& session, Account& account, const AuthEmailChange& request) {
    if (request.proofBytes != AUTH_DIGEST || request.digestBytes != AUTH_DIGEST)
        return session.Refuse(request.transaction, NET_ERR_ACCOUNT_UNKNOWN);
    CAccounts& accounts = session.GetRealm().accounts;
    const PasswordHash proof = accounts.StartHash(request.proof, &account);
    // Await watches only this second hash, yet its continuation reads the proof as well. The order
    // of these two lines must stay, or the proof might be read before it is there.
    const PasswordHash password = accounts.StartHash(request.digest);  // which is done last
    session.Await(password, [=, &session, &accounts, &account] {
        // Nothing of the account is changed until the old password has proved right.
        if (!accounts.CheckPassword(account, *proof))
            return session.Refuse(request.transaction, NET_ERR_ACCOUNT_UNKNOWN);
        if (!accounts.ChangeEmail(account, request.newAddress, *password))
            return session.Refuse(request.transaction, NET_ERR_ACCOUNT_NAME);
        s_mailStatus.Set(account.notes, {});
        session.Accept(request.transaction);
    });
}

// There is no mail on one machine: whoever asks for it is believed.
static void OnValidationResend(CAuthSession& session, Account& account, const AuthValidationResend& request) {
    // Set's result decides whether there is anything new to save; the client is told of success
    // either way.
    if (s_mailStatus.Set(account.notes, {})) session.GetRealm().accounts.SetChanged();
    session.Accept(request.transaction);
}

static void OnAcceptEula(CAuthSession& session, Account& account, const AuthAcceptEula& message) {
    account.licenceVersion = message.version;
    session.GetRealm().accounts.SetChanged();
}

static void OnSettings(CAuthSession& session, Account& account, const AuthAccountSettings& request) {
    // Replaces all earlier settings. If the request is empty and the account has no characters,
    // the next login makes the first settings again.
    account.settings.assign(request.data, request.data + request.bytes);
    session.GetRealm().accounts.SetChanged();
    session.Accept(request.transaction);
}

// The first list holds what is received and the second what is sent. AuthLanguage has an empty
// handler: it is taken and nothing is done.
static const CAuthModule s_module({MsgReceive<OnMotdCheck>(), MsgReceive<OnMachine>(),
                                   MsgReceive<[](CAuthSession&, const AuthLanguage&) {}>(), MsgReceive<OnLogin>(),
                                   MsgReceive<OnLogout>(), MsgReceive<OnAccountCreate>(), AuthReceive<OnEmailChange>(),
                                   AuthReceive<OnValidationResend>(), AuthReceive<OnAcceptEula>(),
                                   AuthReceive<OnSettings>()},
                                  {MsgSend<AuthTerritory>(), MsgSend<AuthResult>(), MsgSend<AuthMotd>(),
                                   MsgSend<AuthPreferences>(), MsgSend<AuthAccount>(), MsgSend<AuthLoginDone>()});
