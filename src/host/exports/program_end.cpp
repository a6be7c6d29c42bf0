// Prevents the destruction of static objects when a program ends. Threads of a busy server may still generate
// pages then, and use these objects. The operating system frees all memory anyway. The compiler registers
// destructors of static objects by calling this function. The library has its own version, which ignores
// them.
extern "C" __attribute__((visibility("hidden"))) int __cxa_atexit(void (*)(void*), void*, void*) noexcept {
    return 0;
}
