#!/usr/bin/env bash
# Every room of src includes only those below it in the README's tables, and so does every header of platform.
set -euo pipefail
cd "$(dirname "$0")/.."
declare -A place
count=0
while read -r room; do place[$room]=$((++count)); done < <(grep -E '^\| `' README.md | cut -d'|' -f2 | grep -oE '[a-z/]+')
((count > 1)) || { echo "README.md has no table of rooms"; exit 1; }

# The room of a path in src or platform.
room() {
    [[ $1 =~ ^(render/[a-z]+|[a-z]+)/ ]] && room=${BASH_REMATCH[1]} || room=
}

bad=0
for folder in src/*/ platform/*/ platform/render/*/; do
    room "${folder#*/}"
    [[ $folder == platform/render/ || -n ${place[$room]:-} ]] && continue
    echo "$folder: has no place in the README's tables of rooms"
    bad=1
done
while IFS=: read -r file line include; do
    room "${file#*/}" && from=$room
    room "${include#*\"}" && to=$room
    if [[ -n ${place[$to]:-} && -n ${place[$from]:-} && ${place[$to]} -lt ${place[$from]} ]]; then
        echo "$file:$line: $from must not include $to"
        bad=1
    fi
done < <(grep -rnE '^#include "[a-z]+/' src --include='*.h' --include='*.cpp'; grep -rnE '^#include "[a-z]+/' platform --include='*.h')
exit "$bad"
