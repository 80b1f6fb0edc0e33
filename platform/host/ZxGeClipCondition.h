#pragma once

/// Result of a clip; the first three leave usable geometry.
enum class ZxGeClipCondition { inside = 0, cut = 1, coversBoundary = 2, outside = 3, failed = 4 };
