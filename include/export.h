// Marks what other libraries and the system classes call by name.
#pragma once

#define OV_EXPORT extern "C" __attribute__((visibility("default")))
// For those whose answer tells of a failure, so that nobody drops it unseen.
#define OV_EXPORT_RESULT extern "C" [[nodiscard]] __attribute__((visibility("default")))
// For classes whose virtual operations other libraries call by position.
#define OV_INTERFACE __attribute__((visibility("default")))
