#pragma once

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "core/definition/describe.h"
#include "core/instance.h"
#include "platform/storage/container.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"

namespace rowvane {

inline std::string rowsOf(RVInstance& instance) {
    return toUtf8(describeProperties(instance, u"rowvane.syntax.data"));
}

inline std::string contentOf(RVStorage& storage, const char16_t* name) {
    Held<RVStream> stream;
    if (storage.OpenStream(name, nullptr, 0, 0, stream.fill()) != RV_STG_OK) return "missing";
    RVStorageElement element{};
    stream->Stat(&element, 0);
    std::string content(element.size, '\0');
    stream->Read(content.data(), static_cast<std::uint32_t>(content.size()), nullptr);
    return content;
}

inline void replaceStream(RVStorage& storage, const char16_t* name, std::string_view content) {
    Held<RVStream> stream;
    ASSERT_EQ(storage.CreateStream(name, 0, 0, 0, stream.fill()), RV_STG_OK);
    ASSERT_EQ(stream->Write(content.data(), static_cast<std::uint32_t>(content.size()), nullptr), RV_STG_OK);
}

}  // namespace rowvane
