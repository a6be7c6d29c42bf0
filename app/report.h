#pragma once

#include <cstdint>
#include <filesystem>
#include <iosfwd>
#include <memory>
#include <optional>
#include <string>

#include "generated/generated_look.h"
#include "generated/generated_report.h"
#include "options.h"
#include "rowvane/rowvane.h"

// What definitions and expressions are made of.
std::string reference();

// A report with its connection, as the program uses them. Whatever fails throws a std::runtime_error with the
// library's own message.
class Report {
 public:
    // From the definition, or from one that is written for the select.
    explicit Report(const Options&);

    void connect(const std::string& database);
    // With a window people are asked for the arguments that aren't given.
    void retrieve(const std::vector<std::string>& arguments);
    // Now that all rows are there.
    void fitToRows();
    // Gives it a window.
    void open();
    // Whether people haven't closed it.
    bool isOpen() { return rvShowWindow(window_, 1) == 0; }
    // Saves the changes in the database. Returns false if that fails, after a message to the user. Throws a
    // std::runtime_error with the reason if these rows can never be saved.
    bool save();
    // Appends the rows of a file, whose ending tells the format.
    void import(const std::string& file);
    void modify(const std::string& statements);
    void filter(const std::string& expression);
    void sort(const std::string& keys);
    // Writes an answer for each property of the request, up to one that there isn't.
    void describe(const std::string& request, std::ostream&);
    void outline(std::ostream&);
    // Whether its rows come with a retrieve, and not those of the reports inside it alone.
    bool hasSource();
    bool hasArguments();
    // Whether it only holds other reports, which retrieve for themselves.
    bool isComposite();
    bool hasOwnRows() const { return hasOwnRows_; }  // they came with the definition
    // Whether they are there and weren't retrieved.
    bool lacksRows();
    void write(const Output&, const Options&);
    // Whether nothing was left out of the report, such as one inside it that isn't there.
    bool isComplete() const { return isComplete_; }

 private:
    void compile(const std::string& name, const std::u16string& definition);
    void take(const std::string& name, const std::string& library);
    // A report that was saved with its rows. False when the file is none.
    bool load(const std::string& name);
    std::u16string definitionFor(const std::string& select, const std::string& style);
    void writeGraph(const std::string& name, const Format&, const Options&);
    void writeWebPage(const std::string& name, int saveAs);
    void writePictures(const std::string& name);
    std::string property(const std::string& name);
    // Prints what the library had to say though it went on.
    void passOnMessage();
    int windowWidth();
    int windowHeight();
    bool hasCrosstabList(const std::string& name);
    void tellWhatCrosstabLacks();
    [[noreturn]] void retrieveFailed(const std::vector<std::string>& arguments);
    void tellWhatFormattersLack(const std::string& file);
    std::string columnsFor(const std::string& reason);
    // The library's last message, or what else there is to say.
    [[noreturn]] void fail(const std::string& about, const std::string& otherwise,
                           const std::string& more = {});
    std::intptr_t send(std::uint32_t message, const void* parameter = nullptr);

    struct End {
        void operator()(RVHandle control) const { rvFree(control); }
        void operator()(RVTransactionHandle transaction) const { rvTransactionFree(transaction); }
    };
    std::string name_;
    std::filesystem::path folder_;  // where the definition and the files stand that it names
    std::filesystem::path pageFolder_;  // of the web page that is being written
    bool isComplete_ = true;
    RVHandle window_ = nullptr;
    bool hasOwnRows_ = false;
    bool isSeen_ = false;                       // by people, not only read by programs
    bool isWritten_ = false;                    // by the library, for a select
    ShownOn shownOn_ = ShownOn::Paper;          // then
    std::optional<GeneratedReport> generated_;  // then, if people will see it
    std::u16string message_;                    // the last one that was passed on
    std::unique_ptr<RVConnection, End> transaction_;
    std::unique_ptr<RVControl, End> control_;
};
