/// Free functions of the host program. Main thread.
#pragma once
#include "host/ErrorStatus.h"
#include "host/Forward.h"
#include <cstddef>
#include <string>

/// True for a live database that counts as one.
bool zxdbIsAnEffectiveDatabase(const ZxDbDatabase* database);
/// Stored, never read through.
void zxdbSetCurrentRegenEntity(ZxDbEntity* entityOrNull);

/// 0: fills take colour and screening of plot styles; 1: only for index-colour plot attributes; other: ignored.
int zxdbGetIgnorePlotStyleSettingsForFill();
void zxdbSetIgnorePlotStyleSettingsForFill(int value);

/// Folder of the system's material library; false while none is set.
bool zxdbGetSystemMatInstallPath(std::wstring& path);
void zxdbSetSystemMatInstallPath(std::wstring path);

/// Fills the style from a text style of the drawing; on failure it stays unchanged.
Quor::ErrorStatus fromZxDbTextStyle(ZxGiTextStyle& style, ZxDbObjectId textStyle);

/// Lossless; the stream starts with its own lengths. A null destination only asks for the size needed, else size is the
/// room given and then the number of bytes written.
Quor::ErrorStatus ZxDbMemoryCompress(const void* source, size_t sourceSize, void* destination, size_t& size);
Quor::ErrorStatus ZxDbMemoryDecompress(const void* source, void* destination, size_t& size);
