#include "platform/parallel.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

namespace rowvane {

namespace {

// Starts a thread for each core except that of the caller, but not more than necessary.
std::vector<std::jthread> startThreads(std::size_t work, const std::function<void()>& run) {
    const std::size_t cores = std::max(1u, std::thread::hardware_concurrency());
    std::vector<std::jthread> threads;
    threads.reserve(cores);
    try {
        for (std::size_t i = 1; i < std::min(cores, work); ++i) threads.emplace_back(run);
        // The system can't create more threads; the existing ones are sufficient.
    } catch (const std::system_error&) {
    }
    return threads;
}

}  // namespace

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
        const std::vector<std::jthread> others = startThreads(count, run);
        run();
    }
    if (failure) std::rethrow_exception(failure);
}

void inOrder(std::size_t count, std::size_t most, const std::function<void(std::size_t)>& make,
             const std::function<bool(std::size_t)>& take) {
    std::mutex mutex;
    std::condition_variable changed;
    std::size_t next = 0, taken = 0, end = count;
    std::vector<bool> isMade(most);
    std::exception_ptr failure;

    // Calls a function without holding the lock.
    auto call = [&](std::unique_lock<std::mutex>& lock, const auto& work) {
        lock.unlock();
        std::exception_ptr thrown;
        try {
            work();
        } catch (...) {
            thrown = std::current_exception();
        }
        lock.lock();
        if (thrown) {
            failure = thrown;
            end = 0;
        }
        changed.notify_all();
    };
    auto makeNext = [&](std::unique_lock<std::mutex>& lock) {
        if (next >= std::min(end, taken + most)) return changed.wait(lock);
        const std::size_t number = next++;
        call(lock, [&] { make(number); });
        isMade[number % most] = true;
    };
    {
        const std::vector<std::jthread> others = startThreads(count, [&] {
            std::unique_lock lock(mutex);
            while (next < end) makeNext(lock);
        });
        std::unique_lock lock(mutex);
        while (taken < end) {
            if (!isMade[taken % most]) {
                makeNext(lock);
                continue;
            }
            bool goesOn = false;
            call(lock, [&] { goesOn = take(taken); });
            isMade[taken++ % most] = false;
            if (!goesOn) end = 0;
        }
        changed.notify_all();
    }
    if (failure) std::rethrow_exception(failure);
}

}  // namespace rowvane
