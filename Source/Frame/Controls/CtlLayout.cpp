#include "Frame/Controls/CtlLayout.h"

#include "Base/BlockPool.h"
#include "Base/Math.h"

namespace Ui {

namespace {

constexpr f32 NO_LIMIT = 100000;

CBlockPool s_nodePool;

f32 OrNoLimit(f32 value) {
    return value == 0 ? NO_LIMIT : value;
}

Size2f Min(Size2f a, Size2f b) {
    return {std::min(a.width, b.width), std::min(a.height, b.height)};
}

// What a border takes off on both sides.
Size2f Padding(const Rect4f& border) {
    return {border.left + border.right, border.bottom + border.top};
}

u32 MarginFlagsFromPlace(u32 hPlace, u32 vPlace, bool stack) {
    u32 flags = 0;
    switch (hPlace) {
        case HPLACE_LEFT:
            flags |= FRAME_MARGIN_LEFT;
            break;
        case HPLACE_CENTER:
            flags |= FRAME_MARGIN_CENTER;
            break;
        case HPLACE_RIGHT:
            flags |= FRAME_MARGIN_RIGHT;
            break;
        case HPLACE_FILL:
            flags |= FRAME_MARGIN_FILL_H;
            break;
        default:
            ASSERT_SWITCH(hPlace);
    }
    switch (vPlace) {
        case VPLACE_TOP:
            flags |= FRAME_MARGIN_TOP;
            break;
        case VPLACE_CENTER:
            flags |= FRAME_MARGIN_CENTER;
            break;
        case VPLACE_BOTTOM:
            flags |= FRAME_MARGIN_BOTTOM;
            break;
        case VPLACE_FILL:
            flags |= FRAME_MARGIN_FILL_V;
            break;
        default:
            ASSERT_SWITCH(vPlace);
    }
    if (stack && hPlace != HPLACE_CENTER) flags |= FRAME_MARGIN_STACK_H;
    if (stack && vPlace != VPLACE_CENTER) flags |= FRAME_MARGIN_STACK_V;
    return flags;
}

// Only the direction in which the group stacks its children counts for a child.
u32 FlagsOnAxis(u32 marginFlags, u32 axis) {
    return marginFlags & (axis | ~(FRAME_MARGIN_STACK_H | FRAME_MARGIN_STACK_V));
}

// The edges that a gap covers.
u32 GetCustomEdges(u32 marginFlags) {
    if (!(marginFlags & FRAME_MARGIN_STACK_H)) marginFlags &= ~FRAME_MARGIN_HORIZONTAL_MASK;
    if (!(marginFlags & FRAME_MARGIN_STACK_V)) marginFlags &= ~FRAME_MARGIN_VERTICAL_MASK;
    return marginFlags;
}

constexpr u32 GroupAxis(u32 nodeType) {
    return nodeType == CLayout::CODE_ROW ? FRAME_MARGIN_STACK_H : FRAME_MARGIN_STACK_V;
}

bool IsPlacedOnAxis(u32 marginFlags, u32 axis) {
    return marginFlags & (axis == FRAME_MARGIN_STACK_H ? FRAME_MARGIN_HORIZONTAL_MASK : FRAME_MARGIN_VERTICAL_MASK);
}

// The border on the sides that a node hangs on: LEFT, RIGHT, else both; likewise up and down.
void CutNearBorder(u32 flags, const Rect4f& border, Rect4f* rect) {
    if (flags & FRAME_MARGIN_LEFT) {
        FrameMarginsInset(border.left, FRAME_MARGIN_LEFT, rect);
    } else if (flags & FRAME_MARGIN_RIGHT) {
        FrameMarginsInset(border.right, FRAME_MARGIN_RIGHT, rect);
    } else if (flags & (FRAME_MARGIN_CENTER | FRAME_MARGIN_FILL_H)) {
        FrameMarginsInset(border.left, FRAME_MARGIN_LEFT, rect);
        FrameMarginsInset(border.right, FRAME_MARGIN_RIGHT, rect);
    }
    if (flags & FRAME_MARGIN_BOTTOM) {
        FrameMarginsInset(border.bottom, FRAME_MARGIN_BOTTOM, rect);
    } else if (flags & FRAME_MARGIN_TOP) {
        FrameMarginsInset(border.top, FRAME_MARGIN_TOP, rect);
    } else if (flags & (FRAME_MARGIN_CENTER | FRAME_MARGIN_FILL_V)) {
        FrameMarginsInset(border.bottom, FRAME_MARGIN_BOTTOM, rect);
        FrameMarginsInset(border.top, FRAME_MARGIN_TOP, rect);
    }
}

// The border on the far side of a stacked node; one that doesn't stack on an axis takes no space there.
void CutFarBorder(u32 flags, const Rect4f& border, const Rect4f& margins, Rect4f* rect) {
    const Size2f padding = Padding(border);
    if (flags & FRAME_MARGIN_STACK_H) {
        if (flags & FRAME_MARGIN_LEFT) FrameMarginsInset(border.right, FRAME_MARGIN_LEFT, rect);
        if (flags & FRAME_MARGIN_RIGHT) FrameMarginsInset(border.left, FRAME_MARGIN_RIGHT, rect);
    } else if (padding.width != 0) {
        rect->left = margins.left;
        rect->right = margins.right;
    }
    if (flags & FRAME_MARGIN_STACK_V) {
        if (flags & FRAME_MARGIN_BOTTOM) FrameMarginsInset(border.top, FRAME_MARGIN_BOTTOM, rect);
        if (flags & FRAME_MARGIN_TOP) FrameMarginsInset(border.bottom, FRAME_MARGIN_TOP, rect);
    } else if (padding.height != 0) {
        rect->bottom = margins.bottom;
        rect->top = margins.top;
    }
}

// A group's own rectangle inside what it may use.
Rect4f GroupRect(u32 flags, Size2f size, const Rect4f& rect) {
    Rect4f group = rect;
    if (flags & FRAME_MARGIN_BOTTOM) {
        group.top = rect.bottom + size.height;
    } else if (flags & FRAME_MARGIN_TOP) {
        group.bottom = rect.top - size.height;
    } else if (flags & FRAME_MARGIN_CENTER && !(flags & FRAME_MARGIN_FILL_V)) {
        group.bottom = (rect.bottom + rect.top - size.height) / 2;
        group.top = group.bottom + size.height;
    }
    if (flags & FRAME_MARGIN_LEFT) {
        group.right = rect.left + size.width;
    } else if (flags & FRAME_MARGIN_RIGHT) {
        group.left = rect.right - size.width;
    } else if (flags & FRAME_MARGIN_CENTER && !(flags & FRAME_MARGIN_FILL_H)) {
        group.left = (rect.left + rect.right - size.width) / 2;
        group.right = group.left + size.width;
    }
    ASSERT(MathRectIsValid(group));
    return group;
}

}  // namespace

// ---- Nodes ----

void CLayout::SizeNode::SetDims(Size2f dims, u32 dimsType) {
    switch (dimsType) {
        case DIMS_MAX:
            m_dims = {OrNoLimit(dims.width), OrNoLimit(dims.height)};
            break;
        case DIMS_MIN:
        case DIMS_FIXED:
            m_dims = dims;
            break;
        default:
            ASSERT_SWITCH(dimsType);
    }
    m_dimsType = dimsType;
}

void CLayout::SizeNode::SetBorder(const Rect4f& border) {
    m_border = border;
}

void CLayout::SizeNode::SetKeepSpaceWhenHidden(bool keep) {
    m_keepSpace = keep;
}

bool CLayout::SizeNode::IsActive(FrameId frameId) const {
    ASSERT(frameId);
    if (m_nodeType != CODE_FRAME) return true;
    const FrameId childId = FrameGetChild(frameId, m_childCode);
    return childId && (m_keepSpace || FrameIsShown(childId));
}

// ---- Building ----

CLayout::~CLayout() {
    Clear();
}

void CLayout::Clear() {
    for (SizeNode* node : m_nodes) {
        if (node) s_nodePool.Delete(node);
    }
    m_nodes.Truncate(0);
}

CLayout::SizeNode* CLayout::Add(u32 nodeType, u32 marginFlags) {
    SizeNode* node = s_nodePool.New<SizeNode>();
    node->m_nodeType = nodeType;
    node->m_marginFlags = marginFlags;
    node->SetDims({}, DIMS_MAX);
    m_nodes.Add(node);
    return node;
}

CLayout::SizeNode* CLayout::BeginColumn(u32 hPlace, u32 vPlace, bool stack) {
    return Add(CODE_COLUMN, MarginFlagsFromPlace(hPlace, vPlace, stack));
}

CLayout::SizeNode* CLayout::BeginRow(u32 hPlace, u32 vPlace, bool stack) {
    return Add(CODE_ROW, MarginFlagsFromPlace(hPlace, vPlace, stack));
}

CLayout::SizeNode* CLayout::AddFrame(i32 childCode, u32 hPlace, u32 vPlace, bool stack) {
    ASSERT(m_nodes.Count() != 0);
    SizeNode* node = Add(CODE_FRAME, MarginFlagsFromPlace(hPlace, vPlace, stack));
    node->m_childCode = childCode;
    return node;
}

CLayout::SizeNode* CLayout::AddCustom(f32 gap, u32 hPlace, u32 vPlace) {
    const u32 marginFlags = MarginFlagsFromPlace(hPlace, vPlace, true);
    ASSERT(!(marginFlags & (FRAME_MARGIN_FILL_H | FRAME_MARGIN_FILL_V)));
    SizeNode* node = Add(CODE_CUSTOM, marginFlags);
    node->m_gap = gap;
    return node;
}

void CLayout::End() {
    ASSERT(m_nodes.Count());
    m_nodes.Add(nullptr);
}

// ---- Measuring ----

Size2f CLayout::Measure(Size2f maxDims) {
    if (m_nodes.IsEmpty()) return {};
    ASSERT(m_frameId);
    u32 index = 0;
    const Size2f size =
        MeasureNode(&index, {OrNoLimit(maxDims.width), OrNoLimit(maxDims.height)}, FRAME_MARGIN_STACK_V);
    ASSERT(index == m_nodes.Count() - 1);
    ASSERT(*m_nodes.Top() == nullptr);
    return size;
}

// Leaves the index on the node's last entry: a group's null, else the node itself.
Size2f CLayout::MeasureNode(u32* index, Size2f maxDims, u32 axis) const {
    const SizeNode* node = m_nodes[*index];
    const bool isActive = node->IsActive(m_frameId);
    const Size2f padding = Padding(node->m_border);
    const bool isFixed = node->m_dimsType == DIMS_FIXED;
    const bool skipQuery = isFixed && node->m_dims.width != 0 && node->m_dims.height != 0;
    Size2f local = maxDims;
    if (node->m_dimsType == DIMS_MAX) {
        local = Min(local, node->m_dims);
    } else if (isFixed && !skipQuery) {
        if (node->m_dims.width != 0) local.width = node->m_dims.width;
        if (node->m_dims.height != 0) local.height = node->m_dims.height;
    }
    local = {std::max(local.width - padding.width, 0.f), std::max(local.height - padding.height, 0.f)};

    Size2f size;
    switch (node->m_nodeType) {
        case CODE_ROW:
        case CODE_COLUMN: {
            const u32 groupAxis = GroupAxis(node->m_nodeType);
            for (++*index; const SizeNode* child = m_nodes[*index]; ++*index) {
                const Size2f childSize = Min(MeasureNode(index, local, groupAxis), local);
                if (skipQuery) continue;
                ASSERT(IsPlacedOnAxis(child->m_marginFlags, groupAxis));
                const bool isStacked = child->m_marginFlags & (FRAME_MARGIN_STACK_H | FRAME_MARGIN_STACK_V);
                if (node->m_nodeType == CODE_ROW) {
                    if (isStacked) {
                        size.width += childSize.width;
                        local.width -= childSize.width;
                    }
                    size.height = std::max(size.height, childSize.height);
                } else {
                    if (isStacked) {
                        size.height += childSize.height;
                        local.height -= childSize.height;
                    }
                    size.width = std::max(size.width, childSize.width);
                }
            }
            break;
        }
        case CODE_FRAME:
            if (!isActive || skipQuery) break;
            size = FrameMeasure(FrameGetChild(m_frameId, node->m_childCode), local);
            if (local.width == 0) size.width = 0;  // 0 asked without a limit
            if (local.height == 0) size.height = 0;
            break;
        case CODE_CUSTOM: {
            const u32 edges = GetCustomEdges(FlagsOnAxis(node->m_marginFlags, axis));
            if (edges & (FRAME_MARGIN_LEFT | FRAME_MARGIN_RIGHT))
                size.width = node->m_gap;
            else if (edges & (FRAME_MARGIN_BOTTOM | FRAME_MARGIN_TOP))
                size.height = node->m_gap;
            break;
        }
        default:
            ASSERT_SWITCH(node->m_nodeType);
    }

    if (isActive) {
        const bool isMin = node->m_dimsType == DIMS_MIN;
        if (node->m_dims.width != 0 && (isFixed || (isMin && size.width < node->m_dims.width)))
            size.width = node->m_dims.width;
        if (node->m_dims.height != 0 && (isFixed || (isMin && size.height < node->m_dims.height)))
            size.height = node->m_dims.height;
        size.width += padding.width;
        size.height += padding.height;
    }
    return size;
}

// ---- Arranging ----

void CLayout::Arrange(const Rect4f& margins) {
    if (m_nodes.IsEmpty()) return;
    ASSERT(m_frameId);
    u32 index = 0;
    Rect4f rest = margins;
    ArrangeNode(&index, &rest, FRAME_MARGIN_STACK_V);
    ASSERT(index == m_nodes.Count() - 1);
    ASSERT(*m_nodes.Top() == nullptr);
}

void CLayout::ArrangeNode(u32* index, Rect4f* margins, u32 axis) const {
    ASSERT(MathRectIsValid(*margins));
    const SizeNode* node = m_nodes[*index];
    const bool isActive = node->IsActive(m_frameId);
    const Size2f padding = Padding(node->m_border);
    u32 flags = FlagsOnAxis(node->m_marginFlags, axis);
    Rect4f rect = *margins;
    if (isActive) CutNearBorder(flags, node->m_border, &rect);

    switch (node->m_nodeType) {
        case CODE_ROW:
        case CODE_COLUMN: {
            Size2f available{margins->Width(), margins->Height()};
            if (node->m_dimsType == DIMS_MAX) available = Min(available, node->m_dims);
            const u32 groupAxis = GroupAxis(node->m_nodeType);
            u32 measureIndex = *index;
            Size2f size = MeasureNode(&measureIndex, available, groupAxis);
            size = {std::max(size.width - padding.width, 0.f), std::max(size.height - padding.height, 0.f)};
            Rect4f group = GroupRect(flags, size, rect);
            for (++*index; const SizeNode* child = m_nodes[*index]; ++*index) {
                ASSERT(IsPlacedOnAxis(child->m_marginFlags, groupAxis));
                ArrangeNode(index, &group, groupAxis);
            }
            if (flags & FRAME_MARGIN_STACK_V) {
                if (const u32 edge = flags & (FRAME_MARGIN_BOTTOM | FRAME_MARGIN_TOP))
                    FrameMarginsInset(size.height, edge, &rect);
            } else if (flags & FRAME_MARGIN_STACK_H) {
                if (const u32 edge = flags & (FRAME_MARGIN_LEFT | FRAME_MARGIN_RIGHT))
                    FrameMarginsInset(size.width, edge, &rect);
            }
            break;
        }
        case CODE_FRAME: {
            if (!isActive) return;
            FrameMarginsParams params;
            const auto input = [&](f32 dims, f32 pad, bool fills, u32 fixed, f32* value) {
                if (dims == 0) return;
                const bool isFixed = node->m_dimsType == DIMS_FIXED && !fills;
                const bool isMin = node->m_dimsType == DIMS_MIN;
                params.inputMask |= isFixed ? fixed : isMin ? fixed << 2 : fixed << 1;
                *value = isFixed || isMin ? dims : std::max(dims - pad, 0.f);
            };
            input(node->m_dims.width, padding.width, flags & FRAME_MARGIN_FILL_H, FrameMarginsParams::INPUT_WIDTH,
                  &params.width);
            input(node->m_dims.height, padding.height, flags & FRAME_MARGIN_FILL_V, FrameMarginsParams::INPUT_HEIGHT,
                  &params.height);
            FrameMarginsLayout(FrameGetChild(m_frameId, node->m_childCode), flags, &rect, &params);
            break;
        }
        case CODE_CUSTOM:
            flags = GetCustomEdges(flags);
            FrameMarginsInset(node->m_gap, flags, &rect);
            break;
        default:
            ASSERT_SWITCH(node->m_nodeType);
    }
    if (isActive) CutFarBorder(flags, node->m_border, *margins, &rect);
    ASSERT(MathRectIsValid(rect));
    *margins = rect;
}

}  // namespace Ui
