#pragma once

// Leads what the state of the game reports to the agent views (View/AvHooks.cpp).
void AvHooksSet();
void AvHooksClear();
