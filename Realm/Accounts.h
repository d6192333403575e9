#pragma once
#include <future>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "Base/GameKey.h"
#include "Platform/PlatAsyncFile.h"
#include "Platform/PlatOwned.h"
#include "Realm/Catalog.h"
#include "Realm/Game/State.h"
#include "Realm/Guild.h"
#include "Realm/Notes.h"
#include "Realm/Worker.h"

// Who may play. Accounts live in a text file in the form of Content/World/Accounts.txt, which is written anew when
// something has changed: always the whole of it, so that what belongs together is never half there. The first login
// with an unknown address makes an account of it.

class CAuthSession;

// Results of which the client only knows the text, besides those of Net/NetConst.h.
enum ERealmResult : u32 {
    RESULT_FULL = 12,     // the realm, for a while
    RESULT_IN_USE = 103,  // of the account, somewhere else
    RESULT_LOCKED = 128,  // until somebody has looked into it
};

struct Character {
    std::u16string name;
    std::vector<u8> summary;
    u32 status = 0;              // why it can't play; 0: it can
    std::vector<u8> sheet = {};  // what the game server keeps of it
    std::vector<u8> lying = {};  // what it has dropped and nobody has picked up; back in the sheet with the next start
    std::vector<u8> settings = {};  // that it was created with, until its first game

    CStates states = {};  // of this run: what lasts longer than one of its games
};

constexpr u32 CATEGORY_FRIEND = 1, CATEGORY_IGNORED = 2;
struct Friend {
    GameKey user;
    u32 category = 0;
    std::u16string friendName;
    std::u16string characterName;
};

struct Game {
    std::u16string character;  // empty: there is none
    u32 mapId = 0;
    u32 hall = 0, mode = 0;  // as its players have them
    u32 leader = 0;          // of his party: that one's place among the accounts, from 1 on
    u32 foes = 0;            // that it has chosen
    bool operator==(const Game&) const = default;
};

struct Account {
    std::u16string email;
    std::string password;  // salted and hashed; empty: the next one counts
    GameKey key;
    u32 licenceVersion = 0;
    u32 renamesUsed = 0;
    Holdings holdings{.access = 0x3F, .features = {{FEATURE_SLOTS, 6}}};  // a new account gets all campaigns
    u32 orders = 0;                                                       // that it has placed
    std::vector<u8> settings;
    std::vector<u8> storage;  // of the game server, for all characters
    std::vector<Character> characters;
    std::vector<Friend> friends;
    Game game;             // that goes on; who was in one when the realm ended may come back to it
    GameKey ticketDigest;  // of his ticket for the account server, which only the client knows
    Notes notes;           // of other modules

    // Of this run
    CAuthSession* session = nullptr;  // where it is logged in
    u32 onlineStatus = 1;

    Character* Find(const char16_t* name);
    bool Ignores(const Account& other) const;
    i32 GetTerritory() const;                                                  // ENetTerritory: where it is at home
    u64 CountSlots() const { return u64{2} + holdings.Count(FEATURE_SLOTS); }  // for characters
};

// Passwords are kept as salted hashes, which take long to make, on purpose.
struct CPasswordHash : CJob {
    CPasswordHash(std::span<const u8> digest, const std::string& known);
    void Do() override;

    const std::string phrase, setting;  // the latter tells the salt
    std::string hash;
};
using PasswordHash = std::shared_ptr<const CPasswordHash>;

class CAccounts {
public:
    // What both files say of an account counts; the second one is kept up to date, and may be missing. When it is
    // damaged, its copy takes its place. False: that is, too, or another realm keeps it. Then it stays as it is.
    bool Load(const char16_t* samplePath, const char16_t* path);
    void SetChanged() { m_isChanged = true; }
    bool IsChanged() const { return m_isChanged; }
    // Both write what has changed, when CRealm has gathered it. One returns when it's on disk, and false when that
    // fails. The other works in the background, and what has failed is tried again with its next call.
    bool Save();
    void StartSaving();
    bool HasFailed() const { return m_hasFailed; }  // to write what had changed, the last time
    bool AreDeleted() const;                        // by somebody who begins anew: they aren't written any more

    Account* Find(const char16_t* email);
    Account* Find(const GameKey& key);
    Account* FindByTicket(const GameKey& ticket);
    Account* FindByCharacter(const char16_t* name);
    const std::vector<std::unique_ptr<Account>>& GetAll() const { return m_accounts; }

    // Of the digest of address and password: to compare it with an account's, or else for a new one. It is done later.
    PasswordHash StartHash(std::span<const u8> digest, const Account* account = nullptr);
    Account& Add(const char16_t* email);                                    // without a password: the next one counts
    Account* Create(const char16_t* email, const CPasswordHash& password);  // null: the address can't be used
    bool CheckPassword(Account& account, const CPasswordHash& password);
    void SetPassword(Account& account, const CPasswordHash& password);
    bool ChangeEmail(Account& account, const char16_t* email, const CPasswordHash& password);  // false: the same
    GameKey GiveTicket(Account& account);

    CGuilds guilds;

private:
    void AddAll(HProfile profile);
    bool IsTaken(HProfile profile, const char16_t* email);
    bool Lock();
    HProfile ReadCopy();
    void FinishSaving();

    std::vector<std::unique_ptr<Account>> m_accounts;
    std::u16string m_path;  // empty: nothing is kept
    // Beside the file, which is another one after each save. Only who holds it may write.
    TOwned<PlatAsyncFile, PlatAsyncFileClose> m_lock;
    bool m_isChanged = false;
    bool m_isKept = false;  // the file has been there
    bool m_hasFailed = false;
    std::future<bool> m_saving;  // answers whether it was
    CWorker m_hasher;
};

std::u16string AccountsCleanText(std::u16string text);  // without what the file can't hold

GameKey MakeKey();  // that nobody can guess
