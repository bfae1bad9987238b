#include "userbase/sqlite_wrapper.h"

#include <strings.h>
#include <unistd.h>
#include <utility>

#include "user/platform.h"

namespace {

constexpr uint32_t kBusyPause = 10'000; // microseconds
constexpr int kBusyTries = 1000;

// Another process writes: SQLite asks whether to try again.
int waitForOthers(void*, int tries)
{
    if (tries >= kBusyTries) {
        return 0;
    }
    zelPlatform.pause(kBusyPause);
    return 1;
}

std::string format(const char* pattern, uint32_t number)
{
    char text[32];
    snprintf(text, sizeof text, pattern, number);
    return text;
}

} // namespace

SQLiteWrapper& SQLiteWrapper::instance()
{
    // Threads may outlive main(). It has nothing to destroy, and closing must need no memory.
    static_assert(std::is_trivially_destructible_v<SQLiteWrapper>);
    static SQLiteWrapper wrapper;
    return wrapper;
}

sqlite3* SQLiteWrapper::connection()
{
    if (!m_connection) {
        const int result =
            sqlite3_open_v2(zelPlatform.configDatabase, &m_connection, SQLITE_OPEN_READWRITE, nullptr);
        if (result != SQLITE_OK) {
            close();
            return nullptr;
        }
        sqlite3_busy_handler(m_connection, waitForOthers, nullptr);
    }
    return m_connection;
}

void SQLiteWrapper::close()
{
    const std::lock_guard lock(m_mutex);
    // A statement that still runs keeps its connection until it ends.
    sqlite3_close_v2(std::exchange(m_connection, nullptr));
}

void Statement::prepare(const std::string& sql)
{
    sqlite3* connection = SQLiteWrapper::instance().connection();
    if (!connection) {
        m_result = SQLITE_CANTOPEN;
        m_isWithoutTable = access(zelPlatform.configDatabase, F_OK) != 0;
        return;
    }
    m_result = sqlite3_prepare_v2(connection, sql.c_str(), int(sql.size()), &m_statement, nullptr);
    m_isWithoutTable = m_result == SQLITE_ERROR;
}

Statement::~Statement()
{
    sqlite3_finalize(m_statement);
}

void Statement::bind(int position, int32_t value)
{
    if (m_result == SQLITE_OK) {
        m_result = sqlite3_bind_int(m_statement, position, value);
    }
}

void Statement::bind(int position, const char* value)
{
    if (m_result == SQLITE_OK) {
        m_result = sqlite3_bind_text(m_statement, position, value, -1, SQLITE_TRANSIENT);
    }
}

bool Statement::next()
{
    // A statement that is stepped past its end would run again.
    if (m_result == SQLITE_OK || m_result == SQLITE_ROW) {
        m_result = sqlite3_step(m_statement);
    }
    return m_result == SQLITE_ROW;
}

ErrorCode Statement::finish(ErrorCode withoutTable)
{
    while (next()) {
    }
    if (m_isWithoutTable) {
        return withoutTable;
    }
    return m_result == SQLITE_DONE ? Success : ErrorConfigDataLost;
}

int32_t Statement::number(int column) const
{
    return sqlite3_column_int(m_statement, column);
}

double Statement::real(int column) const
{
    return sqlite3_column_double(m_statement, column);
}

std::string Statement::text(int column) const
{
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(m_statement, column));
    return text ? text : "";
}

int Statement::position(const char* column) const
{
    int position = sqlite3_column_count(m_statement) - 1;
    while (position >= 0 && strcasecmp(sqlite3_column_name(m_statement, position), column) != 0) {
        position--;
    }
    return position;
}

int32_t Statement::number(const char* column) const
{
    const int found = position(column);
    return found < 0 ? 0 : number(found);
}

std::string Statement::text(const char* column) const
{
    const int found = position(column);
    return found < 0 ? column : text(found);
}

std::string quotedName(const char* name)
{
    char* quoted = sqlite3_mprintf("\"%w\"", name);
    const std::string text = quoted ? quoted : "";
    sqlite3_free(quoted);
    return text;
}

std::string productTable(uint32_t productId)
{
    return format("prop_dev_0x%x", productId);
}

std::string productModel(uint32_t productId)
{
    return format("0x%X", productId);
}
