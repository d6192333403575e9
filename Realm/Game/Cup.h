#pragma once
#include "Realm/Game/Zone.h"

// The tournament that opens again and again (key Every in Content/World/Contests.txt). Parties register for it where
// they wait for battles; each round calls those that are left to the Ring, and teams of the realm fill the other
// places.

enum ECupPeriod : u32 { CUP_REGISTRATION = 1, CUP_ROUND = 2, CUP_LAST_ROUND = 4, CUP_OVER = 5 };

struct Cup {
    Tournament tournament;  // with its parties as they stand
    u32 period = CUP_OVER, round = 0;
    u32 nextTime = 0;  // in TimeGetSeconds: when that ends
    u32 version = 0;   // of its parties
};
const Cup* CupFind(const CRealm& realm, u32 tournament);  // null: that one isn't open
bool CupIsFinal(const CRealm& realm);                     // which its last two teams play now

constexpr u32 CUP_INSTANCE = 1;    // they are too small for more
constexpr u32 BATTLE_OF_CUP = 3;   // by which clients join it
void CupRegister(Player& leader);  // or refuses
// That he is called to play, in which his opponent may be waiting. Null: none, or it has begun.
std::shared_ptr<Match> CupGetMatch(const Player& leader);
u32 CupGetPatience(const Player& leader);  // seconds that his opponents have to come; people of the realm are there
void CupReport(CRealm& realm, const Party& party, bool hasWon);
