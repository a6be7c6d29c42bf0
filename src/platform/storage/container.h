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

// Our own storages and streams: a tree of names in memory, written as a whole. What was opened from a file
// stays there until somebody reads it.

// How deep storages lie within each other at most.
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
    std::uint64_t position_ = 0;  // of the next byte to read
};

// Elements in their order, found by name.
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
    // At the end, in place of one of this name.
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

    // A new file that waits for Commit. One without a name is given up when nobody commits it.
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
    std::shared_ptr<ContainerFile> file_;  // until Commit
    Status committed_ = ok();
    std::uint64_t nextPlace_ = 0;  // in the file, behind all streams so far
    bool isTemporary_ = false;
};

// The file must be such that it can be written; nothing is written before Commit.
Result<Held<RVStorage>> createStorageFile(std::u16string_view name);
Result<Held<RVStorage>> openStorageFile(std::u16string_view name);
inline constexpr int noStorageFile = -2;  // the code of the error when there is no file of that name
// Why one of these couldn't be written: what its file says, otherwise `unknown`.
Error whyNotWritten(const RVStorage& file, Error unknown);

// Storages as a block of memory.
Held<RVStgStorage> rvStgCreateInMemory(std::u16string_view name = u"Temp");
// Empty for one that lies within another, and when a stream can't be read.
std::vector<std::byte> rvStgSaveToMemory(const RVStgStorage&);
Result<Held<RVStorage>> rvStgOpenFromMemory(std::span<const std::byte> bytes);

}  // namespace rowvane
