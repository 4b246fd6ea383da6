#include "records.h"

#include <algorithm>
#include <cstring>

namespace distrib {

// Memory is allocated as the bytes arrive, since the size that the other end announces may be wrong.
static constexpr std::size_t part = 256 * 1024, most_reserved = 64 * 1024 * 1024;

std::span<char> record_reader::room() {
    if (head_) {
        // Keeps room for as many bytes as have arrived, within limits. Otherwise there would be small reads
        // between the large ones.
        const std::size_t wanted = std::clamp(filled_, buffer_.size(), part);
        if (filled_ >= part) message_.reserve(std::min<std::size_t>(head_->size, most_reserved));
        if (message_.size() - filled_ < wanted)
            message_.resize(std::min<std::size_t>(head_->size, filled_ + 2 * wanted));
        return std::span(message_).subspan(filled_);
    }
    // Moves the rest, which is less than a record, to the front.
    std::memmove(buffer_.data(), buffer_.data() + start_, end_ - start_);
    end_ -= std::exchange(start_, 0);
    return std::span(buffer_).subspan(end_);
}

void record_reader::add(std::size_t count) { (head_ ? filled_ : end_) += count; }

bool record_reader::begin_message(std::uint32_t largest) {
    if (end_ - start_ < sizeof(record)) return false;
    std::memcpy(&head_.emplace(), buffer_.data() + start_, sizeof(record));
    start_ += sizeof(record);
    is_broken_ = head_->size && (head_->has_message != 1 || head_->size > largest);
    if (is_broken_) return false;
    const std::size_t count = std::min<std::size_t>(head_->size, end_ - start_);
    message_.assign(buffer_.data() + start_, count);
    filled_ = count;
    start_ += count;
    return true;
}

std::optional<record_reader::arrived> record_reader::next(std::uint32_t largest) {
    if (is_broken_ || (!head_ && !begin_message(largest)) || filled_ < head_->size) return {};
    arrived found{*head_, std::move(message_)};
    head_.reset();
    message_ = {};
    return found;
}

}  // namespace distrib
