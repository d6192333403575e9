/*
 * Gives each constant name an index, its place in a list that grows and never shrinks, so an index
 * stays good once handed out. Asking for the index of an unknown name adds it with one register.
 */
#include <deque>
#include <string>

#include "Base/Log.h"
#include "Graphics/GrMaterial.h"

// A program of some hundred constants at most, registered when materials load: a plain list does.

namespace {

struct Constant {
    std::string name;
    u32 registerCount;
};
std::deque<Constant>& Constants() {  // names stay where they are
    static std::deque<Constant>& constants = *new std::deque<Constant>;
    return constants;
}

}  // namespace

u32 GrMatConstRegister(const char* name, u32 registerCount) {
    std::deque<Constant>& constants = Constants();
    for (u32 i = 0; i < constants.size(); ++i) {
        Constant& constant = constants[i];
        if (constant.name != name) continue;
        if (constant.registerCount != registerCount) {
            LogMsg(LOG_ERROR, "Constant %s already specified as %u registers not %u.", name, constant.registerCount,
                   registerCount);
            // The smaller count wins: a constant registered with 4 registers and later with 2 goes
            // on with 2.
            constant.registerCount = std::min(constant.registerCount, registerCount);
        }
        return i;
    }
    constants.push_back({name, registerCount});
    return static_cast<u32>(constants.size()) - 1;
}

u32 GrMatConstGetIndex(const char* name) {
    return GrMatConstRegister(name, 1);
}

const char* GrMatConstGetName(u32 constant) {
    return constant < Constants().size() ? Constants()[constant].name.c_str() : "";
}
