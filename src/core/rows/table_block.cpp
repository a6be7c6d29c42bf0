#include "core/rows/table_block.h"

#include <cassert>
#include <iterator>

#include "platform/text/text.h"

namespace rowvane {

int RVTableBlock::findColumn(std::u16string_view lowerCaseName) const {
    for (int number = 1; number <= columnCount(); ++number) {
        // Names that were specified in quotes can contain capital letters.
        if (!column(number).destroyed && equalCaseBlind(column(number).name, lowerCaseName)) return number;
    }
    return 0;
}

// Adds the column to all sets of rows, or to none if there isn't enough memory.
void RVTableBlock::addColumn(RVColumnDef definition) {
    columns_.push_back(std::move(definition));
    const RVColumnDef& column = columns_.back();
    RowSet* const others = data_ != ownRows_.get() ? data_ : nullptr;
    RowSet* const typed = criteria ? &criteria->rows : nullptr;
    RowSet* const sets[] = {ownRows_.get(), definitionRows_.get(), others, typed};
    std::size_t done = 0;
    try {
        for (; done < std::size(sets); ++done)
            if (RowSet* set = sets[done])
                set->addColumn(set == typed ? RVColumnType::Char : column.type, column.length);
    } catch (...) {
        while (done > 0)
            if (RowSet* set = sets[--done]) set->removeLastColumn();
        columns_.pop_back();
        throw;
    }
}

void RVTableBlock::replaceColumns(std::vector<RVColumnDef> columns) {
    assert(!sharePrimary && sharers.empty() && "others show these rows");
    columns_.clear();
    documentPlaces.clear();
    codeTables_.clear();
    criteria.reset();
    ownRows_->removeColumns();
    if (definitionRows_) definitionRows_->removeColumns();
    if (data_ != ownRows_.get()) data_->removeColumns();
    for (RVColumnDef& column : columns) addColumn(std::move(column));
}

void RVTableBlock::keepDefinitionRows() {
    definitionRows_ = std::make_unique<RowSet>();
    for (const RVColumnDef& column : columns_) definitionRows_->addColumn(column.type, column.length);
    if (!ownRows_->areOfDefinition) return;
    for (const RVRowRecord* row : ownRows_->primary) {
        definitionRows_->primary.push_back(definitionRows_->newRow());
        definitionRows_->copyValues(*definitionRows_->primary.back(), *ownRows_, *row);
    }
}

const RVCodeTable& RVTableBlock::codeTable(int number) const {
    const RVColumnDef& definition = column(number);
    auto found = codeTables_.find(number);
    if (found != codeTables_.end() && found->second.values != definition.values) {
        codeTables_.erase(found);
        found = codeTables_.end();
    }
    if (found == codeTables_.end()) {
        Codes codes{definition.values, RVCodeTable(definition.values, definition.type, definition.length)};
        found = codeTables_.emplace(number, std::move(codes)).first;
    }
    return found->second.table;
}

void RVTableBlock::takePlaceOfRows(RVTableBlock& before) {
    std::swap(ownRows_, before.ownRows_);
    ownRows_->removeColumns();
    for (int number = 1; number <= columnCount(); ++number)
        ownRows_->addColumn(column(number).type, column(number).length);
    ownRows_->setStorage(before.ownRows_->isOnDisk());
    showData(nullptr);
    before.showData(nullptr);
}

}  // namespace rowvane
