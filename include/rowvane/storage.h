#ifndef ROWVANE_STORAGE_H
#define ROWVANE_STORAGE_H

// Storages and streams for C++ programs. They contain the rows and other parts of a snapshot, see rowvane/snapshots.h.
//
// A storage contains streams and other storages. Each has a name; upper and lower case are different. Create a storage
// with QFStgCreateDocfile or QFStgOpenStorage, or implement RVStorage and RVStream yourself. Functions that have a
// default implementation here are optional.
//
// - References are counted. An object that a function returns has one reference, which belongs to the caller: call
//   Release when you no longer need it. A stream or storage remains valid after its parent has been released.
// - The parameters `mode`, `priority` and `exclude` aren't used. Pass 0 or null for `reserved`.

#include "rowvane/types.h"

enum RVStorageResult : uint32_t {
    RV_STG_OK = 0,
    RV_STG_NOT_IMPLEMENTED = 0x80004001,
    RV_STG_FAILED = 0x80004005,
    RV_STG_INVALID_FUNCTION = 0x80030001,
    RV_STG_NOT_FOUND = 0x80030002,
    RV_STG_NO_MEMORY = 0x80030008,
    RV_STG_INVALID_POINTER = 0x80030009,
    RV_STG_INVALID_PARAMETER = 0x80030057,
    RV_STG_INVALID_NAME = 0x800300FC
};

struct RVStorageElement {
    const char16_t *name;  // valid as long as the element exists; null if `withoutName` is 1
    uint32_t type;         // 1 for a storage, 2 for a stream, 3 for a storage in memory
    uint64_t size;         // of a stream, in bytes
};

struct RVStream {
    virtual uint32_t AddRef() = 0;
    virtual uint32_t Release() = 0;
    // Reads the next bytes. `read` receives their number, which is less than `size` at the end of the stream.
    virtual RVStorageResult Read(void *buffer, uint32_t size, uint32_t *read) = 0;
    // Appends bytes to the stream.
    virtual RVStorageResult Write(const void *bytes, uint32_t size, uint32_t *written) = 0;
    virtual RVStorageResult Seek(int64_t, uint32_t, uint64_t *) { return RV_STG_NOT_IMPLEMENTED; }
    virtual RVStorageResult SetSize(uint64_t size) = 0;
    // Copies bytes to another stream, beginning where the next Read would begin.
    virtual RVStorageResult CopyTo(RVStream *target, uint64_t size, uint64_t *read, uint64_t *written) = 0;
    virtual RVStorageResult Commit(uint32_t) { return RV_STG_NOT_IMPLEMENTED; }
    virtual RVStorageResult Revert() { return RV_STG_NOT_IMPLEMENTED; }
    virtual RVStorageResult LockRegion(uint64_t, uint64_t, uint32_t) { return RV_STG_INVALID_FUNCTION; }
    virtual RVStorageResult UnlockRegion(uint64_t, uint64_t, uint32_t) { return RV_STG_INVALID_FUNCTION; }
    virtual RVStorageResult Stat(RVStorageElement *element, uint32_t withoutName) = 0;
    virtual RVStorageResult Clone(RVStream **) { return RV_STG_NOT_IMPLEMENTED; }

 protected:
    ~RVStream() = default;
};

struct RVStorage {
    virtual uint32_t AddRef() = 0;
    virtual uint32_t Release() = 0;
    // Creates a stream. An element with the same name is replaced.
    virtual RVStorageResult CreateStream(const char16_t *name, uint32_t mode, uint32_t reserved1, uint32_t reserved2,
                                         RVStream **stream) = 0;
    // Opens a stream. The first Read begins at its start.
    virtual RVStorageResult OpenStream(const char16_t *name, void *reserved1, uint32_t mode, uint32_t reserved2,
                                       RVStream **stream) = 0;
    virtual RVStorageResult CreateStorage(const char16_t *name, uint32_t mode, uint32_t reserved1, uint32_t reserved2,
                                          RVStorage **storage) = 0;
    virtual RVStorageResult OpenStorage(const char16_t *name, RVStorage *priority, uint32_t mode, void *exclude,
                                        uint32_t reserved, RVStorage **storage) = 0;
    // Copies all elements to another storage, which can't be inside this one.
    virtual RVStorageResult CopyTo(uint32_t interfaceCount, const void *interfaces, void *exclude,
                                   RVStorage *target) = 0;
    virtual RVStorageResult MoveElementTo(const char16_t *, RVStorage *, const char16_t *, uint32_t) {
        return RV_STG_NOT_IMPLEMENTED;
    }
    // Writes the file. If this fails, the old file remains.
    virtual RVStorageResult Commit(uint32_t flags) = 0;
    virtual RVStorageResult Revert() { return RV_STG_NOT_IMPLEMENTED; }
    virtual RVStorageResult EnumElements(uint32_t, void *, uint32_t, void **) { return RV_STG_NOT_IMPLEMENTED; }
    virtual RVStorageResult DestroyElement(const char16_t *) { return RV_STG_NOT_IMPLEMENTED; }
    virtual RVStorageResult RenameElement(const char16_t *, const char16_t *) { return RV_STG_NOT_IMPLEMENTED; }
    virtual RVStorageResult SetElementTimes(const char16_t *, const void *, const void *, const void *) {
        return RV_STG_NOT_IMPLEMENTED;
    }
    virtual RVStorageResult SetStateBits(uint32_t, uint32_t) { return RV_STG_OK; }
    virtual RVStorageResult Stat(RVStorageElement *element, uint32_t withoutName) = 0;

 protected:
    ~RVStorage() = default;
};

extern "C" {
// Creates a storage for a new file, which Commit writes. If `name` is null, the file is in the temporary folder.
//
// Returns RV_STG_FAILED, and no storage, if the file can't be created.
RV_API RVStorageResult QFStgCreateDocfile(const char16_t *name, uint32_t mode, uint32_t reserved, RVStorage **storage);
// Opens a file that was created with QFStgCreateDocfile, or an OLE compound file. The file can be replaced while it is
// open.
RV_API RVStorageResult QFStgOpenStorage(const char16_t *name, RVStorage *priority, uint32_t mode, void *exclude,
                                        uint32_t reserved, RVStorage **storage);
}

#endif
