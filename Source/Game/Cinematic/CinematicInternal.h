#pragma once

// Called by the mission module.
void CinematicReset();  // the game has ended
void CinematicTick();   // with each frame of the game view
