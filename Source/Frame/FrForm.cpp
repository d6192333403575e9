/*
 * Keeps tables of forms and computes from them the size and place of child frames. Forms come from
 * files through FrameLoadForms or from code through FrameRegisterForm, and both fill the same two
 * lists. Applying a form writes the index of a control's entry into the matching child and queues
 * its layout. FrameFormSize and FrameFormPlace then start from that index, and the size has to be
 * known before the place.
 */
#include "Frame/FrForm.h"

#include <algorithm>

#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Math.h"
#include "Base/Profile.h"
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
    // Leads back from a control to its form, whose default size the layout formulas need.
    u32 formHash;
    u32 flags;
    i16 x, y;  // from the form's top left corner, y downwards
    u16 width, height;
    u16 defWidth, defHeight;
};

TArray<FrameDlgSpec> s_dlgSpecs;  // by hash
// Frames hold indexes into this list and forms hold ranges of it, so entries are added at the end
// and must not move.
TArray<FrameCtlSpec> s_ctlSpecs;  // form by form

// FrameDlgSpec keeps its first index and its count in 16 bits.
constexpr u32 MAX_CONTROLS = 0xFFFF;  // of all forms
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

// The position in LETTERS is the bit number: "lt" sets bits 1 and 3, which makes 10. Unknown
// letters are passed over.
u32 FlagsFromLetters(const char16_t* letters) {
    static constexpr char16_t LETTERS[] = u"BLRTSHV";  // in the order of the bits
    u32 flags = 0;
    for (; *letters; ++letters) {
        const char16_t upper = *letters >= 'a' && *letters <= 'z' ? static_cast<char16_t>(*letters - 32) : *letters;
        if (const char16_t* found = StrChr(LETTERS, upper)) flags |= 1u << (found - LETTERS);
    }
    return flags;
}

// Reads a control of a form file into the end of s_ctlSpecs.
void LoadControl(HProfile profile, const char16_t* section, const char16_t* key, const FrameDlgSpec& form) {
    const auto number = [&](u32 index) { return ProfileGetInt(profile, section, key, 0, index); };
    const u32 flags = FlagsFromLetters(ProfileGetString(profile, section, key, u"", 4));
    // Whatever isn't held by its upper left corner depends on the size for which the form was drawn.
    if (!(flags & FRAME_FORM_SCREEN)) {
        if ((flags & LEFT_RIGHT) != FRAME_FORM_LEFT && !form.defWidth)
            LogMsg(LOG_ERROR, "Control '%s' in form '%s' requires a non-zero 'DefSize' width value", key, section);
        if ((flags & TOP_BOTTOM) != FRAME_FORM_TOP && !form.defHeight)
            LogMsg(LOG_ERROR, "Control '%s' in form '%s' requires a non-zero 'DefSize' height value", key, section);
    }
    // The values in the file are x, y, width, height, letters, default width and default height. A
    // control with a logged error is added all the same.
    s_ctlSpecs.Add({StrHashI(key), form.hash, flags, static_cast<i16>(number(0)), static_cast<i16>(number(1)),
                    static_cast<u16>(number(2)), static_cast<u16>(number(3)), static_cast<u16>(number(5)),
                    static_cast<u16>(number(6))});
}

void LoadForm(HProfile profile, const char16_t* section) {
    static constexpr char16_t DEF_SIZE[] = u"DefSize";
    FrameDlgSpec form{StrHashI(section), static_cast<u16>(ProfileGetUnsigned(profile, section, DEF_SIZE, 0, 0)),
                      static_cast<u16>(ProfileGetUnsigned(profile, section, DEF_SIZE, 0, 1)),
                      static_cast<u16>(s_ctlSpecs.Count()), 0};
    u32 place;
    // The search also yields the place for the insertion below, which stays right because
    // s_dlgSpecs doesn't change in between. Of two forms with the same hash the first is kept.
    if (s_dlgSpecs.FindSorted(form.hash, &place)) {
        LogMsg(LOG_ERROR, "Frame: Form '%s' hashes to same value as an existing form.", section);
        return;
    }
    const HProfKeyEnum keys = ProfileKeyEnumCreate(profile, section);
    while (const char16_t* key = ProfileKeyEnumNext(keys)) {
        if (!StrCmpI(key, DEF_SIZE)) continue;
        const u32 hash = StrHashI(key);
        const auto isSame = [hash](const FrameCtlSpec& spec) { return spec.key == hash; };
        // From firstCtl on lie the controls of this form alone, so the same key in another form is
        // no clash.
        if (std::any_of(s_ctlSpecs.begin() + form.firstCtl, s_ctlSpecs.end(), isSame)) {
            LogMsg(LOG_ERROR,
                   "Frame: Control key '%s' in form '%s' hashes to the same value as another key in the same section.",
                   key, section);
            continue;
        }
        if (s_ctlSpecs.Count() == MAX_CONTROLS) {
            LogMsg(LOG_ERROR, "Frame: No room for control '%s' in form '%s'", key, section);
            break;
        }
        LoadControl(profile, section, key, form);
    }
    HandleClose(keys);
    // A form that ran out of room is still stored, with the controls that fitted.
    form.ctlCount = static_cast<u16>(s_ctlSpecs.Count() - form.firstCtl);
    s_dlgSpecs.Insert(place, form);
}

void ApplyForm(Frame* frame, const FrameDlgSpec& form) {
    frame->m_formHash = form.hash;
    for (u32 index = form.firstCtl; index < u32{form.firstCtl} + form.ctlCount; ++index) {
        const FrameCtlSpec& spec = s_ctlSpecs[index];
        Frame* child = spec.flags & FRAME_FORM_BY_CODE ? FrameFindChildByCode(frame, static_cast<i32>(spec.key))
                                                       : FrameFindChildByName(frame, spec.key);
        // A child that doesn't exist yet is skipped, so children must be created before the form
        // is applied.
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

// A control held at both sides grows with its container: drawn 180 wide in a form of 200, it gets
// 180 + 260 - 200 = 240 in a container of 260. A container of 10 would give -10, which is raised
// to 1, since 0 means that the form gives no size.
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
        // Also for a control held at both sides: FrameFormSize has stretched it to keep the far
        // margin.
        if (atStart) return pos;
        // Keeps the far margin: a control at 150, 40 wide, in a form of 200 goes to 260 + 40 - 200
        // + 150 - 40 = 210 in a container of 260 and ends 10 before the edge, as drawn. Another
        // actual size moves its start, not its end.
        if (atEnd) return whole + ctl - def + pos - own;
        // Here the position is the distance between the centers: container 300, position -20 and
        // size 40 give 150 - 20 - 20 = 110.
        if (centered) return (whole >> 1) + pos - (own >> 1);
        // The control's center keeps its drawn distance from the form's center: at 150, 40 wide,
        // in a form of 200 that is 70, so a container of 300 gives 150 + 70 - 20 = 200.
        return (whole >> 1) - (def >> 1) + pos + (ctl >> 1) - (own >> 1);
    };
    const u32 flags = spec->flags;
    Coord2i position{place(flags & FRAME_FORM_LEFT, flags & FRAME_FORM_RIGHT, flags & FRAME_FORM_HCENTER, spec->x,
                           spec->width, form->defWidth, container.x, size.x),
                     place(flags & FRAME_FORM_TOP, flags & FRAME_FORM_BOTTOM, flags & FRAME_FORM_VCENTER, spec->y,
                           spec->height, form->defHeight, container.y, size.y)};
    // The formulas gave a place on the screen, but the result has to be relative to the parent.
    if (flags & FRAME_FORM_SCREEN) position = {position.x - origin.x, position.y - origin.y};
    return position;
}

void FrameLoadForms(const char16_t* filename) {
    ASSERT(filename);
    const HProfile profile = ProfileCreate();
    if (ProfileAddFile(profile, filename)) {
        const HProfSectionEnum sections = ProfileSectionEnumCreate(profile);
        while (const char16_t* section = ProfileSectionEnumNext(sections))
            LoadForm(profile, section);
        HandleClose(sections);
    } else {
        // Room for "0x", eight digits and the terminator.
        char16_t id[11];
        if (const u32 fileId = ExtractArchiveFileId(filename)) {
            StrPrintf(id, u"%#08x", fileId);
            filename = id;
        }
        LogMsg(LOG_ERROR, "Frame: Failed to load form file %s", filename);
    }
    HandleClose(profile);
}

void FrameSetForm(FrameId frameId, const char16_t* formName) {
    ASSERT(formName);
    Frame* frame = FrameFromIdOrRoot(frameId);
    // An unknown name leaves the frame with the form it had.
    if (const FrameDlgSpec* form = FindForm(StrHashI(formName))) ApplyForm(frame, *form);
}

// The table is stored on the first call for a name. Later calls ignore the size and the controls
// and apply the stored form.
void FrameRegisterForm(FrameId frameId, const char16_t* formName, const i32 (&size)[2],
                       std::span<const FrameFormControl> formControls) {
    ASSERT(formName);
    ASSERT(!formControls.empty());
    Frame* frame = FrameFromIdOrRoot(frameId);
    const u32 hash = StrHashI(formName);
    u32 place;
    if (!s_dlgSpecs.FindSorted(hash, &place)) {
        ASSERT(s_ctlSpecs.Count() + formControls.size() <= MAX_CONTROLS);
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
