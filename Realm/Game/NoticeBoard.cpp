/*
 * Places a gadget on maps that name a spot for it, and answers whoever uses it with a talk made of
 * text ids. The opening list offers the names of the realm's maps and the news; choosing a name
 * brings that map's description and the people met there. Nothing is remembered between two
 * answers: the id that comes back is compared with the map names once more.
 */
#include "Realm/Game/Gadgets.h"
#include "Realm/Realm.h"
#include "Text/ConstMission.h"

// A board that says what can be met where. It reads that from the world itself, so whoever comes to it stands on it.

namespace {

constexpr u32 TEXT_BOARD = 62205, TEXT_INTRODUCTION = 62206, TEXT_PEOPLE = 62207, TEXT_PERSON = 62208,
              TEXT_BACK = 62209, TEXT_NEWS = 62210, TEXT_ANNOUNCEMENT = 62211;

std::vector<u32> GetPeople(const MapInfo& map) {  // their names, each once
    std::vector<u32> names;
    for (const Spawn& spawn : map.spawns)
        if (spawn.person->greeting && !std::ranges::count(names, spawn.person->name))
            names.push_back(spawn.person->name);
    return names;
}

void Read(Player& player, Agent& board) {
    std::vector<u32> answers;
    for (const MapInfo& map : player.zone->realm.world.maps)
        answers.push_back(ConstMissionGetData(map.id).name);
    answers.push_back(TEXT_NEWS);
    GadgetSay(player, board, TEXT_INTRODUCTION, answers);
}

void Choose(Player& player, Agent& board, u32 answer) {
    // The two fixed answers are tested before the map names, since they come back in the same
    // field.
    if (answer == TEXT_BACK) return Read(player, board);
    if (answer == TEXT_NEWS) {
        CharMsgNotice notice;
        CText(TEXT_ANNOUNCEMENT).CopyTo(notice.title);
        return player.session->Say(notice);
    }
    // An id that is no map's name runs through the loop and gets no reply.
    for (const MapInfo& map : player.zone->realm.world.maps) {
        const MissionRow& row = ConstMissionGetData(map.id);
        if (row.name != answer) continue;
        CText text(row.description);
        const std::vector<u32> people = GetPeople(map);
        if (!people.empty()) text.Add(TEXT_PEOPLE);
        for (const u32 name : people)
            text.Add(TEXT_PERSON, {{TEXT_CODED1, CText(name).Get()}});
        return GadgetSay(player, board, text, {TEXT_BACK});
    }
}

constexpr u32 MODEL = FILE_PROPS + PROP_BOARD;
const Gadget BOARD{.modelFileId = MODEL, .name = TEXT_BOARD, .use = Read, .choose = Choose};

void Place(CZone& zone) {
    // A map whose section has no text for Board gets no gadget.
    if (!*zone.map.section->Text(u"Board")) return;
    const Spot spot = zone.map.section->GetSpot(u"Board");
    GadgetPlace(zone, BOARD, spot.point, spot.facing);
}

const CGameModule s_module({}, {.begin = Place});

}  // namespace
