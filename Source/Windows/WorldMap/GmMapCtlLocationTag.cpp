/*
 * Shows a place on the world map as a stack of images with a name below, and keeps both in step
 * with hovering, distance, quests, party mode and alliance. CMapLocationLabel is the outer frame:
 * it makes the name and a CMapLocationTag, hands the compact state down and passes clicks up. The
 * tag asks MapLocationChooseImages for image tokens, compares them with those it shows, and renews
 * the children that differ. The image lists are static, shared by the tags, made on first use and
 * released in Unregister.
 */
#include "Windows/WorldMap/GmMapCtlLocationTag.h"

#include "Base/Time.h"
#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Party/PartyCli.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Text/ConstFile.h"
#include "Text/ConstGuild.h"
#include "Text/ConstMapIcons.h"
#include "Text/TextApi.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Core/GmApi.h"
#include "Windows/WorldMap/GmMapLocationImages.h"
#include "Windows/WorldMap/GmMapModels.h"

namespace {

constexpr u32 SIZES_PARENT = UI_STYLE_IN_LAYOUT;
constexpr u32 LIST_FACTION = 14;

// Size, margins and anchor of a token's image. The emblem and the plain square belong to no image
// list and have fixed layouts here; the faction background uses the layout of its list. The
// references point to static or shared tables, so they stay valid after the call.
const MapIconLayout& GetLayout(const ImageToken& token) {
    static constexpr MapIconLayout EMBLEM{{}, {24, 24}, 1, {}, {12, 12}}, SQUARE{{}, {64, 64}, 1, {}, {32, 32}};
    switch (token.imageTokenType) {
        case IMAGE_TOKEN_TYPE_CHAPTER2_FACTION_FILL_BACKGROUND:
            return ConstMapIconGetLists()[LIST_FACTION].layout;
        case IMAGE_TOKEN_TYPE_CHAPTER2_FACTION_FILL_EMBLEM:
            return EMBLEM;
        case IMAGE_TOKEN_TYPE_SOLID_COLOR:
            return SQUARE;
        // Naming this case instead of writing a default lets the compiler warn when a new token
        // type is not handled.
        case IMAGE_TOKEN_TYPE_IMAGE_LIST:
            break;
    }
    // Checked here because imageListIndex is about to index the table; the other token types have
    // returned before and do not use it.
    ASSERT(token.imageListIndex < LOCATION_IMAGE_LISTS);
    return ConstMapIconGetLists()[token.imageListIndex].layout;
}

Size2f GetImageSize(const ImageToken& token) {
    const auto [width, height] = MapToFloat(GetLayout(token).image);
    return {width, height};
}

// ---- The picture: a stack of images, which are its children ----

class CMapLocationTag : public CUiCtl {
public:
    static void Register() {}  // the image lists are made when they are needed
    // Assigning empty handles gives the lists up. Without this the static array would hold them
    // until the program exits.
    static void Unregister() {
        for (auto& list : sm_locationImageLists)
            list = {};
    }

private:
    // The image at index i of the stack is the child with this code plus i.
    static constexpr i32 CHILD_IMAGE_FIRST = 0x1000000;
    static constexpr f32 PULSE_LOW = 0.2f, PULSE_HIGH = 0.5f;  // opacities
    // A full pulse lasts 0.2 + 1.1 = 1.3 seconds.
    static constexpr f32 RISE_SECONDS = 0.2f, FALL_SECONDS = 1.1f;
    enum ETimer : u32 { TIMER_RISE, TIMER_FALL };

    static HFrameImageList GetList(u32 index);

    void OnFrameCreate(FrameParam createParam) override;
    void OnFrameLayout(const FrameMsgLayout& layout) override;
    // The frame's size follows from its images, which is why UpdateImages has to ask for a new
    // arrangement when that size changes.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = GetSize(); }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override;
    // The argument is not needed, since UpdateImages asks the frame itself whether it is hovered.
    void OnFrameMouseHover(bool) override { UpdateImages(); }
    void OnFrameTimer(const FrameMsgTimer& timer) override;

    void HitTest(const FrameMsgHitTest& test) const {  // the pictures are round: beside them is land
        // Moves the point into a square from -1 to 1 and tests it against the circle inside. In a
        // frame of 100 by 100, {75, 50} becomes {0.5, 0} and hits, while {95, 95} becomes {0.9,
        // 0.9} with a sum of squares of 1.62 and misses. For a hit the element is left as it came.
        const f32 x = 2 * test.point.x / test.size.width - 1, y = 2 * test.point.y / test.size.height - 1;
        if (!IsSolid() || x * x + y * y > 1) *test.element = FRAME_ELEMENT_NONE;
    }
    void SetCompact(bool isCompact) {
        if (std::exchange(m_isCompact, isCompact) != isCompact) UpdateImages();
    }
    void OnAlliance() {
        // The tint of the faction is not part of a token, so the comparison in UpdateImages could
        // find nothing changed. Hence all images are renewed, but only for missions with a faction
        // threshold.
        if (ConstMissionGetData(m_mission).factionThreshold) UpdateImages(true);
    }
    void Refresh() { UpdateImages(); }

    FrameId GetImage(u32 index) const { return Child(CHILD_IMAGE_FIRST + static_cast<i32>(index)); }
    Size2f GetSize() const;
    bool IsSolid() const;
    bool Pulses() const { return std::ranges::any_of(m_currentImages, &ImageToken::pulses); }
    MapMaterial CreateEmblem(bool isHovered) const;
    MapMaterial CreateMaterial(const ImageToken& token, Size2f* texSize, Coord2f* texOrigin) const;
    void SetImage(u32 index);
    void UpdateImages(bool renewsAll = false);

    // One handle for each image list, shared by all tags; GetList fills it.
    static inline TUiHandle<HFrameImageList> sm_locationImageLists[LOCATION_IMAGE_LISTS];

    // MISSIONS stands for none until the frame is created.
    u32 m_mission = MISSIONS;
    // What the children show now, index for index. Size, layout and pulsing are all worked out
    // from it.
    std::vector<ImageToken> m_currentImages;
    bool m_isCompact = false;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<FRAME_MSG_HIT_TEST, &CMapLocationTag::HitTest>(),
        UiOn<MAP_LOCATION_MSG_SET_COMPACT, &CMapLocationTag::SetCompact>(),
        UiOn<UI_MSG_ALLIANCE_CHANGED, &CMapLocationTag::OnAlliance>(),
        UiOn<UI_MSG_PARTY_MODE_CHANGED, &CMapLocationTag::Refresh>(),
        UiOn<UI_MSG_QUEST_REMOVED, &CMapLocationTag::Refresh>(),
        UiOn<UI_MSG_QUEST_COMPLETE_MISSION_MEDAL, &CMapLocationTag::Refresh>(),
        UiOn<UI_MSG_QUEST_COMPLETE_MISSION_NON_MEDAL, &CMapLocationTag::Refresh>()};
};

// Makes the list on the first call and returns the same one afterwards. The index is not checked
// here, so it must be below LOCATION_IMAGE_LISTS.
HFrameImageList CMapLocationTag::GetList(u32 index) {
    const MapIconList& list = ConstMapIconGetLists()[index];
    if (!sm_locationImageLists[index])
        sm_locationImageLists[index] = FrameImageListCreateFromArt(
            list.format, list.isLight ? GR_TEXOP_ADD_ALPHA : GR_TEXOP_BLEND, MAP_TEX_FADING, list.layout.image,
            list.GetArtSize(), ConstFileName(list.fileId), list.GetImageCount());
    return sm_locationImageLists[index];
}

void CMapLocationTag::OnFrameCreate(FrameParam createParam) {
    constexpr u32 FILE_CURSOR = 36880;
    m_mission = createParam.Value();
    if (MapGetMissionDisplayFlags(m_mission) & MAP_DISPLAY_CLICKABLE)
        FrameSetCursor(m_frameId, ConstFileName(FILE_CURSOR), {});
    // There are no earlier images at this point, so this creates a child for every chosen token.
    UpdateImages();
    FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
}

// Puts the anchor of each image on the middle of the frame, so images of different sizes stay
// aligned. An anchor of {32, 32} in a frame of 100 by 100 gives a top left corner of {18, 18}.
void CMapLocationTag::OnFrameLayout(const FrameMsgLayout& layout) {
    const Coord2f middle{layout.size.width / 2, layout.size.height / 2};
    for (u32 i = 0; i < m_currentImages.size(); ++i)
        FrameSetRect(GetImage(i), middle - MapToFloat(GetLayout(m_currentImages[i]).anchor),
                     GetImageSize(m_currentImages[i]));
}

// Takes the greatest width and the greatest height separately: images of 64 by 40 and 50 by 60,
// margins taken off, need a frame of 64 by 60. With its margins an image may reach beyond the
// frame.
Size2f CMapLocationTag::GetSize() const {
    Size2f size;
    for (const ImageToken& token : m_currentImages) {
        const Coord2f own = MapToFloat(GetLayout(token).image) - MapToFloat(GetLayout(token).margins);
        size = {std::max(size.width, own.x), std::max(size.height, own.y)};
    }
    return size;
}

// Whether the picture takes the mouse. Explorable areas never do; when compact, only ports and
// missions that stand for a successor still do.
bool CMapLocationTag::IsSolid() const {
    if (GmMissionGetMarkerType(m_mission) == MISSION_CATEGORY_EXPLORABLE) return false;
    return !m_isCompact || ConstMissionGetData(m_mission).flags & (MISSION_PORT | MISSION_STANDS_FOR_SUCCESSOR);
}

void CMapLocationTag::OnFrameMouseDown(const FrameMsgMouse& mouse) {
    if (mouse.button == 0)
        FrameNotify(m_frameId, UiIsDoubleClick(mouse) ? MAP_LOCATION_NOTIFY_DOUBLE_CLICK : MAP_LOCATION_NOTIFY_CLICK);
}

// The two timers keep each other going: TIMER_RISE fades from 0.2 to 0.5 within 0.2 seconds and
// sets TIMER_FALL for the moment that ends, which fades back within 1.1 seconds and sets
// TIMER_RISE again. Images without a pulse are left alone.
void CMapLocationTag::OnFrameTimer(const FrameMsgTimer& timer) {
    const bool rises = timer.code == TIMER_RISE;
    const f32 seconds = rises ? RISE_SECONDS : FALL_SECONDS;
    for (u32 i = 0; i < m_currentImages.size(); ++i)
        if (m_currentImages[i].pulses)
            FrameFade(GetImage(i), rises ? PULSE_LOW : PULSE_HIGH, rises ? PULSE_HIGH : PULSE_LOW, seconds);
    FrameSetTimer(m_frameId, rises ? TIMER_FALL : TIMER_RISE, seconds);
}

// Returns an empty material when no guild holds the outpost. The texture is loaded with
// modification enabled because its top level is removed, it is unpacked and its color is adjusted
// before use.
MapMaterial CMapLocationTag::CreateEmblem(bool isHovered) const {
    const GuildOutpostHolder* const holder = GuildCliGetOutpostHolder(m_mission);
    if (!holder) return {};
    const MapTexture emblem = UiLoadTexture(ConstGuildGetEmblemFileId(holder->emblem),
                                            GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_ENABLE_MODIFICATION);
    GrTextureRemoveLevel(emblem, 0);
    GrTextureUnpack(emblem, false);
    GrTextureAdjustColor(emblem, isHovered ? 0.9f : 0.7f, 1, 0, 0, 1);
    // The transform flag goes with the quarter turn that SetImage sets for emblems.
    return UiCreateMaterial(emblem, {GR_TEXOP_BLEND, MAP_TEX_FADING | GR_TEXFLAG_TRANSFORM});
}

MapMaterial CMapLocationTag::CreateMaterial(const ImageToken& token, Size2f* texSize, Coord2f* texOrigin) const {
    constexpr GrColor MISSING_ART = 0xFFB000B0, MISSING_ART_HOVERED = 0xFFFF00FF;
    switch (token.imageTokenType) {
        case IMAGE_TOKEN_TYPE_CHAPTER2_FACTION_FILL_BACKGROUND: {
            // Taken from the list as a texture and not as a finished material, because it has to
            // be tinted in the color of the faction first.
            const MapTexture shield =
                FrameImageListExtractImage(GetList(LIST_FACTION), token.imageIndex, texSize, texOrigin);
            MapTintTexture(shield, MapFactionColor(MapGetLocationFaction(m_mission)));
            return UiCreateMaterial(shield, {GR_TEXOP_BLEND, MAP_TEX_FADING});
        }
        case IMAGE_TOKEN_TYPE_CHAPTER2_FACTION_FILL_EMBLEM:
            // For this type, as for the solid color, imageIndex is no index: it tells whether the
            // place is hovered.
            return CreateEmblem(token.imageIndex);
        case IMAGE_TOKEN_TYPE_SOLID_COLOR:
            return GrBuildColorMaterial(token.imageIndex ? MISSING_ART_HOVERED : MISSING_ART, GR_MATERIAL_FLAT, 0);
        case IMAGE_TOKEN_TYPE_IMAGE_LIST:
            break;
    }
    return FrameImageListGetImage(GetList(token.imageListIndex), token.imageIndex, texSize, texOrigin);
}

// Reuses the child at this index or creates it, so one child may show tokens of different types in
// its life. Everything that depends on the type is therefore set anew each time.
void CMapLocationTag::SetImage(u32 index) {
    constexpr CtlImgTexTransform QUARTER_TURN{0, {0, -1, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0}};
    FrameId imageId = GetImage(index);
    if (!imageId) {
        imageId = FrameCreate(m_frameId, SIZES_PARENT, CHILD_IMAGE_FIRST + static_cast<i32>(index), CtlImgProc);
        FrameSetLayer(imageId, static_cast<i32>(index));
    }
    const ImageToken& token = m_currentImages[index];
    // These values stay for the emblem and the solid color, whose materials are made without them.
    Size2f texSize{1, 1};
    Coord2f texOrigin;
    const MapMaterial material = CreateMaterial(token, &texSize, &texOrigin);
    CtlImgSetImage(imageId, material, GetImageSize(token), texSize, texOrigin);
    const bool isTurned = token.imageTokenType == IMAGE_TOKEN_TYPE_CHAPTER2_FACTION_FILL_EMBLEM;
    // The flag serves as the length, 0 or 1. The empty range is passed too, since the child may
    // have shown a turned emblem before.
    CtlImgSetTexTransforms(imageId, {&QUARTER_TURN, isTurned});
    if (token.pulses)
        FrameSetOpacity(imageId, PULSE_LOW);
    else
        FrameFade(imageId, 1, 1, 0, FRAME_FADE_FROM_SOURCE);  // which ends a pulse
}

void CMapLocationTag::UpdateImages(bool renewsAll) {
    // Both values come from m_currentImages, so they must be read before the exchange below.
    const bool pulsed = Pulses();
    const Size2f size = GetSize();
    const std::vector<ImageToken> before = std::exchange(
        m_currentImages, MapLocationChooseImages(MapLocation::Of(m_mission), m_isCompact, FrameIsHovered(m_frameId)));
    // Runs over the longer of both stacks. From three images to two, the first two are compared
    // and the third child is destroyed; from two to three, the third is created.
    for (u32 i = 0; i < std::max(before.size(), m_currentImages.size()); ++i) {
        if (i >= m_currentImages.size())
            FrameDestroy(GetImage(i));
        else if (renewsAll || i >= before.size() || before[i] != m_currentImages[i])
            SetImage(i);
    }
    // Timers change only when pulsing as a whole begins or ends, so a pulse under way is not
    // restarted by another image changing.
    if (pulsed && !Pulses()) {
        FrameKillTimer(m_frameId, TIMER_RISE);
        FrameKillTimer(m_frameId, TIMER_FALL);
    } else if (!pulsed && Pulses()) {
        FrameSetTimer(m_frameId, TIMER_RISE,
                      RandFloat() * (RISE_SECONDS + FALL_SECONDS));  // out of step with the others
    }
    if (size != GetSize()) Rearrange();
}

// ---- The picture with its name ----

class CMapLocationLabel : public CUiCtl {
    enum EChild : i32 { CHILD_TAG, CHILD_NAME };

    void OnFrameCreate(FrameParam createParam) override;
    void Arrange(CUiRoom& room) override;
    void OnFrameNotify(const FrameMsgNotify& notify) override;

    const char16_t* GetName() const { return TextEncodeId(ConstMissionGetData(m_mission).name); }
    void SetCompact(u32 isCompact);
    void BuildTag() const;
    void ColorName() const;

    u32 m_mission = MISSIONS;
    // Kept here as well, because BuildTag may create the tag later and has to tell it the present
    // state.
    bool m_isCompact = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<MAP_LOCATION_MSG_SET_COMPACT, &CMapLocationLabel::SetCompact>(),
                                             UiOn<UI_MSG_PARTY_MODE_CHANGED, &CMapLocationLabel::BuildTag>(),
                                             UiOn<UI_MSG_QUEST_ACTIVE_SET, &CMapLocationLabel::ColorName>(),
                                             UiOn<UI_MSG_QUEST_ACTIVE_CLEARED, &CMapLocationLabel::ColorName>()};
};

void CMapLocationLabel::OnFrameCreate(FrameParam createParam) {
    constexpr i32 STYLE_PLACE = 8, STYLE_LAND = 7;
    m_mission = createParam.Value();
    // The mission is used for table lookups from here on, so it must be in range.
    ASSERT(m_mission < MISSIONS);
    FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    if (const u32 display = MapGetMissionDisplayFlags(m_mission); display & MAP_DISPLAY_MARKER) {
        const FrameId nameId = FrameCreate(m_frameId, SIZES_PARENT, CHILD_NAME, CtlTextProc, GetName());
        FrameSetLayer(nameId, 1);
        FrameSetTextStyle(nameId, display & MAP_DISPLAY_PLACE ? STYLE_PLACE : STYLE_LAND);
        CtlTextSetFlags(nameId, GR_TEXT_OUTLINE);
    }
    BuildTag();
    ColorName();
}

// Runs at creation and whenever the party mode changes. The tag exists for places, and for
// explorable areas with counted objectives while a party mode is set. One that exists and is still
// wanted stays untouched.
void CMapLocationLabel::BuildTag() const {
    const MissionRow& row = ConstMissionGetData(m_mission);
    const u32 display = MapGetMissionDisplayFlags(m_mission);
    const bool canBeCleared =
        row.category == MISSION_CATEGORY_EXPLORABLE && row.flags & MISSION_COUNTS_OBJECTIVES && PartyCliGetMode();
    const FrameId oldId = Child(CHILD_TAG);
    if (!(display & MAP_DISPLAY_PLACE) && !canBeCleared) {
        if (oldId) FrameDestroy(oldId);
    } else if (!oldId) {
        const FrameId tagId = FrameCreate(m_frameId, SIZES_PARENT, CHILD_TAG, UiCtlProc<CMapLocationTag>, m_mission);
        FrameSendMsg(tagId, MAP_LOCATION_MSG_SET_COMPACT, m_isCompact);
        // A place without a marker gets no name frame, so its name appears as a tip instead.
        if (display & MAP_DISPLAY_PLACE && !(display & MAP_DISPLAY_MARKER)) UiTipSetText(tagId, GetName());
    }
}

// Mission 17 is also colored when the active quest leads to 837, but not the other way round: 837
// is colored only for 837 itself. A color of 0 takes the quest color off again.
void CMapLocationLabel::ColorName() const {
    constexpr GrColor OF_QUEST = 0xFF00FF00;
    constexpr u32 MISSION_WITH_TWIN = 17, ITS_TWIN = 837;
    const u32 questMap = GmMapGetActiveQuestMap();
    const GrColor color =
        questMap == m_mission || (m_mission == MISSION_WITH_TWIN && questMap == ITS_TWIN) ? OF_QUEST : 0;
    if (const FrameId nameId = Child(CHILD_NAME)) CtlTextSetColor(nameId, &color);
}

void CMapLocationLabel::Arrange(CUiRoom& room) {
    // Measured even while the name is hidden, so the picture keeps its place when the compact
    // state changes.
    const f32 nameHeight = Child(CHILD_NAME) ? FrameMeasure(Child(CHILD_NAME), {}).height : 0;
    room.FitWidth();
    // With a name 12 high and a picture 40 high, the column is 12 + 40 + 12 = 64, and the
    // picture's middle lies at 12 + 20 = 32, half of it. When the name is hidden, the inset below
    // takes up its height at the bottom.
    if (Child(CHILD_TAG)) room.Gap(nameHeight);  // the picture stands in the middle
    if (!IsShown(CHILD_NAME)) room.Inset(nameHeight, FRAME_MARGIN_BOTTOM);
    room.BottomMiddle(CHILD_NAME);
    room.BottomMiddle(CHILD_TAG);
}

void CMapLocationLabel::OnFrameNotify(const FrameMsgNotify& notify) {
    // Lower notification ids are the frame system's own and are not passed on.
    if (notify.childCode == CHILD_TAG && notify.notifyId >= MAP_LOCATION_NOTIFY_CLICK)
        FrameNotify(m_frameId, notify.notifyId);
}

void CMapLocationLabel::SetCompact(u32 isCompact) {
    m_isCompact = isCompact;
    Show(CHILD_NAME, !isCompact);
    Send(CHILD_TAG, MAP_LOCATION_MSG_SET_COMPACT, isCompact);
}

}  // namespace

u32 MapLocationLabelProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CMapLocationLabel>(hdr, msg, out);
}
