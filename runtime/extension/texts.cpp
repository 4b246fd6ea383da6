// Texts, blobs, dates, times and decimals that extensions make. They belong to the innermost frame, but for
// the texts that are made of dates and decimals: the extension releases these.
#include "extensionsession.h"
#include "shr/datetime.h"
#include "shr/decimal.h"

using namespace extension;

namespace {

constexpr int microseconds = 1'000'000;

// Gives the frame a heap cell to own and hands back the cell itself, not its record, so dates and
// decimals reach the extension as plain pointers it can write through. Null comes back when the
// cell was not allocated or when the session makes no record for it.
template <typename Cell>
Cell* own_cell(COV_Session& session, OVType type, Cell* cell) {
    if (!cell) return nullptr;
    return session.own({reinterpret_cast<std::uint64_t>(cell), value_word::heap, type}) ? cell : nullptr;
}

// The same for texts and blobs, but here the record goes out. SetString and SetBlob need it,
// because they write a new cell through the same handle.
value_record* own_handle(COV_Session& session, OVType type, void* cell) {
    return cell ? session.own({reinterpret_cast<std::uint64_t>(cell), value_word::heap, type}) : nullptr;
}

void* cell_of(COB_THIS* session, value_record* handle, OVType type) {
    return handle ? place(session, handle, no_index).cell(type) : nullptr;
}

// Null bytes are accepted with length 0, which makes an empty blob; null bytes with length 5 make
// nothing. The caller must see to the result: NewBlob passes it to own_handle, SetBlob frees it
// again.
ob_blob* make_blob(COB_THIS* session, const void* bytes, std::uint32_t length) {
    ob_blob* made = bytes || !length ? ob_alloc_blob(session, length) : nullptr;
    if (made && length) std::memcpy(made->data, bytes, length);
    return made;
}

// The day is 1 for dates and 0 for pure times, so a new time starts at year 1900, month 1, day 0,
// at midnight. Those are also the defaults of day_parts, so SetTime keeps the same date part.
shr_datetime* new_moment(COV_Session& session, OVType type, int day) {
    shr_datetime* made = ob_alloc_time(session.session);
    if (made) shr_datetime_set(made, 1900, 1, day, 0, 0, 0, 0);
    return own_cell(session, type, made);
}

struct day_parts {
    int year = 1900, month = 1, day = 0;
};
// The defaults are midnight, which is what SetDate stores beside its date.
struct time_parts {
    int hour = 0, minute = 0;
    double second = 0;
};

// Leaves the target as it is when the parts are no date or time.
OVStatus set_moment(shr_datetime* target, const day_parts& day, const time_parts& time) {
    if (!target) return ov_null_argument;
    shr_datetime made;
    // Written as a negated range so that NaN fails too, since comparisons with NaN are false. 59.5
    // passes and 60 does not.
    if (!(time.second >= 0 && time.second < 60)) return ov_wrong_type;
    // Rounding may reach a full minute: 59.9999999 seconds give 60,000,000 microseconds, which
    // would be second 60. The limit holds this at 59,999,999, which splits into second 59 and
    // microsecond 999,999. A plain 12.5 gives 12,500,000, so 12 and 500,000.
    const int all = static_cast<int>(std::min(std::round(time.second * microseconds), 60e6 - 1));
    if (!shr_datetime_set(&made, day.year, day.month, day.day, time.hour, time.minute, all / microseconds,
                          all % microseconds))
        return ov_wrong_type;
    *target = made;
    return ov_ok;
}

// The way back from set_moment: second 59 and microsecond 250,000 give 59.25.
double seconds_of(const shr_datetime& moment) {
    return moment.second + static_cast<double>(moment.microsecond) / microseconds;
}

// The text is formatted on the stack, so it must be duplicated before it can leave. A null moment
// gives a null text.
const char16_t* written(COB_THIS* session, const shr_datetime* moment, int kind) {
    char16_t text[shr_datetime_text_size];
    if (!moment) return nullptr;
    shr_datetime_format(text, moment, kind);
    return ob_dup_string(session, text);
}

}  // namespace

OVString COV_Session::NewString(text value) {
    return value ? own_handle(*this, ov_string, ob_dup_string(session, value)) : nullptr;
}
OVStatus COV_Session::SetString(OVString string, text value) {
    return string ? place(session, string, no_index).set_cell(ov_string, value) : OVStatus{ov_null_argument};
}
// Counts UTF-16 units up to the closing zero, not characters: a letter and a surrogate pair make
// 3. A null handle or one without a text gives 0.
std::uint32_t COV_Session::GetStringLength(OVString string) {
    const text held = GetString(string);
    return held ? static_cast<std::uint32_t>(std::u16string_view(held).size()) : 0;
}
COV_Session::text COV_Session::GetString(OVString string) {
    return static_cast<text>(cell_of(session, string, ov_string));
}
// GetString passes on the pointer it finds and duplicates nothing here, so there is no block to
// free, unlike with the texts of dates and decimals.
void COV_Session::ReleaseString(text) {}

OVBlob COV_Session::NewBlob(const void* bytes, std::uint32_t length) {
    return own_handle(*this, ov_blob, make_blob(session, bytes, length));
}
OVStatus COV_Session::SetBlob(OVBlob blob, const void* bytes, std::uint32_t length) {
    // With the arguments checked first, a null from make_blob below can mean nothing but a failed
    // allocation.
    if (!blob || (!bytes && length)) return ov_null_argument;
    ob_blob* made = make_blob(session, bytes, length);
    if (!made) return ov_no_memory;
    const OVStatus status = place(session, blob, no_index).set_cell(ov_blob, made);
    // Freed whatever the status, so that a failed set_cell leaves no blob behind. The place must
    // not go on using this pointer.
    ob_free_value(session, made);
    return status;
}
// An empty blob and a missing one both give 0; GetBlob gives null for the missing one.
std::uint32_t COV_Session::GetBlobLength(OVBlob blob) {
    const auto* held = static_cast<const ob_blob*>(cell_of(session, blob, ov_blob));
    return held ? held->length : 0;
}
void* COV_Session::GetBlob(OVBlob blob) {
    auto* held = static_cast<ob_blob*>(cell_of(session, blob, ov_blob));
    return held ? held->data : nullptr;
}

OVDateTime COV_Session::NewDate() { return new_moment(*this, ov_date, 1); }
OVDateTime COV_Session::NewTime() { return new_moment(*this, ov_time, 0); }
OVDateTime COV_Session::NewDateTime() { return new_moment(*this, ov_datetime, 1); }

OVStatus COV_Session::SetDate(OVDateTime target, std::uint16_t year, std::uint8_t month, std::uint8_t day) {
    return set_moment(target, {year, month, day}, {});
}
// Replaces the whole moment, date part included. SetDate followed by SetTime on one target
// therefore loses the date; SetDateTime sets both together.
OVStatus COV_Session::SetTime(OVDateTime target, std::uint8_t hour, std::uint8_t minute, double second) {
    return set_moment(target, {}, {hour, minute, second});
}
OVStatus COV_Session::SetDateTime(OVDateTime target, std::uint16_t year, std::uint8_t month, std::uint8_t day,
                                  std::uint8_t hour, std::uint8_t minute, double second) {
    return set_moment(target, {year, month, day}, {hour, minute, second});
}
OVStatus COV_Session::CopyDateTime(OVDateTime target, OVDateTime source) {
    if (!target || !source) return ov_null_argument;
    *target = *source;
    return ov_ok;
}

// Years are stored from 1900 and months from 0, so a stored 124 and 1 come out as 2024 and 2.
// Nothing is written unless all pointers are given.
OVStatus COV_Session::SplitDate(OVDateTime source, std::uint16_t* year, std::uint16_t* month,
                                std::uint16_t* day) {
    if (!source || !year || !month || !day) return ov_null_argument;
    *year = static_cast<std::uint16_t>(source->year + 1900);
    *month = static_cast<std::uint16_t>(source->month + 1);
    *day = source->day;
    return ov_ok;
}
OVStatus COV_Session::SplitTime(OVDateTime source, std::uint16_t* hour, std::uint16_t* minute,
                                double* second) {
    if (!source || !hour || !minute || !second) return ov_null_argument;
    *hour = source->hour;
    *minute = source->minute;
    *second = seconds_of(*source);
    return ov_ok;
}
OVStatus COV_Session::SplitDateTime(OVDateTime source, std::uint16_t* year, std::uint16_t* month,
                                    std::uint16_t* day, std::uint16_t* hour, std::uint16_t* minute,
                                    double* second) {
    // The date parts are already written when a null pointer for a time part makes SplitTime fail.
    const OVStatus status = SplitDate(source, year, month, day);
    return status == ov_ok ? SplitTime(source, hour, minute, second) : status;
}

COV_Session::text COV_Session::GetDateString(OVDateTime source) {
    return written(session, source, shr_kind_date);
}
COV_Session::text COV_Session::GetTimeString(OVDateTime source) {
    return written(session, source, shr_kind_time);
}
COV_Session::text COV_Session::GetDateTimeString(OVDateTime source) {
    return written(session, source, shr_kind_datetime);
}

// Starts as the number 0, so the cell holds a valid decimal before the first SetDecimal.
OVDecimal COV_Session::NewDecimal() {
    shr_dec* made = ob_alloc_dec(session);
    if (made) shr_dec_from_string(made, u"0");
    return own_cell(*this, ov_decimal, made);
}
OVStatus COV_Session::SetDecimal(OVDecimal decimal, text value) {
    if (!decimal || !value) return ov_null_argument;
    // Parsed into a local first, so a text that is no number leaves the old decimal as it was.
    shr_dec made;
    if (!shr_dec_from_string(&made, value)) return ov_wrong_type;
    *decimal = made;
    return ov_ok;
}
COV_Session::text COV_Session::GetDecimalString(OVDecimal decimal) {
    char16_t text[shr_dec_text_size];
    if (!decimal) return nullptr;
    shr_dec_to_string(text, decimal);
    return ob_dup_string(session, text);
}

// All these texts are blocks of the session's heap.
void COV_Session::ReleaseDateString(text string) { FreeSessionMemory(const_cast<char16_t*>(string)); }
void COV_Session::ReleaseTimeString(text string) { FreeSessionMemory(const_cast<char16_t*>(string)); }
void COV_Session::ReleaseDateTimeString(text string) { FreeSessionMemory(const_cast<char16_t*>(string)); }
void COV_Session::ReleaseDecimalString(text string) { FreeSessionMemory(const_cast<char16_t*>(string)); }

// Leaves the handle null, also for a frame that owns it.
OVStatus COV_Session::FreeStringHandleText(OVString string) { return FreeHandleData(string); }
// A null handle counts as already freed and answers ov_ok, whereas SetString reports it as an
// error. The type of the value is not looked at here, so texts and other values take the same way.
OVStatus COV_Session::FreeHandleData(value_record* handle) {
    return handle ? place(session, handle, no_index).set_null() : OVStatus{ov_ok};
}
// The releases of date, time and decimal texts end here and drop the status, which is ov_ok in all
// cases.
OVStatus COV_Session::FreeSessionMemory(void* block) {
    ob_free_memory(session, block);
    return ov_ok;
}
OVStatus COV_Session::FreeSessionMemory2(void* block) { return FreeSessionMemory(block); }
OVStatus COV_Session::FreeSessionMemory3(void* block) { return FreeSessionMemory(block); }
