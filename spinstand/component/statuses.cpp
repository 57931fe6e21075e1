#include "spinstand/component/statuses.h"

#include "platform/code_table.h"

namespace spinstand::component {

namespace {

// clang-format off
constexpr platform::CodeStatus kResults[] = {
    {0xBFFC0D31, 0x80040401}, {0xBFFC0D38, 0x80040401},                           // no resource
    {0xBFFC0D30, 0x80040402},                                                     // communication
    {0xBFFC0D87, 0x80040405},                                                     // wrong state
    {0xBFFC0D37, 0x80040406},                                                     // no disk
    {0xBFFC0D92, 0x80040407}, {0xBFFC0D93, 0x80040407}, {0xBFFC0D39, 0x80040407}, // no head
    {0xBFFC0D82, 0x80040408}, {0xBFFC0D83, 0x80040408}, {0xBFFC0D51, 0x80040408}, {0xBFFC0D52, 0x80040408}, // memory
    {0xBFFC0D40, 0x80040420}, {0xBFFC0D41, 0x80040420}, {0xBFFC0D42, 0x80040420}, {0xBFFC0D90, 0x80040420}, // hardware
    {0xBFFF0015, 0x80040481}, {0xBFFC0D34, 0x80040481},                           // time out
    {0xBFFC0D70, 0x80070057}, {0xBFFC0D80, 0x80070057},                           // invalid argument

    // One for one, in the driver's words.
    {0xBFFC0D32, 0x80040581}, {0xBFFC0D33, 0x80040582}, {0xBFFC0D35, 0x80040583}, {0xBFFC0D36, 0x80040584},
    {0xBFFC0D3A, 0x80040585}, {0xBFFC0D60, 0x80040586}, {0xBFFC0D61, 0x80040587}, {0xBFFC0D62, 0x80040588},
    {0xBFFC0D63, 0x80040589}, {0xBFFC0D64, 0x8004058A}, {0xBFFC0D71, 0x8004058B}, {0xBFFC0D72, 0x8004058C},
    {0xBFFC0D73, 0x8004058D}, {0xBFFC0D81, 0x8004058E}, {0xBFFC0D84, 0x8004058F}, {0xBFFC0D85, 0x80040590},
    {0xBFFC0D86, 0x80040591}, {0xBFFC0D91, 0x80040592}, {0xBFFC0D94, 0x80040593}, {0xBFFC0D95, 0x80040594},
    {0xBFFC0DA0, 0x80040595}, {0xBFFC0DB5, 0x80040596}, {0xBFFC0DB6, 0x80040597}, {0xBFFC0DB7, 0x80040598},
    {0xBFFC0DB8, 0x80040599}, {0xBFFC0DB9, 0x8004059A},
};
// clang-format on

// 0x80040405, 0x80040409, 0x80040410, 0x80040480 and 0x80040580 have no text.
constexpr platform::StatusText kTexts[] = {
    {0x80004001, "Not implemented"},
    {0x8007000E, "Ran out of memory"},
    {0x80070057, "One or more arguments are invalid"},
    {0x80004002, "No such interface supported"},
    {0x80004003, "Invalid pointer"},
    {0x80070006, "Invalid handle"},
    {0x80004004, "Operation aborted"},
    {0x80004005, "Unspecified error"},
    {0x80070005, "General access denied error"},
    {0x80040401, "Specified resource is not found"},
    {0x80040402, "Communication error"},
    {0x80040403, "Spinstand is not opened"},
    {0x80040404, "Spinstand is not initialized"},
    {0x80040406, "No disk is found"},
    {0x80040407, "No head is found"},
    {0x80040408, "Internal memory error"},
    {0x80040420, "Hardware failure"},
    {0x80040481, "Time out"},
    {0x80040486, "Specified loading type in not supported"},
    {0x80040487, "Driver initialize failed"},
    {0x80040489, "No Spinstand Interface Module's face sensor"},
    {0x8004048A, "Head amp power control failed"},
};

} // namespace

HRESULT resultOf(platform::Status driverStatus) {
    return platform::lookUp(kResults, driverStatus).value_or(kDriverFailure);
}

const char* textOf(HRESULT result) { return platform::lookUp(kTexts, result).value_or(""); }

CSsErrorInfo::CSsErrorInfo(HRESULT code, std::string_view text, std::string_view file, std::uint32_t line)
    : Error{{code},
            "Desc: '" + std::string(text) + "' File: '" + std::string(file) + "' Line: " + std::to_string(line)} {}

} // namespace spinstand::component
