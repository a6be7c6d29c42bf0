#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/library_call.h"
#include "core/rows/blob_bytes.h"
#include "rowvane/documents.h"

namespace rowvane {

// The functions of the host program for one class of documents. Open documents keep the functions that they
// were loaded with.
struct DocumentServer {
    std::u16string className;
    RVDocumentServer functions;
};
using DocumentServerPointer = std::shared_ptr<const DocumentServer>;

// Registers a server, and replaces one with the same name, ignoring case. Null functions remove it. Returns
// false if required functions are missing.
bool registerDocumentServer(std::u16string_view className, const RVDocumentServer*);
// Returns the servers in the order in which they were registered.
std::vector<DocumentServerPointer> documentServers(RVDocumentKind);

// A document that is open in the host program. Callers hold their own pointer, because the host program can
// close any document during a call. If it destroys the control, the call throws InstanceDestroyed. The
// destructor closes the document when no other work is active.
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

    // Calls a function of the server. Returns 0 if the server doesn't have it.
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
    // Calls a function during work in which the control must not change.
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

// Opens a document with the first server that accepts the contents. Returns null if none does.
ProgramDocumentPointer loadDocument(const RVInstance&, RVDocumentKind, RVDocumentHandle,
                                    const BlobBytes::View& contents);
// Creates a document of a class, or from a template file. One of the two names is empty.
ProgramDocumentPointer makeDocument(const RVInstance&, RVDocumentKind, RVDocumentHandle,
                                    const std::u16string& className, const std::u16string& templateFile);

}  // namespace rowvane
