#!/usr/bin/env bash
# The system calls the host's code through GsDoor::callHost alone: nothing else ends its exceptions and has its requests
# wait.
set -euo pipefail
cd "$(dirname "$0")/.."
calls='(drawable|entity|object)(\.|->)(worldDraw|viewportDraw|viewportDrawLogicalFlags|setAttributes)\(&'
calls+='|[mM]onitor(\.|->)(status|progress|pixelsReady|statistics|shouldContinue)\('
calls+='|(owner|selector)->\w+\(|m_content\.paint\(|frame_buffer_callback\('
calls+='|host->(displayState|passBegin|multisampleChanged)\(|m_documentAccess->(lock|unlock|\w+ExtraLock)\('
calls+='|(wantsDirtyPrimary|isAsynchronous|pixelOrientation|wantsExtraLock)\(\)|painter->paint\(|m_content\.width\(\)'
calls+='|database->updateExtents\('
calls+='|request\.(hit|enter|leave)\(|[^a-z]m_(open|close)\((id|drawable)|services->userBreak\('
# The call may stand some lines below, in the function that callHost, or who passes it on, is given.
find src -name '*.cpp' -o -name '*.h' | xargs awk -v calls="$calls" '
    FNR == 1 { door = -99 }
    /callHost|tell\(/ { door = FNR }
    /wantsExtraLock/ { next }
    $0 ~ calls { ++seen; if (FNR - door > 6) { print FILENAME ":" FNR ": calls the host past the door"; bad = 1 } }
    END { if (seen < 20) { print "only " seen " calls were found: the patterns no longer fit"; bad = 1 }; exit bad }'
