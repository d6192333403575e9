/*
 * Runs a function, known by name, in a child process and takes its results back through a pipe as
 * lines of text. The constructor files the function under its name, Measure starts the child with
 * that name, and RunHere looks it up there and prints what it returns.
 */
#include "Apart.h"

#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <map>

namespace {

// The table is made at the first call, so a static CApart in another source file can register
// before this file's statics exist.
std::map<std::string, CApart::Run>& Runs() {
    static std::map<std::string, CApart::Run> runs;
    return runs;
}

}  // namespace

CApart::CApart(const char* name, Run run) : m_name(name) {
    Runs()[name] = run;
}

std::vector<f64> CApart::Measure() const {
    namespace fs = std::filesystem;
    const fs::path program = fs::read_symlink("/proc/self/exe");
    std::string home = fs::temp_directory_path() / "BenchXXXXXX";
    if (!mkdtemp(home.data())) return {};
    fs::copy_file(program, home + "/Qz");
    fs::create_symlink(fs::path(program).replace_filename("Qz.snapshot"), home + "/Qz.snapshot");
    const std::string command = "exec timeout 600 env -u DISPLAY HOME=" + home + " XDG_CONFIG_HOME=" + home +
                                " XDG_DATA_HOME=" + home + " XDG_RUNTIME_DIR=" + home +
                                " BENCH_PROGRAMS='" + program.parent_path().native() + "' " + home + "/Qz --apart " +
                                m_name;
    std::vector<f64> results;
    if (std::FILE* const output = popen(command.c_str(), "r")) {
        for (f64 value; std::fscanf(output, "%lf", &value) == 1;)
            results.push_back(value);
        // A failed or timed-out child loses the numbers it had already printed, too.
        if (pclose(output)) results.clear();
    }
    fs::remove_all(home);
    return results;
}

int CApart::RunHere(const std::string& name) {
    for (const f64 value : Runs().at(name)())
        std::printf("%.17g\n", value);
    std::fflush(stdout);
    std::_Exit(0);  // what still runs has no end of its own
}
