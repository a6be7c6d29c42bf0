#pragma once

#include <cstdint>
#include <unordered_map>

#include "core/instance.h"
#include "image/expression_writer.h"
#include "image/load_context.h"

// The records of a stored definition. The functions that read store the result in the instance of the
// context.

namespace rowvane {

struct ImageWriter {
    ImageWriter(RVInstance& instance, std::endian order) : instance(instance), blocks(order) {}

    RVInstance& instance;
    RVImageSaveContext blocks;
    ExpressionWriter expressions{blocks};
    std::unordered_map<const RVGob*, std::uint32_t> objects;  // the numbers of their blocks
    std::vector<RVImageSaveContext::Block> groups;
};

using StoredBlock = RVImageSaveContext::Block;

std::uint32_t writeSortKeys(ExpressionWriter&, const std::vector<SortKey>&);
std::vector<SortKey> readSortKeys(RVImageLoadContext&, std::uint32_t number);

// Bands with their objects, groups with their bands, and the settings of a tree.
void writeBands(ImageWriter&, const StoredBlock& instanceRecord);
void readBands(RVImageLoadContext&, const ImageRecord& instanceRecord);

// The data source with its columns, and the rows of a definition that isn't running yet.
StoredBlock rvTableImageOut(ImageWriter&);
void rvTableImageIn(RVImageLoadContext&, std::uint32_t number);
// Writes which objects depend on which data. All objects must have their blocks already.
void writeReaders(ImageWriter&, const StoredBlock& instanceRecord, const StoredBlock& table);

// The settings of web pages, exports and imports.
void writeSettings(ImageWriter&, const StoredBlock& instanceRecord);
void readSettings(RVImageLoadContext&, const ImageRecord& instanceRecord);

}  // namespace rowvane
