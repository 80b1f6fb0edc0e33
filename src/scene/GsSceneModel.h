#pragma once

#include "common/GsDoor.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGsModelCallbacks.h"
#include "host/ZxQorIntModel.h"

#include <cstdint>
#include <set>

class GsLocaleStrategy;
class GsNode;
class ZxDbDatabase;
class ZxGiDrawable;

/// What content asks of the model that shows it, beyond the host's interface. GsModel derives from it. Main thread.
class GsSceneModel : public ZxQorIntModel {
public:
    ZxDbDatabase* database() const { return m_database; }
    bool canOpenDrawables() const { return m_open != nullptr && m_close != nullptr; }
    ZxGiDrawable* openObject(ZxDbObjectId id, uint8_t mode) const {
        return m_open ? GsDoor::callHost([&] { return m_open(id, mode); }, nullptr) : nullptr;
    }
    /// Notifications about the drawable that the host raises meanwhile are ignored.
    virtual void closeObject(ZxGiDrawable* drawable) = 0;

    virtual void addNodeToCache(GsNode& node, bool isNew = false) = 0;
    virtual GsLocaleStrategy* localeStrategy() = 0;
    /// Tells the views that the content changed, without saying what.
    virtual void invalidateViews() = 0;

    uint8_t viewFlag() const { return m_viewFlag; }
    uint64_t viewSwitchStamp() const { return m_viewSwitchStamp; }
    uint64_t refreshScaleStamp() const { return m_refreshScaleStamp; }
    uint64_t invalidationStamp() const { return m_invalidationStamp; }

    /// Looks that were made for this model's linetypes, by their keys in the caches; they go with it.
    std::set<uint64_t> styleGraphKeys, lineStyleKeys;

protected:
    GsSceneModel(ZxDbDatabase* database, ZxGsOpenDrawable open, ZxGsCloseDrawable close)
        : m_database(database), m_open(open), m_close(close) {}

    ZxDbDatabase* m_database;
    ZxGsOpenDrawable m_open;
    ZxGsCloseDrawable m_close;
    uint8_t m_viewFlag = 0;
    uint64_t m_viewSwitchStamp = 0;
    uint64_t m_refreshScaleStamp = 0;
    uint64_t m_invalidationStamp = 0;
};
