#pragma once
#include <memory>

#include "Setup/DnDialog.h"

// The windows of the start-up update and of the first installation, and two that ask or tell something before the
// game's interface exists. The loop of the update drives the first two: it creates a window, tells it some hundred
// times a second how far the download is, and installs the program file as soon as the window is ready for it.

// What the player sees of a download; the tracker fills it in.
enum EDnPhase : u32 {
    DN_PHASE_CONNECTING = 0,
    DN_PHASE_DOWNLOADING = 2,
    DN_PHASE_DECOMPRESSING = 3,
    DN_PHASE_LOADING = 4,
    DN_PHASE_FAILED = 5,
};
struct DnProgress {
    u32 signature = 0;  // another one whenever anything below has changed
    u32 percent = 0;
    u32 value = 0;  // 0 to 4096
    u32 phase = DN_PHASE_CONNECTING;
    u32 bytes = 0;
    u32 rate = 0;             // bytes a second
    i32 filesRemaining = -1;  // -1: unknown
};

class CDnSplash : public CDnDialog {
public:
    using CDnDialog::CDnDialog;
    // `state` is that of the file client: 2 connected, 3 done, above 3 failed. False when the window has to go,
    // and with it the program. May wait for the player.
    virtual bool Update(u32 state, const DnProgress& progress) = 0;
    virtual bool IsReady() const = 0;  // the program file may be installed
    virtual void ShowInstallFailure() {}
};
std::unique_ptr<CDnSplash> DnSplashCreateUpdate();
// The player can change the folder, which has room for PATH_CHARS.
std::unique_ptr<CDnSplash> DnSplashCreateInstall(char16_t* folder);

// The program isn't the installed one: what next?
enum EDnChoice : u32 {
    DN_CHOICE_RUN,        // the installed one
    DN_CHOICE_CONTINUE,   // here, which installs it anew
    DN_CHOICE_UNINSTALL,  // the installed one
    DN_CHOICE_LEAVE,
};
u32 DownloadRunChoice(const char16_t* installPath, bool isUninstalling);

void DownloadShowError(std::u16string_view text);  // returns when the player has read it

// ---- For other windows of this size ----
constexpr Coord2u DN_PAGE_SIZE = {512, 360};
extern const char16_t DN_TITLE[];
void DnAddBackground(CDnDialog& dialog);  // stripes and the product's name
CDnControl* DnCreateStripes(const Rect4i& rect);
