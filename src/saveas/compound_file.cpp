#include "saveas/compound_file.h"

#include <algorithm>
#include <cstdint>

#include "saveas/column_formats.h"

namespace rowvane {

std::string compoundFile(std::u16string_view streamName, std::string stream) {
    constexpr std::size_t sectorSize = 512;
    constexpr std::size_t smallStream = 4096;  // smaller ones would need a table of their own
    constexpr std::size_t entriesPerSector = sectorSize / 4;
    constexpr std::size_t listedInHead = 109;
    constexpr std::uint32_t free = 0xFFFFFFFF, end = 0xFFFFFFFE, table = 0xFFFFFFFD, list = 0xFFFFFFFC;

    stream.resize(std::max(smallStream, (stream.size() + sectorSize - 1) / sectorSize * sectorSize), '\0');
    std::size_t streamSectors = stream.size() / sectorSize;
    // The table counts its own sectors and those of the list that names them.
    std::size_t tableSectors = 1;
    std::size_t listSectors = 0;
    while (true) {
        std::size_t all = streamSectors + 1 + tableSectors + listSectors;
        std::size_t needed = (all + entriesPerSector - 1) / entriesPerSector;
        if (needed <= tableSectors) break;
        tableSectors = needed;
        listSectors = needed <= listedInHead
                          ? 0
                          : (needed - listedInHead + entriesPerSector - 2) / (entriesPerSector - 1);
    }
    auto directoryAt = static_cast<std::uint32_t>(streamSectors);
    auto tableAt = directoryAt + 1;
    auto listAt = static_cast<std::uint32_t>(tableAt + tableSectors);

    std::string file("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1", 8);
    file.append(16, '\0');
    for (std::uint16_t value : {0x3E, 3, 0xFFFE, 9, 6, 0, 0, 0}) appendLittleEndian(file, value);
    for (std::uint32_t value : {0u, static_cast<std::uint32_t>(tableSectors), directoryAt, 0u,
                                static_cast<std::uint32_t>(smallStream), end, 0u, listSectors ? listAt : end,
                                static_cast<std::uint32_t>(listSectors)})
        appendLittleEndian(file, value);
    auto tableSector = [&](std::size_t i) {
        return i < tableSectors ? static_cast<std::uint32_t>(tableAt + i) : free;
    };
    for (std::size_t i = 0; i < listedInHead; ++i) appendLittleEndian(file, tableSector(i));
    file += stream;

    auto appendEntry = [&](std::u16string_view name, char type, std::uint32_t child, std::uint32_t start,
                           std::uint32_t size) {
        std::size_t from = file.size();
        for (char16_t unit : name) appendLittleEndian(file, static_cast<std::uint16_t>(unit));
        file.resize(from + 64, '\0');
        appendLittleEndian(file, static_cast<std::uint16_t>(name.empty() ? 0 : 2 * name.size() + 2));
        file += type;
        file += '\1';
        for (std::uint32_t neighbour : {free, free, child}) appendLittleEndian(file, neighbour);
        file.resize(from + 116, '\0');
        appendLittleEndian(file, start);
        appendLittleEndian(file, size);
        file.resize(from + 128, '\0');
    };
    appendEntry(u"Root Entry", 5, 1, end, 0);
    appendEntry(streamName, 2, free, 0, static_cast<std::uint32_t>(stream.size()));
    appendEntry({}, 0, free, 0, 0);
    appendEntry({}, 0, free, 0, 0);

    for (std::size_t i = 0; i < tableSectors * entriesPerSector; ++i) {
        std::uint32_t next = free;
        if (i < streamSectors)
            next = i + 1 < streamSectors ? static_cast<std::uint32_t>(i + 1) : end;
        else if (i == directoryAt)
            next = end;
        else if (i < listAt)
            next = table;
        else if (i < listAt + listSectors)
            next = list;
        appendLittleEndian(file, next);
    }
    for (std::size_t sector = 0; sector < listSectors; ++sector) {
        for (std::size_t i = 0; i + 1 < entriesPerSector; ++i)
            appendLittleEndian(file, tableSector(listedInHead + sector * (entriesPerSector - 1) + i));
        bool isLast = sector + 1 == listSectors;
        appendLittleEndian(file, isLast ? end : static_cast<std::uint32_t>(listAt + sector + 1));
    }
    return file;
}

}  // namespace rowvane
