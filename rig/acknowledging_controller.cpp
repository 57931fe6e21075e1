// The least that a motion controller does: it acknowledges each line that ends in a carriage return.
#include "rig/models.h"
#include "rig/serial_instrument.h"

namespace rig {

namespace {

constexpr char kAcknowledge[] = "\x06";
constexpr char kReject[] = "\x07";

class AcknowledgingController : public SerialInstrument {
public:
    static constexpr std::string_view kOptions = "";
    using SerialInstrument::SerialInstrument;

private:
    void receive(std::string_view bytes) override {
        for (char c : bytes) {
            if (c != '\r') {
                line_ += c;
                continue;
            }
            const Fault fault = command(line_);
            line_.clear();
            if (fault != Fault::timeOut) send(fault == Fault::none ? kAcknowledge : kReject);
        }
    }

    std::string line_;
};

const Model<AcknowledgingController> kModel("K7840");

} // namespace

} // namespace rig
