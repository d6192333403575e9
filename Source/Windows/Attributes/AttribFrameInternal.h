#pragma once
#include "Ui/Core/UiCtl.h"

// What the window about the character is made of.

u32 AttribStatsProc(const FrameHdr* hdr, const void* msg, void* out);
u32 AttribFactionsProc(const FrameHdr* hdr, const void* msg, void* out);
u32 AttribTitlesProc(const FrameHdr* hdr, const void* msg, void* out);
u32 AttribAccountProc(const FrameHdr* hdr, const void* msg, void* out);

// A tooltip whose coded text is made anew whenever that UI message comes.
void AttribSetLiveTip(FrameId frameId, const char16_t* (*getText)(u32 key), u32 key, u32 msgId);

// ---- Factions and titles: a picture or a button, a name above a bar, and a line to the next row ----
constexpr u32 ATTRIB_BAR_ROW_MSG_SET_FLAGS = FRAME_MSG_EX;  // value: EAttribBarRowFlag
enum EAttribBarRowFlag : u32 { ATTRIB_BAR_ROW_FIRST = 0x1, ATTRIB_BAR_ROW_LAST = 0x2 };

class CAttribBarRow : public CUiCtl {
public:
    static FrameId CreateList(FrameId pageId);  // answers the frame list
    static void MarkEnds(FrameId listId);       // after rows have come, gone or moved

    void Arrange(CUiRoom& room) override;

protected:
    enum EChild : i32 { CHILD_LEAD, CHILD_DIVIDER, CHILD_BAR, CHILD_NAME };

    void CreateNameAndBar() const;
    void SetBar(u32 value, u32 maximum, const char16_t* codedText) const;

private:
    void SetRowFlags(u32 rowFlags);

    u32 m_rowFlags = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ATTRIB_BAR_ROW_MSG_SET_FLAGS, &CAttribBarRow::SetRowFlags>()};
};
