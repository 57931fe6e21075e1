#include "platform/visa/objects.h"

#include "platform/failure.h"
#include "platform/text.h"

#include <cctype>
#include <cstring>
#include <regex.h>

namespace platform::visa {

namespace {

template <typename T>
ViStatus put(void* destination, T value) {
    std::memcpy(destination, &value, sizeof value);
    return VI_SUCCESS;
}

/// The search language of VISA, where "?" is any character, on top of the system's regular expressions.
class SearchPattern {
public:
    explicit SearchPattern(std::string_view expression) {
        constexpr std::size_t kLongestExpression = 255; // compiling a longer one can take all of the stack
        if (expression.size() > kLongestExpression) throw Failure{VI_ERROR_INV_EXPR};
        std::string pattern = "^(";
        for (std::size_t i = 0; i < expression.size(); ++i) {
            char c = expression[i];
            const bool isEscape = c == '\\' && i + 1 < expression.size();
            if (isEscape) c = expression[++i];
            if (isEscape || c == '.' || c == '$' || c == '{' || c == '}')
                (pattern += std::isalnum(static_cast<unsigned char>(c)) ? "" : "\\") += c;
            else
                pattern += c == '?' ? '.' : c;
        }
        if (regcomp(&compiled_, (pattern + ")$").c_str(), REG_EXTENDED | REG_ICASE | REG_NOSUB) != 0)
            throw Failure{VI_ERROR_INV_EXPR};
    }
    ~SearchPattern() { regfree(&compiled_); }
    SearchPattern(const SearchPattern&) = delete;
    SearchPattern& operator=(const SearchPattern&) = delete;

    bool matches(const std::string& name) const { return regexec(&compiled_, name.c_str(), 0, nullptr, 0) == 0; }

private:
    regex_t compiled_;
};

} // namespace

HandleTable<Object>& objects() {
    static auto& table = *new HandleTable<Object>; // outlives every thread that may still use it at the end
    return table;
}

ViStatus Object::attribute(ViAttr attribute, void* value) const {
    return attribute == VI_ATTR_USER_DATA ? put(value, userData_.load()) : VI_ERROR_NSUP_ATTR;
}

ViStatus Object::setAttribute(ViAttr attribute, ViAttrState value) {
    if (attribute != VI_ATTR_USER_DATA) return VI_ERROR_NSUP_ATTR;
    userData_ = value;
    return VI_SUCCESS;
}

void Manager::close() {
    std::unique_lock lock(mutex_);
    closed_ = true;
    std::vector<ViObject> opened = std::move(opened_);
    lock.unlock();
    for (ViObject handle : opened)
        if (auto object = objects().remove(handle)) object->close();
}

ViStatus Manager::add(std::shared_ptr<Object> object, ViObject& handle) {
    std::lock_guard lock(mutex_);
    if (closed_) return VI_ERROR_INV_OBJECT;
    std::erase_if(opened_, [](ViObject gone) { return !objects().find(gone); });
    opened_.push_back(handle = objects().add(std::move(object)));
    return VI_SUCCESS;
}

ViStatus Manager::open(const char* resource, ViSession& session) {
    auto name = ResourceName::parse(resource);
    if (!name) return VI_ERROR_INV_RSRC_NAME;
    Resource* found = bench_->find(*name);
    return found ? add(std::make_shared<Session>(*found), session) : VI_ERROR_RSRC_NFOUND;
}

ViStatus Manager::find(const char* expression, ViFindList& list, ViUInt32& count) {
    SearchPattern pattern(expression);
    std::vector<std::string> names;
    for (const auto& resource : bench_->resources())
        if (pattern.matches(resource->name.text)) names.push_back(resource->name.text);
    if (names.empty()) return VI_ERROR_RSRC_NFOUND;
    count = static_cast<ViUInt32>(names.size());
    return add(std::make_shared<FindList>(std::move(names)), list);
}

ViStatus FindList::next(char name[VI_FIND_BUFLEN]) {
    std::lock_guard lock(mutex_);
    if (next_ == names_.size()) return VI_ERROR_RSRC_NFOUND;
    copyText(name, VI_FIND_BUFLEN, names_[next_++]);
    return VI_SUCCESS;
}

ViStatus SignalContext::attribute(ViAttr attribute, void* value) const {
    return attribute == VI_ATTR_SIGP_STATUS_ID ? put(value, statusId_) : Object::attribute(attribute, value);
}

Session::Session(Resource& resource) : name_(resource.name), device_(resource.connect()) {
    device_->sessionOpened();
    resource.signals->add(signals_);
}

void Session::close() {
    signals_->close();
    device_->sessionClosed();
}

ViStatus Session::attribute(ViAttr attribute, void* value) const {
    std::uint16_t word = 0;
    std::lock_guard lock(mutex_);
    if (attribute == VI_ATTR_TMO_VALUE) return put(value, timeout_.load());
    if (attribute == VI_ATTR_VXI_LA && name_.bus == ResourceName::Bus::vxi) return put(value, name_.address);
    if (attribute == VI_ATTR_ASRL_PARITY && name_.bus == ResourceName::Bus::serial) return put(value, line_.parity);
    if (attribute == VI_ATTR_ASRL_FLOW_CNTRL && name_.bus == ResourceName::Bus::serial)
        return put(value, line_.flowControl);
    if (device_->attribute(attribute, word)) return put(value, word);
    return Object::attribute(attribute, value);
}

ViStatus Session::setAttribute(ViAttr attribute, ViAttrState value) {
    if (attribute == VI_ATTR_TMO_VALUE) {
        if (value > VI_TMO_INFINITE) return VI_ERROR_NSUP_ATTR_STATE;
        timeout_ = static_cast<std::uint32_t>(value);
        return VI_SUCCESS;
    }
    const bool isParity = attribute == VI_ATTR_ASRL_PARITY;
    if (name_.bus == ResourceName::Bus::serial && (isParity || attribute == VI_ATTR_ASRL_FLOW_CNTRL)) {
        if (value > (isParity ? VI_ASRL_PAR_EVEN : VI_ASRL_FLOW_XON_XOFF | VI_ASRL_FLOW_RTS_CTS))
            return VI_ERROR_NSUP_ATTR_STATE;
        std::lock_guard lock(mutex_);
        (isParity ? line_.parity : line_.flowControl) = static_cast<std::uint16_t>(value);
        return device_->setLine(line_);
    }
    std::uint64_t readable = 0;
    if (attribute != VI_ATTR_USER_DATA && Session::attribute(attribute, &readable) == VI_SUCCESS)
        return VI_ERROR_ATTR_READONLY;
    return Object::setAttribute(attribute, value);
}

Clock::time_point Session::deadline() const {
    std::uint32_t timeout = timeout_;
    return timeout == VI_TMO_INFINITE ? Clock::time_point::max() : Clock::now() + std::chrono::milliseconds(timeout);
}

} // namespace platform::visa
