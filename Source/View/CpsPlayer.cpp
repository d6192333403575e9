/*
 * Assembles the body of a player from composites: a skeleton with blank textures, base parts
 * chosen by the appearance word, and the pieces worn over them. Creation first settles on a race,
 * sex and profession with a full set of assets, and these stay fixed for the life of the object.
 * Afterwards the setters change components or show masks, note them in dirty bits and queue the
 * object. Process turns those bits into a list of geometry files and fresh paint, and asks for
 * another frame while pictures are pending. The last functions deal with single items, with or
 * without a player.
 */
#include <algorithm>

#include "Base/Log.h"
#include "Game/Char/CharConst.h"
#include "Graphics/GrTexture.h"
#include "Map/MapApi.h"
#include "Text/ConstFile.h"
#include "View/CpsData.h"
#include "View/CpsInternal.h"

namespace {

using Kind = CICompositePlayer::Kind;

enum EComponent : u32 {
    COMPONENT_FACE = 0,
    COMPONENT_HELM = 1,  // has no part of the body
    COMPONENT_HAIR = 2,
    COMPONENT_EMBLEM = 7,
    COMPONENT_NONE = COMPOSITE_COMPONENTS,
};
constexpr u32 HEAD = 0x7, FACE = 0x1;  // bits of components
// Bits 0 and 3 to 6, so neither helm, hair nor emblem.
constexpr u32 SKIN = 0x79;             // those that show the skin
constexpr u32 ALL = (1 << COMPOSITE_COMPONENTS) - 1;
constexpr u32 s_bodyTypes[] = {3, 4, 5, 6};  // one part of each

// Costumes that hide the head, or the face, by their composites and by their sets.
constexpr u32 COSTUME_WITHOUT_HEAD = 2801;
constexpr u32 s_costumesWithoutFace[] = {2784, 2795, 2804, 3548, 3668};
constexpr u32 COSTUME_SET_WITHOUT_HEAD = 15;
constexpr u32 s_costumeSetsWithoutFace[] = {10, 12, 13, 16, 17};

// Sex 1 uses the type itself and sex 0 the one after it; the hair types are laid out the same way.
u32 GetFaceType(u32 sex) {
    return CPS_TYPE_FACE + 1 - sex;
}
u32 GetHairType(u32 sex) {
    return CPS_TYPE_HAIR + 1 - sex;
}
u32 GetSkeletonType(u32 flags) {
    return flags & CPS_PLAYER_OTHER_SKELETON ? CPS_TYPE_OTHER_SKELETON : CPS_TYPE_SKELETON;
}
u32 GetGeometryFile(u32 compositeId, u32 sex) {
    return CpsDataGetItem(compositeId).file[sex ? CPS_DATA_FILES_OF_SEX : CPS_DATA_FILE_GEOMETRY];
}

// The first composite of a list, if it has a geometry for the sex.
u32 GetFirstGeometry(u32 type, const Kind& kind) {
    const std::span<const u16> list = CpsDataGetTypeList(type, kind.race, kind.profession);
    return list.empty() ? 0 : GetGeometryFile(list[0], kind.sex);
}

// Null means that the kind is complete. BuildBase takes the first entry of each body list without
// a check, and CpsCreatePlayer uses the skeleton file unchecked, both on the strength of this.
const char* FindMissingAsset(u32 flags, const Kind& kind) {
    const auto [race, sex, profession] = kind;
    if (!GetFirstGeometry(GetSkeletonType(flags), kind)) return "Missing skeleton";
    if (CpsDataGetTypeList(GetFaceType(sex), race, profession).empty()) return "Missing face";
    if (CpsDataGetTypeList(GetHairType(sex), race, profession).empty()) return "Missing hair";
    if (ConstColorSkinGet(race, sex, profession).empty()) return "Missing skin color";
    if (ConstColorHairGet(race, sex, profession).empty()) return "Missing hair color";
    for (const u32 type : s_bodyTypes) {
        if (CpsDataGetTypeList(type, race, profession).empty()) return "Missing base composite";
        if (!GetFirstGeometry(type, kind)) return "Missing base geometry";
    }
    return nullptr;
}

void LogAssets(const char* text, const Kind& kind) {
    LogMsg(LOG_PERF, "Composite: %s [race %u, sex %u, profession %u]", text, kind.race, kind.sex, kind.profession);
}

// Whom the appearance names, or the next one of whom there is everything. The word may be the server's.
Kind FindKind(u32 flags, u32 appearance) {
    const u32 profession = CharCliAppearanceGet(CHAR_APPEARANCE_PROFESSION, appearance);
    const Kind wanted = {CharCliAppearanceGet(CHAR_APPEARANCE_RACE, appearance) % CHAR_APPEARANCE_RACES,
                         CharCliAppearanceGet(CHAR_APPEARANCE_SEX, appearance),
                         profession < CHAR_PROFESSIONS ? profession : 0};
    const char* const missing = FindMissingAsset(flags, wanted);
    if (!missing) return wanted;
    LogAssets(missing, wanted);
    Kind kind = wanted;
    // Counts on like an odometer, race fastest, then sex, then profession. If there were five
    // races and race 3 was wanted, 4, 0, 1 and 2 are tried first, and on reaching 3 again the sex
    // flips. Being back at the start in all three means that no kind is complete.
    do {
        kind.race = (kind.race + 1) % CHAR_APPEARANCE_RACES;
        if (kind.race == wanted.race) {
            kind.sex ^= 1;
            if (kind.sex == wanted.sex) {
                kind.profession = (kind.profession + 1) % CHAR_PROFESSIONS;
                if (kind.profession == wanted.profession) ASSERT_FAIL("Failed to find any composite assets");
            }
        }
    } while (FindMissingAsset(flags, kind));
    LogAssets("Substituting", kind);
    return kind;
}

// A body without geometry yet, with textures of its own to paint into. A lone piece of armour has no emblem; where it is
// cut open one sees the blank skin.
HModel CreateBody(u32 skeletonFileId, u32 resolution, const Coord3f& position, u32 modelFlags) {
    constexpr u32 BLIT_EMBLEM = 2, BLITS = 3, SLOT_CUBE = 4;
    HGrTexture textures[MODEL_NUM_TEX_BLITIDS];
    for (u32 blit = 0; blit < BLITS; ++blit)
        if (blit != BLIT_EMBLEM || !(modelFlags & MODEL_CREATE_OWN_TEXTURES))
            textures[blit] = CpsTexCreateBlank(blit, resolution, GR_TEXTURE_ENABLE_MODIFICATION);
    if (MapIsCreated()) textures[SLOT_CUBE] = MapCubeMapGetGlobal(1);
    if (!textures[SLOT_CUBE])
        textures[SLOT_CUBE] = GrTextureCubeCreateFromFile(ConstFileName(FILE_ENVIRONMENT_CUBE), 0);
    const HModel model = ModelCreateFromSkeleton(ConstFileName(skeletonFileId), position, modelFlags, textures);
    ASSERT(model);
    for (const HGrTexture texture : textures)
        HandleCloseSafe(texture);
    return model;
}

f32 GetScale(u32 appearance, const Kind& kind) {
    static constexpr f32 s_scaleBase[] = {1, 1.05f, 1, 0.95f, 1.03f, 1.05f, 1.05f, 1, 1.03f, 1, 1};
    ASSERT(kind.profession < arrsize(s_scaleBase));
    constexpr f32 RANGE = 0.08f, FEMALE = 0.06f;
    const f32 base = s_scaleBase[kind.profession] - (kind.sex ? FEMALE : 0);
    // The xor turns the signed height into a steady rise: stored 8 becomes 0, stored 0 becomes 8,
    // stored 7 becomes 15. For profession 1 and sex 1 the base is 1.05 - 0.06 = 0.99, and a stored
    // 0 then gives 0.99 - 0.08 + 8 * 0.16 / 15, about 0.995.
    const u32 height = CharCliAppearanceGet(CHAR_APPEARANCE_HEIGHT, appearance) ^ 8;  // from -8 on
    return base - RANGE + static_cast<f32>(height) * 2 * RANGE / 15;
}

}  // namespace

// ---- Life ----

HCompositePlayer CpsCreatePlayer(u32 flags, u32 resolution, u32 appearance, const Coord3f& position, HModel* model,
                                 f32* scale) {
    const Kind kind = FindKind(flags, appearance);
    const u32 modelFlags = MODEL_CREATE_MTL_800 | (flags & CPS_PLAYER_HIGH_DETAIL ? u32{MODEL_CREATE_HIGH_DETAIL} : 0);
    const HModel body = CreateBody(GetFirstGeometry(GetSkeletonType(flags), kind), resolution, position, modelFlags);
    const f32 bodyScale = GetScale(appearance, kind);
    ModelSetScale(body, bodyScale);
    if (scale) *scale = bodyScale;
    if (model) *model = HandleDuplicate(body);
    return HandleCreate<HCompositePlayer>(new CICompositePlayer(body, flags, resolution, appearance, kind),
                                          "HCompositePlayer", CPS_KEY);
}

CICompositePlayer::CICompositePlayer(HModel model, u32 flags, u32 resolution, u32 appearance, const Kind& kind)
    : CICompositeBase(model), m_kind(kind), m_appearance(appearance), m_flags(flags), m_resolution(resolution) {
    // The dirty masks start out full, so the first Process puts together and paints everything
    // chosen here.
    BuildBase();
}

bool CICompositePlayer::CanLink(HModel model) {
    return !(m_flags & CPS_PLAYER_LINK_LOADED) || ModelIsLoaded(model);
}

void CICompositePlayer::MarkDirty(u32 components) {
    m_geometryDirty |= components;
    m_textureDirty |= components;
    Queue();
}

// ---- The body's own parts ----

void CICompositePlayer::SetBase(u32 component, u32 compositeId) {
    // Set reports that a picture is only a placeholder so far; the bit makes PollTextures ask
    // again until the real one is there.
    if (m_componentBase[component].Set(compositeId, m_kind.sex, m_resolution)) m_texturePending |= 1u << component;
}

void CICompositePlayer::BuildBase() {
    PickFace();
    PickHair();
    for (const u32 type : s_bodyTypes) {
        const u32 component = ConstCompositeGetComponent(type);
        SetBase(component, CpsDataGetTypeList(type, m_kind.race, m_kind.profession)[0]);
        m_componentBase[component].SetSkin(PickSkinColor());
    }
}

// Faces count through the races.
void CICompositePlayer::PickFace() {
    u32 index = CharCliAppearanceGet(CHAR_APPEARANCE_FACE, m_appearance), race = m_kind.race;
    // With counts of 5 and 4 for the first two races, face 6 lies past the first 5 and becomes
    // face 1 of race 1. An index beyond all races keeps the player's own race, and the modulo
    // below brings it into the list.
    for (u32 first = 0, i = 0; i < CHAR_APPEARANCE_RACES; ++i) {
        const u32 count = ConstCharGetAppearanceCount(CHAR_APPEARANCE_FACE, i, m_kind.profession, m_kind.sex);
        if (index < first + count) {
            race = i;
            index -= first;
            break;
        }
        first += count;
    }
    const std::span<const u16> list = CpsDataGetTypeList(GetFaceType(m_kind.sex), race, m_kind.profession);
    ASSERT(!list.empty());
    SetBase(COMPONENT_FACE, list[index % list.size()]);
    // The face is dyed in the hair colour besides having the skin colour, so SetAppearance comes
    // through here for a change of either.
    m_componentBase[COMPONENT_FACE].SetDyeColor(PickHairColor());
    m_componentBase[COMPONENT_FACE].SetSkin(PickSkinColor());
}

void CICompositePlayer::PickHair() {
    u32 index, race = m_kind.race;
    // The player's own race goes in as the default and may be replaced by the split, so a style
    // can come from another race's list.
    ConstCharSplitHairChoice(CharCliAppearanceGet(CHAR_APPEARANCE_HAIR_STYLE, m_appearance), m_kind.profession, &index,
                             &race, m_kind.sex);
    const std::span<const u16> list = CpsDataGetTypeList(GetHairType(m_kind.sex), race, m_kind.profession);
    ASSERT(!list.empty());
    SetBase(COMPONENT_HAIR, list[index % list.size()]);
    m_componentBase[COMPONENT_HAIR].SetDyeColor(PickHairColor());
}

ConstColorEntry CICompositePlayer::PickHairColor() const {
    u32 index, race = m_kind.race;
    ConstCharSplitHairColorChoice(CharCliAppearanceGet(CHAR_APPEARANCE_HAIR_COLOR, m_appearance), m_kind.profession,
                                  &index, &race);
    const std::span<const ConstColorEntry> colors = ConstColorHairGet(race, m_kind.sex, m_kind.profession);
    return colors[index % colors.size()];
}

ConstColorEntry CICompositePlayer::PickSkinColor() const {
    u32 index, race = m_kind.race;
    ConstCharSplitSkinColorChoice(CharCliAppearanceGet(CHAR_APPEARANCE_SKIN_COLOR, m_appearance), m_kind.profession,
                                  &index, &race);
    const std::span<const ConstColorEntry> colors = ConstColorSkinGet(race, m_kind.sex, m_kind.profession);
    return colors[index % colors.size()];
}

// Changes the look in place. Another profession, race or sex returns false with nothing changed,
// because m_kind is fixed and such a change needs a new composite.
bool CICompositePlayer::SetAppearance(u32 appearance, f32* scale) {
    const auto hasChanged = [old = m_appearance, appearance](std::initializer_list<ECharAppearance> slots) {
        return std::ranges::any_of(
            slots, [&](u32 slot) { return CharCliAppearanceGet(slot, old) != CharCliAppearanceGet(slot, appearance); });
    };
    if (hasChanged({CHAR_APPEARANCE_PROFESSION, CHAR_APPEARANCE_RACE, CHAR_APPEARANCE_SEX})) return false;
    const bool hasFace = hasChanged({CHAR_APPEARANCE_FACE}), hasStyle = hasChanged({CHAR_APPEARANCE_HAIR_STYLE});
    const bool hasHairColor = hasChanged({CHAR_APPEARANCE_HAIR_COLOR});
    const bool hasSkinColor = hasChanged({CHAR_APPEARANCE_SKIN_COLOR});
    if (hasChanged({CHAR_APPEARANCE_HEIGHT})) ModelSetScale(m_model, GetScale(appearance, m_kind));
    if (scale) *scale = ModelGetScale(m_model);
    // Stored before the picks below, which read m_appearance.
    m_appearance = appearance;
    if (hasSkinColor) {
        for (u32 i = 0; i < COMPOSITE_COMPONENTS; ++i)
            if (SKIN >> i & 1) m_componentBase[i].SetSkin(PickSkinColor());
        m_textureDirty = ALL;
    }
    if (hasFace || hasHairColor || hasSkinColor) {
        PickFace();
        m_textureDirty |= 1 << COMPONENT_FACE;
        // Another face is another mesh, while new colours need only fresh paint.
        if (hasFace) m_geometryDirty |= 1 << COMPONENT_FACE;
    }
    if (hasHairColor || hasStyle) {
        PickHair();
        m_textureDirty |= 1 << COMPONENT_HAIR;
        if (hasStyle) m_geometryDirty |= 1 << COMPONENT_HAIR;
    }
    // Enough as a test, since each geometry bit set above comes with its texture bit.
    if (m_textureDirty) Queue();
    return true;
}

void CICompositePlayer::SetComponentMasks(u32 setBase, u32 clearBase, u32 setItem, u32 clearItem) {
    const u32 showBase = (m_showBase & ~clearBase) | setBase, showItem = (m_showItem & ~clearItem) | setItem;
    // Only components whose visibility differs are rebuilt: clearing 0x7 from 0xFF leaves 0xF8,
    // and the xor yields 0x7. The difference must be taken before the new masks are stored. A bit
    // that is both cleared and set ends up set.
    MarkDirty((m_showBase ^ showBase) | (m_showItem ^ showItem));
    m_showBase = showBase;
    m_showItem = showItem;
}

// ---- What it wears ----

void CICompositePlayer::ShowHead(u32 components, bool isShown) {
    if (isShown)
        SetComponentMasks(components, 0, components, 0);
    else
        SetComponentMasks(0, components, 0, components);
}

// Reads the slot data and no state of its own, so it still answers for a costume that is just
// being removed.
bool CICompositePlayer::CoversHead() const {
    return m_slotItemData[CPS_SLOT_COSTUME_BODY].fileId == COSTUME_WITHOUT_HEAD;
}

bool CICompositePlayer::CoversFace() const {
    return std::ranges::count(s_costumesWithoutFace, m_slotItemData[CPS_SLOT_COSTUME_HEAD].fileId);
}

void CICompositePlayer::OnSlotSet(u32 slot) {
    const ItemData& itemData = m_slotItemData[slot];
    // A head costume displaces the helm, which may lie in either of these components.
    if (slot == CPS_SLOT_COSTUME_HEAD) {
        m_componentItem[COMPONENT_HELM].Clear();
        m_componentItem[COMPONENT_HAIR].Clear();
        MarkDirty(1 << COMPONENT_HELM | 1 << COMPONENT_HAIR);
    }
    if (slot == CPS_SLOT_COSTUME_BODY || slot == CPS_SLOT_COSTUME_HEAD) {
        // The head as a whole is settled first and the face after it; in the other order, showing
        // the head would bring back a face that the head costume hides.
        ShowHead(HEAD, !CoversHead());
        if (!CoversHead() && CoversFace()) ShowHead(FACE, false);
        return;
    }
    if (!(itemData.flags & ITEM_FLAG_COMPOSITE)) return CICompositeBase::OnSlotSet(slot);
    SetItem(itemData.fileId, itemData.color, itemData.flags, itemData.dye);
}

void CICompositePlayer::OnSlotRefresh(u32 slot) {
    if (slot == CPS_SLOT_COSTUME_BODY || slot == CPS_SLOT_COSTUME_HEAD) return;  // their pieces show the colours
    const ItemData& itemData = m_slotItemData[slot];
    if (!(itemData.flags & ITEM_FLAG_COMPOSITE)) return CICompositeBase::OnSlotRefresh(slot);
    // SetItem normally finds the id unchanged here and then repaints without asking for new
    // geometry.
    SetItem(itemData.fileId, itemData.color, itemData.flags, itemData.dye);
}

void CICompositePlayer::OnSlotRemoved(u32 slot) {
    if (slot == CPS_SLOT_COSTUME_BODY) {
        // The slot still has its data, so the first test asks what the leaving costume hid, and
        // the second what the other costume goes on hiding. The second has to come last, as
        // showing the head also shows the face.
        if (CoversHead()) ShowHead(HEAD, true);
        if (CoversFace()) ShowHead(FACE, false);
    } else if (slot == CPS_SLOT_COSTUME_HEAD) {
        // The same with the roles exchanged: a body costume that hides the whole head has the last
        // word.
        if (CoversFace()) ShowHead(FACE, true);
        if (CoversHead()) ShowHead(HEAD, false);
    } else {
        RemoveItem(slot);
    }
}

void CICompositePlayer::RemoveItem(u32 slot) {
    const ItemData& itemData = m_slotItemData[slot];
    if (!(itemData.flags & ITEM_FLAG_COMPOSITE)) return CICompositeBase::OnSlotRemoved(slot);
    const u32 type = CpsGetCompositeType(itemData.fileId);
    // CPS_TYPES stands for an id without a usable type and must not be looked up as one.
    const u32 component = type < CPS_TYPES ? ConstCompositeGetComponent(type) : u32{COMPONENT_NONE};
    if (component == COMPONENT_NONE)
        return LogMsg(LOG_ERROR, "CICompositePlayer::RemoveItem(): Undefined component for composite item %u.",
                      itemData.fileId);
    u32 cleared = 1u << component;
    if (component == COMPONENT_HELM || component == COMPONENT_HAIR)  // a helm may be either
        cleared = 1 << COMPONENT_HELM | 1 << COMPONENT_HAIR;
    for (u32 i = 0; i < COMPOSITE_COMPONENTS; ++i)
        if (cleared >> i & 1) m_componentItem[i].Clear();
    MarkDirty(cleared);
}

// Refused items are logged and leave the component as it was, so an earlier piece stays on.
void CICompositePlayer::SetItem(u32 id, u32 dyeColor, u32 itemFlags, u32 dye) {
    const u32 type = CpsGetCompositeType(id);
    if (type == CPS_TYPES) return LogMsg(LOG_ERROR, "Composite item %u does not exist", id);
    const CpsDataItem& item = CpsDataGetItem(id);
    if (item.GetProfession() != m_kind.profession)
        return LogMsg(LOG_ERROR, "Composite item %u is not compatible with character profession %u", id,
                      m_kind.profession);
    if (item.header & CPS_DATA_DEVELOPMENT)
        return LogMsg(LOG_ERROR,
                      "Composite::ValidateComposite(): Composite item %u marked with DEV flag used in LIVE build", id);
    const u32 component = ConstCompositeGetComponent(type);
    if (component == COMPONENT_NONE)
        return LogMsg(LOG_ERROR, "CICompositePlayer::SetItem(): Undefined component for composite item %u.", id);
    CCompositeComponent& entry = m_componentItem[component];
    // The same id means that at most the colours differ, so the geometry is not marked and the
    // pictures are not requested again.
    if (entry.GetId() != id) {
        if (entry.Set(id, m_kind.sex, m_resolution)) m_texturePending |= 1u << component;
        m_geometryDirty |= 1u << component;
    }
    if (ConstItemColorIsIdentity(dyeColor, itemFlags))
        entry.ClearColors();
    else
        entry.SetDyeFloats(CpsUnpackDye(dyeColor, itemFlags, dye));
    // The set lookups count professions from one less than the rest of the code; profession 0 is
    // skipped, as the subtraction would wrap around.
    if (m_kind.profession) {
        if (ConstCostume1FindSet(id, m_kind.profession - 1) == COSTUME_SET_WITHOUT_HEAD) ShowHead(HEAD, false);
        if (std::ranges::count(s_costumeSetsWithoutFace, ConstCostume2FindSet(id, m_kind.profession - 1)))
            ShowHead(FACE, false);
    }
    m_textureDirty |= 1u << component;
    Queue();
}

void CICompositePlayer::ResetItems() {
    for (CCompositeComponent& entry : m_componentItem)
        entry.Clear();
    MarkDirty(ALL);
}

u32 CICompositePlayer::GetItemClassFlags(u32 slot) {
    const ItemData& itemData = m_slotItemData[slot];
    if (!itemData.fileId) return 0;
    if (!(itemData.flags & ITEM_FLAG_COMPOSITE)) return CICompositeBase::GetItemClassFlags(slot);
    const u32 type = CpsGetCompositeType(itemData.fileId);
    const u32 component = type < CPS_TYPES ? ConstCompositeGetComponent(type) : u32{COMPONENT_NONE};
    if (component == COMPONENT_NONE) {
        LogMsg(LOG_ERROR, "CICompositePlayer::GetItemClassFlags(): Undefined component for composite item %u.",
               itemData.fileId);
        return 0;
    }
    // The index points into the pieces of the last Process, and NO_PIECE marks a component whose
    // item was hidden, absent or without geometry. Before the first Process the zeroed fields give
    // 0 as well.
    const u32 index = m_componentClassIndex[component];
    return index == NO_PIECE ? 0 : m_componentClassFlags[index];
}

void CICompositePlayer::GetSummary(CpsSummary* summary) const {
    *summary = {.appearance = m_appearance};
    for (const u32 slot : {CPS_SLOT_HEAD, CPS_SLOT_CHEST, CPS_SLOT_HANDS, CPS_SLOT_LEGS, CPS_SLOT_FEET}) {
        const ItemData& data = m_slotItemData[slot];
        if (!(data.flags & ITEM_FLAG_COMPOSITE) || !CpsIsItemComposite(data.fileId)) continue;
        // A dye of 0 is reported as ITEM_DYE_MATERIAL_ANY for items flagged ITEM_FLAG_NEW_COLOR;
        // without the flag the summary gets 0, whatever the item has.
        const u32 dye = data.dye ? data.dye : ITEM_DYE_MATERIAL_ANY;
        summary->items[summary->count++] = {data.fileId, data.color, data.flags & ITEM_FLAG_NEW_COLOR ? dye : 0};
    }
}

// ---- Emblems ----

void CICompositePlayer::SetEmblem(u32 teamColorId, const GuildTabard* tabard) {
    constexpr u32 BLIT_EMBLEM = 2, PARAM_TEAM_COLOR = 3;
    const std::span<const u16> emblems = CpsDataGetTypeList(CPS_TYPE_EMBLEM, m_kind.race, m_kind.profession);
    if (emblems.empty()) return LogMsg(LOG_ERROR, "Composite: no emblems found for profession %u", m_kind.profession);
    HGrTexture texture;
    ModelGetTexture(m_model, BLIT_EMBLEM, &texture, nullptr);
    if (!texture)
        return LogMsg(LOG_ERROR, "Composite: emblem texture not found in model for profession %u", m_kind.profession);
    CpsTexPaintTabard(texture, m_resolution, teamColorId, tabard);
    HandleClose(texture);
    if (teamColorId) {
        const GrColor color = ConstColorGetTeam(teamColorId);
        // The channels go in from the high one down, scaled to 0 to 1: a colour of 0xFF8000
        // becomes 1, about 0.502, and 0.
        const auto channel = [color](u32 shift) { return static_cast<f32>(color >> shift & 0xFF) / 255; };
        ModelSetParam(m_model, PARAM_TEAM_COLOR, {channel(16), channel(8), channel(0), 0});
    }
    // Must be compared before SetBase, which puts the new id in place.
    if (m_componentBase[COMPONENT_EMBLEM].GetId() != emblems[0]) m_geometryDirty |= 1 << COMPONENT_EMBLEM;
    SetBase(COMPONENT_EMBLEM, emblems[0]);
    m_textureDirty |= 1 << COMPONENT_EMBLEM;
    Queue();
}

void CICompositePlayer::ClearEmblem() {
    m_componentBase[COMPONENT_EMBLEM].Clear();
    MarkDirty(1 << COMPONENT_EMBLEM);
}

// ---- Putting it together ----

void CICompositePlayer::PollTextures() {
    for (u32 i = 0; i < COMPOSITE_COMPONENTS; ++i) {
        if (!(m_texturePending >> i & 1)) continue;
        // Both are polled before either is judged, so a base that is still waiting does not keep
        // the item from being asked.
        const bool isBasePending = m_componentBase[i].PollTextures(), isItemPending = m_componentItem[i].PollTextures();
        if (isBasePending || isItemPending) continue;
        m_texturePending &= ~(1u << i);
        // The real pictures are here now, so the component is built and painted again in place of
        // what the placeholders left.
        m_geometryDirty |= 1u << i;
        m_textureDirty |= 1u << i;
    }
}

bool CICompositePlayer::Process() {
    // Face, helm and hair are repainted together: a change of the hair alone, 0x4, becomes 0x7.
    if (m_textureDirty & HEAD) m_textureDirty |= HEAD;
    const bool rv = CICompositeBase::Process();
    ASSERT(rv);
    PollTextures();
    // Returning false while pictures are pending brings the object back in the next frame,
    // although there is nothing to build yet.
    if (!m_geometryDirty && !m_textureDirty) return !m_texturePending;

    // The indices count within the list built below, so those of the last pass no longer apply.
    std::ranges::fill(m_componentClassIndex, NO_PIECE);
    GrTextureHurryModifications(m_flags & CPS_PLAYER_HIGH_DETAIL);  // the player's own character before a crowd
    u32 files[arrsize(m_componentClassFlags)], count = 0;
    for (u32 i = 0; i < COMPOSITE_COMPONENTS; ++i) {
        const CCompositeComponent &base = m_componentBase[i], &item = m_componentItem[i];
        const bool hasBase = base.GetId() && m_showBase >> i & 1, hasItem = item.GetId() && m_showItem >> i & 1;
        bool isOverlay = false, isUnused;
        const u32 itemGeometry = hasItem ? item.GetGeometry(&isOverlay) : 0;
        const u32 baseGeometry = hasBase ? base.GetGeometry(&isUnused) : 0;
        // A piece replaces the part of the body unless it is an overlay. If component 0 gives one
        // base file and component 3 an overlay on its base, the list is base 0, base 3, item 3,
        // and the class index of component 3 is 2.
        if (baseGeometry && (!itemGeometry || isOverlay)) files[count++] = baseGeometry;
        if (itemGeometry) {
            m_componentClassIndex[i] = static_cast<u8>(count);
            files[count++] = itemGeometry;
        }
        if (!(m_textureDirty >> i & 1)) continue;
        const CpsPaintPlace place = {m_model, m_kind.profession, m_kind.sex, i, m_resolution};
        // The order matters: the piece is painted over the body's own part.
        if (hasBase) base.Blit(place);
        if (hasItem) item.Blit(place);
    }
    GrTextureHurryModifications(false);
    // The class flags are kept in the order of files, which is what the indices above refer to. An
    // empty list leaves the model's geometry as it is.
    if (count && m_geometryDirty) ModelSetGeometryFileIds(m_model, {files, count}, m_componentClassFlags);
    m_geometryDirty = m_textureDirty = 0;
    return !m_texturePending;
}

// ---- Single items ----

u32 CpsGetCompositeGeometry(u32 compositeId, const CICompositePlayer* player) {
    if (!CpsIsItemComposite(compositeId)) {
        LogMsg(LOG_ERROR, "CICompositePlayer::GetCompositeGeometry(): Composite id %u is not an item.", compositeId);
        return 0;
    }
    // A geometry shared by both sexes wins over those made for one.
    const u32 shared = CpsDataGetItem(compositeId).file[CPS_DATA_FILE_SHARED_GEOMETRY];
    const u32 fileId = shared ? shared : GetGeometryFile(compositeId, player ? player->m_kind.sex : 0);
    if (!fileId)
        LogMsg(LOG_ERROR, "CICompositePlayer::GetCompositeGeometry(): Composite id %u does not have a geometry file.",
               compositeId);
    return fileId;
}

HModel CpsPlayerCreateItemModel(const CICompositePlayer* player, u32 itemId, const Coord3f& position) {
    ASSERT(itemId);
    const ItemData& data = *ItemCliGetData(itemId);
    ASSERT(data.flags & ITEM_FLAG_COMPOSITE);
    // A composite that cannot be shown is logged and answered with a basic model, while a zero id
    // or an item that is no composite stops at the assertions above.
    const auto fallBack = [&] { return ModelCreateBasic(u"", position); };
    if (!CpsIsItemComposite(data.fileId)) {
        LogMsg(LOG_ERROR, "CICompositePlayer::CreateItemModel(): Composite id %u is not an item.", data.fileId);
        return fallBack();
    }
    const CpsDataItem& item = CpsDataGetItem(data.fileId);
    // A shared geometry is shown without a skeleton, so no painting or dyeing follows.
    if (const u32 shared = item.file[CPS_DATA_FILE_SHARED_GEOMETRY])
        return ModelCreateBasic(ConstFileName(shared), position);
    u32 sex = player ? player->m_kind.sex : 0;
    // A piece made for one sex only is shown on that one. The variable itself changes, so that
    // skeleton, geometry and textures agree.
    if (!GetGeometryFile(data.fileId, sex)) sex ^= 1;
    const u32 geometry = GetGeometryFile(data.fileId, sex);
    if (!geometry) {
        LogMsg(LOG_ERROR, "CICompositePlayer::CreateItemModel(): No geometry defined for composite id %u.",
               data.fileId);
        return fallBack();
    }
    // The field can hold up to 15, while CpsDataGetTypeList asserts a value below
    // CHAR_PROFESSIONS.
    const u32 profession = std::min(item.GetProfession(), CHAR_PROFESSIONS - 1);
    const u32 chapter = ConstCharGetProfessionChapter(profession);
    // The skeleton comes from the profession's home: chapter 2 means race 1, and chapter 0 falls
    // back to race 0.
    const u32 skeleton = GetFirstGeometry(CPS_TYPE_SKELETON, {chapter ? chapter - 1 : 0, sex, profession});
    if (!skeleton) {
        LogMsg(LOG_ERROR, "Composite: Failed to find skeleton for composite item %u", data.fileId);
        return fallBack();
    }
    const HModel model = CreateBody(skeleton, CPS_RESOLUTION_HALF, position, MODEL_CREATE_OWN_TEXTURES);
    ModelSetGeometryFileIds(model, {&geometry, 1});
    CCompositeComponent component;
    // Set comes before the dye and both before Blit, which paints into the textures that
    // CreateBody gave the model; the component itself is not needed after that.
    component.Set(data.fileId, sex, CPS_RESOLUTION_HALF);
    if (!ConstItemColorIsIdentity(data.color, data.flags))
        component.SetDyeFloats(CpsUnpackDye(data.color, data.flags, data.dye));
    component.Blit({model, profession, sex, ConstCompositeGetComponent(item.GetType()), CPS_RESOLUTION_HALF});
    return model;
}
