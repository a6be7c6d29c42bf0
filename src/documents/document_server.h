#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/library_call.h"
#include "rowvane/documents.h"

namespace rowvane {

// The functions of a program for its documents. Open documents keep those that they were loaded with.
struct DocumentServer {
    std::u16string className;
    RVDocumentServer functions;
};
using DocumentServerPointer = std::shared_ptr<const DocumentServer>;

// In place of one with this name, in any case; without functions it goes. False when some are missing that it
// can't do without.
bool registerDocumentServer(std::u16string_view className, const RVDocumentServer*);
// In the order in which they were registered.
std::vector<DocumentServerPointer> documentServers(RVDocumentKind);

// A document that a program has open. Whoever calls it holds a pointer of his own: the program may close
// anything meanwhile. It may end the control as well: InstanceDestroyed. It hears of the end when all else is
// done.
class ProgramDocument {
 public:
    ProgramDocument(DocumentServerPointer server, void* document)
        : server_(std::move(server)), document_(document) {}
    ~ProgramDocument() {
        LibraryCall::afterwards(
            [server = server_, document = document_] { server->functions.close(document); });
    }
    ProgramDocument(const ProgramDocument&) = delete;
    ProgramDocument& operator=(const ProgramDocument&) = delete;

    const RVDocumentServer& server() const { return server_->functions; }

    // Calls a function; one that the program left out answers 0.
    template <typename... Parameters, typename... Arguments>
    int call(const RVInstance& instance, int (*function)(void*, Parameters...), Arguments... arguments) {
        const int answer = function ? function(document_, arguments...) : 0;
        throwIfDestroyed(instance);
        return answer;
    }
    template <typename... Parameters, typename... Arguments>
    void call(const RVInstance& instance, void (*function)(void*, Parameters...), Arguments... arguments) {
        if (function) function(document_, arguments...);
        throwIfDestroyed(instance);
    }
    // The same while the control is at work and must not change.
    template <typename Function, typename... Arguments>
    auto ask(const RVInstance& instance, Function function, Arguments... arguments) {
        const HostCallback guard(instance);
        return call(instance, function, arguments...);
    }

 private:
    DocumentServerPointer server_;
    void* document_;
};
using ProgramDocumentPointer = std::shared_ptr<ProgramDocument>;

// The first program that takes the contents. Null when none does.
ProgramDocumentPointer loadDocument(const RVInstance&, RVDocumentKind, RVDocumentHandle,
                                    std::span<const std::byte> contents);
// A new one, of a class or after a file: one of the two names is empty.
ProgramDocumentPointer makeDocument(const RVInstance&, RVDocumentKind, RVDocumentHandle,
                                    const std::u16string& className, const std::u16string& templateFile);

}  // namespace rowvane
