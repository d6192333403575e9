#include "Realm/Game/Pets.h"

#include "Realm/Game/Companions.h"
#include "Realm/Game/Talk.h"
#include "Realm/Realm.h"

// A beast that goes with a player on all of his ways, and takes orders as heroes do. A tamer gives it, and takes it
// back. Some heroes bring one of their own.

namespace {

constexpr u32 TEXT_TAKE = 62053, TEXT_TAKEN = 62054, TEXT_GIVE_BACK = 62055, TEXT_GIVEN_BACK = 62056;

const CNote s_pet(u"Pet");                // number of the beast
const TState<std::map<u32, u32>> s_pets;  // of players: agents of the pets by those of their owners

void Bring(Player& player, u32 owner, const Person& beast) {
    const u32 agentId = s_pets[player][owner] = CompanionCall(player, beast);
    CharMsgPet pet{.agentId = agentId,
                   .owner = owner,
                   .modelFileId = beast.modelFileId,
                   .aiMode = player.zone->Find(agentId)->aiMode};
    CText(beast.name).CopyTo(pet.name);
    player.session->Say(pet);
}

void SendHome(Player& player, u32 owner) {
    const u32 agentId = s_pets[player][owner];
    s_pets[player].erase(owner);
    CompanionSendHome(player, agentId);
    player.session->Say(CharMsgPetGone{.agentId = agentId});
}

void Arrive(Player& player) {
    s_pets[player].clear();
    if (const Person* const beast = player.zone->realm.world.FindPerson(s_pet.Get(player.sheet.notes)))
        Bring(player, player.agent->id, *beast);
}

// Heroes come and go, and their beasts with them.
void Pass(CZone& zone, f32) {
    for (Player* const player : zone.GetPlayers()) {
        for (const auto& [owner, pet] : std::map(s_pets[*player]))
            if (owner != player->agent->id && !std::ranges::count(player->companions, owner, &Companion::agentId))
                SendHome(*player, owner);
        for (const Companion& companion : std::vector(player->companions)) {
            const Person* const beast = companion.person->section->Somebody(u"Pet");
            if (beast && !s_pets[*player].contains(companion.agentId)) Bring(*player, companion.agentId, *beast);
        }
    }
}

const Person* GetBeast(const Person& tamer) {
    return tamer.section->Somebody(u"Tames");
}

void Take(Player& player, const Person& tamer) {
    s_pet.Set(player.sheet.notes, {GetBeast(tamer)->number});
    Bring(player, player.agent->id, *GetBeast(tamer));
    TalkSay(player, TEXT_TAKEN);
}

void GiveBack(Player& player, const Person&) {
    s_pet.Set(player.sheet.notes, {});
    SendHome(player, player.agent->id);
    TalkSay(player, TEXT_GIVEN_BACK);
}

const CTalkAnswer s_take({TEXT_TAKE, Take, [](const Player& player, const Person& person) {
                              return GetBeast(person) && !PetGetAgent(player);
                          }});
const CTalkAnswer s_giveBack({TEXT_GIVE_BACK, GiveBack, [](const Player& player, const Person& person) {
                                  return GetBeast(person) && PetGetAgent(player);
                              }});

const CGameModule s_module({}, {.pass = Pass, .arrive = Arrive});

}  // namespace

u32 PetGetAgent(const Player& player) {
    const auto own = s_pets[player].find(player.agent->id);
    return own == s_pets[player].end() ? 0 : own->second;
}
