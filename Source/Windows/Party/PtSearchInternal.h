#pragma once
#include "Ui/Controls/UiCtlRow.h"

// The three pages of the party search, and what their rows have in common.

u32 PtSearchPartyListProc(const FrameHdr* hdr, const void* msg, void* out);     // ids are those of search entries
u32 PtSearchHeroListProc(const FrameHdr* hdr, const void* msg, void* out);      // of heroes
u32 PtSearchHenchmanListProc(const FrameHdr* hdr, const void* msg, void* out);  // of agents

enum EPtSearchListMsg : u32 {
    SEARCH_LIST_MSG_GET_SELECTION = FRAME_MSG_EX,  // out u32, 0 none
    SEARCH_LIST_MSG_REFRESH,                       // the own party's size or the filter has changed
};
enum EPtSearchListNotify : u32 {
    SEARCH_LIST_NOTIFY_ACTIVATE = FRAME_NOTIFY_EX,  // a double click
    SEARCH_LIST_NOTIFY_SELECT,                      // param: the id, 0 none
};

// Of a selecting frame list, for the frame that holds it: raises one of the above.
void PtPassListNotify(FrameId holderId, const FrameMsgNotify& notify);

class CPtListItem : public CUiRow {
protected:
    Rect4f GetHighlightRect(const FrameMsgDraw& draw) const override;
    void OnFrameMeasure(const FrameMsgMeasure& measure) override;  // one line
    GrColor GetColor(bool isMuted) const;
};
