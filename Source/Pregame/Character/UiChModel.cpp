/*
 * Assembles a player's composite and its model, dresses them and animates them outside the game
 * world. SetAppearance makes this pair and must come before items, links and sequences, which
 * assert that it exists. Items go to the composite, while position, effect, opacity and sequences
 * go to the model. Animate collects the frame's models as handles of its own, and GetModels and
 * GetHeight read that list until ReleaseModels closes it. One pointer shared by all instances
 * tells whose composite is the controlled player, so that it can follow a new composite or be
 * cleared.
 */
#include "Pregame/Character/UiChModel.h"

#include <algorithm>
#include <utility>

#include "Base/Math.h"
#include "Base/Time.h"
#include "Game/Char/CharConst.h"
#include "Graphics/GrModel.h"
#include "Text/ConstFile.h"
#include "Text/ConstLook.h"
#include "Ui/Core/UiCharModel.h"

constexpr u32 EFFECT = 4;  // of SetEffect

static const CUiChModel* s_controlled;

CUiChModel::CUiChModel() {
    constexpr u32 DEFAULTS[UI_CH_MODEL_SEQUENCES] = {0, 0x8985FC38, 0, 0x7F6FAA22, 0xC2420D5A, 0xD0EB63A4, 0x372E7A83};
    // A 0 leaves that list empty, and PlayIdle then takes the UI_CH_MODEL_IDLE list in its place.
    for (u32 i = 0; i < UI_CH_MODEL_SEQUENCES; ++i)
        if (DEFAULTS[i]) m_sequence[i].Add(DEFAULTS[i]);
}

CUiChModel::~CUiChModel() {
    // Cleared before the composite is closed, and just by the instance that registered itself, so
    // that the end of another one leaves the controlled player alone.
    if (s_controlled == this) {
        s_controlled = nullptr;
        CpsSetControlledPlayer({});
    }
    ReleaseModels();
    if (m_linked) {
        // The link has to be undone while both models are open, so this comes before m_model is
        // closed.
        if (m_model) ModelUnlink(m_model, ModelGetLinkPoint(m_linked), m_linked);
        HandleClose(m_linked);
    }
    HandleCloseSafe(m_composite);
    HandleCloseSafe(m_model);
}

void CUiChModel::ReleaseModels() {
    for (const HGrModel model : m_models)
        HandleClose(model);
    m_models.Truncate(0);
}

// ---- Looks ----

void CUiChModel::SetAppearance(u32 appearance) {
    m_appearance = appearance;
    // A composite that takes the new looks in place keeps its model and its running sequence. The
    // rest runs when there is none yet or it refuses.
    if (m_composite && CpsSetAppearance(m_composite, appearance, nullptr)) return;

    HandleCloseSafe(std::exchange(m_composite, {}));
    HModel model;
    m_composite = CpsCreatePlayer(CPS_PLAYER_OTHER_SKELETON | CPS_PLAYER_HIGH_DETAIL, CPS_RESOLUTION_FULL, appearance,
                                  m_position, &model, nullptr);
    ASSERT(m_composite);
    ASSERT(model);
    if (s_controlled == this) CpsSetControlledPlayer(m_composite);
    const HModel old = std::exchange(m_model, model);
    // PlayIdle sets m_time to 0, so the time is saved first and put back once the new model plays.
    const f32 time = m_time;
    // The effect sits on the model, not on this object. SetEffect would do nothing here, as
    // m_hasEffect is already true.
    if (m_hasEffect) ModelAddEffect(m_model, EFFECT);
    PlayIdle(UI_CH_MODEL_IDLE, old ? u32{MODEL_PLAY_NO_BLEND} : 0);
    if (old) {  // it goes on where the other one was
        HandleClose(old);
        m_time = time;
        ModelAnimate(m_model, time, nullptr, 0);
    }
    ModelSetPositionForward(m_model, m_position, m_forward);
    // These handles came from the model that has been replaced. GetHeight gives 0 until the next
    // Animate fills the list again.
    ReleaseModels();
}

void CUiChModel::SetStarterEquipment(u32 chapter, u32 color) {
    constexpr u32 COLORS = 8, TYPES = 4;
    ClearItems();
    u32 index = 0;
    while (index < COLORS && ConstItemGetCreationColor(index) != color)
        ++index;
    // The search stops at 8 when the colour is none of the eight, and one of them is drawn
    // instead.
    if (index == COLORS) color = ConstItemGetCreationColor(RandU32() % COLORS);
    const u32 profession = CharCliAppearanceGet(CHAR_APPEARANCE_PROFESSION, m_appearance);
    for (u32 type = 0; type < TYPES; ++type) {
        u32 flags;
        if (const u32 item = ConstItemGetStarter(chapter, profession, type, &flags))
            SetCompositeItem(item, color, flags);
    }
}

void CUiChModel::SetCompositeItem(u32 compositeId, u32 color, u32 dye) {
    ASSERT(m_composite);
    CpsSetItem(m_composite, compositeId, color, dye);
}

void CUiChModel::SetItem(u32 itemId, u32 slot) {
    ASSERT(m_composite);
    ASSERT(m_model);
    ASSERT(slot < CPS_EQUIP_SLOTS);
    // The full set is kept because each update passes all slots together with the one that
    // changed.
    m_items[slot] = itemId;
    UiCharModelSetEquipment(m_composite, m_model, m_items, {}, slot, 0);
}

void CUiChModel::ClearItems() {
    ASSERT(m_composite);
    CpsResetItems(m_composite);
}

void CUiChModel::Link(u32 fileId) {
    ASSERT(m_model);
    ASSERT(!m_linked);
    const HModel model = ModelCreate(ConstFileName(fileId), m_position, 0);
    // With the file missing m_linked stays empty, so a later Link passes the assertion above.
    if (!ModelIsLoaded(model)) return HandleClose(model);
    m_linked = model;
    ModelLink(m_model, ModelGetLinkPoint(model), model, 0);
}

void CUiChModel::SetEffect(bool on) {
    // Without a model the exchange isn't reached, so a wish made before SetAppearance is not
    // remembered.
    if (!m_model || std::exchange(m_hasEffect, on) == on) return;
    if (on)
        ModelAddEffect(m_model, EFFECT);
    else
        ModelRemoveEffect(m_model, EFFECT);
}

void CUiChModel::SetPosition(const Coord3f& position, const Coord3f& forward) {
    m_position = position;
    m_forward = forward;
    if (m_model) ModelSetPositionForward(m_model, position, forward);
}

// ---- Movement ----

void CUiChModel::SetSequences(u32 sequence, std::span<const u32> ids) {
    ASSERT(sequence < arrsize(m_sequence));
    m_sequence[sequence].Truncate(0);
    for (const u32 id : ids)
        m_sequence[sequence].Add(id);
}

void CUiChModel::PlayIdle(u32 sequence, u32 flags) {
    ASSERT(m_model);
    ASSERT(sequence < arrsize(m_sequence));
    const TArray<u32>& list = m_sequence[sequence].Count() ? m_sequence[sequence] : m_sequence[UI_CH_MODEL_IDLE];
    m_time = m_duration = 0;
    m_sequenceIndex = 0;
    u32 count = 0, first = 0;
    if (list.Count()) ModelFindSequence(m_model, list[RandU32() % list.Count()], &count, &first);
    // One name can stand for several variants: with first 10 and count 3 this picks 10, 11 or 12.
    // When nothing is found, index 0 is played.
    if (count) m_sequenceIndex = first + RandU32() % count;
    ModelSeqInfo info;
    ModelGetSequenceInfo(m_model, m_sequenceIndex, &info);
    m_duration = info.duration;
    ModelPlaySequenceIndex(m_model, m_sequenceIndex, flags);
}

void CUiChModel::Animate(f32 seconds, ModelList* models) {
    constexpr f32 FADE_PER_SECOND = 4;
    ReleaseModels();
    if (!m_model) return;
    if (m_opacity != m_targetOpacity) {
        const f32 step = FADE_PER_SECOND * seconds;
        // The step limits the change without passing the target. At 0.05 seconds it is 0.2, so a
        // fade from 1 to 0 goes to 0.8 first and takes a quarter of a second in all.
        m_opacity = std::clamp(m_targetOpacity, m_opacity - step, m_opacity + step);
        ModelSetOpacity(m_model, MathRoundToUnsigned(m_opacity * 255));
    }
    m_time += seconds;
    // An invisible character yields no models, though its time runs on. A pending Restart waits
    // until it can be seen.
    if (m_opacity == 0) return;
    // Starts between 0 and 0.49 of the sequence: a draw of 25 with a duration of 4 seconds gives 1
    // second.
    if (std::exchange(m_isRestarting, false)) seconds = m_time = static_cast<f32>(RandU32() % 50) * 0.01f * m_duration;
    ModelAnimate(m_model, seconds, &m_models, 0);
    // The list gets handles of its own, which ReleaseModels closes.
    for (HGrModel& model : m_models)
        model = HandleDuplicate(model);
    if (models) GetModels(models);
}

// ---- Questions ----

void CUiChModel::GetModels(ModelList* models) const {
    ASSERT(models);
    for (const HGrModel model : m_models)
        models->Add(model);
}

void CUiChModel::GetActionPoints(u32 id, TArray<Coord3f>* positions, TArray<Coord3f>* directions) const {
    if (m_model && ModelIsLoaded(m_model)) ModelGetActionPoints(m_model, id, positions, directions);
}

f32 CUiChModel::GetScale() const {
    return m_model ? ModelGetScale(m_model) : 1;
}

f32 CUiChModel::GetHeight() const {
    if (!m_model || !ModelIsLoaded(m_model) || !m_models.Count()) return 0;
    Coord3f minimum, maximum;
    GrModelsGetBounds(m_models.Span(), &minimum, &maximum);
    return maximum.z - minimum.z;
}

CUiChModel::Heights CUiChModel::GetHeightRange() const {
    const f32 current = GetHeight();
    if (!current) return {};
    constexpr i32 SMALLEST = -8, TALLEST = 7;
    // Taking the scale out gives the height at scale 1: 80 at scale 0.8 is 100, so a scale of 1.1
    // would make 110.
    const f32 unscaled = current / GetScale();
    const u32 others = m_appearance & ~CharCliAppearanceSet(CHAR_APPEARANCE_HEIGHT, -1);
    const auto getHeight = [&](i32 height) {
        f32 scale = 0;
        CpsSetAppearance(m_composite, others | CharCliAppearanceSet(CHAR_APPEARANCE_HEIGHT, height), &scale);
        return scale * unscaled;
    };
    const Heights heights{current, getHeight(SMALLEST), getHeight(TALLEST)};
    // The trial heights were set on the real composite, so its own looks must be put back.
    CpsSetAppearance(m_composite, m_appearance, nullptr);
    return heights;
}

void CUiChModel::MakeControlled() {
    // Before SetAppearance the composite is still empty; the pointer lets SetAppearance register
    // it once it exists. No reference is held, which is why the destructor clears it.
    s_controlled = this;
    CpsSetControlledPlayer(m_composite);
}
