/*
 * Owns the one GmContext between create and destroy, and clears the stores of some other modules
 * together with it.
 */
#include "Ui/Game/GmContext.h"

#include <memory>

#include "Base/Assert.h"
#include "Ui/Friend/Person.h"
#include "Ui/Guild/Guild.h"
#include "Ui/Help/HelpGuide.h"
#include "Ui/Skill/GmCtlSkListContext.h"

static std::unique_ptr<GmContext> s_context;

void GmContextCreate() {
    ASSERT(!s_context);
    s_context = std::make_unique<GmContext>();
}

void GmContextDestroy() {
    // The reset works on the living context, so it has to come before the pointer is freed.
    if (s_context) GmContextReset();
    s_context.reset();
}

void GmContextReset() {
    // Assigns in place, so references from GmContextGet stay valid and see the fresh values.
    GmContextGet() = {};
    GmSkListPrefsReset();
    HelpGuideClearRecent();
    PersonClear();
    GuildContextReset();
}

GmContext& GmContextGet() {
    ASSERT(s_context);
    return *s_context;
}
