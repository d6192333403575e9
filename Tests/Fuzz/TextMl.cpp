#include <string>

#include "Frame/Controls/CtlTextMl.h"
#include "Frame/FrInternal.h"

// Texts with tags come from servers and from other players: whatever they say, they are measured, laid out and drawn.

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    static const FrameId s_id = [] {
        FrameSetScreen({400, 300}, 1);
        FrameConstruct(nullptr, 0, 0, nullptr, {}, nullptr);
        const FrameId id = FrameCreate(FRAME_ROOT, 0, 0, CtlTextMlProc);
        FrameSetRect(id, {}, {200, 150});
        return id;
    }();
    const std::u16string text(bytes, bytes + size);
    CtlTextMlSetCodedText(s_id, text.c_str());
    FrameMeasure(s_id, {});
    FrameMeasure(s_id, {50, 0});
    FrameReleasePendingIds();
    FrameLayoutPass();
    FrameContentTick(0);
    return 0;
}
