#include "capi/meas/alignment/log.h"

#include "platform/paths.h"
#include "platform/settings.h"
#include "tkr7300/session.h"

#include <ctime>
#include <fstream>
#include <iomanip>
#include <locale>
#include <sstream>

namespace capi {
namespace {

constexpr char kStandardInstallation[] = "C:\\Program Files\\Corvane\\K7300";

constexpr char kHeader[] = "AUTO ALIGNMENT LOGs\n"
                           "          Time          ,"
                           "    TD(mm)    ,"
                           "    SG(mm)    ,"
                           "    TIP(mm)   ,"
                           "  BOTTOM(mm)  ,"
                           "  BOSS ID(mm) ,"
                           " Cassette Name,"
                           "    DATA X    ,"
                           "    DATA Y     \n";
constexpr int kTimeWidth = 23, kDataWidth = 13;

constexpr const char* kRecordColumns[] = {"Offset",      "Ref Crossed", "Peak TAA",  "Ref TAA",
                                          "X Stage CTS", "Y Stage CTS", "Est X Pos", "Est Y Pos",
                                          "X Cent Data", "Y Cent Data", "Radius",    "Skew"};
constexpr int kRecordWidth = 14;

/// Months and numbers look the same whatever locale the program has chosen.
std::ostringstream plainStream() {
    std::ostringstream stream;
    stream.imbue(std::locale::classic());
    return stream;
}

std::string timeStamp() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    return (plainStream() << std::put_time(&local, "%d/%b/%Y %H:%M:%S")).str();
}

bool write(const std::filesystem::path& path, std::ios::openmode mode, const std::string& text) {
    std::ofstream file(path, mode);
    file << text;
    file.close();
    return file.good();
}

} // namespace

CAlignLog::CAlignLog(Core& core, alignment::CAlignStage& stage)
    : core_(core), stage_(stage),
      directory_(platform::directorySetting("InstallDir", kStandardInstallation) + "\\bin") {}

void CAlignLog::clearRecords() {
    records_.clear();
    estimate_ = {};
}

void CAlignLog::appendRecord(const alignment::Peak& peak) {
    Record record{peak, stage_.readCounters(), estimate_, stage_.calData_Q()};
    core_.headPosition_Q(&record.radius, &record.skew);
    records_.push_back(record);
}

std::string CAlignLog::logPath() const {
    return directory_ + (answer(core_, &Core::hgaFace_Q) == 0 ? "\\AutoAlignUp.log" : "\\AutoAlignDown.log");
}

bool CAlignLog::writeLog() const {
    const std::filesystem::path path = platform::localPath(logPath());
    std::error_code unknown;
    return write(path, std::ios::app, (std::filesystem::exists(path, unknown) ? "" : kHeader) + dataLine());
}

bool CAlignLog::writeErrorLog() const {
    return write(platform::localPath(directory_ + "\\error.log"), std::ios::trunc,
                 kHeader + dataLine() + '\n' + recordTable());
}

std::string CAlignLog::dataLine() const {
    double hga[5] = {};
    core_.hgaDimension_Q(&hga[0], &hga[1], &hga[2], &hga[3], &hga[4]);
    char cassette[tkr7300_TEXT_SIZE] = "";
    core_.hgaCassette_Q(cassette);
    const alignment::Counts centre = stage_.calData_Q();

    auto line = plainStream();
    const auto field = std::setw(kDataWidth);
    line << std::left << std::setw(kTimeWidth) << timeStamp() << " ," << std::right;
    for (double metres : hga)
        line << field << metres * 1000 << " ,";
    line << field << cassette << " ,";
    line << std::fixed << std::setprecision(5) << field << centre.x << " ," << field << centre.y << '\n';
    return line.str();
}

std::string CAlignLog::recordTable() const {
    auto table = plainStream();
    std::size_t fields = 0;
    const auto put = [&](auto... values) {
        ((table << std::setw(kRecordWidth) << values << (++fields % std::size(kRecordColumns) == 0 ? '\n' : ',')), ...);
    };
    for (const char* name : kRecordColumns)
        put(name);
    for (const auto& [peak, stage, estimate, centre, radius, skew] : records_) {
        table << std::scientific << std::setprecision(6);
        put(peak.offset, peak.crossings, peak.level, peak.threshold);
        table << std::fixed << std::setprecision(1);
        put(stage.x, stage.y, estimate.x, estimate.y, centre.x, centre.y);
        table << std::setprecision(6);
        put(radius, skew);
    }
    return table.str();
}

} // namespace capi
