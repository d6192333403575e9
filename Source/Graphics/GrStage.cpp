#include "Graphics/GrStage.h"

#include <bit>

#include "Base/Assert.h"

namespace {

// How layers may change places, by the op (EGrTexOp) that they are laid on with.
struct LayerOp {
    u32 reversed;  // the op that gives the same result with its operands exchanged; GR_TEXOPS when there is none
    bool isCommutative = false;
    bool isStackable = false;
};
constexpr LayerOp LAYER_OPS[GR_TEXOP_FIRST_EFFECT] = {
    {GR_TEXOP_LOAD},
    {GR_TEXOP_LOAD_ALPHA_TEST_REVERSED},
    {GR_TEXOP_LOAD_ALPHA_TEST2_REVERSED},
    {GR_TEXOP_ADD, true, true},
    {GR_TEXOP_ADD_ALPHA_REVERSED, true},
    {GR_TEXOP_MODULATE_ALPHA_ADD_REVERSED},
    {GR_TEXOP_ADD_SMOOTH, true},
    {GR_TEXOP_BLEND_REVERSED},
    {GR_TEXOP_BLEND_INVERSE_REVERSED},
    {GR_TEXOP_BLEND_COLOR_INVERSE},
    {GR_TEXOP_BLEND_COLOR},
    {GR_TEXOP_BLEND_PREMULTIPLIED_INVERSE},
    {GR_TEXOP_BLEND_PREMULTIPLIED},
    {GR_TEXOP_MODULATE, true, true},
    {GR_TEXOP_MODULATE_2X},
    {GR_TEXOPS},
};

constexpr i32 NO_LAYER = -1;

constexpr u32 STICKY_FLAGS = GR_TEXFLAG_WIREFRAME | GR_TEXFLAG_DEPTH_EQUAL;

// How the colour argument of a layer joins it.
u32 ArgOp(u32 flags) {
    if (flags & GR_TEXFLAG_ADD_ARG) return GR_TEXOP_ADD;
    if (flags & GR_TEXFLAG_DXTL) return GR_TEXOP_BLEND;
    if (flags & GR_TEXFLAG_MODULATE_ARG) return GR_TEXOP_MODULATE;
    if (flags & GR_TEXFLAG_MODULATE_2X_ARG) return GR_TEXOP_MODULATE_2X;
    return GR_TEXOPS;
}

// Bit i stands for layer i of the current group, as long as it has to be placed.
struct LayerBits {
    u32 texture = 0;
    u32 identity = 0;
    u32 color = 0;
    u32 nonCommutativeColor = 0;
    bool Any() const { return texture | identity | color | nonCommutativeColor; }
};

class CStageCompiler {
public:
    CStageCompiler(std::span<const u32> ops, const u32* flags, u32 pass, u32* stageCounts, GrStage* stages)
        : m_ops(ops), m_flags(flags), m_pass(pass), m_stageCount(stageCounts), m_stages(stages) {}
    bool Build(bool* last);

private:
    void ScanGroup();
    void PlaceNonCommutative();
    void PlaceTexture();
    void PlaceColor();
    bool IsPassFull() const;
    void EndPass();
    void Place(u32 op, u32 alpha, u32 flags, i32 layer);

    bool NextIsLastStage() const { return m_currentStage + 1 == m_stageCount[m_currentPass]; }
    bool GroupReachesEnd() const { return m_groupStart + m_groupCount == m_ops.size(); }
    u32 Pending() const { return m_bits.color | m_bits.texture; }
    u32 FirstStageAlpha() const { return GrStageOpIsOrdered(m_colorOp) ? GR_TEXOP_LOAD : GR_TEXOP_FIRST_EFFECT; }

    const std::span<const u32> m_ops;
    const u32* const m_flags;
    const u32 m_pass;
    u32* const m_stageCount;
    GrStage* const m_stages;

    u32 m_currentPass = 0;
    u32 m_currentStage = 0;
    u32 m_groupStart = 0;
    u32 m_groupCount = 0;
    LayerBits m_bits;
    u32 m_colorOp = GR_TEXOP_LOAD;         // of the pass against what is already drawn
    u32 m_loadReversedOp = GR_TEXOP_LOAD;  // for the texture that a load op would have brought
    u32 m_stickyFlags = 0;                 // of the layers placed so far, as far as they hold for later stages
    bool m_forcedBreak = false;
    bool m_last = false;
};

// A group is a run of layers that may be placed in another order than they came in.
void CStageCompiler::ScanGroup() {
    const u32 layerCount = static_cast<u32>(m_ops.size()) - m_groupStart;
    ASSERT(layerCount);
    const u32* ops = &m_ops[m_groupStart];
    const u32* flags = m_flags + m_groupStart;
    const u32 reference = CheckLoadOp(ops[0]) ? 1 : 0;
    m_bits = {};
    u32 i = 0;
    for (; i < layerCount; ++i) {
        if (i && flags[i] & GR_TEXFLAG_WIREFRAME) {
            m_forcedBreak = true;
            break;
        }
        const u32 colorOp = ArgOp(flags[i]);
        const bool nonCommutative = colorOp != GR_TEXOPS && !(reference < layerCount && colorOp == ops[reference] &&
                                                              LAYER_OPS[colorOp].isCommutative);
        if (nonCommutative && (m_bits.nonCommutativeColor || (i && LAYER_OPS[ops[i]].reversed == GR_TEXOPS))) break;
        if (i > reference && !(ops[i] == ops[reference] && LAYER_OPS[ops[i]].isCommutative &&
                               (reference || LAYER_OPS[ops[i]].isStackable)))
            break;
        const u32 bit = 1u << i;
        if (flags[i] & GR_TEXFLAG_TEXTURE_IDENTITY) {
            ASSERT(colorOp != GR_TEXOPS);
            m_bits.identity |= bit;
            continue;
        }
        m_bits.texture |= bit;
        if (colorOp != GR_TEXOPS) m_bits.color |= bit;
        if (nonCommutative) m_bits.nonCommutativeColor |= bit;
    }
    m_groupCount = i;
}

void CStageCompiler::Place(u32 op, u32 alpha, u32 flags, i32 layer) {
    if (m_currentPass == m_pass) {
        ASSERT(m_currentStage < m_stageCount[m_pass]);
        m_stages[m_currentStage] = {op, alpha, flags | m_stickyFlags, layer, -1};
    }
    ++m_currentStage;
    m_stickyFlags |= flags & STICKY_FLAGS;
}

// A texture whose colour argument has to be applied first opens the pass.
void CStageCompiler::PlaceNonCommutative() {
    if (m_currentStage || !(m_bits.texture & m_bits.color)) return;
    const LayerBits* bits = &m_bits;
    ASSERT(bits->nonCommutativeColor == (bits->nonCommutativeColor & -bits->nonCommutativeColor));
    ASSERT(!bits->nonCommutativeColor || bits->nonCommutativeColor & bits->texture);
    const u32 candidates = bits->nonCommutativeColor ? bits->nonCommutativeColor : bits->texture & bits->color;
    const u32 layer = std::countr_zero(candidates);
    bool reversed = false;
    if (layer && CheckLoadOp(m_ops[m_groupStart]) && (m_bits.texture | m_bits.identity) & 1) {
        const u32 loadReversedOp = LAYER_OPS[m_ops[m_groupStart + layer]].reversed;
        ASSERT(loadReversedOp != GR_TEXOPS);
        if (loadReversedOp >= GR_TEXOP_FIRST_EFFECT && m_stageCount[m_currentPass] < 2) return;
        m_loadReversedOp = loadReversedOp;
        reversed = true;
    }
    const u32 flags = m_flags[m_groupStart + layer];
    const bool ordered = (reversed && GrStageOpIsOrdered(m_loadReversedOp)) || GrStageOpIsOrdered(m_colorOp);
    Place(ArgOp(flags), ordered ? ArgOp(flags) : u32{GR_TEXOP_FIRST_EFFECT}, flags,
          static_cast<i32>(m_groupStart + layer));
    const u32 others = ~(1u << layer);
    m_bits.texture &= others;
    m_bits.color &= others;
    m_bits.nonCommutativeColor &= others;
}

void CStageCompiler::PlaceTexture() {
    const u32 candidates = (m_bits.identity | m_bits.texture) & ~m_bits.nonCommutativeColor;
    if (NextIsLastStage() || !candidates) return;
    const u32 layer = std::countr_zero(candidates), bit = 1u << layer;
    const bool hasTexture = m_bits.texture & bit;
    const u32 colorOp = m_ops[m_groupStart + layer], flags = m_flags[m_groupStart + layer];
    const i32 texLayer = hasTexture ? static_cast<i32>(m_groupStart + layer) : NO_LAYER;
    if (!m_currentStage) {
        Place(GR_TEXOP_LOAD, FirstStageAlpha(), flags, texLayer);
    } else {
        ASSERT(CheckLoadOp(colorOp) || m_currentStage != 1 || m_loadReversedOp == GR_TEXOP_LOAD);
        Place(colorOp == GR_TEXOP_LOAD ? m_loadReversedOp : colorOp, GR_TEXOP_FIRST_EFFECT, flags, texLayer);
    }
    (hasTexture ? m_bits.texture : m_bits.identity) &= ~bit;
}

// The colour argument of a layer whose texture was placed before.
void CStageCompiler::PlaceColor() {
    const u32 candidates = m_bits.color & ~m_bits.nonCommutativeColor;
    if (NextIsLastStage() || m_bits.texture & ~m_bits.nonCommutativeColor || !candidates ||
        (m_loadReversedOp != GR_TEXOP_LOAD && m_currentStage == 1))
        return;
    const u32 bit = candidates & -candidates;
    const u32 layerFlags = m_flags[m_groupStart + std::countr_zero(candidates)];
    if (!m_currentStage) {
        m_colorOp = ArgOp(layerFlags);
        ASSERT(m_colorOp != GR_TEXOPS);
        Place(GR_TEXOP_LOAD, FirstStageAlpha(), layerFlags, NO_LAYER);
    } else {
        Place(ArgOp(layerFlags), GR_TEXOP_FIRST_EFFECT, layerFlags, NO_LAYER);
    }
    m_bits.identity &= ~bit;
    m_bits.color &= ~bit;
    m_bits.nonCommutativeColor &= ~bit;
}

bool CStageCompiler::IsPassFull() const {
    const u32 pending = Pending();
    return NextIsLastStage() || (m_bits.nonCommutativeColor && !(pending & ~m_bits.nonCommutativeColor)) ||
           (!CheckLoadOp(m_colorOp) && (!LAYER_OPS[m_colorOp].isStackable || !pending)) ||
           (!pending && (GroupReachesEnd() || m_forcedBreak)) || m_stickyFlags & GR_TEXFLAG_WIREFRAME;
}

void CStageCompiler::EndPass() {
    Place(m_colorOp, GR_TEXOPS, 0, NO_LAYER);
    m_bits.identity &= ~1u;  // the last stage covers it
    ASSERT(m_currentStage <= m_stageCount[m_currentPass]);
    ASSERT(m_currentPass == m_pass || m_currentStage == m_stageCount[m_currentPass]);
    if (m_currentPass == m_pass) m_stageCount[m_pass] = m_currentStage;
    m_currentStage = 0;
    m_loadReversedOp = GR_TEXOP_LOAD;
    m_stickyFlags &= ~GR_TEXFLAG_WIREFRAME;
    m_forcedBreak = false;
    m_colorOp = m_ops[m_groupStart + m_groupCount - 1];
    m_last = !Pending() && GroupReachesEnd();
}

bool CStageCompiler::Build(bool* last) {
    for (; m_groupStart < m_ops.size(); m_groupStart += m_groupCount) {
        ScanGroup();
        if (!m_currentStage) m_colorOp = m_ops[m_groupStart];
        m_loadReversedOp = GR_TEXOP_LOAD;
        while (m_bits.Any()) {
            PlaceNonCommutative();
            PlaceTexture();
            PlaceColor();
            if (!IsPassFull()) continue;
            const u32 ended = m_currentPass;
            EndPass();
            if (ended == m_pass || m_last) {
                *last = m_last;
                return ended == m_pass;
            }
            ++m_currentPass;
        }
    }
    return false;
}

}  // namespace

bool CheckLoadOp(u32 op) {
    return op <= GR_TEXOP_LOAD_ALPHA_TEST2;
}

bool GrStageOpIsOrdered(u32 op) {
    return op >= GR_TEXOP_FIRST_EFFECT || LAYER_OPS[op].reversed >= GR_TEXOP_FIRST_EFFECT ||
           op == GR_TEXOP_BLEND_PREMULTIPLIED || op == GR_TEXOP_BLEND_PREMULTIPLIED_INVERSE;
}

bool GrStageBuildPass(std::span<const u32> ops, const u32* flags, u32 pass, u32* stageCounts, GrStage* stages,
                      bool* last) {
    *last = false;
    return CStageCompiler(ops, flags, pass, stageCounts, stages).Build(last);
}
