/// What belongs to the running program: working database, user break, folders. Owned by the host; main thread.
#pragma once
#include "host/Forward.h"
#include <string>

class ZxDbHostApplicationServices {
public:
    virtual ~ZxDbHostApplicationServices() = default;

    /// May be null: then the default globals count.
    ZxDbGlobals* globals() const { return m_globals; }
    void setGlobals(ZxDbGlobals* globals) { m_globals = globals; }
    ZxDbDatabase* workingDatabase() const;
    void setWorkingDatabase(ZxDbDatabase* database);

    /// 1: the user pressed break.
    int userBreak(bool ask) {
        ++breakQueries;
        return m_userBreak;
    }
    void setUserBreak(int answer) { m_userBreak = answer; }
    int breakQueries = 0;
    uint32_t stateWord = 0; // 0x10 is set around the break question of a view update

    /// Null: no document locking.
    ZxDbDocumentAccess* documentAccess() const { return m_documentAccess; }
    void setDocumentAccess(ZxDbDocumentAccess* access) { m_documentAccess = access; }

    /// Folders end in a separator; the root folder may be empty.
    std::wstring temporaryFolder() const;
    void setTemporaryFolder(std::wstring folder) { m_temporaryFolder = std::move(folder); }
    std::wstring rootFolder() const { return m_rootFolder; }
    void setRootFolder(std::wstring folder) { m_rootFolder = std::move(folder); }
    /// Fallback for fonts that aren't found, e.g. "simplex.shx"; may be empty.
    std::wstring alternateFont() const { return m_alternateFont; }
    void setAlternateFont(std::wstring font) { m_alternateFont = std::move(font); }

private:
    ZxDbGlobals* m_globals = nullptr;
    int m_userBreak = 0;
    ZxDbDocumentAccess* m_documentAccess = nullptr;
    std::wstring m_temporaryFolder, m_rootFolder, m_alternateFont;
};

/// Null until a host sets it.
ZxDbHostApplicationServices* zxdbHostApplicationServices();
void zxdbSetHostApplicationServices(ZxDbHostApplicationServices* services);
