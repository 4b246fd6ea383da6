// Measuring, writing and reading a block all use the class `layout`, so they can't disagree.
#include "nativeblocks.h"

#include "objmgr/objects.h"
#include "systemtypes/base.h"
#include "values/convert.h"
#include "values/fixedblobs.h"

namespace engine {

namespace {

std::uint16_t declared_type(const value_record& value) {
    return value.flags & value_flag::takes_any ? std::uint16_t{type_any} : value.type;
}

std::span<value_record> fields_of(const value_record& structure) {
    auto* object = structure.pointer<OB_OBJECT_WITH_FIELDS>();
    return {object->fields, object->field_count};
}

// Calls visit(value, offset, size) for everything simple, and for an ANSI array of chars as a whole.
template <typename Visit>
class layout {
  public:
    layout(const native_values& native, bool is_packed, Visit visit)
        : native_(native), is_packed_(is_packed), visit_(visit) {}

    // Returns the size; nothing when a structure has no instance.
    std::optional<std::size_t> walk(value_record& value) {
        if (value.is_array() ? walk_array(value) : walk_structure(value)) return offset_;
        return std::nullopt;
    }

  private:
    bool walk_member(value_record& value) {
        if (declared_type(value) == type_any) return true;
        if (value.is_array()) return walk_array(value);
        if (is_structure(value)) return walk_structure(value);
        align(value);
        place(value,
              values::has_fixed_length(value) ? values::length_of(value) : native_.size_of(value.type));
        return true;
    }

    bool walk_structure(value_record& structure) {
        if (!structure.bits) return false;
        align(structure);
        for (value_record& field : fields_of(structure))
            if (!walk_member(field)) return false;
        align(structure);
        return true;
    }

    bool walk_array(value_record& value) {
        auto* array = value.pointer<ob_array>();
        if (!array || array->item_type == type_any) return true;
        align(value);
        if (array->item_type == type_char && !native_.is_unicode()) {
            place(value, array->size());
            return true;
        }
        for (std::uint32_t i = 0; i < array->size(); ++i) {
            value_record& item = *array_item(array, i);
            bool is_missing = holds_object(item) && !item.bits;
            if (!is_missing && !walk_member(item)) return false;
        }
        return true;
    }

    void place(value_record& value, std::size_t size) {
        if (size) visit_(value, offset_, size);
        offset_ += size;
    }

    void align(const value_record& value) {
        if (is_packed_) return;
        const std::size_t step = alignment_of(value);
        offset_ = (offset_ + step - 1) & ~(step - 1);
    }

    std::size_t alignment_of(const value_record& value) const {
        std::size_t largest = 1;
        if (value.is_array()) {
            auto* array = value.pointer<ob_array>();
            if (!array || array->item_type == type_any) return 1;
            // All structures of an array are alike.
            for (std::uint32_t i = 0; is_class_type(array->item_type) && i < array->size(); ++i)
                if (array_item(array, i)->bits) return alignment_of(*array_item(array, i));
        } else if (value.bits && is_structure(value)) {
            for (const value_record& field : fields_of(value))
                if (declared_type(field) != type_any) largest = std::max(largest, alignment_of(field));
        }
        return values::has_fixed_length(value) ? 1
                                               : std::max<std::size_t>(largest, native_.size_of(value.type));
    }

    const native_values& native_;
    bool is_packed_;
    Visit visit_;
    std::size_t offset_ = 0;
};

std::uint64_t word_in(std::span<const std::byte> bytes) {
    std::uint64_t word = 0;
    std::memcpy(&word, bytes.data(), bytes.size());
    return word;
}

void ot_extcall_put_field(native_values& native, value_record& value, std::span<std::byte> bytes) {
    if (value.is_array()) return native.put_chars(*value.pointer<ob_array>(), bytes);
    if (values::has_fixed_length(value)) {
        if (!value.is_null()) std::memcpy(bytes.data(), value.pointer<ob_blob>()->data, bytes.size());
        return;
    }
    native.make_writable(value);
    const std::uint64_t word = native.word_of(value, value.type);
    std::memcpy(bytes.data(), &word, bytes.size());
}

// Reads a value back. A number stays if it is neither changed nor null: a decimal has more digits than the
// double in the block.
void ot_extcall_get_field(native_values& native, value_record& value, std::span<const std::byte> bytes,
                          const std::byte* sent) {
    const bool is_changed = std::memcmp(bytes.data(), sent, bytes.size()) != 0;
    if (value.is_array()) {
        if (is_changed) native.get_chars(*value.pointer<ob_array>(), bytes);
    } else if (values::has_fixed_length(value)) {
        if (value.is_null())
            ot_init_field_value(native.session(), &value, nullptr, native.session()->value_subpool);
        if (!value.is_null()) std::memcpy(value.pointer<ob_blob>()->data, bytes.data(), bytes.size());
    } else if (value.type == type_string) {
        if (is_changed || !native.is_unicode()) native.take_text(value, word_in(bytes));
    } else if (!native.has_data(value.type) && (is_changed || value.is_null())) {
        native.store_plain(value, word_in(bytes));
    }
}

}  // namespace

bool is_structure(const value_record& value) {
    if (!holds_object(value)) return false;
    const auto* object = value.pointer<OB_OBJECT>();
    if (!object) return value.flags & value_flag::autoinstantiated;
    return object->runtime_class && object->runtime_class->descends_from(system_type::structure::id);
}

std::optional<native_block> put_block(native_values& native, value_record& value, bool is_packed,
                                      bool is_read_back) {
    const std::optional<std::size_t> size =
        layout(native, is_packed, [](value_record&, std::size_t, std::size_t) {}).walk(value);
    if (!size) return std::nullopt;
    // Even an empty array has an address.
    native_block block{{native.buffer(*size + 1), *size}};
    layout(native, is_packed, [&](value_record& member, std::size_t offset, std::size_t length) {
        ot_extcall_put_field(native, member, block.bytes.subspan(offset, length));
    }).walk(value);
    if (is_read_back)
        block.sent =
            static_cast<std::byte*>(std::memcpy(native.buffer(*size + 1), block.bytes.data(), *size));
    return block;
}

// Scripts that the function has called may have made an array longer than the block.
void get_block(native_values& native, value_record& value, bool is_packed, const native_block& block) {
    layout(native, is_packed, [&](value_record& member, std::size_t offset, std::size_t length) {
        if (offset + length <= block.bytes.size())
            ot_extcall_get_field(native, member, block.bytes.subspan(offset, length), block.sent + offset);
    }).walk(value);
}

}  // namespace engine
