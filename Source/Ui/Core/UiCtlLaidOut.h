#pragma once
#include "Frame/Controls/CtlLayout.h"
#include "Ui/Core/UiCtl.h"

// A controller whose rows and columns depend on its state: they are described anew whenever it is measured or laid out.

class CUiCtlLaidOut : public CUiCtl {
protected:
    // Its children's sizes count for its own.
    static constexpr u32 CHILD_STYLES = FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_PARENT_SIZE;

    class CLines : public Ui::CLayout {
    public:
        SizeNode* Line(i32 childCode) { return AddFrame(childCode, Ui::HPLACE_FILL, Ui::VPLACE_TOP, true); }
        void Gap(f32 height) { AddCustom(height, Ui::HPLACE_LEFT, Ui::VPLACE_TOP); }

        // Within a row; what fills it comes last.
        SizeNode* BeginLine(u32 vPlace = Ui::VPLACE_TOP) { return BeginRow(Ui::HPLACE_FILL, vPlace, true); }
        SizeNode* Left(i32 childCode) { return AddFrame(childCode, Ui::HPLACE_LEFT, Ui::VPLACE_CENTER, true); }
        SizeNode* Right(i32 childCode) { return AddFrame(childCode, Ui::HPLACE_RIGHT, Ui::VPLACE_CENTER, true); }
        SizeNode* Fill(i32 childCode) { return AddFrame(childCode, Ui::HPLACE_FILL, Ui::VPLACE_CENTER, true); }

        SizeNode* Rest(i32 childCode) { return AddFrame(childCode, Ui::HPLACE_FILL, Ui::VPLACE_FILL, true); }
    };
    virtual void Describe(CLines& lines) const = 0;  // within a column that fills the frame

    bool IsChildShown(i32 childCode) const { return Child(childCode) && FrameIsShown(Child(childCode)); }
    void Relayout() const {
        FrameInvalidateLayout(m_frameId);
        FrameInvalidateSize(m_frameId);
    }

private:
    void Build(CLines& lines) const {
        lines.SetFrame(m_frameId);
        lines.BeginColumn(Ui::HPLACE_FILL, Ui::VPLACE_FILL, true);
        Describe(lines);
        lines.End();
    }
    void OnFrameLayout(const FrameMsgLayout& layout) final {
        CLines lines;
        Build(lines);
        lines.Arrange({0, 0, std::max(layout.size.width, 0.f), std::max(layout.size.height, 0.f)});
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) final {
        CLines lines;
        Build(lines);
        *measure.size = lines.Measure(measure.maxSize);
    }
};

inline bool UiIsDoubleClick(const FrameMsgMouse& mouse) {
    return mouse.button == 0 && mouse.flags & 1;
}
