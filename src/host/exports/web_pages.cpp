#include <cstdio>

#include "core/instance.h"
#include "host/api_frame.h"
#include "html/page/web_page.h"
#include "html/post/posted_action.h"
#include "html/script/script_library.h"
#include "platform/files.h"
#include "platform/text/text.h"

// Web pages in which users edit rows.

using namespace rowvane;

int32_t rvSetHTMLAction(RVHandle control, const char16_t* action, const char16_t* context) {
    return withControl(control, [=](RVInstance& instance) {
        return performPostedAction(instance, textOf(action), textOf(context));
    });
}

int32_t rvGenerateHTMLForm(RVHandle control, char16_t** html, char16_t** style, const char16_t* action,
                           int32_t firstRow, int32_t lastRow, int32_t firstColumn, int32_t lastColumn,
                           int32_t) {
    return withControl(control, [=](RVInstance& instance) -> int32_t {
        const auto form = generateHtmlForm(
            instance, {std::u16string(textOf(action)), firstRow, lastRow, firstColumn, lastColumn});
        if (!html || !form) return RV_ERR_HANDLE;
        *html = handOut(*form);
        if (style) *style = handOut(u"  ");
        return 0;
    });
}

int32_t rvGenJSFile(const char16_t* fileName, const int32_t* options) {
    return guarded([=]() -> int32_t {
        if (!fileName || !*fileName || !options) return RV_JS_FILE_NOT_WRITTEN;
        Result<OutputFile> file = OutputFile::create(toUtf8(fileName));
        if (!file) return RV_JS_FILE_NOT_OPENED;
        file->write("// The script of web pages that Rowvane makes.\n");
        constexpr ScriptPart parts[] = {ScriptPart::Common, ScriptPart::Date, ScriptPart::Number,
                                        ScriptPart::String};
        for (int part = 0; part < 4; ++part)
            if (options[part] == 1) file->write(scriptText(parts[part]));
        return file->close() ? 0 : RV_JS_FILE_NOT_WRITTEN;
    });
}
