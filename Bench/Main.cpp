#include <benchmark/benchmark.h>

#include <cstdio>
#include <cstring>

#include "Apart.h"
#include "Platform/PlatSystem.h"

// Runs the benchmarks and prints a line for each pair of ours and a peer, or for ours alone.

namespace {

std::string ToText(f64 ns) {
    constexpr struct {
        f64 unit, end;
        const char* name;
    } UNITS[] = {{1, 1e4, "ns"}, {1e3, 1e7, "us"}, {1e6, 1e300, "ms"}};
    for (const auto& unit : UNITS) {
        char text[40];
        std::snprintf(text, sizeof text, "%8.1f %s", ns / unit.unit, unit.name);
        if (ns < unit.end) return text;
    }
    return {};
}

class CTable : public benchmark::BenchmarkReporter {
public:
    bool ReportContext(const Context&) override {
        std::printf("%-32s %11s %11s  %-12s %s\n", "work", "ours", "peer", "", "ratio");
        return true;
    }

    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) {
            const std::string& name = run.run_name.function_name;
            const Result result = {name.substr(0, name.find('/')), GetNs(run), GetNote(run)};
            const std::string author = name.substr(name.find('/') + 1);
            if (run.error_occurred) {
                std::printf("%-32s %s\n", name.c_str(), run.error_message.c_str());
                hasFailed = true;
            } else if (author == "ours") {
                PrintAlone();
                m_ours = result;
                m_hasPeer = false;
            } else {
                m_hasPeer = true;
                std::printf("%-32s %s %s  %-12s %.2f%s\n", result.work.c_str(), ToText(m_ours.ns).c_str(),
                            ToText(result.ns).c_str(), author.c_str(), m_ours.ns / result.ns,
                            (m_ours.note + result.note).c_str());
            }
        }
        std::fflush(stdout);
    }

    void Finalize() override { PrintAlone(); }

    bool hasFailed = false;

private:
    struct Result {
        std::string work;
        f64 ns = 0;
        std::string note;
    };

    static f64 GetNs(const Run& run) {
        const f64 time = run.run_name.time_type == "manual_time" ? run.GetAdjustedRealTime() : run.GetAdjustedCPUTime();
        return time * 1e9 / benchmark::GetTimeUnitMultiplier(run.time_unit);
    }
    static std::string GetNote(const Run& run) { return run.report_label.empty() ? "" : "  " + run.report_label; }
    void PrintAlone() {
        if (!m_hasPeer)
            std::printf("%-32s %s%s\n", m_ours.work.c_str(), ToText(m_ours.ns).c_str(), m_ours.note.c_str());
        m_hasPeer = true;
    }

    Result m_ours;
    bool m_hasPeer = true;
};

}  // namespace

int main(int argc, char** argv) {
    if (argc == 3 && !std::strcmp(argv[1], "--apart")) return CApart::RunHere(argv[2]);
    PlatMemoryKeep();  // as in the client, for all: else memory that comes and goes costs more than what it is for
    benchmark::Initialize(&argc, argv);
    if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 2;
    CTable table;
    benchmark::RunSpecifiedBenchmarks(&table);
    return table.hasFailed;
}
