/*
 * Keeps the friend and ignore lists of an account and reports who is online. The client's requests
 * change the account's own list, in which entries are found by the other account's key. Describe
 * turns an entry into the message that goes out, both as an answer and as news. News flows the
 * other way round: FriendsTellStatus looks through everybody's lists for the account whose state
 * has changed.
 */
#include "Realm/Auth/Friends.h"

#include <algorithm>

#include "Realm/Auth/AuthSession.h"
#include "Realm/Realm.h"
#include "Text/ConstMission.h"

constexpr std::ptrdiff_t MAX_FRIENDS = 100, MAX_IGNORED = 20;

// The early returns leave onlineStatus as it was initialised, so ignored people and those who have
// set their status to 0 look the same as those who are away.
static AuthFriend Describe(CRealm& realm, const Friend& entry, u32 transaction) {
    AuthFriend message{};
    message.transaction = transaction;
    message.category = entry.category;
    message.user = entry.user;
    message.mapId = MISSIONS;
    StrCopy(message.friendName, entry.friendName.c_str(), AUTH_NAME);
    StrCopy(message.characterName, entry.characterName.c_str(), AUTH_NAME);
    const Account* const other = realm.accounts.Find(entry.user);
    if (entry.category != CATEGORY_FRIEND || !other || !other->onlineStatus) return message;
    const Player* const player = realm.players.Find(*other);
    if (!player || player->character.empty()) return message;  // he may be choosing one
    // Also of whoever has just lost his connection, so that it is the same who comes and goes.
    StrCopy(message.characterName, player->character.c_str(), AUTH_NAME);
    if (!other->session) return message;
    message.onlineStatus = other->onlineStatus;
    message.mapId = player->mapId;
    return message;
}

void FriendsSayAll(CAuthSession& session) {
    for (const Friend& entry : session.GetAccount()->friends)
        session.Say(Describe(session.GetRealm(), entry, 0));
}

// An account doesn't know who lists it, hence the search through all of them. Session, status or
// game must have changed before the call, since Describe reads them anew.
void FriendsTellStatus(CRealm& realm, const Account& account) {
    for (const auto& other : realm.accounts.GetAll()) {
        if (!other->session) continue;
        for (const Friend& entry : other->friends)
            if (entry.user == account.key) other->session->Say(Describe(realm, entry, 0));
    }
}

// Ignored people are counted by themselves: 20 of them leave no room for another, but take nothing
// from the 100 of a different category.
static bool HasRoom(const Account& account, u32 category) {
    const auto count = std::ranges::count(account.friends, category, &Friend::category);
    return count < (category == CATEGORY_IGNORED ? MAX_IGNORED : MAX_FRIENDS);
}

static Friend* Find(Account& account, const GameKey& user) {
    const auto found = std::ranges::find(account.friends, user, &Friend::user);
    return found == account.friends.end() ? nullptr : &*found;
}

static void OnAdd(CAuthSession& session, Account& account, const AuthFriendAdd& request) {
    CRealm& realm = session.GetRealm();
    const Account* const other = realm.accounts.FindByCharacter(request.characterName);
    if (!other) return session.Refuse(request.transaction, NET_ERR_CHARACTER_UNKNOWN);
    if (other == &account || !request.category || !*request.friendName)
        return session.Refuse(request.transaction, NET_ERR_NOT_NOW);
    // The list takes one entry for an account, so a second character of the same person is refused
    // too.
    if (Find(account, other->key)) return session.Refuse(request.transaction, NET_ERR_FRIEND_LISTED);
    if (!HasRoom(account, request.category)) return session.Refuse(request.transaction, NET_ERR_FRIENDS_FULL);
    account.friends.push_back(
        {other->key, request.category, AccountsCleanText(request.friendName), request.characterName});
    realm.accounts.SetChanged();
    session.Say(Describe(realm, account.friends.back(), request.transaction));
}

static void OnMove(CAuthSession& session, Account& account, const AuthFriendMove& request) {
    CRealm& realm = session.GetRealm();
    Friend* const entry = Find(account, request.user);
    if (!entry) return session.Refuse(request.transaction, NET_ERR_CHARACTER_UNKNOWN);
    // Category 0 removes the entry and the same category adds nothing, so neither needs room; a
    // full list refuses only what comes from another.
    if (request.category != entry->category && request.category && !HasRoom(account, request.category))
        return session.Refuse(request.transaction, NET_ERR_FRIENDS_FULL);
    realm.accounts.SetChanged();
    if (request.category) {
        entry->category = request.category;
        session.Say(Describe(realm, *entry, request.transaction));
    } else {
        // Compares with the request rather than with entry, which points into the very list whose
        // elements are being moved.
        std::erase_if(account.friends, [&](const Friend& other) { return other.user == request.user; });
        session.Accept(request.transaction);
    }
}

static void OnRename(CAuthSession& session, Account& account, const AuthFriendRename& request) {
    Friend* const entry = Find(account, request.user);
    if (!entry || !*request.newName) return session.Refuse(request.transaction, NET_ERR_CHARACTER_UNKNOWN);
    entry->friendName = AccountsCleanText(request.newName);
    session.GetRealm().accounts.SetChanged();
    session.Accept(request.transaction);
}

// The status is stored first, as Describe reads it for the message. Friends also learn of a login
// this way, since SetAccount leaves that to it.
static void OnStatus(CAuthSession& session, Account& account, const AuthFriendStatus& message) {
    account.onlineStatus = message.status;
    FriendsTellStatus(session.GetRealm(), account);
}

static const CAuthModule s_module({AuthReceive<OnAdd>(), AuthReceive<OnMove>(), AuthReceive<OnRename>(),
                                   AuthReceive<OnStatus>()},
                                  {MsgSend<AuthFriend>()});
