#include <vector>

#include "Event/OsInput.h"

namespace {

struct Entry {
    IOsInputProvider* provider;
    u32 priority;
};
std::vector<Entry> s_providers;  // the highest priority first

IOsInputProvider* KeyboardProvider() {
    for (const Entry& entry : s_providers)
        if (entry.provider->IsKeyboardAvailable()) return entry.provider;
    return nullptr;
}

}  // namespace

void OsInputAddProvider(IOsInputProvider* provider, u32 priority) {
    auto place = s_providers.begin();
    while (place != s_providers.end() && place->priority >= priority)
        ++place;
    s_providers.insert(place, {provider, priority});
}

void OsInputRemoveProvider(IOsInputProvider* provider) {
    for (auto entry = s_providers.begin(); entry != s_providers.end(); ++entry) {
        if (entry->provider == provider) {
            s_providers.erase(entry);
            return;
        }
    }
}

void OsInputPollProviders(IOsInputProvider::Translate translate, void* argument) {
    for (std::size_t i = 0; i < s_providers.size(); ++i)  // one of them may remove itself
        s_providers[i].provider->Poll(translate, argument);
}

bool OsInputOskShow(const Rect4i& place) {
    IOsInputProvider* provider = KeyboardProvider();
    return provider && provider->ShowKeyboard(place);
}

void OsInputOskHide() {
    if (IOsInputProvider* provider = KeyboardProvider()) provider->HideKeyboard();
}
