#include "Ui/Core/UiScreens.h"

#include "Frame/FrApi.h"
#include "Ui/Account/ActScreens.h"
#include "Ui/Character/UiChSelect.h"
#include "Ui/Character/UiCharCreate.h"
#include "Ui/Game/GmView.h"
#include "Ui/Store/Store.h"

namespace {

// In the order of EUiScreen; nothing: that screen isn't there, and what would open it does nothing.
FrameMsgProc s_procs[UI_SCREENS] = {
    ActFrLoginProc,  // UI_SCREEN_LOGIN

    UiChSelectProc,  // UI_SCREEN_CHAR_SELECT

    ActCreateProc,  // UI_SCREEN_ACCOUNT_CREATE

    ActEditProc,  // UI_SCREEN_ACCOUNT_EDIT

    UiCharCreateProc,  // UI_SCREEN_CHAR_CREATE

    StoreProc,  // UI_SCREEN_STORE

    GmViewFrameProc,  // UI_SCREEN_GAME_VIEW

    DlgConciseSkillsProc,  // UI_SCREEN_CONCISE_SKILLS
};

}  // namespace

FrameId UiScreenCreate(EUiScreen screen, FrameId parentId, u32 styles, i32 childCode, FrameParam createParam) {
    ASSERT(screen < UI_SCREENS);
    return s_procs[screen] ? FrameCreate(parentId, styles, childCode, s_procs[screen], createParam) : 0;
}

void UiScreenSetProc(EUiScreen screen, FrameMsgProc proc) {
    ASSERT(screen < UI_SCREENS);
    s_procs[screen] = proc;
}
