#include "html/post/posted_context.h"

#include <limits>
#include <utility>

#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr std::size_t longestText = 1 << 24;

struct Keyword {
    enum class Form : std::uint8_t {
        Change,
        Criterion,
        CurrentColumn,
        CurrentRow,
        QueryMode,
        Retrieve,
        Row,
        Sort
    };

    std::u16string_view name;
    Form form = Form::Change;
    PostedChange::Kind kind = {};
    // The parts of a change, in this order.
    bool hasRow = false, hasKey = false, hasValues = false;
};

using Kind = PostedChange::Kind;
constexpr Keyword keywords[] = {
    {.name = u"CurrentCol", .form = Keyword::Form::CurrentColumn},
    {.name = u"CurrentRow", .form = Keyword::Form::CurrentRow},
    {.name = u"DeleteRow", .kind = Kind::DeleteRow, .hasKey = true},
    {.name = u"InsertRow", .kind = Kind::InsertRow, .hasRow = true, .hasValues = true},
    {.name = u"ModifyRow", .kind = Kind::ModifyRow, .hasRow = true, .hasKey = true, .hasValues = true},
    {u"Query", Keyword::Form::Criterion, Kind::Query, true, true, true},
    {.name = u"QueryModeOn", .form = Keyword::Form::QueryMode},
    {u"QuerySort", Keyword::Form::Criterion, Kind::QuerySort, true, true, true},
    {.name = u"Retrieve", .form = Keyword::Form::Retrieve},
    {.name = u"Row", .form = Keyword::Form::Row},
    {.name = u"SelectRow", .kind = Kind::SelectRow, .hasKey = true},
    {.name = u"SortString", .form = Keyword::Form::Sort},
    {.name = u"UnModifyRow", .kind = Kind::UnModifyRow, .hasRow = true},
};

class Reader {
 public:
    explicit Reader(std::u16string_view text) : text_(text) {}

    std::optional<PostedContext> read() {
        std::int32_t firstRow = 0;
        if (!take(u'(') || !word() || !number(firstRow) || !take(u')')) return std::nullopt;
        context_.firstRow = firstRow;
        if (atEnd()) return std::move(context_);
        if (!take(u'(') || !readPageNumbers() || !readItems(context_.recorded, context_.criteria))
            return std::nullopt;
        if (atEnd()) return std::move(context_);
        if (!take(u'(') || !readItems(context_.done, context_.typedCriteria) || !atEnd()) return std::nullopt;
        return std::move(context_);
    }

 private:
    char16_t next() {
        while (at_ < text_.size() && isSpace(text_[at_])) ++at_;
        return at_ < text_.size() ? text_[at_] : u'\0';
    }
    bool atEnd() { return next() == u'\0' && at_ == text_.size(); }
    bool take(char16_t sign) {
        if (next() != sign) return false;
        ++at_;
        return true;
    }

    std::optional<std::u16string_view> word() {
        next();
        const std::size_t start = at_;
        while (at_ < text_.size() && !isSpace(text_[at_]) && text_[at_] != u'(' && text_[at_] != u')' &&
               text_[at_] != u'\'')
            ++at_;
        if (at_ == start) return std::nullopt;
        return text_.substr(start, at_ - start);
    }

    // Reads a number. Returns false and reads nothing if there is none or it is too large. The limit for
    // signed numbers is half their range, so that code can add to row numbers.
    template <typename Number>
    bool number(Number& value) {
        next();
        std::size_t at = at_;
        constexpr bool isSigned = std::numeric_limits<Number>::is_signed;
        const bool isNegative = isSigned && at < text_.size() && text_[at] == u'-';
        at += isNegative;
        const std::size_t start = at;
        constexpr auto most = static_cast<std::uint64_t>(std::numeric_limits<Number>::max() >> isSigned);
        std::uint64_t read = 0;
        for (; at < text_.size() && isDigit(text_[at]); ++at) {
            const auto digit = static_cast<std::uint64_t>(text_[at] - u'0');
            if (read > (most - digit) / 10) return false;
            read = read * 10 + digit;
        }
        if (at == start) return false;
        value = isNegative ? static_cast<Number>(0 - read) : static_cast<Number>(read);
        at_ = at;
        return true;
    }

    bool string(std::u16string& value) {
        if (!take(u'\'')) return false;
        value.clear();
        for (; at_ < text_.size(); ++at_) {
            char16_t unit = text_[at_];
            if (unit == u'\'') {
                ++at_;
                return true;
            }
            if (unit == u'~') {
                if (++at_ == text_.size()) return false;
                unit = text_[at_];
                if (unit == u'n') unit = u'\n';
                if (unit == u'r') unit = u'\r';
            }
            value += unit;
        }
        return false;
    }

    bool values(std::vector<PostedValue>& values) {
        if (!take(u'(')) return false;
        while (take(u'(')) {
            PostedValue value;
            std::int32_t isNull = 0;
            if (!number(value.column) || !number(isNull)) return false;
            if (isNull == 0 && !string(value.text.emplace())) return false;
            if (!take(u')')) return false;
            values.push_back(std::move(value));
        }
        return take(u')');
    }

    // Reads the number of the page, such as "7". XHTML pages also send the numbers of their session: "xsl 12
    // 3 7". They send "xml" instead of "xsl" if the browser keeps their style sheet.
    bool readPageNumbers() {
        context_.keepsStyleSheet = true;
        if (next() != u')' && !isDigit(next())) {
            const auto origin = word();
            context_.keepsStyleSheet = !origin || !equalCaseBlind(*origin, u"xsl");
            if ((!context_.keepsStyleSheet || (origin && equalCaseBlind(*origin, u"xml"))) &&
                (!number(context_.xmlSession) || !number(context_.xmlGeneration)))
                return false;
        }
        return number(context_.pageNumber);
    }

    using Changes = std::vector<PostedChange>;

    bool readItems(Changes& changes, Changes& criteria) {
        while (take(u'(')) {
            const auto name = word();
            if (!name) return false;
            for (const Keyword& keyword : keywords)
                if (equalCaseBlind(keyword.name, *name)) readItem(keyword, changes, criteria);
            // Skip an item that is unknown or has another form, if it ends here.
            if (!take(u')')) return false;
        }
        return take(u')');
    }

    void readItem(const Keyword& keyword, Changes& changes, Changes& criteria) {
        const bool isRecorded = &changes == &context_.recorded;
        switch (keyword.form) {
            case Keyword::Form::CurrentColumn:
                number(context_.currentColumn);
                return;
            case Keyword::Form::CurrentRow:
                number(context_.currentRow);
                return;
            case Keyword::Form::QueryMode:
                if (isRecorded) context_.showsCriteria = true;
                return;
            case Keyword::Form::Retrieve:
                if (isRecorded) context_.searched = std::exchange(criteria, {});
                return;
            case Keyword::Form::Sort:
                if (string(context_.sort.emplace()) && !context_.sortOnPage)
                    context_.sortOnPage = context_.sort;
                return;
            case Keyword::Form::Row: {
                PostedChange check{.kind = Kind::CheckRow};
                if (!number(check.row)) return;
                context_.row = check.row;
                if (take(u'(') && values(check.key) && take(u')')) changes.push_back(std::move(check));
                return;
            }
            case Keyword::Form::Change:
            case Keyword::Form::Criterion:
                break;
        }
        PostedChange change{.kind = keyword.kind};
        if (keyword.hasRow && !number(change.row)) return;
        if (keyword.hasKey && !values(change.key)) return;
        if (keyword.hasValues && !values(change.values)) return;
        if (keyword.kind == Kind::SelectRow) {
            std::int32_t isSelected = 0;
            if (!number(change.row) || !number(change.rowId) || !number(isSelected)) return;
            change.isSelected = isSelected != 0;
        }
        if (keyword.kind == Kind::InsertRow) number(change.nameOnPage);
        (keyword.form == Keyword::Form::Criterion ? criteria : changes).push_back(std::move(change));
    }

    std::u16string_view text_;
    std::size_t at_ = 0;
    PostedContext context_;
};

}  // namespace

std::optional<PostedContext> parsePostedContext(std::u16string_view text) {
    if (text.size() > longestText) return std::nullopt;
    return Reader(text).read();
}

}  // namespace rowvane
