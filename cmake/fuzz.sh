#!/usr/bin/env bash
# Runs one fuzz target for a minute from its stored inputs; prints what it printed only when it fails. The seed is
# fixed, so that a change is judged by what it does; OV_FUZZ_SEED=0 searches anew. Leaks are looked for once, at the
# end: looking after each input takes nine tenths of the time.
set -u
name=$(basename "$1"); name=${name#fuzz_}
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
mkdir "$work/found"
seeds=()
[ -d "tests/data/fuzz/$name" ] && seeds=("tests/data/fuzz/$name")
if "$1" -seed="${OV_FUZZ_SEED:-1}" -max_total_time="${OV_FUZZ_SECONDS:-60}" -timeout=10 -detect_leaks=0 -rss_limit_mb=2048 -artifact_prefix="$work/" \
        "$work/found" "${seeds[@]}" >"$work/log" 2>&1; then
    echo "fuzz $name: no find"
else
    tail -n 60 "$work/log"
    for input in "$work"/crash-* "$work"/timeout-* "$work"/oom-* "$work"/leak-*; do
        [ -f "$input" ] && { echo "input $(basename "$input"):"; base64 "$input" | head -n 40; }
    done
    echo "fuzz $name: FAILED"
    exit 1
fi
