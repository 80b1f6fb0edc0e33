/// The objects of all databases by id, behind the calls of ZxDbObjectId. Main thread; never destroyed.
#pragma once
#include "host/ZxDbObjectId.h"
#include <unordered_map>

class ZxDbObject;

using ZxDbObjectTable = std::unordered_map<ZxDbObjectId, ZxDbObject*>;

ZxDbObjectTable& zxdbObjectTable();
/// Null when there is none.
ZxDbObject* zxdbFindObject(ZxDbObjectId id);
