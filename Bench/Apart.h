#pragma once
#include <string>
#include <vector>

#include "Base/Types.h"

// A run of the event system ends for good, so each is measured in a process of its own. That one starts this program
// anew: a fork would inherit the locks of earlier benchmarks, but not the threads that hold them. It has a folder and
// a home of its own, with the sample world in it.
//
//   const CApart s_idle("Idle", [] { return std::vector<f64>{...}; });
//   const std::vector<f64> results = s_idle.Measure();

class CApart {
public:
    using Run = std::vector<f64> (*)();
    CApart(const char* name, Run run);
    std::vector<f64> Measure() const;  // empty when the process fails, or takes ten minutes

    static int RunHere(const std::string& name);  // the process itself; answers its exit code

private:
    const std::string m_name;
};
