#!/usr/bin/env bash
# prefixes.sh BUILD LIST: reports functions of the runtime that have a prefix of exported ones, but are not exported.
# LIST names those that are older than this rule. A new function gets OV_EXPORT, or a name without prefix.
set -euo pipefail
list=$(realpath "$2") sources=$PWD
cd "$1"

# Leaves out the objects of deleted sources, which stay in the build folder.
objects() {
    local object source
    find runtime -path '*/runtime.dir/*.o' | while read -r object; do
        source=${object/CMakeFiles\/runtime.dir\//}
        if [ -f "$sources/${source%.o}" ]; then echo "$object"; fi
    done
}

# Exported functions have C linkage, so nm prints no parameters for them, and sed leaves them out.
objects | xargs nm -C --defined-only |
    sed -nE 's/^[0-9a-f]+ [TW] ((ob|ot|rt|rtdb|fn|FN)(_|[A-Z])[A-Za-z0-9_]*)(\[abi:[a-z0-9]*\])?\(.*/\1/p' | sort -u |
    awk -v list="$list" '
        BEGIN { while ((getline line < list) > 0) known[line] = 1 }
        !($0 in known) { print $0 " has a prefix and is not exported"; failed = 1 }
        END { exit failed }'
