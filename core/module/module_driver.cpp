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

std::string functionText(const ModuleDescription& module, std::string_view member) {
    std::string_view function = member.substr(member.rfind(':') + 1);
    for (const auto& special : module.functionTexts)
        if (special.function == function) return special.text;
    ModuleDescription::TextForm form = module.textForm;
    for (const auto& other : module.otherTextForms)
        if (std::ranges::count(other.functions, function) != 0) form = other;
    return form.before + std::string(member) + form.after;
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

void ModuleDriver::identify(RsrcType& record, const Identify& function, Where where) {
    char driver[kTextSize] = "";
    std::int32_t status =
        function(session_, record.hardwareRevision, driver, record.instrRevision, record.serialNumber);
    if (status >= 0) return;
    record.status = status;
    if (!isTolerated(status)) raise(status, where);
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
    check(status, where);
}

void ModuleDriver::revisions(char* driver, char* instrument, Where where) const {
    driver[0] = instrument[0] = '\0';
    call(basics().revision_query, where)(driver, instrument);
}

std::int32_t ModuleDriver::fetchStatuses(const Statuses& function, std::int32_t* statuses, const Command& deviceClear,
                                         Where where) const {
    std::int16_t points = 0;
    std::int32_t status = fetch(function, deviceClear, where)(&points, statuses);
    convStatuses(statuses, points);
    return status;
}

std::int16_t ModuleDriver::trigPort(ModuleTrigLineType line, TrigPort port, Where where) const {
    auto code = trigLineCode(line, port);
    require(code.has_value(), where);
    return static_cast<std::int16_t>(code.value_or(0));
}

std::int32_t ModuleDriver::convStatus(std::int32_t status) const {
    if (status == 0) return 0;
    if (auto listed = platform::lookUp(family().statuses, status)) return *listed;
    return family().otherStatus ? family().otherStatus(status) : convDrvStatus(status, module_->index);
}

void ModuleDriver::convStatuses(std::int32_t* statuses, int count) const {
    for (int i = 0; i < count; ++i)
        statuses[i] = convStatus(statuses[i]);
}

std::int32_t ModuleDriver::check(std::int32_t status, Where where) const {
    std::int32_t converted = convStatus(status);
    if (isTolerated(converted)) return converted;
    if (family().describe) raise(converted, {family().describe(session_, status).c_str(), where.location});
    raise(converted, where);
}

void ModuleDriver::raise(std::int32_t code, Where where) const {
    std::string text = functionText(*module_, memberName(where.location));
    throw CTestErrorInfo(code, where.description, module_->file, text.c_str(),
                         static_cast<std::int32_t>(where.location.line()));
}

} // namespace core
