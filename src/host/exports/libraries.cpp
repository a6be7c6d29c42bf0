/*
 * Saves compiled reports as entries of library files and creates controls from such entries or
 * from memory. Saving reports a failed write in the control's messageText. When rvLoadLibrary
 * fails there is no control to hold a message, so the reason goes to lostMessage(). Loaded
 * instances pass through handOver, which gives their ownership to the host.
 */
#include "rowvane/libraries.h"

#include <memory>
#include <vector>

#include "core/definition/compile.h"
#include "crosstab/crosstab_requests.h"
#include "data/exchange/stored_rows.h"
#include "host/api_frame.h"
#include "host/exports/host_services.h"
#include "host/exports/lost_message.h"
#include "image/definition_image.h"
#include "image/stored_documents.h"
#include "platform/library_file.h"
#include "platform/text/text.h"

using namespace rowvane;

namespace {

// Returns the compiled definition. For a running report, this includes all changes to its properties.
std::string storedDefinition(RVInstance& instance) {
    // Without a running report, the instance is itself the definition. Otherwise the report is
    // described as source text, together with its rows, and compiled again. An empty result means
    // that this failed.
    if (!instance.running) return rvInstanceImageOut(instance);
    std::u16string error;
    const auto definition =
        compileFor(instance, describeReport(instance, u"rowvane.syntax") + definitionRows(instance), &error);
    return definition ? rvInstanceImageOut(*definition) : std::string();
}

RVHandle handOver(std::unique_ptr<RVInstance> instance, void* host) {
    if (!instance) return nullptr;
    // This is the key by which servicesOf later finds the host's callbacks.
    instance->hostContext = reinterpret_cast<std::uintptr_t>(host);
    return handleOf(*instance.release());  // freed by rvFree
}

}  // namespace

int32_t rvSaveLibrary(RVHandle control, const char16_t* library, const char16_t* entry) {
    const int32_t saved = guarded([=]() -> int32_t {
        RVInstance* instance = findControl(control);
        if (!instance || textOf(library).empty() || textOf(entry).empty()) return 0;
        const std::string definition = storedDefinition(*instance);
        if (definition.empty()) return 0;
        auto file = LibraryFile::open(toUtf8(textOf(library)), LibraryFile::Access::ReadWrite);
        const Status written =
            file ? file->writeReport(textOf(entry), {definition, rvOleImageOutContent(*instance)})
                 : file.error();
        if (!written) instance->messageText = std::u16string(textOf(library)) + u": " + written.error().text;
        return bool{written};
    });
    // Only a positive answer counts as saved, so the host gets 1 or 0 and no error code.
    return saved > 0;
}

RVHandle rvLoadLibrary(const char16_t* const* libraries, int32_t count, const char16_t* entry, void* host) {
    return guarded([=]() -> RVHandle {
        if (!libraries || count <= 0) return nullptr;
        std::vector<std::u16string> names;
        for (std::int32_t i = 0; i < count; ++i) names.emplace_back(textOf(libraries[i]));
        std::u16string& error = lostMessage();
        // Cleared first, so that a reason from an earlier call in this thread doesn't survive a
        // successful load.
        error.clear();
        return handOver(rowvane::loadFromLibrary(names, textOf(entry), &error, servicesOf(host)), host);
    });
}

RVHandle rvLoadMemory(const void* content, size_t length) {
    return guarded([=]() -> RVHandle {
        if (!content) return nullptr;
        // Without a host, the control has no services, because rvSetHostServices refuses a null
        // host.
        return handOver(rvInstanceImageIn({static_cast<const std::byte*>(content), length}, nullptr),
                        nullptr);
    });
}
