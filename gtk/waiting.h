#pragma once

#include <gtk/gtk.h>

#include <chrono>
#include <future>
#include <optional>
#include <thread>
#include <utility>

// Runs the main loop while the program waits for a printer, so that windows are still painted. The timer
// ensures that the loop continues when no events arrive.
class Waiting {
 public:
    Waiting() : timer_(g_timeout_add(rhythm, tick, this)) {}
    ~Waiting() { g_source_remove(timer_); }
    Waiting(const Waiting&) = delete;
    Waiting& operator=(const Waiting&) = delete;

    void turn() { gtk_main_iteration(); }
    // Returns the approximate waiting time in milliseconds.
    guint time() const { return ticks_ * rhythm; }

 private:
    static constexpr guint rhythm = 50;
    static gboolean tick(gpointer self) {
        ++static_cast<Waiting*>(self)->ticks_;
        return G_SOURCE_CONTINUE;
    }

    guint ticks_ = 0;
    const guint timer_;
};

// Runs a function in another thread and waits for its result. Returns nothing if it takes longer than
// `longest` milliseconds. The function then continues, so it must own its data.
template <typename Function>
auto inBackground(Function function, guint longest) -> std::optional<decltype(function())> {
    std::packaged_task task(std::move(function));
    auto result = task.get_future();
    std::thread([task = std::move(task)]() mutable {
        task();
        g_main_context_wakeup(nullptr);
    }).detach();
    Waiting waiting;
    while (result.wait_for(std::chrono::seconds(0)) != std::future_status::ready) {
        if (waiting.time() >= longest) return std::nullopt;
        waiting.turn();
    }
    return result.get();
}
