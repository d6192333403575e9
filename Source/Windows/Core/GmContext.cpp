/*
 * Owns the one GmContext; GmContextGet asserts until it has been created.
 */
#include "Windows/Core/GmContext.h"

#include <memory>

#include "Base/Assert.h"
#include "Windows/Friend/Person.h"
#include "Windows/Guild/Guild.h"
#include "Windows/Help/HelpGuide.h"
#include "Windows/Skill/GmCtlSkListContext.h"

static std::unique_ptr<GmContext> s_context;

void GmContextCreate() {
    ASSERT(!s_context);
    s_context = std::make_unique<GmContext>();
}

void GmContextDestroy() {
    // The reset goes through GmContextGet, so it has to run while the object still exists.
    if (s_context) GmContextReset();
    s_context.reset();
}

void GmContextReset() {
    // Assigns in place, so references from GmContextGet stay valid.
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
