// Measures how long the user waits for the next picture while scrolling through a million rows with keys or
// the mouse wheel.

#include <benchmark/benchmark.h>

#include <vector>

#include "bench/sales.h"
#include "platform/text/text.h"
#include "rowvane/desktop.h"
#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"

namespace {

constexpr std::int32_t width = 1000, height = 800;

// A desktop that paints the window into memory.
class SalesWindow {
 public:
    SalesWindow() {
        RVDesktop desktop{};
        desktop.size = sizeof desktop;
        input_ = rvSetDesktop(&desktop);
        const std::u16string file = rowvane::fromUtf8(salesFile());
        RVLogin login{};
        login.database = file.c_str();
        database_ = rvTransactionConnect(&login, nullptr);
        const RVHandle report = compileControl(uR"=(
            release 10.5; rowvane(units=1) header(height=24) detail(height=20) footer(height=24)
            table(column=(type=long name=id dbname="id")
                column=(type=number name=price dbname="price")
                column=(type=date name=day dbname="day")
                column=(type=char(40) name=customer dbname="customer")
                column=(type=char(40) name=city dbname="city")
                retrieve="SELECT id, price, day, customer, city FROM sale")
            column(band=detail id=1 x="0" y="1" width="90" height="18" tabsequence=10)
            column(band=detail id=2 x="100" y="1" width="90" height="18" tabsequence=20)
            column(band=detail id=3 x="200" y="1" width="90" height="18" tabsequence=30)
            column(band=detail id=4 x="300" y="1" width="190" height="18" tabsequence=40)
            column(band=detail id=5 x="500" y="1" width="190" height="18" tabsequence=50)
            compute(band=footer expression="sum(price for all)" x="100" y="1" width="190" height="18"))=");
        rvSetTrans(report, database_);
        rvRetrieve(report, nullptr, 0);
        window_ = rvCreateWindow(u"", u"Sales", RV_STYLE_VISIBLE | RV_STYLE_SCROLL_DOWN, 0, 0, width, height,
                                 nullptr, 0, nullptr, report);
        input_->activate(window_, 1);
        show();
    }
    ~SalesWindow() {
        rvFree(window_);
        rvTransactionFree(database_);
        rvSetDesktop(nullptr);
    }

    const RVDesktopInput& input() const { return *input_; }
    void modify(const char16_t* change) const { rvStgFree(window_, rvModify(window_, change)); }
    void show() {
        input_->work();
        const RVPixels picture{pixels_.data(), width, height, width};
        input_->paint(window_, &picture);
    }

 private:
    const RVDesktopInput* input_;
    RVTransactionHandle database_;
    RVHandle window_;
    std::vector<std::uint32_t> pixels_ = std::vector<std::uint32_t>(width * height);
};

void pressArrowKey(benchmark::State& state) {
    SalesWindow window;
    for (auto _ : state) {
        window.input().pressKey(RV_KEY_DOWN, 1);
        window.input().pressKey(RV_KEY_DOWN, 0);
        window.show();
    }
}
BENCHMARK(pressArrowKey)->Unit(benchmark::kMillisecond);

void turnWheel(benchmark::State& state) {
    SalesWindow window;
    for (auto _ : state) {
        window.input().turnWheel(-120);
        window.show();
    }
}
BENCHMARK(turnWheel)->Unit(benchmark::kMillisecond);

void turnWheelInPreview(benchmark::State& state) {
    SalesWindow window;
    window.modify(u"rowvane.print.preview=yes");
    window.show();
    for (auto _ : state) {
        window.input().turnWheel(-120);
        window.show();
    }
}
BENCHMARK(turnWheelInPreview)->Unit(benchmark::kMillisecond);

}  // namespace
