#include "Realm/Game/Pets.h"

#include "Realm/Game/Companions.h"
#include "Realm/Game/Talk.h"
#include "Realm/Realm.h"

// A beast that goes with a player on all of his ways, and takes orders as heroes do. A tamer gives it, and takes it
// back.

namespace {

constexpr u32 TEXT_TAKE = 62053, TEXT_TAKEN = 62054, TEXT_GIVE_BACK = 62055, TEXT_GIVEN_BACK = 62056;

const CNote s_pet(u"Pet");     // number of the beast
const TState<u32> s_petAgent;  // of players

void Bring(Player& player, const Person& beast) {
    const u32 agentId = s_petAgent[player] = CompanionCall(player, beast);
    CharMsgPet pet{.agentId = agentId,
                   .owner = player.agent->id,
                   .modelFileId = beast.modelFileId,
                   .aiMode = player.zone->Find(agentId)->aiMode};
    CText(beast.name).CopyTo(pet.name);
    player.session->Say(pet);
}

void Arrive(Player& player) {
    s_petAgent[player] = 0;
    if (const Person* const beast = player.zone->realm.world.FindPerson(s_pet.Get(player.sheet.notes)))
        Bring(player, *beast);
}

const Person* GetBeast(const Person& tamer) {
    return tamer.section->Somebody(u"Tames");
}

void Take(Player& player, const Person& tamer) {
    s_pet.Set(player.sheet.notes, {GetBeast(tamer)->number});
    Bring(player, *GetBeast(tamer));
    TalkSay(player, TEXT_TAKEN);
}

void GiveBack(Player& player, const Person&) {
    const u32 agentId = std::exchange(s_petAgent[player], 0);
    s_pet.Set(player.sheet.notes, {});
    CompanionSendHome(player, agentId);
    player.session->Say(CharMsgPetGone{.agentId = agentId});
    TalkSay(player, TEXT_GIVEN_BACK);
}

const CTalkAnswer s_take({TEXT_TAKE, Take, [](const Player& player, const Person& person) {
                              return GetBeast(person) && !PetGetAgent(player);
                          }});
const CTalkAnswer s_giveBack({TEXT_GIVE_BACK, GiveBack, [](const Player& player, const Person& person) {
                                  return GetBeast(person) && PetGetAgent(player);
                              }});

const CGameModule s_module({}, {.arrive = Arrive});

}  // namespace

u32 PetGetAgent(const Player& player) {
    return s_petAgent[player];
}
