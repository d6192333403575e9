#pragma once
#include <string>
#include <vector>

#include "Platform/PlatWindow.h"

// Input methods: programs of the desktop with which several keys make one character, as Chinese, Japanese and Korean
// need it. They catch whatever key they like, so they are on only while a text is edited. What they do arrives as
// messages of the window: PLAT_MSG_IME_COMPOSITION, PLAT_MSG_IME_ENDCOMPOSITION and PLAT_MSG_IME_CHAR.

struct PlatClause {  // characters that the method treats as one
    u32 start, end;
    u32 attribute;  // 0 typed, 1 converted and chosen, 2 converted, 3 chosen, 4 an error, 5 fixed, 6 anything else
};

struct PlatComposition {
    std::u16string text;    // all of it; it takes the place of what was composed before
    bool isResult = false;  // the final text
    u32 cursor = 0;
    std::vector<PlatClause> clauses = {};  // may be missing
};
void PlatWindowPostComposition(PlatWindow* window, PlatComposition composition);  // PLAT_MSG_IME_COMPOSITION

void PlatImeEnable(bool isOn);
void PlatImeReset();                           // forgets what is being composed
void PlatImeSetCaretRect(const Rect4i& rect);  // in the client area: the method's own windows open there
