#include "platform/parallel.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

namespace rowvane {

void inParallel(std::size_t count, const std::function<void(std::size_t)>& work) {
    std::atomic<std::size_t> next = 0;
    std::exception_ptr failure;
    std::mutex mutex;
    auto run = [&] {
        try {
            for (std::size_t i = next++; i < count; i = next++) work(i);
        } catch (...) {
            next = count;
            std::lock_guard lock(mutex);
            failure = std::current_exception();
        }
    };
    {
        const std::size_t cores = std::max(1u, std::thread::hardware_concurrency());
        std::vector<std::jthread> threads;
        threads.reserve(cores);
        try {
            for (std::size_t i = 1; i < std::min(cores, count); ++i) threads.emplace_back(run);
        } catch (const std::system_error&) {  // the system gives no more; those that are there do the work
        }
        run();
    }
    if (failure) std::rethrow_exception(failure);
}

}  // namespace rowvane
