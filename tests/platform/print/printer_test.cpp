/*
 * Runs print jobs from StartDocW through StartPage, drawing and EndPage to EndDoc or AbortDoc, and
 * then examines what is on the disk: the bytes of a PDF, the text that pdftotext extracts from it,
 * or one PNG file per page. The fixture gives its tests a folder of their own, so they can also
 * count the files that a job leaves behind. Tests that change the shared settings reset them at
 * the end, since later tests in the same process rely on the defaults.
 */
#include "platform/print/printer.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <sstream>

#include "platform/draw/picture.h"
#include "platform/draw/text_layout.h"
#include "platform/settings.h"
#include "platform/text/text.h"
#include "tests/support/source_folder.h"

namespace rowvane {

namespace {

namespace fs = std::filesystem;

// Prints into a separate folder, which the destructor deletes.
class Printing : public testing::Test {
 protected:
    Printing() {
        fs::create_directory(folder_);
        file_ = folder_ / "out.pdf";
    }
    // All tests of a process use the same folder name, so each has to remove its files before the
    // next one starts.
    ~Printing() override { fs::remove_all(folder_); }

    // Takes the default printer and replaces only its port, which is the target file. Without a
    // port, the job writes to file_, where content and extractedText look for it.
    std::unique_ptr<Printer> printer(const DEVMODE& settings = {}, const fs::path& port = {}) {
        PrinterName name = *shrGetDefaultPrinter();
        name.port = (port.empty() ? file_ : port).u16string();
        return CreateDCW(name, &settings);
    }

    std::string content() const {
        std::ifstream stream(file_, std::ios::binary);
        return {std::istreambuf_iterator<char>(stream), {}};
    }

    std::string extractedText() const {
        const std::string command = "pdftotext -layout '" + file_.string() + "' -";
        std::FILE* pipe = popen(command.c_str(), "r");
        std::string result;
        // The int keeps EOF distinct from the byte 255.
        for (int c; (c = std::fgetc(pipe)) != EOF;) result += static_cast<char>(c);
        pclose(pipe);
        return result;
    }

    static int count(const std::string& text, std::string_view part) {
        int number = 0;
        // Continues after each match, so matches don't overlap: "aa" occurs twice in "aaaa". The
        // part must not be empty, or the loop would never end.
        for (std::size_t at = 0; (at = text.find(part, at)) != text.npos; at += part.size()) ++number;
        return number;
    }

    fs::path folder_ = fs::temp_directory_path() / ("rowvane-printing-" + std::to_string(getpid()));
    fs::path file_;
};

void drawLine(Printer& printer, int line, std::u16string_view text, unsigned flags = 0) {
    Font font;
    font.face = u"Arial";
    font.height = -100;
    const TextStyle style{.font = shrFontCreate(font).get()};
    Rect place{0, line * 150, 4800, line * 150 + 150};
    shrDrawText(printer.canvas(), style, text, place, flags);
}

}  // namespace

TEST_F(Printing, WritesTextThatCanBeExtracted) {
    constexpr std::u16string_view texts[] = {
        u"שלום (עולם) שלום",
        u"10\u00A0000",  // a no-break space differs from other blanks
        u"Total (net) \\ 1,234.50 €",
        u"中文測試 한국어",
        u"Ωmega и Ελλάδα",
        u"micro µ and mu μ",  // two characters that look the same
    };
    auto job = printer();
    ASSERT_TRUE(job->StartDocW(u"Texts"));
    ASSERT_TRUE(job->StartPage());
    int line = 0;
    for (auto text : texts) drawLine(*job, line++, text);
    drawLine(*job, line++, u"words that are spread over their line break here", DT_WORDBREAK | DT_JUSTIFY);
    ASSERT_TRUE(job->EndPage());
    ASSERT_TRUE(job->EndDoc());

    const std::string extracted = extractedText();
    for (std::u16string_view wanted : texts) {
        std::u16string text(wanted);
        // The extracted text is expected to have a plain blank in place of the no-break space, so
        // the wanted text gets one too.
        std::ranges::replace(text, u'\u00A0', u' ');
        EXPECT_NE(extracted.find(toUtf8(text)), extracted.npos) << toUtf8(text) << extracted;
    }
    // Only the beginning is compared, because a line break may separate the later words.
    EXPECT_NE(extracted.find("words that are spread"), extracted.npos);
}

TEST_F(Printing, FollowsItsSettings) {
    struct Case {
        unsigned fields;
        // The length and width of custom paper are in tenths of a millimeter.
        int orientation, paper, length, width, scale, copies;
        // The media box is in points and the two sizes below are in canvas units, 600 per inch:
        // 612 points are 8.5 inches or 5100 units.
        const char* mediaBox;
        int horizontal, vertical;
    };
    // Landscape swaps both sizes. A scale of 50 doubles the canvas, 5100 / 0.5 = 10200, but leaves
    // the media box alone. Custom paper of 1270 by 762 is 5 by 3 inches, thus 360 by 216 points.
    // For paper 70, the media box follows from whole units: 2480 * 72 / 600 = 297.6.
    const Case cases[] = {
        {0, 2, 9, 0, 0, 50, 3, "[0 0 612 792]", 5100, 6600},  // none of these fields is set
        {DM_PAPERSIZE, 1, 5, 0, 0, 100, 1, "[0 0 612 1008]", 5100, 8400},
        {DM_ORIENTATION, 2, 1, 0, 0, 100, 1, "[0 0 792 612]", 6600, 5100},
        {DM_SCALE | DM_COPIES, 1, 1, 0, 0, 50, 3, "[0 0 612 792]", 10200, 13200},
        {DM_PAPERSIZE, 1, 70, 0, 0, 100, 1, "[0 0 297.6 419.52]", 2480, 3496},
        {DM_PAPERSIZE, 1, 300, 0, 0, 100, 1, "[0 0 612 792]", 5100, 6600},  // this paper size doesn't exist
        {DM_PAPERSIZE | DM_PAPERLENGTH | DM_PAPERWIDTH, 1, customPaper, 1270, 762, 100, 1, "[0 0 216 360]",
         1800, 3000},
    };
    for (const Case& c : cases) {
        DEVMODE settings;
        settings.dmFields = c.fields;
        settings.dmOrientation = c.orientation;
        settings.dmPaperSize = c.paper;
        settings.dmPaperLength = c.length;
        settings.dmPaperWidth = c.width;
        settings.dmScale = c.scale;
        settings.dmCopies = c.copies;
        auto job = printer(settings);
        // The size has to be known before the document starts, as programs lay out their pages
        // with it.
        EXPECT_EQ(job->canvas().device().width, c.horizontal) << c.mediaBox;
        EXPECT_EQ(job->canvas().device().height, c.vertical) << c.mediaBox;
        ASSERT_TRUE(job->StartDocW(u"Settings"));
        ASSERT_TRUE(job->StartPage());
        // The first case has a scale of 50 without DM_SCALE, so 1 is expected there.
        EXPECT_EQ(job->canvas().pictureDetail().scale, c.fields & DM_SCALE ? c.scale / 100.0 : 1)
            << c.mediaBox;
        ASSERT_TRUE(job->EndPage());
        ASSERT_TRUE(job->EndDoc());
        // Copies are pages that repeat in the file, so three copies of one page have three media
        // boxes.
        EXPECT_EQ(count(content(), std::string("/MediaBox") + c.mediaBox),
                  c.fields & DM_COPIES ? c.copies : 1)
            << c.mediaBox;
    }
}

TEST_F(Printing, UsesThePaperSizeOfTheSettingsByDefault) {
    settings().set(u"intl", u"iPaperSize", u"9");
    constexpr int widthOfA4 = 4961;
    // 210 mm at 600 units per inch are 4960.6 units, rounded to 4961. A paper size in the DEVMODE
    // takes precedence, as the next line shows.
    EXPECT_EQ(printer({})->canvas().device().width, widthOfA4);
    EXPECT_NE(printer({.dmFields = DM_PAPERSIZE, .dmPaperSize = 1})->canvas().device().width, widthOfA4);
    settings().reset();
}

TEST_F(Printing, StoresPicturesOnceAndPhotosUnchanged) {
    Image logo{300, 200, {}};
    // The product wraps around at 32 bits, and its upper 24 bits become an opaque color. For i =
    // 1, it is 0x9E3779B1, which gives 0xFF9E3779.
    for (std::uint32_t i = 0; i < 60000; ++i) logo.pixels.push_back(0xFF000000 | i * 2654435761u >> 8);
    // The temporary stream closes at the end of the statement, so the file is complete before it
    // is printed.
    std::ofstream(folder_ / "logo.png", std::ios::binary) << *encodePng(logo);
    const fs::path photo = sourceFolder() + "/tests/platform/draw/pictures/photo.jpg";
    auto job = printer();
    ASSERT_TRUE(job->StartDocW(u"Pictures"));
    for (int page = 0; page < 3; ++page) {
        ASSERT_TRUE(job->StartPage());
        for (const fs::path& file : {folder_ / "logo.png", photo})
            for (int time = 0; time < 2; ++time)
                shrPictureDraw(
                    job->canvas(),
                    *shrPictureLoad({.name = file.u16string(), .detail = job->canvas().pictureDetail()}),
                    {page * 100, time * 100});
        ASSERT_TRUE(job->EndPage());
    }
    ASSERT_TRUE(job->EndDoc());
    const std::string document = content();
    // Three pages show two pictures twice each. These twelve drawings must share two image
    // objects.
    EXPECT_EQ(count(document, "/Subtype/Image"), 2);
    std::ostringstream original;
    original << std::ifstream(photo, std::ios::binary).rdbuf();
    // The whole JPEG file must occur byte for byte, which it wouldn't if the photo were compressed
    // again.
    EXPECT_EQ(count(document, original.str()), 1);
}

TEST_F(Printing, LeavesNoFilesWhenAborted) {
    std::ofstream(file_) << "from before";
    auto job = printer();
    ASSERT_TRUE(job->StartDocW(u"Aborted"));
    ASSERT_TRUE(job->StartPage());
    EXPECT_FALSE(job->StartDocW(u"Another"));  // this would replace the first document
    // The refused second document must not disturb the first, whose page is still open.
    EXPECT_TRUE(job->EndPage());
    job->AbortDoc();
    EXPECT_EQ(content(), "from before");
    // Only the old out.pdf may be there, and no temporary file beside it.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder_), {}), 1);
    EXPECT_FALSE(job->EndDoc());
}

TEST_F(Printing, ReportsTargetsThatCannotBeWritten) {
    EXPECT_FALSE(printer({}, folder_ / "missing" / "out.pdf")->StartDocW(u"Lost"));
    EXPECT_FALSE(printer({}, folder_)->StartDocW(u"Lost"));

    // This device can be opened, but each write to it fails as on a full disk.
    auto full = printer({}, "/dev/full");
    ASSERT_TRUE(full->StartDocW(u"Lost"));
    ASSERT_TRUE(full->StartPage());
    // The failure may appear at either call, depending on when buffered data is written.
    EXPECT_FALSE(full->EndPage() && full->EndDoc());
}

TEST_F(Printing, NamesFilesAfterDocumentsInTheCurrentFolder) {
    const fs::path before = fs::current_path();
    fs::current_path(folder_);
    auto job = CreateDCW(*shrGetDefaultPrinter());
    // Slashes in the title become underscores, so the name can't lead out of the current folder.
    EXPECT_TRUE(job->StartDocW(u"../sales/été"));
    EXPECT_TRUE(job->EndDoc());
    // The folder must be left before the destructor deletes it, and other tests expect the
    // previous one.
    fs::current_path(before);
    EXPECT_TRUE(fs::exists(folder_ / ".._sales_été.pdf"));
}

TEST(Printers, AreFoundInTheSettings) {
    // The value consists of the driver and the port, separated by a comma.
    settings().set(u"devices", u"Office", u"rowvane,/tmp/office.pdf");
    const auto office = findPrinter(u"Office");
    ASSERT_TRUE(office);
    EXPECT_EQ(office->driver, u"rowvane");
    EXPECT_EQ(office->port, u"/tmp/office.pdf");
    settings().reset();
    EXPECT_FALSE(findPrinter(u"Office"));
    // A printer that isn't in the settings yields null; the default printer doesn't take its
    // place.
    EXPECT_EQ(CreateDCW({u"", u"Office", u""}), nullptr);
    EXPECT_TRUE(shrGetDefaultPrinter());
}

TEST_F(Printing, CanSavePagesAsPictures) {
    const fs::path first = folder_ / "out.png", second = folder_ / "out-2.png";
    auto printed = printer({}, first);
    // The same printer first aborts a job and then completes one, so an aborted job must not
    // prevent the next.
    for (bool complete : {false, true}) {
        ASSERT_TRUE(printed->StartDocW(u"Pictures"));
        for (int page = 0; page < 2; ++page) {
            ASSERT_TRUE(printed->StartPage());
            drawLine(*printed, 1, u"Hello");
            ASSERT_TRUE(printed->EndPage());
        }
        if (complete)
            ASSERT_TRUE(printed->EndDoc());
        else
            printed->AbortDoc();
        // Pages that were already ended must not remain after an abort. The first page has the
        // name of the port, and the second adds "-2".
        EXPECT_EQ(fs::exists(first), complete);
        EXPECT_EQ(fs::exists(second), complete);
    }
}

// There are more pages than files that a program can have open.
TEST_F(Printing, ReplacesAllOldPicturesOrNone) {
    constexpr int pages = 210, hindered = 205;
    const auto page = [this](int number) { return folder_ / ("out-" + std::to_string(number) + ".png"); };
    for (int number = 2; number <= pages; ++number) std::ofstream(page(number)) << "old";
    const auto areOld = [&] {
        int old = 0;
        // A size of 3 bytes identifies the text "old". The check for a regular file comes first
        // because file_size would throw for the folder that stands in for one page.
        for (int number = 2; number <= pages; ++number)
            old += fs::is_regular_file(page(number)) && fs::file_size(page(number)) == 3;
        return old;
    };
    DEVMODE small{.dmFields = DM_PAPERSIZE | DM_PAPERLENGTH | DM_PAPERWIDTH, .dmPaperSize = customPaper};
    // 100 tenths of a millimeter make pages of 10 by 10 mm, which keeps 210 pictures small.
    small.dmPaperLength = small.dmPaperWidth = 100;
    const auto print = [&] {
        const auto printed = printer(small, folder_ / "out.png");
        Status done = printed->StartDocW(u"Pictures");
        for (int number = 1; done && number <= pages; ++number) {
            done = printed->StartPage();
            if (done) done = printed->EndPage();
        }
        // Ends the document only if all pages succeeded; otherwise the first failure is returned
        // and the printer is destroyed without EndDoc.
        return done ? printed->EndDoc() : done;
    };
    fs::remove(page(hindered));
    // A folder with the name of page 205 can't be replaced by a file, so the job fails late, when
    // the pages before it could already have been replaced.
    fs::create_directory(page(hindered));
    EXPECT_FALSE(print());
    // Pages 2 to 210 are 209 files. Without the hindered one, 208 must be unchanged, including
    // those before it.
    EXPECT_EQ(areOld(), pages - 2);
    fs::remove(page(hindered));
    EXPECT_TRUE(print());
    EXPECT_EQ(areOld(), 0);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder_), {}), pages);  // there are no other files
}

}  // namespace rowvane
