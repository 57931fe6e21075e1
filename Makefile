# make test                 build and run all tests
# make test PRESET=asan     the same with the address and undefined-behaviour sanitizers (tsan: threads)
# make test PRESET=quick    the same unoptimised, which builds fastest
# make build                build everything
# make demo                 build only the demonstration, and run it on the simulated rig
PRESET ?= release
JOBS ?= $(shell nproc)
BUILD_release = build
BUILD_quick = build-quick
BUILD_asan = build-asan
BUILD_tsan = build-tsan

.PHONY: test demo build configured packages
test: build
	ctest --preset $(PRESET) --parallel $(JOBS) --progress

# Without a bench of your own all instruments are simulated: their time may run faster, and your settings stay out of it.
SIMULATED = K7300_TIME_SCALE=0.1 K7300_REGISTRY=$(BUILD_$(PRESET))/demo-registry.txt
demo: configured
	cmake --build --preset $(PRESET) --parallel $(JOBS) --target demo
	$(if $(K7300_BENCH),,$(SIMULATED)) $(BUILD_$(PRESET))/bin/demo

build: configured
	cmake --build --preset $(PRESET) --parallel $(JOBS)

configured: packages
	@test -f $(BUILD_$(PRESET))/build.ninja || cmake --preset $(PRESET)

packages:
	@scripts/install-packages.sh
