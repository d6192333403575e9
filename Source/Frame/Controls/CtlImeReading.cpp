/*
 * Shows the strings typed for an input method so far, in one row or in lines from the top down.
 * SetReading copies a record's strings into a fixed array and asks for a new drawing and a new
 * size; Measure and Draw then walk the same strings with the same gaps, so a change to the spacing
 * in one has to be made in the other. Texts and the selection bar are drawn through messages to
 * the frame itself, which lets a class on top change them.
 */
#include "Frame/Controls/CtlImeReading.h"

#include <algorithm>
#include <string>

#include "Frame/Controls/CtlInternal.h"
#include "Frame/Controls/CtlPacked.h"

namespace {

constexpr GrColor BACKGROUND = 0x80000000, SELECTION = 0xC8C83232;
constexpr f32 COLUMN_GAP = 3, LINE_GAP = 2;
constexpr u32 MIN_LINES = 4;  // so that the window doesn't grow with every key
constexpr u32 ROW_FLAGS = FRAME_TEXT_SINGLE_LINE | FRAME_TEXT_VALIGN_CENTER;

class CImeReading {
public:
    CImeReading(const FrameHdr* hdr) : m_frameId(hdr->frameId) {}
    void OnCreate(FrameParam) {}

    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
        switch (hdr->msgId) {
            case FRAME_MSG_DRAW_PART: {
                const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
                // Part 0 is the background and part 1 the bar behind the marked string; higher
                // parts draw nothing. These messages end here and don't reach FrameDefProc.
                if (part.part <= CTL_IME_READING_PART_SELECTION)
                    CtlDrawColorPart(m_frameId, part, part.part ? SELECTION : BACKGROUND);
                return 0;
            }
            case FRAME_MSG_GET_INSETS:
                *static_cast<Rect4f*>(out) = {3, 2, 3, 2};
                break;
            case FRAME_MSG_DRAW:
                Draw(*static_cast<const FrameMsgDraw*>(msg));
                break;
            case FRAME_MSG_MEASURE: {
                const auto& measure = *static_cast<const FrameMsgMeasure*>(msg);
                *measure.size = Measure();
                break;
            }
            // Another font changes the line height and the widths, so the old size no longer fits.
            case FRAME_MSG_TEXT_STYLE:
                Refresh();
                break;
            case CTL_IME_READING_MSG_SET_READING:
                SetReading(*static_cast<const FrameMsgImeReading*>(msg));
                break;
            // Draw sends each text through this message instead of adding it directly, so a
            // procedure above can alter the record first, as CtlImeCandItemProc does with its
            // numbers.
            case CTL_IME_READING_MSG_DRAW_TEXT:
                FrameAddTextRecord(m_frameId, *static_cast<const FrameMsgText*>(msg));
                break;
            default:
                break;
        }
        return FrameDefProc(hdr, msg, out);
    }

private:
    void SetReading(const FrameMsgImeReading& reading) {
        m_isRow = reading.horizontal;
        // Compared with the string's index in Draw, so a value outside the strings, such as -1,
        // marks nothing.
        m_selection = reading.marked;
        m_count = 0;
        std::u16string_view strings(reading.strings, reading.bytes / sizeof(char16_t));
        // Stops at the record's count, at the array's 20 or at the end of the buffer, whichever
        // comes first. Strings left over from a longer record stay in the array, but m_count keeps
        // them from being read.
        while (m_count < std::min<std::size_t>(reading.count, std::size(m_strings)) && !strings.empty())
            m_strings[m_count++] = CtlTakeString(&strings);
        Refresh();
    }
    void Refresh() {
        FrameInvalidate(m_frameId);
        FrameInvalidateSize(m_frameId);
    }

    // The rectangle is wide enough that no real string reaches its edge, so the result is the
    // string's natural width.
    Size2f MeasureString(u32 index) const {
        return FrameMeasureText(m_frameId, m_strings[index].c_str(), STR_ALL, {0, 0, 1e7f, 1}, FRAME_TEXT_SINGLE_LINE,
                                FRAME_TEXT_STYLE_DEFAULT, 0);
    }

    void Draw(const FrameMsgDraw& draw) {
        const auto [width, height] = draw.size;
        const f32 lineHeight = FrameGetTextHeight(m_frameId);
        // Lines start at the top edge and y grows upwards: with a height of 62 and lines of 14,
        // the first spans 48 to 62 and the second 32 to 46.
        f32 x = 0, y = height;
        for (u32 i = 0; i < m_count; ++i) {
            const Rect4f rect = m_isRow ? Rect4f{x, 0, width, height} : Rect4f{0, y - lineHeight, width, y};
            // The bar exists only for lines below one another; a row shows no mark. It goes to the
            // box layer and the text to the text layer, each added when its own layer is drawn.
            if (!m_isRow && static_cast<i32>(i) == m_selection && CtlIsLayer(draw, FRAME_BOX_LAYER))
                FrameDrawPart(m_frameId, CTL_IME_READING_PART_SELECTION, 0, rect, FRAME_BOX_LAYER);
            if (CtlIsLayer(draw, FRAME_TEXT_LAYER) && !m_strings[i].empty())
                FrameSendTextMsg(m_frameId, CTL_IME_READING_MSG_DRAW_TEXT, m_strings[i].c_str(), STR_ALL, rect,
                                 m_isRow ? ROW_FLAGS : FRAME_TEXT_SINGLE_LINE, 0);
            x += MeasureString(i).width + COLUMN_GAP;
            y -= lineHeight + LINE_GAP;
        }
    }

    Size2f Measure() const {
        const f32 lineHeight = FrameGetTextHeight(m_frameId);
        Size2f size{0, lineHeight};
        for (u32 i = 0; i < m_count; ++i) {
            const f32 width = MeasureString(i).width;
            // The gap belongs between strings, so the first adds none: widths of 20 and 30 make
            // 53.
            size.width = m_isRow ? size.width + width + (i ? COLUMN_GAP : 0) : std::max(size.width, width);
        }
        if (m_isRow) return size;
        const f32 lines = static_cast<f32>(std::max(m_count, MIN_LINES));
        // Two strings still count as four lines: with a line height of 14 that is 4 * 14 + 3 * 2 =
        // 62. The width is at least one line height, so an empty window doesn't shrink to nothing.
        return {std::max(size.width, lineHeight), lines * lineHeight + (lines - 1) * LINE_GAP};
    }

    const FrameId m_frameId;
    bool m_isRow = false;
    i32 m_selection = -1;
    u32 m_count = 0;
    std::u16string m_strings[20];
};

}  // namespace

u32 CtlImeReadingProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CImeReading>(hdr, msg, out);
}
