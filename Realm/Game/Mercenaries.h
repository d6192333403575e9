#pragma once
#include <list>

#include "Realm/Game/Zone.h"

// Characters of an account who serve its others as heroes. They stand in no file of Content/World: what a mercenary is
// and wears follows from the character itself.

void MercenariesArrive(Player& player);                        // before anybody asks for them
const std::list<Person>& MercenariesOf(const Player& player);  // his own character may be among them
// For one of its account's characters, which may have met the other one.
void MercenariesRename(Sheet& sheet, const std::u16string& oldName, const std::u16string& name);
