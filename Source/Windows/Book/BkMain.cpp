#include "Windows/Book/BkMain.h"

#include "Base/Log.h"
#include "Base/Math.h"
#include "Game/Char/CharCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Item/ItemInventory.h"
#include "Game/UiMsg.h"
#include "Settings/Pref.h"
#include "Text/ConstKey.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "View/AvApi.h"
#include "Windows/Book/BkInternal.h"
#include "Windows/Core/GmViewWindows.h"

namespace {

constexpr FrameMsgProc s_bookProc[] = {BkBookProc, BkCipherProc, BkCollectionProc, BkScrollProc};
static_assert(arrsize(s_bookProc) == BOOK_TYPES);

void PlaySoundAtReader(u32 soundFileId) {
    constexpr u32 FLAGS = 4;
    if (const u32 agentId = CharCliAgentGetControlled(); agentId && soundFileId)
        AvCharPlaySound(agentId, ConstFileName(soundFileId), FLAGS);
}

class CMain : public CUiCtl {
    static constexpr i32 CHILD_BOOK = 0;

    void OnFrameCreate(FrameParam) override {
        BkContextCreate();
        SetCloseKeys();
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    }
    void OnFrameDestroy() override {
        BkArtRelease();
        BkContextDestroy();
    }

    void OnFrameKeyDown(const FrameMsgKey& key) override {
        if (key.key == KEY_ESCAPE || key.key == CONST_KEY_CLOSE) FrameClose(m_frameId);
    }

    void OnOpen(const UiMsgBookOpen& open) { BkMainOpen(open.itemId, true, open.soundFileId); }
    void OnClose(const u32& soundFileId) const {
        PlaySoundAtReader(soundFileId);
        FrameClose(m_frameId);
    }
    void Refresh() const { Tell(BK_MSG_REFRESH); }
    void OnItemRemoved(const UiMsgItemPlace& place) const {
        if (place.itemId == BkContextGet().itemId)
            FrameClose(m_frameId);
        else
            Refresh();
    }
    void OnItemChanged(const u32& itemId) {
        if (itemId == BkContextGet().itemId) BkMainOpen(itemId, false, 0);
    }
    void OnPref(const UiMsgPref& changed) const {
        if (changed.pref == PREF_FLAG_ESCAPE_KEEPS_WINDOWS) SetCloseKeys();
    }
    void SetCloseKeys() const { UiCtlDlgSetCloseKeys(m_frameId, true, true); }

    // What the server says of a book may be nonsense. Then there is nothing to read.
    void BkMainOpen(u32 itemId, bool toggle, u32 soundFileId) {
        BkContext& context = BkContextGet();
        const u32 book = ItemCliValidate(itemId) ? ItemCliGetBook(itemId) : ITEM_BOOKS;
        const u32 bookType = book < ITEM_BOOKS ? ConstItemGetBook(book).bookType : u32{BOOK_TYPES};
        if (bookType >= BOOK_TYPES) {
            LogMsg(LOG_ERROR, "Item %u is no book that can be read", itemId);
            return FrameClose(m_frameId);
        }
        if (toggle && itemId == context.itemId) return FrameClose(m_frameId);
        PlaySoundAtReader(soundFileId);

        const ItemBookRow& row = ConstItemGetBook(book);
        const u32 pages = static_cast<u32>(row.pages.size());
        context = {itemId,
                   book,
                   {row.flags, row.coverFileId, row.coverText, bookType, pages + 1,
                    ItemCliGetBookPageMask(itemId) & MathBitMaskCreate(pages)}};

        const FrameMsgProc proc = s_bookProc[bookType];
        const FrameId oldId = Child(CHILD_BOOK);
        if (!oldId || !FrameHasClass(oldId, proc)) {
            UiDestroyChild(m_frameId, CHILD_BOOK);
            FrameCreate(m_frameId, FRAME_STYLE_PARENT_SIZE, CHILD_BOOK, proc);
            toggle = true;
        }
        Tell(toggle ? BK_MSG_OPENED : BK_MSG_CHANGED);
    }

    void Tell(u32 msgId) const {
        if (const FrameId bookId = Child(CHILD_BOOK)) FrameSendMsg(bookId, msgId);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const BkContext& context = BkContextGet();
        const u32 pageIndex = notify.param.Value();
        switch (notify.notifyId) {
            case BK_NOTIFY_CLOSE:
                return FrameClose(m_frameId);
            case BK_NOTIFY_ACTION:
                return ItemCliBookAction(context.itemId);
            case BK_NOTIFY_REMOVE_PAGE:
                CheckPage(pageIndex);
                return ItemCliBookRemovePage(context.itemId, pageIndex - 1, -1, ITEM_CELL_ANY);
            case BK_NOTIFY_ADD_PAGE:
                CheckPage(pageIndex);
                if (const u32 pageItem = BkUtilFindPageItem(pageIndex))
                    ItemCliBookAddPage(context.itemId, pageItem, pageIndex - 1);
        }
    }
    static void CheckPage(u32 pageIndex) {
        ASSERT(pageIndex != PAGE_INDEX_TOC);
        ASSERT(pageIndex < BkContextGet().bookDef.pageCount);
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        if (const FrameId bookId = Child(CHILD_BOOK)) FrameSetRect(bookId, {}, layout.size);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        if (const FrameId bookId = Child(CHILD_BOOK)) *measure.size = FrameMeasure(bookId, measure.maxSize);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<BOOK_MSG_OPEN, &CMain::OnOpen>(),
                                             UiOn<UI_MSG_BOOK_CLOSE, &CMain::OnClose>(),
                                             UiOn<UI_MSG_ITEM_ADDED, &CMain::Refresh>(),
                                             UiOn<UI_MSG_ITEM_REMOVED, &CMain::OnItemRemoved>(),
                                             UiOn<UI_MSG_ITEM_CHANGED, &CMain::OnItemChanged>(),
                                             UiOn<UI_MSG_PREF_FLAG_CHANGED, &CMain::OnPref>()};
};

}  // namespace

u32 BkMainProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CMain>(hdr, msg, out);
}
