#include "core/module/module_driver.h"

#include "platform/text.h"

#include <algorithm>
#include <string>

namespace core {

namespace {

constexpr std::size_t kTextSize = 1024; // drivers write 256 characters at most

/// "CDsoModule::dsoReset" of a function that the compiler describes like "void CDsoModule::dsoReset(RsrcType&)".
std::string_view memberName(const std::source_location& where) {
    std::string_view name = where.function_name();
    name = name.substr(0, name.find('('));
    name = name.substr(name.find_last_of(" *&") + 1);
    std::size_t outer = name.rfind("::", name.rfind("::") - 1);
    return outer == std::string_view::npos ? name : name.substr(outer + 2);
}

} // namespace

void ModuleDriver::init(RsrcType& record, int count, const char* revision, Where where) {
    revision_ = record.revision;
    std::uint32_t session = 0;
    finish(record, basics().init(record.rsrcName, 1, 1, &session), where);
    session_ = record.session = session;
    if (count <= 0) return;

    char driver[kTextSize] = "", instrument[kTextSize] = "";
    revisions(driver, instrument, where);
    if (std::string_view(driver).substr(0, count) != std::string_view(revision).substr(0, count)) {
        record.status = tkr7300_ERROR_REVISION;
        raise(tkr7300_ERROR_REVISION, {"DLL", where.location});
    }
}

void ModuleDriver::identify(RsrcType& record, Identify function, Where where) {
    char driver[kTextSize] = "";
    std::int32_t status =
        function(session_, record.hardwareRevision, driver, record.instrRevision, record.serialNumber);
    if (status >= 0) return;
    record.status = status;
    if (!isTolerated(status)) raise(status, where);
}

void ModuleDriver::reset(RsrcType& record, Where where) {
    if (present()) finish(record, basics().reset(session_), where);
}

void ModuleDriver::close(RsrcType& record, Where where) {
    if (!present()) return;
    std::int32_t status = basics().close(session_);
    session_ = record.session = 0;
    finish(record, status, where);
}

void ModuleDriver::selfTest(RsrcType& record, Where where) {
    record.status = 0;
    record.selfTestResult = 0;
    record.selfTestMessage[0] = '\0';
    if (!present()) return;

    char message[kTextSize] = "";
    finish(record, basics().self_test(session_, &record.selfTestResult, message), where);
    platform::copyText(record.selfTestMessage, message);
}

void ModuleDriver::finish(RsrcType& record, std::int32_t status, Where where) const {
    record.status = convStatus(status);
    check(record.status, where);
}

void ModuleDriver::revisions(char* driver, char* instrument, Where where) const {
    driver[0] = instrument[0] = '\0';
    call(basics().revision_query, where)(driver, instrument);
}

std::int32_t ModuleDriver::fetchStatuses(Statuses function, std::int32_t* statuses, Command deviceClear,
                                         Where where) const {
    std::int16_t points = 0;
    std::int32_t status = fetch(function, deviceClear, where)(&points, statuses);
    std::transform(statuses, statuses + std::max<int>(points, 0), statuses,
                   [this](std::int32_t point) { return convStatus(point); });
    return status;
}

std::int16_t ModuleDriver::trigPort(ModuleTrigLineType line, BncPort bnc, Where where) const {
    bool isBnc = line == ModuleTrigLineType::bnc1 || line == ModuleTrigLineType::bnc2;
    if (isBnc && bnc == BncPort::yes) return 8;
    auto number = static_cast<std::int32_t>(line);
    require(0 <= number && number <= 7, where);
    return static_cast<std::int16_t>(number);
}

std::int32_t ModuleDriver::convStatus(std::int32_t status) const {
    if (status == 0) return 0;
    std::span statuses = family().statuses;
    auto row = std::ranges::find(statuses, static_cast<std::uint32_t>(status), &ModuleDescription::StatusRow::driver);
    return row != statuses.end() ? row->core : convDrvStatus(status, module_->index);
}

std::int32_t ModuleDriver::check(std::int32_t status, Where where) const {
    std::int32_t converted = convStatus(status);
    if (!isTolerated(converted)) raise(converted, where);
    return converted;
}

void ModuleDriver::raise(std::int32_t code, Where where) const {
    std::string name(memberName(where.location));
    std::string text = name + " ()";
    for (const auto& special : module_->functionTexts)
        if (name.ends_with("::" + std::string(special.function))) text = special.text;
    throw CTestErrorInfo(code, where.description, module_->file, text.c_str(),
                         static_cast<std::int32_t>(where.location.line()));
}

} // namespace core
