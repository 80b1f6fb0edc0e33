#!/usr/bin/env bash
# Every room of src includes only those below it in the README's table.
set -euo pipefail
cd "$(dirname "$0")/.."
declare -A place
count=0
while read -r room; do place[$room]=$((++count)); done < <(sed -nE 's/^\| `([a-z]+)` \|.*/\1/p' README.md)
((count > 1)) || { echo "README.md has no table of rooms"; exit 1; }
bad=0
for folder in src/*/; do
    room=$(basename "$folder")
    [[ -n ${place[$room]:-} ]] || { echo "$folder: has no place in the README's table of rooms"; bad=1; }
done
while IFS=: read -r file line include; do
    from=${file#src/} from=${from%%/*} to=${include#*\"} to=${to%/}
    if [[ -n ${place[$to]:-} && -n ${place[$from]:-} && ${place[$to]} -lt ${place[$from]} ]]; then
        echo "$file:$line: $from must not include $to"
        bad=1
    fi
done < <(grep -rnoE '^#include "[a-z]+/' src --include='*.h' --include='*.cpp')
exit "$bad"
