#pragma once

// Whether this program is the installed one, and what the user wants to do when it isn't.

bool MainInstCheck();      // false: the program has to end
bool MainInstIsInPlace();  // it runs where its data is, so there is nothing to install
