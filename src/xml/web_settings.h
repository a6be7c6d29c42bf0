#pragma once

#include <functional>
#include <memory>

#include "core/attributes/attribute_table.h"
#include "core/attributes/settings_object.h"
#include "objects/shared_attributes.h"

// The settings for web pages: the statements htmltable, htmlgen, xhtmlgen, cssgen, xmlgen, xsltgen and jsgen.

namespace rowvane {

// The path where a generated file is written, and its address in the pages.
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

// The marker of the current row on a page: a frame or a picture.
struct RowIndicator {
    bool isFrame = false;
    std::u16string picture;
    std::int32_t x = 0, y = 0;  // position of the picture, relative to the row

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

    // Set at run time only, not part of the definition.
    bool fourGLWeb = false, disableDataContext = false, disableRowSelectedState = false,
         controlDisable = false, displayOnly = false, renderBackground = false, renderForeground = false,
         renderGraph = false, renderInZeroHeightBand = true, queryModeRendering = false,
         shareDataRendering = false, shareDataRenderingAsSlave = false, netButtonRendering = false,
         standardCompliant = false, clientCallbackable = false, pageCallbackRendering = false,
         doubleClickedEvent = false, rightButtonDownEvent = false;
    std::u16string masterObjectName;
    // Stores the PNG picture of a graph, and returns its address. Empty to embed pictures in the page.
    std::function<std::u16string(std::string_view picture, const std::u16string& object, std::int32_t row)>
        graphAddress;
    RowIndicator rowIndicator;
    std::int32_t currentPageSize = -1;  // the evaluated page size
};

// Returns whether a setting is on. `absent` is the default if the definition omits it.
bool rvSettingIsOn(const RVInstance&, const RVAttribute&, bool absent);
// Returns the settings of the outermost report if its pages show graphs; otherwise null.
const RVHTMLGen* rvRendersGraphs(const RVInstance&);

// Returns the report as an HTML table with its styles, for inserting into a page. If the report has no
// objects for a table, the table shows its columns. Implemented in html/.
std::u16string rvHtmlTable(RVInstance&);

}  // namespace rowvane
