/*
 * Shows a skill's icon in a frame that tells its type, with child controls laid over it for
 * recharge, adrenaline, requirements and other states. The icon model is made lazily: a change
 * drops it and invalidates the image layer, and the next draw or clone builds it again from the
 * shared CIconArt. Icon textures come from a reference-counted cache, in which each control holds
 * the one file it shows. Messages create, feed or destroy the overlays, and UpdateVisibility then
 * decides which of the competing ones may be seen.
 */
#include "Windows/Skill/GmCtlSkImage.h"

#include <string>
#include <utility>

#include "Game/Item/ItemInventory.h"
#include "Game/UiMsg.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrProgramText.h"
#include "Graphics/GrTexture.h"
#include "Settings/PrefId.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCtl.h"
#include "View/AvApi.h"
#include "Windows/Item/GmItemHelpers.h"
#include "Windows/Skill/GmCtlSkImageEffect.h"
#include "Windows/Skill/GmCtlTextureCache.h"
#include "Windows/Skill/GmSkHelpers.h"
#include "Windows/Skill/GmSkRequirements.h"

namespace {

constexpr u32 FILE_FRAMES = 265556;
constexpr u32 FILE_EMPTY_SKILL = 265559;
constexpr u32 CACHED_ICONS = 100;

GmCtlTextureCache* s_iconTextureCache;
// The cache exists while this is above zero. CIconArt holds one reference, and others may hold
// theirs through the two functions at the end.
u32 s_iconTextureCacheReferenceCount;

// Valid only between the first GmSkImageCacheAddRef and the last GmSkImageCacheRelease.
GmCtlTextureCache& Cache() {
    ASSERT(s_iconTextureCache);
    return *s_iconTextureCache;
}

// ---- How an icon is drawn ----

struct TypeLook {
    u32 frameCell;  // the next one is for elite skills
    GrColor color;
};
// The highest cell from GetTypeLook is 10, and an elite skill takes the one after it, so 0 to 11
// are used.
constexpr u32 FRAME_CELLS = 12;

// Gives even cells only, as GetModel adds 1 for an elite skill. Skill 0 is answered before the row
// is read, and without typed frames every skill shares cell 0 and one colour.
TypeLook GetTypeLook(u32 skillId, bool isTyped) {
    constexpr u32 PROFESSION_WITH_OWN_BLESSINGS = 10;
    if (!skillId) return {0, 0xFFFFFFFF};
    if (!isTyped) return {0, 0xFFC3C1BB};
    const SkillRow& row = ConstSkillGetData(skillId);
    switch (row.type) {
        case SKILL_TYPE_CONDITION:
            return {4, 0xFFDFB13E};
        case SKILL_TYPE_BLESSING:
            if (row.profession == PROFESSION_WITH_OWN_BLESSINGS) return {10, 0xFFBE9F49};
            return {6, 0xFFA8D438};
        case SKILL_TYPE_CALL:
            return {8, 0xFFE93DB5};
    }
    return {2, 0xFF4E9C49};
}

HGrGeoset CreateIconQuad(u32 frameCell) {
    // The icon loses a sixteenth on each side, so a 64 texel icon shows its inner 56. A frame cell
    // is 56 texels of a texture 256 wide, and its edges are drawn in by half a texel so that
    // filtering doesn't pick up the neighbouring cell.
    constexpr f32 CROP = 1 / 16.0f, CELL = 56 / 256.0f, HALF_TEXEL = 1 / 512.0f;
    constexpr u32 COLUMNS = 4;
    // Cells run along rows of four: cell 5 is in column 1 of row 1 and starts at 56 texels both
    // across and down.
    const Coord2f cell{static_cast<f32>(frameCell % COLUMNS), static_cast<f32>(frameCell / COLUMNS)};
    const UiArtTexCoords layers[] = {
        {{CROP, CROP}, {1 - 2 * CROP, 1 - 2 * CROP}},
        {cell * CELL + Coord2f{HALF_TEXEL, HALF_TEXEL}, {CELL - 2 * HALF_TEXEL, CELL - 2 * HALF_TEXEL}},
    };
    return UiArtCreateQuad({1, 1}, layers);
}

// Puts the pixel program together from its parts, with the middle one only for the desaturated
// look. Register r0 carries the icon's colour from part to part, and r1 holds the frame, so
// neither may be overwritten on the way.
std::vector<u8> BuildIconMaterialData(bool isDesaturated) {
    constexpr const char* READ = R"(
        ps_2_0
        texld r0, t0, s0
        texld r1, t1, s1
        mul r0.xyz, r0, r0.w
    )";
    // Works out the brightness and moves the colour three quarters of the way towards it. Pure red
    // has a brightness of 0.2125 and becomes about (0.41, 0.16, 0.16).
    constexpr const char* DESATURATE = R"(
        mul r2.x, r0.x, 0.2125
        mad r2.x, r0.y, 0.7154, r2.x
        mad r2.x, r0.z, 0.0721, r2.x
        sub r3, r2.x, r0
        mad r0.xyz, r3, 0.75, r0
    )";
    // The frame covers the icon by its own alpha. The alpha that goes out is the model's alone, so
    // the whole image fades with the model colour and the icon's transparency shows as black.
    constexpr const char* FRAME = R"(
        sub r3, r1, r0
        mad r0.xyz, r3, r1.w, r0
        mov r0.w, grModelColor.w
        mov oC0, r0
    )";
    const CGrProgramText pixel(std::string(READ) + (isDesaturated ? DESATURATE : "") + FRAME);
    constexpr GrStateValue smooth[] = {{1, 3}, {2, 3}, {5, 2}, {6, 2}, {7, 2}};  // clamped
    constexpr GrStateValue blending[] = {{19, 5}, {20, 6}, {27, 1}};
    constexpr u32 texCoords[] = {0, 1}, texTransforms[] = {TEXGEN_NONE, TEXGEN_NONE};
    const GrSamplerData samplers[] = {{0, smooth}, {1, smooth}};
    const GrPassData pass = {.pixel = pixel.GetData(),
                             .renderStates = blending,
                             .samplers = samplers,
                             .texCoords = texCoords,
                             .texTransforms = texTransforms,
                             .passFlags = GR_PASS_NO_DEPTH_TEST | GR_PASS_NO_DEPTH_WRITE};
    return GrMaterialBuildData({.textureCount = 2, .technique = "low", .passes = {&pass, 1}});
}

// What all skill images share.
class CIconArt {
public:
    CIconArt() {
        // Comes before the first use of Cache, which asserts that there is one. The destructor
        // gives the reference back last for the same reason.
        GmSkImageCacheAddRef();
        constexpr u32 CAPS_MASK = GR_CAPS_PIXEL_SHADER_1_1 | GR_CAPS_PROGRAM_MATERIALS;
        // True unless the device has the first capability without the second. A device with both,
        // or with neither, gets its icons resized to 64 by 64 in DXT1.
        if ((GrDeviceGetMetric({}, GR_METRIC_CAPS) & CAPS_MASK) != GR_CAPS_PIXEL_SHADER_1_1)
            Cache().SetResize({{GR_FORMAT_DXT1, {64, 64}}});
        Cache().Acquire(FILE_EMPTY_SKILL);
        // Needs the file acquired above and the two textures, which their initialisers have
        // already made by the time this body runs. The index is the flag itself: 0 in colour, 1
        // desaturated.
        for (const bool isDesaturated : {false, true})
            m_emptyMaterials[isDesaturated] = BuildMaterial(FILE_EMPTY_SKILL, isDesaturated);
        for (u32 cell = 0; cell < FRAME_CELLS; ++cell)
            m_iconGeosets[cell] = CreateIconQuad(cell);
    }
    ~CIconArt() {
        for (const HGrGeoset geoset : m_iconGeosets)
            HandleClose(geoset);
        for (const HGrMaterial material : m_emptyMaterials)
            HandleClose(material);
        HandleClose(m_framesTexture);
        HandleClose(m_desaturationFallbackTexture);
        Cache().Release(FILE_EMPTY_SKILL);
        GmSkImageCacheRelease();
    }
    CIconArt(const CIconArt&) = delete;
    CIconArt& operator=(const CIconArt&) = delete;

    // Both ways of getting the material give a handle that belongs to this method, so it can be
    // closed below in either case. The model that is returned belongs to the caller.
    HGrModel CreateModel(u32 fileId /* or 0 */, u32 frameCell, bool isDesaturated) const {
        const HGrMaterial material =
            fileId ? BuildMaterial(fileId, isDesaturated) : HandleDuplicate(m_emptyMaterials[isDesaturated]);
        const HGrModel model = GrModelCreate(1, &m_iconGeosets[frameCell], &material);
        HandleClose(material);
        GrModelSetMode(model, GR_MODEL_INTERFACE);
        return model;
    }

private:
    static constexpr u32 MATERIAL_FLAGS = GR_MATERIAL_FLAT | GR_MATERIAL_WAIT_UNTIL_READY;

    HGrMaterial BuildMaterial(u32 fileId, bool isDesaturated) const {
        // Get hands over a handle of its own, which is closed once the material has been made.
        const HGrTexture icon = Cache().Get(fileId);
        const bool hasPrograms = GrDeviceGetMetric({}, GR_METRIC_CAPS) & GR_CAPS_PIXEL_SHADER_2_0;
        const HGrMaterial material = hasPrograms ? BuildProgram(icon, isDesaturated) : BuildLayers(icon, isDesaturated);
        HandleClose(icon);
        return material;
    }
    HGrMaterial BuildProgram(HGrTexture icon, bool isDesaturated) const {
        // The data is built on the first call and kept for both looks, as it doesn't depend on the
        // icon. The order has to be colour first, since the flag is the index.
        static const std::vector<u8> s_data[] = {BuildIconMaterialData(false), BuildIconMaterialData(true)};
        const HGrTexture textures[] = {icon, m_framesTexture};
        return GrMaterialCreateFromData(s_data[isDesaturated], textures, {}, MATERIAL_FLAGS);
    }
    HGrMaterial BuildLayers(HGrTexture icon, bool isDesaturated) const {  // a grey veil stands for the lost colours
        constexpr u32 FADING = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
        // Each layer blends by its alpha times the model's, so that this material fades with the
        // model too.
        constexpr u32 ops[] = {GR_TEXOP_BLEND, GR_TEXOP_BLEND, GR_TEXOP_BLEND}, flags[] = {FADING, FADING, FADING};
        constexpr i32 coordinates[] = {0, 1, 1};
        // In colour only the first two entries are used: icon and frame. Desaturated, the veil
        // goes between them, so the frame keeps its colours. The veil is one flat colour, so its
        // coordinates don't matter.
        const HGrTexture textures[] = {icon, isDesaturated ? m_desaturationFallbackTexture : m_framesTexture,
                                       m_framesTexture};
        return GrMaterialCreate(isDesaturated ? 3 : 2, textures, ops, flags, coordinates, nullptr, MATERIAL_FLAGS,
                                GR_SORT_PLAIN);
    }

    HGrTexture m_framesTexture = GrTextureCreateFromFile(ConstFileName(FILE_FRAMES), GR_TEXTURE_FULL_DETAIL);
    // The alpha 0xC0 is 192 of 255, about the same three quarters by which the pixel program takes
    // the colour away.
    HGrTexture m_desaturationFallbackTexture = GrBuildColorTexture(0xC0404040);
    HGrMaterial m_emptyMaterials[2];  // in colour, and desaturated
    HGrGeoset m_iconGeosets[FRAME_CELLS];
};

// ---- The control ----

class CSkillImage : public CUiCtl {
    // The codes index LAYERS, so a new child needs an entry at the same place there.
    enum EChild : i32 {
        CHILD_SUPPRESSED,
        CHILD_ADRENALINE,
        CHILD_CAPTURE,
        CHILD_TIMER_BAR,
        CHILD_DISABLED,
        CHILD_SELECTED,
        CHILD_KEY,
        CHILD_LOADING,
        CHILD_HOVER,
        CHILD_PENDING,
        CHILD_ACTIVE,
        CHILD_READY,
        CHILD_RECHARGE,
        CHILD_REQUIREMENTS,
        CHILD_DROP,
        CHILDREN,
    };
    // Each number from 0 to 14 occurs once, so no two children share a layer: loading has 0 and
    // the capture effect 14.
    static constexpr i32 LAYERS[CHILDREN] = {8, 3, 14, 2, 11, 12, 10, 0, 13, 6, 9, 7, 4, 1, 5};

public:
    // The art is made once for the whole class. It must be there before a control asks for its
    // model and must outlast the last one that does.
    static void Register() {
        ASSERT(!sm_art);
        sm_art = new CIconArt;
    }
    static void Unregister() { delete std::exchange(sm_art, nullptr); }

private:
    // The model may never have been made. The cache reference is given back only if a file was
    // acquired, as UpdateIconFile acquires none for 0.
    void OnFrameDestroy() override {
        HandleCloseSafe(m_iconModel);
        if (m_skillIconFileId) Cache().Release(m_skillIconFileId);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!UiIsLayer(draw, FRAME_IMAGE_LAYER)) return;
        const HGrModel model = GetModel();
        // Fitted at each draw, so the same model follows a change of size without being rebuilt.
        GmSkModelFit(model, draw.size);
        FrameAddModels(m_frameId, {&model, 1}, FRAME_IMAGE_LAYER);
    }
    void OnFrameMeasure(const FrameMsgMeasure&) override {}  // whoever shows it knows
    void Arrange(CUiRoom& room) override { room.Place(CHILD_KEY, FRAME_MARGIN_BOTTOM | FRAME_MARGIN_RIGHT); }
    // The recharge child tells when its time has run out. Clearing it here also brings back what
    // it was hiding.
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_RECHARGE && notify.notifyId == GM_SK_RECHARGE_NOTIFY_DONE) SetRecharge(nullptr);
    }

    bool Warns() const { return FrameTestStyles(m_frameId, GM_CTL_SKILL_IMAGE_STYLE_WARN_ON_FAILED_REQUIREMENTS); }
    TypeLook GetLook() const {
        return GetTypeLook(m_skillId, FrameTestStyles(m_frameId, GM_CTL_SKILL_IMAGE_STYLE_TYPED_FRAME));
    }

    // ---- What it is told ----

    void SetAgent(u32 agentId) {
        if (std::exchange(m_agentId, agentId) != agentId) UpdateRequirements();
    }
    void SetDesaturated(bool isDesaturated) {
        if (std::exchange(m_desaturated, isDesaturated) != isDesaturated) DropModel();
    }
    // Command 0 removes the key. Any other creates it if need be and then tells it the action.
    void SetHotkey(u32 command) const {
        if (const FrameId id = Toggle(CHILD_KEY, GmCtlSkEffectKeyProc, command))
            FrameSendMsg(id, GM_SK_KEY_MSG_SET_ACTION, command);
    }
    void SetAdrenalineTimer(const f32& seconds) const {
        Send(CHILD_ADRENALINE, GM_SK_ADRENALINE_MSG_SET_TIMER, &seconds);
    }
    void SetFallbackOverlay(bool isReadyShown) {
        m_fallbackOverlay = isReadyShown;
        UpdateVisibility();
    }
    void ShowDisabled(bool isDisabled) const {
        Toggle(CHILD_DISABLED, GmCtlSkEffectDisabledProc, isDisabled);
        UpdateVisibility();
    }
    void ShowPending(bool isPending) const {
        Toggle(CHILD_PENDING, GmCtlSkEffectPendingProc, isPending);
        UpdateVisibility();
    }
    // Child and mark are template arguments, so that one method can serve several messages in
    // HANDLERS. These marks take no part in UpdateVisibility.
    template <EChild CHILD, EGmSkMark MARK>
    void ShowMark(bool isShown) const {
        Toggle(CHILD, GmCtlSkEffectImageProc(MARK), isShown);
    }
    void PlayCapture() const { Create(CHILD_CAPTURE, GmCtlSkCaptureProc); }
    // The receiver gets a copy, so dropping the control's own model later leaves it alone.
    GmSkIconModel CloneModel() { return {GrModelClone(GetModel()), {0, 0, 1, 1}}; }
    // The preference can lead to another icon file for the same skill. If the file is the same,
    // nothing is rebuilt.
    void OnPref(const UiMsgPref& change) {
        if (change.pref == PREF_FLAG_HD_UI) UpdateIconFile();
    }

    // ---- The icon ----

    HGrModel GetModel() {
        if (!m_iconModel) {
            // The check for skill 0 comes first, so an empty slot reads no row and keeps the plain
            // cell.
            const bool isElite = m_skillId && ConstSkillGetData(m_skillId).flags & SKILLFLAG_ELITE;
            m_iconModel = sm_art->CreateModel(m_skillIconFileId, GetLook().frameCell + isElite, m_desaturated);
        }
        return m_iconModel;
    }
    // Leaves an empty handle, so a second call does no harm, and asks for the layer to be drawn
    // again, which makes GetModel build the new model.
    void DropModel() {
        HandleCloseSafe(std::exchange(m_iconModel, {}));
        FrameInvalidateLayers(m_frameId, 1 << FRAME_IMAGE_LAYER);
    }

    // A server may name a skill that has no icon: it looks like none.
    void UpdateIconFile() {
        const u32 fileId = m_skillId ? UiGetSkillIconFileId(m_skillId, true) : 0;
        // Keeps acquires and releases in pairs: past this line the old file is given back once and
        // the new one taken once.
        if (fileId == m_skillIconFileId) return;
        DropModel();
        UiDestroyChild(m_frameId, CHILD_LOADING);
        if (m_skillIconFileId) Cache().Release(m_skillIconFileId);
        m_skillIconFileId = fileId;
        if (!fileId) return;
        Cache().Acquire(fileId);
        // A file that isn't there yet gets a loading child. The one for the previous icon was
        // destroyed above, so its code is free.
        if (!FileExistsId({}, fileId, 0)) Create(CHILD_LOADING, GmCtlSkEffectLoadingProc, fileId);
    }

    void SetSkill(u32 skillId) {
        ASSERT(skillId < SKILLS);
        if (std::exchange(m_skillId, skillId) == skillId) return;
        // Needed although UpdateIconFile drops the model too: two skills can share an icon file
        // and still differ in type or elite frame, and then UpdateIconFile returns early.
        DropModel();
        UpdateIconFile();
        // A bar that is already running keeps its time but takes the colour of the new skill's
        // type.
        if (const FrameId id = Child(CHILD_TIMER_BAR)) FrameSendMsg(id, GM_SK_TIMER_BAR_MSG_SET_COLOR, GetLook().color);
        UpdateRequirements();
    }

    // ---- What lies over it ----

    FrameId Create(EChild child, FrameMsgProc proc, FrameParam createParam = {}) const {
        // The key is placed by Arrange, in the bottom right corner. All other children fill the
        // image.
        const u32 styles = child == CHILD_KEY ? FRAME_STYLE_PARENT_LAYOUT : FRAME_STYLE_FILL;
        return UiCreatePassive(m_frameId, styles, child, proc, createParam, LAYERS[child]);
    }
    // Calling it again with the same answer changes nothing: a child that is there is kept with
    // its state, and its id is returned so that the caller can send it new values.
    FrameId Toggle(EChild child, FrameMsgProc proc, bool isThere) const {  // 0 when it isn't
        const FrameId id = Child(child);
        if (isThere) return id ? id : Create(child, proc);
        if (id) FrameDestroy(id);
        return 0;
    }

    void SetAdrenaline(const GmSkAdrenaline* given) const {  // null: it needs none
        const GmSkAdrenaline adrenaline = given ? *given : GmSkAdrenaline{};
        // Only a shortage makes the overlay, so 0 of 0 removes it and never reaches the division
        // below. With 3 of 4 gathered the fill is 0.75.
        const bool isShort = adrenaline.current < adrenaline.total;
        if (const FrameId id = Toggle(CHILD_ADRENALINE, GmCtlSkEffectAdrenalineProc, isShort)) {
            const f32 fill = static_cast<f32>(adrenaline.current) / static_cast<f32>(adrenaline.total);
            FrameSendMsg(id, GM_SK_ADRENALINE_MSG_SET_FILL, &fill);
        }
        UpdateVisibility();
    }
    void SetTimerBar(const GmSkTime* time) const {  // null: it has none
        // No time left counts as no bar, so past the next line time is not null.
        const FrameId id = Toggle(CHILD_TIMER_BAR, GmCtlSkEffectTimerBarProc, time && time->remaining > 0);
        if (!id) return;
        FrameSendMsg(id, GM_SK_TIMER_BAR_MSG_SET_COLOR, GetLook().color);
        FrameSendMsg(id, GM_SK_TIMER_BAR_MSG_SET_TIME, time);
    }
    void SetRecharge(const GmSkTime* time) const {  // null: it is over
        if (const FrameId id = Toggle(CHILD_RECHARGE, GmCtlSkEffectRechargeProc, time && time->remaining > 0))
            FrameSendMsg(id, GM_SK_RECHARGE_MSG_SET_TIME, time);
        UpdateVisibility();
    }

    void OnCondition() const {  // of the target
        if (Warns()) UpdateRequirements();
    }
    // The first test keeps an id of 0 from matching when there is no target.
    void OnFlags(const UiMsgCharFlags& change) const {
        if (change.agentId && change.agentId == AvGetTarget()) OnCondition();
    }
    // Only the primary hand of the agent shown matters, and only for images that warn of failed
    // requirements.
    void OnEquip(const UiMsgItemEquip& equip) const {
        if (Warns() && m_agentId && equip.inventoryId == GmItemGetAgentInventory(m_agentId) &&
            equip.equipSlot == ITEM_EQUIP_PRIMARY_HAND)
            UpdateRequirements();
    }
    // Sends the requirements before UpdateVisibility, which asks this child whether one has
    // failed. A result equal to the empty one removes the child.
    void UpdateRequirements() const {
        const GmSkRequirements requirements = GmSkGetRequirements(m_skillId, m_agentId, Warns());
        const bool hasAny = requirements != GmSkRequirements{};
        if (const FrameId id = Toggle(CHILD_REQUIREMENTS, GmCtlSkEffectRequirementsProc, hasAny))
            FrameSendMsg(id, GM_SK_REQUIREMENTS_MSG_SET, &requirements);
        UpdateVisibility();
    }

    // Of the reasons why a skill can't be used, the weightiest is shown; adrenaline also beside the recharge.
    void UpdateVisibility() const {
        // Answers whether the child is there and also shown, so that a missing or hidden one
        // doesn't suppress those after it.
        const auto show = [&](EChild child, bool isShown) {
            const FrameId id = Child(child);
            if (id) FrameShow(id, isShown);
            return id && isShown;
        };
        const bool isDisabled = show(CHILD_DISABLED, true);
        const bool isRecharging = show(CHILD_RECHARGE, !isDisabled);
        const bool isPending = show(CHILD_PENDING, !isDisabled && !isRecharging);
        // With recharge, pending and short adrenaline together, recharge hides pending, so the
        // adrenaline stays visible. Without the recharge, pending is shown and hides the
        // adrenaline. Disabled hides all three.
        const bool isCharging = show(CHILD_ADRENALINE, !isDisabled && !isPending);
        // Stays false when there is no requirements child to ask.
        bool hasFailed = false;
        if (const FrameId id = Child(CHILD_REQUIREMENTS))
            FrameSendMsg(id, GM_SK_REQUIREMENTS_MSG_HAS_FAILED, {}, &hasFailed);
        const bool isHindered = isDisabled || isRecharging || isPending || isCharging || hasFailed;
        // The ready mark needs both the fallback overlay and the absence of every hindrance, so
        // each change to one of them has to end in this method.
        Toggle(CHILD_READY, GmCtlSkEffectImageProc(GM_SK_MARK_READY), m_fallbackOverlay && !isHindered);
    }

    static inline CIconArt* sm_art;

    // Empty after each DropModel, so anything that needs the model goes through GetModel.
    HGrModel m_iconModel;  // made when it is needed
    u32 m_skillId = 0;
    u32 m_skillIconFileId = 0;  // held in the cache
    u32 m_agentId = 0;
    bool m_desaturated = false;
    bool m_fallbackOverlay = false;

public:
    // Target and combo messages both lead to OnCondition, and equipping and unequipping both to
    // OnEquip, since either can change which requirements are met.
    static constexpr UiHandler HANDLERS[] = {
        UiOn<GM_CTL_SKILL_IMAGE_MSG_PLAY_CAPTURE, &CSkillImage::PlayCapture>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_GET_ICON_MODEL, &CSkillImage::CloneModel>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SET_AGENT, &CSkillImage::SetAgent>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SET_ADRENALINE, &CSkillImage::SetAdrenaline>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SET_ADRENALINE_TIMER, &CSkillImage::SetAdrenalineTimer>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SET_DESATURATED, &CSkillImage::SetDesaturated>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SET_TIMER_BAR, &CSkillImage::SetTimerBar>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SET_RECHARGE, &CSkillImage::SetRecharge>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SET_HOTKEY, &CSkillImage::SetHotkey>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SHOW_DISABLED, &CSkillImage::ShowDisabled>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SHOW_PENDING, &CSkillImage::ShowPending>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SET_FALLBACK_OVERLAY, &CSkillImage::SetFallbackOverlay>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SET_SKILL, &CSkillImage::SetSkill>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_0, &CSkillImage::ShowMark<CHILD_SUPPRESSED, GM_SK_MARK_SUPPRESSED>>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_5, &CSkillImage::ShowMark<CHILD_SELECTED, GM_SK_MARK_SELECTED>>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_8, &CSkillImage::ShowMark<CHILD_HOVER, GM_SK_MARK_HOVER>>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_10, &CSkillImage::ShowMark<CHILD_ACTIVE, GM_SK_MARK_ACTIVE>>(),
        UiOn<GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_14, &CSkillImage::ShowMark<CHILD_DROP, GM_SK_MARK_DROP>>(),
        UiOn<UI_MSG_PREF_FLAG_CHANGED, &CSkillImage::OnPref>(),
        UiOn<UI_MSG_CHAR_FLAGS_CHANGED, &CSkillImage::OnFlags>(),
        UiOn<UI_MSG_AGENT_COMBO_STATE, &CSkillImage::OnCondition>(),
        UiOn<UI_MSG_TARGET_CHANGED, &CSkillImage::OnCondition>(),
        UiOn<UI_MSG_ITEM_EQUIPPED, &CSkillImage::OnEquip>(),
        UiOn<UI_MSG_ITEM_UNEQUIPPED, &CSkillImage::OnEquip>()};
};

}  // namespace

u32 GmCtlSkImageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSkillImage>(hdr, msg, out);
}

void GmSkImageCacheAddRef() {
    if (!s_iconTextureCacheReferenceCount++) s_iconTextureCache = new GmCtlTextureCache;
}

// The last reference deletes the cache. Each call must match an earlier GmSkImageCacheAddRef, or
// the count would wrap below zero.
void GmSkImageCacheRelease() {
    ASSERT(s_iconTextureCacheReferenceCount);
    if (!--s_iconTextureCacheReferenceCount) delete std::exchange(s_iconTextureCache, nullptr);
}

// The caller needs a live reference to the cache, as Cache asserts even here. An empty list does
// nothing.
void GmSkImageCachePreload(std::span<const u32> iconFileIds) {
    for (const u32 fileId : iconFileIds)
        Cache().Preload(fileId);
}

void GmSkImageCacheTrim() {
    Cache().Trim(CACHED_ICONS);
}

HGrModel GmSkImageCreateQuadModel(const Rect4f& rect, HGrMaterial material, Coord2f uvOrigin, Size2f uvSize) {
    ASSERT(material);
    return FrameModelQuad(rect, uvOrigin, uvSize, material);
}
