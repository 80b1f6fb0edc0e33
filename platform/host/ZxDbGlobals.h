// Working state of the host program: its current database and viewport, which may be null. Main thread.
#pragma once
#include "host/Forward.h"

class ZxDbGlobals {
public:
    // Counts when the application services are absent or have none.
    static ZxDbGlobals& defaults();

    ZxDbDatabase* workingDatabase() const { return workingDatabase_; }
    void setWorkingDatabase(ZxDbDatabase* database) { workingDatabase_ = database; }
    ZxGsHostViewport* currentViewport() const { return currentViewport_; }
    void SetCurrentViewportWorker(ZxGsHostViewport* viewport) { currentViewport_ = viewport; }

private:
    ZxDbDatabase* workingDatabase_ = nullptr;
    ZxGsHostViewport* currentViewport_ = nullptr;
};
