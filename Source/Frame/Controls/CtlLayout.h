#pragma once
#include "Frame/FrApi.h"

// Places the children of a frame in nested rows and columns. The owner makes the children, describes the tree once, and
// answers FRAME_MSG_LAYOUT with Arrange and FRAME_MSG_MEASURE with Measure. A missing or hidden child takes no space.
//
//   m_layout.BeginColumn(HPLACE_CENTER, VPLACE_TOP, true);
//   m_layout.AddFrame(CHILD_TITLE, HPLACE_FILL, VPLACE_TOP, true);
//   m_layout.AddCustom(3, HPLACE_LEFT, VPLACE_TOP);
//   m_layout.AddFrame(CHILD_TEXT, HPLACE_FILL, VPLACE_TOP, true)->SetDims({150, 0}, DIMS_MIN);
//   m_layout.End();

namespace Ui {

enum EHPlace : u32 { HPLACE_LEFT, HPLACE_CENTER, HPLACE_RIGHT, HPLACE_FILL };
enum EVPlace : u32 { VPLACE_TOP, VPLACE_CENTER, VPLACE_BOTTOM, VPLACE_FILL };
enum EDimsType : u32 { DIMS_MAX, DIMS_MIN, DIMS_FIXED };

class CLayout {
public:
    enum ENodeType : u32 { CODE_COLUMN, CODE_FRAME, CODE_CUSTOM, CODE_ROW };

    class SizeNode {
    public:
        void SetDims(Size2f dims, u32 dimsType);
        void SetBorder(const Rect4f& border);
        void SetKeepSpaceWhenHidden(bool keep);
        bool IsActive(FrameId frameId) const;

    private:
        friend class CLayout;
        i32 m_childCode = 0;
        f32 m_gap = 0;
        Size2f m_dims;
        u32 m_dimsType = DIMS_MAX;
        bool m_keepSpace = false;
        Rect4f m_border;
        u32 m_marginFlags = 0;  // FRAME_MARGIN_
        u32 m_nodeType = CODE_COLUMN;
    };

    CLayout() = default;
    ~CLayout();
    CLayout(const CLayout&) = delete;
    CLayout& operator=(const CLayout&) = delete;

    void SetFrame(FrameId frameId) { m_frameId = frameId; }
    void Clear();

    SizeNode* BeginColumn(u32 hPlace, u32 vPlace, bool stack);
    SizeNode* BeginRow(u32 hPlace, u32 vPlace, bool stack);
    SizeNode* AddFrame(i32 childCode, u32 hPlace, u32 vPlace, bool stack);
    SizeNode* AddCustom(f32 gap, u32 hPlace, u32 vPlace);
    void End();  // closes the innermost row or column

    void Arrange(const Rect4f& margins);
    Size2f Measure(Size2f maxDims);  // 0 = no limit

private:
    SizeNode* Add(u32 nodeType, u32 marginFlags);
    Size2f MeasureNode(u32* index, Size2f maxDims, u32 axis) const;
    void ArrangeNode(u32* index, Rect4f* margins, u32 axis) const;

    FrameId m_frameId = 0;
    TArray<SizeNode*> m_nodes;  // in order of the tree; null closes a row or column
};

}  // namespace Ui
