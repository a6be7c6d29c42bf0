#include "paint/print_job.h"

#include <algorithm>
#include <optional>

#include "core/control_view.h"
#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/notify.h"
#include "core/table_block.h"
#include "core/units.h"
#include "layout/device_scale.h"
#include "layout/printer.h"
#include "layout/report_root.h"
#include "paint/page_range.h"
#include "paint/painter.h"
#include "paint/report_view.h"
#include "platform/clock.h"
#include "platform/draw/measuring_canvas.h"
#include "platform/print/printer.h"
#include "platform/text/message_format.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"
#include "platform/window/dialogs.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

constexpr int cancelDialogTemplate = 6, progressText = 146;
constexpr std::u16string_view dialogInstance = u"instance";

Error cancelled() {
    return {-1, u"The print job was cancelled."};
}

// The window of a control that prints can't be used, but it is there to be seen.
class ResignedWindow {
 public:
    explicit ResignedWindow(WindowHandle window) : window_(window), focus_(focusWindow()) {
        wasEnabled_ = window_ && isWindowEnabled(window_);
        if (wasEnabled_) enableWindow(window_, false);
    }
    ~ResignedWindow() {
        if (!wasEnabled_ || !isWindow(window_)) return;
        enableWindow(window_, true);
        if (isWindow(focus_)) setFocus(focus_);
    }
    ResignedWindow(const ResignedWindow&) = delete;
    ResignedWindow& operator=(const ResignedWindow&) = delete;

 private:
    WindowHandle window_, focus_;
    bool wasEnabled_;
};

// What a control knows of itself while it prints.
class PrintingState {
 public:
    explicit PrintingState(RVInstance& instance) : id_(instance.id), pages_(instance.evaluation.pages) {
        instance.printRun.active = true;
        instance.printRun.cancelled = false;
        instance.printRun.moment = systemClock().now();
        if (!instance.table) return;
        firstVisibleRow_ = instance.table->firstVisibleRow;
        lastVisibleRow_ = instance.table->lastVisibleRow;
    }
    ~PrintingState() {
        RVInstance* instance = findInstance(id_);
        if (!instance) return;
        instance->printRun.active = instance->printRun.cancelled = false;
        instance->printRun.moment = {};
        instance->evaluation.pages = pages_;
        if (instance->table) {
            instance->table->firstVisibleRow = firstVisibleRow_;
            instance->table->lastVisibleRow = lastVisibleRow_;
        }
        arrangeGrid(*instance, RVGridColumnOrder::Objects::KeepTheirColumn);
        // Bands have the heights of paper.
        if (instance->view) instance->view->definitionChanged(Effect::Relayout, {});
    }
    PrintingState(const PrintingState&) = delete;
    PrintingState& operator=(const PrintingState&) = delete;

 private:
    std::uint32_t id_;
    const RVPageLayout* pages_;
    std::int32_t firstVisibleRow_ = 0, lastVisibleRow_ = 0;
};

// Shows how far the job is. It finds its own job by the control's number.
class CancelDialog {
 public:
    CancelDialog(RVInstance& instance, const PrinterName& printer) {
        std::uintptr_t id = instance.id;
        window_ = createDialog(cancelDialogTemplate, WindowHandle(instance.window), procedure, &id);
        setWindowText(window_, *rvMessageFormat(text_id::PrintJobName, {printer.device, printer.port}));
    }
    ~CancelDialog() { destroyWindow(window_); }
    CancelDialog(const CancelDialog&) = delete;
    CancelDialog& operator=(const CancelDialog&) = delete;

    WindowHandle window() const { return window_; }
    void show(std::u16string_view progress) { setWindowText(childWithId(window_, progressText), progress); }

 private:
    static LResult procedure(WindowHandle dialog, unsigned message, WParam, LParam parameter) {
        if (message == WM_INITDIALOG) {
            setWindowProperty(dialog, dialogInstance, *reinterpret_cast<const std::uintptr_t*>(parameter));
            return 1;
        }
        if (message != WM_COMMAND) return 0;
        auto id = static_cast<std::uint32_t>(windowProperty(dialog, dialogInstance));
        if (RVInstance* instance = findInstance(id)) rvPrintCancel(*instance);
        destroyWindow(dialog);
        return 1;
    }

    WindowHandle window_;
};

class PrintJob {
 public:
    PrintJob(RVInstance& instance, const PrintOptions& options)
        : instance_(instance), id_(instance.id), options_(options), view_(instance) {}

    Status run();

 private:
    void printAll(int copies);
    void printPage(int page);
    void paintColumns(int page, Canvas&);
    bool isWanted(int page);
    void layOut();
    bool isLaidOut() const;
    int pages() const { return (view_.layout.pages() + columns_ - 1) / columns_; }

    bool goesOn() const { return status_ && !instance_.printRun.cancelled; }
    void pumpMessages();
    void checkAlive() const {
        if (!findInstance(id_)) throw InstanceGone{id_};
    }
    void showProgress(int page, int copy, int copies);
    void check(Status outcome) {
        if (status_ && !outcome) status_ = std::move(outcome);
    }

    RVInstance& instance_;
    const std::uint32_t id_;
    const PrintOptions& options_;
    Printer* printer_ = nullptr;
    std::optional<CancelDialog> dialog_;

    ReportView view_;
    PageMargins margins_;
    int columns_ = 1;  // like those of a newspaper
    int stepAcross_ = 1;
    std::uint32_t rowMoves_ = 0, scaleGeneration_ = 0;

    Status status_ = ok();
    int sheets_ = 0;
    bool hasShownIt_ = false;
};

Status PrintJob::run() {
    RVPrinter chosen(instance_);
    std::unique_ptr<Printer> own;
    if (!options_.printer && !(own = chosen.GetPrinterDC())) return Error{-1, u"There is no such printer."};
    printer_ = own ? own.get() : options_.printer;
    const DEVMODE before = printer_->settings();
    const bool isSetUp = own || instance_.print.overrideJob;
    if (!own && isSetUp) {
        DEVMODE changed = before;
        changed.merge(chosen.BuildDevMode());
        printer_->ResetDCW(changed);
    }

    if (const int paper = printer_->settings().dmPaperSize; own && !isKnownPaper(paper))
        instance_.messageText = u"No paper has the number " + fromUtf8(std::to_string(paper)) +
                                u": the pages are printed on Letter.";

    const PrintingState state(instance_);
    const ResignedWindow window{WindowHandle(instance_.window)};
    checkAlive();
    const DeviceFacts& device = printer_->canvas().device();
    margins_ = chosen.ComputePageMargins(device);
    const DeviceScaleScope scale(instance_, device.dotsPerInchX, device.dotsPerInchY,
                                 DeviceScaleScope::Zoom::OfReport);
    if (own && options_.cancelDialog) dialog_.emplace(instance_, chosen.name());
    checkAlive();  // the focus moved, and the owner was told
    layOut();

    const std::u16string& name = instance_.print.documentName;
    if (own) check(own->StartDocW(name.empty() ? u"Rowvane" : name));
    instance_.owner.notify.words[0] = pages();
    notifyOwner(instance_, RVNotifyCode::PrintStart);
    printAll(isSetUp && chosen.makesCopies() ? 1 : instance_.print.copies);
    if (status_ && instance_.printRun.cancelled) status_ = cancelled();
    if (own && status_ && sheets_ == 0)
        status_ = Error{-1, u"There is nothing to print: none of the pages was asked for."};
    instance_.owner.notify.words[0] = sheets_;
    notifyOwner(instance_, RVNotifyCode::PrintEnd);

    if (own && status_)
        check(own->EndDoc());
    else if (own)
        own->AbortDoc();
    else if (isSetUp)
        printer_->ResetDCW(before);
    return status_;
}

void PrintJob::printAll(int copies) {
    const PageRange range(instance_.print.pageRange,
                          static_cast<PageRange::Include>(instance_.print.pageRangeInclude));
    const int announced = pages();
    for (int copy = 1; copy <= copies; ++copy) {
        // The owner may add and remove rows on the way.
        for (int page = 1; page <= std::min(announced, pages()) && goesOn(); ++page) {
            if (!range.contains(page) || !isWanted(page)) continue;
            instance_.owner.notify.words[0] = page;
            instance_.owner.notify.words[1] = copy;
            if (notifyOwner(instance_, RVNotifyCode::PrintPage) != 0 || !goesOn()) continue;
            showProgress(page, copy, copies);
            if (!isLaidOut()) layOut();
            printPage(page);
        }
    }
}

void PrintJob::printPage(int page) {
    const int across = rvPrintGetPageColumns(view_);
    for (int part = 0; part < across && goesOn(); ++part) {
        view_.scrollX = part * stepAcross_;
        view_.layout.turnAcross({part + 1, across});
        check(printer_->StartPage());
        if (!status_) return;
        paintColumns(page, printer_->canvas());
        check(printer_->EndPage());
        ++sheets_;
        pumpMessages();
    }
}

// Whether the object stands there that is to be printed.
bool PrintJob::isWanted(int page) {
    if (!options_.only) return true;
    hasShownIt_ = false;
    MeasuringCanvas nothing(printer_->canvas().fontSource(), printer_->canvas().device());
    paintColumns(page, nothing);
    return hasShownIt_;
}

void PrintJob::paintColumns(int page, Canvas& canvas) {
    for (int column = 0; column < columns_; ++column) {
        const int part = (page - 1) * columns_ + column;
        if (part >= view_.layout.pages()) return;
        const CanvasState state(canvas);
        canvas.moveOrigin(margins_.left + column * stepAcross_, margins_.top);
        // A new painter for each page: what the one before knows of the definition may be gone.
        RVPainter painter(view_, canvas);
        if (options_.only) painter.showOnly(*options_.only);
        painter.paintPage(part);
        hasShownIt_ |= painter.hasShownIt();
    }
}

void PrintJob::layOut() {
    const DeviceFacts& device = printer_->canvas().device();
    view_.size = {device.width - margins_.left - margins_.right,
                  device.height - margins_.top - margins_.bottom};
    columns_ = std::max(instance_.print.columns, 1);
    if (columns_ > 1) {
        const int width = rvUnitsToPixelsX(instance_, instance_.print.columnsWidth);
        view_.size.width = std::clamp(width > 0 ? width : view_.size.width / columns_, 1, view_.size.width);
    }
    stepAcross_ = view_.size.width;
    if (columns_ == 1)
        arrangeGrid(instance_, RVGridColumnOrder::Objects::KeepTheirColumn, std::max(stepAcross_, 1));
    view_.layout = layout(instance_, {.medium = LayoutRequest::Medium::Pages,
                                      .height = view_.size.height,
                                      .width = view_.size.width,
                                      .fonts = printer_->canvas().fontSource()});
    instance_.evaluation.pages = &view_.layout;
    rowMoves_ = instance_.table ? instance_.table->rowMoves : 0;
    scaleGeneration_ = instance_.scaleGeneration;
}

// Owners and messages may have changed the rows or the definition since.
bool PrintJob::isLaidOut() const {
    return scaleGeneration_ == instance_.scaleGeneration &&
           (!instance_.table || (rowMoves_ == instance_.table->rowMoves &&
                                 view_.layout.rowCount() == instance_.table->rowCount()));
}

void PrintJob::pumpMessages() {
    Message message;
    while (!instance_.printRun.cancelled && takeMessage(message)) {
        if (message.message == WM_QUIT) {
            postQuit(static_cast<int>(message.wParam));
            instance_.printRun.cancelled = true;
        } else if (!dialog_ || !isDialogMessage(dialog_->window(), message)) {
            dispatchMessage(message);
        }
        checkAlive();
    }
}

void PrintJob::showProgress(int page, int copy, int copies) {
    if (!dialog_) return;
    dialog_->show(copies > 1 ? *rvMessageFormat(text_id::PreparingPageOfCopy, {page, pages(), copy})
                             : *rvMessageFormat(text_id::PreparingPage, {page, pages()}));
}

}  // namespace

Status rvPrint(RVInstance& instance, const PrintOptions& options) {
    if (instance.parent) return Error{-1, u"The report is printed with the one that it belongs to."};
    if (instance.printRun.active) return Error{-1, u"The report is being printed already."};
    return PrintJob(instance, options).run();
}

bool rvPrintCancel(RVInstance& instance) {
    if (!instance.printRun.active) return false;
    instance.printRun.cancelled = true;
    return true;
}

}  // namespace rowvane
