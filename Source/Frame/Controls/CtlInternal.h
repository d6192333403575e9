#pragma once
#include "Base/Str.h"
#include "Frame/Controls/CtlDef.h"

// What the stock controls have in common.

// The procedure of a control that keeps an object of class T for each frame, as long as that lives.
//
//   class CText {
//   public:
//       CText(const FrameHdr* hdr);
//       void OnCreate(FrameParam createParam);  // the object is in its place now
//       u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out);
//   };
//   u32 CtlTextProc(const FrameHdr* hdr, const void* msg, void* out) { return CtlProc<CText>(hdr, msg, out); }
template <class T, FrameMsgProc baseProc = CtlDefProc>
u32 CtlProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = baseProc;
            return 0;
        case FRAME_MSG_CLASS_REGISTER:
        case FRAME_MSG_CLASS_UNREGISTER:
            return 0;
        case FRAME_MSG_CREATE: {
            ASSERT(!*hdr->param);
            T* object = new T(hdr);
            *hdr->param = object;
            object->OnCreate(static_cast<const FrameMsgCreate*>(msg)->createParam);
            return 0;
        }
        case FRAME_MSG_DESTROY:
            ASSERT(*hdr->param);
            delete static_cast<T*>(std::exchange(*hdr->param, nullptr));
            return 0;
        default:
            break;
    }
    T* object = static_cast<T*>(*hdr->param);
    return object ? object->OnMsg(hdr, msg, out) : FrameDefProc(hdr, msg, out);
}

// The text that a control shows: a plain one, or a coded one, which shows nothing until it is decoded. The control
// hands FRAME_MSG_TEXT_READY and FRAME_MSG_LANGUAGE on. A decoder may answer at once, and its answer may end the
// control, so nothing of the control is touched after SetCoded and OnLanguage.
class CCtlText {
public:
    static constexpr u32 TAG = 0;  // of the texts that the frame has decoded

    explicit CCtlText(bool isMarkup = false) : m_isMarkup(isMarkup) {}
    void SetCoded(FrameId frameId, const char16_t* codedText);
    void SetPlain(const char16_t* text, u32 maxChars = STR_ALL);
    void Clear();
    bool OnTextReady(const FrameMsgTextReady& msg);  // false: an answer that nobody waits for any more
    void OnLanguage(FrameId frameId, u32 tag = TAG);

    const char16_t* GetShown() const;   // null while there is nothing to show
    const char16_t* GetSource() const;  // as it was given; empty at first
    void CopyShown(TArray<char16_t>* out) const;
    void CopySource(TArray<char16_t>* out) const;
    TArray<char16_t>& GetDecoded() { return m_decoded; }  // with its terminator

private:
    TArray<char16_t> m_source;   // with its terminator, or nothing
    TArray<char16_t> m_decoded;  // likewise
    const bool m_isMarkup;
    bool m_isPlain = false;
    bool m_isWaiting = false;
    u32 m_tag = TAG;
};

// A plain rectangle, for a stock part or into a layer.
void CtlAddColor(FrameId frameId, const Rect4f& rect, GrColor color, u32 layer, FrameParam model = {});
inline void CtlDrawColorPart(FrameId frameId, const FrameMsgDrawPart& part, GrColor color) {
    CtlAddColor(frameId, part.rect, color, part.layer, part.data);
}

constexpr bool CtlIsLayer(const FrameMsgDraw& draw, u32 layer) {  // to be built
    return draw.layers >> layer & 1;
}

constexpr bool CtlIsClickKey(u32 key) {  // clicks the control that has the focus
    return key == KEY_ENTER || key == KEY_SPACE || key == KEY_KEYPAD_ENTER;
}

void CtlCloseModels(TArray<HGrModel>* models);

// Answers of the wrapper functions that ask a control for a value.
template <class T>
T CtlAsk(FrameId frameId, u32 msgId, FrameParam msg = {}) {
    T answer{};
    FrameSendMsg(frameId, msgId, msg, &answer);
    return answer;
}
inline void CtlAskText(FrameId frameId, u32 msgId, TArray<char16_t>* text) {
    ASSERT(text);
    text->Truncate(0);
    text->Add(0);
    FrameSendMsg(frameId, msgId, {}, text);
}

template <class T>
bool CtlChange(T* value, const std::type_identity_t<T>& next) {  // false: it was so already
    if (*value == next) return false;
    *value = next;
    return true;
}
