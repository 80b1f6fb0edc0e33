/// Working state of the host program: its current database and viewport, which may be null. Main thread.
#pragma once
#include "host/Forward.h"

class ZxDbGlobals {
public:
    /// Counts when the application services are absent or have none.
    static ZxDbGlobals& defaults();

    ZxDbDatabase* workingDatabase() const { return m_workingDatabase; }
    void setWorkingDatabase(ZxDbDatabase* database) { m_workingDatabase = database; }
    ZxGsHostViewport* currentViewport() const { return m_currentViewport; }
    void SetCurrentViewportWorker(ZxGsHostViewport* viewport) { m_currentViewport = viewport; }

private:
    ZxDbDatabase* m_workingDatabase = nullptr;
    ZxGsHostViewport* m_currentViewport = nullptr;
};
