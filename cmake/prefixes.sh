#!/usr/bin/env bash
# prefixes.sh BUILD LIST: tells functions of the runtime that have the prefix of exported ones and are not exported. LIST
# names those from before this rule; a new one gets a name without prefix, in a namespace, or OV_EXPORT.
set -euo pipefail
list=$(realpath "$2") sources=$PWD
cd "$1"

# Objects of sources that have moved or gone stay in the folder.
objects() {
    local object source
    find runtime -path '*/runtime.dir/*.o' | while read -r object; do
        source=${object/CMakeFiles\/runtime.dir\//}
        if [ -f "$sources/${source%.o}" ]; then echo "$object"; fi
    done
}

# Exported functions have the linkage of C, so nm tells no parameters.
objects | xargs nm -C --defined-only |
    sed -nE 's/^[0-9a-f]+ [TW] ((ob|ot|rt|rtdb|fn|FN)(_|[A-Z])[A-Za-z0-9_]*)(\[abi:[a-z0-9]*\])?\(.*/\1/p' | sort -u |
    awk -v list="$list" '
        BEGIN { while ((getline line < list) > 0) known[line] = 1 }
        !($0 in known) { print $0 " has a prefix and is not exported"; failed = 1 }
        END { exit failed }'
