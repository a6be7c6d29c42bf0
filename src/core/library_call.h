#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "core/library_call.h"

namespace rowvane {

class RVInstance;

// A way out of an expression: to a function of the program, or to an answer that may take just as long a way
// round. While it lasts, the control whose expression it is can be asked but not changed, and so can all that
// share its rows, stand inside it or around it. Programs may only end them.
class HostCallback {
 public:
    explicit HostCallback(const RVInstance&);
    HostCallback();  // the same for all controls, where nobody knows which is at work
    ~HostCallback();
    HostCallback(const HostCallback&) = delete;
    HostCallback& operator=(const HostCallback&) = delete;

    // Behind the call: throws InstanceDestroyed when the program ended the control, or the one whose rows it
    // or a report around it shows.
    void throwIfDestroyed() const;

    // Whether any lasts on this thread: then messages wait, too.
    static bool isRunning();

 private:
    friend bool isInHostCallback(const RVInstance&);

    const std::uint32_t id_, rowsOwnerId_;
    std::vector<std::uint32_t> around_;  // owners of the rows in which the control stands
    const HostCallback* const outer_;
};

// A call into the library: of the program, or of whoever turns to a control of his own accord, as a message
// for its window does. Programs may end a control in the middle.
class LibraryCall {
 public:
    LibraryCall();
    ~LibraryCall();
    LibraryCall(const LibraryCall&) = delete;
    LibraryCall& operator=(const LibraryCall&) = delete;

    // Ends a control: nobody finds it any more, and its owner hears of nothing. Its memory stays until no
    // call is at work that began while it lived, so that those who still have to do with it need no check.
    static void destroy(std::unique_ptr<RVInstance>);

    // Tells the program something that needs no answer, so that it may do anything there: when nothing of the
    // library is at work on this thread any more.
    static void afterwards(std::function<void()> tell);

    // While the program hears or is asked something in the middle of work: what comes of its own calls, and
    // of people whom it lets in, it is told at once.
    class Pause {
     public:
        Pause();
        ~Pause();
        Pause(const Pause&) = delete;
        Pause& operator=(const Pause&) = delete;

     private:
        LibraryCall* const call_;
    };
    // Nothing outside of a pause.
    static void sendDeferred();

 private:
    const std::uint32_t youngest_;  // of the controls that lived when it began
    LibraryCall* const outer_;
    std::vector<std::unique_ptr<RVInstance>> ended_;
    int pauses_ = 0;
};

// Throws InstanceDestroyed when the control has ended: behind calls to the outside, where work must not go
// on.
void throwIfDestroyed(const RVInstance&);

// Whether nothing of the control may change now. The frame of the exported functions (host/api_frame.h)
// refuses by it, in one place for all.
bool isInHostCallback(const RVInstance&);

}  // namespace rowvane
