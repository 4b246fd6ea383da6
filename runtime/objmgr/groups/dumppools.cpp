// Constant pools in dumps. A pool lists where its items lie, but for texts, which fill the room between them.
#include "dumpoutput.h"
#include "objmgr/arrays.h"
#include "shr/datetime.h"
#include "shr/decimal.h"
#include "shr/format.h"

namespace objmgr {

namespace {

struct item_kind {
    const char* name;
    std::uint32_t size;
};
constexpr item_kind item_kinds[] = {
#define POOL_ITEM(name, alignment, size, told) {told, size},
#include "objmgr/poolitems.def"
#undef POOL_ITEM
};

template <typename T>
T value_at(const ob_conpool& pool, std::uint32_t offset) {
    T value{};
    if (pool.holds(offset, sizeof value)) std::memcpy(&value, pool.item(offset), sizeof value);
    return value;
}

std::uint32_t size_of(const ob_conpool& pool, std::uint16_t kind, std::uint32_t offset) {
    if (kind == conpool_array) {
        const ob_array_constant* array = pool.array(offset);
        return array ? static_cast<std::uint32_t>(array->size()) : 0;
    }
    if (kind != conpool_array_bounds) return item_kinds[kind].size;
    const auto dimensions = value_at<ob_arraydef>(pool, offset).dimensions();
    return static_cast<std::uint32_t>(offsetof(ob_arraydef, bounds) + dimensions * sizeof(ob_array_bound));
}

void dump_item(const dump_output& output, const ob_conpool& pool, const ob_conpool* names, std::uint16_t kind,
               std::uint32_t offset, std::uint32_t size) {
    switch (kind) {
        case conpool_value16:
        case conpool_throws:
            return output.write("offset: %d value: %d\n", offset,
                                std::int32_t{value_at<std::int16_t>(pool, offset)});
        case conpool_value32:
            return output.write("offset: %d value: %ld\n", offset, value_at<std::int32_t>(pool, offset));
        case conpool_real:
            return output.write("offset: %d value: %f\n", offset, double{value_at<float>(pool, offset)});
        case conpool_double:
            return output.write("offset: %d value: %f\n", offset, value_at<double>(pool, offset));
        case conpool_value64:
            return output.write("offset: %d value: %lld\n", offset,
                                static_cast<long long>(value_at<std::int64_t>(pool, offset)));
        case conpool_decimal: {
            const auto number = value_at<shr_dec>(pool, offset);
            char16_t text[shr_dec_text_size] = {};
            shr_dec_to_string(text, &number);
            return output.write("offset: %d, size: %d, value: %s\n", offset, size, text);
        }
        case conpool_moment: {
            const auto time = value_at<shr_datetime>(pool, offset);
            return output.write("offset: %d, size: %d, time: %d-%d-%d-%d-%d-%d\n", offset, size,
                                time.year + 1900, int{time.month}, int{time.day}, int{time.hour},
                                int{time.minute}, int{time.second});
        }
        case conpool_argument: {
            const auto argument = value_at<ob_prototype_argument>(pool, offset);
            const bool is_named = names && argument.name != no_offset && names->holds_text(argument.name);
            return output.write("offset: %d, size: %d%S%s%S\n", offset, size, is_named ? ", name: " : "",
                                is_named ? names->text(argument.name) : u"",
                                argument.is_array() ? ", is an array" : "");
        }
        case conpool_array_bounds:
            return output.write("offset: %d, size: %d, no. of dimensions: %d\n", offset, size,
                                std::uint32_t{value_at<ob_arraydef>(pool, offset).dimensions()});
        default:
            if (size) output.write("offset: %d, size: %d\n", offset, size);
    }
}

void dump_texts(const dump_output& output, const ob_conpool& pool, std::uint32_t from, std::uint32_t end) {
    std::vector<std::uint32_t> places;
    for (std::uint32_t at = from + from % 2; at < end;) {
        places.push_back(at);
        at += static_cast<std::uint32_t>((std::u16string_view(pool.text(at)).size() + 1) * sizeof(char16_t));
    }
    if (places.empty()) return;
    output.write("-- %S, %d items --\n", item_kinds[conpool_text].name,
                 static_cast<std::uint32_t>(places.size()));
    for (const std::uint32_t at : places) output.write("offset: %d value: %s\n", at, pool.text(at));
}

void dump_bytes(const dump_output& output, const ob_conpool& pool) {
    constexpr std::uint32_t columns = 8;
    for (std::uint32_t at = 0; at < pool.used; at += columns) {
        std::u16string bytes, units;
        for (std::uint32_t i = 0; i < columns; ++i) {
            const char* end = i + 1 == columns ? "\t" : " ";
            if (at + i >= pool.used) {
                bytes += shr::format("  %S", end);
                continue;
            }
            const auto byte = static_cast<std::uint8_t>(pool.data[at + i]);
            bytes += shr::format("%02x%S", std::uint32_t{byte}, end);
            const bool is_shown = byte != 0 && byte != '\t' && byte != '\n' && byte != '\r';
            units += {is_shown ? static_cast<char16_t>(byte) : u'.', u' '};
        }
        output.write("%s\n", (bytes + units).c_str());
    }
}

}  // namespace

void dump_pool(const dump_output& output, const char* title, const ob_conpool* pool,
               const ob_conpool* names) {
    output.title(title);
    if (!pool) return;
    std::vector<ob_conpool_mapping> items;
    if (pool->mapping)
        items.assign(pool->mapping, pool->mapping + pool->mapping_used / sizeof(ob_conpool_mapping));
    std::ranges::stable_sort(items, {}, &ob_conpool_mapping::offset);
    std::uint32_t reached = 0;
    for (const ob_conpool_mapping& each : items) {
        if (each.kind >= std::size(item_kinds) || each.offset < reached || each.offset > pool->used) continue;
        dump_texts(output, *pool, reached, each.offset);
        output.write("-- %S, %d items --\n", item_kinds[each.kind].name, std::uint32_t{each.count});
        reached = each.offset;
        for (std::uint32_t i = 0; i < each.count && reached < pool->used; ++i) {
            const std::uint32_t size = size_of(*pool, each.kind, reached);
            dump_item(output, *pool, names, each.kind, reached, size);
            reached += size;
        }
    }
    dump_texts(output, *pool, reached, pool->used);
    dump_bytes(output, *pool);
}

}  // namespace objmgr
