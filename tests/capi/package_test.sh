#!/bin/sh
# package_test.sh CMAKE SOURCES BUILD: installs the build, makes the first program against that, and runs it.
set -eu
cmake=$1 sources=$2 build=$3
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT

"$cmake" --install "$build" --prefix "$work/installed" >/dev/null
"$cmake" -S "$sources/examples/first_program" -B "$work/program" -G Ninja -DCMAKE_PREFIX_PATH="$work/installed" \
    -DCMAKE_C_FLAGS="-std=c99 -Wall -Wextra -Wpedantic -Werror" >/dev/null
"$cmake" --build "$work/program"

unset K7300_BENCH K7300_HOME K7300_LIBRARIES
K7300_REGISTRY=$work/registry.txt K7300_TIME_SCALE=0.01 "$work/program/first_program" >"$work/output"
cat "$work/output"
grep -q 'Drive Off @' "$work/output"
awk '$1 == "+0" || $1 == "-0" { centre = $3 } $1 == "-800" { beside = $3 } END { exit !(centre > 10 * beside && beside > 0) }' \
    "$work/output"
