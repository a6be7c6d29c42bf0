#pragma once

#include <sql.h>
#include <sqlext.h>
#include <sqlucode.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/result.h"

// The driver manager of ODBC, and one connection through it.
namespace rowvane {

#define ODBC_FUNCTIONS(FUNCTION)   \
    FUNCTION(SQLAllocHandle)       \
    FUNCTION(SQLBindCol)           \
    FUNCTION(SQLBindParameter)     \
    FUNCTION(SQLCancel)            \
    FUNCTION(SQLColAttributeW)     \
    FUNCTION(SQLDescribeColW)      \
    FUNCTION(SQLDisconnect)        \
    FUNCTION(SQLDriverConnectW)    \
    FUNCTION(SQLDriversW)          \
    FUNCTION(SQLEndTran)           \
    FUNCTION(SQLExecDirectW)       \
    FUNCTION(SQLExecute)           \
    FUNCTION(SQLFetch)             \
    FUNCTION(SQLFreeHandle)        \
    FUNCTION(SQLFreeStmt)          \
    FUNCTION(SQLGetConnectAttr)    \
    FUNCTION(SQLGetData)           \
    FUNCTION(SQLGetDiagRecW)       \
    FUNCTION(SQLGetInfoW)          \
    FUNCTION(SQLMoreResults)       \
    FUNCTION(SQLNativeSqlW)        \
    FUNCTION(SQLNumResultCols)     \
    FUNCTION(SQLPrepareW)          \
    FUNCTION(SQLPrimaryKeysW)      \
    FUNCTION(SQLProcedureColumnsW) \
    FUNCTION(SQLRowCount)          \
    FUNCTION(SQLSetConnectAttr)    \
    FUNCTION(SQLSetEnvAttr)        \
    FUNCTION(SQLSetPos)            \
    FUNCTION(SQLSetStmtAttr)

// Loaded when somebody first wants it, so that nobody else needs it.
struct OdbcLibrary {
#define FUNCTION(name) decltype(&::name) name = nullptr;
    ODBC_FUNCTIONS(FUNCTION)
#undef FUNCTION

    static Result<const OdbcLibrary*> load();
};

// The texts of its functions are UTF-16 too, in a type of their own.
inline SQLWCHAR* odbcText(char16_t* text) {
    return reinterpret_cast<SQLWCHAR*>(text);
}
inline SQLWCHAR* odbcText(const char16_t* text) {
    return odbcText(const_cast<char16_t*>(text));
}
inline SQLPOINTER odbcNumber(std::uintptr_t value) {
    return reinterpret_cast<SQLPOINTER>(value);
}

// An error with the state by which ODBC tells cases apart.
struct OdbcError {
    std::u16string state;
    int number = 0;  // the server's own; 0 when it has none
    std::u16string text;

    operator Error() const;
};

// In which everything else of ODBC lives.
struct OdbcEnvironment {
    explicit OdbcEnvironment(const OdbcLibrary&);
    ~OdbcEnvironment() { library.SQLFreeHandle(SQL_HANDLE_ENV, handle); }
    OdbcEnvironment(const OdbcEnvironment&) = delete;
    OdbcEnvironment& operator=(const OdbcEnvironment&) = delete;

    const OdbcLibrary& library;
    SQLHENV handle = nullptr;
};

// Disconnects when it goes. Statements hold it, so that they never outlive it.
class OdbcConnection {
 public:
    // Never shows the text, which may hold a password. Waits for the server as long as the driver does, or
    // for so many seconds.
    static Result<std::shared_ptr<OdbcConnection>> open(const std::u16string& connectionText,
                                                        unsigned seconds = 0);
    ~OdbcConnection();
    OdbcConnection(const OdbcConnection&) = delete;
    OdbcConnection& operator=(const OdbcConnection&) = delete;

    SQLHDBC handle() const { return handle_; }
    const OdbcLibrary& library() const { return environment_.library; }

    OdbcError error() const { return error(SQL_HANDLE_DBC, handle_); }
    OdbcError error(SQLSMALLINT kind, SQLHANDLE) const;
    std::u16string info(SQLUSMALLINT what) const;
    SQLUINTEGER infoNumber(SQLUSMALLINT what) const;  // 0 when the driver doesn't tell
    // An error where a driver that knows no Unicode would get other letters. Those could be quotes.
    Status checkLetters(std::u16string_view statement) const;
    // Executes a statement without values, whose rows nobody wants.
    std::optional<OdbcError> run(const std::u16string& statement) const;
    bool isLost() const;

 private:
    explicit OdbcConnection(const OdbcLibrary& library) : environment_(library) {}

    // Whether the driver gets a text as it stands.
    bool passesOn(const std::u16string& text) const;

    const OdbcEnvironment environment_;
    SQLHDBC handle_ = nullptr;
    bool isOpen_ = false;
    bool passesOnAll_ = true;
};

// The names of the drivers that are installed.
Result<std::vector<std::u16string>> odbcDrivers();

}  // namespace rowvane
