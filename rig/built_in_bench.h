// The bench that is there without a bench file. It is written like one, so it can be copied as a start.
#pragma once

namespace rig {

inline constexpr char kBuiltInBench[] = R"(
# One instrument of each kind: these ten open together.
VXI0::1::INSTR   K7161  revision=B   # head interface
VXI0::2::INSTR   K7162               # filter matrix
VXI0::3::INSTR   K7163  revision=D   # data generator
VXI0::4::INSTR   K7164               # parametric measurements
VXI0::5::INSTR   K7167  revision=C   # read channel
VXI0::6::INSTR   K7154               # dual counter
GPIB0::7::INSTR  611                 # oscilloscope
GPIB0::18::INSTR 7720A               # spectrum analyser
GPIB0::19::INSTR 7721                # second spectrum analyser
ASRL1::INSTR     K7840               # motion controller of the spinstand

VXI0::0::INSTR   slot0               # crate controller

# Other instruments that may stand in place of one above.
VXI0::7::INSTR   K7166               # spectrum analyser module
VXI0::8::INSTR   K7163  revision=C
VXI0::9::INSTR   K7167  revision=A
VXI0::10::INSTR  K7167  revision=B
GPIB0::8::INSTR  613                 # oscilloscope
\\.\K7849-0      K7849               # micro spinstand, on USB
)";

} // namespace rig
