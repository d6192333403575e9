/*
 * Loads a skeleton and a geometry from the same file, builds a model from them and draws it at a
 * few moments of its first sequences. The device is made once and serves all inputs, while the
 * model lives for one.
 */
#include "Graphics/GrDevice.h"
#include "Model/MdlInst.h"
#include "Model/MdlParseInternal.h"

// The expanded form of a model: whatever the loader accepts can be built, animated and drawn.

static HGrDevice MakeDevice() {  // that draws nothing
    DdiSetEntry(GR_INTERFACE_NULL, [](u32, u32, const GrCommand*) -> u32 { return DDI_RESULT_OK; });
    return GrDeviceCreate(GR_INTERFACE_NULL);
}

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    static const HGrDevice s_device = MakeDevice();
    const std::span<const u8> file(data, bytes);
    if (RiffGetType(file) == RIFF_TYPE_INVALID) return 0;
    // Neither object is deleted here: both are filled from the file and then handed to
    // ModelCreateFromData.
    CModelSkeleton* skeleton = new CModelSkeleton(u"");
    CModelGeometry* geometry = new CModelGeometry(u"Fuzz");
    // Opened in place, so the handle works on the input's own bytes, and it is closed before the
    // model is built.
    const HRiff riff = RiffOpen(RIFF_OPEN_IN_PLACE, file);
    ModelSkeletonLoad(riff, skeleton);
    ModelGeometryLoad(riff, geometry);
    HandleClose(riff);

    const HModel model =
        ModelCreateFromData(skeleton, geometry, {}, MODEL_CREATE_NO_IMPOSTOR | MODEL_CREATE_SHOW_AT_ONCE);
    TArray<u32> sequences;
    ModelGetSequenceIds(model, &sequences);
    // At most four sequences with three steps each, so no input costs more than twelve frames.
    sequences.Truncate(std::min(sequences.Count(), 4u));
    ModelList list;
    for (u32 sequence : sequences) {
        ModelPlaySequence(model, sequence, 0);
        for (f32 seconds : {0.0f, 0.1f, 1.5f}) {
            // The list is reused, and emptied first so that each frame draws only what this step
            // has put there.
            list.Truncate(0);
            ModelAnimate(model, seconds, &list, 0);
            GrModelsSetFrustum(list.Span());
            GrDeviceRender({}, list.Span(), 0);
            GrDeviceFlush(s_device);
        }
    }
    HandleClose(model);
    return 0;
}
