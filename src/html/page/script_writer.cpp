#include "html/page/script_writer.h"

#include "html/markup.h"
#include "html/page/looks.h"

namespace rowvane {

void ScriptWriter::text(std::u16string_view text) {
    separate();
    appendScriptText(out_, text);
}

void ScriptWriter::number(std::int64_t number) {
    separate();
    appendNumber(out_, number);
}

}  // namespace rowvane
