#pragma once

#include <cstdint>
#include <unordered_map>

#include "core/instance.h"
#include "image/expression_writer.h"
#include "image/load_context.h"

// The records that make up a definition. Those that read put what they find into the instance of the context.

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

// Bands with their objects, groups with theirs, and how these look as a tree.
void writeBands(ImageWriter&, const StoredBlock& instanceRecord);
void readBands(RVImageLoadContext&, const ImageRecord& instanceRecord);

// The data source with its columns, and the rows of a definition that doesn't run yet.
StoredBlock rvTableImageOut(ImageWriter&);
void rvTableImageIn(RVImageLoadContext&, std::uint32_t number);
// Which objects read what, when all have their blocks.
void writeReaders(ImageWriter&, const StoredBlock& instanceRecord, const StoredBlock& table);

// How the report becomes web pages, and what its exports and imports look like.
void writeSettings(ImageWriter&, const StoredBlock& instanceRecord);
void readSettings(RVImageLoadContext&, const ImageRecord& instanceRecord);

}  // namespace rowvane
