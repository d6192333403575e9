#include "Base/Assert.h"

#include <cstdio>
#include <cstdlib>

void AssertFail(const char* expression, const char* file, u32 line) {
    std::fprintf(stderr, "Assertion: %s\n%s(%u)\n", expression, file, line);
    std::_Exit(1);
}
