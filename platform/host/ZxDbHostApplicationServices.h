// What belongs to the running program: working database, user break, folders. Owned by the host; main thread.
#pragma once
#include "host/Forward.h"
#include <string>

class ZxDbHostApplicationServices {
public:
    virtual ~ZxDbHostApplicationServices() = default;

    // May be null: then the default globals count.
    ZxDbGlobals* globals() const { return globals_; }
    void setGlobals(ZxDbGlobals* globals) { globals_ = globals; }
    ZxDbDatabase* workingDatabase() const;
    void setWorkingDatabase(ZxDbDatabase* database);

    // 1: the user pressed break.
    int userBreak(bool ask) {
        ++breakQueries;
        return userBreak_;
    }
    void setUserBreak(int answer) { userBreak_ = answer; }
    int breakQueries = 0;
    uint32_t stateWord = 0; // 0x10 is set around the break question of a view update

    // Null: no document locking.
    ZxDbDocumentAccess* documentAccess() const { return documentAccess_; }
    void setDocumentAccess(ZxDbDocumentAccess* access) { documentAccess_ = access; }

    // Folders end in a separator; the root folder may be empty.
    std::wstring temporaryFolder() const;
    void setTemporaryFolder(std::wstring folder) { temporaryFolder_ = std::move(folder); }
    std::wstring rootFolder() const { return rootFolder_; }
    void setRootFolder(std::wstring folder) { rootFolder_ = std::move(folder); }
    // Fallback for fonts that aren't found, e.g. "simplex.shx"; may be empty.
    std::wstring alternateFont() const { return alternateFont_; }
    void setAlternateFont(std::wstring font) { alternateFont_ = std::move(font); }

private:
    ZxDbGlobals* globals_ = nullptr;
    int userBreak_ = 0;
    ZxDbDocumentAccess* documentAccess_ = nullptr;
    std::wstring temporaryFolder_, rootFolder_, alternateFont_;
};

// Null until a host sets it.
ZxDbHostApplicationServices* zxdbHostApplicationServices();
void zxdbSetHostApplicationServices(ZxDbHostApplicationServices* services);
