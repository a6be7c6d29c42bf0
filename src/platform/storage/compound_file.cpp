/*
 * Reads and writes OLE compound files through libgsf. Reading walks the library's folders
 * recursively and builds a tree of storages and streams, in which each stream keeps its own
 * library input and fetches bytes when they are asked for. Writing handles a single stream, which
 * is padded, packed in memory and returned as a string. Both directions start the library first.
 */
#include "platform/storage/compound_file.h"

#include <gsf/gsf.h>

#include <cstring>
#include <memory>

#include "platform/storage/container.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

struct Unref {
    void operator()(void* object) const { g_object_unref(object); }
};
template <typename Object>
using Reference = std::unique_ptr<Object, Unref>;

// Suppresses the messages that libgsf prints about damaged files. Our functions report the error.
class Quiet {
 public:
    Quiet()
        : handler_(g_log_set_handler(
              domain, levels, [](auto...) {}, nullptr)) {}
    ~Quiet() { g_log_remove_handler(domain, handler_); }
    // A copy would remove the same handler a second time.
    Quiet(const Quiet&) = delete;
    Quiet& operator=(const Quiet&) = delete;

 private:
    static constexpr const char* domain = "libgsf:msole";
    static constexpr auto levels = static_cast<GLogLevelFlags>(G_LOG_LEVEL_CRITICAL | G_LOG_LEVEL_WARNING);
    guint handler_;
};

class CompoundStream final : public ByteSource {
 public:
    explicit CompoundStream(Reference<GsfInput> input) : input_(std::move(input)) {}

    // Seeks before each read, so the result doesn't depend on where an earlier read left the
    // input.
    bool read(std::uint64_t position, std::span<std::byte> to) override {
        if (to.empty()) return true;
        const Quiet quiet;
        return !gsf_input_seek(input_.get(), static_cast<gsf_off_t>(position), G_SEEK_SET) &&
               gsf_input_read(input_.get(), to.size(), reinterpret_cast<guint8*>(to.data()));
    }

 private:
    Reference<GsfInput> input_;
};

bool readElements(RVStgStorage& storage, GsfInfile* folder) {
    // The root has level 0, so storages down to level 32 are accepted. A deeper one makes the
    // whole file fail.
    if (storage.level() > mostStorageLevels) return false;
    for (int i = 0; i < gsf_infile_num_children(folder); ++i) {
        Reference<GsfInput> child(gsf_infile_child_by_index(folder, i));
        const char* name = gsf_infile_name_by_index(folder, i);
        if (!child || !name) return false;
        // The library gives -1 for an element that can't have children and 0 for an empty storage,
        // so the comparison with 0 keeps empty storages.
        const bool isStorage =
            GSF_IS_INFILE(child.get()) && gsf_infile_num_children(GSF_INFILE(child.get())) >= 0;
        if (isStorage) {
            auto inner = Held<RVStgStorage>::taken(
                new RVStgStorage(fromUtf8(name), RVStgStorage::Root::None, storage.level() + 1));
            if (!readElements(*inner, GSF_INFILE(child.get()))) return false;
            storage.storages.add(std::move(inner));
            continue;
        }
        // The size must be taken here, because the next statement moves `child` away.
        const auto size = static_cast<std::uint64_t>(gsf_input_size(child.get()));
        storage.streams.add(Held<RVStgStream>::taken(
            new RVStgStream(fromUtf8(name), {std::make_shared<CompoundStream>(std::move(child)), 0, size})));
    }
    return true;
}

}  // namespace

bool isCompoundFile(std::span<const std::byte> start) {
    constexpr std::uint8_t mark[] = {0xD0, 0xCF, 0x11, 0xE0, 0xA1, 0xB1, 0x1A, 0xE1};
    return start.size() >= sizeof mark && std::memcmp(start.data(), mark, sizeof mark) == 0;
}

static void startLibrary() {
    // The initializer of a local static runs once, even if several threads arrive together.
    static const bool started = (gsf_init(), true);
    (void)started;
}

std::string writeCompoundFile(std::u16string_view streamName, std::string stream) {
    constexpr std::size_t smallStream = 4096;  // smaller streams are stored in another way, so extend them
    // The added bytes are zeros: a stream of 100 bytes grows by 3996, while one of 5000 bytes
    // stays as it is.
    stream.resize(std::max(stream.size(), smallStream));
    startLibrary();
    const Reference<GsfOutput> file(gsf_output_memory_new());
    const Reference<GsfOutfile> folder(gsf_outfile_msole_new(file.get()));
    const Reference<GsfOutput> content(
        gsf_outfile_new_child(folder.get(), toUtf8(streamName).c_str(), FALSE));
    // The stream is closed before its folder, and the first failure skips the remaining steps.
    const bool isWritten =
        gsf_output_write(content.get(), stream.size(), reinterpret_cast<const guint8*>(stream.data())) &&
        gsf_output_close(content.get()) && gsf_output_close(GSF_OUTPUT(folder.get()));
    const guint8* bytes = gsf_output_memory_get_bytes(GSF_OUTPUT_MEMORY(file.get()));
    if (!isWritten || !bytes) return {};
    // The bytes belong to `file`, so they are copied before it is released.
    return {reinterpret_cast<const char*>(bytes), static_cast<std::size_t>(gsf_output_size(file.get()))};
}

bool readCompoundFile(RVStgStorage& root, const std::string& path) {
    startLibrary();
    const Quiet quiet;
    Reference<GsfInput> input(gsf_input_stdio_new(path.c_str(), nullptr));
    Reference<GsfInfile> file(input ? gsf_infile_msole_new(input.get(), nullptr) : nullptr);
    return file && readElements(root, file.get());
}

}  // namespace rowvane
