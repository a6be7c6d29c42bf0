#pragma once

#include <cstdint>
#include <functional>

namespace rowvane {

class RVInstance;

// A way out of an expression: to a function of the program, or to an answer that may take just as long a way
// round. While it lasts, the control whose expression it is can be asked but not changed, and so can all that
// share its rows, stand inside it or around it. Programs may only end them.
class ProgramCall {
 public:
    explicit ProgramCall(const RVInstance&);
    ~ProgramCall();
    ProgramCall(const ProgramCall&) = delete;
    ProgramCall& operator=(const ProgramCall&) = delete;

    // Behind the call: throws InstanceGone when the program ended the control, or the one whose rows it
    // shows.
    void comeBack() const;

    // Whether any lasts on this thread: then messages wait, too.
    static bool isRunning();

 private:
    friend bool waitsForProgram(const RVInstance&);

    const std::uint32_t id_, rowsOwnerId_;
    const ProgramCall* const outer_;
};

// A call of the program into the library.
class LibraryCall {
 public:
    LibraryCall();
    ~LibraryCall();
    LibraryCall(const LibraryCall&) = delete;
    LibraryCall& operator=(const LibraryCall&) = delete;

    // Calls the program when nothing of the library is at work on this thread any more, so that it may end
    // any control: behind the outermost call, or at once.
    static void afterwards(std::function<void()> call);
};

// Tells the program something in the middle of work that can't stop there. Controls that it ends meanwhile
// end afterwards.
class ProgramNotice {
 public:
    ProgramNotice();
    ~ProgramNotice();
    ProgramNotice(const ProgramNotice&) = delete;
    ProgramNotice& operator=(const ProgramNotice&) = delete;

    static bool isRunning();
};

// Whether nothing of the control may change now. The frame of the exported functions (host/api_frame.h)
// refuses by it, in one place for all.
bool waitsForProgram(const RVInstance&);

}  // namespace rowvane
