#include "documents/document_server.h"

#include <mutex>

#include "core/program_structs.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

struct Servers {
    std::mutex mutex;
    std::vector<DocumentServerPointer> all;
};
Servers& servers() {
    static Servers only;
    return only;
}

ProgramDocumentPointer opened(const HostCallback& call, const DocumentServerPointer& server, void* document) {
    ProgramDocumentPointer made = document ? std::make_shared<ProgramDocument>(server, document) : nullptr;
    call.throwIfDestroyed();
    return made;
}

}  // namespace

bool registerDocumentServer(std::u16string_view className, const RVDocumentServer* functions) {
    DocumentServer server{std::u16string(className), {}};
    if (functions) {
        server.functions = knownPart(*functions);
        const RVDocumentServer& own = server.functions;
        if (className.empty() || !own.load || !own.close || !own.contents || !own.draw) return false;
    }
    std::lock_guard lock(servers().mutex);
    std::erase_if(servers().all,
                  [&](const auto& other) { return equalCaseBlind(other->className, className); });
    if (functions) servers().all.push_back(std::make_shared<const DocumentServer>(std::move(server)));
    return true;
}

std::vector<DocumentServerPointer> documentServers(RVDocumentKind kind) {
    std::lock_guard lock(servers().mutex);
    std::vector<DocumentServerPointer> found = servers().all;
    std::erase_if(found, [kind](const auto& server) { return server->functions.kind != kind; });
    return found;
}

ProgramDocumentPointer loadDocument(const RVInstance& instance, RVDocumentKind kind, RVDocumentHandle place,
                                    const BlobBytes::View& bytes) {
    const HostCallback call(instance);
    for (const DocumentServerPointer& server : documentServers(kind)) {
        const RVDocumentServer& own = server->functions;
        if (auto document = opened(call, server, own.load(own.context, place, bytes.data(), bytes.size())))
            return document;
    }
    return nullptr;
}

ProgramDocumentPointer makeDocument(const RVInstance& instance, RVDocumentKind kind, RVDocumentHandle place,
                                    const std::u16string& className, const std::u16string& templateFile) {
    const HostCallback call(instance);
    for (const DocumentServerPointer& server : documentServers(kind)) {
        const RVDocumentServer& own = server->functions;
        if (!own.create || !(className.empty() || equalCaseBlind(className, server->className))) continue;
        void* document = own.create(own.context, place, className.empty() ? nullptr : className.c_str(),
                                    className.empty() ? templateFile.c_str() : nullptr);
        if (auto made = opened(call, server, document)) return made;
    }
    return nullptr;
}

}  // namespace rowvane
