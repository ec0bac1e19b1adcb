// The C++ runtime inside the library keeps a block for exceptions that are thrown when memory is short.
// Without this, each unloading of the library would leak it.

namespace __gnu_cxx { // NOLINT(bugprone-reserved-identifier)
void __freeres();     // NOLINT(bugprone-reserved-identifier)
}

namespace {

struct RuntimeMemory
{
	~RuntimeMemory() { __gnu_cxx::__freeres(); }
};

const RuntimeMemory runtime_memory;

}
