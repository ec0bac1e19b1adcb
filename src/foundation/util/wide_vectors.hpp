#pragma once

// Before a function with a loop that gains from wide vectors: it is compiled twice, and the loader takes the one that the
// processor can run.
#ifdef __x86_64__
#define WITH_WIDE_VECTORS __attribute__((target_clones("avx2", "default")))
#else
#define WITH_WIDE_VECTORS
#endif
