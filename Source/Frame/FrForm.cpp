#include "Frame/FrForm.h"

#include <algorithm>

#include "Base/Math.h"
#include "Base/Str.h"
#include "Frame/FrInternal.h"

namespace {

struct FrameDlgSpec {
    u32 hash;  // of the form's name without regard to case
    u16 defWidth, defHeight;
    u16 firstCtl;
    u16 ctlCount;
};

struct FrameCtlSpec {
    u32 key;  // hash of the child's name, or its code with FRAME_FORM_BY_CODE
    u32 formHash;
    u32 flags;
    i16 x, y;  // from the form's top left corner, y downwards
    u16 width, height;
    u16 defWidth, defHeight;
};

TArray<FrameDlgSpec> s_dlgSpecs;  // by hash
TArray<FrameCtlSpec> s_ctlSpecs;  // form by form

constexpr u32 LEFT_RIGHT = FRAME_FORM_LEFT | FRAME_FORM_RIGHT;
constexpr u32 TOP_BOTTOM = FRAME_FORM_TOP | FRAME_FORM_BOTTOM;

const FrameDlgSpec* FindForm(u32 hash) {
    return s_dlgSpecs.FindSorted(hash, nullptr);
}

const FrameCtlSpec* SpecOf(const FrameFormPart* part) {
    const i32 m_ctlSpec = part->m_ctlSpec;
    if (m_ctlSpec < 0) return nullptr;
    ASSERT(static_cast<u32>(m_ctlSpec) < s_ctlSpecs.Count());
    return &s_ctlSpecs[static_cast<u32>(m_ctlSpec)];
}

Coord2i ContainerOf(const FrameCtlSpec& spec, Coord2i parent) {
    if (!(spec.flags & FRAME_FORM_SCREEN)) return parent;
    const Size2f screen = FrameGetScreen().size;
    return {MathRoundToInt(screen.width), MathRoundToInt(screen.height)};
}

void ApplyForm(Frame* frame, const FrameDlgSpec& form) {
    frame->m_formHash = form.hash;
    for (u32 index = form.firstCtl; index < u32{form.firstCtl} + form.ctlCount; ++index) {
        const FrameCtlSpec& spec = s_ctlSpecs[index];
        Frame* child = spec.flags & FRAME_FORM_BY_CODE ? FrameFindChildByCode(frame, static_cast<i32>(spec.key))
                                                       : FrameFindChildByName(frame, spec.key);
        if (!child) continue;
        child->m_ctlSpec = static_cast<i32>(index);
        FrameQueueLayout(child);
    }
}

}  // namespace

Coord2i FrameGetFormDefSize(const Frame* frame) {
    if (frame->m_formHash == FRAME_NO_FORM) return {};
    const FrameDlgSpec* dlgSpec = FindForm(frame->m_formHash);
    ASSERT(dlgSpec);
    return {dlgSpec->defWidth, dlgSpec->defHeight};
}

Coord2i FrameGetCtlDefSize(const Frame* frame) {
    const FrameCtlSpec* spec = SpecOf(frame);
    return spec ? Coord2i{spec->defWidth, spec->defHeight} : Coord2i{};
}

Coord2i FrameFormSize(const Frame* frame, Coord2i parent) {
    const FrameCtlSpec* spec = SpecOf(frame);
    if (!spec) return {};
    const FrameDlgSpec* form = FindForm(spec->formHash);
    const Coord2i container = ContainerOf(*spec, parent);
    Coord2i size{spec->width, spec->height};
    if (size.x && (spec->flags & LEFT_RIGHT) == LEFT_RIGHT) size.x = std::max(size.x + container.x - form->defWidth, 1);
    if (size.y && (spec->flags & TOP_BOTTOM) == TOP_BOTTOM)
        size.y = std::max(size.y + container.y - form->defHeight, 1);
    return size;
}

Coord2i FrameFormPlace(const Frame* frame, Coord2i origin, Coord2i parent, Coord2i size) {
    const FrameCtlSpec* spec = SpecOf(frame);
    if (!spec) return {};
    const FrameDlgSpec* form = FindForm(spec->formHash);
    const Coord2i container = ContainerOf(*spec, parent);
    // Halves are rounded down one by one, as the forms were drawn for.
    const auto place = [](bool atStart, bool atEnd, bool centered, i32 pos, i32 ctl, i32 def, i32 whole, i32 own) {
        if (atStart) return pos;
        if (atEnd) return whole + ctl - def + pos - own;
        if (centered) return (whole >> 1) + pos - (own >> 1);
        return (whole >> 1) - (def >> 1) + pos + (ctl >> 1) - (own >> 1);
    };
    const u32 flags = spec->flags;
    Coord2i position{place(flags & FRAME_FORM_LEFT, flags & FRAME_FORM_RIGHT, flags & FRAME_FORM_HCENTER, spec->x,
                           spec->width, form->defWidth, container.x, size.x),
                     place(flags & FRAME_FORM_TOP, flags & FRAME_FORM_BOTTOM, flags & FRAME_FORM_VCENTER, spec->y,
                           spec->height, form->defHeight, container.y, size.y)};
    if (flags & FRAME_FORM_SCREEN) position = {position.x - origin.x, position.y - origin.y};
    return position;
}

void FrameSetForm(FrameId frameId, const char16_t* formName) {
    ASSERT(formName);
    Frame* frame = FrameFromIdOrRoot(frameId);
    if (const FrameDlgSpec* form = FindForm(StrHashI(formName))) ApplyForm(frame, *form);
}

void FrameRegisterForm(FrameId frameId, const char16_t* formName, const i32 (&size)[2],
                       std::span<const FrameFormControl> formControls) {
    ASSERT(formName);
    ASSERT(!formControls.empty());
    Frame* frame = FrameFromIdOrRoot(frameId);
    const u32 hash = StrHashI(formName);
    u32 place;
    if (!s_dlgSpecs.FindSorted(hash, &place)) {
        ASSERT(s_ctlSpecs.Count() + formControls.size() <= 0xFFFF);
        s_dlgSpecs.Insert(place, {hash, static_cast<u16>(size[0]), static_cast<u16>(size[1]),
                                  static_cast<u16>(s_ctlSpecs.Count()), static_cast<u16>(formControls.size())});
        for (const FrameFormControl& control : formControls) {
            s_ctlSpecs.Add({static_cast<u32>(control.childCode), hash, control.flags | FRAME_FORM_BY_CODE,
                            static_cast<i16>(control.x), static_cast<i16>(control.y), static_cast<u16>(control.width),
                            static_cast<u16>(control.height), static_cast<u16>(control.defWidth),
                            static_cast<u16>(control.defHeight)});
        }
    }
    ApplyForm(frame, *FindForm(hash));
}
