/*
 * Answers requests to play, delete, rename and update characters. Each handler looks the character
 * up by name in the account, then refuses with a reason or does the work, and answers with the
 * request's transaction number. Both kinds of rename go through TryRename, which checks, and then
 * Rename, which carries the new name to friend lists, guilds, builds and sheets. The session keeps
 * the chosen character by name, a note keeps the last played one by place.
 */
#include <algorithm>

#include "Net/GmName.h"
#include "Realm/Auth/AuthSession.h"
#include "Realm/Auth/Friends.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Mercenaries.h"
#include "Realm/Realm.h"

static const CNote s_lastPlayed(u"LastPlayed");  // its place among the characters, from 1

const Character* AuthFindLastPlayed(const Account& account) {
    const u32 place = s_lastPlayed.Get(account.notes);
    // Place 0, less 1, wraps round to the largest u32 and fails the comparison, so it means
    // nobody, as does a place past the end. With three characters, place 3 gives index 2 and place
    // 4 gives null.
    return place - 1 < account.characters.size() ? &account.characters[place - 1] : nullptr;
}

static void OnPlay(CAuthSession& session, Account& account, const AuthCharacterPlay& request) {
    const Character* const character = account.Find(request.name);
    if (!character) return session.Refuse(request.transaction, NET_ERR_CHARACTER_UNKNOWN);
    if (character->status) return session.Refuse(request.transaction, character->status);
    const u32 place = static_cast<u32>(character - account.characters.data()) + 1;
    if (s_lastPlayed.Set(account.notes, {place})) session.GetRealm().accounts.SetChanged();
    session.SetCharacter(character->name);
    auto answer = AuthMakeCharacter<AuthCharacterPlayed>(account, *character);
    answer.transaction = request.transaction;
    session.Say(answer);
}

// Deleting and renaming end the account's game, if there is one: what goes on in it knows the characters by their
// names.

static void OnDelete(CAuthSession& session, Account& account, const AuthCharacterDelete& request) {
    const Character* const character = account.Find(request.name);
    if (!character) return session.Refuse(request.transaction, NET_ERR_CHARACTER_UNKNOWN);
    CRealm& realm = session.GetRealm();
    realm.players.Remove(account);
    s_lastPlayed.Set(account.notes, {});  // the others' places change
    // The index is worked out from the pointer, which is good only until the erase: the later
    // characters move up by one.
    account.characters.erase(account.characters.begin() + (character - account.characters.data()));
    realm.accounts.SetChanged();
    session.Accept(request.transaction);
}

// Weapons that were fitted to the character know it by its name, and so do the others whom it serves as a mercenary.
static void RenameInSheets(const World& world, Account& account, const std::u16string& oldName,
                           const std::u16string& name) {
    for (Character& character : account.characters) {
        if (character.sheet.empty()) continue;  // it has never played
        std::optional<Sheet> sheet = SheetLoad(world, account, character);
        if (!sheet) continue;  // what can't be read stays as it is
        const auto rename = [&](const ItemPtr& item) {
            if (item && item->owner == oldName) item->owner = name;
        };
        for (const Place& place : sheet->inventory.GetPlaces())
            rename(sheet->inventory.At(place));
        for (const auto& [hero, hands] : sheet->heroHands)
            std::ranges::for_each(hands, rename);
        MercenariesRename(*sheet, oldName, name);
        SheetKeep(*sheet, &account, &character);
    }
}

// Wherever others know the character by its name. What the guild remembers of the past stays.
static void Rename(CRealm& realm, Account& account, Character& character, const std::u16string& name) {
    realm.players.Remove(account);
    const auto replace = [&](std::u16string& known) {
        if (known == character.name) known = name;
    };
    // An entry holds the account's key and the name of one character, so both are compared:
    // entries that name another character of this account stay as they are.
    for (const auto& other : realm.accounts.GetAll())
        for (Friend& entry : other->friends)
            if (entry.user == account.key) replace(entry.characterName);
    for (auto& [index, guild] : realm.accounts.guilds.all)
        if (Membership* const member = guild.Find(account)) replace(member->name);
    BuildRenameAccount(account, character.name, name);
    RenameInSheets(realm.world, account, character.name, name);
    // Not earlier, because replace and the calls above need the old name, which they read from
    // here.
    character.name = name;
    FriendsTellStatus(realm, account);
}

// Answers why the character can't have its new name.
static u32 TryRename(CAuthSession& session, Account& account, const char16_t* oldName, const char16_t* newName) {
    Character* const character = account.Find(oldName);
    if (!character) return NET_ERR_CHARACTER_UNKNOWN;
    CAccounts& accounts = session.GetRealm().accounts;
    // A name passes when one of the territory's modes finds no failed rule, whatever the others
    // say.
    const auto isOfMode = [newName](u32 nameMode) {
        char16_t copy[AUTH_NAME];
        u32 failedRules, further;
        NameCheckCharacter(copy, newName, AUTH_NAME, nameMode, &failedRules, &further);
        return !failedRules;
    };
    if (!std::ranges::any_of(NameGetModes(TERRITORY_AMERICA), isOfMode)) return NET_ERR_NAME_REFUSED;
    if (accounts.FindByCharacter(newName)) return NET_ERR_NAME_TAKEN;
    // Done before Rename, while the chosen name still leads GetCharacter to this character.
    // Otherwise the session would go on with the old name, by which the character can't be found
    // any more.
    if (session.GetCharacter() == character) session.SetCharacter(newName);
    Rename(session.GetRealm(), account, *character, newName);
    // Lifts the demand for a new name, so that OnPlay lets the character in; a status of another
    // kind stays.
    if (character->status == NET_ERR_RENAME_CHARACTER) character->status = 0;
    accounts.SetChanged();
    return NET_SUCCESS;
}

// Uses up none of the paid renames, but works only for a character whose status asks for it.
// Refuse carries success as well, just as Accept does.
static void OnRename(CAuthSession& session, Account& account, const AuthCharacterRename& request) {
    const Character* const character = account.Find(request.oldName);
    const bool isOffered = character && character->status == NET_ERR_RENAME_CHARACTER;
    session.Refuse(request.transaction,
                   isOffered ? TryRename(session, account, request.oldName, request.newName) : u32{NET_ERR_NOT_NOW});
}

// Only a rename that succeeds is counted. With 2 in the holdings and 1 used, the next goes through
// and makes it 2; the one after that is refused before its names are looked at.
static void OnPaidRename(CAuthSession& session, Account& account, const AuthCharacterPaidRename& request) {
    if (account.renamesUsed >= account.holdings.Count(FEATURE_RENAMES))
        return session.Refuse(request.transaction, NET_ERR_NO_RENAMES);
    const u32 result = TryRename(session, account, request.oldName, request.newName);
    if (result == NET_SUCCESS) ++account.renamesUsed;
    session.Refuse(request.transaction, result);
}

// What a new character begins with follows from its summary, so that one is the realm's own.
static void OnSummary(CAuthSession& session, Account& account, const AuthCharacterSummary& request) {
    Character* const character = account.Find(request.name);
    if (!character) return session.Refuse(request.transaction, NET_ERR_CHARACTER_UNKNOWN);
    if (character->sheet.empty()) return session.Refuse(request.transaction, NET_ERR_NOT_NOW);
    character->summary.assign(request.summary, request.summary + request.bytes);
    session.GetRealm().accounts.SetChanged();
    session.Accept(request.transaction);
}

// Registers the handlers during static initialisation: the first list is received, the second
// sent.
static const CAuthModule s_module({AuthReceive<OnPlay>(), AuthReceive<OnDelete>(), AuthReceive<OnRename>(),
                                   AuthReceive<OnPaidRename>(), AuthReceive<OnSummary>()},
                                  {MsgSend<AuthCharacter>(), MsgSend<AuthCharacterPlayed>()});
