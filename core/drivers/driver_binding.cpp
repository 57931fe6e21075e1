#include "core/drivers/driver_binding.h"

#include "core/drivers/function_tables.h"
#include "tkr7300_status.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <iterator>
#include <mutex>
#include <span>
#include <type_traits>
#include <utility>
#include <vector>

namespace core {

tkr7300ss_Functions ssFunctionSlots;
vsp_Functions vspFunctionSlots;
vmxt7161_Functions ssifK7161BFunctionSlots;
tkr7161_Functions ssifFunctionSlots;
vmxt7163_Functions dgenK7163CFunctionSlots;
tkr7163_Functions dgenFunctionSlots;
vmxt7167_Functions bertK7167CFunctionSlots;
tkr7167_Functions bertFunctionSlots;
vmxt7154_Functions dualCounFunctionSlots;
tkr7164_Functions paramFunctionSlots;
tkr7162_Functions fMatFunctionSlots;
tkr7300dso_Functions dsoFunctionSlots;
tkr7300sa_Functions saFunctionSlots;
vmx7721_Functions optSaFunctionSlots;

namespace {

using LibraryPtr = std::shared_ptr<platform::Library>;

std::mutex mutex; // guards the tables while they are written, and who uses them

/// A function table and the libraries whose functions it holds. The calls through a table take no lock, so it is
/// written only while nobody uses it.
class Binding {
public:
    template <std::size_t count, typename Functions>
    static Binding of(Functions& table) {
        static_assert(std::size(Functions::slots) == count);
        static_assert(sizeof(Functions) == count * sizeof(void*) && std::is_trivially_copyable_v<Functions>);
        return Binding(&table, Functions::slots);
    }

    std::int32_t bind(const LibraryPtr& library) {
        if (!library) {
            users_.clear();
            clear();
            return 0;
        }
        std::vector<void*> functions;
        for (const DriverSlot& slot : slots_) {
            functions.push_back(library->find(slot.function));
            if (!functions.back() && slot.required) return tkr7300_ERROR_FUNCTION_NOT_LOADED;
        }
        forget(nullptr);
        // Whoever has opened an instrument with another library of the family must go on with it.
        bool isSame = std::memcmp(table_, functions.data(), size()) == 0;
        if (!users_.empty() && !isSame) return tkr7300_ERROR_FUNCTION_NOT_LOADED;
        if (!isSame) std::memcpy(table_, functions.data(), size());
        users_.push_back(library);
        return 0;
    }

    void release(const LibraryPtr& library) {
        forget(library);
        if (users_.empty()) clear();
    }

private:
    Binding(void* table, std::span<const DriverSlot> slots) : table_(table), slots_(slots) {}

    std::size_t size() const { return slots_.size() * sizeof(void*); }
    void clear() { std::memset(table_, 0, size()); }
    /// Those that are closed already go, too.
    void forget(const LibraryPtr& library) {
        std::erase_if(users_, [&](const auto& user) {
            LibraryPtr open = user.lock();
            return !open || open == library;
        });
    }

    void* table_;
    std::span<const DriverSlot> slots_;
    // Never destroyed: a program that has loaded the core by name may close its session in a destructor of its own.
    std::vector<std::weak_ptr<platform::Library>>& users_ = *new std::vector<std::weak_ptr<platform::Library>>;
};

Binding ss = Binding::of<79>(ssFunctionSlots);
Binding vsp = Binding::of<52>(vspFunctionSlots);
Binding ssifK7161B = Binding::of<150>(ssifK7161BFunctionSlots);
Binding ssif = Binding::of<138>(ssifFunctionSlots);
Binding dgenK7163C = Binding::of<111>(dgenK7163CFunctionSlots);
Binding dgen = Binding::of<82>(dgenFunctionSlots);
Binding bertK7167C = Binding::of<123>(bertK7167CFunctionSlots);
Binding bert = Binding::of<143>(bertFunctionSlots);
Binding dualCoun = Binding::of<32>(dualCounFunctionSlots);
Binding param = Binding::of<83>(paramFunctionSlots);
Binding fMat = Binding::of<20>(fMatFunctionSlots);
Binding dso = Binding::of<35>(dsoFunctionSlots);
Binding sa = Binding::of<43>(saFunctionSlots);
Binding optSa = Binding::of<28>(optSaFunctionSlots);

/// Null for what needs no functions.
Binding* bindingOf(const RsrcType& record) {
    char revision = record.revision;
    bool isAOrB = revision == 'A' || revision == 'B';
    switch (record.moduleType) {
    case InstrType::headInterface:
        return revision == 'A' ? &ssif : &ssifK7161B;
    case InstrType::filterMatrix:
        return &fMat;
    case InstrType::dataGenerator:
        return isAOrB ? &dgen : &dgenK7163C;
    case InstrType::parametric:
        return &param;
    case InstrType::readChannel:
        return isAOrB ? &bert : &bertK7167C;
    case InstrType::oscilloscope:
        return &dso;
    case InstrType::spectrumAnalyser:
        return &sa;
    case InstrType::spinstand:
        return revision == 'S' ? &vsp : revision == 'T' ? nullptr : &ss;
    case InstrType::dualCounter:
        return &dualCoun;
    case InstrType::optSpectrumAnalyser:
        return &optSa;
    case InstrType::none:
        return nullptr;
    }
    return nullptr;
}

/// Whether a spinstand plug-in has a way to load the head and a way back.
bool canLoadHead(const vsp_Functions& plugIn) {
    return (plugIn.headUnloadSequence || plugIn.homePos) && (plugIn.headLoadSequence || plugIn.headLoad) &&
           (!plugIn.headLoad || plugIn.headLoad_Q) && (!plugIn.loadPosition || plugIn.loadPosition_Q) &&
           (plugIn.headLoad || plugIn.headUnloadSequence);
}

std::int32_t bind(Binding& binding, const LibraryPtr& library) {
    std::lock_guard lock(mutex);
    std::int32_t status = binding.bind(library);
    if (status == 0 && library && &binding == &vsp && !canLoadHead(vspFunctionSlots)) {
        vsp.bind(nullptr);
        status = tkr7300_ERROR_FUNCTION_NOT_LOADED;
    }
    return status;
}

} // namespace

std::int32_t getModuleFunction(const RsrcType& record) {
    Binding* binding = bindingOf(record);
    return binding ? bind(*binding, record.hModule) : 0;
}

void releaseModuleFunction(RsrcType& record) {
    // It goes last and without the lock, since it may clean up then.
    LibraryPtr library = std::exchange(record.hModule, nullptr);
    Binding* binding = bindingOf(record);
    if (!library || !binding) return;
    std::lock_guard lock(mutex);
    binding->release(library);
}

std::int32_t getSsifFunction(const LibraryPtr& library) { return bind(ssif, library); }
std::int32_t getSsifK7161BFunction(const LibraryPtr& library) { return bind(ssifK7161B, library); }
std::int32_t getDgenFunction(const LibraryPtr& library) { return bind(dgen, library); }
std::int32_t getDgenK7163CFunction(const LibraryPtr& library) { return bind(dgenK7163C, library); }

} // namespace core
