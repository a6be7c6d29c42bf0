#pragma once

#include <memory>
#include <string>

#include "options.h"
#include "rowvane/rowvane.h"

// A report with its connection, as the program uses them. Whatever fails throws a std::runtime_error with the
// library's own message.
class Report {
 public:
    explicit Report(const std::string& definition);

    void connect(const std::string& database);
    void retrieve(const std::vector<std::string>& arguments);
    void modify(const std::string& statements);
    void filter(const std::string& expression);
    void sort(const std::string& keys);
    std::string describe(const std::string& request);
    // Whether its rows are in a database and weren't retrieved.
    bool lacksRows();
    void write(const Output&, const Options&);

 private:
    // The library's last message, or what else there is to say.
    [[noreturn]] void fail(const std::string& about, const std::string& otherwise);
    std::intptr_t send(std::uint32_t message, const void* parameter = nullptr);

    struct End {
        void operator()(RVHandle control) const { rvFree(control); }
        void operator()(RVTransactionHandle transaction) const { rvTransactionFree(transaction); }
    };
    std::unique_ptr<RVConnection, End> transaction_;
    std::unique_ptr<RVControl, End> control_;
};
