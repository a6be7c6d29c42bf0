#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/draw/image.h"
#include "platform/print/papers.h"
#include "platform/result.h"
#include "platform/values/datetime.h"
#include "platform/window/window.h"

namespace rowvane {

class Dialog;

enum class BoxAnswer : std::uint8_t { Ok = 1, Cancel = 2, Abort = 3, Retry = 4, Ignore = 5, Yes = 6, No = 7 };

struct MessageBox {
    // The low four bits of a style choose the buttons, the next four the sign.
    static constexpr std::uint32_t okCancel = 1;
    static constexpr std::uint32_t yesNoCancel = 3;
    static constexpr std::uint32_t yesNo = 4;
    static constexpr std::uint32_t question = 0x20;
    static constexpr std::uint32_t exclamation = 0x30;
    static constexpr std::uint32_t taskModal = 0x2000;

    WindowHandle owner = {};
    std::u16string text = {};
    std::u16string caption = {};
    std::uint32_t style = 0;

    // The answer that changes nothing: OK where it is the only one, else Cancel, No or Abort.
    BoxAnswer safeChoice() const;
};

struct FileType {
    std::u16string description;
    std::u16string pattern;  // "*.txt"
};

struct FileRequest {
    WindowHandle owner = {};
    std::u16string title = {};
    std::vector<FileType> types = {};
    int type = 0;  // index of the one that is chosen at first
    std::u16string path = {};
    std::u16string folder = {};
    std::u16string defaultExtension = {};
    bool save = false;  // asks before it overwrites; otherwise the file must exist

    // For files of text, how their characters can be stored. The list follows the type; without any there is
    // nothing to choose and the answer's encoding is -1.
    struct Encoding {
        std::u16string name;
        int code = -1;
    };
    struct Encodings {
        std::vector<Encoding> all;
        int chosen = -1;  // a code
    };
    std::function<Encodings(int type)> encodings = nullptr;
    std::optional<bool> headings = {};     // a box for rows: whether to write them; none: nothing to choose
    std::function<void()> help = nullptr;  // behind a help button; without it there is none
};

struct FileChoice {
    std::u16string path;
    int type = 0;
    int encoding = -1;
    bool headings = false;
};

// What people are asked before a print job; they may change everything but the pages there are.
struct PrintRequest {
    enum class Range : std::uint8_t { Unchanged, All, Pages };

    WindowHandle owner = {};
    Range range = Range::All;
    std::u16string pages = {};  // "2,5,8-10", of the last kind of range
    int pageCount = 0;          // 0: nobody knows
    int currentPage = 0;        // the one that is seen; 0: none
    bool collate = false;
    int copies = 1;
    std::u16string printer = {};
    int orientation = 0;
    int color = 0;
    int duplex = 0;
    int paperSize = 0;
    Paper sheet = {};  // on which the report stands as things are
    int paperSource = 0;
    int scale = 0;
    int quality = 0;
};

// Printers come and go, and asking for them may take seconds: what was found out once will do, or not.
enum class PrinterLookup : std::uint8_t { Known, Latest };

struct HelpRequest {
    enum class Kind : std::uint8_t { Index, Context, Key, Dialog };

    WindowHandle owner = {};
    std::u16string file = {};
    Kind kind = Kind::Index;
    std::u16string topic = {};
};

// The calendar of a date field, which opens below it on this day.
struct DateRequest {
    WindowHandle field = {};
    DateTime day = {};
    bool alignRight = false;
    Color text = 0;
    Color titleText = 0;
    Color trailingText = 0;
    Color background = 0xFFFFFF;
    Color titleBackground = 0xFFFFFF;
};

// A menu that opens where the mouse is.
struct MenuRequest {
    struct Entry {
        std::u16string text;  // "&Copy"
        bool isPossible = true;
    };

    WindowHandle owner = {};
    std::vector<Entry> entries = {};
};

// The people in front of the library: a desktop, or a test that plays them. Every question has an answer that
// changes nothing, and that is what comes back at once when nobody is there.
class UserInterface {
 public:
    virtual ~UserInterface() = default;

    // Fills in the dialog and presses its buttons. One that is still open afterwards gets Cancel.
    virtual void answerDialog(Dialog&) {}
    virtual BoxAnswer answerMessage(const MessageBox& box) { return box.safeChoice(); }
    virtual std::optional<FileChoice> chooseFile(const FileRequest&) { return std::nullopt; }
    // False: don't print.
    virtual bool setUpPrint(PrintRequest&) { return false; }
    // Choice and settings of a printer: its name, none to leave it as it is.
    virtual std::optional<std::u16string> choosePrinter(WindowHandle, const std::u16string& /*current*/) {
        return std::nullopt;
    }
    virtual std::optional<DateTime> chooseDate(const DateRequest&) { return std::nullopt; }
    // An index, -1 for none.
    virtual int chooseFromMenu(const MenuRequest&) { return -1; }
    // A button retrieves the rows of a control again. False when people keep what they changed in them.
    virtual bool mayReload(WindowHandle /*control*/) { return true; }
    // Printers of the desktop take a finished PDF. The border of this paper there; none without such a
    // printer.
    virtual std::optional<PaperBorder> findPrinter(const std::u16string& /*name*/, const Paper&,
                                                   PrinterLookup) {
        return std::nullopt;
    }
    virtual Status printFile(const std::u16string& /*printer*/, const Paper&, const std::string& /*path*/,
                             const std::u16string& /*title*/) {
        return Error{-1, u"There is no such printer."};
    }
    virtual void help(const HelpRequest&) {}
    virtual void beep() {}
};

// For this thread, as long as the object lives; the one before comes back afterwards.
class UserInterfaceScope {
 public:
    explicit UserInterfaceScope(UserInterface& user);
    ~UserInterfaceScope();
    UserInterfaceScope(const UserInterfaceScope&) = delete;
    UserInterfaceScope& operator=(const UserInterfaceScope&) = delete;

 private:
    UserInterface* before_;
};

// --- Asking

BoxAnswer showMessageBox(const MessageBox& box);
std::optional<FileChoice> shrGetOpenFileName(FileRequest request);
std::optional<FileChoice> shrGetSaveFileName(FileRequest request);
bool shrPrintDialog(WindowHandle owner, PrintRequest& request);
std::optional<std::u16string> shrPrinterSetupDialog(WindowHandle owner, const std::u16string& current);
std::optional<PaperBorder> findDesktopPrinter(const std::u16string& name, const Paper&, PrinterLookup);
Status printOnDesktop(const std::u16string& printer, const Paper&, const std::string& path,
                      const std::u16string& title);
bool mayReload(WindowHandle control);
void showHelp(const HelpRequest& request);
void messageBeep();

// --- What was shown to this thread's people, or would have been: the last hundred, newest at the end

struct Shown {
    enum class Kind : std::uint8_t { Message, Dialog, File, Print, Help, Beep };

    Kind kind;
    std::u16string caption;
    std::u16string text;
};
const std::deque<Shown>& shownToUser();
void forgetShown();

}  // namespace rowvane
