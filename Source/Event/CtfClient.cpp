/*
 * Links the platform's text service with the game's input queue. What the service reports arrives
 * at the CtfClient sink and is posted as input events; the Ctf functions carry keys, focus, text
 * and caret the other way, to the service or to the text store it reads. Both directions share
 * s_client, which the functions use unchecked, so they may be called only between a successful
 * CtfCreate and CtfDestroy.
 */
#include <memory>
#include <utility>

#include "Event/CtfInternal.h"

// Input methods through a text service.

namespace {

class CtfClient final : public IPlatTextServiceSink {
public:
    CtfClient(IPlatTextService* service, PlatWindow* window) : m_service(service), m_store(service, window) {}

    void OnCandidates(const PlatCandidates& candidates) override;
    void OnCandidatesClosed() override {
        // The flag lets one closing through for each opening.
        if (std::exchange(m_hasCandidates, false)) OsInputPost({.type = OS_INPUT_IME_CANDIDATES_CLOSED});
    }
    void OnReading(const PlatReading& reading) override {
        ImePostReading(reading.text, !reading.isVertical, reading.errorIndex);
    }
    void OnReadingClosed() override { OsInputPost({.type = OS_INPUT_IME_READING_CLOSED}); }
    void OnStateChanged() override {
        if (m_store.m_isEnabled) ImePostState(m_service->IsOpen(), ImeLangFromLanguage(m_service->GetLanguage()));
    }

    IPlatTextService* const m_service;
    CtfTextStore m_store;
    bool m_hasCandidates = false;
};
std::unique_ptr<CtfClient> s_client;

// The game shows ten candidates at most, and numbers them with one digit.
void CtfClient::OnCandidates(const PlatCandidates& candidates) {
    const u32 count = static_cast<u32>(candidates.strings.size());
    u32 longest = 0;
    for (u32 i = 0; i < candidates.pageStarts.size(); ++i) {
        // The last page ends with the list; the min below makes a page that starts after its end
        // count as empty.
        const u32 next = i + 1 < candidates.pageStarts.size() ? candidates.pageStarts[i + 1] : count;
        longest = std::max(longest, next - std::min(next, candidates.pageStarts[i]));
    }
    // With starts 0, 5, 10 the longest page has 5, so the list is cut anew at 0, 9, 18, and
    // selection 12 falls on page 12 / 9 = 1. Pages of ten keep their ten.
    const u32 pageSize = longest > 9 ? 10 : 9;
    PlatCandidates shown = candidates;
    shown.pageStarts.clear();
    for (u32 start = 0; start < count; start += pageSize)
        shown.pageStarts.push_back(start);
    if (shown.pageStarts != candidates.pageStarts) {
        // The service has to page the way the game shows it.
        m_service->SetPageStarts(shown.pageStarts);
        shown.page = shown.selection > 0 ? static_cast<u32>(shown.selection) / pageSize : 0;
    }
    const bool isOpen = std::exchange(m_hasCandidates, true);
    ImePostCandidates(isOpen ? OS_INPUT_IME_CANDIDATES_CHANGED : OS_INPUT_IME_CANDIDATES_OPENED, shown);
}

}  // namespace

bool CtfCreate(PlatWindow* window) {
    IPlatTextService* service = PlatTextServiceGet();
    if (!service) return false;
    s_client = std::make_unique<CtfClient>(service, window);
    // The service gets pointers into the client, so the client exists first and goes again if
    // activation fails.
    if (!service->Activate(&s_client->m_store, s_client.get())) s_client = nullptr;
    return s_client != nullptr;
}

void CtfDestroy() {
    s_client->m_store.m_isEnabled = false;  // nothing more is told
    // The client must outlive this call, as the service still holds its store and sink.
    s_client->m_service->Deactivate();
    s_client = nullptr;
}

bool CtfOnKey(bool isDown, u32 virtualKey) {
    return s_client->m_service->OnKey(isDown, virtualKey);
}

void CtfEnable(bool isEnabled) {
    // Set before the focus changes, so that callbacks from SetFocus already find the new value.
    // The call at the end then posts the current state, or nothing when disabled.
    s_client->m_store.m_isEnabled = isEnabled;
    s_client->m_service->SetFocus(isEnabled);
    s_client->OnStateChanged();
}

void CtfCloseCandidates() {
    if (s_client->m_hasCandidates) s_client->m_service->AbortCandidates();
}
void CtfSelectCandidate(u32 candidate) {
    if (s_client->m_hasCandidates) s_client->m_service->SelectCandidate(candidate);
}
void CtfEndComposition() {
    // Comes first because the store posts selections only outside a composition: one that the
    // service sets while terminating then reaches the game.
    s_client->m_store.EndComposition();
    s_client->m_service->TerminateComposition();
}

void CtfSetText(std::u16string_view text) {
    s_client->m_store.SetControlText(text);
}
void CtfSetSelection(u32 caret, u32 start, u32 end) {
    s_client->m_store.SetControlSelection(caret, start, end);
}
// Relative to the window; the store adds the window's position when the service asks.
void CtfSetCaretRect(const Rect4i& rect) {
    s_client->m_store.m_caretRect = rect;
}
