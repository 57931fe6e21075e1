#include "rig/motion/wiring.h"

#include <algorithm>
#include <charconv>
#include <initializer_list>

namespace rig::motion {

namespace {

std::vector<Variable> variables(char letter, std::initializer_list<int> numbers) {
    std::vector<Variable> list;
    for (int number : numbers)
        list.push_back({letter, number});
    return list;
}

/// `letter`first to `letter`last, and then `more`.
std::vector<Variable> range(char letter, int first, int last, std::initializer_list<int> more = {}) {
    std::vector<Variable> list;
    for (int number = first; number <= last; ++number)
        list.push_back({letter, number});
    for (int number : more)
        list.push_back({letter, number});
    return list;
}

std::vector<Setting> operator+(std::vector<Setting> settings, const std::vector<Setting>& more) {
    settings.insert(settings.end(), more.begin(), more.end());
    return settings;
}

// What all types share. The servo clock is the controller's own; bands are in 1/16 count.
const std::vector<Setting> kCommon = {
    {{'I', 3}, 2},   {{'I', 10}, 3713707}, {{'I', 128}, 160}, // handshake by ACK and BELL
    {{'P', 3}, 0},   {{'P', 4}, 1000},     {{'P', 105}, 50},  // spindle direction, speed; stage acceleration
    {{'P', 899}, 2},                                          // firmware C.01.00.01
    {{'M', 50}, 1},  {{'M', 51}, 0},                          // the heads face side 1
    {{'M', 56}, 1},                                           // ramp loader
};

/// Two control bands: six values, each a mantissa and an exponent of ten.
const std::vector<Setting> kPiezoStrategy = {
    {{'P', 829}, 2},     {{'P', 830}, 6},  {{'P', 831}, 3},  {{'P', 832}, -4}, {{'P', 833}, 4},
    {{'P', 834}, -8},    {{'P', 835}, 5},  {{'P', 836}, -3}, {{'P', 837}, 62}, {{'P', 838}, -4},
    {{'P', 839}, 66667}, {{'P', 840}, -2}, {{'P', 841}, 1},  {{'P', 842}, -7},
};

/// Its count and two points: -10 to 10 V move the head 7.5 um to either side of the track.
std::vector<Setting> piezoTable(char letter, int first) {
    return {{{letter, first}, 2},
            {{letter, first + 1}, -333333},
            {{letter, first + 2}, -375000},
            {{letter, first + 3}, 333333},
            {{letter, first + 4}, 375000}};
}

const std::vector<Setting> kFamilyA =
    kCommon + kPiezoStrategy +
    std::vector<Setting>{
        {{'I', 5}, 2},      {{'I', 328}, 160},    {{'I', 509}, 96},  {{'I', 517}, 0.34},
        {{'I', 519}, 0.34}, {{'M', 524}, 2048},   {{'P', 104}, 400}, {{'M', 954}, 25}, // hub of a 95 mm disk
        {{'M', 956}, 1},    {{'M', 958}, 1},      {{'M', 959}, 0},                     // firmware
        {{'M', 134}, 2},    {{'M', 160}, 500000}, {{'M', 334}, 2},   {{'M', 360}, 500000},
    } +
    piezoTable('M', 961);

const std::vector<Setting> kFamilyF =
    kCommon + kPiezoStrategy +
    std::vector<Setting>{
        {{'I', 5}, 3},        {{'I', 228}, 160},     {{'I', 309}, 96},     {{'I', 317}, 0.128},
        {{'I', 319}, 0.128},  {{'P', 824}, 4096},    {{'P', 854}, 25},     {{'P', 856}, 1},
        {{'P', 858}, 1},      {{'P', 859}, 0},       {{'P', 616}, 0},      {{'P', 617}, 1000000},
        {{'P', 716}, 0},      {{'P', 717}, 1000000}, {{'P', 615}, 20000},  {{'P', 715}, 500000}, // home position
        {{'P', 626}, 900000}, {{'P', 726}, 500000}, // spindle centre, side 1
        {{'P', 627}, 880000}, {{'P', 727}, 500000}, // and side 0
        {{'P', 666}, 700000}, {{'P', 766}, 900000},  {{'P', 667}, 300000}, {{'P', 767}, 900000}, // ramp load, side 0, 1
        {{'P', 668}, 600000}, {{'P', 768}, 600000},  {{'P', 669}, 400000}, {{'P', 769}, 600000}, // media load
        {{'P', 651}, 2},      {{'P', 654}, 500000},  {{'P', 751}, 2},      {{'P', 754}, 500000},
    } +
    piezoTable('P', 861);

const ChecksumGroup kStrategy = {{'P', 851}, range('P', 829, 850)};
const std::vector<ChecksumGroup> kLoadPositions = {
    {{'P', 670}, variables('P', {666, 668})},
    {{'P', 770}, variables('P', {766, 768})},
    {{'P', 671}, variables('P', {667, 669})},
    {{'P', 771}, variables('P', {767, 769})},
};

std::vector<ChecksumGroup> operator+(std::vector<ChecksumGroup> groups, const std::vector<ChecksumGroup>& more) {
    groups.insert(groups.end(), more.begin(), more.end());
    return groups;
}

const std::vector<ChecksumGroup> kChecksumsA =
    kLoadPositions +
    std::vector<ChecksumGroup>{
        {{'M', 196}, variables('M', {134, 136, 144, 160, 176, 177, 178, 179, 183, 184, 185, 186, 195})},
        {{'M', 396}, variables('M', {334, 336, 344, 360, 376, 377, 378, 379, 383, 384, 385, 386, 395})},
        {{'M', 984}, range('M', 961, 983)},
        {{'M', 960}, variables('M', {115, 124, 125, 126, 127, 315, 324, 325, 326, 327, 524, 525, 952, 953, 954, 955})},
        kStrategy,
    };

const std::vector<ChecksumGroup> kChecksumsF =
    kLoadPositions +
    std::vector<ChecksumGroup>{
        {{'P', 664}, range('P', 651, 663)},
        {{'P', 764}, range('P', 751, 763)},
        {{'P', 884}, range('P', 861, 883)},
        {{'P', 860}, variables('P', {615, 624, 625, 626, 627, 715, 724, 725, 726, 727, 824, 825, 852, 853, 854, 855})},
        kStrategy,
    };

/// Its load positions stand from P`first` on, by the face that the head's loader tells: that is the other drive face.
StageMotor stageMotor(int motor, int lockRelease, int lockSensor, int first) {
    return {.motor = motor,
            .target = {'P', 100 + motor},
            .lockRelease = {'P', lockRelease},
            .lockSensor = {'M', lockSensor},
            .rampLoad = {{{'P', first + 1}, {'P', first}}},
            .mediaLoad = {{{'P', first + 3}, {'P', first + 2}}}};
}

/// Motors 1 and 3 move the stage, each with a lock of its own; motor 5 turns the disk.
Wiring familyA(std::string_view type, int firstAxis, const std::vector<Setting>& settings) {
    return {
        .type = type,
        .stage = {stageMotor(1, 10, 15, 666), stageMotor(3, 30, 16, 766)},
        .firstAxis = firstAxis,
        .moveProgram = 2,
        .moveDone = {'P', 100},
        .moveOrder = {'P', 11},
        .homingDone = {'P', 954},
        .hubSize = {'M', 954},
        .spindleMotor = 5,
        .countsPerTurn = {'M', 524},
        .velocityScale = {'I', 509},
        .velocity = {'M', 574},
        .averageVelocity = {'M', 595},
        .acceleration = {'I', 519},
        .jogSpeed = {'I', 522},
        .settings = kFamilyA + settings,
        .checksums = kChecksumsA,
        .spindleCentre = {{{{{'M', 127}, {'M', 327}}}, {{{'M', 126}, {'M', 326}}}}},
        .ySign = +1,
    };
}

/// Motors 1 and 2 move the stage and share one lock; motor 3 turns the disk.
Wiring familyF(std::string_view type, const std::vector<Setting>& settings) {
    return {
        .type = type,
        .stage = {stageMotor(1, 10, 15, 766), stageMotor(2, 10, 15, 666)},
        .firstAxis = 0,
        .moveProgram = 3,
        .moveDone = {'P', 800},
        .moveOrder = {'P', 801},
        .homingDone = {'P', 950},
        .hubSize = {'P', 854},
        .spindleMotor = 3,
        .countsPerTurn = {'P', 824},
        .velocityScale = {'I', 309},
        .velocity = {'M', 374},
        .averageVelocity = {'M', 395},
        .acceleration = {'I', 319},
        .jogSpeed = {'I', 322},
        .settings = kFamilyF + settings,
        .checksums = kChecksumsF,
        .spindleCentre = {{{{{'P', 627}, {'P', 727}}}, {{{'P', 626}, {'P', 726}}}}},
        .ySign = -1,
    };
}

/// At home the head is beside the disk, on the side of its tracks. The ramp leads over the edge on either face.
const std::vector<Setting> kSettingsK = {
    {{'M', 955}, 14},      {{'P', 616}, -500000}, {{'P', 617}, 500000},  {{'P', 716}, -500000}, {{'P', 717}, 500000},
    {{'M', 115}, -480000}, {{'M', 315}, 0},       {{'M', 126}, 400000},  {{'M', 326}, 0},       {{'M', 127}, 380000},
    {{'M', 327}, 0},       {{'P', 666}, 0},       {{'P', 766}, -400000}, {{'P', 667}, 0},       {{'P', 767}, 400000},
    {{'P', 668}, 50000},   {{'P', 768}, -100000}, {{'P', 669}, 50000},   {{'P', 769}, 100000},
};

/// As type k with the two stage motors exchanged; motor 1 reaches further.
const std::vector<Setting> kSettingsG = {
    {{'M', 955}, 13},      {{'P', 616}, -750000}, {{'P', 617}, 750000}, {{'P', 716}, -500000}, {{'P', 717}, 500000},
    {{'M', 115}, 0},       {{'M', 315}, -480000}, {{'M', 126}, 0},      {{'M', 326}, 400000},  {{'M', 127}, 0},
    {{'M', 327}, 380000},  {{'P', 666}, -400000}, {{'P', 766}, 0},      {{'P', 667}, 400000},  {{'P', 767}, 0},
    {{'P', 668}, -100000}, {{'P', 768}, 50000},   {{'P', 669}, 100000}, {{'P', 769}, 50000},
};

// Never destroyed: the machine still moves when a program closes its session in a destructor of its own.
const auto& kWirings = *new const std::vector<Wiring>{
    familyA("k", 0, kSettingsK),
    familyA("g", 1, kSettingsG),
    familyF("h", {{{'P', 855}, 17}, {{'P', 104}, 200}}),
    familyF("n", {{{'P', 855}, 18}, {{'P', 104}, 125}}),
};

} // namespace

std::optional<Variable> variableNamed(std::string_view name) {
    if (name.size() < 2 || std::string_view("IPQM").find(name[0]) == std::string_view::npos) return std::nullopt;
    int number = -1;
    const char* end = name.data() + name.size();
    auto [rest, error] = std::from_chars(name.data() + 1, end, number);
    if (error != std::errc() || rest != end || number < 0 || number >= kVariables) return std::nullopt;
    return Variable{name[0], number};
}

const Wiring* wiringOf(std::string_view type) {
    const auto found = std::ranges::find(kWirings, type, &Wiring::type);
    return found == kWirings.end() ? nullptr : &*found;
}

} // namespace rig::motion
