#include "tests/platform/component/lamp.h"

#include "platform/component/classes.h"

#include <stdexcept>

using namespace platform::component;

namespace {

constexpr MethodFrame kFrame = {.source = "Test.Lamp.1", .describe = [](HRESULT result) {
                                    return std::string(result == E_POINTER ? "null" : "something else");
                                }};

class Lamp final : public Object<ILamp> {
    HRESULT Name(const std::string& first, const std::string& last, std::string* name) override {
        return kFrame.run<ILamp>([&] {
            platform::requirePointers(E_POINTER, name);
            if (first.empty()) throw Error{{E_INVALIDARG}, "no first name"};
            if (last.empty()) throw std::logic_error("no last name");
            *name = first + " " + last;
        });
    }
};

constexpr ComponentClass kLamp = {.classId = "{AAAAAAAA-0000-0000-0000-00000000000B}",
                                  .name = "Test.Lamp",
                                  .versionedName = "Test.Lamp.1",
                                  .title = "Lamp Class",
                                  .create = [] { return (new Lamp)->identity(); }};

} // namespace

K7300_COMPONENT(kLamp)
