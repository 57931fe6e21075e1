// Vectors of four doubles: compiled for processors that have them, called only there.
static constexpr int kWidth = 4;
#include "wave/fourier_steps.h"

namespace tracefold {
const FourierSteps kFourierSteps4 = {forward, multiply, inverse};
}
