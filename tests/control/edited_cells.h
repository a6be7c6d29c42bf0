#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "control/control.h"
#include "control/window_procedure.h"
#include "core/definition/describe.h"
#include "core/definition/describe_write.h"
#include "core/definition/modify.h"
#include "core/notify.h"
#include "core/rows/table_block.h"
#include "data/editing/edited_text.h"
#include "platform/host_vm.h"
#include "platform/text/text.h"
#include "platform/window/input.h"
#include "platform/window/message_queue.h"
#include "platform/window/window_messages.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

namespace rowvane {

// Rows of 20 pixels, each with a text and a number, in a window of 200 by 100 pixels.
class EditedCells : public testing::Test {
 protected:
    void open(std::u16string_view objects, std::u16string_view rowvane = u"", int rows = 5,
              std::uint32_t style = 0, std::u16string_view groups = u"") {
        std::u16string data;
        for (int row = 0; row < rows; ++row) data += std::u16string(row ? u"," : u"") + u"\"x\",1";
        const std::u16string definition = withValues({rowvane, groups, data, objects}, uR"(
            release 10.5; rowvane(units=1 {}) header(height=20) detail(height=20) footer(height=0)
            table(column=(type=char(10) name=a dbname="a" values="A~tB/B~tC")
                column=(type=number name=n dbname="n"))
            {}
            data({})
            {})");
        show(definition, style);
    }
    void show(std::u16string_view definition, std::uint32_t style = 0) {
        auto compiled = compileReport(host, definition);
        instance = compiled.get();
        id = instance->id;
        window = createWindow({.className = controlWindowClass(),
                               .style = WS_VISIBLE | style,
                               .exStyle = exStyle,
                               .width = 200,
                               .height = 100,
                               .parameter = reinterpret_cast<void*>(std::uintptr_t{id})});
        (void)compiled.release();
        dispatchMessages();
    }
    void TearDown() override { destroyWindow(window); }
    // Records all events from now on. The event handler refuses the event `refused`.
    void listen() {
        instance->owner.eventWords[0] = instance->owner.eventWords[1] = ~0u;
        instance->owner.listener = [this](RVInstance& told, RVNotifyCode code) {
            events.push_back(code);
            if (code == refused) told.owner.answer(1);
        };
    }

    static std::u16string cell(int column, int place, std::u16string_view more = u"edit.autoselect=yes") {
        const std::u16string id = numberText(column), x = numberText(place * 50),
                             order = numberText(place * 10 + 10);
        return withValues({id, x, order, more}, uR"(
            column(id={} band=detail x="{}" y="0" width="50" height="18" tabsequence={} {}))");
    }
    // Returns the position of the editor in the window.
    Point editor() const {
        const Rect place = windowRect(rvInstanceGetCtrl(*instance)->editor().window());
        return {place.left, place.top};
    }
    std::u16string item(int row, int column) { return rvItemGetDisplayText(*instance, row - 1, column); }

    RVInstance* instance = nullptr;
    HostVm* host = nullptr;
    std::uint32_t id = 0;
    WindowHandle window;
    std::uint32_t exStyle = 0;
    std::vector<RVNotifyCode> events;
    RVNotifyCode refused{};
};

}  // namespace rowvane
