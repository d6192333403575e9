/*
 * Ties each screen number to the frame procedure that runs it; UiInitialize calls this early,
 * before the first frame is created.
 */
#include "GameView/GmView.h"
#include "Pregame/Account/ActScreens.h"
#include "Pregame/Character/UiChDelete.h"
#include "Pregame/Character/UiChSelect.h"
#include "Pregame/Character/UiCharCreate.h"
#include "Pregame/Store/Store.h"
#include "Screens/UiStartInternal.h"
#include "Ui/Core/UiScreens.h"

void UiScreensRegister() {
    // The position in the array is the screen number, so the rows must stand in the order of
    // EUiScreen. The assert below compares only the count: two rows that have changed places would
    // still compile.
    constexpr FrameMsgProc PROCS[] = {
        ActFrLoginProc,        // UI_SCREEN_LOGIN
        UiChSelectProc,        // UI_SCREEN_CHAR_SELECT
        ActCreateProc,         // UI_SCREEN_ACCOUNT_CREATE
        ActEditProc,           // UI_SCREEN_ACCOUNT_EDIT
        UiCharCreateProc,      // UI_SCREEN_CHAR_CREATE
        StoreProc,             // UI_SCREEN_STORE
        GmViewFrameProc,       // UI_SCREEN_GAME_VIEW
        DlgConciseSkillsProc,  // UI_SCREEN_CONCISE_SKILLS
        ActDlgAuthProc,        // UI_SCREEN_LOGIN_AGAIN
        UiChDeleteProc,        // UI_SCREEN_CHAR_DELETE
    };
    static_assert(std::size(PROCS) == UI_SCREENS);
    for (u32 screen = 0; screen < UI_SCREENS; ++screen)
        UiScreenSetProc(static_cast<EUiScreen>(screen), PROCS[screen]);
}
