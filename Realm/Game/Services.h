#pragma once
#include <vector>

#include "Realm/Game/Zone.h"

// Dealing with one's partner. Each service registers itself, and People.txt names it as somebody's Role:
//
//   void Open(Player& player, const Person& person) {
//       ServiceOffer(player, person, {.service = CHAR_TRANSACTION_CUSTOMIZE});  // each offer is a page of the window
//   }
//   u32 Settle(Player& player, const Deal& deal) { return TEXT_NO_GOLD; }  // or 0, when it is done
//   const CService s_engraver({u"Engraver", Open, {CHAR_TRANSACTION_CUSTOMIZE}, Settle});
//
// Whoever has nothing to talk about opens it at once; others have an answer for it.

// One item changes hands; what else a client lists as its payment, the realm finds by itself.
struct Deal {
    u32 service;
    u32 goldGiven, goldReceived;
    u32 given, givenQuantity;  // 0: the whole stack
    u32 received, receivedQuantity;
};

struct Service {
    std::u16string_view role;
    void (*open)(Player& player, const Person& person) = nullptr;
    std::vector<u32> deals = {};  // ECharTransaction: what one can agree with such a person
    u32 (*settle)(Player& player, const Deal& deal) = nullptr;  // answers the string id of what is wrong, or 0
    // Something has been chosen on the page of a deal: a skill, a hero, or which goods it is to list.
    void (*choose)(Player& player, u32 service, u32 number) = nullptr;
};
class CService {
public:
    explicit CService(const Service& service);
};

const Service* ServiceFind(std::u16string_view role);   // null: it is none
bool ServiceServes(const Player& player, u32 service);  // his partner does
f32 ServiceGetFactor(const Player& player);             // by which his partner multiplies his prices
// At these, and with his greeting.
void ServiceOffer(const Player& player, const Person& person, CharMsgService offer);
// The end of what the player wanted: a string id says why it can't be, 0 that it is done.
void ServiceAnswer(const Player& player, u32 service, u32 fault);

void ServiceTellVouchers(const Player& player);  // for new looks, unlocks and storage

constexpr u32 PACT_MERCHANTS = 1, PACT_MATERIALS = 9;  // of guilds with those who trade, as Guild::services

enum EVoucher : u32 {             // account features that the stylist takes
    FEATURE_MAKEOVERS = 91,       // for a new look without a change of sex
    FEATURE_FULL_MAKEOVERS = 92,  // for any
};
