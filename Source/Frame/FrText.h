#pragma once
#include <string_view>

#include "Base/List.h"
#include "Frame/FrApi.h"

// Text styles, the layout of texts, and decoding for frames.

struct Frame;

struct FrameTextRequest {  // a text that is being decoded for a frame
    FrameId frameId;
    u32 tag;
    TLink m_link;
};

struct FrameTextPart {
    u32 m_textStyle = 0;  // at first the parent's
    TList<FrameTextRequest> m_textRequests{&FrameTextRequest::m_link};
};

void FrameTextDestroy(Frame* frame);  // cancels what is being decoded for it

// Asks the decoder, see FrameSetTextDecoder.
void FrameTextDecode(const char16_t* codedText, FrameTextCallback callback, void* argument);
void FrameTextDecodeCancel(FrameTextCallback callback, void* argument);

// ---- Styles ----
struct FrameTextStyle {
    u32 font = 0;
    u32 flags = 0;  // EGrTextFlag, added to those of every text
    GrColor color = 0xFFFFFFFF;
    const char16_t* tag = nullptr;  // its name in marked-up text
};
const FrameTextStyle& FrameTextStyleGet(u32 style);
i32 FrameTextStyleFind(const char16_t* tag);  // -1 = none; ignores case

// ---- Layout ----
// For `params`, too: a text that has no room ends in dots. Without parameters every text does.
constexpr u32 FRAME_TEXT_PARAM_DOTS = 0x10;

// Fits the text into the rectangle, line by line, and appends a model for each line. `params` says what else is
// wanted. Either it or `models` must be given.
void FrameTextBuild(const Frame* frame, const char16_t* text, u32 length, const Rect4f& rect, u32 layoutFlags,
                    i32 style, u32 textFlags, GrColor color, FrameTextParams* params, TArray<HGrModel>* models);

// For tests: hears of each text that ends in dots for want of room.
using FrameTextCutWatcher = void (*)(FrameId frameId, std::u16string_view text);
void FrameTextSetCutWatcher(FrameTextCutWatcher watcher);  // null: nobody
