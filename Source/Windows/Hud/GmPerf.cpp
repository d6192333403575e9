/*
 * Turns a text control into a line of performance figures, renewed once a second, and adds a
 * sample to a graph whenever the frame is prepared. The graph belongs to the class and not to a
 * frame: it is created when the class is registered, shared through s_graph and closed when the
 * class is unregistered.
 */
#include "Windows/Hud/GmPerf.h"

#include <algorithm>
#include <utility>

#include "Frame/Controls/CtlText.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrPerf.h"
#include "Net/NetGame.h"
#include "Sound/SndMain.h"
#include "Text/TextApi.h"
#include "Ui/Core/UiCtl.h"

namespace {

// The place in this list is also the index given to SndGetStat, so names, colours and
// SERIES_MEMORY must keep the same order.
constexpr const char16_t* SERIES_NAMES[] = {u"Sounds", u"Streams", u"Scripts", u"Memory", u"Cache Misses"};
constexpr GrColor SERIES_COLORS[] = {0xFF00FF00, 0xFFFFFF40, 0xFF8080FF, 0xFFFF0000, 0xFFFF00FF};
constexpr u32 SERIES_MEMORY = 3;

HGrPerfGraph s_graph;

class CPerf : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        constexpr GrColor WHITE = 0xFFFFFFFF;
        CtlTextSetColor(m_frameId, &WHITE);
        CtlTextSetFlags(m_frameId, GR_TEXT_SHADOW_DOWN_RIGHT);
        // No delay here, so the first figures do not wait for the second that later ones take.
        FrameSetTimer(m_frameId, 0, 0);
    }

    void OnFrameTimer(const FrameMsgTimer&) override {
        constexpr u32 TEXT_FIGURES = 1115;
        CtlTextSetCodedText(
            m_frameId,
            TextEncodeIdArgs(TEXT_FIGURES, {{TEXT_NUM1, GrPerfGetCounter(GR_COUNTER_TRIANGLES, GR_PERIOD_FRAME_MEAN)},
                                            {TEXT_NUM2, GrPerfGetCounter(GR_COUNTER_FRAMES, GR_PERIOD_SECOND)},
                                            {TEXT_NUM3, std::max(MsgPerfGetRate(0), MsgPerfGetRate(1))}}));
        FrameSetTimer(m_frameId, 0, 1);
    }

    void OnFramePrepare(f32) override {
        f32 values[arrsize(SERIES_NAMES)];
        for (u32 series = 0; series < arrsize(values); ++series)
            values[series] = static_cast<f32>(SndGetStat(series));
        // Brings memory down to a scale the graph can share with the counts: 52428800 becomes 50.
        values[SERIES_MEMORY] /= 1 << 20;
        GrPerfGraphAddSample(s_graph, values);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_PREPARE, &CPerf::OnFramePrepare>()};
};

}  // namespace

u32 GmPerfProc(const FrameHdr* hdr, const void* msg, void* out) {
    // Messages about the class are handled here, and the rest go on to the control.
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlTextProc;
            return 0;
        case FRAME_MSG_CLASS_REGISTER:
            s_graph = GrPerfGraphCreate(u"Sounds", SERIES_NAMES, SERIES_COLORS, {0, 100}, {});
            return 0;
        case FRAME_MSG_CLASS_UNREGISTER:
            // The exchange empties s_graph before the handle is closed, so no closed handle stays
            // behind in it.
            HandleClose(std::exchange(s_graph, {}));
            return 0;
    }
    return UiCtlProc<CPerf>(hdr, msg, out);
}
