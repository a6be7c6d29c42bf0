#pragma once

namespace rowvane {

// The border in 0.01 mm on which most printers can't print.
constexpr int usualBorder = 635;

// The borders of a sheet on which a printer can't print.
struct PaperBorder {
    int left = 0, top = 0, right = 0, bottom = 0;
};

// Paper formats in portrait orientation, in 0.01 mm, with the codes that reports and printers use. The first
// one is the default.
struct Paper {
    int code;
    int width;
    int height;
};
constexpr Paper papers[] = {
    {1, 21590, 27940},    // letter
    {2, 21590, 27940},    // letter small
    {3, 27940, 43180},    // tabloid
    {4, 43180, 27940},    // ledger
    {5, 21590, 35560},    // legal
    {6, 13970, 21590},    // statement
    {7, 18415, 26670},    // executive
    {8, 29700, 42000},    // A3
    {9, 21000, 29700},    // A4
    {10, 21000, 29700},   // A4 small
    {11, 14800, 21000},   // A5
    {12, 25700, 36400},   // B4
    {13, 18200, 25700},   // B5
    {14, 21590, 33020},   // folio
    {15, 21500, 27500},   // quarto
    {16, 25400, 35560},   // 10 x 14
    {17, 27940, 43180},   // 11 x 17
    {18, 21590, 27940},   // note
    {19, 9843, 22543},    // envelope 9
    {20, 10478, 24130},   // envelope 10
    {21, 11430, 26353},   // envelope 11
    {22, 12065, 27940},   // envelope 12
    {23, 12700, 29210},   // envelope 14
    {24, 43180, 55880},   // C sheet
    {25, 55880, 86360},   // D sheet
    {26, 86360, 111760},  // E sheet
    {27, 11000, 22000},   // envelope DL
    {28, 16200, 22900},   // envelope C5
    {29, 32400, 45800},   // envelope C3
    {30, 22900, 32400},   // envelope C4
    {31, 11400, 16200},   // envelope C6
    {32, 11400, 22900},   // envelope C65
    {33, 25000, 35300},   // envelope B4
    {34, 17600, 25000},   // envelope B5
    {35, 17600, 12500},   // envelope B6
    {36, 11000, 23000},   // Italian envelope
    {37, 9843, 19050},    // Monarch envelope
    {38, 9208, 16510},    // envelope 6 3/4
    {39, 37783, 27940},   // US fanfold
    {40, 21590, 30480},   // German fanfold
    {41, 21590, 33020},   // German legal fanfold
    {42, 25000, 35300},   // ISO B4
    {43, 10000, 14800},   // Japanese postcard
    {44, 22860, 27940},   // 9 x 11
    {45, 25400, 27940},   // 10 x 11
    {46, 38100, 27940},   // 15 x 11
    {47, 22000, 22000},   // invitation envelope
    {50, 24130, 30480},   // letter extra
    {51, 24130, 38100},   // legal extra
    {52, 29693, 45720},   // tabloid extra
    {53, 23546, 32233},   // A4 extra
    {54, 21019, 27940},   // letter transverse
    {55, 21000, 29700},   // A4 transverse
    {56, 23559, 30480},   // letter extra transverse
    {57, 22700, 35600},   // super A
    {58, 30500, 48700},   // super B
    {59, 21590, 32233},   // letter plus
    {60, 21000, 33000},   // A4 plus
    {61, 14800, 21000},   // A5 transverse
    {62, 18200, 25700},   // B5 transverse
    {63, 32200, 44500},   // A3 extra
    {64, 17400, 23500},   // A5 extra
    {65, 20100, 27600},   // ISO B5 extra
    {66, 42000, 59400},   // A2
    {67, 29700, 42000},   // A3 transverse
    {68, 32200, 44500},   // A3 extra transverse
    {69, 20000, 14800},   // double Japanese postcard
    {70, 10500, 14800},   // A6
    {71, 24000, 33200},   // Kaku 2
    {72, 21600, 27700},   // Kaku 3
    {73, 12000, 23500},   // Chou 3
    {74, 9000, 20500},    // Chou 4
    {75, 27940, 21590},   // letter rotated
    {76, 42000, 29700},   // A3 rotated
    {77, 29700, 21000},   // A4 rotated
    {78, 21000, 14800},   // A5 rotated
    {79, 36400, 25700},   // B4 rotated
    {80, 25700, 18200},   // B5 rotated
    {81, 14800, 10000},   // Japanese postcard rotated
    {82, 14800, 20000},   // double Japanese postcard rotated
    {83, 14800, 10500},   // A6 rotated
    {84, 33200, 24000},   // Kaku 2 rotated
    {85, 27700, 21600},   // Kaku 3 rotated
    {86, 23500, 12000},   // Chou 3 rotated
    {87, 20500, 9000},    // Chou 4 rotated
    {88, 12800, 18200},   // B6
    {89, 18200, 12800},   // B6 rotated
    {90, 30480, 27940},   // 12 x 11
    {91, 10500, 23500},   // You 4
    {92, 23500, 10500},   // You 4 rotated
    {93, 14600, 21500},   // PRC 16K
    {94, 9700, 15100},    // PRC 32K
    {95, 9700, 15100},    // PRC 32K big
    {96, 10200, 16500},   // PRC envelope 1
    {97, 10200, 17600},   // PRC envelope 2
    {98, 12500, 17600},   // PRC envelope 3
    {99, 11000, 20800},   // PRC envelope 4
    {100, 11000, 22000},  // PRC envelope 5
    {101, 12000, 23000},  // PRC envelope 6
    {102, 16000, 23000},  // PRC envelope 7
    {103, 12000, 30900},  // PRC envelope 8
    {104, 22900, 32400},  // PRC envelope 9
    {105, 32400, 45800},  // PRC envelope 10
    {106, 21500, 14600},  // PRC 16K rotated
    {107, 15100, 9700},   // PRC 32K rotated
    {108, 15100, 9700},   // PRC 32K big rotated
    {109, 16500, 10200},  // PRC envelope 1 rotated
    {110, 17600, 10200},  // PRC envelope 2 rotated
    {111, 17600, 12500},  // PRC envelope 3 rotated
    {112, 20800, 11000},  // PRC envelope 4 rotated
    {113, 22000, 11000},  // PRC envelope 5 rotated
    {114, 23000, 12000},  // PRC envelope 6 rotated
    {115, 23000, 16000},  // PRC envelope 7 rotated
    {116, 30900, 12000},  // PRC envelope 8 rotated
    {117, 32400, 22900},  // PRC envelope 9 rotated
    {118, 45800, 32400},  // PRC envelope 10 rotated
};

}  // namespace rowvane
