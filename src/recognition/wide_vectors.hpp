#pragma once

// Before a function with a loop that gains from them: it is compiled for wide vectors too, and the processor chooses.
#if defined(__x86_64__) && !defined(__SANITIZE_ADDRESS__)
#define WITH_WIDE_VECTORS __attribute__((target_clones("avx2", "default")))
#else
#define WITH_WIDE_VECTORS
#endif
