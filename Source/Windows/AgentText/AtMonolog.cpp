/*
 * Speech is shown in a bubble over its agent until a timer fades it out. A hidden text child
 * decodes the message; its notification stores the raw text, and Process turns that into the shown
 * text through AtProcessSpeech. The frame measures and draws this result itself, and the child
 * only decodes. Each Update sets the bubble on its anchor, moves it out from under a covering
 * window and then points the tail back at the agent.
 */
#include <algorithm>

#include "Base/Str.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Chat/ChatFilter.h"
#include "Game/UiMsg.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Settings/Pref.h"
#include "Text/ConstFile.h"
#include "Windows/AgentText/AtInternal.h"
#include "Windows/Core/GmApi.h"

// What an agent says, in a bubble whose tail points at it.

namespace {

constexpr i32 CHILD_DECODER = 3;
constexpr u32 TIMER_READ = 0;
constexpr f32 BORDER = 4, TAIL_HEIGHT = 10, TAIL_WIDTH = 8;

// "[text;data]" becomes "[text]".
void RemoveLinkData(std::u16string* text) {
    // "[Sword;abc] hi" becomes "[Sword] hi", and the search goes on from the closing bracket. A
    // missing part makes the later finds fail too, which ends the loop, as does an empty text or
    // empty data.
    for (std::size_t at = 0;;) {
        const std::size_t open = text->find(u'[', at), data = text->find(u';', open), close = text->find(u']', data);
        if (close == text->npos || data == open + 1 || close == data + 1) return;
        text->erase(data, close - data);
        at = data;
    }
}

// Those before any other tag. True when there was one.
bool RemoveParagraphTags(std::u16string* text) {
    constexpr std::u16string_view TAG = u"<p>";
    const std::size_t length = text->size();
    // "a<p>b<i>c<p>" becomes "ab<i>c<p>": the first tag of another kind stops the loop.
    for (std::size_t at = 0; (at = text->find(u'<', at)) != text->npos && text->compare(at, TAG.size(), TAG) == 0;)
        text->erase(at, TAG.size());
    return text->size() != length;
}

// A grid of 5 by 3 cells, in which corners, borders and tail keep their size and the rest
// stretches. The tail must leave BORDER free on both sides, or the columns would cross.
HGrGeoset CreateBubble(const Rect4f& rect, f32 tail) {
    constexpr u32 COLUMNS = 6, ROWS = 4;
    constexpr f32 US[COLUMNS] = {0, 0.0625f, 0.4375f, 0.5625f, 0.9375f, 1}, VS[ROWS] = {0, 0.0625f, 0.84375f, 1};
    const f32 xs[COLUMNS] = {rect.left,           rect.left + BORDER, rect.left + tail, rect.left + tail + TAIL_WIDTH,
                             rect.right - BORDER, rect.right};
    const f32 ys[ROWS] = {rect.top, rect.top - BORDER, rect.bottom + TAIL_HEIGHT, rect.bottom};
    struct {
        Coord3f position;
        Coord2f uv;
    } vertices[COLUMNS * ROWS];
    std::vector<u16> indices;
    for (u32 column = 0; column < COLUMNS; ++column) {
        for (u32 row = 0; row < ROWS; ++row) {
            // Vertices are stored column by column, so the neighbour to the right is ROWS further
            // on.
            const u32 at = column * ROWS + row;
            vertices[at] = {{xs[column], ys[row], 0}, {US[column], VS[row]}};
            if (column + 1 == COLUMNS || row + 1 == ROWS) continue;
            for (const u32 corner : {at, at + ROWS, at + ROWS + 1, at, at + ROWS + 1, at + 1})
                indices.push_back(static_cast<u16>(corner));
        }
    }
    return GrGeosetCreate(COLUMNS * ROWS, GR_FVF_POSITION | GR_FVF_TEXCOORDS(1), vertices,
                          static_cast<u32>(indices.size()), indices.data());
}

HGrMaterial CreateMaterial() {
    constexpr u32 FILE_BUBBLE = 144538, OP = GR_TEXOP_BLEND;
    constexpr u32 FLAGS = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA | GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
    const HGrTexture texture =
        GrTextureCreateFromFile(ConstFileName(FILE_BUBBLE), GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT);
    const HGrMaterial material =
        GrMaterialCreate(1, &texture, &OP, &FLAGS, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
    HandleClose(texture);
    return material;
}

class CAtMonolog final : public CAtAvoid {
public:
    ~CAtMonolog() override { HandleClose(m_material); }

    void OnFrameCreate(FrameParam createParam) override {
        const auto& record = UiMsgAs<UiMsgAgentSpeech>(createParam);
        m_agent = record.agentId;
        m_isShort = record.isShort;
        m_hasDuration = record.ms;
        // A given duration runs from creation, in seconds: 2500 ms give 2.5. Without one the timer
        // starts after decoding.
        if (m_hasDuration) FrameSetTimer(m_frameId, TIMER_READ, static_cast<f32>(record.ms) / 1000);
        Hide();
        SetFlags(AT_FLAG_OVER_HEAD, true);
        FrameEnable(m_frameId, false);
        CtlTextSetCodedText(FrameCreate(m_frameId, FRAME_STYLE_HIDDEN, CHILD_DECODER, CtlTextProc), record.text);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_DECODER || notify.notifyId != CTL_TEXT_NOTIFY_DECODED) return;
        TArray<char16_t> decoded;
        CtlTextGetText(notify.frameId, &decoded);
        // The decoded array may go on behind its terminator, which must not get into the string.
        m_rawText.assign(decoded.begin(), std::find(decoded.begin(), decoded.end(), u'\0'));
        m_isDecoded = true;
        Process(PrefGetChatFilterLevel());
        // The estimate needs the processed text, so it follows Process.
        if (!m_hasDuration) FrameRestartTimer(m_frameId, TIMER_READ, GmTextWidthEstimate(m_text.c_str()));
    }

    void OnFrameTimer(const FrameMsgTimer&) override { FrameFade(m_frameId, 1, 0, 1, FRAME_FADE_DESTROY); }
    // The larger inset lies at the bottom, where the tail hangs.
    void OnFrameGetInsets(Rect4f& insets) override { insets = {BORDER, TAIL_HEIGHT, BORDER, BORDER}; }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        constexpr f32 WIDEST = 256, SPACE = 2;
        const Rect4f room = {0, 0, std::min(measure.maxSize.width, WIDEST), measure.maxSize.height};
        const Size2f size =
            m_text.empty() ? Size2f{}
                           : FrameMeasureText(m_frameId, m_text.c_str(), STR_ALL, room, 0, FRAME_TEXT_STYLE_DEFAULT, 0);
        *measure.size = {size.width + SPACE, size.height + SPACE};
    }

    // The bubble stands on its tail, however many lines it has.
    void Update() override {
        // Before decoding there is no text to size the bubble by.
        if (!m_isDecoded) return;
        // The offset counts to the middle of the box, so half the height puts the lower edge on
        // the anchor.
        m_offset.y = FrameMeasure(m_frameId, {}).height / 2;
        CAtAvoid::Update();
        Shift({GetWayOut(), 0});
        // The lower bound keeps the range for clamp valid when the bubble is very narrow.
        const f32 widest = std::max(m_box.right - m_box.left - 2 * BORDER - TAIL_WIDTH, BORDER);
        // Computed after the shift, so it makes up for it. In a bubble 100 wide with the anchor 30
        // from its left edge the tail starts at 26, within the limits 4 and 84.
        const f32 tail = std::round(std::clamp(m_anchor.x - m_position.x - TAIL_WIDTH / 2, BORDER, widest));
        // Rounding lets tiny movements pass without redrawing the background.
        if (std::exchange(m_tail, tail) != tail) FrameInvalidateLayers(m_frameId, 1 << FRAME_BACKGROUND_LAYER);
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (draw.layers & 1 << FRAME_BACKGROUND_LAYER) {
            const HGrGeoset geoset = CreateBubble(draw.frameRect, m_tail);
            const HGrModel model = GrModelCreate(1, &geoset, &m_material);
            GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
            GrModelSetTransform(model, 0);
            FrameAddModels(m_frameId, {&model, 1}, FRAME_BACKGROUND_LAYER);
            HandleClose(model);
            HandleClose(geoset);
        }
        if (draw.layers & 1 << FRAME_TEXT_LAYER && !m_text.empty())
            FrameAddText(m_frameId, m_text.c_str(), STR_ALL, draw.clientRect, 0, FRAME_TEXT_STYLE_DEFAULT, 0,
                         0xFFFFFFFF, nullptr, nullptr, FRAME_TEXT_LAYER);
    }

private:
    // From under a window, to the nearer side that has room.
    f32 GetWayOut() const {
        const Rect4f& covered = AtGetCovered();
        if (!AtOverlap(m_box, covered)) return 0;
        const f32 left = covered.left - m_box.right, right = covered.right - m_box.left;
        const bool hasLeft = m_box.left + left >= 0, hasRight = m_box.right + right <= GetViewSize().width;
        // A box from 100 to 200 under a window from 150 to 400 could go 50 left or 300 right, and
        // takes the left if the view has room. With equal ways it goes right, and with no room on
        // either side it stays.
        if (hasLeft && (!hasRight || -left < right)) return left;
        return hasRight ? right : 0;
    }

    // Starts from the raw text each time, so a changed filter can also bring back words that the
    // former one had altered.
    void Process(const u32& filterLevel) {
        m_text = AtProcessSpeech(m_rawText, filterLevel, m_isShort);
        FrameInvalidateSize(m_frameId);
        Redraw();
    }

    const HGrMaterial m_material = CreateMaterial();
    std::u16string m_rawText, m_text;
    f32 m_tail = BORDER;  // from the left edge
    bool m_isShort = false, m_hasDuration = false, m_isDecoded = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_CHAT_FILTER_CHANGED, &CAtMonolog::Process>()};
};

}  // namespace

std::u16string AtProcessSpeech(std::u16string text, u32 filterLevel, bool isShort) {
    constexpr std::size_t LONGEST_SHORT = 31;
    constexpr std::u16string_view MORE = u"...";
    RemoveLinkData(&text);
    const bool hadParagraph = RemoveParagraphTags(&text);
    // The filter works in place and may leave a shorter string, so the next line cuts the text at
    // its first terminator.
    CtFilterApply(text.data(), filterLevel);
    text.resize(std::u16string_view(text.c_str()).size());
    // A removed paragraph counts as one character. A short text of 40 characters keeps 28 and gets
    // three dots, 31 in all.
    if (isShort && text.size() + hadParagraph > LONGEST_SHORT)
        text.replace(LONGEST_SHORT - MORE.size(), text.npos, MORE);
    return text;
}

u32 AtMonologProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAtMonolog>(hdr, msg, out);
}
