#!/bin/sh
# Installs the Debian packages that the build needs and the machine lacks.
set -eu
packages="g++ make cmake ninja-build libxml2-dev libgtest-dev libgmock-dev libbenchmark-dev"
packages="$packages qt6-base-dev qt6-qpa-plugins fonts-dejavu-core" # for the programs with windows

if ! command -v dpkg-query >/dev/null; then
    echo "This is no Debian system. The build needs what Debian calls: $packages"
    exit 0
fi

missing=
for package in $packages; do
    dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing="$missing $package"
done
[ -n "$missing" ] || exit 0

as_root=
[ "$(id -u)" = 0 ] || as_root=sudo
echo "installing:$missing"
# Another package manager may be at work. "install" can wait for its lock; "update" can only try again.
tries=60
until $as_root apt-get update -qq; do
    tries=$((tries - 1))
    [ $tries -gt 0 ] || exit 1
    sleep 5
done
# shellcheck disable=SC2086
$as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
    -o DPkg::Lock::Timeout=600 $missing >/dev/null
