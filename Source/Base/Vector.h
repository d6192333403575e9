#pragma once

// Loops that the compiler turns into vector instructions. MULTIVERSION builds a function for wider vectors, too; the
// best version for the processor is chosen at program start. What such a function calls is ALWAYS_INLINE, or it would
// stay narrow.

#define ALWAYS_INLINE [[gnu::always_inline]] inline

// The choice is made before the thread sanitizer has started, which it doesn't survive; clang names the
// processors otherwise.
#if defined(__clang__) || defined(__SANITIZE_THREAD__)
#define MULTIVERSION
#else
#define MULTIVERSION [[gnu::target_clones("default", "arch=x86-64-v3", "arch=x86-64-v4")]]
#endif
