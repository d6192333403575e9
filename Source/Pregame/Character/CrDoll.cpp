#include <algorithm>
#include <set>

#include "Base/File.h"
#include "Base/Log.h"
#include "Download/DnApi.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/CtlInstance.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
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
    static std::set<u32> s_requested;
    const ItemData& data = *ItemCliGetData(itemId);
    TArray<u32> fileIds;
    if (data.flags & ITEM_FLAG_COMPOSITE)
        CpsGetManifest({&data.fileId, 1}, &fileIds);
    else
        fileIds.Add(data.fileId);
    bool isReady = true;
    for (const u32 fileId : fileIds) {
        if (FileExistsId({}, fileId, 0)) continue;
        isReady = false;
        if (s_requested.insert(fileId).second) DownloadRequest({&fileId, 1}, DOWNLOAD_FLAG_HIGH_PRIORITY);
    }
    return isReady;
}

// ---- Keeps the character in the scene as the player has chosen it ----

class CCrDoll : public CUiCtl {
public:
    static u32 FrameProc(const FrameHdr* hdr, const void* msg, void* out);

private:
    static constexpr i32 CHILD_WAITING = 0;

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_LOADING = 684;
        m_context = createParam.As<CrContext>();
        GrTextureLimitModifications(false);
        const FrameId id = FrameCreate(m_frameId, CTLTEXT_STYLE_VCENTER, CHILD_WAITING, CtlTextProc,
                                       TextEncodeId(TEXT_LOADING), u"Download");
        FrameShow(id, false);
        for (const u32 msgId : {u32{CR_MSG_APPEARANCE}, u32{CR_MSG_SEX}, u32{CR_MSG_SLOT_ITEM}, u32{CR_MSG_FLAGS},
                                u32{CR_MSG_STATE}, u32{FRAME_MSG_PREPARE}})
            FrameSubscribeMsg(m_frameId, msgId);
        OnLookChanged();
        FrameSetForm(m_frameId, u"CharCreate-Doll");
    }
    void OnFrameDestroy() override { GrTextureLimitModifications(true); }
    void OnFrameShow(bool isShown) override { Tell(PREGAME_MSG_FOCUS_CREATION, isShown); }

    void OnFramePrepare(f32) override {
        if (!m_waitingSlots || IsEntering()) return;
        for (u32 slot = 0; slot < EQUIPMENT_SLOTS; ++slot)
            if (m_waitingSlots >> slot & 1) ApplySlot(slot);
    }

    void Tell(u32 msgId, FrameParam msg) const { FrameSendMsg(m_context->GetPreviewFrame(), msgId, msg); }

    static bool IsEntering() {  // the game, with the new character
        u32 isPending = 0;
        FrameBroadcastMsg(UI_MSG_CHAR_CREATE_QUERY_PENDING, {}, &isPending);
        return isPending;
    }

    void OnLookChanged() {
        const u32 appearance = m_context->GetAppearanceWord();
        Tell(PREGAME_MSG_SET_APPEARANCE, &appearance);
        const u32 kind[] = {m_context->GetSex(), m_context->GetProfession(), m_context->GetCampaignIndex()};
        if (std::ranges::equal(kind, m_kind)) return;
        std::ranges::copy(kind, m_kind);  // another body
        for (u32 slot = 0; slot < CPS_EQUIP_SLOTS; ++slot)
            Show(0, slot);
        ApplyAll();
    }

    void ApplyAll() {
        for (u32 slot = 0; slot < EQUIPMENT_SLOTS; ++slot)
            ApplySlot(slot);
    }

    void ApplySlot(u32 slot) {
        const u32 equipSlot = CrContext::SlotToEquipSlot(slot);
        if (equipSlot == ITEM_EQUIP_SLOTS || m_context->IsSlotBusy(slot)) return;
        u32 itemId = m_context->GetSlotItem(slot);
        if (itemId && !ItemCliValidate(itemId)) {
            LogMsg(LOG_ERROR, "Invalid item id %u set on slot %u", itemId, equipSlot);
            itemId = 0;
        }
        const bool isWaiting = itemId && !IsItemReady(itemId);
        m_waitingSlots = (m_waitingSlots & ~(1u << slot)) | u32{isWaiting} << slot;
        FrameShow(FrameGetChild(m_frameId, CHILD_WAITING), m_waitingSlots);
        Show(isWaiting || IsHidden(equipSlot) ? 0 : itemId, equipSlot);
    }

    // Weapons and the helm are seen while the player chooses their colours.
    bool IsHidden(u32 equipSlot) const {
        const bool isBody = m_context->GetState() == CREATE_STATE_BODY;
        if (equipSlot == ITEM_EQUIP_HELM) return !isBody || !m_context->TestFlags(CR_FLAG_SHOW_HELM);
        return equipSlot <= ITEM_EQUIP_SECONDARY_HAND && !isBody;
    }

    void Show(u32 itemId, u32 equipSlot) const {
        const PregameItem item{itemId, equipSlot};
        Tell(PREGAME_MSG_SET_ITEM, &item);
    }

    CrContext* m_context = nullptr;
    u32 m_kind[3] = {0xFFFFFFFF};
    u32 m_waitingSlots = 0;  // bits: their files are on the way
};

u32 CCrDoll::FrameProc(const FrameHdr* hdr, const void* msg, void* out) {
    const auto doll = [hdr] { return UiCtlPtr<CCrDoll>(hdr); };
    switch (hdr->msgId) {
        case CR_MSG_APPEARANCE:
        case CR_MSG_SEX:
            doll()->OnLookChanged();
            return 0;
        case CR_MSG_SLOT_ITEM:
            doll()->ApplySlot(FrameParam(msg).Value());
            return 0;
        case CR_MSG_FLAGS:
            doll()->ApplySlot(CR_SLOT_HEAD);
            return 0;
        case CR_MSG_STATE:
            doll()->ApplyAll();
            return 0;
    }
    return UiCtlProc<CCrDoll>(hdr, msg, out);
}

// ---- The name ----

class CCrName : public CtlInstance<CCrName> {
    enum EChild : i32 { CHILD_CAPTION = 0, CHILD_NAME = 1 };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_CAPTION = 359, STYLES = FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_PARENT_SIZE;
        m_context = createParam.As<CrContext>();
        const FrameId id = FrameCreate(m_frameId, STYLES, CHILD_CAPTION, CtlTextProc, TextEncodeId(TEXT_CAPTION));
        FrameSetTextStyle(id, TEXT_STYLE_HEADER_1);
        CtlTextSetColor(id, &UI_COLOR_SELECTED);
        FrameSetFocus(FrameCreate(m_frameId, STYLES, CHILD_NAME, UiNameCreatorProc, NAME_CREATOR_CHARACTER));
    }

    void OnBuildLayout(Ui::CLayout& layout) override {
        constexpr f32 GAP = 8;
        layout.BeginColumn(Ui::HPLACE_FILL, Ui::VPLACE_TOP, false)->SetBorder({GAP, 0, 0, GAP});
        layout.AddFrame(CHILD_CAPTION, Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true);
        layout.AddCustom(GAP, Ui::HPLACE_LEFT, Ui::VPLACE_TOP);
        layout.AddFrame(CHILD_NAME, Ui::HPLACE_FILL, Ui::VPLACE_TOP, true);
        layout.End();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_NAME && notify.notifyId == NAME_CREATOR_NOTIFY_CHANGED)
            m_context->SetNameValid(UiNameCreatorIsValid(notify.frameId));
    }

    void OnFrameMsg(const FrameHdr* hdr, const void* msg, void* out) override {
        const FrameId id = FrameGetChild(m_frameId, CHILD_NAME);
        if (hdr->msgId == CR_NAME_MSG_GET_NAME) FrameSendMsg(id, NAME_CREATOR_MSG_GET_NAME, msg, out);
        if (hdr->msgId == CR_NAME_MSG_DROP_FOCUS) FrameSendMsg(id, NAME_CREATOR_MSG_DROP_FOCUS);
    }

    CrContext* m_context = nullptr;
};

}  // namespace

u32 CrDollProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CCrDoll::FrameProc(hdr, msg, out);
}

u32 CrNameProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiArtPanelProc;
        return 0;
    }
    return CCrName::FrameProc(hdr, msg, out);
}
