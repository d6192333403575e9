#pragma once
#include <vector>

#include "Base/Types.h"

// How far loading or converting a map has come, from 0 to 1. A task takes a share of the task around it, and only a
// finished one moves the bar:
//
//   progress.Push(0.5f);
//   ...
//   progress.Pop();

using MsProgressCallback = void (*)(void* user, f32 progress);

class CMsProgress {
public:
    explicit CMsProgress(MsProgressCallback callback = nullptr, void* user = nullptr)
        : m_callback(callback), m_user(user) {}

    void Push(f32 cost);  // at most 1
    void Pop();
    void Report(f32 progress) const {
        if (m_callback) m_callback(m_user, progress);
    }

private:
    struct Task {
        f32 start, end;
    };
    MsProgressCallback m_callback;
    void* m_user;
    f32 m_nextStart = 0;
    std::vector<Task> m_tasks{{0, 1}};
};
