// Exports a function that other libraries and the system classes call by name.
#pragma once

#define OV_EXPORT extern "C" __attribute__((visibility("default")))
// Exports a function whose result tells of failures, so that callers must not ignore it.
#define OV_EXPORT_RESULT extern "C" [[nodiscard]] __attribute__((visibility("default")))
// Exports a class whose virtual functions other libraries call by their position.
#define OV_INTERFACE __attribute__((visibility("default")))
