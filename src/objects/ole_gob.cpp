#include "objects/ole_gob.h"

#include "core/definition/describe_write.h"

namespace rowvane {

namespace {

// `describe` returns the kind of the object for "type". In the statement, "type" is another setting.
Answer describeKeyword(RVDescribeContext& context, void*, const Attribute&) {
    answerText(context, u"ole");
    return Answer::Done;
}
constexpr AttributeHooks typeHooks = {.describe = describeKeyword};

constexpr Attribute firstRows[] = {
    {.name = u"type",
     .field = at<&RVOleGob::type>(),
     .form = Form::Integer,
     .written = Written::Never,
     .inModify = false,
     .hooks = &typeHooks},
    {.name = u"sizetodisplay",
     .field = at<RVOleGob, &RVGob::sizeToDisplay>(),
     .form = Form::ZeroOne,
     .effects = Effect::Repaint},
};
constexpr Attribute dataRows[] = {
    borderRow(at<RVOleGob, &RVGob::border>()),
    appearanceRow(u"groupby", at<&RVOleGob::groupBy>(), RootKind::List),
    appearanceRow(u"target", at<&RVOleGob::target>(), RootKind::List),
    {.name = u"clientname", .field = at<&RVOleGob::clientName>(), .form = Form::String},
};

constexpr Attribute option(const char16_t* name, FieldAccess field, std::int32_t most, std::int32_t fallback,
                           bool listed = true) {
    return {.name = name,
            .field = field,
            .form = Form::Integer,
            .least = 0,
            .most = most,
            .fallback = fallback,
            .written = Written::Always,
            .listed = listed};
}
constexpr Attribute optionRows[] = {
    {.name = u"range",
     .field = at<&RVOleGob::range>(),
     .form = Form::Integer,
     .least = INT16_MIN,
     .most = INT16_MAX,
     .written = Written::Always,
     .effects = Effect::Repaint | Effect::Dependencies},
    option(u"displaytype", at<&RVOleGob::displayType>(), 1, 1),
    option(u"activation", at<&RVOleGob::activation>(), 1, 1, false),
    option(u"contentsallowed", at<&RVOleGob::contentsAllowed>(), 2, 2),
    option(u"linkupdateoptions", at<&RVOleGob::linkUpdateOptions>(), 1, 0),
    {.name = u"isdragtarget",
     .field = at<&RVOleGob::isDragTarget>(),
     .form = Form::YesNo,
     .inDescribe = false,
     .inModify = false,
     .listed = false},
    {.name = u"binaryindex",
     .field = at<&RVOleGob::binaryIndex>(),
     .form = Form::Integer,
     .written = Written::Always,
     .inModify = false},
};

}  // namespace

const AttributeTable& RVOleGob::attributes() const {
    static const AttributeTable table{
        AttributeTable::Part{fixedGobAttributes(), basePart<RVOleGob, RVGob>()},
        std::span(firstRows),
        AttributeTable::Part{gobPlaceAttributes(), memberPart<RVOleGob, &RVGob::place>()},
        std::span(dataRows),
        std::span(optionRows),
        AttributeTable::Part{gobAccessibilityAttributes(), memberPart<RVOleGob, &RVGob::accessible>()},
    };
    return table;
}

}  // namespace rowvane
