/*
 * Three pages offer chapter, profession and sex as rows of cards, and all of them work on one
 * CrContext handed over at creation. CCardPage turns a notification from the card control into
 * Choose, which the pages pass on to the context, and an activated card also asks for the next
 * page. The way back is by broadcast: the context sends CR_MSG_ messages, and the HANDLERS of a
 * page rebuild its cards, texts or models from the context's new state. SetContext therefore has
 * to run before anything else that a page does in OnFrameCreate.
 */
#include <algorithm>
#include <vector>

#include "Frame/Controls/CtlText.h"
#include "Frame/FrApi.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Pregame/Character/CrPages.h"
#include "Pregame/Character/UiChModel.h"
#include "Text/ConstFile.h"
#include "Text/ConstFont.h"
#include "Text/ConstMission.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCardSelect.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiCharModel.h"
#include "Ui/Core/UiCtl.h"

// The pages on which the player takes one of a row of cards.

namespace {

constexpr u32 TEXT_STYLE_CARDS = 9;
constexpr i32 CHILD_CARDS = 0;

// The caller owns the returned material and closes it when done. The texture handle is closed here
// as soon as the material has been made from it.
HGrMaterial CreatePicture(u32 fileId, u32 materialFlags = 0) {
    constexpr u32 LOAD = GR_TEXOP_LOAD;
    const HGrTexture texture = GrTextureCreateFromFile(ConstFileName(fileId), GR_TEXTURE_KEEP_RESIDENT);
    const HGrMaterial material =
        GrMaterialCreate(1, &texture, &LOAD, nullptr, nullptr, nullptr,
                         GR_MATERIAL_NO_HAZE | GR_MATERIAL_DISABLE_CULLING | materialFlags, GR_SORT_PLAIN);
    HandleClose(texture);
    return material;
}

class CCardPage : public CUiCtl {
protected:
    void OnFrameShow(bool isShown) override {
        if (isShown) UiCardSelectRestart(GetCards());
    }
    // The choice reaches the context before CR_PAGE_NOTIFY_NEXT goes out, so whoever handles the
    // page change finds it already made.
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_CARDS || notify.notifyId != CARD_SELECT_NOTIFY_SELECT) return;
        const CardSelectChoice choice = *notify.param.As<const CardSelectChoice>();
        Choose(choice.index);
        if (choice.isActivated) FrameNotify(m_frameId, CR_PAGE_NOTIFY_NEXT);
    }
    virtual void Choose(u32 index) = 0;

    FrameId GetCards() const { return Child(CHILD_CARDS); }
    // The old control goes first because both use the child code CHILD_CARDS, by which GetCards
    // finds them. Its cards and selection go with it, so the caller has to add and select again.
    // The parameters are passed by address and may be a temporary, as in CCrProfession::Build, so
    // they hold only during the call.
    FrameId CreateCards(const CardSelectParams& params) const {  // in place of the old ones
        if (const FrameId old = GetCards()) FrameDestroy(old);
        const FrameId id = FrameCreate(m_frameId, FRAME_STYLE_FILL, CHILD_CARDS, UiCardSelectProc, &params);
        FrameSetTextStyle(id, TEXT_STYLE_CARDS);
        return id;
    }
    void SetContext(FrameParam createParam) {
        const struct { CrContext* createParam; } msg{createParam.As<CrContext>()};
        ASSERT(msg.createParam);
        m_context = msg.createParam;
    }

    CrContext* m_context = nullptr;
};

// ---- Campaign ----

class CCrChapter : public CCardPage {
    // Card i stands for chapter i + 1, here and in Choose: the three files give cards 0 to 2 and
    // chapters 1 to 3.
    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 FILES[] = {164429, 164431, 205456};
        constexpr CardSelectParams PARAMS{0.5f, 0.5f, 0, 0.5f, 1, 5};
        SetContext(createParam);
        const FrameId cardsId = CreateCards(PARAMS);
        for (u32 i = 0; i < arrsize(FILES); ++i) {
            const HGrMaterial picture = CreatePicture(FILES[i]);
            UiCardSelectAdd(cardsId, true, picture);
            HandleClose(picture);
            UiCardSelectSetCaption(cardsId, i, 0, TextEncodeId(ConstChapterGetName(i + 1)));
        }
        // The page starts on its last card. Selecting card 2 and setting chapter 3 belong
        // together, so that card and context agree from the start.
        UiCardSelectSelect(cardsId, arrsize(FILES) - 1);
        m_context->SetChapter(arrsize(FILES));
    }
    void Choose(u32 index) override { m_context->SetChapter(index + 1); }
};

// ---- Profession ----

class CCrProfession : public CCardPage {
    enum EChild : i32 { CHILD_DESCRIPTION = 1, CHILD_NAME = 2 };

    void OnFrameCreate(FrameParam createParam) override {
        SetContext(createParam);
        const FrameId textId =
            FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT | CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER,
                        CHILD_DESCRIPTION, CtlTextProc);
        const FrameId nameId =
            FrameCreate(m_frameId, CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER, CHILD_NAME, CtlTextProc, {}, u"Name");
        FrameSetTextStyle(nameId, TEXT_STYLE_HEADER_2);
        for (const FrameId id : {textId, nameId}) {
            FrameSubclass(id, UiCtlTipProc);
            FrameSetLayer(id, 1);
        }
        // Build comes before ShowTexts and after the text frames exist, the same order of cards
        // and texts that Rebuild keeps later.
        Build();
        ShowTexts();
        FrameSetForm(m_frameId, u"CharCreate-Profession");
        ShowName(TextGetLanguage());
    }

    void OnFrameLanguage(const FrameMsgLanguage& msg) override { ShowName(msg.language); }

    // The description starts at half the width of the page and is then narrowed in steps of 16 and
    // centred. If the measures come out 400, 384 and 368 wide and only the last is taller, 384 is
    // kept.
    void OnFrameLayout(const FrameMsgLayout& msg) override {
        constexpr f32 BOTTOM = 68;
        constexpr f32 STEP = 16;
        const FrameId id = Child(CHILD_DESCRIPTION);
        Size2f size = FrameMeasure(id, {msg.size.width / 2, msg.size.height});
        // As narrow as it can be without another line, so that no word stands alone in the last one.
        for (Size2f next = size; next.height == size.height && next.width <= size.width && size.width > STEP;) {
            // size is the last measure that passed and next the one on trial. On the first pass
            // both are equal, so only the width limit can stop the loop there.
            size = next;
            next = FrameMeasure(id, {size.width - STEP, msg.size.height});
        }
        FrameSetRect(id, {(msg.size.width - size.width) / 2, BOTTOM}, size);
    }

    // A card index is no profession number, hence the lookup. The context may hold the request
    // back for a while, so the texts change only when CR_MSG_PROFESSION arrives, not here.
    void Choose(u32 index) override {
        ASSERT(index < m_professions.size());
        m_context->RequestProfession(m_professions[index]);
    }

    void Rebuild() {
        Build();
        ShowTexts();
    }
    void Build() {
        // Entry 0 is only a filler, since the loop below starts at profession 1.
        constexpr u32 FILES[CHAR_PROFESSIONS] = {0,      164455, 164451, 164447, 164449, 164445,
                                                 164443, 164441, 164453, 205464, 205462};
        constexpr u32 FEW = 8, MANY = 10;
        const FrameId cardsId =
            CreateCards({0.33296215f, 1.3f, 0, 0.988989f, 1, m_context->GetChapter() == 1 ? FEW : MANY});
        m_professions.clear();
        for (u32 profession = 1; profession < CHAR_PROFESSIONS; ++profession) {
            if (!m_context->IsProfessionAvailable(profession)) continue;
            // Taken before push_back, so it is the index of the card being added. Professions that
            // aren't available leave no gap: if 7 and 8 are skipped, card 6 stands for profession
            // 9, and m_professions[6] is 9.
            const u32 index = static_cast<u32>(m_professions.size());
            const HGrMaterial picture = CreatePicture(FILES[profession]);
            UiCardSelectAdd(cardsId, true, picture, {0, 0}, {0.8984375f, 0.876953125f});
            HandleClose(picture);
            UiCardSelectSetCaption(cardsId, index, CARD_SELECT_CAPTION_VERTICAL,
                                   TextEncodeId(ConstCharGetProfessionName(profession)));
            m_professions.push_back(profession);
        }
        // Has to follow the loop, since it searches m_professions and selects among the cards just
        // added.
        ShowChoice();
    }

    void OnProfession() {
        ShowChoice();
        ShowTexts();
    }
    // Where the player hasn't chosen yet: not every campaign has the profession that he had before.
    void ShowChoice() const {
        constexpr u32 NONE = 0xFFFFFFFF;
        const auto chosen = std::ranges::find(m_professions, m_context->GetProfession());
        // A card that is already selected stays so. Otherwise the answer to an earlier request
        // would pull the selection away from a card clicked in the meantime.
        if (chosen != m_professions.end() && UiCardSelectGetSelected(GetCards()) == NONE)
            UiCardSelectSelect(GetCards(), static_cast<u32>(chosen - m_professions.begin()));
    }

    // Shows the profession that the context holds now, which can lag behind the selected card
    // while a request is under way. The name goes into the description as an argument, so both
    // texts depend on the sex set for the text system.
    void ShowTexts() const {
        constexpr u32 TEXT_DESCRIPTIONS[CHAR_PROFESSIONS] = {425, 425, 428, 429, 430, 431, 432, 426, 427, 31546, 31547};
        const u32 profession = m_context->GetProfession();
        const char16_t* const name = TextEncodeId(ConstCharGetProfessionName(profession));
        CtlTextSetCodedText(Child(CHILD_NAME), name);
        CtlTextSetCodedText(Child(CHILD_DESCRIPTION),
                            TextEncodeIdArgs(TEXT_DESCRIPTIONS[profession], {{TEXT_CODED1, name}}));
        // The width of the description is fitted to its words, so a new text needs a new layout.
        FrameInvalidateLayout(m_frameId);
    }

    // Where the captions of the cards can't be read from top to bottom.
    void ShowName(u32 language) const {
        // One bit for each language number, 450 in all. For language 6, 450 >> 6 is 7 and its
        // lowest bit shows the name; for language 2, 450 >> 2 is 112 and the name is hidden.
        constexpr u32 LANGUAGES = 1u << 1 | 1u << 6 | 1u << 7 | 1u << 8;
        FrameShow(Child(CHILD_NAME), LANGUAGES >> language & 1);
    }

    std::vector<u32> m_professions;  // by card

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<CR_MSG_SEX, &CCrProfession::Rebuild>(),  // the names depend on it
                                             UiOn<CR_MSG_CHAPTER, &CCrProfession::Rebuild>(),
                                             UiOn<CR_MSG_PROFESSION, &CCrProfession::OnProfession>(),
                                             UiOn<FRAME_MSG_LANGUAGE, &CCrProfession::OnFrameLanguage>()};
};

// ---- Sex: the cards show both, alive ----

class CCrSex : public CCardPage {
    static constexpr Coord2u TARGET{256, 512};
    struct Card {
        HGrTexture target;
        HGrMaterial material;  // of the target
        HGrMaterial picture;   // where the device can't draw into a target
        HGrModel backdrop;
        CUiChModel* model;

        // Changes its answer when targets come or go, so the cards must be given the front again
        // after that, as OnFramePrepare does.
        HGrMaterial GetFront() const { return material ? material : picture; }
    };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_SEXES[] = {421, 420}, FILES[] = {164467, 164465};
        constexpr CardSelectParams PARAMS{0.4f, 0.8f, -0.2f, 0, 1, 4};
        SetContext(createParam);
        // Comes before the cards are added, because GetFront decides between target and picture
        // when each card is made.
        CreateTargets();
        UiCharModelLightsAcquire();
        const FrameId cardsId = CreateCards(PARAMS);
        for (u32 sex = 0; sex < CHAR_APPEARANCE_SEXES; ++sex) {
            Card& card = m_cards[sex];
            // The picture is also the backdrop behind the model. Without depth writes it can't
            // hide the character drawn after it.
            card.picture = CreatePicture(FILES[sex], GR_MATERIAL_NO_DEPTH_WRITE);
            card.backdrop = GrBuildQuadModel({-1, -1, 1, 1}, 0, GR_TEXTURE_MODE_PICTURE, card.picture);
            card.model = new CUiChModel;
            // This is the page's own reference, given back by Release in OnFrameDestroy.
            card.model->AddRef();
            UiCardSelectAdd(cardsId, true, card.GetFront());
            UiCardSelectSetCaption(cardsId, sex, 0, TextEncodeId(TEXT_SEXES[sex]));
        }
        UiCardSelectSelect(cardsId, m_context->GetSex());
        // Needs the models, so it comes after the loop that creates them.
        Dress();
    }

    void OnFrameDestroy() override {
        for (Card& card : m_cards) {
            card.model->Release();
            HandleClose(card.backdrop);
            HandleClose(card.picture);
        }
        ReleaseTargets();
        UiCharModelLightsRelease();
    }

    void Choose(u32 index) override { m_context->SetSex(index); }

    // Either all cards have a target afterwards or none has: a failure on the second also releases
    // the first. OnFramePrepare relies on this when it tests only the first card.
    void CreateTargets() {
        // Stored before the check for support, so that a device without targets isn't tried again
        // in every prepare step, only after another reset.
        m_resetCount = GrDeviceGetResetCount({});
        if (!(GrDeviceGetMetric({}, GR_METRIC_CAPS) & GR_CAPS_RENDER_TARGETS)) return;
        constexpr u32 LOAD = GR_TEXOP_LOAD;
        for (Card& card : m_cards) {
            card.target = GrTextureCreateRenderTarget(TARGET, false);
            GrDeviceSetRenderTarget({}, card.target, true);
            // The flush makes the device take up the target at once, so that a failure shows here,
            // while the still picture can take its place.
            if (!GrDeviceFlush({})) {                   // no memory for it
                GrDeviceSetRenderTarget({}, {}, true);  // which may still be the one before
                ReleaseTargets();
                break;
            }
            card.material = GrMaterialCreate(1, &card.target, &LOAD, nullptr, nullptr, nullptr,
                                             GR_MATERIAL_NO_HAZE | GR_MATERIAL_DISABLE_CULLING, GR_SORT_PLAIN);
        }
        GrDeviceSetRenderTarget({}, {}, true);
        GrDeviceFlush({});
    }
    void ReleaseTargets() {
        for (Card& card : m_cards) {
            // The exchange leaves empty handles behind, so this can run again after a failure or
            // at the end of the page, and the tests for a target or material come out false.
            HandleCloseSafe(std::exchange(card.target, {}));
            HandleCloseSafe(std::exchange(card.material, {}));
        }
    }

    void Dress() {
        // In PvP the chapter can be 0, so the campaign index decides: index 2 gives the equipment
        // of chapter 3. Outside PvP a chapter of 0 falls back to 1.
        u32 chapter = m_context->IsPvp() ? m_context->GetCampaignIndex() + 1 : m_context->GetChapter();
        if (!chapter) chapter = 1;
        for (u32 sex = 0; sex < CHAR_APPEARANCE_SEXES; ++sex) {
            // Both models are dressed, not just the chosen one, as both cards are on view. For the
            // same reason this page needs no handler for CR_MSG_SEX.
            m_cards[sex].model->SetAppearance(m_context->GetAppearanceWordForSex(sex));
            m_cards[sex].model->SetStarterEquipment(chapter, m_context->GetSlotColour(CR_SLOT_HEAD));
        }
    }

    void OnFramePrepare(f32 seconds) override {
        if (!FrameIsVisible(m_frameId)) return;
        // After a device reset the targets and their materials are made anew. The cards still hold
        // the old fronts, so each gets its new one, or its picture if no target could be made.
        if (GrDeviceGetResetCount({}) != m_resetCount) {
            ReleaseTargets();
            CreateTargets();
            for (u32 sex = 0; sex < CHAR_APPEARANCE_SEXES; ++sex)
                UiCardSelectSetPicture(GetCards(), sex, m_cards[sex].GetFront());
        }
        if (!m_cards[0].target) return;
        // Draw overwrites both matrices for each card, so they are saved once around the loop and
        // restored after it.
        GrTransformPush(GR_TRANSFORM_PROJECTION);
        GrTransformPush(GR_TRANSFORM_VIEW);
        for (const Card& card : m_cards)
            Draw(card, seconds);
        GrTransformPop(GR_TRANSFORM_PROJECTION);
        GrTransformPop(GR_TRANSFORM_VIEW);
        // The last card's target is still bound at this point, and what is drawn next must not
        // land in it.
        GrDeviceSetRenderTarget({}, {}, true);
        GrDeviceFlush({});
    }

    // Backdrop and characters need different projections but are rendered in one call. Each
    // therefore gets its frustum while its own matrices are loaded: the backdrop under the
    // orthographic one, the characters under the perspective one.
    void Draw(const Card& card, f32 seconds) {
        constexpr u32 ACTION_POINT_PORTRAIT = 39456;
        constexpr f32 BELOW_FACE = 11;                                     // so that the head is near the upper edge
        constexpr f32 DISTANCE = 1000, HALF_WIDTH = DISTANCE * 0.157589f;  // of an angle of 2 x 0.1563035
        // Follows the shape of the target: 157.589 * 512 / 256 is 315.178, so the figure isn't
        // stretched.
        constexpr f32 HALF_HEIGHT = HALF_WIDTH * TARGET.y / TARGET.x;
        m_models.Truncate(0);
        // The backdrop has to be entry 0. subspan(1) below takes everything after it as
        // characters, and with GR_RENDER_KEEP_ORDER it is drawn first, behind them.
        m_models.Add(card.backdrop);
        card.model->Animate(seconds, &m_models);
        TArray<Coord3f> positions, directions;
        card.model->GetActionPoints(ACTION_POINT_PORTRAIT, &positions, &directions);
        // Taken only after Animate has added its models. It can be empty, and then the card shows
        // just the backdrop.
        const auto characters = m_models.Span().subspan(1);

        GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        GrTransformOrtho(GR_TRANSFORM_PROJECTION, {-1, -1, 1, 1}, 1);
        GrModelSetFrustum(card.backdrop);
        if (!characters.empty()) {
            // Up is negative z. Without an action point the face is taken at z -60, so the view
            // aims at -49 and the eye stands at y 67.06707, z about -48.3.
            const Coord3f face = positions.Count() ? positions[0] : Coord3f{0, 0, -60};
            const Coord3f target = face + Coord3f{0, 0, BELOW_FACE};
            const Coord3f eye = target + Coord3f{0, 67.06707f, 0.700701f};
            GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
            GrTransformFrustum(GR_TRANSFORM_PROJECTION, {-HALF_WIDTH, -HALF_HEIGHT, HALF_WIDTH, HALF_HEIGHT}, DISTANCE);
            GrTransformLookAt(GR_TRANSFORM_VIEW, eye, target, {0, 0, -1});
            ModelSetView(eye, MathNormalizeFast(target - eye));
            GrModelsSetFrustum(characters);
            UiCharModelLightsApply(characters);
        }
        GrDeviceSetRenderTarget({}, card.target, true);
        // Depth is cleared too, so that nothing of an earlier drawing can cover this one.
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF000000);
        GrDeviceRender({}, m_models.Span(), GR_RENDER_KEEP_ORDER);
    }

    Card m_cards[CHAR_APPEARANCE_SEXES] = {};  // by sex
    u32 m_resetCount = 0;
    ModelList m_models;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<CR_MSG_CHAPTER, &CCrSex::Dress>(),
                                             UiOn<CR_MSG_PROFESSION, &CCrSex::Dress>(),
                                             UiOn<FRAME_MSG_PREPARE, &CCrSex::OnFramePrepare>()};
};

}  // namespace

u32 CrChapterProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCrChapter>(hdr, msg, out);
}
u32 CrProfessionProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCrProfession>(hdr, msg, out);
}
u32 CrSexProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCrSex>(hdr, msg, out);
}
