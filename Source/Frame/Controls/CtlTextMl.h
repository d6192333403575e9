#pragma once
#include <span>

#include "Frame/FrApi.h"

// Marked-up text of any length, with links, lists and pictures; CtlTextMlTag.h lists the tags. The create parameter is
// a coded text or nothing.
//
//   <font=$Title>Ferries</font><br>The <a=1>next one</a> leaves <c=@Warning>now</c>.

u32 CtlTextMlProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_TEXT_ML_STYLE_SINGLE_LINE = 0x2000;
constexpr u32 CTL_TEXT_ML_STYLE_LIST_ANCHORS = 0x4000;  // links are told to the parent in place of being shown
constexpr u32 CTL_TEXT_ML_STYLE_ANCHOR_STYLE = 0x8000;  // links are clicked on the press

enum ECtlTextMlNotify : u32 {
    CTL_TEXT_ML_NOTIFY_ANCHORS = FRAME_NOTIFY_EX,  // data CtlTextMlAnchors*, with CTL_TEXT_ML_STYLE_LIST_ANCHORS
    CTL_TEXT_ML_NOTIFY_CLICK,                      // of a link; param: its id, data bit 0: double click
    CTL_TEXT_ML_NOTIFY_FILTER,   // data TArray<char16_t>*: the decoded text, to be changed; with CtlTextMlSetOption
    CTL_TEXT_ML_NOTIFY_DECODED,  // param: the tag
};

struct CtlTextMlAnchor {
    u32 id;
    const char16_t* text;
};
struct CtlTextMlAnchors {
    const CtlTextMlAnchor* anchors;
    u32 count;
};

enum ECtlTextMlMsg : u32 {
    CTL_TEXT_ML_MSG_FILTER = FRAME_MSG_EX,  // decode again, so that CTL_TEXT_ML_NOTIFY_FILTER comes again
    CTL_TEXT_ML_MSG_GET_ANCHOR_TEXT,        // CtlTextMlAnchorQuery, out char16_t*
    CTL_TEXT_ML_MSG_GET_ANCHOR_PARAM,       // CtlTextMlAnchorQuery, out char16_t*
    CTL_TEXT_ML_MSG_GET_TEXT,
    CTL_TEXT_ML_MSG_GET_CODED_TEXT,
    CTL_TEXT_ML_MSG_SET_ANCHOR_COLOR,
    CTL_TEXT_ML_MSG_SET_ANCHOR_FLAGS,
    CTL_TEXT_ML_MSG_SET_HOVER_COLOR,
    CTL_TEXT_ML_MSG_SET_TEXT_COLOR,
    CTL_TEXT_ML_MSG_SET_OPTION,
    CTL_TEXT_ML_MSG_SET_FLAGS,
    CTL_TEXT_ML_MSG_SET_CODED_TEXT = 96,
    CTL_TEXT_ML_MSG_SET_CODED_TEXT_AND_IMAGES,  // CtlTextMlImages
};

struct CtlTextMlAnchorQuery {
    u32 id;
    u32 maxChars;  // with the terminator
};

struct CtlTextMlImages {
    const char16_t* codedText;
    u32 imageCount;
    const char16_t* const* imageFilenames;  // <img=0 size=(32,32)> shows the first
};

void CtlTextMlFilter(FrameId frameId);
void CtlTextMlGetAnchorText(FrameId frameId, u32 anchorId, char16_t* text, u32 maxChars);   // as it is shown
void CtlTextMlGetAnchorParam(FrameId frameId, u32 anchorId, char16_t* text, u32 maxChars);  // its "text="
void CtlTextMlGetText(FrameId frameId, TArray<char16_t>* decodedText);                      // with its tags
void CtlTextMlGetCodedText(FrameId frameId, TArray<char16_t>* codedText);
void CtlTextMlSetAnchorColor(FrameId frameId, const GrColor* color);
void CtlTextMlSetAnchorFlags(FrameId frameId, u32 textFlags);         // EGrTextFlag of the links; underlined at first
void CtlTextMlSetSecondColor(FrameId frameId, const GrColor* color);  // of links under the pointer
void CtlTextMlSetThirdColor(FrameId frameId, const GrColor* color);   // of the text; 0: the text style's
void CtlTextMlSetOption(FrameId frameId, bool offersText);            // raise CTL_TEXT_ML_NOTIFY_FILTER
void CtlTextMlSetFlags(FrameId frameId, u32 textFlags);               // EGrTextFlag
void CtlTextMlSetCodedText(FrameId frameId, const char16_t* codedText);
void CtlTextMlSetCodedTextAndImages(FrameId frameId, const char16_t* codedText,
                                    std::span<const char16_t* const> imageFilenames);

// What stands before the lines of lists, in all texts. The view is the part of the art that is shown, and how large;
// no file: nothing.
void CtlTextMlSetBullet(const char16_t* artFile, Size2f artSize, Coord2f viewPos, Size2f viewSize, Coord2f offset);
