#pragma once

#include <functional>
#include <memory>

#include "core/attributes/attribute_table.h"
#include "core/attributes/settings_object.h"
#include "objects/shared_attributes.h"

// How a report becomes web pages: the statements htmltable, htmlgen, xhtmlgen, cssgen, xmlgen, xsltgen and
// jsgen.

namespace rowvane {

// Where a generated file is written, and the address under which pages refer to it.
struct PublishedFile {
    RVAttribute publishPath, resourceBase;
};

class RVJSGen : public RVSettings {
 public:
    std::u16string_view keyword() const override { return u"jsgen"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    PublishedFile file;
};

class RVXSLTGen : public RVSettings {
 public:
    std::u16string_view keyword() const override { return u"xsltgen"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    PublishedFile file;
};

class RVXMLGen : public RVSettings {
 public:
    std::u16string_view keyword() const override { return u"xmlgen"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    PublishedFile file;
    RVAttribute isInline;
};

class RVCSSGen : public RVSettings {
 public:
    std::u16string_view keyword() const override { return u"cssgen"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    PublishedFile file;
    RVAttribute sessionSpecific;
};

class RVXHTMLGen : public RVSettings {
 public:
    std::u16string_view keyword() const override { return u"xhtmlgen"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    RVAttribute browser;

 protected:
    std::u16string_view end() const override { return u") "; }
};

class RVHTMLTable : public RVSettings {
 public:
    std::u16string_view keyword() const override { return u"htmltable"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    RVAttribute generateCSS, noWrap, border, cellSpacing, cellPadding, width;
    std::u16string styleSheet;
};

// What marks the current row on a page: a frame around it, or a picture by its name.
struct RowIndicator {
    bool isFrame = false;
    std::u16string picture;
    std::int32_t x = 0, y = 0;  // of the picture from the row's corner

    bool isShown() const { return isFrame || !picture.empty(); }
};

class RVHTMLGen : public RVSettings {
 public:
    enum class Paging : std::uint8_t { PostBack, CallBack, XmlClientSide };

    std::u16string_view keyword() const override { return u"htmlgen"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    RVAttribute generateJavaScript, clientEvents, clientValidation, clientComputedFields, clientFormatting,
        clientScriptable, firstOnPage, encodeSelfLinkArgs, netscapeLayers, generateDDRVFrames;
    RVAttribute pageSize, tabIndexBase;
    RVAttribute objectName, browser, htmlVersion, resourceBase, commonJSFile, dateJSFile, numberJSFile,
        stringJSFile, userJSFile;
    RVHtmlLink selfLink;
    static constexpr std::int32_t byCallback = 1, inBrowser = 2;
    std::int32_t pagingMethod = 0;

    // Set while the control runs, never part of the definition.
    bool fourGLWeb = false, disableDataContext = false, disableRowSelectedState = false,
         controlDisable = false, displayOnly = false, renderBackground = false, renderForeground = false,
         renderGraph = false, renderInZeroHeightBand = true, queryModeRendering = false,
         shareDataRendering = false, shareDataRenderingAsSlave = false, netButtonRendering = false,
         standardCompliant = false, clientCallbackable = false, pageCallbackRendering = false,
         doubleClickedEvent = false, rightButtonDownEvent = false;
    std::u16string masterObjectName;
    // Where the program keeps the picture of a graph, a PNG file; empty for one that stands in the page.
    std::function<std::u16string(std::string_view picture, const std::u16string& object, std::int32_t row)>
        graphAddress;
    RowIndicator rowIndicator;
    std::int32_t currentPageSize = -1;  // evaluated once for each page size
};

// Whether a setting is on that the definition may lack.
bool rvSettingIsOn(const RVInstance&, const RVAttribute&, bool absent);
// The settings by which pages show graphs, those of the outermost report; null when they show none.
const RVHTMLGen* rvRendersGraphs(const RVInstance&);

// The report as a table with its styles, to be put into a page. A report that has no objects for a table
// shows its columns. Implemented in html/.
std::u16string rvHtmlTable(RVInstance&);

}  // namespace rowvane
