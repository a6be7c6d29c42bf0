// A program may end while its threads still make pages, as busy servers do. The compiler asks this function
// to destroy the library's static objects then, under the hands of those threads. The system takes everything
// back anyway, so that nothing has to be destroyed: this one, which is the library's own, forgets what it is
// asked.
extern "C" __attribute__((visibility("hidden"))) int __cxa_atexit(void (*)(void*), void*, void*) noexcept {
    return 0;
}
