#include "Realm/Accounts.h"

#include <crypt.h>

#include <algorithm>

#include "Base/Crypt.h"
#include "Base/Log.h"
#include "Base/Profile.h"
#include "Base/Str.h"
#include "Net/GmName.h"
#include "Platform/PlatFile.h"
#include "Platform/PlatSystem.h"

// ---- Texts ----

static std::u16string ToHex(std::span<const u8> bytes) {
    std::u16string text;
    for (const u8 byte : bytes) {
        text += static_cast<char16_t>(StrHexDigit(byte >> 4));
        text += static_cast<char16_t>(StrHexDigit(byte & 0xF));
    }
    return text;
}

// What is no hexadecimal number stays as it stands. Nobody can read it, but it isn't taken for nothing and lost.
static std::vector<u8> FromHex(const char16_t* text) {
    const std::string narrow(text, text + StrLen(text));
    std::vector<u8> bytes(narrow.size() / 2);
    const char* digits = narrow.c_str();
    if (narrow.size() % 2 || !StrParseHex(&digits, static_cast<u32>(bytes.size()), bytes.data(), nullptr))
        bytes.assign(narrow.begin(), narrow.end());
    return bytes;
}

static GameKey KeyFromHex(const char16_t* text) {
    GameKey key;
    if (const std::vector<u8> bytes = FromHex(text); bytes.size() == sizeof key)
        std::memcpy(&key, bytes.data(), sizeof key);
    return key;
}

static std::span<const u8> BytesOf(const GameKey& key) {
    return {reinterpret_cast<const u8*>(&key), sizeof key};
}

std::u16string AccountsCleanText(std::u16string text) {
    std::ranges::replace(text, u'"', u'”');
    std::ranges::replace(text, u'\r', u' ');
    return text;
}

GameKey MakeKey() {
    GameKey key;
    const bool isRandom = PlatRandomBytes({reinterpret_cast<u8*>(&key), sizeof key});
    ASSERT(isRandom);
    return key;
}

// ---- The file ----

// Features stand in pairs: which, and how many.
static void LoadHoldings(Holdings& holdings, HProfile profile, const char16_t* email) {
    holdings.access = ProfileGetUnsigned(profile, email, u"Access", holdings.access);
    holdings.rights = ProfileGetUnsigned(profile, email, u"Rights", holdings.rights);
    for (u32 i = 0; holdings.features.size() < Holdings::MAX_FEATURES; i += 2) {
        const u32 feature = ProfileGetUnsigned(profile, email, u"Features", 0, i);
        if (!feature) break;
        holdings.features[feature] = ProfileGetUnsigned(profile, email, u"Features", 0, i + 1);
    }
}

static void SaveHoldings(const Holdings& holdings, HProfile profile, const char16_t* email) {
    ProfileSetUnsigned(profile, email, u"Access", holdings.access);
    ProfileSetUnsigned(profile, email, u"Rights", holdings.rights);
    for (u32 i = 0; const auto& [feature, count] : holdings.features) {
        ProfileSetUnsigned(profile, email, u"Features", feature, i++);
        ProfileSetUnsigned(profile, email, u"Features", count, i++);
    }
}

static void LoadNotes(Notes& notes, HProfile profile, const char16_t* email) {
    for (const std::u16string& name : CNote::GetNames())
        for (u32 i = 0; *ProfileGetString(profile, email, name.c_str(), u"", i); ++i)
            notes[name].push_back(ProfileGetUnsigned(profile, email, name.c_str(), 0, i));
}

static void SaveNotes(const Notes& notes, HProfile profile, const char16_t* email) {
    for (const auto& [name, numbers] : notes)
        for (u32 i = 0; i < numbers.size(); ++i)
            ProfileSetUnsigned(profile, email, name.c_str(), numbers[i], i);
}

static void LoadAccount(Account& account, HProfile profile) {
    const char16_t* const email = account.email.c_str();
    const char16_t* const password = ProfileGetString(profile, email, u"Password", u"");
    account.password.assign(password, password + StrLen(password));
    const GameKey key = KeyFromHex(ProfileGetString(profile, email, u"Key", u""));
    if (!key.IsNone()) account.key = key;
    account.licenceVersion = ProfileGetUnsigned(profile, email, u"Licence", 0);
    account.renamesUsed = ProfileGetUnsigned(profile, email, u"RenamesUsed", 0);
    account.orders = ProfileGetUnsigned(profile, email, u"Orders", 0);
    LoadHoldings(account.holdings, profile, email);
    account.settings = FromHex(ProfileGetString(profile, email, u"Settings", u""));
    account.storage = FromHex(ProfileGetString(profile, email, u"Storage", u""));
    LoadNotes(account.notes, profile, email);
    for (u32 i = 0;; ++i) {
        char16_t key[32];
        StrPrintf(key, u"Character%u", i);
        const char16_t* const name = ProfileGetString(profile, email, key, u"");
        if (!*name) break;
        account.characters.push_back({name, FromHex(ProfileGetString(profile, email, key, u"", 1)),
                                      ProfileGetUnsigned(profile, email, key, 0, 2),
                                      FromHex(ProfileGetString(profile, email, key, u"", 3)),
                                      FromHex(ProfileGetString(profile, email, key, u"", 4))});
    }
    for (u32 i = 0;; ++i) {
        char16_t key[32];
        StrPrintf(key, u"Friend%u", i);
        const char16_t* const name = ProfileGetString(profile, email, key, u"");
        if (!*name) break;
        account.friends.push_back({KeyFromHex(ProfileGetString(profile, email, key, u"", 2)),
                                   ProfileGetUnsigned(profile, email, key, 0, 3), name,
                                   ProfileGetString(profile, email, key, u"", 1)});
    }
    account.game = {ProfileGetString(profile, email, u"Game", u""), ProfileGetUnsigned(profile, email, u"Game", 0, 1),
                    ProfileGetUnsigned(profile, email, u"Game", 0, 2),
                    ProfileGetUnsigned(profile, email, u"Game", 0, 3),
                    ProfileGetUnsigned(profile, email, u"Game", 0, 4)};
    account.ticketDigest = KeyFromHex(ProfileGetString(profile, email, u"Ticket", u""));
}

// Whose address has changed still stands under the old one in the sample.
bool CAccounts::IsTaken(HProfile profile, const char16_t* email) {
    return FindByCharacter(ProfileGetString(profile, email, u"Character0", u""));
}

bool CAccounts::Load(const char16_t* samplePath, const char16_t* path) {
    m_path = path;
    bool isReadable = true;
    // What was kept of an account is all there is to know of it: a character that was deleted doesn't come back.
    for (const char16_t* const file : {path, samplePath}) {
        const HProfile profile = ProfileCreate();
        if (*file && ProfileAddFile(profile, file)) {
            const HProfSectionEnum sections = ProfileSectionEnumCreate(profile);
            while (const char16_t* const email = ProfileSectionEnumNext(sections)) {
                if (CGuilds::IsSection(email))
                    guilds.Load(profile, email, *this);  // it stands behind its members
                else if (!Find(email) && !IsTaken(profile, email))
                    LoadAccount(Add(email), profile);
            }
            HandleClose(sections);
        } else if (PlatFileInfo info; file == path && PlatFileGetInfo(path, &info)) {
            LogMsg(LOG_ERROR, "The accounts in '%s' can't be read", path);
            isReadable = false;
        }
        HandleClose(profile);
    }
    return isReadable;
}

HProfile CAccounts::Describe() const {
    const HProfile profile = ProfileCreate();
    for (const auto& account : m_accounts) {
        const char16_t* const email = account->email.c_str();
        ProfileSetString(profile, email, u"Password",
                         std::u16string(account->password.begin(), account->password.end()).c_str());
        ProfileSetString(profile, email, u"Key", ToHex(BytesOf(account->key)).c_str());
        ProfileSetUnsigned(profile, email, u"Licence", account->licenceVersion);
        ProfileSetUnsigned(profile, email, u"RenamesUsed", account->renamesUsed);
        ProfileSetUnsigned(profile, email, u"Orders", account->orders);
        SaveHoldings(account->holdings, profile, email);
        ProfileSetString(profile, email, u"Settings", ToHex(account->settings).c_str());
        ProfileSetString(profile, email, u"Storage", ToHex(account->storage).c_str());
        SaveNotes(account->notes, profile, email);
        u32 count = 0;
        char16_t key[32];
        for (const Character& character : account->characters) {
            StrPrintf(key, u"Character%u", count++);
            ProfileSetString(profile, email, key, character.name.c_str());
            ProfileSetString(profile, email, key, ToHex(character.summary).c_str(), 1);
            ProfileSetUnsigned(profile, email, key, character.status, 2);
            ProfileSetString(profile, email, key, ToHex(character.sheet).c_str(), 3);
            ProfileSetString(profile, email, key, ToHex(character.lying).c_str(), 4);
        }
        count = 0;
        for (const Friend& other : account->friends) {
            StrPrintf(key, u"Friend%u", count++);
            ProfileSetString(profile, email, key, other.friendName.c_str());
            ProfileSetString(profile, email, key, other.characterName.c_str(), 1);
            ProfileSetString(profile, email, key, ToHex(BytesOf(other.user)).c_str(), 2);
            ProfileSetUnsigned(profile, email, key, other.category, 3);
        }
        ProfileSetString(profile, email, u"Game", account->game.character.c_str());
        const Game& game = account->game;
        for (u32 i = 1; const u32 value : {game.mapId, game.hall, game.mode, game.leader})
            ProfileSetUnsigned(profile, email, u"Game", value, i++);
        if (!account->ticketDigest.IsNone())
            ProfileSetString(profile, email, u"Ticket", ToHex(BytesOf(account->ticketDigest)).c_str());
    }
    guilds.Save(profile);
    return profile;
}

void CAccounts::FinishSaving() {
    if (!m_saving.valid()) return;
    const bool hasFailed = !m_saving.get();
    if (hasFailed && !m_hasFailed) LogMsg(LOG_ERROR, "The accounts can't be kept in '%s'", m_path.c_str());
    m_hasFailed = hasFailed;
    m_isChanged |= hasFailed;
}

void CAccounts::StartSaving() {
    if (m_saving.valid() && m_saving.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
    FinishSaving();
    if (!std::exchange(m_isChanged, false) || m_path.empty()) return;
    m_saving = std::async(std::launch::async, [profile = Describe(), path = m_path] {
        const bool isSaved = ProfileSave(profile, path.c_str());
        HandleClose(profile);
        return isSaved;
    });
}

bool CAccounts::Save() {
    FinishSaving();
    StartSaving();
    FinishSaving();
    return !m_isChanged;
}

// ---- Looking for somebody ----

static const CNote s_territory(u"Territory");

i32 Account::GetTerritory() const {
    return static_cast<i32>(s_territory.Get(notes, TERRITORY_AMERICA));
}

Character* Account::Find(const char16_t* name) {
    const auto found = std::ranges::find_if(characters, [name](const Character& c) { return c.name == name; });
    return found == characters.end() ? nullptr : &*found;
}

bool Account::Ignores(const Account& other) const {
    return std::ranges::any_of(
        friends, [&](const Friend& entry) { return entry.user == other.key && entry.category == CATEGORY_IGNORED; });
}

template <class Condition>
static Account* FindIf(const std::vector<std::unique_ptr<Account>>& accounts, const Condition& condition) {
    const auto found = std::ranges::find_if(accounts, [&](const auto& account) { return condition(*account); });
    return found == accounts.end() ? nullptr : found->get();
}

Account* CAccounts::Find(const char16_t* email) {
    return FindIf(m_accounts, [&](const Account& a) { return !StrCmpI(a.email.c_str(), email); });
}
Account* CAccounts::Find(const GameKey& key) {
    return FindIf(m_accounts, [&](const Account& a) { return a.key == key; });
}
static GameKey DigestTicket(const GameKey& ticket) {
    u8 digest[32];
    CptHash(CPT_SHA256, digest, BytesOf(ticket));
    GameKey key;
    std::memcpy(&key, digest, sizeof key);
    return key;
}
Account* CAccounts::FindByTicket(const GameKey& ticket) {
    const GameKey digest = DigestTicket(ticket);
    return FindIf(m_accounts, [&](const Account& a) { return a.ticketDigest == digest; });
}
Account* CAccounts::FindByCharacter(const char16_t* name) {
    return FindIf(m_accounts, [&](Account& a) { return a.Find(name); });
}

// ---- Logging in ----

static std::string HashDigest(PasswordDigest digest, const char* setting) {
    const std::u16string wide = ToHex(digest);
    const std::string phrase(wide.begin(), wide.end());
    crypt_data data{};
    const char* const hash = crypt_r(phrase.c_str(), setting, &data);
    return hash && *hash != '*' ? hash : "";
}

static bool IsEmail(const char16_t* text) {
    char16_t checked[64];
    return GmEmailValidate(checked, text, arrsize(checked), 0) == NET_SUCCESS;
}

Account& CAccounts::Add(const char16_t* email) {
    Account& account = *m_accounts.emplace_back(std::make_unique<Account>());
    account.email = email;
    account.key = MakeKey();
    return account;
}

Account* CAccounts::Create(const char16_t* email, PasswordDigest digest) {
    if (Find(email) || !IsEmail(email)) return nullptr;
    Account& account = Add(email);
    SetPassword(account, digest);
    return &account;
}

void CAccounts::SetPassword(Account& account, PasswordDigest digest) {
    char setting[CRYPT_GENSALT_OUTPUT_SIZE];
    const char* const salted = crypt_gensalt_rn("$y$", 0, nullptr, 0, setting, sizeof setting);
    ASSERT(salted);
    account.password = HashDigest(digest, setting);
    ASSERT(!account.password.empty());
    m_isChanged = true;
}

bool CAccounts::ChangeEmail(Account& account, const char16_t* email, PasswordDigest digest) {
    if (Find(email) || !IsEmail(email)) return false;
    account.email = email;
    SetPassword(account, digest);
    return true;
}

bool CAccounts::CheckPassword(Account& account, PasswordDigest digest) {
    if (account.password.empty()) {
        SetPassword(account, digest);
        return true;
    }
    const std::string hash = HashDigest(digest, account.password.c_str());
    return !hash.empty() && hash == account.password;
}

GameKey CAccounts::GiveTicket(Account& account) {
    const GameKey ticket = MakeKey();
    account.ticketDigest = DigestTicket(ticket);
    m_isChanged = true;
    return ticket;
}
