/*
 * Holds the pointer to the current services, which it doesn't own, and finds the working database
 * and the temporary folder. Reading and setting the database choose the globals in the same way,
 * so both reach the same object.
 */
#include "host/ZxDbHostApplicationServices.h"

#include "host/ZxDbGlobals.h"
#include "windows/SystemServices.h"

#include <filesystem>

namespace {
ZxDbHostApplicationServices* currentServices = nullptr;
}

ZxDbHostApplicationServices* zxdbHostApplicationServices() { return currentServices; }
void zxdbSetHostApplicationServices(ZxDbHostApplicationServices* services) { currentServices = services; }

ZxDbGlobals& ZxDbGlobals::defaults() {
    static ZxDbGlobals globals;
    return globals;
}

ZxDbDatabase* ZxDbHostApplicationServices::workingDatabase() const {
    return (m_globals ? *m_globals : ZxDbGlobals::defaults()).workingDatabase();
}

void ZxDbHostApplicationServices::setWorkingDatabase(ZxDbDatabase* database) {
    (m_globals ? *m_globals : ZxDbGlobals::defaults()).setWorkingDatabase(database);
}

std::wstring ZxDbHostApplicationServices::temporaryFolder() const {
    if (!m_temporaryFolder.empty())
        return m_temporaryFolder;
    // With an error code the call doesn't throw; a failure leads to the fixed folder below.
    std::error_code error;
    const std::filesystem::path folder = std::filesystem::temp_directory_path(error);
    // Appending an empty name adds the separator: /var/tmp becomes /var/tmp/.
    return error ? L"/tmp/" : windows::toText(folder / "");
}
