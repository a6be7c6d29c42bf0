#include "richtext/program_editor.h"

#include "core/instance.h"
#include "core/library_call.h"
#include "core/program_structs.h"
#include "core/rich_text.h"
#include "platform/draw/image_formats.h"

namespace rowvane {

namespace {

ProgramFunctions<RVRichTextEditor> chosen;

RVRichTextOptions optionsOf(RVInstance& instance) {
    const RVRichTextSettings& own = richTextOf(instance);
    const PrintSettings& print = instance.print;
    return {.detail = own.detail.c_str(),
            .header = own.header.c_str(),
            .footer = own.footer.c_str(),
            .initialFile = own.initialFile.c_str(),
            .backColor = own.backColor,
            .inputFieldBackColor = own.inputFieldBackColor,
            .headerFooter = own.headerFooter,
            .wordWrap = own.wordWrap,
            .popMenu = own.popMenu,
            .pictureFrame = own.pictureFrame,
            .inputFieldNamesVisible = own.inputFieldNamesVisible,
            .inputFieldsVisible = own.inputFieldsVisible,
            .tabsVisible = own.tabsVisible,
            .spacesVisible = own.spacesVisible,
            .returnsVisible = own.returnsVisible,
            .tabBar = own.tabBar,
            .rulerBar = own.rulerBar,
            .toolBar = own.toolBar,
            .statusBar = own.statusBar,
            .readOnly = own.displayOnly,
            .measuringBase = instance.units == RVUnits::ThousandthInch ? 1000 : 2540,
            .marginLeft = print.marginLeft,
            .marginTop = print.marginTop,
            .marginRight = print.marginRight,
            .marginBottom = print.marginBottom,
            .paperSize = print.paperSize,
            .orientation = print.orientation};
}

}  // namespace

bool ProgramEditor::use(const RVRichTextEditor* functions) {
    std::shared_ptr<const RVRichTextEditor> own;
    if (functions) {
        own = std::make_shared<const RVRichTextEditor>(knownPart(*functions));
        if (!own->create || !own->destroy || !own->paint || !own->handle) return false;
    }
    chosen.set(std::move(own));
    return true;
}

std::shared_ptr<ProgramEditor> ProgramEditor::of(RVInstance& instance) {
    if (instance.style != RVPresentationStyle::RichText || instance.window == 0) return nullptr;
    RVRichTextSettings& settings = richTextOf(instance);
    if (settings.editor || settings.isShownByLibrary) return settings.editor;
    const auto functions = chosen.get();
    settings.isShownByLibrary = true;  // also for calls that the editor makes while it is created
    if (!functions) return nullptr;
    const RVRichTextOptions options = optionsOf(instance);
    void* made = functions->create(functions->context, reinterpret_cast<RVHandle>(instance.window), &options);
    auto editor = made ? std::make_shared<ProgramEditor>(*functions, made) : nullptr;
    settings.isShownByLibrary = !editor;
    return settings.editor = editor;
}

bool ProgramEditor::paint(RVInstance& instance, Canvas& canvas, const Rect& area) {
    std::optional<Image> image = imageOfSize(area.right, area.bottom);
    if (area.isEmpty() || !image) return false;
    const RVPixels pixels{image->pixels.data(), image->width, image->height, image->width};
    const RVRect part = toProgram(area);
    const HostCallback call(instance);
    const bool isPainted = functions_.paint(editor_, &pixels, &part) == 1;
    call.throwIfDestroyed();
    if (isPainted) canvas.drawImage(*image, area, area);
    return isPainted;
}

std::optional<LResult> ProgramEditor::handle(RVInstance& instance, unsigned message, WParam wParam,
                                             LParam lParam) {
    std::intptr_t answer = 0;
    const bool isHandled = functions_.handle(editor_, message, wParam, lParam, &answer) == 1;
    throwIfDestroyed(instance);
    return isHandled ? std::optional<LResult>(answer) : std::nullopt;
}

void ProgramEditor::update(RVInstance& instance) {
    if (!functions_.update) return;
    const RVRichTextOptions options = optionsOf(instance);
    functions_.update(editor_, &options);
}

}  // namespace rowvane
