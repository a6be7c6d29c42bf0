#include "core/attributes/text_value.h"
#include "core/attributes/value_text.h"
#include "dialogs/graph/graph_page.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

enum ControlId : int {
    Label = 1710,
    Autoscale = 1712,
    Scale = 1713,
    Maximum = 1715,
    Minimum = 1716,
    RoundTo = 1717,
    MajorCount = 1721,
    MajorTicks = 1722,
    DropLines = 1723,
    MajorGrid = 1724,
    MinorCount = 1731,
    MinorTicks = 1732,
    MinorGrid = 1734,
    PrimaryLine = 1741,
    SecondaryLine = 1742,
    Frame = 1743,
    OriginLine = 1744,
    ShadeBackEdge = 1745,
    RoundToUnit = 1795,
    DataType = 1796,
    LabelEvery = 1797,
};

struct LineField {
    int id;
    BGRLineWord BGRAxis::*line;
};
constexpr LineField lineFields[] = {
    {PrimaryLine, &BGRAxis::primaryLine},
    {SecondaryLine, &BGRAxis::secondaryLine},
    {Frame, &BGRAxis::frame},
    {OriginLine, &BGRAxis::originLine},
    {MajorGrid, &BGRAxis::majorGrid},
    {MinorGrid, &BGRAxis::minorGrid},
    {DropLines, &BGRAxis::dropLines},
};
struct TickField {
    int id;
    BGRTickStyle BGRAxis::*style;
};
constexpr TickField tickFields[] = {{MajorTicks, &BGRAxis::majorTick}, {MinorTicks, &BGRAxis::minorTick}};
struct CountField {
    int id;
    int BGRAxis::*count;
};
constexpr CountField countFields[] = {{MajorCount, &BGRAxis::majorDivisions},
                                      {MinorCount, &BGRAxis::minorDivisions},
                                      {LabelEvery, &BGRAxis::labelEvery}};

std::span<const CodeName> unitsOf(BGRDataType type) {
    const std::span all(momentUnits);
    switch (type) {
        case BGRDataType::String:
            return textUnits;
        case BGRDataType::Number:
            return numberUnits;
        default:
            return all;
    }
}

// The page of one axis.
class AxisPage final : public GraphPage {
 public:
    AxisPage(WindowHandle page, const GraphPageStart& start)
        : GraphPage(page, start.editing), kind_(static_cast<BGRAxisKind>(start.selector - firstAxisPage)) {}
    static LResult procedure(WindowHandle page, unsigned message, WParam wParam, LParam lParam) {
        return GraphPage::procedure<AxisPage>(page, message, wParam, lParam);
    }

 private:
    void fill() override;
    void command(int id, unsigned notification) override;
    bool drawItem(int id, const ListItem&) override;
    int read() override;
    void apply(BGRGraph& target) override { target.copyAxis(graph(), kind_); }
    int reason(int id) const override {
        return id == Minimum ? text_id::MinimumNotValid : id == Maximum ? text_id::MaximumNotValid : 0;
    }
    int helpTopic() const override { return 174; }

    BGRAxis& axis() const { return *graph().axis(kind_); }
    bool isScatter() const { return graph().baseType() == BGRBaseType::Scatter; }
    // Returns whether the axis has a scale. Other axes have labels.
    bool hasScale() const {
        return kind_ == BGRAxisKind::Value || (kind_ == BGRAxisKind::Category && isScatter());
    }
    void fillUnits() const;
    void fillBounds();
    void enableControls() const;
    void setAutoscale(bool);
    bool takeRoundTo();
    bool takeCount(const CountField&);

    BGRAxisKind kind_;
    // the bounds before the user selected an automatic scale
    std::u16string minimum_, maximum_;
};

void AxisPage::fill() {
    const BGRAxis& shown = axis();
    setText(Label, shown.label);
    std::span<const CodeName> types(dataTypes);
    if (kind_ == BGRAxisKind::Value || (kind_ == BGRAxisKind::Category && isScatter()))
        types = types.subspan(1);
    fillChoices(control(DataType), types, static_cast<int>(shown.dataType));
    const std::span<const CodeName> scales(scaleTypes);
    const bool isPie = graph().baseType() == BGRBaseType::Pie;
    fillChoices(control(Scale), isPie ? scales.first(1) : scales, static_cast<int>(shown.scaleType));
    for (const TickField& each : tickFields)
        fillChoices(control(each.id), tickStyles, static_cast<int>(shown.*each.style));
    for (const LineField& each : lineFields)
        fillChoices(control(each.id), lineStyles, static_cast<int>(styleOf(shown.*each.line)));
    for (const CountField& each : countFields) setNumber(each.id, shown.*each.count);
    checkButton(page_, Autoscale, shown.autoscale);
    checkButton(page_, ShadeBackEdge, shown.shadesBackEdge);
    std::u16string step;
    rvValueFormatText(step, shown.roundTo, RVColumnType::Number);
    setText(RoundTo, step);
    fillUnits();
    fillBounds();
    enableControls();
}

void AxisPage::fillUnits() const {
    const BGRDataType type = axis().dataType;
    const std::span<const CodeName> units = unitsOf(type);
    if (!isMoment(type)) return fillChoices(control(RoundToUnit), units, units.front().code);
    std::vector<CodeName> suitable;
    for (const CodeName& unit : units) {
        const bool isDefault = unit.code == static_cast<int>(BGRRoundToUnit::Default);
        const bool isOfDate = unit.code <= static_cast<int>(BGRRoundToUnit::Days);
        if (isDefault || type == BGRDataType::DateTime || isOfDate == (type == BGRDataType::Date))
            suitable.push_back(unit);
    }
    fillChoices(control(RoundToUnit), suitable, static_cast<int>(axis().roundToUnit));
}

void AxisPage::fillBounds() {
    const bool isShown = hasScale() && !axis().autoscale;
    setText(Minimum, isShown ? axis().minimumText() : u"");
    setText(Maximum, isShown ? axis().maximumText() : u"");
}

void AxisPage::enableControls() const {
    const BGRGraph& shown = graph();
    const BGRBaseType base = shown.baseType();
    const bool isPie = base == BGRBaseType::Pie;
    const bool isUsable = !isPie && (shown.is3D || kind_ != BGRAxisKind::Series);
    for (WindowHandle child : childrenOf(page_))
        if (!equalCaseBlind(classNameOf(child), u"STATIC")) enableWindow(child, isUsable);
    if (!isUsable) return;

    const bool isMeasured = hasScale(), isAutomatic = axis().autoscale;
    const bool isValue = kind_ == BGRAxisKind::Value, isCategory = kind_ == BGRAxisKind::Category;
    enable(RoundTo, isMeasured && isAutomatic);
    enable(RoundToUnit, isMeasured && isAutomatic && isMoment(axis().dataType));
    for (int id : {Minimum, Maximum}) enable(id, isMeasured && !isAutomatic);
    enable(DataType, shown.allowsDataTypeChange && (isCategory || (isValue && !shown.isStacked)));
    for (int id : {Autoscale, Scale, MajorCount, MinorCount, MinorTicks, MinorGrid})
        enable(id, isValue || isScatter());
    enable(OriginLine, isValue || isScatter());
    const bool hasLines =
        base == BGRBaseType::Area || base == BGRBaseType::Line || base == BGRBaseType::Scatter;
    enable(DropLines, hasLines && !shown.is3D && kind_ != BGRAxisKind::Series);
    for (int id : {Frame, ShadeBackEdge}) enable(id, shown.is3D);
}

void AxisPage::setAutoscale(bool on) {
    axis().autoscale = on;
    if (on) {
        minimum_ = text(Minimum);
        maximum_ = text(Maximum);
    } else if (!minimum_.empty() && !maximum_.empty()) {
        axis().setRangeTexts(minimum_, maximum_);
    }
    fillBounds();
    enableControls();
    changed();
}

bool AxisPage::takeRoundTo() {
    const TextValue step = valueOfText(text(RoundTo), RVColumnType::Number, 0, NumberForm::Regional);
    const BGRValue value(step.value);
    if (!step.fits || !value.number()) return false;
    axis().roundTo = *value.number();
    return true;
}

bool AxisPage::takeCount(const CountField& field) {
    const auto number = dialogNumber(page_, field.id);
    if (!number || *number > INT32_MAX) return false;
    axis().*field.count = static_cast<int>(*number);
    return true;
}

void AxisPage::command(int id, unsigned notification) {
    BGRAxis& changing = axis();
    if (notification == EN_CHANGE && id == Label) {
        changing.label = text(Label);
        return changed();
    }
    if (notification == BN_CLICKED && id == Autoscale) return setAutoscale(buttonState(page_, id) == 1);
    if (notification == BN_CLICKED && id == ShadeBackEdge) {
        changing.shadesBackEdge = buttonState(page_, id) == 1;
        return changed();
    }
    if (notification == CBN_SELCHANGE) {
        const int code = chosenCode(control(id));
        if (id == DataType) {
            if (graph().setDataType(kind_, static_cast<BGRDataType>(code)) != 0)
                return choose(control(id), static_cast<int>(changing.dataType));
            fillUnits();
            fillBounds();
            enableControls();
        }
        if (id == RoundToUnit) changing.setRoundToUnit(static_cast<BGRRoundToUnit>(code));
        if (id == Scale) changing.scaleType = static_cast<BGRScaleType>(code);
        for (const TickField& each : tickFields)
            if (id == each.id) changing.*each.style = static_cast<BGRTickStyle>(code);
        for (const LineField& each : lineFields)
            if (id == each.id)
                changing.*each.line = lineWord(static_cast<BGRLineStyle>(code), widthOf(changing.*each.line));
        return changed();
    }
    if (notification != EN_KILLFOCUS || !takeModified(id)) return;
    bool isTaken = true;
    if (id == Minimum) isTaken = changing.setMinimumText(text(id)) == 0;
    if (id == Maximum) isTaken = changing.setMaximumText(text(id)) == 0;
    if (id == RoundTo) isTaken = takeRoundTo();
    for (const CountField& each : countFields)
        if (id == each.id) isTaken = takeCount(each);
    isTaken ? changed() : complain(id);
}

bool AxisPage::drawItem(int, const ListItem& item) {
    const auto style = static_cast<BGRLineStyle>(item.data);
    if (style == BGRLineStyle::None) return false;
    constexpr int space = 5;
    Path line;
    const double y = (item.place.top + item.place.bottom) / 2 + 0.5;
    line.moveTo(item.place.left + space, y);
    line.lineTo(item.place.right - space, y);
    item.canvas.drawPath(line, {.width = 1, .color = item.ink, .style = static_cast<Pen::Style>(style)},
                         noBrush);
    return true;
}

int AxisPage::read() {
    const auto isUsed = [&](int id) { return isWindowEnabled(control(id)); };
    axis().label = text(Label);
    if (isUsed(RoundTo) && !takeRoundTo()) return RoundTo;
    if (isUsed(Minimum) && axis().setRangeTexts(text(Minimum), text(Maximum)) != 0) return Minimum;
    for (const CountField& each : countFields)
        if (isUsed(each.id) && !takeCount(each)) return each.id;
    graph().dirty = true;
    return 0;
}

}  // namespace

LResult QFBGraphAXDlgProc(WindowHandle page, unsigned message, WParam wParam, LParam lParam) {
    return AxisPage::procedure(page, message, wParam, lParam);
}

}  // namespace rowvane
