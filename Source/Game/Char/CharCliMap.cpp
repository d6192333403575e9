#include "Game/Char/CharCliMap.h"

#include <algorithm>

#include "Game/Char/CharInternal.h"
#include "Game/Char/CharWire.h"
#include "Game/Mission/MsCli.h"
#include "Net/Msg/MsgChannel.h"

constexpr u32 MAX_EXPLORED_CELLS = 1024;  // on each side
constexpr u32 EXPLORED_CELL = 32;         // map units

// ---- Markers ----

static bool GetMarker(const CharMap::CMarker* known, MapMarker* marker) {
    *marker = known ? known->data : MapMarker{};
    if (known) marker->tip = CharGetTextOrNull(known->tip);
    return known;
}

bool CharCliMarkerEnum(u32* index, MapMarker* marker) {
    const auto& markers = CharGetState().map.markers;
    return GetMarker(*index < markers.size() ? &markers[(*index)++] : nullptr, marker);
}

static auto FindMarker(u32 markerId) {
    auto& markers = CharGetState().map.markers;
    return std::find_if(markers.begin(), markers.end(), [&](auto& marker) { return marker.data.marker == markerId; });
}

bool CharCliMarkerGet(u32 markerId, MapMarker* marker) {
    const auto known = FindMarker(markerId);
    return GetMarker(known != CharGetState().map.markers.end() ? &*known : nullptr, marker);
}

// ---- Exploration and progress ----

const Coord2u* CharCliGetMapDims() {
    return &CharGetState().map.dims;
}

const TArray<u32>* CharCliGetMapBits() {
    return &CharGetState().map.explored;
}

const CBitArray* CharCliGetMissionPrimaryBits() {
    return &CharGetState().map.primary;
}

const CBitArray* CharCliGetMissionCompleteBits() {
    return &CharGetState().map.complete;
}

const CBitArray* CharCliGetMissionPrimaryBitsAlt() {
    return &CharGetState().map.primaryAlt;
}

const CBitArray* CharCliGetMissionCompleteBitsAlt() {
    return &CharGetState().map.completeAlt;
}

const CBitArray* CharCliGetMissionExtraBits() {
    return &CharGetState().map.extra;
}

u32 CharCliGetMissionCompletion(u32 mapId) {
    const CharMap& map = CharGetState().map;
    return map.primary.IsSet(mapId) | map.complete.IsSet(mapId) << 1;
}

u32 CharCliGetMissionCompletionAlt(u32 mapId) {
    const CharMap& map = CharGetState().map;
    return map.primaryAlt.IsSet(mapId) | map.completeAlt.IsSet(mapId) << 1;
}

const CBitArray* CharCliGetUnlockedMaps() {
    return &CharGetState().map.unlocked;
}

const CBitArray* CharCliGetQuestBits() {
    return &CharGetState().map.quests;
}

// ---- What the server says ----

static void OnMarker(const CharMsgMarker& msg) {
    auto marker = FindMarker(msg.marker);
    auto& markers = CharGetState().map.markers;
    if (marker == markers.end()) marker = markers.insert(marker, CharMap::CMarker{});
    marker->tip = msg.tip;
    marker->data = {.marker = msg.marker,
                    .x = msg.point[0],
                    .y = msg.point[1],
                    .plane = msg.plane,
                    .word = 0,
                    .colorId = msg.colorId,
                    .flags = msg.flags,
                    .iconFileId = msg.iconFileId,
                    .tip = nullptr};
    FrameBroadcastMsg(UI_MSG_MAP_MARKER_CHANGED, msg.marker);
}

static void OnMarkerGone(const CharMsgMarkerGone& msg) {
    const auto marker = FindMarker(msg.marker);
    if (marker == CharGetState().map.markers.end()) return;
    CharGetState().map.markers.erase(marker);
    FrameBroadcastMsg(UI_MSG_MAP_MARKER_CHANGED, msg.marker);
}

// The windows look up any point of the world.
static bool CoversTheWorld(u32 width, u32 height) {
    const u32 world = MissionCliGetMapWorld();
    if (!width || world >= WORLDS) return true;
    const Rect4i& rect = ConstWorldGetData(world).rect;
    return width * EXPLORED_CELL >= static_cast<u32>(rect.right) &&
           height * EXPLORED_CELL >= static_cast<u32>(rect.bottom);
}

static void OnExplored(const CharMsgExplored& msg) {
    CharMap& map = CharGetState().map;
    const bool isGrid = msg.width % 32 == 0 && msg.width <= MAX_EXPLORED_CELLS && msg.height <= MAX_EXPLORED_CELLS;
    const u32 words = isGrid ? msg.width / 32 * msg.height : 0;
    if (!isGrid || !CoversTheWorld(msg.width, msg.height) || u64{msg.firstWord} + msg.wordCount > words) {
        return (void)CharRefuse("width of the explored map", msg.width);
    }
    if (map.dims != Coord2u{msg.width, msg.height}) map.explored.Clear();
    map.dims = {msg.width, msg.height};
    map.explored.SetCountZeroed(words);
    std::copy(msg.words, msg.words + msg.wordCount, map.explored.begin() + msg.firstWord);
    FrameBroadcastMsg(UI_MSG_MAP_EXPLORED);
}

static void SetBits(CBitArray& bits, const u32* words, u32 count) {
    bits.SetBytes({reinterpret_cast<const u8*>(words), count * sizeof(u32)});
}

static void OnMapBits(const CharMsgMapBits& msg) {
    CharMap& map = CharGetState().map;
    SetBits(map.primary, msg.primary, msg.primaryCount);
    SetBits(map.complete, msg.complete, msg.completeCount);
    SetBits(map.primaryAlt, msg.primaryAlt, msg.primaryAltCount);
    SetBits(map.completeAlt, msg.completeAlt, msg.completeAltCount);
    SetBits(map.extra, msg.extra, msg.extraCount);
    SetBits(map.unlocked, msg.unlocked, msg.unlockedCount);
}

static void OnQuestBits(const CharMsgQuestBits& msg) {
    SetBits(CharGetState().map.quests, msg.quests, msg.questCount);
}

// ---- Drawing on the compass ----

static void OnStroke(const CharMsgStroke& message) {
    ASSERT(message.knotCount <= CHAR_MAX_DRAW_MINIMAP_KNOT_COUNT);  // its field allows no more
    Coord2i knots[CHAR_MAX_DRAW_MINIMAP_KNOT_COUNT];
    for (u32 i = 0; i < message.knotCount; ++i) {
        knots[i] = {static_cast<i16>(message.knots[i]), static_cast<i16>(message.knots[i] >> 16)};
    }
    const UiMsgCompassStroke stroke{message.sender, message.stroke, message.knotCount, knots};
    FrameBroadcastMsg(UI_MSG_COMPASS_STROKE, &stroke);
}

static void OnPing(const CharMsgPing& msg) {
    const UiMsgCompassPing ping{{msg.x, msg.y}, msg.color};
    FrameBroadcastMsg(UI_MSG_COMPASS_PING, &ping);
}

static const CMsgModule s_messages(MSG_CHANNEL_GAME, {},
                                   {MsgReceive<OnMarker>(), MsgReceive<OnMarkerGone>(), MsgReceive<OnExplored>(),
                                    MsgReceive<OnMapBits>(), MsgReceive<OnQuestBits>(), MsgReceive<OnStroke>(),
                                    MsgReceive<OnPing>()});
