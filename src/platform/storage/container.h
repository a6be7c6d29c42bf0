#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/storage/container_file.h"
#include "platform/storage/held.h"
#include "platform/storage/stream_bytes.h"
#include "rowvane/storage.h"

namespace rowvane {

// Storages and streams in our own format: a tree of names in memory, which is written as a whole. The content
// of an opened file is read only when it is needed.

// The maximum nesting depth of storages.
inline constexpr int mostStorageLevels = 32;

class RVStgStream final : public RVStream {
 public:
    explicit RVStgStream(std::u16string_view name, StreamBytes bytes = {})
        : name_(name), bytes_(std::move(bytes)) {}

    std::uint32_t AddRef() override { return ++references_; }
    std::uint32_t Release() override;
    RVStorageResult Read(void* buffer, std::uint32_t size, std::uint32_t* read) override;
    RVStorageResult Write(const void* bytes, std::uint32_t size, std::uint32_t* written) override;
    RVStorageResult SetSize(std::uint64_t size) override;
    RVStorageResult CopyTo(RVStream* target, std::uint64_t size, std::uint64_t* read,
                           std::uint64_t* written) override;
    RVStorageResult Stat(RVStorageElement* element, std::uint32_t withoutName) override;

    const std::u16string& name() const { return name_; }
    const StreamBytes& bytes() const { return bytes_; }
    StreamBytes& bytes() { return bytes_; }
    void rewind() { position_ = 0; }

 private:
    ~RVStgStream() = default;

    std::atomic<std::uint32_t> references_ = 1;
    const std::u16string name_;
    StreamBytes bytes_;
    std::uint64_t position_ = 0;  // of the next read
};

// An ordered list whose elements can be found by name.
template <typename Node>
class StorageElements {
 public:
    auto begin() const { return nodes_.begin(); }
    auto end() const { return nodes_.end(); }
    std::size_t size() const { return nodes_.size(); }
    Node& last() const { return *nodes_.back(); }
    Node* find(std::u16string_view name) const {
        auto found = places_.find(name);
        return found == places_.end() ? nullptr : found->second->get();
    }
    // Appends an element, and deletes another one with the same name.
    void add(Held<Node> node) {
        if (auto found = places_.find(node->name()); found != places_.end()) {
            auto place = found->second;
            places_.erase(found);
            nodes_.erase(place);
        }
        nodes_.push_back(std::move(node));
        places_.emplace(nodes_.back()->name(), std::prev(nodes_.end()));
    }

 private:
    std::list<Held<Node>> nodes_;
    std::unordered_map<std::u16string_view, typename std::list<Held<Node>>::iterator> places_;
};

class RVStgStorage final : public RVStorage {
 public:
    enum class Root : std::uint8_t { None, File = 1, Memory = 3 };
    RVStgStorage(std::u16string_view name, Root root, int level = 0)
        : name_(name), root_(root), level_(level) {}

    std::uint32_t AddRef() override { return ++references_; }
    std::uint32_t Release() override;
    RVStorageResult CreateStream(const char16_t* name, std::uint32_t mode, std::uint32_t reserved1,
                                 std::uint32_t reserved2, RVStream** stream) override;
    RVStorageResult OpenStream(const char16_t* name, void* reserved1, std::uint32_t mode,
                               std::uint32_t reserved2, RVStream** stream) override;
    RVStorageResult CreateStorage(const char16_t* name, std::uint32_t mode, std::uint32_t reserved1,
                                  std::uint32_t reserved2, RVStorage** storage) override;
    RVStorageResult OpenStorage(const char16_t* name, RVStorage* priority, std::uint32_t mode, void* exclude,
                                std::uint32_t reserved, RVStorage** storage) override;
    RVStorageResult CopyTo(std::uint32_t interfaceCount, const void* interfaces, void* exclude,
                           RVStorage* target) override;
    RVStorageResult Commit(std::uint32_t flags) override;
    RVStorageResult Stat(RVStorageElement* element, std::uint32_t withoutName) override;

    const std::u16string& name() const { return name_; }
    Root root() const { return root_; }
    int level() const { return level_; }
    StorageElements<RVStgStream> streams;
    StorageElements<RVStgStorage> storages;

    // Sets the new file that Commit completes. If the file is temporary, it is deleted without Commit.
    void setFile(OutputFile file) { file_ = std::make_shared<ContainerFile>(std::move(file)); }
    void setTemporary() { isTemporary_ = true; }
    Status fileStatus() const { return file_ ? file_->status() : committed_; }

 private:
    ~RVStgStorage();
    bool holds(const RVStorage*) const;

    std::atomic<std::uint32_t> references_ = 1;
    const std::u16string name_;
    const Root root_;
    const int level_;
    std::shared_ptr<ContainerFile> file_;  // null after Commit
    Status committed_ = ok();
    std::uint64_t nextPlace_ = 0;  // position in the file after the existing streams
    bool isTemporary_ = false;
};

// Returns an error if the file can't be created. Its content is written by Commit.
Result<Held<RVStorage>> createStorageFile(std::u16string_view name);
Result<Held<RVStorage>> openStorageFile(std::u16string_view name);
inline constexpr int noStorageFile = -2;  // the error code if the file doesn't exist
// Returns the reason why a storage file couldn't be written, or `unknown` if there is none.
Error whyNotWritten(const RVStorage& file, Error unknown);

// Storages that are read from memory and saved to memory.
Held<RVStgStorage> rvStgCreateInMemory(std::u16string_view name = u"Temp");
// Returns an empty vector for a nested storage, and if a stream can't be read.
std::vector<std::byte> rvStgSaveToMemory(const RVStgStorage&);
Result<Held<RVStorage>> rvStgOpenFromMemory(std::span<const std::byte> bytes);

}  // namespace rowvane
