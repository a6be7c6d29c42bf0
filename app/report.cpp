#include "report.h"

#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <stdexcept>

namespace {

using std::filesystem::path;
constexpr int errorLength = 256;

std::u16string toUtf16(const std::string& text, const std::string& name) {
    try {
        return path(text).u16string();
    } catch (const std::exception&) {
        throw std::runtime_error(name + ": This is no UTF-8 text.");
    }
}
std::u16string toUtf16(const std::string& text) {
    return toUtf16(text, text);
}

std::string toUtf8(const char16_t* text) {
    return path(text).string();
}

std::string readAll(const std::string& name) {
    std::ifstream file(name == "-" ? "/dev/stdin" : name, std::ios::binary);
    std::string content;
    for (char buffer[1 << 16]; file.read(buffer, sizeof buffer) || file.gcount() > 0;)
        content.append(buffer, static_cast<std::size_t>(file.gcount()));
    if (!file.eof()) throw std::runtime_error(name + ": " + std::strerror(errno));
    constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
    return content.starts_with(byteOrderMark) ? content.substr(byteOrderMark.size()) : content;
}

// Shows how far the work is.
std::int32_t follow(RVHandle control, std::uint32_t, std::uintptr_t wParam, std::intptr_t, void*) {
    constexpr std::intptr_t manyRows = 10000, manyPages = 100;
    const unsigned event = wParam >> 16;
    const std::intptr_t done = rvGetNotifyArgs(nullptr, control)[0];
    if (event == RV_EVENT_ROW_RETRIEVED && done % manyRows == 0) fprintf(stderr, "\r%td rows", done);
    if (event == RV_EVENT_PRINT_PAGE && done % manyPages == 0) fprintf(stderr, "\r%td pages", done);
    const bool wasShown =
        event == RV_EVENT_RETRIEVE_END ? done >= manyRows : event == RV_EVENT_PRINT_END && done >= manyPages;
    if (wasShown) fprintf(stderr, "\r\033[K");
    return 0;
}

}  // namespace

Report::Report(const std::string& definition) {
    char16_t error[errorLength];
    control_.reset(rvCompile(toUtf16(readAll(definition), definition).c_str(), error, nullptr, nullptr));
    if (control_) {
        // The reports inside this one stand beside it.
        const std::u16string folder = toUtf16(path(definition).parent_path().string());
        const char16_t* library = folder.empty() ? u"." : folder.c_str();
        rvSetLibrary(control_.get(), &library, 1);
        return;
    }
    std::string reason = toUtf8(error);
    throw std::runtime_error(definition + ": " + (reason.empty() ? "There is no definition." : reason));
}

void Report::connect(const std::string& database) {
    // SQLite would make a new, empty one.
    if (access(database.c_str(), R_OK) != 0) throw std::runtime_error(database + ": " + std::strerror(errno));
    std::u16string file = toUtf16(database);
    RVLogin login = {};
    login.database = file.c_str();
    char16_t error[errorLength];
    transaction_.reset(rvTransactionConnect(&login, error));
    if (!transaction_) throw std::runtime_error(toUtf8(error));
    rvSetTrans(control_.get(), transaction_.get());
}

bool Report::lacksRows() {
    char16_t* select = rvDescribe(control_.get(), u"rowvane.table.select");
    std::string text = select ? toUtf8(select) : "";
    rvStgFree(control_.get(), select);
    return !text.empty() && text != "!" && send(RV_MSG_ROW_COUNT) == 0;
}

void Report::retrieve(const std::vector<std::string>& arguments) {
    bool watched = isatty(STDERR_FILENO);
    if (watched) DS_SetNotifyFunc(control_.get(), follow);
    std::vector<std::u16string> texts;
    for (const std::string& argument : arguments) texts.push_back(toUtf16(argument));
    std::vector<const char16_t*> pointers;
    for (const std::u16string& text : texts) pointers.push_back(text.c_str());
    int count = static_cast<int>(pointers.size());
    if (rvRetrieveWithTexts(control_.get(), pointers.data(), count, watched) < 0)
        fail("", "The rows can't be retrieved.");
}

void Report::modify(const std::string& statements) {
    char16_t* error = rvModify(control_.get(), toUtf16(statements).c_str());
    if (!error) return;
    std::string reason = toUtf8(error);
    rvStgFree(control_.get(), error);
    throw std::runtime_error(statements + ": " + reason);
}

void Report::filter(const std::string& expression) {
    if (send(RV_MSG_SET_FILTER, toUtf16(expression).c_str()) < 0)
        fail(expression + ": ", "This is no condition.");
    send(RV_MSG_FILTER);
}

void Report::sort(const std::string& keys) {
    if (send(RV_MSG_SET_SORT, toUtf16(keys).c_str()) < 0) fail(keys + ": ", "These are no sort keys.");
    send(RV_MSG_SORT);
}

std::string Report::describe(const std::string& request) {
    char16_t* answer = rvDescribe(control_.get(), toUtf16(request).c_str());
    std::string text = answer ? toUtf8(answer) : "";
    rvStgFree(control_.get(), answer);
    if (text.ends_with('!')) throw std::runtime_error("There is no such property: " + request);
    return text;
}

void Report::write(const Output& output, const Options& options) {
    const std::string name = output.path == "-" ? "/dev/stdout" : output.path;
    if (output.format->saveAs == 0) {
        std::string escaped;
        for (char sign : name) {
            if (sign == '"' || sign == '~') escaped += '~';
            escaped += sign;
        }
        modify("rowvane.print.filename=\"" + escaped + "\"");
        if (send(RV_MSG_PRINT) < 0) fail(name + ": ", "The pages can't be written.");
        return;
    }
    std::u16string file = toUtf16(name);
    bool headings = options.headings && output.format->hasHeadings;
    RVSaveAsRequest request = {file.c_str(), headings ? -output.format->saveAs : output.format->saveAs,
                               options.encoding};
    if (send(RV_MSG_SAVE_AS, &request) < 0) fail(name + ": ", "The rows can't be written.");
}

std::intptr_t Report::send(std::uint32_t message, const void* parameter) {
    return rvSendMessage(control_.get(), message, 0, reinterpret_cast<std::intptr_t>(parameter));
}

void Report::fail(const std::string& about, const std::string& otherwise) {
    const char16_t* message = rvGetMessageText(control_.get());
    const std::string reason = message && *message ? toUtf8(message) : otherwise;
    throw std::runtime_error(reason.starts_with(about) ? reason : about + reason);
}
