// Marks what tkr7300core shows to other libraries.
#pragma once

#define TKR7300CORE_API __attribute__((visibility("default")))
