// A bench whose spinstand needs an alignment: its spindle stands (20 um, 500 um) from where its calibration has it, and
// its reader beside the writer.
#pragma once

#include "rig/built_in_bench.h"
#include "rig/motion/motion_controller.h"
#include "tests/support/bench.h"
#include "tests/support/environment.h"

#include <gmock/gmock.h>

#include <memory>
#include <ostream>
#include <string>

namespace test {

struct Spinstand {
    const char* type;
    int face;
    double radius;
    int gapX, gapY;                    // micrometres from the writer to the reader
    const char *xVariable, *yVariable; // in which the controller stores the centre
    double trueX, trueY;               // counts

    /// The built-in bench with this one in it.
    void putOnBench(const Environment& environment) const {
        const std::string settings = std::string(face == 0 ? "M50=1,M51=0" : "M50=0,M51=1") +
                                     (radius < 0.03 ? ",M954=20,P854=20" : ""); // the hub of a 65 mm disk
        std::string bench = rig::kBuiltInBench;
        bench.insert(bench.find("K7840") + 5, std::string(" type=") + type +
                                                  " spindle=20,500 reader=" + std::to_string(gapX) + "," +
                                                  std::to_string(gapY) + " set=" + settings);
        environment.bench(bench);
    }

    /// One step of the profile counts 2 um in X. In Y the errors of circle and gap can add up to 0.5 um.
    void expectStoredCentreIsTrue(double countsInY = 5) const {
        EXPECT_NEAR(controller()->value(xVariable), trueX, 20);
        EXPECT_NEAR(controller()->value(yVariable), trueY, countsInY);
    }

    static std::shared_ptr<rig::MotionController> controller() {
        return rig::instrument<rig::MotionController>(kSpinstand);
    }
};

inline void PrintTo(const Spinstand& it, std::ostream* out) { *out << it.type << it.face; }

// clang-format off
inline constexpr Spinstand kSpinstands[] = {
    {"k", 0, 0.036,   1,  2, "M127", "M327", 379800,   5000},
    {"k", 1, 0.0255,  1,  2, "M126", "M326", 399800,  -5000},
    {"g", 0, 0.0255,  3,  3, "M327", "M127", 379800,   5000},
    {"g", 1, 0.036,  -3,  3, "M326", "M126", 399800,  -5000},
    {"h", 0, 0.036,   3, -3, "P627", "P727", 879800, 495000},
    {"h", 1, 0.0255, -3, -3, "P626", "P726", 899800, 505000},
    {"n", 0, 0.0255, -1,  2, "P627", "P727", 879800, 495000},
    {"n", 1, 0.036,   0,  0, "P626", "P726", 899800, 505000},
};
// clang-format on

} // namespace test
