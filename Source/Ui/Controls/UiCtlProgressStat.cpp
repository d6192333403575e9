#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/Str.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Text/ConstColor.h"
#include "Ui/Controls/UiCtlProgress.h"
#include "Ui/Controls/UiCtlProgressInternal.h"
#include "Ui/Controls/UiCtlSkin.h"

namespace {

enum EFillSource : u32 {
    FILL_SOURCE_CAPPED = 7,
    FILL_SOURCE_INDEX_TEAM_HEALTH_FIRST = 10,
    FILL_SOURCE_INDEX_TEAM_HEALTH_TERM = 18,
    FILL_SOURCE_INDICES = 18,  // also in place of one: none
};

constexpr u32 FILE_TEAM = 205435;
constexpr u32 s_fillFiles[FILL_SOURCE_INDICES] = {
    205426, 205427,    205428,    205429,    205430,    205431,    205432,    205433,    205434,
    205436, FILE_TEAM, FILE_TEAM, FILE_TEAM, FILE_TEAM, FILE_TEAM, FILE_TEAM, FILE_TEAM, FILE_TEAM,
};
constexpr u32 s_skinFills[UI_CTL_PROGRESS_STAT_SKINS + 1] = {0, 1, 2, 3, 4, 5, 6, 8, 9, FILL_SOURCE_INDICES};

FillSource s_fillSources[FILL_SOURCE_INDICES];

HGrTexture PaintTeam(HGrTexture texture, u32 index) {
    if (index < FILL_SOURCE_INDEX_TEAM_HEALTH_FIRST) return texture;
    const u32 team = index - FILL_SOURCE_INDEX_TEAM_HEALTH_FIRST;
    const HGrTexture painted = GrTextureDuplicate(texture);
    HandleClose(texture);
    const ConstColorInfo& info = ConstColorGetTeamInfo(team ? team : COLOR_IDS - 1);
    GrTextureAdjustColor(painted, info.brightness, info.contrast, info.hue, info.saturation, info.value);
    return painted;
}

constexpr f32 CROSSFADE_SECONDS = 0.2f;
constexpr u32 DIM_ALPHA = 60;

class CProgressStat : public CProgressSkin {
public:
    static void Register() {
        UiProgressBuildFillSources(s_fillSources, s_fillFiles, {16, 16}, 5, 4, PaintTeam);
        UiProgressAcquireRateArrows();
    }
    static void Unregister() {
        UiProgressFreeFillSources(s_fillSources);
        UiProgressReleaseRateArrows();
    }

    ~CProgressStat() override { UiProgressCloseModels(&m_crossfade); }

private:
    enum ELayer : u32 { LAYER_FILL = 4, LAYER_CROSSFADE = 5, LAYER_BORDER = 6, LAYER_TEXT = 8, LAYER_MARK = 9 };

    void Draw(const CtlProgressDrawRequest& request) override {
        Rect4f rect = request.clientRect;
        const bool isVertical = CtlProgressRectIsVertical(rect);
        if (isVertical) CtlProgressRotateRect(&rect);
        const auto isAsked = [&](u32 layer) { return request.layers >> layer & 1; };
        const auto add = [&](const TArray<HGrModel>& models, u32 layer) {
            if (isVertical) CtlProgressRotateModels({models.begin(), models.Count()});
            FrameAddModels(m_frameId, {models.begin(), models.Count()}, layer);
            if (IsDim())
                for (const HGrModel model : models)
                    GrModelSetOpacity(model, DIM_ALPHA);
        };
        TArray<HGrModel> models;
        if (isAsked(LAYER_FILL)) {
            UiProgressAddFill(&models, rect, GetSource(m_fill), request.value, request.maximum);
            add(models, LAYER_FILL);
            UiProgressCloseModels(&models);
        }
        if (isAsked(LAYER_CROSSFADE)) {
            UiProgressCloseModels(&m_crossfade);
            if (m_cap < request.maximum) {
                UiProgressAddFill(&models, rect, &s_fillSources[FILL_SOURCE_CAPPED], m_cap, request.maximum);
                add(models, LAYER_CROSSFADE);
                UiProgressCloseModels(&models);
            } else if (m_crossfadeTime > 0) {
                UiProgressAddFill(&m_crossfade, rect, GetSource(m_previousFill), request.value, request.maximum);
                add(m_crossfade, LAYER_CROSSFADE);
                FadeCrossfade();
            }
        }
        const auto addBorder = [&](u32 layer, const Rect4f& margins, u32 fileId, u32 size) {
            const f32 third = static_cast<f32>(size) / 3;
            models.Add(FrameModelArtBorder({rect.left - margins.left, rect.bottom - margins.bottom,
                                            rect.right + margins.right, rect.top + margins.top},
                                           {third, third, third, third}, ConstFileName(fileId), {size, size},
                                           GR_TEXOP_BLEND, PROGRESS_TEXFLAGS));
            add(models, layer);
            UiProgressCloseModels(&models);
        };
        if (isAsked(LAYER_BORDER)) {
            if (!HasStyle(UI_PROGRESS_STAT_STYLE_WIDE))
                addBorder(LAYER_BORDER, {2, 2, 2, 2}, 205438, 16);
            else if (HasStyle(UI_PROGRESS_STAT_STYLE_OPEN_RIGHT))
                addBorder(LAYER_BORDER, {7, 2, 0, 2}, 382133, 32);
            else if (HasStyle(UI_PROGRESS_STAT_STYLE_OPEN_LEFT))
                addBorder(LAYER_BORDER, {0, 2, 7, 2}, 382134, 32);
            else
                addBorder(LAYER_BORDER, {7, 2, 7, 2}, 205437, 32);
        }
        if (isAsked(LAYER_TEXT)) DrawText(request, isVertical);
        if (isAsked(LAYER_MARK) && (m_isMarked || m_isMarked2))
            addBorder(LAYER_MARK, {2, 2, 2, 2}, !m_isMarked2 ? 205439 : m_isMarked ? 205441 : 205440, 16);
    }

    void OnChange(u32 changes) override {
        if (changes & CTL_PROGRESS_CHANGED_BAR) InvalidateFill();
        if (changes & CTL_PROGRESS_CHANGED_TEXT) FrameInvalidateLayers(m_frameId, 1u << LAYER_TEXT);
    }

    void Mark(bool isMarked) { Set(&m_isMarked, isMarked, LAYER_MARK); }
    void Mark2(bool isMarked) { Set(&m_isMarked2, isMarked, LAYER_MARK); }
    void SetCap(u32 cap) { Set(&m_cap, cap, LAYER_CROSSFADE); }
    void SetArrows(i32 arrows) { Set(&m_arrows, arrows, LAYER_TEXT); }
    void SetSkin(u32 skin) {
        ASSERT(skin <= UI_CTL_PROGRESS_STAT_SKINS);
        if (std::exchange(m_skin, skin) != skin) ChooseFill();
    }
    void SetTeam(u32 colorId) {
        ASSERT(colorId <= COLOR_IDS);
        if (std::exchange(m_teamColorId, colorId) != colorId) ChooseFill();
    }
    template <class T>
    void Set(T* member, T next, u32 layer) {
        if (std::exchange(*member, next) != next) FrameInvalidateLayers(m_frameId, 1u << layer);
    }

    static const FillSource* GetSource(u32 fill) { return fill < FILL_SOURCE_INDICES ? &s_fillSources[fill] : nullptr; }
    bool HasStyle(u32 style) const { return FrameTestStyles(m_frameId, style); }
    bool IsDim() const { return HasStyle(UI_PROGRESS_STAT_STYLE_DIM); }
    void InvalidateFill() { FrameInvalidateLayers(m_frameId, 1u << LAYER_FILL | 1u << LAYER_CROSSFADE); }

    void ChooseFill() {
        m_previousFill = m_fill;
        if (m_teamColorId == COLOR_IDS)
            m_fill = s_skinFills[m_skin];
        else if (m_skin == UI_PROGRESS_STAT_SKIN_HEALTH)
            m_fill = FILL_SOURCE_INDEX_TEAM_HEALTH_FIRST + m_teamColorId;
        else
            m_fill = FILL_SOURCE_INDICES;
        const bool fades = GetSource(m_previousFill) && GetSource(m_fill) && !IsDim();
        m_crossfadeTime = fades ? CROSSFADE_SECONDS : 0;
        if (fades) Subscribe({FRAME_MSG_UPDATE});
        InvalidateFill();
    }
    void OnFrameGetInsets(Rect4f& insets) override {
        if (!HasStyle(UI_PROGRESS_STAT_STYLE_WIDE)) CProgressSkin::OnFrameGetInsets(insets);
    }
    void FadeCrossfade() const {
        const f32 alpha = (1 - UiProgressFade(m_crossfadeTime, CROSSFADE_SECONDS)) * 255;
        for (const HGrModel model : m_crossfade)
            GrModelSetOpacity(model, static_cast<u32>(std::lround(alpha)));
    }
    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        if (m_crossfadeTime <= 0) return;
        m_crossfadeTime = std::max(m_crossfadeTime - update.elapsed, 0.0f);
        FadeCrossfade();
        if (!m_crossfadeTime) InvalidateFill();
    }

    void DrawText(const CtlProgressDrawRequest& request, bool isVertical) {
        constexpr f32 ANY_WIDTH = 5000;
        const Rect4f& bar = request.clientRect;
        const f32 height = FrameGetTextHeight(m_frameId);
        const bool isWhole = HasStyle(UI_PROGRESS_STAT_STYLE_FULL_TEXT);
        const bool isShown = request.caption && (isWhole || (!isVertical && 0.7f * height <= bar.Height()));
        TArray<HGrModel> models;
        if (isShown) {
            const f32 pixel = FrameGetPixelSize(), more = isWhole ? ANY_WIDTH : 0;
            const Rect4f rect{bar.left - more, bar.bottom - pixel, bar.right + more, bar.top - pixel};
            Rect4f bounds;
            FrameTextParams params;
            params.flags = FRAME_TEXT_PARAM_BOUNDS;
            params.bounds = &bounds;
            FrameAddText(m_frameId, request.caption, STR_ALL, rect,
                         FRAME_TEXT_ALIGN_CENTER | FRAME_TEXT_VALIGN_CENTER | FRAME_TEXT_SINGLE_LINE,
                         FRAME_TEXT_STYLE_DEFAULT, GR_TEXT_SHADOW_DOWN_RIGHT, UI_COLOR_TEXT, &params, &models,
                         LAYER_TEXT);
            m_textWidth = std::max(m_textWidth, bounds.Width());  // never less, so that the arrows stand still
        }
        if (m_arrows)
            UiProgressDrawRateArrows(m_frameId, LAYER_TEXT, bar, m_arrows, height, isShown ? m_textWidth : 0, &models);
        if (IsDim())
            for (const HGrModel model : models)
                GrModelSetOpacity(model, DIM_ALPHA);
        UiProgressCloseModels(&models);
    }

    TArray<HGrModel> m_crossfade;  // what was shown before
    f32 m_crossfadeTime = 0;       // seconds left
    u32 m_fill = FILL_SOURCE_INDICES;
    u32 m_previousFill = FILL_SOURCE_INDICES;
    u32 m_cap = 0xFFFFFFFF;
    i32 m_arrows = 0;
    u32 m_skin = UI_CTL_PROGRESS_STAT_SKINS;
    u32 m_teamColorId = COLOR_IDS;
    f32 m_textWidth = 0;
    bool m_isMarked = false;
    bool m_isMarked2 = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_PROGRESS_STAT_MSG_MARK, &CProgressStat::Mark>(),
                                             UiOn<UI_PROGRESS_STAT_MSG_MARK2, &CProgressStat::Mark2>(),
                                             UiOn<UI_PROGRESS_STAT_MSG_SET_CAP, &CProgressStat::SetCap>(),
                                             UiOn<UI_PROGRESS_STAT_MSG_SET_ARROWS, &CProgressStat::SetArrows>(),
                                             UiOn<UI_PROGRESS_STAT_MSG_SET_SKIN, &CProgressStat::SetSkin>(),
                                             UiOn<UI_PROGRESS_STAT_MSG_SET_TEAM, &CProgressStat::SetTeam>()};
};

}  // namespace

u32 UiCtlProgressStatProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CProgressStat>(hdr, msg, out);
}
