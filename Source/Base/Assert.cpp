#include "Base/Assert.h"

#include "Base/ErrReport.h"

void AssertFail(const char* expression, const char* file, u32 line) {
    PlatRegisters registers;
    PlatRegistersOfCaller(&registers);  // the report begins at the check
    ErrFatalReport(expression, file, line, registers);
}
