/*
 * Builds a PDF file page by page on top of PdfFile. Opening creates the parts that the pages
 * share: the file, the fonts, the pictures and the page tree. Each page is drawn on a canvas
 * between beginPage() and endPage(), which writes its content and hands the page object to the
 * tree. Closing writes what is known only after the last page: the fonts with their glyphs, the
 * shared resources, the tree and the catalog. beginPage(), endPage() and close() need a successful
 * open() first, since they use the parts without a check.
 */
#include "platform/print/pdf_document.h"

#include <optional>
#include <utility>
#include <vector>

#include "platform/print/pdf_canvas.h"
#include "platform/print/pdf_pictures.h"

namespace rowvane {

namespace {

// The pages are stored in a balanced tree, so that PDF viewers find a page quickly.
class PageTree {
 public:
    explicit PageTree(PdfFile& file) : file_(file) {}

    // Returns the node for the next page.
    int parent() {
        // Starts a new node only when another page comes. Must be called before add(), which uses
        // the last node.
        if (nodes_.empty() || nodes_.back().children.size() == mostChildren)
            nodes_.push_back({file_.reserve()});
        return nodes_.back().object;
    }
    void add(int page) {
        nodes_.back().children.push_back(page);
        ++nodes_.back().pages;
    }
    bool isEmpty() const { return nodes_.empty(); }

    // Writes the nodes from the lowest level to the root, and returns the root.
    int finish() {
        // Each pass puts up to 50 nodes under a new one: 120 pages give nodes of 50, 50 and 20
        // pages, which the first pass puts under the root. There must be at least one page.
        while (nodes_.size() > 1) {
            std::vector<Node> above;
            for (const Node& node : nodes_) {
                if (above.empty() || above.back().children.size() == mostChildren)
                    above.push_back({file_.reserve()});
                above.back().children.push_back(node.object);
                above.back().pages += node.pages;
                // The parent only has a number so far. It is written in the next pass or as the
                // root, when its page count is complete.
                write(node, above.back().object);
            }
            nodes_ = std::move(above);
        }
        write(nodes_.front(), 0);
        return nodes_.front().object;
    }

 private:
    static constexpr std::size_t mostChildren = 50;

    struct Node {
        int object;
        int pages = 0;
        std::vector<int> children = {};
    };

    void write(const Node& node, int parent) {
        std::string body = "<</Type/Pages/Kids[";
        for (int child : node.children) body += reference(child) + " ";
        body += "]/Count " + std::to_string(node.pages);
        // 0 marks the root, as reserve() never returns 0.
        if (parent) body += "/Parent " + reference(parent);
        file_.writeObject(node.object, body + ">>");
    }

    PdfFile& file_;
    std::vector<Node> nodes_;
};

}  // namespace

struct PdfDocument::Parts {
    Parts(std::unique_ptr<PdfFile> target, std::u16string_view name)
        : file(std::move(target)), title(name), resources(file->reserve()) {}

    // Declared before the members that are built from it, so that it also outlives them.
    std::unique_ptr<PdfFile> file;
    std::u16string title;
    int resources;  // shared by all pages
    PdfFonts fonts{*file};
    PdfPictures pictures{*file};
    PageTree pages{*file};
    PageFormat format;
    std::optional<PdfCanvas> page;
};

PdfDocument::PdfDocument() = default;
PdfDocument::~PdfDocument() = default;

Status PdfDocument::open(const std::string& path, std::u16string_view title) {
    auto file = PdfFile::create(path);
    if (!file) return file.error();
    parts_ = std::make_unique<Parts>(std::move(*file), title);
    return ok();
}

Canvas& PdfDocument::beginPage(const PageFormat& format) {
    parts_->format = format;
    // The canvas is valid until endPage() or the next beginPage().
    return parts_->page.emplace(format, parts_->fonts, parts_->pictures);
}

Status PdfDocument::endPage(int copies) {
    PdfFile& file = *parts_->file;
    const int content = file.reserve();
    file.writeStream(content, "", parts_->page->finish());
    parts_->page.reset();

    const PageFormat& format = parts_->format;
    // At a resolution of 600 and a scale of 1, a unit is 0.12 points, so a width of 4800 becomes
    // 576.
    const double points = 72 * format.scale / format.resolution;
    // Each copy needs its own page object, because it has its own place in the tree, but the
    // copies share one content stream.
    for (int copy = 0; copy < copies; ++copy) {
        std::string body = "<</Type/Page/Parent " + reference(parts_->pages.parent()) + "/Resources " +
                           reference(parts_->resources) + "/Contents " + reference(content) +
                           "/MediaBox[0 0 ";
        appendNumber(body, format.width * points);
        body += ' ';
        appendNumber(body, format.height * points);
        const int page = file.reserve();
        file.writeObject(page, body + "]>>");
        parts_->pages.add(page);
    }
    // An error in writing this page may only show up in a later call, because its objects can
    // still be waiting in a batch.
    return file.status();
}

Status PdfDocument::close() {
    if (parts_->pages.isEmpty()) {
        beginPage(parts_->format);
        (void)endPage();
    }
    // Taking the parts out first leaves no document open, even if writing fails.
    const auto parts = std::move(parts_);
    PdfFile& file = *parts->file;
    // The pages already refer to this object by its reserved number. The fonts are finished here
    // because the glyphs to embed are known only after the last page.
    file.writeObject(parts->resources, "<</Font<<" + parts->fonts.finish() + ">>/XObject<<" +
                                           parts->pictures.imageEntries() + ">>/Pattern<<" +
                                           parts->pictures.patternEntries() +
                                           ">>/ExtGState<</Difference<</BM/Difference>>"
                                           "/Multiply<</BM/Multiply>>/Screen<</BM/Screen>>>>>>");
    const int pages = parts->pages.finish();
    const int catalog = file.reserve();
    file.writeObject(catalog, "<</Type/Catalog/Pages " + reference(pages) + ">>");
    const int information = file.reserve();
    std::string title;
    appendTextString(title, parts->title);
    file.writeObject(information, "<</Producer(Rowvane)/Title" + title + ">>");
    return file.finish(catalog, information);
}

void PdfDocument::abandon() {
    parts_.reset();
}

}  // namespace rowvane
