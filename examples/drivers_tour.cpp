// Shows the layers below the measurements, on the bench that K7300_BENCH names or on the built-in one: all sections, or
// those that the command line names.
#include "examples/sections.h"
#include "platform/visa/visa.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <exception>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace {

void check(ViStatus status) {
    if (status >= VI_SUCCESS) return;
    char text[256];
    viStatusDesc(VI_NULL, status, text);
    throw std::runtime_error(text);
}

std::string identifyModule(ViSession session) {
    constexpr ViBusAddress revisionRegister = 14;
    std::uint16_t maker = 0;
    std::uint16_t model = 0;
    std::int16_t slot = 0;
    std::uint16_t revision = 0;
    check(viGetAttribute(session, VI_ATTR_MANF_ID, &maker));
    check(viGetAttribute(session, VI_ATTR_MODEL_CODE, &model));
    check(viGetAttribute(session, VI_ATTR_SLOT, &slot));
    check(viIn16(session, VI_A16_SPACE, revisionRegister, &revision));
    char text[80];
    std::snprintf(text, sizeof text, "slot %2d, maker 0x%03X, model 0x%03X, revision %c", slot, maker, model,
                  'A' + (revision >> 8 & 0xF));
    return text;
}

std::string identifyInstrument(ViSession session) {
    char answer[4096];
    check(viClear(session));
    check(viQueryf(session, "*IDN?\n", "%t", answer));
    std::string text = answer;
    return text.substr(0, text.find_last_not_of("\r\n") + 1);
}

/// A motion controller acknowledges an empty line.
std::string identifyController(ViSession session) {
    constexpr std::uint8_t emptyLine[] = {'\r'};
    std::uint8_t answer = 0;
    check(viWrite(session, emptyLine, sizeof emptyLine, nullptr));
    check(viRead(session, &answer, 1, nullptr));
    return answer == 0x06 ? "motion controller, ready" : "motion controller";
}

std::string identify(ViSession manager, const std::string& name) try {
    ViSession session = VI_NULL;
    check(viOpen(manager, name.c_str(), VI_NULL, VI_NULL, &session));
    std::string text = name.starts_with("VXI")    ? identifyModule(session)
                       : name.starts_with("GPIB") ? identifyInstrument(session)
                                                  : identifyController(session);
    viClose(session);
    return text;
} catch (const std::runtime_error& error) {
    return error.what();
}

void instrumentsOfTheBench() {
    ViSession manager = VI_NULL;
    ViFindList list = VI_NULL;
    ViUInt32 count = 0;
    char name[VI_FIND_BUFLEN];
    check(viOpenDefaultRM(&manager));
    check(viFindRsrc(manager, "?*INSTR", &list, &count, name));
    std::printf("%u instruments on the bench:\n", count);
    do {
        std::printf("  %-17s %s\n", name, identify(manager, name).c_str());
    } while (viFindNext(list, name) == VI_SUCCESS);
    viClose(manager);
}

} // namespace

struct Section {
    std::string_view name;
    void (*show)();
};
constexpr Section kSections[] = {
    {"bench", instrumentsOfTheBench}, {"interface", [] { firstProgram(); }}, {"spinstand", tracksOfTheSpinstand},
    {"core", signalBesideTheTrack},   {"readchannel", errorsBesideTheTrack}, {"profile", profileOfATrack},
};

/// `drivers_tour` shows everything, `drivers_tour spinstand core` these sections.
int main(int count, char** names) try {
    const std::vector<std::string_view> chosen(names + 1, names + count);
    for (std::string_view name : chosen)
        if (std::ranges::find(kSections, name, &Section::name) == std::end(kSections))
            throw std::runtime_error("no section " + std::string(name));
    for (const Section& section : kSections)
        if (chosen.empty() || std::ranges::find(chosen, section.name) != chosen.end()) section.show();
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "drivers_tour: %s\n", error.what());
    return 1;
}
