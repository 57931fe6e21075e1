// What the fake spinstand driver answers, and what it was asked to do.
#pragma once

#include <cstdint>
#include <vector>

struct FakeDriver {
    double diskDiameter = 0.095;
    double hubDiameter = 0.025;
    double margin = 0.001;
    double hgaDim[5] = {0.01, 0.002, 0.005, 0.003, 0.005};
    double shroudForm[2] = {0.06833, 0.00635};
    std::int16_t checksShroud = 0;
    std::vector<double> formX, formY;
    double offset[2] = {};
    std::int32_t failure = 0; // of every call-back

    struct Move {
        double x, y;
        std::int32_t mode;
    };
    std::vector<Move> moves;
    void (*duringMove)() = nullptr;
};

extern "C" __attribute__((visibility("default"))) FakeDriver* fakeDriver();
