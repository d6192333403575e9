#pragma once
#include "Base/ExeTime.h"
#include "Net/NetConst.h"
#include "Platform/PlatCurve.h"
#include "Realm/Accounts.h"
#include "Realm/Files.h"
#include "Realm/Game/Ground.h"
#include "Realm/Game/Players.h"
#include "Text/ConstLand.h"

constexpr i32 REALM_TERRITORY = TERRITORY_AMERICA;  // where its districts are, wherever its players are at home

// Everything that the realm's connections share.

class CRealm : public ISessions {
public:
    CRealm();
    ~CRealm() { Save(); }
    // From a folder like Content/World; accounts are kept in the file, if one is named. False: nobody could play.
    bool LoadWorld(const char16_t* folder, const char16_t* accountsPath);
    bool LoadGround(const std::vector<u8>& cells);  // of all lands, as Pack writes them. False: all is open
    std::unique_ptr<CSession> Create(u8 protocol) override;
    void Step(u32 nowMs = ExeTimeGetMs());        // whenever there is time: the world moves 20 times a second
    u32 GetStepMs() const { return m_lastStep; }  // when it last did
    void SetMotd(const std::vector<u8>& text);    // the message of the day, in UTF-8
    // Everything as it is at this moment, so that what goes from one player to another is never lost or doubled.
    // Returns when it's on disk; false: it can't be written.
    bool Save();

    CFileStore files;
    World world;
    CCatalog catalog;
    CGround grounds[LANDS];
    CAccounts accounts;
    CPlayers players;
    std::vector<u8> motd;   // as the client keeps it; empty: there is none
    std::vector<u8> guide;  // a page for browsers
    PlatCurveKey key;       // secret: by it clients know the realm
    u32 wireHash;           // of the clients that may come
    u16 port = 0;           // where they find the game server
    CStates states;

private:
    void Gather();  // what the accounts don't know yet
    void LockUnreadable();
    void TakeUp(Account& account, Character& character, Sheet& sheet);
    void AwaitPlayers();

    u32 m_lastStep = ExeTimeGetMs();  // the world is as old as the realm, not as the machine
    u32 m_lastSave = m_lastStep;
};
