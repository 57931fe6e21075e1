// A test with a resource manager of its own, on the bench that it describes or on the built-in one.
#pragma once

#include "platform/visa/visa.h"
#include "tests/support/environment.h"

#include <gtest/gtest.h>

#include <string>

class Visa : public testing::Test {
protected:
    ~Visa() override { viClose(manager); }

    void openBench(std::string_view text) {
        environment.bench(text);
        openManager();
    }
    void openManager() { ASSERT_EQ(viOpenDefaultRM(&manager), VI_SUCCESS) << describe(VI_ERROR_INV_SETUP); }

    ViSession open(const std::string& resource) {
        ViSession session = VI_NULL;
        EXPECT_EQ(viOpen(manager, resource.c_str(), VI_NULL, VI_NULL, &session), VI_SUCCESS) << resource;
        return session;
    }

    static std::string describe(ViStatus status) {
        char text[256];
        viStatusDesc(VI_NULL, status, text);
        return text;
    }

    test::Environment environment;
    ViSession manager = VI_NULL;
};
