#include "snapshot/definition_stream.h"

#include "core/definition/compile.h"
#include "core/definition/load_library.h"
#include "platform/storage/open_element.h"
#include "platform/storage/stream_reader.h"
#include "platform/text/code_page.h"
#include "snapshot/elements.h"

namespace rowvane {

namespace {

std::u16string readText(std::span<const std::byte> bytes, TextForm form) {
    if (form == TextForm::Wide) return wideText(bytes);
    const std::string_view narrow(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    return CodePage::current().decodeLossy(narrow.substr(0, narrow.find('\0')));
}

// Returns the version after the signature of a compiled definition.
int imageVersion(RVStream& stream) {
    StreamReader reader(stream);
    reader.skip(3);
    int version = 0;
    for (std::byte digit : reader.readBytes(4)) version = version * 10 + static_cast<int>(digit) - '0';
    return version;
}

}  // namespace

std::optional<TextForm> textForm(RVStorage& storage) {
    if (const Held<RVStream> format = streamIn(storage, element::format)) {
        constexpr int firstWideVersion = 100;
        StreamReader reader(*format);
        reader.skip(2);
        return reader.readUShort() >= firstWideVersion ? TextForm::Wide : TextForm::Narrow;
    }
    const Held<RVStream> object = streamIn(storage, element::object);
    if (!object) return std::nullopt;
    constexpr int firstWideImage = 1000;
    return imageVersion(*object) >= firstWideImage ? TextForm::Wide : TextForm::Narrow;
}

std::unique_ptr<RVInstance> readDefinition(RVStorage& storage, const std::u16string& object,
                                           const std::u16string& source, TextForm form, HostVm* host,
                                           std::u16string* error) {
    const Held<RVStream> compiled = streamIn(storage, object);
    if (!compiled) return nullptr;
    if (const Held<RVStream> text = streamIn(storage, source)) {
        StreamReader reader(*text);
        std::u16string ignored;  // the caller has its own message
        auto report = compileDefinition(readText(reader.readBytes(reader.remaining()), form),
                                        error ? error : &ignored, host);
        if (report) return report;
    }
    StreamReader reader(*compiled);
    return rvInstanceImageIn(reader.readBytes(reader.remaining()), host);
}

std::unordered_map<std::u16string, int> readReportList(RVStorage& storage, TextForm form) {
    std::unordered_map<std::u16string, int> reports;
    const Held<RVStream> stream = streamIn(storage, element::reportList);
    if (!stream) return reports;
    StreamReader reader(*stream);
    const std::size_t nameSize = (longestReportName + 1) * (form == TextForm::Wide ? 2 : 1);
    const std::uint32_t count = reader.readULong();
    if (count > reader.remaining() / (nameSize + 2)) return reports;
    for (std::uint32_t i = 0; i < count; ++i) {
        std::u16string name = readText(reader.readBytes(nameSize), form);
        reports.emplace(std::move(name), reader.readUShort());
    }
    return reader.failed() ? std::unordered_map<std::u16string, int>() : reports;
}

}  // namespace rowvane
