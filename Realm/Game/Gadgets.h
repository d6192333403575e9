#pragma once
#include "Realm/Game/Zone.h"
#include "Text/ConstPropWire.h"

// Things in the land that can be used. A module says what they are (Gadget in Zone.h), and places them when a zone
// begins or later:
//
//   void Open(Player& player, Agent& windlass) {
//       GadgetOpen(windlass);
//   }
//   const Gadget WINDLASS{.modelFileId = FILE_PROPS + PROP_WELL, .name = TEXT_WINDLASS, .use = Open};
//   ...
//   GadgetPlace(zone, WINDLASS, {1850, 4600});

Agent& GadgetPlace(CZone& zone, const Gadget& gadget, Coord2f point, f32 angle = 0);  // the gadget must last
void GadgetDisable(const Agent& gadget);                                              // nobody aims at it any more
void GadgetOpen(Agent& gadget);                                                       // for good, which disables it

// Before an answer, also one to people.
enum ETalkIcon : u32 { ICON_TALK = 11, ICON_DECLINE = 15, ICON_ACCEPT = 16, ICON_QUEST = 18, ICON_REWARD = 23 };

// What he reads on it, with answers by their string ids. It stays until he chooses, or has seen enough.
void GadgetSay(Player& player, const Agent& gadget, const CText& text, const std::vector<u32>& answers);
