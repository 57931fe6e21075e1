# make test                 build and run all tests
# make test PRESET=asan     the same with the address and undefined-behaviour sanitizers (tsan: threads)
# make test PRESET=quick    the same unoptimised, which builds fastest
# make demo                 build and run the demonstration on the simulated rig
PRESET ?= release
JOBS ?= $(shell nproc)
BUILD_release = build
BUILD_quick = build-quick
BUILD_asan = build-asan
BUILD_tsan = build-tsan

.PHONY: test demo build packages
test: build
	ctest --preset $(PRESET) --parallel $(JOBS) --progress

# Without a bench of your own all instruments are simulated: their time may run faster, and your settings stay out of it.
SIMULATED = K7300_TIME_SCALE=0.1 K7300_REGISTRY=$(BUILD_$(PRESET))/demo-registry.txt
demo: build
	$(if $(K7300_BENCH),,$(SIMULATED)) $(BUILD_$(PRESET))/bin/demo

build: packages
	@test -f $(BUILD_$(PRESET))/build.ninja || cmake --preset $(PRESET)
	cmake --build --preset $(PRESET) --parallel $(JOBS)

packages:
	@scripts/install-packages.sh
