#!/usr/bin/env bash
# All that hosts can call, and all by which they are called, stands in the table of tests/doors.
set -euo pipefail
cd "$(dirname "$0")/.."
interfaces=$(ls platform/host/{ZxGs*,ZxQor*,QorInternalServices,GsWmf*,OwnerDraw,OwnerDrawContext,OwnerDrawSelector}.h \
    platform/host/{ZxWmfPainter,ZxGiGdiDrawable,ZxGiSymbol,ZxGiDrawableReactor,ZxDbDocumentAccess}.h)
calls=$({
    grep -hE '^ +virtual ' $interfaces | grep -oE '[^~]\b\w+\(' | grep -vE '(slot|reserved)[0-9]+\('
    grep -vE '^ *(//|#|extern)' src/kernel/GsExports.h | grep -oE '\w+\('
} | grep -oE '\w+' | sort -u)
callbacks=$(grep -hE '(reach|tell)\(' tests/doors/Host.* | grep -oE '"[^"]+"' | sort -u)
(($(wc -l <<<"$calls") > 200 && $(wc -l <<<"$callbacks") > 60)) || { echo "the patterns no longer fit"; exit 1; }
missing=$({
    comm -23 <(echo "$calls") <(grep -ohE '\w+' tests/doors/*.cpp tests/doors/*.h | sort -u)
    grep -vxFf <(grep -ohE '"[^"]+"' tests/doors/{Places,Session}.cpp) <<<"$callbacks" || true
})
[ -z "$missing" ] || { echo "not in the table of tests/doors:"; echo "$missing"; exit 1; }
