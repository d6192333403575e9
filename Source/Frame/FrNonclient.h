#pragma once
#include <memory>
#include <string>

#include "Base/List.h"
#include "Event/EventInput.h"
#include "Frame/FrApi.h"

// Title bar, borders and buttons of windows: moving, sizing, closing, and their texts.

struct Frame;

struct FrameCaption {
    Frame* frame;
    std::u16string codedText;
    std::u16string text;  // empty while it is being decoded
    TLink m_link;
};

struct FrameNonclientPart {
    std::unique_ptr<FrameCaption> m_title;  // null: none was set
    std::unique_ptr<FrameCaption> m_hotkey;
};

void NonclientEnter(Frame* frame);
void NonclientLeave();
void NonclientPress(Frame* frame, const EventMouse& event, u32 element);
void NonclientMove(Frame* frame, const EventMouse& event, u32 element);
void NonclientRelease(Frame* frame, const EventMouse& event, u32 element);

void FrameGetNonclientElements(const Frame* frame, u32* clickElement, u32* trackElement);
void FrameNonclientRedecode();  // titles, in another language
void FrameNonclientDestroy(Frame* frame);
