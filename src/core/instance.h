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
class HostVm;            // platform/host_vm.h
class PrintChoiceScope;  // paint/print_choice.h
struct ServedPages;      // html/page/served_pages.h
class RVPageLayout;      // expr/page_layout.h
class RVDependencies;    // expr/depends.h
struct RVAggregate;      // expr/aggregate.h
class RVTableBlock;      // core/rows/table_block.h
class RVTree;            // objects/tree_settings.h

// The print settings of the statement "rowvane(…)".
struct PrintSettings {
    std::u16string documentName, printerName, fileName, pageRange;
    // The printer that the definition or the host program has set, if the user has chosen another one.
    std::optional<std::u16string> replacedPrinter;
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

// The resolution of the device for which the report is laid out.
struct DeviceScale {
    int dpiX = 96, dpiY = 96;
    // The width of a sheet of paper without its margins, and the position of a nested report on it. 0 if wide
    // reports don't continue on other sheets.
    int pageWidth = 0, pageX = 0;
};

// The rows of a graph point or crosstab cell: see data/aggregates.h.
struct RowsOfObject {
    std::span<const std::int32_t> rows;
    std::uint64_t number = 0;  // identifies this set of rows; 0 if there is none
};

// An expression that the host program has requested by its text: see expr/compile.h.
struct RequestedExpression {
    std::u16string text;
    RootKind kind;
    RVAttribute compiled;
};

// The row for which expressions are evaluated, from 0. Only AtRow (core/rows/at_row.h) can change it.
class EvaluationRow {
 public:
    operator std::int32_t() const { return value_; }

 private:
    friend class AtRow;
    std::int32_t value_ = 0;
};

// The state of a control that expressions depend on.
struct Evaluation {
    EvaluationRow row;
    const RVPageLayout* pages = nullptr;  // see PagesScope
    // The height of the row that is being written to a file, in report units, if it differs from the height
    // of the band.
    std::optional<std::int32_t> rowHeight;
    // The pending edit, while the validation rule of a column is evaluated.
    std::optional<std::u16string> validationText;
    std::vector<std::weak_ptr<RVAggregate>> aggregates;  // all aggregates that expressions use
    RowsOfObject objectRows;
    std::vector<RequestedExpression> requests;  // the last few
    // Identifies the rows and the definition for which `requests` were compiled.
    std::uint64_t requestsGeneration = 0;
};

// The pending edit of the current cell.
struct Editing {
    // The text in the editor; without an editor, the text that the host program has set.
    std::optional<std::u16string> typedText;
    bool changed = false;          // it isn't accepted yet
    bool tellsRowChanged = false;  // RowFocusChanged is being sent
};

// The print job that is running.
struct PrintRun {
    bool active = false;
    bool cancelled = false;                    // it must stop
    DateTime moment;                           // when it started
    std::u16string missing;                    // the lines of reportMissing()
    const PrintChoiceScope* choice = nullptr;  // the settings that only apply to this job
};

// The event handler of a control, and the event that it is handling.
struct Owner {
    std::function<void(RVInstance&, RVNotifyCode)> listener;
    std::uint32_t eventWords[2] = {};  // a bit for each event that it has requested

    // An event that is being sent. Functions that the event handler calls can send further events, each with
    // its own parameters and result.
    struct Event {
        RVNotifyCode code{};
        const Event* outer = nullptr;
        std::intptr_t words[6] = {};
        std::int32_t answer = 0;
    };
    Event* event = nullptr;  // the innermost one
    // Returns the innermost event with this code that is being sent, or null.
    const Event* running(RVNotifyCode code) const {
        const Event* found = event;
        while (found && found->code != code) found = found->outer;
        return found;
    }

    // --- For event handlers: parameters and result of the innermost event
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

// A control: a compiled report definition with its settings, bands, objects and rows, and the state of the
// window that shows it. Destroying it frees everything. A host program can destroy a control while the
// library works with it; its memory is then freed when this work is done (see LibraryCall in
// core/library_call.h).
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
    RVBand* header(int index) const;  // by its number among the page headers, from 1
    // Returns all bands that can contain objects, in this order: foreground, page headers, detail, footer,
    // summary, headers and trailers of the groups, background.
    std::vector<RVBand*> bands() const;
    bool holdsReports() const;                                   // in its bands
    RVGob* findObject(std::u16string_view lowerCaseName) const;  // the first one, if several have this name
    // Returns the first object that shows a column of the data source.
    RVGob* findColumnObject(int column) const;
    void enterName(RVGob&);  // adds the name of an object that is in its band already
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
    bool noUserPrompt = false;      // shows no message boxes
    bool promptsCancelled = false;  // nested reports don't ask for arguments until the next retrieve
    bool hideGrayLine = false;
    bool crosstabDynamic = false;  // the columns of a crosstab are generated again when its rows change
    std::u16string messageTitle;
    // The columns whose repeated values are suppressed: names or numbers, separated by tabs.
    std::u16string sparseNames;
    std::u16string oleClientClass, oleClientName;
    RVAttribute pointer;
    PrintSettings print;
    LabelSettings label;
    HelpSettings help;

    std::vector<std::unique_ptr<RVBand>> headers;  // by headerIndex
    std::unique_ptr<RVBand> detail, footer, summary;
    std::unique_ptr<RVBand> background, foreground;  // created when an object first refers to them
    std::vector<std::unique_ptr<RVGroup>> groups;    // outermost first
    Owned<RVTableBlock> table;
    Owned<RVTree> tree;
    std::vector<std::unique_ptr<RVSettings>> settings;  // for web pages and exports, one object of each kind
    // Computed when needed, and deleted when objects or their attributes change.
    Owned<RVDependencies> dependencies;

    // The objects by name (in lower case). Objects with the same name are in the order of their bands.
    std::unordered_map<std::u16string, std::vector<RVGob*>> objectNames;
    // Changes when `objectNames` changes, and differs between instances. Code that caches an object found by
    // its name compares this number.
    std::uint64_t namesGeneration = 0;
    std::int32_t designWidth = 0;  // right edge of the widest object, in report units
    static constexpr int lastColumnNumber = 1000;
    int computedFieldCounter = lastColumnNumber;  // the number of the last computed field

    bool hasExpressionAttributes = false;
    bool hasPointers = false;  // an object has a mouse pointer, or can be moved or resized
    bool syntaxModified = false;

    // --- Scale

    DeviceScale screen, device;  // used to convert lengths; `device` while printing
    std::int32_t zoom = 100;
    bool scalesForDevice = false;  // lengths are converted for `device`
    // Incremented when converted lengths become invalid.
    std::uint32_t scaleGeneration = 1;

    // --- The running control

    const std::uint32_t id;     // see core/instance_registry.h
    std::uintptr_t window = 0;  // 0 for a control without a window
    std::uint32_t windowStyle = 0;
    std::unique_ptr<ControlView> view;   // of its window; null without one
    std::shared_ptr<ControlView> watch;  // the object that shows this report in another one
    HostVm* host = nullptr;
    std::uintptr_t hostContext = 0;         // passed to the callbacks of the host program
    std::vector<std::u16string> libraries;  // where the reports that this one refers to are searched for
    std::u16string libraryEntry;            // the name under which the report was found in a library
    Owned<RVSnapshotRecord> snapshot;       // if the report was loaded from a snapshot
    RVInstance* parent = nullptr;           // the report that contains this one
    std::unique_ptr<RVRowvane> root;
    bool running = false;  // started with or without a window: see layout/control_setup.h
    // `noUserPrompt` was set because the host program is silent or there is no window, not by the definition.
    bool silencedByRun = false;

    Evaluation evaluation;
    Editing editing;
    PrintRun printRun;
    Owner owner;
    // The state of the document that the user edits. Created when the first document is shown.
    Owned<RVOleState> documentState;
    // The web pages that users may still have open. Created with the first one.
    Owned<ServedPages> servedPages;

    SelectedRows selectedRows;
    bool queryMode = false;
    // The last input in the retrieval criteria dialog: cells are separated by tabs, rows by line breaks.
    std::u16string lastCriteria;
    bool readOnly = false;
    bool showsDefinition = false;  // shows names and expressions instead of data
    bool tabsAsBlanks = false;     // in texts that are justified or grow with their content
    bool scrollsByPage = false;    // the scroll bar buttons scroll by a page, not by a line
    bool backColorWithThemes = false;
    // The size of the area for which a control without a window is laid out.
    std::int32_t dataStoreWidth = 0, dataStoreHeight = 0;
    GroupBreaks groupBreaks;     // of the rows in their current order
    std::u16string messageText;  // the last message for the user, even if it wasn't shown
};

}  // namespace rowvane
