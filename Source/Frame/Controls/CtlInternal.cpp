#include "Frame/Controls/CtlInternal.h"

#include "Frame/FrMarkup.h"
#include "Frame/FrModel.h"

namespace {

void Assign(TArray<char16_t>* out, const char16_t* text) {
    out->Assign(text, StrLen(text) + 1);
}

}  // namespace

// ---- Texts ----

void CCtlText::SetCoded(FrameId frameId, const char16_t* codedText) {
    Assign(&m_source, codedText);
    m_isPlain = false;
    OnLanguage(frameId);
}

void CCtlText::SetPlain(const char16_t* text, u32 maxChars) {
    Clear();
    for (; maxChars-- && *text; ++text)
        m_source.Add(*text);
    m_source.Add(0);
    m_isPlain = true;
}

void CCtlText::Clear() {
    m_source.Truncate(0);
    m_decoded.Truncate(0);
    m_isPlain = m_isWaiting = false;
}

bool CCtlText::OnTextReady(const FrameMsgTextReady& msg) {
    if (!m_isWaiting || msg.tag != m_tag) return false;
    m_isWaiting = false;
    Assign(&m_decoded, msg.text);
    return true;
}

void CCtlText::OnLanguage(FrameId frameId, u32 tag) {
    if (m_isPlain || m_source.IsEmpty()) return;
    m_decoded.Truncate(0);
    m_isWaiting = true;
    m_tag = tag;
    (m_isMarkup ? FrameDecodeMarkup : FrameDecodeText)(frameId, m_source.Data(), tag);
}

const char16_t* CCtlText::GetShown() const {
    const TArray<char16_t>& shown = m_isPlain ? m_source : m_decoded;
    return shown.IsEmpty() ? nullptr : shown.Data();
}

const char16_t* CCtlText::GetSource() const {
    return m_source.IsEmpty() ? u"" : m_source.Data();
}

void CCtlText::CopyShown(TArray<char16_t>* out) const {
    const char16_t* text = GetShown();
    Assign(out, text ? text : u"");
}

void CCtlText::CopySource(TArray<char16_t>* out) const {
    Assign(out, GetSource());
}

// ---- Models ----

void CtlAddColor(FrameId frameId, const Rect4f& rect, GrColor color, u32 layer, FrameParam model) {
    FrameAddMaterialQuad(frameId, rect, FrameModelColorMaterial(color), {1, 1}, {}, layer, model.As<HGrModel>());
}

void CtlCloseModels(TArray<HGrModel>* models) {
    for (const HGrModel model : *models)
        HandleClose(model);
    models->Truncate(0);
}
