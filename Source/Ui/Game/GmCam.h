#pragma once
#include "Base/Coord.h"

// The camera of the game.

// How it will look at somebody who stands at that point and looks there, before there is anybody.
void GmCamGetPreviewView(const Coord2f& point, f32 yaw, Coord3f* eye, Coord3f* target);
