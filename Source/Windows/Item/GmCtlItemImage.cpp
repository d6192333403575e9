/*
 * Draws one item cell and keeps it current as messages change its item, flags, count, hotkey or
 * size. HANDLERS leads each message to a CItemImage method, which stores the value and then has
 * the cell redrawn, measured again or given a new tooltip. While an icon's file has not arrived, a
 * CLoading child covers the cell, polls for the file and notifies its parent, which redraws. The
 * free functions at the end wrap some of the messages and draw icons and key labels into a given
 * frame.
 */
#include "Windows/Item/GmCtlItemImage.h"

#include "Base/File.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemRarityWire.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Settings/Pref.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiIcon.h"
#include "View/CpsApi.h"
#include "Windows/Item/GmItemFrame.h"
#include "Windows/Item/GmTipItem.h"

namespace {

constexpr u32 FILE_PLACEHOLDER = 197730, FILE_HOTKEYS = 143031;
constexpr GrColor WHITE = 0xFFFFFFFF;

constexpr GmItemSheet BACKGROUNDS{108152, {128, 128}, {52, 64}}, FRAMES{108154, {128, 128}, {52, 64}};
constexpr GmItemSheet DIGITS{107278, {128, 64}, {20, 20}}, BADGE{337391, {32, 32}, {32, 32}};
constexpr GmItemSheet LOADING{257172, {64, 64}, {56, 56}};
constexpr u32 CELL_MARKER = 11;  // behind the digits

// The file of an item's icon, and the flags that say what it is.
struct Look {
    u32 fileId = 0;
    u32 flags = 0;
};
// The type decides which table the id belongs to, so one number can name three different things. A
// plain item that ItemCliValidate does not know gives zeros, which read as no file and no flags.
Look GetLook(u32 id, u32 type) {
    if (type == GM_CTL_ITEM_TYPE_PVP_ITEM) return {ConstItemPvpGetItem(id).fileId, ConstItemPvpGetItem(id).flags};
    if (type == GM_CTL_ITEM_TYPE_PVP_UNLOCK) return {ConstItemPvpGetUnlock(id).fileId, ConstItemPvpGetUnlock(id).flags};
    return ItemCliValidate(id) ? Look{ItemCliGetData(id)->fileId, ItemCliGetData(id)->flags} : Look{};
}
u32 GetIconFile(u32 id, u32 type) {
    const Look look = GetLook(id, type);
    return look.flags & ITEM_FLAG_COMPOSITE ? CpsGetItemGeometry(look.fileId) : look.fileId;
}

// The first match wins: unique before uncommon, uncommon before rare. ITEM_FLAG_PVP matters only
// together with unique.
GrColor GetRarityColor(u32 itemFlags) {
    if (itemFlags & ITEM_FLAG_UNIQUE) return itemFlags & ITEM_FLAG_PVP ? 0xFFED1C24 : 0xFF00FF00;
    return itemFlags & ITEM_FLAG_UNCOMMON ? 0xFFAF78FF : itemFlags & ITEM_FLAG_RARE ? 0xFFFFD232 : WHITE;
}

// ---- Covers the icon until its file has arrived ----

class CLoading : public CUiCtl {
public:
    static constexpr u32 NOTIFY_READY = FRAME_NOTIFY_EX;

private:
    static constexpr f32 POLL_SECONDS = 0.1f, FADE_SECONDS = 0.75f;

    // Copies the item, so later changes to the parent's m_item do not reach this poll; SetItem
    // destroys this child and makes a new one instead. The mouse flags are cleared so that the
    // cover takes no input of its own.
    void OnFrameCreate(FrameParam createParam) override {
        m_item = *createParam.As<const GmCtlItem>();
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        FrameSetLayer(m_frameId, 1);
        FrameSetTimer(m_frameId, 0, POLL_SECONDS);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            GmItemAddCell(m_frameId, draw.clientRect, LOADING, 0, FRAME_BACKGROUND_LAYER);
    }
    // Sets the timer anew after each miss. Once the file is there the polling ends, and the parent
    // is told as the fade starts, so that it can redraw the real icon beneath the vanishing cover.
    void OnFrameTimer(const FrameMsgTimer&) override {
        if (!GmCtlItemIsIconReady(m_item.id, m_item.type)) return FrameSetTimer(m_frameId, 0, POLL_SECONDS);
        FrameFade(m_frameId, 1, 0, FADE_SECONDS, FRAME_FADE_DESTROY);
        FrameNotify(m_frameId, NOTIFY_READY);
    }

    GmCtlItem m_item;
};

class CItemImage : public CUiCtl {
    static constexpr i32 CHILD_LOADING = 0;
    enum ELayer : u32 { LAYER_BACKGROUND = 1, LAYER_ICON = 2, LAYER_FRAME = 4, LAYER_MARKS = 5, LAYER_COUNT = 6 };

    // Without a create parameter the cell stays empty, as m_item starts with id 0. The flags go in
    // before SetItem, because the tooltip it sets up depends on them.
    void OnFrameCreate(FrameParam createParam) override {
        const auto* create = createParam.As<const GmCtlItemImageCreate>();
        if (!create) return;
        m_flags = create->flags;
        SetItem({create->data, create->id, create->type});
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = m_size; }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_LOADING || notify.notifyId != CLoading::NOTIFY_READY) return;
        if (m_item.type == GM_CTL_ITEM_TYPE_ITEM) UiIconRelease(m_item.id);  // it was made without its file
        Redraw();
    }

    // A plain item can vanish from ItemCli while m_item still holds its id. The cell then draws as
    // empty, although GetItem goes on returning that id.
    bool HasItem() const { return m_item.id && (m_item.type != GM_CTL_ITEM_TYPE_ITEM || ItemCliValidate(m_item.id)); }
    u32 GetCount() const {
        if (m_stackCountOverride != GM_CTL_ITEM_OWN_COUNT) return m_stackCountOverride;
        return HasItem() && m_item.type == GM_CTL_ITEM_TYPE_ITEM ? ItemCliGetQuantity(m_item.id) : 0;
    }

    u32 GetItem() const { return m_item.id; }
    void SetCount(u32 count) {
        ASSERT(count <= ITEM_STACK_SIZE_MAX || count == GM_CTL_ITEM_OWN_COUNT);
        m_stackCountOverride = count;
        // The override also chooses which tooltip is used, so the picture alone is not enough.
        UpdateTip();
        Redraw();
    }
    void SetFlags(u32 flags) {
        m_flags = flags;
        PlaceTip();
        Redraw();
    }
    void SetHotkey(u32 key) {
        m_hotkey = key;
        Redraw();
    }
    void SetSize(const Size2f& size) {
        m_size = size;
        FrameInvalidateSize(m_frameId);
    }
    void SetItem(const GmCtlItem& item) {
        Redraw();
        m_item = item;
        // A PvP item without an icon file becomes an empty cell, so it neither waits for a file
        // nor shows a tooltip.
        if (item.type == GM_CTL_ITEM_TYPE_PVP_ITEM && !GetIconFile(item.id, item.type)) m_item.id = 0;
        // The old cover must go first: it polls for the former item, and a new one takes the same
        // child code.
        if (const FrameId loadingId = Child(CHILD_LOADING)) FrameDestroy(loadingId);
        // HasItem is tested first because GmCtlItemIsIconReady asserts a nonzero id.
        if (HasItem() && !GmCtlItemIsIconReady(m_item.id, m_item.type))
            FrameCreate(m_frameId, FRAME_STYLE_FILL, CHILD_LOADING, UiCtlProc<CLoading>, &m_item);
        UpdateTip();
    }

    void UpdateTip() {
        if (m_flags & (GM_CTL_ITEM_DRAGGED | GM_CTL_ITEM_NO_TIP)) return;
        if (!m_item.id) return FrameClearTip(m_frameId);
        if (m_item.type == GM_CTL_ITEM_TYPE_ITEM && m_stackCountOverride != GM_CTL_ITEM_OWN_COUNT) {
            const GmTipItemCount tip{m_item.id, m_stackCountOverride};
            FrameSetTip(m_frameId, 0, GmTipItemCountProc, &tip, sizeof tip);
        } else {
            // Indexed by EGmCtlItemType, so the order must follow that enum; GM_CTL_ITEM_TYPES
            // itself has no entry.
            constexpr FrameMsgProc PROCS[GM_CTL_ITEM_TYPES] = {GmTipItemProc, GmTipItemPvpProc, GmTipItemUnlockProc};
            ASSERT(m_item.type < GM_CTL_ITEM_TYPES);
            const GmTipItem tip{m_item.id};
            FrameSetTip(m_frameId, 0, PROCS[m_item.type], &tip, sizeof tip);
        }
        PlaceTip();
    }
    void PlaceTip() const {
        const bool isLeft = m_flags & GM_CTL_ITEM_TIP_LEFT;
        FrameSetTipPlacement(m_frameId, FRAME_TIP_TOP | (isLeft ? FRAME_TIP_LEFT : FRAME_TIP_RIGHT),
                             FRAME_TIP_BOTTOM | (isLeft ? FRAME_TIP_RIGHT : FRAME_TIP_LEFT), {});
    }

    // ---- Drawing; places count in tenths of the height more than the frame has, as the cells' margins lie there ----

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        // Place depends on this, so it is set before anything is drawn. For a frame 90 high the
        // scale is 100: the cell is then 73.4 wide and 100 high, 10 more than the frame.
        m_scale = draw.size.height * 10 / 9;
        const Rect4f cell = Place(0, 0, 0.734375f, 1);
        if (UiIsLayer(draw, LAYER_BACKGROUND)) DrawBackground(cell);
        if (UiIsLayer(draw, LAYER_FRAME)) GmItemAddCell(m_frameId, cell, FRAMES, GetFrameCell(), LAYER_FRAME);
        if (!HasItem()) return;
        if (UiIsLayer(draw, LAYER_ICON))
            GmCtlItemAddIcon(m_frameId, Place(0, 0, GM_ITEM_ICON_WIDTH, 1), GetIcon(), GetOpacity(), LAYER_ICON);
        if (UiIsLayer(draw, LAYER_MARKS)) DrawMarks();
        if (UiIsLayer(draw, LAYER_COUNT) && m_flags & GM_CTL_ITEM_COUNT) DrawCount(GetCount());
    }
    Rect4f Place(f32 left, f32 bottom, f32 right, f32 top) const {
        return {left * m_scale, bottom * m_scale, right * m_scale, top * m_scale};
    }

    void DrawBackground(const Rect4f& rect) const {
        if (m_flags & (GM_CTL_ITEM_NO_BACKGROUND | GM_CTL_ITEM_NO_BACKGROUND_2)) return;
        // Taken outranks disabled: flags 0x1004 give cell 2. Only the normal cell 0 is tinted by
        // rarity.
        const u32 cell = m_flags & GM_CTL_ITEM_TAKEN ? 2 : m_flags & GM_CTL_ITEM_DISABLED ? 3 : 0;
        const bool isTinted =
            HasItem() && !cell && m_item.type != GM_CTL_ITEM_TYPE_PVP_UNLOCK && PrefGetFlag(PREF_FLAG_SHOW_RARITY);
        GmItemAddCell(m_frameId, rect, BACKGROUNDS, cell, LAYER_BACKGROUND,
                      isTinted ? GetRarityColor(GetLook(m_item.id, m_item.type).flags) : WHITE);
    }
    // Disabled outranks dragged, which outranks highlight. The background has another order, so
    // flags 0x1004 draw background 2 with frame 3.
    u32 GetFrameCell() const {
        if (m_flags & GM_CTL_ITEM_DISABLED) return 3;
        return m_flags & GM_CTL_ITEM_DRAGGED ? 2 : m_flags & GM_CTL_ITEM_HIGHLIGHT ? 1 : 0;
    }
    u32 GetOpacity() const { return m_flags & GM_CTL_ITEM_DRAGGED ? 192 : 255; }
    // The handle passes to GmCtlItemAddIcon, which closes it, so one is fetched for each draw of
    // the icon layer.
    HGrTexture GetIcon() const {
        if (m_flags & GM_CTL_ITEM_PLACEHOLDER)
            return GrTextureCreateFromFile(ConstFileName(FILE_PLACEHOLDER),
                                           GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT);
        if (m_item.type == GM_CTL_ITEM_TYPE_PVP_ITEM) return UiIconGetPvpItem(m_item.id, m_item.data);
        return m_item.type == GM_CTL_ITEM_TYPE_PVP_UNLOCK ? UiIconGetUnlock(m_item.id) : UiIconGetItem(m_item.id);
    }
    void DrawMarks() const {
        // The badge keeps the marker away, but the key label is added with either; hotkey 0 has no
        // label cell and adds nothing.
        if (m_flags & GM_CTL_ITEM_BADGE)
            GmItemAddCell(m_frameId, Place(0.3125f, 0, 0.8125f, 0.5f), BADGE, 0, LAYER_MARKS);
        else if (m_flags & GM_CTL_ITEM_MARKER)
            GmItemAddCell(m_frameId, Place(0.4375f, 0.0625f, 0.75f, 0.375f), DIGITS, CELL_MARKER, LAYER_MARKS);
        GmCtlItemAddKeyLabel(m_frameId, Place(0.375f, 0, 0.734375f, 0.359375f), FILE_HOTKEYS, m_hotkey, LAYER_MARKS);
    }
    void DrawCount(u32 count) const {
        constexpr u32 LARGEST = 9999;
        constexpr f32 PITCH = 0.1875f, SIZE = 0.3125f, BOTTOM = 0.625f;
        if (count < 2) return;
        f32 left = 0;
        // Counts 0 and 1 have returned above, and a count over 9999 shows as 9999. For 250 the
        // cells 2, 5 and 0 start at 0, 0.1875 and 0.375; they overlap, as a cell is 0.3125 wide.
        for (const char digit : std::to_string(std::min(count, LARGEST))) {
            GmItemAddCell(m_frameId, Place(left, BOTTOM, left + SIZE, BOTTOM + SIZE), DIGITS,
                          static_cast<u32>(digit - '0'), LAYER_COUNT);
            left += PITCH;
        }
    }

    GmCtlItem m_item{.type = GM_CTL_ITEM_TYPES};
    u32 m_flags = 0;
    u32 m_hotkey = 0;
    u32 m_stackCountOverride = GM_CTL_ITEM_OWN_COUNT;
    Size2f m_size{1, 1};
    f32 m_scale = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_CTL_ITEM_MSG_GET_ITEM, &CItemImage::GetItem>(),
                                             UiOn<GM_CTL_ITEM_MSG_GET_STACK_COUNT, &CItemImage::GetCount>(),
                                             UiOn<GM_CTL_ITEM_MSG_SET_STACK_COUNT, &CItemImage::SetCount>(),
                                             UiOn<GM_CTL_ITEM_MSG_SET_FLAGS, &CItemImage::SetFlags>(),
                                             UiOn<GM_CTL_ITEM_MSG_SET_HOTKEY, &CItemImage::SetHotkey>(),
                                             UiOn<GM_CTL_ITEM_MSG_SET_ITEM, &CItemImage::SetItem>(),
                                             UiOn<GM_CTL_ITEM_MSG_SET_SIZE, &CItemImage::SetSize>()};
};

}  // namespace

u32 GmCtlItemImageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CItemImage>(hdr, msg, out);
}

// The type keeps its default, GM_CTL_ITEM_TYPE_ITEM, so a PvP item or unlock has to be sent with
// the message itself.
void GmCtlItemSetItem(FrameId frameId, u32 itemId) {
    const GmCtlItem item{.id = itemId};
    FrameSendMsg(frameId, GM_CTL_ITEM_MSG_SET_ITEM, &item);
}
u32 GmCtlItemGetItem(FrameId frameId) {
    u32 itemId = 0;
    FrameSendMsg(frameId, GM_CTL_ITEM_MSG_GET_ITEM, {}, &itemId);
    return itemId;
}
u32 GmCtlItemGetStackCount(FrameId frameId) {
    u32 count = 0;
    FrameSendMsg(frameId, GM_CTL_ITEM_MSG_GET_STACK_COUNT, {}, &count);
    return count;
}

bool GmCtlItemIsIconReady(u32 id, u32 type) {
    ASSERT(id && type < GM_CTL_ITEM_TYPES);
    const u32 fileId = GetIconFile(id, type);
    // File 0 means there is no icon, so an unknown item counts as not ready.
    return fileId && FileExistsId({}, fileId, 0);
}

// Turns a key into its cell on the label sheet. Key 0x31 is 1 above DIGIT_0, and (1 + 9) % 10
// gives cell 0; 0x30 gives cell 9, and 0x20 gives cell 10, the first function key.
u32 GmCtlItemGetKeyLabel(u32 key) {
    constexpr u32 DIGIT_0 = 0x30, NUMPAD_0 = 0x5F, FUNCTION_1 = 0x20, FUNCTION_KEYS = 12;
    // The subtraction is unsigned, so a key below the range wraps to a huge number and fails the
    // same test as one above it.
    for (const u32 zero : {DIGIT_0, NUMPAD_0})
        if (key - zero < 10) return (key - zero + 9) % 10;
    return key - FUNCTION_1 < FUNCTION_KEYS ? 10 + key - FUNCTION_1 : GM_KEY_LABEL_NONE;
}

void GmCtlItemAddKeyLabel(FrameId frameId, const Rect4f& rect, u32 fileId, u32 key, u32 layer) {
    const u32 cell = GmCtlItemGetKeyLabel(key);
    if (cell != GM_KEY_LABEL_NONE) GmItemAddCell(frameId, rect, {fileId, {128, 128}, {24, 24}}, cell, layer);
}

// Takes over the icon and closes it, so the caller must not use its handle afterwards. The part of
// the texture shown is GM_ITEM_ICON_WIDTH wide and 1 high; a rect of other proportions stretches
// the picture.
void GmCtlItemAddIcon(FrameId frameId, const Rect4f& rect, HGrTexture icon, u32 opacity, u32 layer) {
    ASSERT(icon);
    const u32 op = GR_TEXOP_BLEND;
    const HGrMaterial material = GrMaterialCreate(1, &icon, &op, &GM_ITEM_TINTED, nullptr, nullptr,
                                                  GR_MATERIAL_FLAT | GR_MATERIAL_WAIT_UNTIL_READY, 0);
    HGrModel model;
    FrameAddMaterialQuad(frameId, rect, material, {GM_ITEM_ICON_WIDTH, 1}, {}, layer, &model);
    GrModelSetOpacity(model, opacity);
    HandleClose(model);
    HandleClose(material);
    HandleClose(icon);
}
