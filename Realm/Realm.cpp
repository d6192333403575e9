/*
 * Makes the session for each kind of connection, loads the world and the accounts, and brings what
 * happens in play back into the accounts. While it runs, Step moves the games, removes players who
 * are gone, and from time to time calls Gather and starts saving. Gather writes down where an
 * account plays and who leads its party; after a restart AwaitPlayers builds the parties again
 * from that.
 */
#include "Realm/Realm.h"

#include "Base/Log.h"
#include "Base/Path.h"
#include "Base/Str.h"
#include "Net/Msg/ServerKey.h"
#include "Platform/PlatFile.h"
#include "Realm/Auth/AuthSession.h"
#include "Realm/Game/GameSession.h"
#include "Realm/Game/Loot.h"
#include "Realm/Page.h"
#include "Realm/Portal.h"

CRealm::CRealm() : wireHash(MsgGetWireHash()) {
    if (ServerKeyGetSecret(&key, true)) return;
    LogMsg(LOG_ERROR, "The realm can't keep a key: no client will know it");
    key = PlatCurveMakeSecret();
}

std::unique_ptr<CSession> CRealm::Create(u8 protocol) {
    switch (protocol) {
        case CONNECT_FILE:
            return std::make_unique<CFileSession>(&files, key);
        case CONNECT_AUTH:
            return std::make_unique<CAuthSession>(this);
        case CONNECT_GAME:
            return std::make_unique<CGameSession>(this);
        case CONNECT_PORTAL:
            return std::make_unique<CPortalSession>(&accounts, key);
        case CONNECT_PAGE:
            // The session keeps a reference to guide, not a copy, so guide has to outlive it.
            return std::make_unique<CPageSession>(guide);
        default:
            return nullptr;
    }
}

// Turns UTF-8 into the bytes of UTF-16 behind a byte order mark: "hi" becomes three units, 6
// bytes. An empty text leaves motd empty, without the mark.
void CRealm::SetMotd(const std::vector<u8>& text) {
    constexpr char16_t FILE_MARK = 0xFEFF;
    std::u16string wide(text.size() + 2, 0);
    wide[0] = FILE_MARK;
    const std::string narrow(text.begin(), text.end());
    wide.resize(1 + StrFromUtf8(wide.data() + 1, narrow.c_str(), static_cast<u32>(wide.size() - 1)));
    const u8* const bytes = reinterpret_cast<const u8*>(wide.data());
    motd.clear();
    if (!text.empty()) motd.assign(bytes, bytes + wide.size() * sizeof wide[0]);
}

bool CRealm::LoadWorld(const char16_t* folder, const char16_t* accountsPath) {
    char16_t path[PATH_CHARS];
    PathJoin(path, folder, u"Accounts.txt", PATH_CHARS);
    if (!world.Load(folder) || !accounts.Load(path, accountsPath)) return false;
    PathJoin(path, folder, u"Motd.txt", PATH_CHARS);
    SetMotd(PlatFileRead(path));
    PathJoin(path, folder, u"Guide.html", PATH_CHARS);
    guide = PlatFileRead(path);
    PathJoin(path, folder, u"Shop.txt", PATH_CHARS);
    const std::vector<u8> shop = PlatFileRead(path);
    catalog.Load(std::string(shop.begin(), shop.end()));  // one can play without it
    LockUnreadable();
    AwaitPlayers();
    return true;
}

// What it had dropped when the realm ended.
void CRealm::TakeUp(Account& account, Character& character, Sheet& sheet) {
    if (character.lying.empty()) return;
    sheet.inventory.absent.insert(sheet.inventory.absent.end(), character.lying.begin(), character.lying.end());
    SheetKeep(sheet, &account, &character);
    // Otherwise the next start would add the same things to the inventory once more.
    character.lying.clear();
    accounts.SetChanged();
}

// Who can't be read doesn't play, and what was kept of him stays as it is.
void CRealm::LockUnreadable() {
    for (const auto& account : accounts.GetAll()) {
        for (Character& character : account->characters) {
            // The lock is decided anew at each start, so a character that can be read again is
            // free again.
            if (character.status == RESULT_LOCKED) character.status = 0;
            if (std::optional<Sheet> sheet = SheetLoad(world, *account, character)) {
                TakeUp(*account, character, *sheet);
                continue;
            }
            LogMsg(LOG_ERROR, "What was kept of '%s' can't be read", character.name.c_str());
            character.status = RESULT_LOCKED;
        }
    }
}

// Those whose game was going on when the realm ended, with their parties. A mission has ended, too: they are where it
// is entered.
void CRealm::AwaitPlayers() {
    std::map<u32, std::shared_ptr<Party>> parties;  // by their leaders
    for (u32 place = 1; const auto& account : accounts.GetAll()) {
        const Game& game = account->game;
        // Places count from 1, as in Gather, so a leader of 0 can mean none. The count goes on for
        // accounts that are skipped below, too, or the leaders' numbers would no longer fit.
        const u32 own = place++, leader = game.leader ? game.leader : own;
        const Character* const character = account->Find(game.character.c_str());
        const MapInfo* map = world.FindMap(game.mapId);
        if (map && !map->isOutpost) map = world.FindMap(map->nextMap);
        if (!character || character->status || !map) continue;
        Player& player = players.Admit(*account, character->name, map->id);
        player.hall = game.hall;
        player.spot = map->start;  // he comes back, without those whom others send away until then
        // Counts on LockUnreadable having run: a character whose sheet can't be loaded has a
        // status by now and was skipped above.
        player.sheet.companions = SheetLoad(world, *account, *character)->companions;
        const std::shared_ptr<Party> party = parties.try_emplace(leader, player.party).first->second;
        auto& members = party->members;
        // The first of a party to come lends it his own; the others join that one, the leader in
        // front. If account 2 leads account 1, the party begins as 1's and ends as 2, 1.
        if (party != player.party) members.insert(own == leader ? members.begin() : members.end(), account.get());
        party->mode = game.mode;
        party->foes = game.foes;
        player.party = party;
    }
}

void CRealm::Gather() {
    for (const auto& player : players.GetAll())
        if (players.Keep(*player)) accounts.SetChanged();
    LootKeep(*this);
    const auto getPlace = [&](const Account* account) {
        const auto place = std::ranges::find(accounts.GetAll(), account, &std::unique_ptr<Account>::get);
        return static_cast<u32>(place - accounts.GetAll().begin()) + 1;
    };
    // Of those who are still in the party: whoever has gone on without the others may be named first.
    const auto getLeader = [&](const Player& player) {
        const auto& members = player.party->members;
        const auto leader = std::ranges::find_if(members, [&](const Account* member) {
            const Player* const other = players.Find(*member);
            return other && other->party == player.party;
        });
        return leader == members.end() ? player.account : *leader;
    };
    for (const auto& account : accounts.GetAll()) {
        const Player* const player = players.Find(*account);
        // Observers and those who aren't playing get an empty Game, so that AwaitPlayers finds no
        // character and passes them over.
        const Game game = player && !player->isObserver ? Game{player->character,
                                                               player->mapId,
                                                               player->hall,
                                                               player->party->mode,
                                                               getPlace(getLeader(*player)),
                                                               player->party->foes}
                                                        : Game{};
        if (std::exchange(account->game, game) != game) accounts.SetChanged();
    }
}

bool CRealm::Save() {
    // What happened since the last Gather isn't in the accounts yet.
    Gather();
    return accounts.Save();
}

bool CRealm::LoadGround(const std::vector<u8>& cells) {
    constexpr std::size_t SIZE = CGround::CELLS * CGround::CELLS;
    // One byte a cell, the lands one after another: land 1 begins at byte SIZE. With another size
    // the grounds stay as they were.
    if (cells.size() != SIZE * LANDS) return false;
    for (std::size_t land = 0; land < LANDS; ++land)
        grounds[land].Load({&cells[SIZE * land], &cells[SIZE * land] + SIZE});
    return true;
}

void CRealm::Step(u32 nowMs) {
    constexpr u32 STEP_MS = 50;
    // The unsigned difference outlasts the clock's wrap: from 0xFFFFFFF0 to 0x22 it is 50, and the
    // step is due.
    if (nowMs - m_lastStep < STEP_MS) return;
    m_lastStep = nowMs;
    CGameSession::Step(*this, nowMs);
    players.RemoveGone();
    constexpr u32 SAVE_INTERVAL_MS = 2000, RETRY_MS = 5000;
    // After a failure it waits 5 seconds, even if there are changes. Known changes are saved in
    // this very step; without any, Gather looks for new ones every 2 seconds, and has to come
    // before StartSaving for them to be in that save.
    const u32 pauseMs = accounts.HasFailed() ? RETRY_MS : accounts.IsChanged() ? 0 : SAVE_INTERVAL_MS;
    if (nowMs - m_lastSave < pauseMs) return;
    m_lastSave = nowMs;
    Gather();
    accounts.StartSaving();
}
