#pragma once
#include "Pregame/Scene/PregameScene.h"

// The characters of the scene: those of the account, as the selection lists them, and a new one.

void PregameAddCharacter(CPregameScene& scene, const CharSelectSlot& added);
void PregameRemoveCharacter(CPregameScene& scene, const char16_t* name);
void PregameRenameCharacter(CPregameScene& scene, const CharacterNames& names);
void PregameClearCharacters(CPregameScene& scene);
void PregameFocusCharacter(CPregameScene& scene, const char16_t* name);  // null: none
void PregameFocusSlot(CPregameScene& scene, u32 slot);
void PregameLoadDeferred(CPregameScene& scene);  // with PREGAME_TIMER_DEFERRED

// ---- The new one ----
void PregamePrepareCreation(CPregameScene& scene);
void PregameCancelCreation(CPregameScene& scene);
CUiChModel* PregameGetCreation(const CPregameScene& scene);  // null: none, though its screen may still be fading away
void PregameSetCreationAppearance(CPregameScene& scene, u32 appearance);

enum EPregameTimer : u32 { PREGAME_TIMER_DEFERRED = 1, PREGAME_TIMER_MUSIC = 2 };
