/*
 * Keeps the accounts of a realm in memory and in a text file with a section for each, beside which
 * lies a copy. Load takes the lock, reads the kept file or its copy, and then adds from the sample
 * what isn't known yet. SetPassword and GiveTicket set m_isChanged; StartSaving then copies the
 * accounts and writes them on another thread, and FinishSaving collects the result and sets the
 * flag again after a failure. Passwords are hashed in jobs: StartHash gives out a CPasswordHash,
 * and Create, ChangeEmail and CheckPassword want it when it is done.
 */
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
    // "414" has an odd length and becomes its three characters as bytes, which ToHex later writes
    // as 343134; "4142" becomes the two bytes 0x41 and 0x42.
    const std::string narrow(text, text + StrLen(text));
    std::vector<u8> bytes(narrow.size() / 2);
    const char* digits = narrow.c_str();
    if (narrow.size() % 2 || !StrParseHex(&digits, static_cast<u32>(bytes.size()), bytes.data(), nullptr))
        bytes.assign(narrow.begin(), narrow.end());
    return bytes;
}

// A text that doesn't give exactly the bytes of a key leaves the key as it is by default, which
// LoadAccount tests with IsNone.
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

static constexpr char16_t COPY[] = u".copy";  // behind its name

// Features stand in pairs: which, and how many.
static void LoadHoldings(Holdings& holdings, HProfile profile, const char16_t* email) {
    holdings.access = ProfileGetUnsigned(profile, email, u"Access", holdings.access);
    holdings.rights = ProfileGetUnsigned(profile, email, u"Rights", holdings.rights);
    // Two features, 7 once and 9 three times, stand as 7, 1, 9, 3 in the fields 0 to 3. A feature
    // of 0 or a missing field ends the list, and so does reaching MAX_FEATURES.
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

// The text is tested, not the number, so a 0 among the numbers doesn't end the list.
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
    // Add has already drawn a key; it stays when none was kept, as for an account written by hand.
    if (!key.IsNone()) account.key = key;
    account.licenceVersion = ProfileGetUnsigned(profile, email, u"Licence", 0);
    account.renamesUsed = ProfileGetUnsigned(profile, email, u"RenamesUsed", 0);
    account.orders = ProfileGetUnsigned(profile, email, u"Orders", 0);
    LoadHoldings(account.holdings, profile, email);
    account.settings = FromHex(ProfileGetString(profile, email, u"Settings", u""));
    account.storage = FromHex(ProfileGetString(profile, email, u"Storage", u""));
    LoadNotes(account.notes, profile, email);
    // The number in the key counts up from 0 and the first empty name ends the list, so a gap
    // would hide all that stands behind it. SaveAccount counts anew and leaves none.
    for (u32 i = 0;; ++i) {
        char16_t key[32];
        StrPrintf(key, u"Character%u", i);
        const char16_t* const name = ProfileGetString(profile, email, key, u"");
        if (!*name) break;
        const auto getBytes = [&](u32 field) { return FromHex(ProfileGetString(profile, email, key, u"", field)); };
        account.characters.push_back({.name = name,
                                      .summary = getBytes(1),
                                      .status = ProfileGetUnsigned(profile, email, key, 0, 2),
                                      .sheet = getBytes(3),
                                      .lying = getBytes(4),
                                      .settings = getBytes(5)});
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
    account.game = {
        ProfileGetString(profile, email, u"Game", u""),    ProfileGetUnsigned(profile, email, u"Game", 0, 1),
        ProfileGetUnsigned(profile, email, u"Game", 0, 2), ProfileGetUnsigned(profile, email, u"Game", 0, 3),
        ProfileGetUnsigned(profile, email, u"Game", 0, 4), ProfileGetUnsigned(profile, email, u"Game", 0, 5)};
    account.ticketDigest = KeyFromHex(ProfileGetString(profile, email, u"Ticket", u""));
}

static void SaveAccount(const Account& account, HProfile profile) {
    const char16_t* const email = account.email.c_str();
    ProfileSetString(profile, email, u"Password",
                     std::u16string(account.password.begin(), account.password.end()).c_str());
    ProfileSetString(profile, email, u"Key", ToHex(BytesOf(account.key)).c_str());
    ProfileSetUnsigned(profile, email, u"Licence", account.licenceVersion);
    ProfileSetUnsigned(profile, email, u"RenamesUsed", account.renamesUsed);
    ProfileSetUnsigned(profile, email, u"Orders", account.orders);
    SaveHoldings(account.holdings, profile, email);
    ProfileSetString(profile, email, u"Settings", ToHex(account.settings).c_str());
    ProfileSetString(profile, email, u"Storage", ToHex(account.storage).c_str());
    SaveNotes(account.notes, profile, email);
    u32 count = 0;
    char16_t key[32];
    for (const Character& character : account.characters) {
        StrPrintf(key, u"Character%u", count++);
        ProfileSetString(profile, email, key, character.name.c_str());
        ProfileSetString(profile, email, key, ToHex(character.summary).c_str(), 1);
        ProfileSetUnsigned(profile, email, key, character.status, 2);
        ProfileSetString(profile, email, key, ToHex(character.sheet).c_str(), 3);
        ProfileSetString(profile, email, key, ToHex(character.lying).c_str(), 4);
        ProfileSetString(profile, email, key, ToHex(character.settings).c_str(), 5);
    }
    count = 0;
    for (const Friend& other : account.friends) {
        StrPrintf(key, u"Friend%u", count++);
        ProfileSetString(profile, email, key, other.friendName.c_str());
        ProfileSetString(profile, email, key, other.characterName.c_str(), 1);
        ProfileSetString(profile, email, key, ToHex(BytesOf(other.user)).c_str(), 2);
        ProfileSetUnsigned(profile, email, key, other.category, 3);
    }
    ProfileSetString(profile, email, u"Game", account.game.character.c_str());
    const Game& game = account.game;
    // Field 0 holds the character, so the numbers begin at 1, in the order in which LoadAccount
    // fills the Game.
    for (u32 i = 1; const u32 value : {game.mapId, game.hall, game.mode, game.leader, game.foes})
        ProfileSetUnsigned(profile, email, u"Game", value, i++);
    if (!account.ticketDigest.IsNone())
        ProfileSetString(profile, email, u"Ticket", ToHex(BytesOf(account.ticketDigest)).c_str());
}

// The first and the last line are alike and tell the digest of all between them, so that no damage is taken for what a
// realm has written. In files of older realms two sections said how many accounts there are, or nothing did.
static constexpr std::u16string_view DIGEST = u"; Digest ";
static constexpr const char16_t *FILE_BEGINS = u"File begins", *FILE_ENDS = u"File ends";

static std::span<const u8> BytesOf(std::u16string_view text) {
    return {reinterpret_cast<const u8*>(text.data()), text.size() * sizeof(char16_t)};
}

// The line has 75 characters whatever the text: 9 of DIGEST, 64 hexadecimal digits and the line
// end. IsWhole relies on this length to find both lines.
static std::u16string MakeDigestLine(std::u16string_view text) {
    u8 digest[32];
    CptHash(CPT_SHA256, digest, BytesOf(text));
    return std::u16string(DIGEST) + ToHex(digest) + u"\r\n";
}

static bool IsMark(std::u16string_view section) {
    return section == FILE_BEGINS || section == FILE_ENDS;
}

static bool IsWhole(std::u16string_view text) {
    constexpr char16_t FILE_MARK = 0xFEFF;
    if (!text.starts_with(FILE_MARK) || text.find(u'\0') != text.npos) return false;
    text.remove_prefix(1);
    // Half of the text at most, so that the two ends never overlap and the middle has no negative
    // length in a file of less than 150 characters.
    const std::size_t line = std::min(MakeDigestLine({}).size(), text.size() / 2);
    const std::u16string_view first = text.substr(0, line), last = text.substr(text.size() - line);
    // One digest line is enough to demand both: a file that was cut off at either end has lost one
    // of the pair and fails. A file with neither is left to the counts in ReadWhole.
    const bool hasDigest = first.starts_with(DIGEST) || last.starts_with(DIGEST);
    return !hasDigest || (first == last && first == MakeDigestLine(text.substr(line, text.size() - 2 * line)));
}

// Nothing when the file can't be as a realm has written it.
static HProfile ReadWhole(const char16_t* path) {
    const std::vector<u8> bytes = PlatFileRead(path);
    const std::u16string_view text(reinterpret_cast<const char16_t*>(bytes.data()), bytes.size() / sizeof(char16_t));
    if (!IsWhole(text)) return {};
    const HProfile profile = ProfileCreate();
    ProfileAddText(profile, text);
    const auto count = [&](const char16_t* mark) { return ProfileGetUnsigned(profile, mark, u"Accounts", 0); };
    // With neither section both counts are 0 and the file passes. One that lost its end has, say,
    // 12 against 0 and fails.
    if (count(FILE_BEGINS) == count(FILE_ENDS)) return profile;
    HandleClose(profile);
    return {};
}

// Twice, so that one is left when the disk damages the other.
static bool Write(HProfile profile, const std::u16string& path) {
    std::u16string text = ProfileGetText(profile);
    // The digest covers all but the byte order mark, which must stay the first character; the line
    // goes in behind it and once more at the end.
    const std::u16string line = MakeDigestLine(std::u16string_view(text).substr(1));
    text.insert(1, line).append(line);
    // The copy is written only after the file itself has succeeded, so a failure of the first
    // leaves the older copy as it was.
    return PlatFileReplace(path.c_str(), BytesOf(text), false) &&
           PlatFileReplace((path + COPY).c_str(), BytesOf(text), false);
}

// Whose address has changed still stands under the old one in the sample.
bool CAccounts::IsTaken(HProfile profile, const char16_t* email) {
    // Only the first character is looked up. An account without one gives an empty name, which no
    // loaded character has, so it isn't taken.
    return FindByCharacter(ProfileGetString(profile, email, u"Character0", u""));
}

// Whoever is already there wins, so the kept accounts must be added before the sample.
void CAccounts::AddAll(HProfile profile) {
    const HProfSectionEnum sections = ProfileSectionEnumCreate(profile);
    while (const char16_t* const section = ProfileSectionEnumNext(sections)) {
        if (CGuilds::IsSection(section))
            guilds.Load(profile, section, *this);  // it stands behind its members
        else if (!IsMark(section) && !Find(section) && !IsTaken(profile, section))
            LoadAccount(Add(section), profile);
    }
    HandleClose(sections);
}

// Opens the lock file once and holds it as long as m_lock does; later calls only report that.
// After a failure the next call tries again, as StartSaving does for each save it starts.
bool CAccounts::Lock() {
    PlatAsyncFileInfo info;
    if (!m_lock)
        m_lock.reset(PlatAsyncFileOpen((m_path + u".lock").c_str(), PLAT_OPEN_WRITE | PLAT_OPEN_CREATE, &info));
    return m_lock != nullptr;
}

// What is damaged stays there under another name, since somebody may have written it by hand.
HProfile CAccounts::ReadCopy() {
    // The copy is read before anything is touched: if it is damaged too, the files stay as they
    // are.
    const HProfile copy = ReadWhole((m_path + COPY).c_str());
    if (!copy) return {};
    const std::u16string damaged = m_path + u".damaged";
    PlatFileDelete(damaged.c_str());
    LogMsg(LOG_ERROR, "The accounts in '%s' are damaged: their copy takes their place", m_path.c_str());
    if (PlatFileCopy(m_path.c_str(), damaged.c_str()))
        LogMsg(LOG_ERROR, "What was there is in '%s' now", damaged.c_str());
    // Makes the next save write both files anew from the copy.
    m_isChanged = true;
    return copy;
}

bool CAccounts::Load(const char16_t* samplePath, const char16_t* path) {
    m_path = path;
    const HProfile sample = ProfileCreate();
    HProfile kept = {};
    const char16_t* fault = nullptr;
    if (PlatFileInfo info; !m_path.empty()) {
        // Only a lock that is in use stops the realm. After another failure it runs on, and
        // StartSaving writes nothing until Lock succeeds.
        if (!Lock() && PlatLastError() == PLAT_ERROR_IN_USE)
            fault = u"Another realm that is running keeps the accounts in '%s'";
        else if (PlatFileGetInfo(path, &info) && !(kept = ReadWhole(path)) && !(kept = ReadCopy()))
            fault = u"The accounts in '%s' are damaged: put a copy in their place, or delete them to begin anew";
    }
    if (fault) {
        LogMsg(LOG_ERROR, fault, path);
        // Without a path StartSaving writes nothing, so a file that could not be read is not
        // overwritten.
        m_path.clear();
    } else {
        // What was kept of an account is all there is to know of it: a character that was deleted doesn't come back.
        m_isKept = !!kept;
        if (kept) AddAll(kept);
        if (*samplePath && ProfileAddFile(sample, samplePath)) AddAll(sample);
    }
    HandleCloseSafe(kept);
    HandleClose(sample);
    return !fault;
}

// Waits for a save under way and takes its result, after which m_saving is no longer valid. A
// failure sets m_isChanged again, so the next StartSaving tries once more; only the first of
// several failures in a row is logged.
void CAccounts::FinishSaving() {
    if (!m_saving.valid()) return;
    const bool hasFailed = !m_saving.get();
    m_isKept |= !hasFailed;
    if (hasFailed && !m_hasFailed) LogMsg(LOG_ERROR, "The accounts can't be kept in '%s'", m_path.c_str());
    m_hasFailed = hasFailed;
    m_isChanged |= hasFailed;
}

// True when a file that was read or written before is gone; StartSaving then doesn't bring it
// back. Until there has been one m_isKept is false, so a missing file doesn't keep the first save
// from happening.
bool CAccounts::AreDeleted() const {
    PlatFileInfo info;
    return m_isKept && !PlatFileGetInfo(m_path.c_str(), &info) && PlatLastError() == PLAT_ERROR_FILE_NOT_FOUND;
}

void CAccounts::StartSaving() {
    // Doesn't wait: while a save runs, m_isChanged stays set and a later call takes up the
    // changes.
    if (m_saving.valid() && m_saving.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
    FinishSaving();
    if (AreDeleted()) return;
    // The flag is cleared before the accounts are copied, so changes during the save set it anew.
    // It is cleared without a path, too, so Save succeeds when nothing is to be kept.
    if (!std::exchange(m_isChanged, false) || m_path.empty()) return;

    // Only what the world may change meanwhile is done at once. The sections keep their order: guilds stand behind
    // their members.
    const HProfile profile = ProfileCreate();
    std::vector<Account> accounts;
    accounts.reserve(m_accounts.size());
    // Writing an empty password makes the section at once; SaveAccount fills it on the other
    // thread, when the guilds already stand behind it.
    for (const auto& account : m_accounts)
        ProfileSetString(profile, accounts.emplace_back(*account).email.c_str(), u"Password", u"");
    guilds.Save(profile);
    m_saving = std::async(std::launch::async, [=, path = m_path, mayWrite = Lock(), accounts = std::move(accounts)] {
        for (const Account& account : accounts)
            SaveAccount(account, profile);
        const bool isSaved = mayWrite && Write(profile, path);
        HandleClose(profile);
        return isSaved;
    });
}

// The first FinishSaving lets an older save end, since StartSaving would return at once while it
// runs; the last one waits for the new save.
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
    const auto found =
        std::ranges::find_if(characters, [name](const Character& c) { return !StrCmpI(c.name.c_str(), name); });
    return found == characters.end() ? nullptr : &*found;
}

bool Account::Ignores(const Account& other) const {
    return std::ranges::any_of(
        friends, [&](const Friend& entry) { return entry.user == other.key && entry.category == CATEGORY_IGNORED; });
}

// The accounts are held by pointer, so what is found stays in place when the list grows.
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
// Cuts the SHA-256 digest to the size of a key. Accounts keep only this, so a ticket can be
// recognized but is not written to the file.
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

static std::string MakeSetting() {
    char setting[CRYPT_GENSALT_OUTPUT_SIZE];
    // The prefix $y$ chooses yescrypt; a count of 0 means the default cost, and without random
    // bytes the library draws its own.
    const char* const salted = crypt_gensalt_rn("$y$", 0, nullptr, 0, setting, sizeof setting);
    ASSERT(salted);
    return setting;
}

static std::string ToPhrase(std::span<const u8> digest) {
    const std::u16string wide = ToHex(digest);
    return {wide.begin(), wide.end()};
}

// A hash contains its own setting, so the known one serves as the setting again, and the same
// phrase gives the same hash.
CPasswordHash::CPasswordHash(std::span<const u8> digest, const std::string& known)
    : phrase(ToPhrase(digest)), setting(known.empty() ? MakeSetting() : known) {}

void CPasswordHash::Do() {
    crypt_data data{};
    const char* const made = crypt_r(phrase.c_str(), setting.c_str(), &data);
    // crypt_r reports a failure with null or a text that begins with an asterisk. hash then stays
    // empty, and Create, ChangeEmail and CheckPassword refuse an empty one.
    if (made && *made != '*') hash = made;
}

// The job gets its own copy of the password and doesn't look at the account, which may change
// meanwhile. Both the hasher and the caller hold the result.
PasswordHash CAccounts::StartHash(std::span<const u8> digest, const Account* account) {
    const auto hash = std::make_shared<CPasswordHash>(digest, account ? account->password : std::string());
    m_hasher.Start(hash);
    return hash;
}

static bool IsEmail(const char16_t* text) {
    char16_t checked[64];
    return GmEmailValidate(checked, text, arrsize(checked), 0) == NET_SUCCESS;
}

// The reference stays good when more accounts follow, because the list holds pointers. m_isChanged
// isn't set here, as AddAll loads with this, too; Create sets it through SetPassword.
Account& CAccounts::Add(const char16_t* email) {
    Account& account = *m_accounts.emplace_back(std::make_unique<Account>());
    account.email = email;
    account.key = MakeKey();
    return account;
}

Account* CAccounts::Create(const char16_t* email, const CPasswordHash& password) {
    if (password.hash.empty() || Find(email) || !IsEmail(email)) return nullptr;
    Account& account = Add(email);
    SetPassword(account, password);
    return &account;
}

void CAccounts::SetPassword(Account& account, const CPasswordHash& password) {
    account.password = password.hash;
    m_isChanged = true;
}

bool CAccounts::ChangeEmail(Account& account, const char16_t* email, const CPasswordHash& password) {
    if (password.hash.empty() || Find(email) || !IsEmail(email)) return false;
    account.email = email;
    SetPassword(account, password);
    return true;
}

bool CAccounts::CheckPassword(Account& account, const CPasswordHash& password) {
    if (account.password.empty()) SetPassword(account, password);
    // The two are equal only if the hash was made with this account's password as its setting,
    // that is by StartHash with the same account.
    return !password.hash.empty() && password.hash == account.password;
}

// The caller gets the ticket itself, the account its digest. A new ticket replaces the old one,
// which then no longer finds the account.
GameKey CAccounts::GiveTicket(Account& account) {
    const GameKey ticket = MakeKey();
    account.ticketDigest = DigestTicket(ticket);
    m_isChanged = true;
    return ticket;
}
