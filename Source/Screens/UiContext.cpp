/*
 * Owns the interface's single context and creates, resets and destroys the district counts and the
 * GmContext along with it; UiContextCreate has to run before a reset or a get.
 */
#include "Screens/UiContext.h"

#include <memory>

#include "Base/Assert.h"
#include "Base/Time.h"
#include "Ui/Core/UiDistrictCounts.h"
#include "Windows/Core/GmContext.h"

static std::unique_ptr<UiContext> s_context;

static void Begin(const GameKey& loginKey) {
    const u32 now = TimeGetMinutes();
    *s_context = {loginKey, now, now};
}

void UiContextCreate() {
    ASSERT(!s_context);
    s_context = std::make_unique<UiContext>();
    Begin({});
    DistrictCountsCreate();
    GmContextCreate();
}

void UiContextDestroy() {
    // A second call, or one without a context, does nothing.
    if (!s_context) return;
    DistrictCountsDestroy();
    GmContextDestroy();
    s_context.reset();
}

void UiContextReset(const GameKey& loginKey) {
    ASSERT(s_context);
    if (s_context->loginKey == loginKey) return;
    DistrictCountsReset();
    GmContextReset();
    Begin(loginKey);
}

UiContext& UiContextGet() {
    ASSERT(s_context);
    return *s_context;
}
