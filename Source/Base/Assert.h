#pragma once
#include <source_location>

#include "Base/Types.h"

// A broken contract ends the program with a report that carries the text of the expression and the
// place in the source. Assertions stay on in the program that players run. What a file, a server or a
// user can cause is never an assertion.
//
//   ASSERT(index < m_count);
//   switch (method) { ...; default: ASSERT_SWITCH(method); }
//   ASSERT_FAIL("Prop FileExists");

[[noreturn]] void AssertFail(const char* expression, const char* file, u32 line);

#define ASSERT(expression) \
    (__builtin_expect(!!(expression), 1) ? (void)0 : AssertFail(#expression, __FILE__, __LINE__))
#define ASSERT_FAIL(text) AssertFail(text, __FILE__, __LINE__)
#define ASSERT_SWITCH(variable) AssertFail("No valid case for switch variable '" #variable "'", __FILE__, __LINE__)
