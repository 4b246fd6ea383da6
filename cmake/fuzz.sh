#!/usr/bin/env bash
# fuzz.sh TARGET SECONDS: searches for inputs on which a fuzz target fails. It starts from the stored inputs and from
# those of earlier searches, which stay in build/fuzz/. An input that fails is stored in tests/data/fuzz/, where it is a
# test from then on, and the target's last output is printed. Leaks are checked only at the end: a check after each
# input would take nine tenths of the time.
set -u
name=$1
stored=tests/data/fuzz/$name
reached=build/fuzz/$name
mkdir -p "$stored" "$reached"
if "build/asan/bin/fuzz_$name" -max_total_time="$2" -timeout=10 -detect_leaks=0 -rss_limit_mb=2048 \
        -artifact_prefix="$stored/" "$reached" "$stored" >"$reached.log" 2>&1; then
    echo "fuzz $name: no find"
else
    tail -n 60 "$reached.log"
    echo "fuzz $name: FOUND"
    exit 1
fi
