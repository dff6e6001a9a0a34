#pragma once

#include <VObj/Base/Text.h>
#include <VObj/Errors/Exceptions.h>

#include <sqlite3.h>

#include <string>

namespace Bench {

/// An SQLite database that makes changes permanent as the library does: against a killed process, but not against a
/// loss of power.
class CDatabase {
public:
    explicit CDatabase(const VObj::CUnicodeString& path) {
        VObj::Verify(sqlite3_open(VObj::ToUtf8(path).c_str(), &database) == SQLITE_OK);
        Run("PRAGMA journal_mode = WAL");
        Run("PRAGMA synchronous = OFF");
    }
    CDatabase(const CDatabase&) = delete;
    CDatabase& operator=(const CDatabase&) = delete;
    ~CDatabase() { sqlite3_close_v2(database); }

    void Run(const std::string& command) {
        VObj::Verify(sqlite3_exec(database, command.c_str(), nullptr, nullptr, nullptr) == SQLITE_OK);
    }

private:
    sqlite3* database = nullptr;

    friend class CStatement;
};

/// A prepared statement.
class CStatement {
public:
    CStatement() = default;
    CStatement(CDatabase& database, const std::string& command) {
        VObj::Verify(sqlite3_prepare_v2(database.database, command.c_str(), -1, &statement, nullptr) == SQLITE_OK);
    }
    CStatement(CStatement&& other) noexcept : statement(std::exchange(other.statement, nullptr)) {}
    CStatement& operator=(CStatement&& other) noexcept {
        std::swap(statement, other.statement);
        return *this;
    }
    ~CStatement() { sqlite3_finalize(statement); }

    void Bind(int place, int value) { sqlite3_bind_int(statement, place, value); }
    /// The bytes must live until the statement is done.
    void Bind(int place, const VObj::CArray<uint8_t>& bytes) {
        sqlite3_bind_blob(statement, place, bytes.data(), static_cast<int>(bytes.size()), SQLITE_STATIC);
    }
    /// False when there is no further row. The statement is then ready for its next use.
    bool Step() {
        const int result = sqlite3_step(statement);
        VObj::Verify(result == SQLITE_ROW || result == SQLITE_DONE);
        if (result == SQLITE_DONE) {
            sqlite3_reset(statement);
        }
        return result == SQLITE_ROW;
    }
    void Reset() { sqlite3_reset(statement); }
    VObj::CArray<uint8_t> Bytes(int column) {
        const auto* const first = static_cast<const uint8_t*>(sqlite3_column_blob(statement, column));
        return {first, first + sqlite3_column_bytes(statement, column)};
    }

private:
    sqlite3_stmt* statement = nullptr;
};

}  // namespace Bench
