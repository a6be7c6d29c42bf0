#ifndef ROWVANE_STORAGE_H
#define ROWVANE_STORAGE_H

// Storages and streams, in which reports travel with their rows, for programs in C++.
//
// A storage holds streams and other storages by their names, which are compared exactly. Programs get one
// from QFStgCreateDocfile or QFStgOpenStorage, or bring one of their own: what has a body here may stay as it
// is.
//
// - Everything counts its references. What a call hands out has one for the caller, and Release ends it. A
//   stream or storage lives as long as somebody holds it, also when its parent is gone.
// - Modes, priority storages and lists of exclusions aren't used.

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
    const char16_t *name;  // good as long as the element; null when it wasn't asked for
    uint32_t type;         // 1 a storage, 2 a stream, 3 a storage in memory
    uint64_t size;         // of a stream
};

struct RVStream {
    virtual uint32_t AddRef() = 0;
    virtual uint32_t Release() = 0;
    // The next bytes, fewer at the end.
    virtual RVStorageResult Read(void *buffer, uint32_t size, uint32_t *read) = 0;
    // Appends.
    virtual RVStorageResult Write(const void *bytes, uint32_t size, uint32_t *written) = 0;
    virtual RVStorageResult Seek(int64_t, uint32_t, uint64_t *) { return RV_STG_NOT_IMPLEMENTED; }
    virtual RVStorageResult SetSize(uint64_t size) = 0;
    // From the place where the next Read would begin.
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
    // In place of one of this name, which then comes last.
    virtual RVStorageResult CreateStream(const char16_t *name, uint32_t mode, uint32_t reserved1, uint32_t reserved2,
                                         RVStream **stream) = 0;
    // To be read from its start.
    virtual RVStorageResult OpenStream(const char16_t *name, void *reserved1, uint32_t mode, uint32_t reserved2,
                                       RVStream **stream) = 0;
    virtual RVStorageResult CreateStorage(const char16_t *name, uint32_t mode, uint32_t reserved1, uint32_t reserved2,
                                          RVStorage **storage) = 0;
    virtual RVStorageResult OpenStorage(const char16_t *name, RVStorage *priority, uint32_t mode, void *exclude,
                                        uint32_t reserved, RVStorage **storage) = 0;
    // Everything in it. A storage can't be copied into itself.
    virtual RVStorageResult CopyTo(uint32_t interfaceCount, const void *interfaces, void *exclude,
                                   RVStorage *target) = 0;
    virtual RVStorageResult MoveElementTo(const char16_t *, RVStorage *, const char16_t *, uint32_t) {
        return RV_STG_NOT_IMPLEMENTED;
    }
    // Writes the file. Until then, and when it fails, the old one stays as it is.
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
// A new file, written by Commit; without a name one in the temporary folder. RV_STG_FAILED when there can't
// be such a file, and no storage then.
RV_API RVStorageResult QFStgCreateDocfile(const char16_t *name, uint32_t mode, uint32_t reserved, RVStorage **storage);
// A file that QFStgCreateDocfile made, or an OLE compound file. It may be replaced while it is open.
RV_API RVStorageResult QFStgOpenStorage(const char16_t *name, RVStorage *priority, uint32_t mode, void *exclude,
                                        uint32_t reserved, RVStorage **storage);
}

#endif
