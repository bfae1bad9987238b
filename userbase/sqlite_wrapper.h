// The process's connection to the configuration database and the statements that run on it.
#ifndef ZELK_SQLITE_WRAPPER_H
#define ZELK_SQLITE_WRAPPER_H

#include <mutex>
#include <sqlite3.h>
#include <stdint.h>
#include <string>

#include "zelkctrl.h"

// The connection opens with the first statement. It never makes the file: without one, each statement fails.
class SQLiteWrapper {
public:
    static SQLiteWrapper& instance();
    void close();

private:
    friend class Statement;
    sqlite3* connection();

    std::recursive_mutex m_mutex;
    sqlite3* m_connection = nullptr;
};

// One statement; it holds the connection while it lives, so a thread may nest statements.
class Statement {
public:
    // `?1`, `?2` and so on stand for the values; a null text is NULL.
    template <class... Values>
    explicit Statement(const std::string& sql, const Values&... values)
        : m_lock(SQLiteWrapper::instance().m_mutex)
    {
        prepare(sql);
        int position = 0;
        (bind(++position, values), ...);
    }
    Statement(const Statement&) = delete;
    Statement& operator=(const Statement&) = delete;
    ~Statement();

    // Goes to the next row, if there is one.
    bool next();
    // Runs the statement to its end and tells how it went: `Success` when all of it was carried out,
    // `withoutTable` when the table or the whole file isn't there, `ErrorConfigDataLost` when the database
    // failed. So a row that `next` didn't find is absent only if this answers `Success`.
    ErrorCode finish(ErrorCode withoutTable = ErrorConfigDataLost);

    // Of the current row; a null field reads as 0 or as the empty text.
    int32_t number(int column) const;
    double real(int column) const;
    std::string text(int column) const;

    // A name that is no column reads as itself, or as 0.
    int32_t number(const char* column) const;
    std::string text(const char* column) const;

private:
    void prepare(const std::string& sql);
    void bind(int position, int32_t value);
    void bind(int position, const char* value);
    void bind(int position, const std::string& value) { bind(position, value.c_str()); }
    int position(const char* column) const;

    std::unique_lock<std::recursive_mutex> m_lock;
    sqlite3_stmt* m_statement = nullptr;
    int m_result = SQLITE_OK;
    bool m_isWithoutTable = false;
};

// A column's name as a statement takes it, whatever is in it.
std::string quotedName(const char* name);

// How the tables name a product: the table of its stored values, and its key among the supported products.
std::string productTable(uint32_t productId);
std::string productModel(uint32_t productId);

#endif
