#include "nativevalues.h"

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "shr/ansi.h"
#include "values/convert.h"
#include "values/lastingtexts.h"
#include "win/guard.h"

namespace engine {

namespace {

bool user_wants_replacement() {
    const char* setting = std::getenv("OV_REPLACE_ERRCHAR");
    return setting && (*setting == 't' || *setting == 'T');
}

std::u16string_view text_of(COB_THIS* session, const value_record& value) {
    const auto* text =
        value.is_null() ? nullptr : static_cast<const char16_t*>(ot_get_valptr(session, &value));
    return text ? text : u"";
}

}  // namespace

unsigned native_values::size_of(std::uint16_t type) const {
    switch (type) {
        case type_byte: return 1;
        case type_char: return is_unicode_ ? 2 : 1;
        case type_int:
        case type_uint:
        case type_boolean: return 2;
        case type_long:
        case type_ulong:
        case type_real: return 4;
        case type_longptr:
        case type_longlong:
        case type_double:
        case type_decimal: return 8;
        default: return has_data(type) ? sizeof(void*) : 0;
    }
}

bool native_values::has_data(std::uint16_t type) {
    return type == type_string || (type >= type_blob && type <= type_datetime);
}

std::uint64_t native_values::word_of(const value_record& value, std::uint16_t type) {
    if (value.is_null()) return 0;
    if (has_data(type)) return address_of(value);
    if (type == type_boolean) return static_cast<std::uint64_t>(value.as_int());
    if (type == type_char) {
        const char16_t unit = ot_get_char_value(session_, &value);
        return is_unicode_ ? unit : static_cast<std::uint64_t>(shr::to_ansi_replacing({&unit, 1})[0]);
    }
    return numbers::visit(type == type_decimal ? std::uint16_t{type_double} : type, [&](auto as) {
        const auto number = numbers::read_as<as>(session_, value);
        std::uint64_t word = 0;
        if constexpr (std::is_integral_v<decltype(number)>)
            word = static_cast<std::uint64_t>(number);
        else if constexpr (std::is_floating_point_v<decltype(number)>)
            std::memcpy(&word, &number, sizeof number);
        return word;
    });
}

std::uint64_t native_values::address_of(const value_record& value) {
    if (value.type == type_string && !is_unicode_) return word_at(ansi_copy(text_of(session_, value)));
    void* data = ot_get_valptr(session_, &value);
    return word_at(data && value.type == type_blob ? static_cast<ob_blob*>(data)->data : data);
}

void native_values::make_writable(value_record& value) {
    if (value.is_null() || !has_data(value.type)) return;
    if (value.kind() == storage_kind::constant || value.reference_mode() == value_flag::read_only)
        ot_duplicate_any(session_, &value);
    if (!value.bits) ot_init_field_value(session_, &value, nullptr, session_->value_subpool);
    if (value.type != type_string || !value.bits) return;
    if (values::is_lasting(value.pointer<char16_t>()))
        value.set_pointer(ob_dup_string(session_, value.pointer<char16_t>()));
    if (value.bits) values::forget_length(value.pointer<char16_t>());
}

// The buffer has one byte more than the function may fill. This byte stays 0, and ends the text.
void* native_values::ansi_copy(std::u16string_view text) {
    const std::string bytes = shr::to_ansi_replacing(text);
    std::byte* copy = buffer(std::max(bytes.size() + 1, (text.size() + 1) * sizeof(char16_t)) + 1);
    return std::memcpy(copy, bytes.data(), bytes.size());
}

std::byte* native_values::buffer(std::size_t size) { return buffers_.emplace_front(size).data(); }

void native_values::make_plain(expr_stack_slot& slot, std::uint16_t type, std::uint64_t word) const {
    const bool is_number = numbers::visit(type, [&](auto as) {
        std::conditional_t<as == type_decimal, double, numbers::number<as>> number;
        std::memcpy(&number, &word, sizeof number);
        numbers::put<as>(slot, numbers::convert<numbers::number<as>>(number));
        return true;
    });
    if (is_number) return;
    slot.value = {static_cast<std::uint16_t>(word), value_word::inline16, type};
    if (type == type_boolean) slot.value.bits = slot.value.bits != 0;
    if (type == type_char && !is_unicode_) {
        std::string_view bytes(reinterpret_cast<const char*>(&word), sizeof word);
        slot.value.bits = shr::take_as_unicode(bytes)[0];
    }
}

void native_values::store_plain(value_record& target, std::uint64_t word) const {
    expr_stack_slot plain{};
    make_plain(plain, target.type, word);
    if (values::is_number_in_cell(target)) {
        numbers::visit(target.type, [&](auto type) {
            values::store_as_declared<type>(session_, &target, numbers::get<type>(session_, plain.value),
                                            false);
            return 0;
        });
    } else {
        target.bits = plain.value.bits;
        values::put_null(&target, false);
    }
}

template <typename Unit>
std::basic_string_view<Unit> native_values::units_at(std::uint64_t address) {
    std::basic_string_view<Unit> units;
    if (address && win::guard([&] { units = reinterpret_cast<const Unit*>(address); }))
        met_bad_address_ = true;
    return units;
}

bool native_values::read(void* copy, std::uint64_t address, std::size_t size) {
    const bool is_bad =
        win::guard([&] { std::memcpy(copy, reinterpret_cast<void*>(address), size); }).has_value();
    met_bad_address_ |= is_bad;
    return !is_bad;
}

std::u16string native_values::text_at(std::uint64_t address, bool replaces_bad_bytes) {
    if (is_unicode_) return std::u16string(units_at<char16_t>(address));
    const std::string_view bytes = units_at<char>(address);
    if (std::optional<std::u16string> text = shr::from_ansi(bytes)) return std::move(*text);
    return replaces_bad_bytes ? shr::from_ansi_replacing(bytes) : u"";
}

void native_values::take_text(value_record& target, std::uint64_t address) {
    if (!address) return new_texts_.push_back({&target, std::nullopt});
    // If the function has changed nothing, the string keeps characters that the code page lacks.
    if (!is_unicode_ && !target.is_null() &&
        units_at<char>(address) == shr::to_ansi_replacing(text_of(session_, target)))
        return;
    new_texts_.push_back({&target, text_at(address, !is_unicode_ && user_wants_replacement())});
}

void native_values::finish() {
    for (const auto& [target, text] : new_texts_) {
        char16_t* cell = text ? ob_dup_string(session_, text->c_str()) : nullptr;
        if (text && !cell)
            rt_error(session_, error::out_of_memory);
        else
            values::store_cell(session_, target, cell, !cell);
    }
    new_texts_.clear();
}

void native_values::put_chars(ob_array& chars, std::span<std::byte> bytes) {
    std::u16string units;
    for (std::uint32_t i = 0; i < chars.size(); ++i) {
        const value_record* item = array_item(&chars, i);
        units += item->is_null() ? u'\0' : item->as_uint();
    }
    for (std::u16string_view left = units; !left.empty();) {
        const std::string character = shr::take_as_ansi(left);
        if (character.size() > bytes.size()) return;
        std::memcpy(bytes.data(), character.data(), character.size());
        bytes = bytes.subspan(character.size());
    }
}

void native_values::get_chars(ob_array& chars, std::span<const std::byte> bytes) {
    const std::u16string units =
        shr::from_ansi_replacing({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    for (std::uint32_t i = 0; i < chars.size(); ++i) {
        value_record* item = array_item(&chars, i);
        item->bits = i < units.size() ? units[i] : 0;
        values::put_null(item, false);
    }
}

}  // namespace engine
