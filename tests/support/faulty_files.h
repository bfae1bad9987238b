// Lets one access to the configuration database's file fail, as a bad or full disk does.
#ifndef FAULTY_FILES_H
#define FAULTY_FILES_H

#include <sqlite3.h>

#include <utility>

// Works on databases that are opened while it lives. One at a time.
class FaultyFiles {
public:
    FaultyFiles()
    {
        s_files = sqlite3_vfs_find(nullptr);
        s_open = std::exchange(s_files->xOpen, open);
    }
    ~FaultyFiles() { s_files->xOpen = s_open; }
    FaultyFiles(const FaultyFiles&) = delete;
    FaultyFiles& operator=(const FaultyFiles&) = delete;

    // The first access from now on is number 1.
    void failAt(int access) { s_left = access; }
    // Ends the faults; true when there was one.
    bool stop() { return std::exchange(s_left, 0) <= 0; }

private:
    static bool fails() { return --s_left == 0; }

    // SQLite serves a database and its journal differently.
    struct Methods {
        const sqlite3_io_methods* real;
        sqlite3_io_methods faulty;
    };
    static const sqlite3_io_methods& real(sqlite3_file* file)
    {
        return *s_methods[file->pMethods == &s_methods[1].faulty].real;
    }

    static int open(sqlite3_vfs* files, const char* name, sqlite3_file* file, int flags, int* outFlags)
    {
        if (fails()) {
            file->pMethods = nullptr;
            return SQLITE_CANTOPEN;
        }
        const int result = s_open(files, name, file, flags, outFlags);
        if (result == SQLITE_OK) {
            Methods& methods = s_methods[(flags & SQLITE_OPEN_MAIN_DB) == 0];
            methods = {file->pMethods, *file->pMethods};
            methods.faulty.xRead = [](sqlite3_file* file, void* data, int size, sqlite3_int64 offset) {
                return fails() ? SQLITE_IOERR_READ : real(file).xRead(file, data, size, offset);
            };
            methods.faulty.xWrite = [](sqlite3_file* file, const void* data, int size, sqlite3_int64 offset) {
                return fails() ? SQLITE_FULL : real(file).xWrite(file, data, size, offset);
            };
            methods.faulty.xSync = [](sqlite3_file* file, int flags) {
                return fails() ? SQLITE_IOERR_FSYNC : real(file).xSync(file, flags);
            };
            file->pMethods = &methods.faulty;
        }
        return result;
    }

    static inline sqlite3_vfs* s_files;
    static inline int (*s_open)(sqlite3_vfs*, const char*, sqlite3_file*, int, int*);
    static inline Methods s_methods[2];
    static inline int s_left = 0;
};

#endif
