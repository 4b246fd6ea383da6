// Any bytes as a message, and as what an IMAP server says. The first byte tells which, and what is wanted.
#include "shr/mail/imapanswer.h"
#include "shr/mail/message.h"

namespace {

using namespace shr::mail;

void read_as_message(std::string_view bytes, part wanted) {
    file_folder files;
    message found;
    if (read_message(bytes, wanted, files, found) != status::success) return;
    for (const attachment& each : found.files)
        if (each.path.find(u"/../") != each.path.npos) std::abort();
    // What was read can be saved again.
    std::string saved;
    if (write_message(found, purpose::saving, {}, {bytes, {wanted}}, saved) != status::success) std::abort();
}

// The answers are the same, in whatever pieces their bytes arrive.
void read_as_answers(std::string_view bytes) {
    answer_reader whole, pieces;
    whole.add(bytes);
    std::vector<std::string> answers;
    while (auto answer = whole.next()) answers.push_back(std::move(*answer));
    std::size_t count = 0;
    for (const char each : bytes) {
        pieces.add({&each, 1});
        while (const auto answer = pieces.next())
            if (count == answers.size() || *answer != answers[count++]) std::abort();
    }
    if (count != answers.size() && !whole.is_broken()) std::abort();
    std::vector<std::uint32_t> numbers;
    for (const std::string& each : answers) {
        add_search(each, numbers);
        static_cast<void>(code_values(each, "APPENDUID"));
        if (const auto found = read_fetch(each))
            static_cast<void>(found->has("\\Seen") || moment_of(found->date));
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (!size) return 0;
    const std::string_view bytes(reinterpret_cast<const char*>(data) + 1, size - 1);
    if (data[0] % 5 == 4)
        read_as_answers(bytes);
    else
        read_as_message(bytes, static_cast<part>(data[0] % 5));
    return 0;
}
