#include "Ui/Core/UiScreens.h"

#include "Base/Assert.h"

namespace {

// In the order of EUiScreen; nothing: that screen isn't there, and what would open it does nothing.
FrameMsgProc s_procs[UI_SCREENS] = {
    nullptr,  // UI_SCREEN_LOGIN

    nullptr,  // UI_SCREEN_CHAR_SELECT

    nullptr,  // UI_SCREEN_ACCOUNT_CREATE

    nullptr,  // UI_SCREEN_ACCOUNT_EDIT

    nullptr,  // UI_SCREEN_CHAR_CREATE

    nullptr,  // UI_SCREEN_STORE

    nullptr,  // UI_SCREEN_GAME_VIEW

    nullptr,  // UI_SCREEN_CONCISE_SKILLS
};

}  // namespace

FrameMsgProc UiScreenGetProc(EUiScreen screen) {
    ASSERT(screen < UI_SCREENS);
    return s_procs[screen];
}

void UiScreenSetProc(EUiScreen screen, FrameMsgProc proc) {
    ASSERT(screen < UI_SCREENS);
    s_procs[screen] = proc;
}
