/*
 * Turns the texture flags and operation numbers of files into the renderer's by table; flags that
 * aren't listed are dropped, and unknown operations become 0.
 */
#include "Model/MdlConvert.h"

#include "Graphics/GrTypes.h"

// One of the two alone stays; both together contradict each other, and both go.
static void ClearPair(u32* flags, u32 pair) {
    if ((*flags & pair) == pair) *flags &= ~pair;
}

u32 ModelConvertTexFlags(u32 fileFlags) {
    static constexpr struct {
        u32 file, renderer;
    } s_flags[] = {
        {0x1, GR_TEXFLAG_ADD_ARG},       {0x2, GR_TEXFLAG_MODULATE_ARG},      {0x4, GR_TEXFLAG_MODEL_COLOR},
        {0x8, GR_TEXFLAG_LIT_COLOR},     {0x10, GR_TEXFLAG_TEXTURE_IDENTITY}, {0x20, GR_TEXFLAG_ALPHA_TEST_HIGH},
        {0x40, GR_TEXFLAG_TRANSFORM},    {0x80, GR_TEXFLAG_CLAMP_U},          {0x100, GR_TEXFLAG_CLAMP_V},
        {0x200, GR_TEXFLAG_WRAP_U},      {0x400, GR_TEXFLAG_WRAP_V},          {0x800, GR_TEXFLAG_MODEL_ALPHA},
        {0x1000, GR_TEXFLAG_LIT_ALPHA},  {0x2000, GR_TEXFLAG_MIP_BLUR},       {0x4000, GR_TEXFLAG_MIP_SHARPEN},
        {0x8000, GR_TEXFLAG_MIP_LINEAR}, {0x10000, GR_TEXFLAG_DEPTH_EQUAL},
    };
    u32 flags = 0;
    for (const auto& flag : s_flags)
        if (fileFlags & flag.file) flags |= flag.renderer;

    // An argument needs one way to join the layer and one source for each channel.
    constexpr u32 joins = GR_TEXFLAG_ADD_ARG | GR_TEXFLAG_MODULATE_ARG;
    constexpr u32 colors = GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_LIT_COLOR;
    constexpr u32 alphas = GR_TEXFLAG_MODEL_ALPHA | GR_TEXFLAG_LIT_ALPHA;
    // The pairs go first, because a loss can make the rest useless: file flags 0x7 lose both joins
    // and then the colour, 0xD lose both colours and then the join, and both end as 0.
    ClearPair(&flags, joins);
    ClearPair(&flags, colors);
    ClearPair(&flags, alphas);
    if (!(flags & joins)) flags &= ~(colors | alphas);
    if (!(flags & (colors | alphas))) flags &= ~joins;
    return flags;
}

u32 ModelConvertTexOp(u32 fileOp) {
    // Indexed by the file's number: 1 gives 3, 8 gives 1, and 13 or more gives 0.
    static constexpr u8 s_ops[] = {0, 3, 4, 5, 7, 8, 13, 14, 1, 2, 9, 10, 6};
    return fileOp < arrsize(s_ops) ? s_ops[fileOp] : 0;
}
