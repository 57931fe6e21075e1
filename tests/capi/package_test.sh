#!/bin/sh
# package_test.sh CMAKE SOURCES BUILD: installs the build, makes the first program and the README's against that, and
# runs them.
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

# The README's program and its command line, from its text. Without a write current it must find the track erased.
cd "$work"
awk '/^```/ && inside { exit } inside; /^```c$/ { inside = 1 }' "$sources/README.md" >first.c
build() { sed -n "/^cc first.c/ s|DIR|$work/installed|gp" "$sources/README.md" | sh -e; }
amplitude() {
    build
    rm -f registry.txt
    K7300_REGISTRY=registry.txt K7300_TIME_SCALE=0.01 ./first >output
    sed -n 's/^amplitude \([0-9]*\) uV$/\1/p' output
}
written=$(amplitude)

# Its alignment, on its bench: the centre in the log is the true one.
block() { awk -v n="$1" '/^## Aligning/ { here = 1 } here && /^```/ { ++fences; next } fences == 2 * n - 1' "$sources/README.md"; }
mkdir aligning
block 1 >aligning/lines
block 2 >aligning/bench.txt
sed '/tkr7300_senseCurrent/r aligning/lines' first.c >aligning/first.c
(cd aligning && build && K7300_BENCH=bench.txt K7300_REGISTRY=../registry.txt K7300_TIME_SCALE=0.01 ./first)
awk -F, 'END { exit !(($8 - 379800) ^ 2 < 20 ^ 2 && ($9 - 5000) ^ 2 < 5 ^ 2) }' installed/share/k7300/bin/AutoAlignUp.log

sed -i /tkr7300_writeCurrent/d first.c
erased=$(amplitude)
echo "The README's program reads $written uV, and $erased uV with a dead writer."
[ "$written" -gt 800 ] && [ "$written" -lt 1000 ] && [ "$erased" -lt 100 ]
