#include <dlfcn.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "host/api_frame.h"
#include "platform/settings.h"
#include "platform/text/code_page.h"
#include "platform/text/text.h"
#include "platform/values/datetime_text.h"
#include "platform/values/sql_datetime.h"
#include "rowvane/result_set.h"

// Sends rows to the client of an application server, through a library that is specified in the settings.

using namespace rowvane;

namespace {

// A library whose name is in the user's settings. It is empty if there is no such entry.
class NamedLibrary {
 public:
    explicit NamedLibrary(std::u16string_view entry) {
        const std::string name = toUtf8(settings().text(u"server", entry));
        if (!name.empty()) library_.reset(dlopen(name.c_str(), RTLD_NOW | RTLD_LOCAL));
    }
    explicit operator bool() const { return library_ != nullptr; }

    template <typename Function>
    bool find(const char* name, Function*& function) const {
        function = reinterpret_cast<Function*>(dlsym(library_.get(), name));
        return function != nullptr;
    }

 private:
    struct Close {
        void operator()(void* library) const { dlclose(library); }
    };
    std::unique_ptr<void, Close> library_;
};

struct Dispatch {
    int (*inServer)();
    int (*begin)(int columns);
    int (*describe)(int column, int, const char* name, int type, int length, int precision, int scale, int);
    int (*bind)(int column, int, int type, void* value, int size, int* length, short* isNull);
    int (*send)();
    int (*end)(int rows);

    bool load(const NamedLibrary& library) {
        return library.find("MarInMarmot", inServer) && library.find("MarBeginResults", begin) &&
               library.find("MarDescribeCol", describe) && library.find("MarBindCol", bind) &&
               library.find("MarSendData", send) && library.find("MarEndResults", end);
    }
};
constexpr int succeeded = 1000;

// --- Values in the format of the server

enum ServerType { Text = 0, LongText = 2, Integer = 8, Real = 9, Float = 10, Moment = 12, Decimal = 17 };
constexpr int decimalSize = 35;

struct ServerMoment {
    std::int32_t days, time;  // since 1900, in 300ths of a second
};
ServerMoment serverMoment(const rowvane::DateTime& value) {
    using namespace std::chrono;
    const sys_days day = year(value.year + 1900) / month(value.month + 1u) / std::chrono::day(value.day);
    const std::int64_t seconds = (value.hour * 60 + value.minute) * 60 + value.second;
    const std::int64_t milliseconds = value.hasTime() ? seconds * 1000 + value.microsecond / 1000 : 0;
    return {static_cast<std::int32_t>((day - sys_days(year(1900) / 1 / 1)).count()),
            static_cast<std::int32_t>((milliseconds * 3 + 5) / 10)};
}

// Converts text to decimals in the format of the server, with a function of its library.
class DecimalConversion {
 public:
    bool convert(const std::string& text, int precision, int scale, char* decimal) {
        if (!library_ || !library_.find("cs_ctx_global", context_) || !library_.find("cs_convert", convert_))
            return false;
        void* context = nullptr;
        constexpr int version = 1100;
        if (context_(version, &context) != 1) return false;
        constexpr int longestText = 80, longestDecimal = 18;
        Format from, to;
        from.set(dataType, 0).set(format, 1).set(longest, longestText).set(count, 1);
        to.set(dataType, ServerType::Decimal).set(longest, longestDecimal).set(scalePlace, scale);
        to.set(precisionPlace, precision).set(count, 1);
        convert_(context, from.bytes, text.c_str(), to.bytes, decimal, nullptr);
        return true;
    }

 private:
    // The positions of the numbers in the records of this library.
    enum Place {
        dataType = 136,
        format = 140,
        longest = 144,
        scalePlace = 148,
        precisionPlace = 152,
        count = 160
    };
    struct Format {
        alignas(8) char bytes[172] = {};
        Format& set(Place place, std::int32_t value) {
            std::memcpy(bytes + place, &value, sizeof value);
            return *this;
        }
    };

    NamedLibrary library_{u"conversion"};
    int (*context_)(int version, void** context) = nullptr;
    int (*convert_)(void* context, const char* from, const void* source, const char* to, void* target,
                    int*) = nullptr;
};

// The buffer for a column, which the server reads.
class BoundColumn {
 public:
    BoundColumn(const RVColumnDef& column, int number) : column_(column), number_(number) {
        constexpr int longText = 256, momentText = 27, timestampText = 65;
        switch (column.type) {
            case RVColumnType::Number:
                type_ = Float, size_ = sizeof(double);
                break;
            case RVColumnType::DateTime:
                type_ = Moment, size_ = sizeof(ServerMoment);
                break;
            case RVColumnType::Decimal:
                type_ = ServerType::Decimal, size_ = decimalSize;
                break;
            case RVColumnType::Real:
                type_ = Real, size_ = sizeof(float);
                break;
            case RVColumnType::Long:
            case RVColumnType::ULong:
                type_ = Integer, size_ = sizeof(std::int32_t);
                break;
            case RVColumnType::Char:
                size_ = std::max(column.length, 0) + 1;
                type_ = size_ < longText ? Text : LongText;
                break;
            default:
                size_ = column.type == RVColumnType::Date || column.type == RVColumnType::Time
                            ? momentText
                            : timestampText;
        }
        value_.resize(static_cast<std::size_t>(size_));
        length_ = size_;
    }

    bool describe(const Dispatch& server) {
        const std::string name = CodePage::current().shrWideToMultiByte(column_.name);
        const bool isText = type_ == Text || type_ == LongText, isDecimal = type_ == ServerType::Decimal;
        constexpr int mostDigits = 34;
        return server.describe(number_, 0, name.c_str(), type_, isText ? size_ - 1 : size_,
                               isDecimal ? mostDigits : 0, isDecimal ? column_.length : 0, 1) == succeeded &&
               server.bind(number_, 0, type_, value_.data(), size_, &length_, &isNull_) == succeeded;
    }

    // Returns false if the value can't be converted.
    bool take(const RowSet& rows, const RVRowRecord& row, DecimalConversion& conversion) {
        isNull_ = rows.isNull(row, number_) ? -1 : 0;
        if (isNull_) return true;
        switch (column_.type) {
            case RVColumnType::Number:
                return store(rows.number(row, number_));
            case RVColumnType::Real:
                return store(static_cast<float>(rows.number(row, number_)));
            case RVColumnType::Long:
                return store(static_cast<std::int32_t>(rows.number(row, number_)));
            case RVColumnType::ULong:
                return store(static_cast<std::uint32_t>(rows.number(row, number_)));
            case RVColumnType::DateTime:
                return store(serverMoment(rows.dateTime(row, number_)));
            case RVColumnType::Decimal: {
                constexpr int mostDigits = 34;
                const std::string text = toUtf8(shrDecimalToText(rows.decimal(row, number_)));
                return conversion.convert(text, mostDigits, column_.length, value_.data());
            }
            case RVColumnType::Date:
            case RVColumnType::Time:
                return storeText(sqlDateTimeText(rows.dateTime(row, number_)).value_or(""));
            default:
                return storeText(CodePage::current().shrWideToMultiByte(rows.text(row, number_)));
        }
    }

 private:
    template <typename Value>
    bool store(const Value& value) {
        std::memcpy(value_.data(), &value, sizeof value);
        return true;
    }
    // Stores as much of the text as fits, followed by a zero.
    bool storeText(const std::string& text) {
        const std::size_t length = std::min(text.size(), value_.size() - 1);
        std::ranges::fill(value_, '\0');
        std::copy_n(text.data(), length, value_.data());
        length_ = static_cast<int>(length);
        if (length == 0) isNull_ = -1;
        return true;
    }

    const RVColumnDef& column_;
    int number_, type_ = Text, size_ = 0;
    std::vector<char> value_;
    int length_ = 0;
    short isNull_ = 0;
};

int sendRows(RVInstance& instance, int32_t buffer) {
    const NamedLibrary library(u"dispatch");
    if (!library) return RV_SEND_NO_SERVER;
    Dispatch server{};
    if (!server.load(library)) return RV_SEND_MISSING_FUNCTION;
    if (!server.inServer()) return RV_SEND_NO_SERVER;

    const RVTableBlock& table = *instance.table;
    if (server.begin(table.columnCount()) != succeeded) return RV_SEND_FAILED;
    std::vector<BoundColumn> columns;
    columns.reserve(static_cast<std::size_t>(table.columnCount()));  // the server keeps their addresses
    for (int number = 1; number <= table.columnCount(); ++number) {
        columns.emplace_back(table.column(number), number);
        if (!columns.back().describe(server)) return RV_SEND_FAILED;
    }

    int answer = buffer >= RV_PRIMARY && buffer <= RV_FILTERED ? 0 : int{RV_ERR_HANDLE}, sent = 0;
    if (answer == 0) {
        DecimalConversion conversion;
        RowSet& rows = instance.table->data();
        for (const RVRowRecord* row : rows.buffer(static_cast<RVBuffer>(buffer))) {
            const auto isTaken = [&](BoundColumn& column) { return column.take(rows, *row, conversion); };
            if (!std::ranges::all_of(columns, isTaken))
                answer = RV_SEND_NO_SERVER;
            else if (server.send() != succeeded)
                answer = RV_SEND_FAILED;
            if (answer != 0) break;
            ++sent;
        }
    }
    return server.end(sent) == succeeded ? answer : RV_SEND_FAILED;
}

}  // namespace

int32_t rvResultSetSend(RVHandle control, int32_t buffer) {
    return askControl(control, [=](RVInstance& instance) -> int32_t {
        int answer = 0;
        if (RVInstance& owner = rowsOwner(instance); &owner != &instance) answer = sendRows(owner, buffer);
        const int own = sendRows(instance, buffer);
        return own != 0 ? own : answer;
    });
}
