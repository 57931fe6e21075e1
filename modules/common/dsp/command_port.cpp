#include "modules/common/dsp/command_port.h"

#include <cmath>
#include <string>
#include <utility>

namespace modules {

using platform::Status;

namespace {

double fromWord(Form form, std::uint32_t word) {
    if (form == Form::real) return fromDspWord<double>(word);
    return fromDspWord<std::int32_t>(word) * (form == Form::nanoseconds ? 1e-9 : 1);
}

std::string queryFailureOf(const Command& command) {
    if (command.queryFailure) return command.queryFailure;
    std::string text = command.failure;
    return text.insert(text.find('('), "_Q");
}

} // namespace

std::uint32_t toDspWord(Form form, double value) {
    if (form == Form::real) return toDspWord(value);
    if (form == Form::nanoseconds) value = std::floor(value * 1e9 + 0.5);
    return toDspWord(static_cast<std::int64_t>(value));
}

void CommandPort::checkRange(const Command& command, const Values& values) {
    for (std::size_t i = 0; i < command.count(); ++i) {
        const Number& parameter = command.parameters[i];
        if (parameter.allows(values[i])) continue;
        std::string text = parameter.outside ? parameter.outside : command.failure;
        if (const auto place = text.find("%d"); place != std::string::npos)
            text.replace(place, 2, std::to_string(static_cast<std::int32_t>(values[i])));
        errors.errorReport(driver_status::kOutOfRange, text, command.line);
    }
}

CDspExecParam CommandPort::attempt(const Command& command, Values values, Words words) {
    CDspExecParam list(dsp);
    if (command.number.operation != CommandNumber::kNoOperation) list.pushParam(command.number.operation);
    for (std::size_t i = 0; i < command.count(); ++i)
        list.pushParam(toDspWord(command.parameters[i].form, values[i]));
    list.pushWords(words).exec(command.code());
    return list;
}

CDspExecParam CommandPort::run(const Command& command, Values values, Words words) {
    checkRange(command, values);
    CDspExecParam answer = attempt(command, values, words);
    errors.check(answer.status(), command.failure, command.line);
    return answer;
}

void CommandPort::set(const Command& command, Values values) {
    const CDspCore::Hold held = dsp.hold(); // what was sent last is kept last
    run(command, values);
    keep(command, values);
}

void CommandPort::setDefaults(std::initializer_list<const Command*> commands) {
    for (const Command* command : commands)
        set(*command, command->atReset());
}

Values CommandPort::query(const Command& command) {
    if (command.query == 0) return kept(command);
    CDspExecParam answer = ask(command, {});
    return takeValues(answer, command);
}

CDspExecParam CommandPort::ask(const Command& command, Words words) {
    CDspExecParam list(dsp);
    if (const Status status = list.pushWords(words).exec(command.query))
        errors.errorReport(status, queryFailureOf(command), command.line);
    return list;
}

Values CommandPort::takeValues(CDspExecParam& answer, const Command& command) {
    Values values{};
    for (std::size_t i = 0; i < command.count(); ++i)
        values[i] = fromWord(command.parameters[i].form, answer.popReturnValue<std::uint32_t>());
    return values;
}

Values CommandPort::kept(const Command& command) const {
    std::lock_guard lock(keptMutex_);
    const auto found = kept_.find(&command);
    return found == kept_.end() ? command.atReset() : found->second;
}

void CommandPort::keep(const Command& command, Values values) {
    std::lock_guard lock(keptMutex_);
    kept_[&command] = values;
}

void CommandPort::forgetKept() {
    std::lock_guard lock(keptMutex_);
    kept_.clear();
}

void CommandPort::showState(std::int16_t state, std::string_view text) {
    constexpr std::uint16_t patterns[] = {0, 2, 1, 3};
    errors.require(0 <= state && state < std::ssize(patterns), text);
    dsp.dspLedDisp(patterns[state]);
}

void CommandPort::setStart(std::function<Status()> commands) {
    trigger.setSeq([this, commands = std::move(commands)] { return dsp.startOwn(commands); });
}

void CommandPort::start(std::string_view text, std::function<Status()> commands) {
    setStart(std::move(commands));
    try {
        errors.check(trigger.initImm(), text);
    } catch (const CTrigSys::xInitIgnored&) {
        errors.errorReport(driver_status::kStartIgnored, text);
    }
}

} // namespace modules
