#pragma once
#include "Frame/FrApi.h"

// Compares the open windows, or one panel of the HUD, with a picture in the folder Pictures (Graphics/Picture.h). Plain
// ground lies behind them, and nothing in them moves. What comes a little later is waited for.
// QZ_PICTURES=new keeps the picture; until there is one, nothing is compared.

void ShotSetDate();  // the same in every run, since windows show dates; as a run starts
void ShotStart(const char* name, i32 panel /* EGmControl, or -1 for the windows */);
void ShotOnFrame();  // after each one
bool ShotIsDone();
