#pragma once
#include "Base/Coord.h"

// A picture that this program writes and the X server reads from the same memory. A software renderer shows its frames
// with it: its own way sends each through a socket.
//   if (u8* pixels = PlatPictureLock(picture)) { ... PlatPictureShow(picture); }

struct PlatWindow;
struct PlatPicture;

// Null when there is no X server on this machine, or one with other colours.
PlatPicture* PlatPictureCreate(PlatWindow* window, const Coord2u& dims);
void PlatPictureDestroy(PlatPicture* picture);  // may be null
u8* PlatPictureLock(PlatPicture* picture);      // blue, green, red and an unused byte, from the top; waits until
                                                // the last one was shown. Null: the X server is gone
void PlatPictureShow(PlatPicture* picture);
