// Vectors of two doubles: what every processor of the family has.
static constexpr int kWidth = 2;
#include "wave/fourier_steps.h"

namespace tracefold {
const FourierSteps kFourierSteps2 = {forward, multiply, inverse};
}
