#pragma once
#include "Base/ErrReport.h"

// Shows a crash report to the user, who may add notes and mail it. For ErrStart, in a process of its own. The mail
// holds what the dialog shows, and nothing else.
void ErrDialogShow(const ErrReport& report);
