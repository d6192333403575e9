/*
 * Dresses the preview character to match the choices held in CrContext, shows which pieces of
 * clothing still wait for their files, and holds the page where the name is typed. The doll reacts
 * to the CR_MSG_ messages, works out what each slot concerned should show, and sends that to the
 * preview scene. An item with missing files leaves its slot bare and sets a bit in m_waitingSlots.
 * The prepare handler tries those slots again until the files are there, and the icon row is told
 * of the waiting pieces at each step.
 */
#include <algorithm>
#include <set>

#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Math.h"
#include "Download/DnApi.h"
#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Item/ItemCli.h"
#include "Game/UiMsg.h"
#include "Graphics/GrTexture.h"
#include "Pregame/Character/CrPages.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiNameCreator.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCtl.h"
#include "View/CpsApi.h"

namespace {

// ---- Files: what an item needs is asked for once, and shown when all of it is there ----

bool IsItemReady(u32 itemId) {
    // Kept between calls because a waiting slot asks again at each prepare: a file is requested
    // the first time it is found missing, and after that only its presence is checked.
    static std::set<u32> s_requested;
    // The id must already have passed ItemCliValidate, as it has in ApplySlot.
    const ItemData& data = *ItemCliGetData(itemId);
    TArray<u32> fileIds;
    if (data.flags & ITEM_FLAG_COMPOSITE)
        CpsGetManifest({&data.fileId, 1}, &fileIds);
    else if (data.fileId)
        fileIds.Add(data.fileId);
    // An item that is not composite and has no file id leaves the list empty and so counts as
    // ready.
    bool isReady = true;
    // The loop goes on after the first missing file, so that all missing files of the item are
    // requested in one call and not one after another.
    for (const u32 fileId : fileIds) {
        if (FileExistsId({}, fileId, 0)) continue;
        isReady = false;
        if (s_requested.insert(fileId).second) DownloadRequest({&fileId, 1}, DOWNLOAD_FLAG_HIGH_PRIORITY);
    }
    return isReady;
}

// ---- The pieces whose files are on the way: an icon for each, in a row behind the text ----

constexpr u32 DOWNLOADS_MSG_SET = FRAME_MSG_EX;  // value: bits of EItemEquipSlot

// The owner sends the whole set of waiting pieces, not changes to it. The row compares it with the
// former set to find which icons come, go or move.
class CDownloads : public CUiCtl {
    static constexpr i32 CHILD_TEXT = 0, CHILD_ICONS = 1;
    // Bit numbers in the value of DOWNLOADS_MSG_SET. The position in this array also gives the
    // image in IMAGES, the place in m_places and the child code, so the arrays must keep the same
    // order.
    static constexpr u32 PIECES[] = {2, 3, 4, 5, 6, 7, 8};  // not what is held
    static constexpr u32 IMAGES[] = {2, 3, 4, 5, 6, 2, 2};  // of them
    static constexpr f32 FADE_SECONDS = 0.5f, ICON = 24, GAP = 4;

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_LOADING = 684;
        const FrameId id =
            FrameCreate(m_frameId, CTLTEXT_STYLE_VCENTER, CHILD_TEXT, CtlTextProc, TextEncodeId(TEXT_LOADING));
        FrameSetOpacity(id, 0);
    }

    void Set(u32 pieces) {
        const u32 former = std::exchange(m_pieces, pieces);
        // The text fades only when the set turns from empty to filled or back. From one waiting
        // piece to two it stays as it is.
        if (!former != !pieces) FrameFade(Child(CHILD_TEXT), former ? 1 : 0, pieces ? 1 : 0, FADE_SECONDS);
        // x runs along the row and advances only for waiting pieces, which closes the gaps. With a
        // text 60 wide, pieces 2 and 3 get 64 and 92; once piece 2 is done, the target of piece 3
        // becomes 64 and its icon slides left.
        f32 x = FrameMeasure(Child(CHILD_TEXT), {}).width + GAP;
        for (u32 i = 0; i < arrsize(PIECES); ++i) {
            const bool was = former >> PIECES[i] & 1, is = pieces >> PIECES[i] & 1;
            const i32 code = CHILD_ICONS + static_cast<i32>(i);
            if (is && !was) {
                // The new icon takes the same child code, so a former one that is still fading out
                // has to go first.
                UiDestroyChild(m_frameId, code);  // it may be fading
                const CtlImageListImage image{s_images, IMAGES[i]};
                const FrameId id = FrameCreate(m_frameId, 0, code, CtlImageListProc, &image);
                FrameFade(id, 0, 1, FADE_SECONDS, FRAME_FADE_FROM_SOURCE);
                // Value and target start equal: a new icon appears at its place and does not slide
                // in.
                m_places[i] = {FADE_SECONDS, x, x};
            } else if (was && !is) {
                // The fade destroys the icon at its end. Its place is no longer changed, so it
                // fades where it stood.
                FrameFade(Child(code), 1, 0, FADE_SECONDS, FRAME_FADE_DESTROY);
            }
            if (!is) continue;
            m_places[i].target = x;
            x += ICON + GAP;
        }
    }

    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        // With nothing waiting there is nothing to slide, and the layout is not invalidated with
        // every frame.
        if (!m_pieces) return;
        for (u32 i = 0; i < arrsize(PIECES); ++i)
            if (m_pieces >> PIECES[i] & 1) MathSmoothDamp(m_places[i], update.elapsed);
        FrameInvalidateLayout(m_frameId);
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        FrameSetRect(Child(CHILD_TEXT), {}, {FrameMeasure(Child(CHILD_TEXT), {}).width, layout.size.height});
        // Goes by the children that exist, not by m_pieces, so icons that are fading out are still
        // placed.
        for (u32 i = 0; i < arrsize(PIECES); ++i)
            if (const FrameId id = Child(CHILD_ICONS + static_cast<i32>(i)))
                FrameSetRect(id, {m_places[i].value, (layout.size.height - ICON) / 2}, {ICON, ICON});
    }

    // Shared by all rows. Register has to run before a row shows its first icon, since Set creates
    // the icons from these images.
    static inline HFrameImageList s_images;
    u32 m_pieces = 0;
    TSmoothDamp<f32> m_places[arrsize(PIECES)];  // from the left

public:
    static void Register() {
        constexpr u32 FILE_PIECES = 122641;
        // 128 by 64 cut into squares of 32 gives 4 x 2 = 8 images.
        s_images = UiCutImages(FILE_PIECES, {128, 64}, {32, 32}, 8);
    }
    static void Unregister() { HandleClose(std::exchange(s_images, {})); }
    static constexpr UiHandler HANDLERS[] = {UiOn<DOWNLOADS_MSG_SET, &CDownloads::Set>(),
                                             UiOn<FRAME_MSG_UPDATE, &CDownloads::OnFrameUpdate>()};
};

// ---- Keeps the character in the scene as the player has chosen it ----

class CCrDoll : public CUiCtl {
    static constexpr i32 CHILD_DOWNLOADS = 0;

    void OnFrameCreate(FrameParam createParam) override {
        m_context = createParam.As<CrContext>();
        // Lifted as long as the doll exists; OnFrameDestroy sets the limit again, so the two calls
        // must stay paired.
        GrTextureLimitModifications(false);
        // Must exist before OnLookChanged, which reaches ApplySlot, and that sends to this child.
        FrameCreate(m_frameId, 0, CHILD_DOWNLOADS, UiCtlProc<CDownloads>, {}, u"Download");
        OnLookChanged();
        FrameSetForm(m_frameId, u"CharCreate-Doll");
    }
    void OnFrameDestroy() override { GrTextureLimitModifications(true); }
    void OnFrameShow(bool isShown) override { Tell(PREGAME_MSG_FOCUS_CREATION, isShown); }

    void OnFramePrepare(f32) override {
        // Waiting slots are polled here, as no message tells of a finished download. While the
        // game is being entered the doll is left as it is.
        if (!m_waitingSlots || IsEntering()) return;
        for (u32 slot = 0; slot < EQUIPMENT_SLOTS; ++slot)
            if (m_waitingSlots >> slot & 1) ApplySlot(slot);
    }

    void Tell(u32 msgId, FrameParam msg) const { FrameSendMsg(m_context->GetPreviewFrame(), msgId, msg); }

    static bool IsEntering() {  // the game, with the new character
        // Stays 0, thus not pending, if nobody answers the broadcast.
        u32 isPending = 0;
        FrameBroadcastMsg(UI_MSG_CHAR_CREATE_QUERY_PENDING, {}, &isPending);
        return isPending;
    }

    // Handles both the appearance and the sex message. A new hair colour only sends the word; a
    // change of sex, profession or campaign also strips the body. If both messages come for one
    // change, the second finds m_kind up to date and stops there.
    void OnLookChanged() {
        const u32 appearance = m_context->GetAppearanceWord();
        Tell(PREGAME_MSG_SET_APPEARANCE, &appearance);
        const u32 kind[] = {m_context->GetSex(), m_context->GetProfession(), m_context->GetCampaignIndex()};
        if (std::ranges::equal(kind, m_kind)) return;
        const u32 formerProfession = m_kind[1];
        std::ranges::copy(kind, m_kind);  // another body
        for (u32 slot = 0; slot < CPS_EQUIP_SLOTS; ++slot)
            Show(0, slot);
        // The clothes of another profession are on their way; those that are here don't fit it.
        if (!formerProfession || formerProfession == m_context->GetProfession()) ApplyAll();
    }

    void ApplyHelm() { ApplySlot(CR_SLOT_HEAD); }
    void ApplyAll() {
        for (u32 slot = 0; slot < EQUIPMENT_SLOTS; ++slot)
            ApplySlot(slot);
    }

    // Brings one slot of the scene in line with the context. It can be called again at any time,
    // as it derives everything from the current state and replaces the slot's waiting bit.
    void ApplySlot(u32 slot) {
        const u32 equipSlot = CrContext::SlotToEquipSlot(slot);
        // Some slots have no counterpart on the body, which SlotToEquipSlot reports as
        // ITEM_EQUIP_SLOTS. A busy slot is about to get another item, so the present one is not
        // shown.
        if (equipSlot == ITEM_EQUIP_SLOTS || m_context->IsSlotBusy(slot)) return;
        u32 itemId = m_context->GetSlotItem(slot);
        if (itemId && !ItemCliValidate(itemId)) {
            LogMsg(LOG_ERROR, "Invalid item id %u set on slot %u", itemId, equipSlot);
            itemId = 0;
        }
        // Checked before IsHidden, so a hidden helm or weapon is downloaded too and can be there
        // when the player reaches the body page.
        const bool isWaiting = itemId && !IsItemReady(itemId);
        // Clears the bit of this slot, then sets it anew if needed: with 0b101 waiting and slot 2
        // now ready, 0b001 is left.
        m_waitingSlots = (m_waitingSlots & ~(1u << slot)) | u32{isWaiting} << slot;
        // Rebuilt from all slots, because the row wants the full set, and in the numbering of the
        // equipment, which differs from that of the slots here.
        u32 pieces = 0;
        for (u32 i = 0; i < EQUIPMENT_SLOTS; ++i) {
            const u32 piece = CrContext::SlotToEquipSlot(i);
            if (m_waitingSlots >> i & 1 && piece > ITEM_EQUIP_SECONDARY_HAND)
                pieces |= 1u << piece;  // weapons: no icon
        }
        Send(CHILD_DOWNLOADS, DOWNLOADS_MSG_SET, pieces);
        Show(isWaiting || IsHidden(equipSlot) ? 0 : itemId, equipSlot);
    }

    // Weapons and the helm are seen while the player chooses their colours.
    bool IsHidden(u32 equipSlot) const {
        const bool isBody = m_context->GetState() == CREATE_STATE_BODY;
        // The helm needs both the body page and CR_FLAG_SHOW_HELM, which is why a change of flags
        // applies only the head slot again, while a change of state applies all.
        if (equipSlot == ITEM_EQUIP_HELM) return !isBody || !m_context->TestFlags(CR_FLAG_SHOW_HELM);
        return equipSlot <= ITEM_EQUIP_SECONDARY_HAND && !isBody;
    }

    void Show(u32 itemId, u32 equipSlot) const {
        // Item id 0 empties the slot.
        const PregameItem item{itemId, equipSlot};
        Tell(PREGAME_MSG_SET_ITEM, &item);
    }

    CrContext* m_context = nullptr;
    // No sex has the first value, so the first comparison in OnLookChanged fails and the body is
    // set up.
    u32 m_kind[3] = {0xFFFFFFFF};
    u32 m_waitingSlots = 0;  // bits: their files are on the way

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<CR_MSG_APPEARANCE, &CCrDoll::OnLookChanged>(), UiOn<CR_MSG_SEX, &CCrDoll::OnLookChanged>(),
        UiOn<CR_MSG_SLOT_ITEM, &CCrDoll::ApplySlot>(),      UiOn<CR_MSG_FLAGS, &CCrDoll::ApplyHelm>(),
        UiOn<CR_MSG_STATE, &CCrDoll::ApplyAll>(),           UiOn<FRAME_MSG_PREPARE, &CCrDoll::OnFramePrepare>()};
};

// ---- The name ----

class CCrName : public CUiCtl {
    enum EChild : i32 { CHILD_CAPTION = 0, CHILD_NAME = 1 };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_CAPTION = 359;
        m_context = createParam.As<CrContext>();
        AddText(CHILD_CAPTION, TEXT_CAPTION, {.textStyle = TEXT_STYLE_HEADER_1, .color = UI_COLOR_SELECTED});
        // The player can type at once, without clicking the field.
        FrameSetFocus(
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_NAME, UiNameCreatorProc, NAME_CREATOR_CHARACTER));
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 GAP = 8;
        room.FitWidth();
        room.Inset(GAP, FRAME_MARGIN_LEFT | FRAME_MARGIN_TOP);
        room.TopNarrow(CHILD_CAPTION);
        room.Gap(GAP);
        room.Top(CHILD_NAME);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_NAME || notify.notifyId != NAME_CREATOR_NOTIFY_CHANGED) return;
        UiPlaySound(CR_SOUND_CLICK);
        // The context learns only whether the name is valid; the text stays in the field until
        // CR_NAME_MSG_GET_NAME fetches it.
        m_context->SetNameValid(UiNameCreatorIsValid(notify.frameId));
    }

    bool OnMessage(u32 msgId, FrameParam msg, void* out) override {
        // The buffer and its size belong to the sender and are handed on unchanged to the field,
        // which fills it.
        if (msgId == CR_NAME_MSG_GET_NAME) Send(CHILD_NAME, NAME_CREATOR_MSG_GET_NAME, msg, out);
        if (msgId == CR_NAME_MSG_DROP_FOCUS) Send(CHILD_NAME, NAME_CREATOR_MSG_DROP_FOCUS);
        return false;
    }

    CrContext* m_context = nullptr;

public:
    static constexpr FrameMsgProc BASE = UiArtPanelProc;
};

}  // namespace

u32 CrDollProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCrDoll>(hdr, msg, out);
}

u32 CrNameProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCrName>(hdr, msg, out);
}
