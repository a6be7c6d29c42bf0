#include "core/rows/table_block.h"
#include "expr/evaluate.h"
#include "host/api_frame.h"
#include "host/exports/definitions/record_table.h"
#include "objects/column_gob.h"
#include "objects/compute_gob.h"
#include "objects/crosstab_gob.h"
#include "objects/graph_gob.h"
#include "objects/report_gob.h"

// A record for each kind of object.

using namespace rowvane;

namespace {

// --- Members of several records

template <typename Record>
constexpr RecordMember fontMembers[] = {MEMBER(height),  MEMBER(width),       MEMBER(weight),
                                        MEMBER(italic),  MEMBER(underline),   MEMBER(strikethrough),
                                        MEMBER(charset), MEMBER(pitch),       MEMBER(family),
                                        MEMBER(face),    MEMBER(orientation), MEMBER(escapement)};
template <typename Record>
constexpr RecordMember backgroundMembers[] = {MEMBER(mode), MEMBER(color)};
template <typename Record>
constexpr RecordMember penMembers[] = {MEMBER(style), MEMBER(width), MEMBER(color)};
template <typename Record>
constexpr RecordMember brushMembers[] = {MEMBER(color), MEMBER(hatch)};
template <typename Record>
constexpr RecordMember linkMembers[] = {MEMBER(link), MEMBER(linktarget), MEMBER(linkargs),
                                        MEMBER(appendedhtml)};
template <typename Record>
constexpr RecordMember valueMembers[] = {MEMBER(valueishtml)};

#define FONT INSIDE(font, fontMembers<RVInfoFont>)
#define BACKGROUND INSIDE(background, backgroundMembers<RVInfoBackground>)
#define PEN INSIDE(pen, penMembers<RVInfoPen>)
#define BRUSH INSIDE(brush, brushMembers<RVInfoBrush>)
#define LINK INSIDE(html, linkMembers<RVInfoHtml>)
#define VALUE INSIDE(html, valueMembers<RVInfoHtml>)
#define HEAD MEMBER(visible), MEMBER(name), MEMBER(tag), MEMBER(pointer)
#define PLACE MEMBER(x), MEMBER(y), MEMBER(width), MEMBER(height)
#define ACCESSIBLE MEMBER(accessibledescription), MEMBER(accessiblename), MEMBER(accessiblerole)

template <typename Record>
void setFlags(Record& info, const RVGob& gob) {
    info.resizeable = gob.resizeable;
    info.moveable = gob.moveable;
    info.slideleft = gob.slideLeft;
    info.slideup = {gob.slideUp == SlideUp::AllAbove, gob.slideUp == SlideUp::DirectlyAbove};
    info.hidesnaked = gob.hideSnaked;
    if constexpr (requires { info.height_autosize; }) info.height_autosize = gob.heightAutosize;
    if constexpr (requires { info.sizetodisplay; }) info.sizetodisplay = gob.sizeToDisplay;
    if constexpr (requires { info.righttoleft; }) info.righttoleft = gob.rightToLeft;
}

// Fills a record if the object is of this kind. `more` adds data that isn't an attribute.
template <RVGobKind kind, typename Record, typename More>
int32_t fill(RVInfoWalker* walker, const RVInfoObject* object, Record* info,
             std::span<const RecordMember> members, More more,
             RecordTable::Take take = RecordTable::Take::All) {
    return guarded([&]() -> int32_t {
        const auto walk = findWalk(walker);
        RVGob* gob = walk && info ? walk->find(object) : nullptr;
        if (!gob || gob->kind() != kind) return 0;
        static const RecordTable table(gob->attributes(), members);
        *info = {};
        table.fill(info, gob->self(), *walk, take);
        if constexpr (requires { info->slideup; }) setFlags(*info, *gob);
        more(*gob, *walk);
        return 1;
    });
}
template <RVGobKind kind, typename Record>
int32_t fill(RVInfoWalker* walker, const RVInfoObject* object, Record* info,
             std::span<const RecordMember> members) {
    return fill<kind>(walker, object, info, members, [](RVGob&, DefinitionWalk&) {});
}

const char16_t* databaseName(DefinitionWalk& walker, const RVGob& gob) {
    const RVTableBlock& table = *walker.instance()->table;
    const int column = gob.tableColumn();
    return column >= 1 && column <= table.columnCount() ? walker.keep(table.column(column).databaseName)
                                                        : nullptr;
}

// Returns the type of a column that could store the result of an expression. For a list, this is the type of
// its first element.
int32_t valueType(const RVAttribute& expression) {
    if (!expression) return 0;
    const RVExprNode* tree = expression->tree.get();
    if (tree && expression->kind == RootKind::List && !tree->operands.empty()) tree = &tree->operands.front();
    if (!tree) return std::holds_alternative<double>(expression->literal) ? RV_NUMBER : RV_TEXT;
    switch (rvExprStaticType(*tree)) {
        case RVExprType::Number:
            return RV_NUMBER;
        case RVExprType::Time:
            return RV_TIME;
        case RVExprType::DateTime:
            return RV_DATETIME;
        case RVExprType::Decimal:
            return RV_DECIMAL;
        default:
            return RV_TEXT;
    }
}

}  // namespace

int32_t rvInfoBitmap(RVInfoWalker* walker, const RVInfoObject* object, RVInfoBitmap* info) {
    using Record = RVInfoBitmap;
    static constexpr RecordMember members[] = {HEAD, MEMBER(filename), PLACE, MEMBER(invert), MEMBER(border),
                                               LINK, ACCESSIBLE};
    return fill<RVGobKind::Bitmap>(walker, object, info, members);
}

int32_t rvInfoBlob(RVInfoWalker* walker, const RVInfoObject* object, RVInfoBlob* info) {
    using Record = RVInfoBlob;
    static constexpr RecordMember members[] = {HEAD,
                                               PLACE,
                                               MEMBER(table),
                                               MEMBER(keyclause),
                                               MEMBER(template_),
                                               MEMBER(oleclass),
                                               MEMBER(clientname),
                                               MEMBER(border),
                                               ACCESSIBLE};
    return fill<RVGobKind::TableBlob>(walker, object, info, members, [=](RVGob& gob, DefinitionWalk& walk) {
        info->dbname = databaseName(walk, gob);
    });
}

int32_t rvInfoInkpic(RVInfoWalker* walker, const RVInfoObject* object, RVInfoInkpic* info) {
    using Record = RVInfoInkpic;
    static constexpr RecordMember members[] = {HEAD,
                                               PLACE,
                                               MEMBER(table),
                                               MEMBER(keyclause),
                                               MEMBER(backimage),
                                               MEMBER(inkpic.autoerase),
                                               MEMBER(inkpic.backcolor),
                                               MEMBER(inkpic.collectionmode),
                                               MEMBER(inkpic.dynamicrendering),
                                               MEMBER(inkpic.editmode),
                                               MEMBER(inkpic.erasermode),
                                               MEMBER(inkpic.eraserwidth),
                                               MEMBER(inkpic.highcontrastink),
                                               MEMBER(inkpic.inkenabled),
                                               MEMBER(inkpic.marginx),
                                               MEMBER(inkpic.marginy),
                                               MEMBER(inkpic.picturesizemode),
                                               MEMBER(enabled),
                                               MEMBER(ink.antialiased),
                                               MEMBER(ink.ignorepressure),
                                               MEMBER(ink.color),
                                               MEMBER(ink.height),
                                               MEMBER(ink.width),
                                               MEMBER(ink.pentip),
                                               MEMBER(ink.transparency),
                                               MEMBER(border),
                                               ACCESSIBLE};
    return fill<RVGobKind::InkPicture>(walker, object, info, members, [=](RVGob& gob, DefinitionWalk& walk) {
        info->dbname = databaseName(walk, gob);
    });
}

int32_t rvInfoOle(RVInfoWalker* walker, const RVInfoObject* object, RVInfoOle* info) {
    using Record = RVInfoOle;
    static constexpr RecordMember members[] = {HEAD,
                                               PLACE,
                                               MEMBER(border),
                                               MEMBER(target),
                                               MEMBER(groupby),
                                               MEMBER(clientname),
                                               MEMBER(activation),
                                               MEMBER(displaytype),
                                               MEMBER(contentsallowed),
                                               MEMBER(linkupdateoptions),
                                               MEMBER(range),
                                               MEMBER(isdragtarget),
                                               ACCESSIBLE};
    return fill<RVGobKind::Ole>(walker, object, info, members);
}

int32_t rvInfoButton(RVInfoWalker* walker, const RVInfoObject* object, RVInfoButton* info) {
    using Record = RVInfoButton;
    static constexpr RecordMember members[] = {HEAD,
                                               FONT,
                                               BACKGROUND,
                                               MEMBER(color),
                                               PLACE,
                                               MEMBER(text),
                                               MEMBER(filename),
                                               MEMBER(action),
                                               MEMBER(vtextalign),
                                               MEMBER(htextalign),
                                               MEMBER(defaultpicture),
                                               MEMBER(suppresseventprocessing),
                                               MEMBER(enabled),
                                               ACCESSIBLE};
    return fill<RVGobKind::Button>(walker, object, info, members);
}

int32_t rvInfoText(RVInfoWalker* walker, const RVInfoObject* object, RVInfoText* info) {
    using Record = RVInfoText;
    static constexpr RecordMember members[] = {
        HEAD,         FONT,           BACKGROUND, MEMBER(color), MEMBER(alignment), PLACE,
        MEMBER(text), MEMBER(border), LINK,       VALUE,         ACCESSIBLE};
    return fill<RVGobKind::Text>(walker, object, info, members);
}

int32_t rvInfoGroupBox(RVInfoWalker* walker, const RVInfoObject* object, RVInfoGroupBox* info) {
    using Record = RVInfoGroupBox;
    static constexpr RecordMember members[] = {HEAD,  FONT,         BACKGROUND,     MEMBER(color),
                                               PLACE, MEMBER(text), MEMBER(border), ACCESSIBLE};
    return fill<RVGobKind::GroupBox>(walker, object, info, members);
}

int32_t rvInfoCompute(RVInfoWalker* walker, const RVInfoObject* object, RVInfoCompute* info) {
    using Record = RVInfoCompute;
    static constexpr RecordMember members[] = {HEAD,
                                               FONT,
                                               BACKGROUND,
                                               MEMBER(color),
                                               PLACE,
                                               MEMBER(format),
                                               MEMBER(expression),
                                               MEMBER(alignment),
                                               MEMBER(border),
                                               LINK,
                                               VALUE,
                                               MEMBER(crosstab_repeat),
                                               ACCESSIBLE};
    return fill<RVGobKind::Compute>(walker, object, info, members, [=](RVGob& gob, DefinitionWalk&) {
        info->valueType = valueType(static_cast<RVComputeGob&>(gob).expression);
    });
}

int32_t rvInfoLine(RVInfoWalker* walker, const RVInfoObject* object, RVInfoLine* info) {
    using Record = RVInfoLine;
    static constexpr RecordMember members[] = {HEAD,       PEN,        BACKGROUND, MEMBER(x1),
                                               MEMBER(y1), MEMBER(x2), MEMBER(y2)};
    return fill<RVGobKind::Line>(walker, object, info, members);
}

namespace {

template <typename Record>
constexpr RecordMember rectMembers[] = {HEAD, PEN, BRUSH, BACKGROUND, PLACE};

}  // namespace

int32_t rvInfoRect(RVInfoWalker* walker, const RVInfoObject* object, RVInfoRect* info) {
    return fill<RVGobKind::Rectangle>(walker, object, info, rectMembers<RVInfoRect>);
}

int32_t rvInfoOval(RVInfoWalker* walker, const RVInfoObject* object, RVInfoRect* info) {
    return fill<RVGobKind::Ellipse>(walker, object, info, rectMembers<RVInfoRect>);
}

int32_t rvInfoRoundRect(RVInfoWalker* walker, const RVInfoObject* object, RVInfoRoundRect* info) {
    using Record = RVInfoRoundRect;
    static constexpr RecordMember members[] = {
        HEAD, PEN, BRUSH, BACKGROUND, PLACE, MEMBER(ellipsewidth), MEMBER(ellipseheight)};
    return fill<RVGobKind::RoundRectangle>(walker, object, info, members);
}

int32_t rvInfoReport(RVInfoWalker* walker, const RVInfoObject* object, RVInfoReport* info) {
    using Record = RVInfoReport;
    static constexpr RecordMember members[] = {
        HEAD,           PLACE,           MEMBER(criteria),     MEMBER(dataobject),
        MEMBER(border), MEMBER(newpage), MEMBER(trail_footer), ACCESSIBLE};
    return fill<RVGobKind::Report>(walker, object, info, members, [=](RVGob& gob, DefinitionWalk& walk) {
        const auto& arguments = static_cast<RVReportGob&>(gob).arguments;
        info->argumentCount = static_cast<int32_t>(arguments.size());
        info->nest_arguments = walk.keep(walk.sources(arguments));
    });
}

int32_t rvInfoCrosstab(RVInfoWalker* walker, const RVInfoObject* object, RVInfoCrosstab* info) {
    using Record = RVInfoCrosstab;
    static constexpr RecordMember members[] = {MEMBER(columns), MEMBER(rows), MEMBER(values),
                                               MEMBER(crosstabonly), ACCESSIBLE};
    return fill<RVGobKind::Crosstab>(walker, object, info, members, [=](RVGob& gob, DefinitionWalk& walk) {
        std::vector<const char16_t*> names;
        for (const std::u16string& name : static_cast<RVCrosstabGob&>(gob).sourceNameList())
            names.push_back(walk.keep(name));
        info->sourceCount = static_cast<int32_t>(names.size());
        info->sourcenames = walk.keep(std::move(names));
        info->dynamic = walk.instance()->crosstabDynamic;
    });
}

// --- Columns

namespace {

bool showsFocus(const RVColumnGob& column) {
    switch (column.editStyle) {
        case RVEditStyleKind::Edit:
            return column.edit.focusRectangle;
        case RVEditStyleKind::EditMask:
            return column.editMask.focusRectangle;
        case RVEditStyleKind::InkEdit:
            return column.inkEdit.focusRectangle;
        default:
            return false;
    }
}

}  // namespace

int32_t rvInfoColumn(RVInfoWalker* walker, const RVInfoObject* object, RVInfoColumnObject* info) {
    using Record = RVInfoColumnObject;
    static constexpr RecordMember members[] = {HEAD,
                                               MEMBER(format),
                                               FONT,
                                               BACKGROUND,
                                               MEMBER(color),
                                               PLACE,
                                               MEMBER(alignment),
                                               MEMBER(border),
                                               LINK,
                                               VALUE,
                                               MEMBER(edit.name),
                                               MEMBER(edit.format),
                                               MEMBER(ddrv.name),
                                               MEMBER(ddrv.displaycolumn),
                                               MEMBER(ddrv.datacolumn),
                                               MEMBER(ddrv.percentwidth),
                                               MEMBER(ddrv.lines),
                                               MEMBER(protect),
                                               MEMBER(id),
                                               MEMBER(tabsequence),
                                               MEMBER(bitmapname),
                                               MEMBER(accelerator),
                                               MEMBER(criteria.required),
                                               MEMBER(criteria.override_edit),
                                               MEMBER(crosstab_repeat),
                                               ACCESSIBLE,
                                               MEMBER(ink.color),
                                               MEMBER(ink.height),
                                               MEMBER(ink.width),
                                               MEMBER(ink.pentip),
                                               MEMBER(ink.transparency),
                                               MEMBER(ink.rasteroperation),
                                               MEMBER(ink.ignorepressure),
                                               MEMBER(ink.fittocurve),
                                               MEMBER(ink.antialiased),
                                               MEMBER(inkedit.factoid),
                                               MEMBER(inkedit.recognitiontimer),
                                               MEMBER(inkedit.inkmode),
                                               MEMBER(inkedit.usemouseforinput),
                                               MEMBER(inkedit.insertastext),
                                               MEMBER(editmask.mask),
                                               MEMBER(editmask.spinrange),
                                               MEMBER(editmask.ddcal_textcolor),
                                               MEMBER(editmask.ddcal_titletextcolor),
                                               MEMBER(editmask.ddcal_trailingtextcolor),
                                               MEMBER(editmask.ddcal_backcolor),
                                               MEMBER(editmask.ddcal_titlebackcolor),
                                               MEMBER(editmask.ddcal_alignright)};
    const auto addRest = [=](RVGob& gob, DefinitionWalk&) {
        const auto& column = static_cast<RVColumnGob&>(gob);
        constexpr int32_t usualStep = 10;
        if (info->tabsequence == 0) info->tabsequence = column.column * usualStep;
        info->editStyle = static_cast<int32_t>(column.editStyle);
        info->row_in_detail = column.rowInDetail;
        info->limit = column.limit;
        info->focusRectangle = showsFocus(column);
    };
    return fill<RVGobKind::Column>(walker, object, info, members, addRest, RecordTable::Take::Written);
}

// --- Graphs

namespace {

template <typename Record>
constexpr RecordMember displayMembers[] = {
    FONT,           MEMBER(backcolor), MEMBER(textcolor),        MEMBER(alignment),
    MEMBER(format), MEMBER(autosize),  MEMBER(displayexpression)};
template <typename Record>
constexpr RecordMember axisMembers[] = {MEMBER(autoscale),
                                        MEMBER(displayeverynlabels),
                                        MEMBER(droplines),
                                        MEMBER(frame),
                                        MEMBER(label),
                                        MEMBER(majordivisions),
                                        MEMBER(majorgridline),
                                        MEMBER(majortic),
                                        MEMBER(maximumvalue),
                                        MEMBER(minimumvalue),
                                        MEMBER(maxvaldatetime),
                                        MEMBER(minvaldatetime),
                                        MEMBER(minordivisions),
                                        MEMBER(minorgridline),
                                        MEMBER(minortic),
                                        MEMBER(originline),
                                        MEMBER(primaryline),
                                        MEMBER(roundto),
                                        MEMBER(roundtounit),
                                        MEMBER(scaletype),
                                        MEMBER(scalevalue),
                                        MEMBER(secondaryline),
                                        MEMBER(shadebackedge),
                                        INSIDE(dispattr, displayMembers<RVInfoDisplay>),
                                        INSIDE(labeldispattr, displayMembers<RVInfoDisplay>)};

}  // namespace

int32_t rvInfoGraph(RVInfoWalker* walker, const RVInfoObject* object, RVInfoGraph* info) {
    using Record = RVInfoGraph;
    static constexpr RecordMember members[] = {HEAD,
                                               PLACE,
                                               MEMBER(graphtype),
                                               MEMBER(color),
                                               MEMBER(backcolor),
                                               MEMBER(shadecolor),
                                               MEMBER(perspective),
                                               MEMBER(rotation),
                                               MEMBER(title),
                                               INSIDE(title_dispattr, displayMembers<RVInfoDisplay>),
                                               INSIDE(pie_dispattr, displayMembers<RVInfoDisplay>),
                                               INSIDE_AS(seriesAxis, "series", axisMembers<RVInfoAxis>),
                                               INSIDE_AS(categoryAxis, "category", axisMembers<RVInfoAxis>),
                                               INSIDE_AS(valuesAxis, "values", axisMembers<RVInfoAxis>),
                                               MEMBER(series),
                                               MEMBER(series_sort),
                                               MEMBER(category),
                                               MEMBER(category_sort),
                                               MEMBER(values),
                                               MEMBER(spacing),
                                               MEMBER(depth),
                                               MEMBER(elevation),
                                               MEMBER(overlappercent),
                                               MEMBER(border),
                                               MEMBER(legend),
                                               MEMBER(plotnulldata),
                                               INSIDE(legend_dispattr, displayMembers<RVInfoDisplay>),
                                               MEMBER(range),
                                               ACCESSIBLE};
    return fill<RVGobKind::Graph>(walker, object, info, members, [=](RVGob& gob, DefinitionWalk&) {
        const auto& graph = static_cast<RVGraphGob&>(gob);
        info->seriesType = valueType(graph.series);
        info->categoryType = valueType(graph.category);
        info->valuesType = valueType(graph.values);
    });
}
