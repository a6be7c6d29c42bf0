#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "core/library_call.h"

// Calls between the library and the host program. The library calls the host program in three ways:
//
// - Events are sent between two steps of the library's work, by notifyHost (core/notify.h). An event handler
//   can do anything, including destroying the control: then notifyHost throws InstanceDestroyed. The memory
//   of the control and its objects stays valid until all active calls have returned. So other code only has
//   to check for destruction (throwIfDestroyed) where the work must stop.
// - Notifications that need no result are deferred by LibraryCall::afterwards. They are sent when no other
//   work is active, or before the library waits for the user. The host program can do anything then, too.
// - Queries happen in the middle of work, within a HostCallback: for example, functions in expressions. The
//   host program can read or destroy the control, but not modify it.

namespace rowvane {

class RVInstance;

// Marks a query: the host program is called in the middle of work with a control. Until the object is
// destroyed, the host program can read or destroy this control, but not modify it. The same applies to the
// controls that show the same rows, and to the reports inside and around them.
//
// Use it also for work of the library that an expression starts and that can call the host program itself.
class HostCallback {
 public:
    // For a query on behalf of one control.
    explicit HostCallback(const RVInstance&);
    HostCallback();  // for a query that can occur during work with any control
    ~HostCallback();
    HostCallback(const HostCallback&) = delete;
    HostCallback& operator=(const HostCallback&) = delete;

    // Call this after the host program has returned. Throws InstanceDestroyed if the control no longer
    // exists, or the owner of the rows that it or a report around it shows.
    void throwIfDestroyed() const;

    // Returns true if a query is active on this thread. The library doesn't process window messages then.
    static bool isRunning();

 private:
    friend bool isInHostCallback(const RVInstance&);

    const std::uint32_t id_, rowsOwnerId_;
    std::vector<std::uint32_t> outerRowsOwners_;  // the owners of the rows of the reports around it
    const HostCallback* const outer_;
};

// Marks a call into the library. The exported functions create this object (host/api_frame.h). Code that
// isn't called by the host program, such as a window procedure, must create one first.
//
// Controls that are destroyed during the call stay in memory until it ends, and so do objects of a report
// that an event handler destroys. This only applies to controls that existed when it began, and to the
// reports inside them: to work with a newer one, create another LibraryCall.
class LibraryCall {
 public:
    LibraryCall();
    ~LibraryCall();
    LibraryCall(const LibraryCall&) = delete;
    LibraryCall& operator=(const LibraryCall&) = delete;

    // Withdraws and destroys a control. Its memory is freed when all calls have returned that began during
    // its lifetime. So code that is still working with the control can access it safely.
    static void destroy(std::unique_ptr<RVInstance>);
    // Removes a control from the host program: it can no longer be found by its id, and sends no more events.
    static void withdraw(RVInstance&);
    // Frees a part that the caller has removed from a control, such as an object of a band. If an event
    // handler has interrupted a call that can be using the part, its memory is freed when this call has
    // returned.
    static void destroyLater(const RVInstance& control, std::shared_ptr<void> part);

    // Sends a notification that needs no result: `notify` calls the host program, which can do anything then.
    // It is deferred until no other work is active on this thread, or until the library waits for the user.
    static void afterwards(std::function<void()> notify);

    // Call this before you change the state of an object that other work may be using. If an event handler
    // has interrupted such work, `restore` is called when the handler returns. If there are several for one
    // object, only the first is called.
    static void restoreAfterEvent(const void* object, std::function<void()> restore);

    // Exists while the host program handles an event or shows a dialog. Notifications that are caused
    // meanwhile are sent without waiting for the outer call to return.
    class Pause {
     public:
        Pause();
        ~Pause();
        Pause(const Pause&) = delete;
        Pause& operator=(const Pause&) = delete;

     private:
        LibraryCall* const call_;
    };
    // Sends the deferred notifications. Does nothing if a call is active that isn't paused.
    static void sendDeferred();

 private:
    enum class Users : std::uint8_t { AllCalls, InterruptedCalls };
    // Keeps memory until these calls have returned, if they began during the lifetime of the control.
    static void keep(const RVInstance& control, std::shared_ptr<void> memory, Users);

    const std::uint32_t newestControl_;  // the id of the newest control when the call began
    LibraryCall* const outer_;
    std::vector<std::shared_ptr<void>> destroyed_;  // freed in this order: objects before their control
    int pauses_ = 0;
    std::map<const void*, std::function<void()>> restored_;  // see restoreAfterEvent
};

// Throws InstanceDestroyed if the control or a report around it no longer exists. Call this after work that
// can send events, if the caller must not continue without the control.
void throwIfDestroyed(const RVInstance&);

// Returns true if a query is active that doesn't allow changes of this control. The exported functions then
// return an error (host/api_frame.h), and the window procedure ignores user input.
bool isInHostCallback(const RVInstance&);

}  // namespace rowvane
