// Read channel: what the last sequence has counted, and the settings of the count.
#include "core/module/read_channel.h"

#include "core/module/read_channel/words.h"
#include "core/module/two_families.h"

namespace core {

namespace {

constexpr auto& older = bertFunctionSlots;
constexpr auto& newer = bertK7167CFunctionSlots;

using FetchCounts = decltype(newer.fetch_Q);

std::int32_t fetchCounts(const ModuleDriver& driver, FetchCounts function, std::int16_t* count, std::int32_t* statuses,
                         std::int32_t* found, std::int32_t* sectors, std::int32_t* notCounted,
                         ModuleDriver::Where where = {}) {
    if (!driver.present()) return 0;
    std::int32_t status = driver.call(function, where)(count, statuses, found, sectors, notCounted);
    driver.convStatuses(statuses, *count);
    return status;
}

} // namespace

std::int32_t CBertModule::qryBertFetch(std::int16_t* count, std::int32_t* statuses, std::int32_t* errorBytes,
                                       std::int32_t* sectors, std::int32_t* notCounted) const {
    return fetchCounts(driver_, BOTH(fetch_Q), count, statuses, errorBytes, sectors, notCounted);
}
std::int32_t CBertModule::qryBertFetchSect(std::int16_t* count, std::int32_t* statuses, std::int32_t* errorBytes,
                                           std::int32_t* reads, std::int32_t* notCounted) const {
    return fetchCounts(driver_, BOTH(fetchSect_Q), count, statuses, errorBytes, reads, notCounted);
}
std::int32_t CBertModule::qryBertFetchBurst(std::int16_t* count, std::int32_t* statuses, std::int32_t* bursts,
                                            std::int32_t* sectors, std::int32_t* notCounted) const {
    return fetchCounts(driver_, NEWER_ONLY(fetchBurst_Q), count, statuses, bursts, sectors, notCounted);
}
std::int32_t CBertModule::qryBertFetchSectBurst(std::int16_t* count, std::int32_t* statuses, std::int32_t* bursts,
                                                std::int32_t* reads, std::int32_t* notCounted) const {
    return fetchCounts(driver_, NEWER_ONLY(fetchSectBurst_Q), count, statuses, bursts, reads, notCounted);
}

std::int32_t CBertModule::qryBertFetchChanQual(std::int16_t* count, double* quality, std::int32_t* sectors,
                                               std::int32_t* notCounted) const {
    return driver_.call(BOTH(fetchChanQual_Q))(count, quality, sectors, notCounted);
}
std::int32_t CBertModule::qryBertFetchRawChanQual(std::int16_t* count, double* quality) const {
    return driver_.call(BOTH(fetchRawChanQual_Q))(count, quality);
}

std::int16_t CBertModule::qryBertFetchErrLengHistSize() const {
    if (!driver_.isOlder()) driver_.raise(tkr7300_ERROR_NSUP_FUNC);
    return 10;
}
std::int32_t CBertModule::qryBertFetchErrLengHist(std::int32_t* histogram) const {
    return driver_.call(OLDER_ONLY(fetchErrLengHist_Q))(histogram);
}

std::int32_t CBertModule::qryBertFetchRawDataSize() const { return driver_.query(BOTH(fetchRawDataSize_Q))(); }

std::int32_t CBertModule::qryBertFetchRawData(std::int32_t* sectors, std::int32_t* positions, std::int32_t* read,
                                              std::int32_t* written) const {
    if (!driver_.isOlder()) return driver_.call(newer.fetchRawData_Q)(sectors, positions, read, written);
    Words readWords(qryBertFetchRawDataSize()), writtenWords = readWords;
    std::int32_t status = driver_.call(older.fetchRawData_Q)(sectors, positions, readWords.data(), writtenWords.data());
    readWords.widenTo(read);
    writtenWords.widenTo(written);
    return status;
}

std::int32_t CBertModule::qryBertFetchSectRawDataSize(std::int32_t sector) const {
    return driver_.query(BOTH(fetchSectRawDataSize_Q))(sector);
}

std::int32_t CBertModule::qryBertFetchSectRawData(std::int32_t sector, std::int32_t* positions, std::int32_t* read,
                                                  std::int32_t* written) const {
    if (!driver_.isOlder()) return driver_.call(newer.fetchSectRawData_Q)(sector, positions, read, written);
    Words readWords(qryBertFetchSectRawDataSize(sector)), writtenWords = readWords;
    std::int32_t status =
        driver_.call(older.fetchSectRawData_Q)(sector, positions, readWords.data(), writtenWords.data());
    readWords.widenTo(read);
    writtenWords.widenTo(written);
    return status;
}

std::int32_t CBertModule::qryBertFetchSectReadData(std::int32_t sector, std::int32_t* data) const {
    if (!driver_.present()) return 0;
    if (!driver_.isOlder()) return driver_.call(newer.fetchSectReadData_Q)(sector, data);
    Words words(qryBertSectDataLeng());
    std::int32_t status = driver_.call(older.fetchSectReadData_Q)(sector, words.data());
    words.widenTo(data);
    return status;
}

void CBertModule::qryBertSectUserData(std::int16_t pattern, std::int32_t sector, std::int32_t* data) const {
    if (!driver_.present()) return;
    if (driver_.isOlder()) {
        Words words(qryBertSectDataLeng());
        driver_.call(older.sectUserData_Q)(pattern, sector, words.data());
        words.widenTo(data);
    } else {
        driver_.call(newer.sectUserData_Q)(pattern, sector, data);
    }
}

void CBertModule::setBertErrThreshold(double threshold) { driver_.call(IF_NEWER(errThr))(threshold); }
double CBertModule::qryBertErrThreshold() const { return driver_.query(IF_NEWER(errThr_Q))(); }
void CBertModule::setBertBurstThreshold(std::int16_t length, std::int16_t flag) {
    driver_.call(NEWER_ONLY(burstThr))(length, flag);
}
void CBertModule::qryBertBurstThreshold(std::int16_t* length, std::int16_t* flag) const {
    driver_.call(NEWER_ONLY(burstThr_Q))(length, flag);
}
void CBertModule::setBertReadErrRep(std::int32_t repetitions) { driver_.call(BOTH(readErrRep))(repetitions); }
std::int32_t CBertModule::qryBertReadErrRep() const { return driver_.query(BOTH(readErrRep_Q), 1)(); }

void CBertModule::setBertDataLogMode(std::uint16_t mode, std::uint16_t on) {
    if (driver_.isOlder()) {
        driver_.call(older.dataLogMode)(mode, on);
    } else {
        dataLogMode_ = mode;
        driver_.call(newer.rawDataAccStat)(on);
    }
}

void CBertModule::qryBertDataLogMode(std::uint16_t* mode, std::uint16_t* on) const {
    if (driver_.isOlder()) {
        driver_.call(older.dataLogMode_Q)(mode, on);
    } else if (driver_.present()) {
        *mode = dataLogMode_;
        driver_.call(newer.rawDataAccStat_Q)(on);
    }
}

} // namespace core
