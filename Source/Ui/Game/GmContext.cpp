#include "Ui/Game/GmContext.h"

#include <memory>

#include "Base/Assert.h"
#include "Ui/Skill/GmCtlSkListContext.h"

static std::unique_ptr<GmContext> s_context;

void GmContextCreate() {
    ASSERT(!s_context);
    s_context = std::make_unique<GmContext>();
}

void GmContextDestroy() {
    s_context.reset();
}

void GmContextReset() {
    GmContextGet() = {};
    GmSkListPrefsReset();
}

GmContext& GmContextGet() {
    ASSERT(s_context);
    return *s_context;
}
