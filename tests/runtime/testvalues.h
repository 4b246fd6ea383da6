// Values written as text, a type and what it holds: "long 5", "string abc", "date 2026-12-26", "null int".
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "objmgr/arrays.h"
#include "shr/datetime.h"
#include "testsession.h"
#include "values/convert.h"
#include "values/numbers.h"
#include "win/utf8.h"

// Several numbers are chosen to need the full width of their type: 70000 does not fit 16 bits,
// 50000 does not fit 16 bits with a sign, 9000000000 does not fit 32 bits, and 200 does not fit a
// byte with a sign.
inline constexpr const char* value_of_every_type[] = {"integer -5",
                                                      "long 70000",
                                                      "real 1.5",
                                                      "double 2.25",
                                                      "decimal 12.345",
                                                      "string some text",
                                                      "boolean true",
                                                      "unsignedinteger 50000",
                                                      "unsignedlong 5",
                                                      "blob bytes",
                                                      "date 2026-12-26",
                                                      "time 10:11:12",
                                                      "character x",
                                                      "longptr -70",
                                                      "longlong 9000000000",
                                                      "byte 200",
                                                      "datetime 2026-12-26 10:11:12"};
// Without a blank the whole text is returned. For "null int" the result is "null", not the type.
inline std::string type_in(std::string_view value) { return std::string(value.substr(0, value.find(' '))); }

// The make() methods turn a text into a value and text() turns a value back into such a text, so
// that tests can state and compare values of any type as strings.
class value_texts {
  public:
    explicit value_texts(COB_THIS* session) : session_(session) {}

    // A number may be stored in the slot's own cell, with the value pointing to it. The slot must
    // then stay alive, and in place, as long as the value is used.
    void make(expr_stack_slot& slot, std::string_view text) {
        slot = {};
        std::size_t blank = text.find(' ');
        // The text is split at the first blank only, so "string some text" gives the head "string"
        // and the rest "some text". Without a blank the rest is empty.
        std::string_view head = text.substr(0, blank),
                         rest = blank == text.npos ? "" : text.substr(blank + 1);
        bool null = head == "null";
        // After "null" the type name stands in the rest: "null int" looks up "int", while "long 5"
        // looks up "long".
        slot.value.type = ot_type_srch(wide(null ? rest : head).c_str());
        if (null) {
            slot.value.flags =
                ot_flags_for_type(session_, class_handle(no_index, slot.value.type)) | value_flag::null;
        } else if (ot_type_attr(slot.value.type) == 1) {
            // Calls the lambda with the constant for the slot's type, which selects the C++ type
            // to parse and store.
            numbers::visit(slot.value.type, [&](auto type) {
                numbers::put<type>(slot, number<numbers::number<type>>(rest));
                return 0;
            });
        } else {
            make_other(slot.value, rest);
        }
    }

    // Returns a value that owns its memory, as variables do.
    value_record make(std::string_view text) {
        expr_stack_slot slot;
        make(slot, text);
        // Such a value points into the local slot, which ends with this function, so the cell is
        // copied to the heap first. Strings, blobs and times already have memory of their own from
        // make_other().
        if (slot.value.bits == reinterpret_cast<std::uint64_t>(slot.cell))
            ot_dup_heap_cell(session_, &slot.value);
        return slot.value;
    }

    // Values of class types have no text of their own: a heap value is shown as "object", any
    // other as "item" with its number. Builtin types give the form that make() reads, such as
    // "long 5" or "null long".
    std::string text(const value_record& value) {
        if (is_class_type(value.type))
            return value.is_null()                      ? "null"
                   : value.kind() == storage_kind::heap ? "object"
                                                        : "item " + std::to_string(value.as_int());
        std::string name = narrow(ot_get_class_name(session_, nullptr, value.type));
        return value.is_null() ? "null " + name : name + " " + content(value);
    }

    template <typename T>
    static std::string text(const T& number) {
        char text[64];
        if constexpr (std::is_same_v<T, shr_dec>) {
            char16_t digits[shr_dec_text_size];
            shr_dec_to_string(digits, &number);
            return narrow(digits);
        } else if constexpr (std::floating_point<T>) {
            // As many digits as the type holds reliably. A float of 1.1 prints as "1.1", where
            // nine digits would show 1.10000002.
            std::snprintf(text, sizeof text, std::is_same_v<T, float> ? "%.7g" : "%.15g", number);
            return text;
        } else {
            return std::to_string(number);
        }
    }

    // Each byte becomes one character, so the text must be ASCII. The way back, narrow(), writes
    // UTF-8.
    static std::u16string wide(std::string_view text) { return {text.begin(), text.end()}; }
    static std::string narrow(std::u16string_view text) { return win::to_utf8(text); }

  private:
    template <typename T>
    static T number(std::string_view text) {
        // Floating types are parsed directly. All others are read as a decimal first and then
        // converted, so one parser serves integers and decimals alike.
        if constexpr (std::is_same_v<T, float>) return std::stof(std::string(text));
        if constexpr (std::is_same_v<T, double>) return std::stod(std::string(text));
        shr_dec decimal;
        EXPECT_TRUE(shr_dec_from_string(&decimal, wide(text).c_str())) << text;
        return numbers::convert<T>(decimal);
    }

    // Serves the types that are not numbers. The heap flag set first holds for strings, blobs and
    // times; the last two cases replace the whole record, flags included.
    void make_other(value_record& value, std::string_view text) {
        value.flags = value_word::heap;
        switch (value.type) {
            case type_string: value.set_pointer(ob_dup_string(session_, wide(text).c_str())); break;
            case type_blob: {
                // The length is that of the text without a terminating zero: "blob bytes" makes a
                // blob of 5 bytes.
                ob_blob* blob = ob_alloc_blob(session_, static_cast<std::uint32_t>(text.size()));
                std::memcpy(blob->data, text.data(), text.size());
                value.set_pointer(blob);
                break;
            }
            case type_date:
            case type_time:
            case type_datetime: {
                shr_datetime time{};
                // The kind tells the parser whether to expect a date, a time or both.
                EXPECT_EQ(shr_datetime_parse(&time, wide(text).c_str(), kind(value.type)), 0) << text;
                value.set_pointer(ob_dup_time(session_, &time));
                break;
            }
            // Any text other than "true" makes false.
            case type_boolean: value = {text == "true", value_word::inline16, type_boolean}; break;
            // Takes only the first character, so the text must have one after the blank.
            default: value = {static_cast<std::uint64_t>(text[0]), value_word::inline16, value.type}; break;
        }
    }

    std::string content(const value_record& value) {
        if (ot_type_attr(value.type) == 1)
            return numbers::visit(value.type,
                                  [&](auto type) { return text(numbers::get<type>(session_, value)); });
        switch (value.type) {
            case type_string: return narrow(value.pointer<char16_t>());
            case type_blob: {
                auto* blob = value.pointer<ob_blob>();
                // Built from pointer and length, since a blob may contain zero bytes and has no
                // terminator.
                return {reinterpret_cast<const char*>(blob->data), blob->length};
            }
            case type_date:
            case type_time:
            case type_datetime: {
                char16_t text[shr_datetime_text_size];
                shr_datetime_format(text, value.pointer<shr_datetime>(), kind(value.type));
                return narrow(text);
            }
            case type_boolean: return value.as_uint() ? "true" : "false";
            default: return narrow(std::u16string(1, value.as_uint()));
        }
    }

    // Whatever is neither date nor time counts as datetime. Callers pass only these three types.
    static int kind(std::uint16_t type) {
        return type == type_date ? shr_kind_date : type == type_time ? shr_kind_time : shr_kind_datetime;
    }

    COB_THIS* session_;
};

// The order of the bases matters: the session must exist before value_texts is given its pointer.
class test_values : public test_session, public value_texts {
  public:
    test_values() : value_texts(static_cast<COB_THIS*>(*this)) {}

    // Counts the values in the heap that were made since the start.
    std::size_t live() const {
        return shr_subpool_stats((*this)->heap, (*this)->value_subpool).live_blocks - at_start_;
    }

  private:
    // Initialized after both bases, so values that the session made while it started are not
    // counted.
    std::size_t at_start_ = shr_subpool_stats((*this)->heap, (*this)->value_subpool).live_blocks;
};
