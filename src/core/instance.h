#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/attributes/expr_root.h"
#include "core/attributes/settings_object.h"
#include "core/band.h"
#include "core/group.h"
#include "core/owned.h"
#include "core/rows/group_breaks.h"
#include "core/rows/selected_rows.h"
#include "core/rowvane.h"
#include "core/types.h"

struct RVOleState;  // rowvane/documents.h

namespace rowvane {

class ControlView;       // core/control_view.h
class RVSnapshotRecord;  // core/rows/snapshot_record.h
class RVInstance;
enum class RVNotifyCode : std::uint16_t;
class HostVm;          // platform/host_vm.h
struct ServedPages;    // html/page/served_pages.h
class RVPageLayout;    // expr/page_layout.h
class RVDependencies;  // expr/depends.h
struct RVAggregate;    // expr/aggregate.h
class RVTableBlock;    // core/rows/table_block.h
class RVTree;          // objects/tree_settings.h

// ROWVANE(…) settings of printing.
struct PrintSettings {
    std::u16string documentName, printerName, fileName, pageRange;
    std::int32_t marginLeft = 0, marginRight = 0, marginTop = 0, marginBottom = 0;
    std::int32_t orientation = 0, paperSize = 0, paperSource = 0;
    std::int32_t copies = 1, quality = 0, color = 0, duplex = 0, scale = 0;
    std::int32_t columns = 1, columnsWidth = 0;
    std::int32_t pageRangeInclude = 0;
    std::int32_t customWidth = 0, customLength = 0;
    bool collate = true, prompt = false, buttons = false, clipText = false, overrideJob = false;
    bool canUseDefaultPrinter = false;
    bool preview = false, previewButtons = false, previewOutline = true, previewRulers = false;
    std::int32_t previewZoom = 100;
    bool previewFits = false;  // the zoom is chosen so that a sheet fits into the window
};

struct LabelSettings {
    std::u16string name;
    std::int32_t width = 0, height = 0;
    std::int32_t rows = 0, rowSpacing = 0, columns = 0, columnSpacing = 0;
    bool topDown = false, sheet = false;
    RVGobKind shape = RVGobKind::RoundRectangle;
    std::int32_t ellipseHeight = 0, ellipseWidth = 0;
};

struct HelpSettings {
    std::u16string file, topic;
    std::int32_t command = 0;
    std::u16string setFilter, saveAs, retrieveArgument, importFile, setSort, retrieveCriteria,
        setSortExpression, setCrosstab;
};

// Pixels per inch and the size of an average character of the device that the report is laid out for.
struct DeviceScale {
    int dpiX = 96, dpiY = 96;
    int characterWidth = 16, characterHeight = 10;
};

// See data/aggregates.h.
struct RowsOfObject {
    std::span<const std::int32_t> rows;
    std::uint64_t number = 0;  // tells them from others; 0: there are none
};

// An expression that somebody asked for by its text: see expr/compile.h.
struct RequestedExpression {
    std::u16string text;
    RootKind kind;
    RVAttribute compiled;
};

// The row for which expressions are evaluated, from 0. core/rows/at_row.h names another one.
class EvaluationRow {
 public:
    operator std::int32_t() const { return value_; }

 private:
    friend class AtRow;
    std::int32_t value_ = 0;
};

// What expressions are evaluated for.
struct Evaluation {
    EvaluationRow row;
    const RVPageLayout* pages = nullptr;                 // see PagesScope
    std::optional<std::u16string> validationText;        // the typed text while a column's rule is evaluated
    std::vector<std::weak_ptr<RVAggregate>> aggregates;  // all that expressions ask for
    RowsOfObject objectRows;
    std::vector<RequestedExpression> requests;  // the last ones
    std::uint64_t requestsGeneration = 0;       // of the rows and the definition for which they were compiled
};

// The text that somebody types into the current cell.
struct Editing {
    std::optional<std::u16string> typedText;  // of a control without an editor: what hosts put into the cell
    bool changed = false;                     // it isn't accepted yet
    bool tellsRowChanged = false;             // the owner is being told of another current row
};

// The running print job.
struct PrintRun {
    bool active = false;
    bool cancelled = false;  // it is to end
    DateTime moment;         // when it started
    std::u16string missing;  // a line for each picture that can't be read
};

// Who hears what happens in a control.
struct Owner {
    std::function<void(RVInstance&, RVNotifyCode)> listener;
    std::uint32_t eventWords[2] = {};  // which notifications it wants

    // What it is being told. One event may lead to others, each with words and an answer of its own.
    struct Event {
        RVNotifyCode code{};
        const Event* outer = nullptr;
        std::intptr_t words[6] = {};
        std::int32_t answer = 0;
    };
    Event* event = nullptr;  // the innermost
    // The innermost of this kind, when it is being told of one.
    const Event* running(RVNotifyCode code) const {
        const Event* found = event;
        while (found && found->code != code) found = found->outer;
        return found;
    }

    // --- For the listener, about that event
    const std::intptr_t* words() const {
        static constexpr Event none;
        return event ? event->words : none.words;
    }
    std::u16string_view text(int word) const {
        const auto* text = reinterpret_cast<const char16_t*>(words()[word]);
        return text ? text : std::u16string_view();
    }
    void answer(std::int32_t answer) const {
        if (event) event->answer = answer;
    }
};

// One compiled report definition with everything that belongs to it: settings, bands with their objects,
// data, and the state of the control that shows it. Destroying it frees all. A program may end it in the
// middle of work: its memory then stays until that work is done (LibraryCall in core/library_call.h).
class RVInstance {
 public:
    RVInstance();
    ~RVInstance();
    RVInstance(const RVInstance&) = delete;
    RVInstance& operator=(const RVInstance&) = delete;

    bool isGridLike() const {
        return style == RVPresentationStyle::Grid || style == RVPresentationStyle::Crosstab ||
               style == RVPresentationStyle::GridTree;
    }
    RVBand* header(int index) const;  // by its number in the chain, from 1
    // Every band that has objects, in the order of a walk: foreground, headers, detail, footer, summary, each
    // group's header and trailer, background.
    std::vector<RVBand*> bands() const;
    bool holdsReports() const;                                   // inside itself
    RVGob* findObject(std::u16string_view lowerCaseName) const;  // the first in the order of the bands
    // The first object that shows a column of the data source.
    RVGob* findColumnObject(int column) const;
    void enterName(RVGob&);  // of an object that stands in its band
    void forgetName(const RVGob&);

    // --- The definition

    RVPresentationStyle style = RVPresentationStyle::Tabular;
    RVUnits units = RVUnits::ReportUnits;
    RVColor color = windowColor;
    std::int32_t timerInterval = 0;
    std::int32_t rowsPerDetail = 1;
    std::int32_t rowResize = 0;
    std::int32_t fontBias = 0;
    std::int32_t gridColor = -1;
    std::int32_t gridLines = 0;
    bool gridColumnMove = true;
    bool selectedMouse = false;
    bool htmlRowvane = false;
    bool noUserPrompt = false;      // no message boxes
    bool promptsCancelled = false;  // the reports inside ask for no more arguments until the next retrieve
    bool hideGrayLine = false;
    bool crosstabDynamic = false;  // the columns of a crosstab follow its rows
    std::u16string messageTitle;
    // Names or numbers of columns whose repeated values are left out, with tabs between them.
    std::u16string sparseNames;
    std::u16string oleClientClass, oleClientName;
    RVAttribute pointer;
    PrintSettings print;
    LabelSettings label;
    HelpSettings help;

    std::vector<std::unique_ptr<RVBand>> headers;  // the chain of page headers, by headerIndex
    std::unique_ptr<RVBand> detail, footer, summary;
    std::unique_ptr<RVBand> background, foreground;  // made when an object first names them
    std::vector<std::unique_ptr<RVGroup>> groups;    // outermost first
    Owned<RVTableBlock> table;
    Owned<RVTree> tree;
    std::vector<std::unique_ptr<RVSettings>> settings;  // of web pages and exports, one of each kind
    // Made when asked for; dropped when objects or their attributes change.
    Owned<RVDependencies> dependencies;

    // By lower-cased name; those that share one in the order of the bands.
    std::unordered_map<std::u16string, std::vector<RVGob*>> objectNames;
    // Changes with the names, and differs between instances. Who remembers an object that was found by name
    // compares it.
    std::uint64_t namesGeneration = 0;
    std::int32_t designWidth = 0;  // right edge of the widest object, in report units
    static constexpr int lastColumnNumber = 1000;
    int computedFieldCounter = lastColumnNumber;  // the last number given to a computed field

    bool hasExpressionAttributes = false;
    bool hasPointers = false;  // an object sets the mouse pointer or may be moved or resized
    bool syntaxModified = false;

    // --- Scale

    DeviceScale screen, device;  // what lengths are converted for; `device` while printing
    std::int32_t zoom = 100;
    bool scalesForDevice = false;  // printing: lengths go by `device`
    // Raised by every change that makes converted lengths stale.
    std::uint32_t scaleGeneration = 1;

    // --- The running control

    const std::uint32_t id;     // see core/instance_registry.h
    std::uintptr_t window = 0;  // 0: a data store
    std::uint32_t windowStyle = 0;
    std::unique_ptr<ControlView> view;   // of its window; none for a data store
    std::shared_ptr<ControlView> watch;  // of the object that shows it inside another report
    HostVm* host = nullptr;
    std::uintptr_t hostContext = 0;         // handed to the callbacks of the program
    std::vector<std::u16string> libraries;  // where the reports are looked for that this one names
    std::u16string libraryEntry;            // under which it was found in one of them
    Owned<RVSnapshotRecord> snapshot;       // when it was loaded from one
    RVInstance* parent = nullptr;           // the report that shows this one inside itself
    std::unique_ptr<RVRowvane> root;
    bool running = false;  // set up as a control or data store: see layout/control_setup.h
    // noUserPrompt isn't the definition's own: the host is silent, or there is no window.
    bool silencedByRun = false;

    Evaluation evaluation;
    Editing editing;
    PrintRun printRun;
    Owner owner;
    Owned<RVOleState> documentState;  // of the document that people edit; made with the first that is shown
    Owned<ServedPages> servedPages;   // web pages that people may still have; made with the first

    SelectedRows selectedRows;
    bool queryMode = false;
    std::u16string lastCriteria;  // of the retrieval criteria dialog: cells with tabs, rows with line ends
    bool readOnly = false;
    bool showsDefinition = false;  // names and expressions stand in place of the data
    bool tabsAsBlanks = false;     // in texts that grow or are justified
    bool scrollsByPage = false;    // where others scroll by a line
    bool backColorWithThemes = false;
    std::int32_t dataStoreWidth = 0, dataStoreHeight = 0;  // for what a control without a window lays out
    GroupBreaks groupBreaks;                               // of the rows in their present order
    std::u16string messageText;                            // the last message to the user, shown or not
};

}  // namespace rowvane
