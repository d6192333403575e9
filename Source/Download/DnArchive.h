#pragma once
#include "Base/ExeFile.h"

// The program's data archive and, behind it, a read-only one that may have come with the program. They are open as
// long as anybody uses them.

bool DownloadArchiveOpen(bool open);  // counts a user in any case. False when it can't be opened; the user was told
void DownloadArchiveRelease();
void DownloadArchiveDeleteAtEnd();  // an installer needs none beside itself

// Off: changes wait in memory for the next call, which writes them whatever it asks for.
void DownloadArchiveSetAutoWrite(bool on);
CExeArchiveFile* DownloadArchiveGetInterface();
CExeArchiveFile* DownloadArchiveGetSnapshotInterface();  // null when there is none
bool DownloadArchiveIsWhole();                           // all files came with the program

// Copies what the archive lacks from the discs that the program was installed from, if any. False when the user has
// cancelled.
bool DownloadArchiveInstallFromDisc();
