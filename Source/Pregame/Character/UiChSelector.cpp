/*
 * Keeps the list of character cards and gives each card in view a moving portrait. Messages come
 * in through the HANDLERS table and change two lists that share their indices, m_cards and the
 * cards of the child control. While the frame is visible, each prepare message renders the visible
 * characters, every one before the backdrop its Card built from the decoded summary, into a small
 * ring of textures whose materials go to the control. A selection in the control is passed on with
 * name and slot. Where the device can't render to textures, the cards keep the placeholder.
 */
#include "Pregame/Character/UiChSelector.h"

#include <algorithm>
#include <array>
#include <memory>
#include <vector>

#include "Base/Str.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Net/NetCharacter.h"
#include "Pregame/Character/UiChModel.h"
#include "Pregame/Character/UiChSummary.h"
#include "Pregame/Loading/LdFrame.h"
#include "Text/ConstFile.h"
#include "Text/ConstMission.h"
#include "Ui/Controls/UiCardSelect.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr u32 OP = GR_TEXOP_BLEND;

HGrMaterial CreateMaterial(HGrTexture texture, u32 materialFlags) {
    // GrMaterialCreate takes the operation by address, so it needs a named object here.
    constexpr u32 LOAD = GR_TEXOP_LOAD;
    return GrMaterialCreate(1, &texture, &LOAD, nullptr, nullptr, nullptr, materialFlags, GR_SORT_PLAIN);
}

// ---- Portraits ----
// Only so many are drawn at a time, as many as there are cards in view: each is drawn again for every picture.

class CPortraits {
public:
    CPortraits() {
        // With no support for render targets nothing is created, IsReady stays false and
        // OnFramePrepare draws nothing.
        if (!(GrDeviceGetMetric({}, GR_METRIC_CAPS) & GR_CAPS_RENDER_TARGETS)) return;
        for (Target& target : m_targets) {
            target.texture = GrTextureCreateRenderTarget({SIZE, SIZE}, false);
            GrDeviceSetRenderTarget({}, target.texture, true);
            // Flushing with the new target bound shows at once whether the device accepts it. One
            // failure gives up all targets, also those that worked.
            if (!GrDeviceFlush({})) {
                GrDeviceSetRenderTarget({}, {}, true);  // which may still be the one before
                Release();
                break;
            }
            target.material = CreateMaterial(target.texture, GR_MATERIAL_NO_HAZE | GR_MATERIAL_DISABLE_CULLING);
        }
        GrDeviceSetRenderTarget({}, {}, true);
        GrDeviceFlush({});
    }
    ~CPortraits() { Release(); }

    // The first target can speak for all of them, because the constructor leaves either the full
    // set or none.
    bool IsReady() const { return !!m_targets[0].material; }

    // Renders one character into the next target of the ring and returns that target's material,
    // which stays owned by this class. The picture holds until the ring comes round: with 8
    // targets, the ninth call overwrites what the first one drew.
    HGrMaterial Draw(const CUiChModel& character, HGrModel backdrop) {
        m_next = (m_next + 1) % m_targets.size();
        const Target& target = m_targets[m_next];
        m_models.Truncate(0);
        // The backdrop must be the first entry: subspan(1) below leaves it out of the perspective
        // view, and GR_RENDER_KEEP_ORDER draws it before the character.
        m_models.Add(backdrop);
        character.GetModels(&m_models);
        const auto models = m_models.Span();

        GrTransformPush(GR_TRANSFORM_PROJECTION);
        GrTransformPush(GR_TRANSFORM_VIEW);
        GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        // The backdrop is a quad from -1 to 1, so under this projection it fills the whole
        // picture. Its frustum has to be set before the perspective one is loaded.
        GrTransformOrtho(GR_TRANSFORM_PROJECTION, {-1, -1, 1, 1}, 1);
        GrModelSetFrustum(backdrop);

        const Coord3f face = GetFace(character);
        // Up is -z in this view, so the eye stands a little lower than the face and looks up at
        // it, from about 82 units away.
        const Coord3f eye = face + Coord3f{0, 77.07708f, 27.727728f};
        // The factor is the tangent of half the angle, 0.105275. At 82 units from the eye the
        // picture thus reaches about 8.7 units to each side of the face.
        constexpr f32 DISTANCE = 1000, HALF = DISTANCE * 0.1056673f;  // of an angle of 0.21055
        GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
        GrTransformFrustum(GR_TRANSFORM_PROJECTION, {-HALF, -HALF, HALF, HALF}, DISTANCE);
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        GrTransformLookAt(GR_TRANSFORM_VIEW, eye, face, {0, 0, -1});
        ModelSetView(eye, MathNormalizeFast(face - eye));
        GrModelsSetFrustum(models.subspan(1));
        GrTransformPop(GR_TRANSFORM_PROJECTION);
        GrTransformPop(GR_TRANSFORM_VIEW);

        GrDeviceSetRenderTarget({}, target.texture, true);
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF000000);
        GrDeviceRender({}, models, GR_RENDER_KEEP_ORDER);
        GrDeviceSetRenderTarget({}, {}, true);
        GrDeviceFlush({});
        return target.material;
    }

private:
    static constexpr u32 SIZE = 128;

    // The first portrait point of the model's present pose, so the camera follows the head. A
    // model without such a point is viewed 60 units above its origin.
    static Coord3f GetFace(const CUiChModel& character) {
        constexpr u32 ACTION_POINT_PORTRAIT = 39456;
        TArray<Coord3f> positions, directions;
        character.GetActionPoints(ACTION_POINT_PORTRAIT, &positions, &directions);
        return positions.Count() ? positions[0] : Coord3f{0, 0, -60};
    }

    void Release() {
        for (Target& target : m_targets) {
            HandleCloseSafe(target.texture);
            HandleCloseSafe(target.material);
            // Emptied so that the destructor finds nothing left to close after a failed
            // constructor.
            target = {};
        }
    }

    struct Target {
        HGrTexture texture;
        HGrMaterial material;
    };
    std::array<Target, 8> m_targets;
    u32 m_next = 0;
    ModelList m_models;
};

// ---- Cards ----

HGrModel CreateBackdrop(const CharacterInfo& info) {
    constexpr u32 REGION_UNKNOWN = 7;
    CUiChSummary summary;
    // The byte count is cut to the size of the buffer, and the map id is checked before it is used
    // to look up the mission.
    const bool isKnown = summary.Decode({info.summary, std::min<u32>(info.summaryBytes, sizeof info.summary)}) &&
                         summary.Get().mapId < MISSIONS;
    const u32 region = isKnown ? ConstMissionGetData(summary.Get().mapId).region : REGION_UNKNOWN;
    const HGrTexture texture = GrTextureCreateFromFile(ConstFileName(LdGetRegionPicture(region)), 0);
    const HGrMaterial material =
        CreateMaterial(texture, GR_MATERIAL_NO_HAZE | GR_MATERIAL_DISABLE_CULLING | GR_MATERIAL_NO_DEPTH_WRITE);
    const HGrModel model = GrBuildQuadModel({-1, -1, 1, 1}, 0, GR_TEXTURE_MODE_PICTURE, material);
    HandleClose(texture);
    HandleClose(material);
    return model;
}

// One character's slot: a copy of its record, a counted reference to its model and a backdrop of
// its own. Copying is barred because two copies would release the same model and backdrop twice.
struct Card {
    Card(const CharSelectSlot& slot) : info(*slot.character), model(slot.model), backdrop(CreateBackdrop(info)) {
        model->AddRef();
    }
    ~Card() {
        model->Release();
        HandleClose(backdrop);
    }
    Card(const Card&) = delete;
    Card& operator=(const Card&) = delete;

    // Must stay declared before backdrop: members are initialized in this order, and
    // CreateBackdrop reads this copy.
    CharacterInfo info;
    CUiChModel* const model;
    const HGrModel backdrop;
};

// The control behind the messages of the header. Entry i of m_cards belongs to card i of the child
// control, and a null entry is a free slot, so both lists must grow and be cleared together.
class CUiChSelector : public CUiCtl {
    static constexpr i32 CHILD_CARDS = 0;
    // Stands for no card. Cast to i32 it is the -1 that GetSelected reports.
    static constexpr u32 NONE = 0xFFFFFFFF;

    void OnFrameCreate(FrameParam) override {
        constexpr CardSelectParams PARAMS{0.4f, 0.4f, 0, 1, 1, 8};
        FrameCreate(m_frameId, FRAME_STYLE_FILL, CHILD_CARDS, UiCardSelectProc, &PARAMS);
        const HGrTexture texture =
            GrTextureCreateFromFile(ConstFileName(FILE_CARD_PLACEHOLDER), GR_TEXTURE_KEEP_RESIDENT);
        m_placeholder = CreateMaterial(texture, GR_MATERIAL_NO_HAZE | GR_MATERIAL_DISABLE_CULLING);
        HandleClose(texture);
    }
    void OnFrameDestroy() override { HandleClose(m_placeholder); }
    void OnFrameShow(bool isShown) override {
        if (isShown) UiCardSelectRestart(GetCards());  // they can't fade in with the screen
    }

    // A band below the cards, whose middle is stretched.
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr f32 HEIGHT = 256, END = 502;
        if (!UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) return;
        // At a width of 1200 the ends take 502 each and texel column 502 is stretched over the 196
        // between. At 800 each end is cut to 400, the right one starts at texel 112, and no middle
        // is drawn.
        const f32 width = draw.size.width, end = std::min(END, width / 2);
        const u32 texels = static_cast<u32>(end);
        const auto add = [this](f32 left, f32 right, u32 from, u32 count) {
            FrameAddArt(m_frameId, {left, 0, right, HEIGHT}, ConstFileName(FILE_CARD_BAND), {512, 256}, {from, 0},
                        {count, 256}, OP, GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA, FRAME_BACKGROUND_LAYER);
        };
        add(0, end, 0, texels);
        if (width > 2 * end) add(end, width - end, texels, 1);
        add(width - end, width, 512 - texels, texels);
    }

    void OnFramePrepare(f32) override {
        if (!m_portraits.IsReady() || !FrameIsVisible(m_frameId)) return;
        const FrameId cardsId = GetCards();
        for (u32 i = 0; i < m_cards.size(); ++i)
            if (m_cards[i] && UiCardSelectIsVisible(cardsId, i))
                UiCardSelectSetPicture(cardsId, i, m_portraits.Draw(*m_cards[i]->model, m_cards[i]->backdrop));
    }

    // Passes on the choice of a card. A free slot is reported too, with a null name. The name lies
    // on this stack, so a listener that wants to keep it must copy it.
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_CARDS || notify.notifyId != CARD_SELECT_NOTIFY_SELECT) return;
        const auto& choice = *notify.param.As<const CardSelectChoice>();
        ASSERT(choice.index < m_cards.size());
        const Card* const card = m_cards[choice.index].get();
        char16_t name[NET_NAME_CHARS] = {};  // the card may go
        if (card) StrCopy(name, card->info.characterName, arrsize(name));
        const ChSelectorChoice chosen{card ? name : nullptr, choice.isActivated, static_cast<i32>(choice.index)};
        FrameNotify(m_frameId, CH_SELECTOR_NOTIFY_SELECT, &chosen);
    }

    FrameId GetCards() const { return Child(CHILD_CARDS); }

    u32 Find(const char16_t* name) const {
        const auto isNamed = [name](const std::unique_ptr<Card>& card) {
            return card && !StrCmp(card->info.characterName, name);
        };
        const auto found = std::ranges::find_if(m_cards, isNamed);
        return found == m_cards.end() ? NONE : static_cast<u32>(found - m_cards.begin());
    }

    // A slot lacking its character or its model still gets a null entry and a card, or the indices
    // of later slots would no longer match.
    void Add(const CharSelectSlot& slot) {
        m_cards.push_back(slot.character && slot.model ? std::make_unique<Card>(slot) : nullptr);
        UiCardSelectAdd(GetCards(), true, m_placeholder);
    }

    void Clear() {
        UiCardSelectClear(GetCards());
        m_cards.clear();
    }

    i32 GetSelected() const { return static_cast<i32>(UiCardSelectGetSelected(GetCards())); }
    // A null name clears the selection, while an unknown name leaves it as it is.
    void Select(const char16_t* name) {
        const u32 index = name ? Find(name) : NONE;
        if (!name || index != NONE) UiCardSelectSelect(GetCards(), index);
    }

    void Remove(const char16_t* name) {
        const u32 index = Find(name);
        if (index == NONE) return;
        // The entry is emptied, not erased: with slot 1 of three removed, the last one is still
        // slot 2. OnFramePrepare skips it from now on, so the placeholder has to be put back here.
        m_cards[index].reset();
        UiCardSelectSetPicture(GetCards(), index, m_placeholder);
    }

    void Rename(const CharacterNames& names) {
        const u32 index = Find(names.oldName);
        if (index != NONE) StrCopy(m_cards[index]->info.characterName, names.newName, NET_NAME_CHARS);
    }

    HGrMaterial m_placeholder;
    CPortraits m_portraits;
    std::vector<std::unique_ptr<Card>> m_cards;

public:
    // OnFramePrepare overrides nothing and is reached through its entry here, like the selector's
    // own messages.
    static constexpr UiHandler HANDLERS[] = {UiOn<CH_SELECTOR_MSG_ADD, &CUiChSelector::Add>(),
                                             UiOn<CH_SELECTOR_MSG_CLEAR, &CUiChSelector::Clear>(),
                                             UiOn<CH_SELECTOR_MSG_SELECT, &CUiChSelector::Select>(),
                                             UiOn<CH_SELECTOR_MSG_GET_SELECTED, &CUiChSelector::GetSelected>(),
                                             UiOn<CH_SELECTOR_MSG_REMOVE, &CUiChSelector::Remove>(),
                                             UiOn<CH_SELECTOR_MSG_RENAME, &CUiChSelector::Rename>(),
                                             UiOn<FRAME_MSG_PREPARE, &CUiChSelector::OnFramePrepare>()};
};

}  // namespace

u32 UiChSelectorProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiChSelector>(hdr, msg, out);
}
