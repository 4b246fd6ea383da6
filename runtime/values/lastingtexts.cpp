/*
 * Keeps one shared copy of each text that is asked for, until the run's store is closed. The
 * copies lie in a subpool of their own, and a set of views finds them again, so equal texts give
 * the same pointer. The store must be opened before any lookup, and closing it ends all its texts
 * at once.
 */
#include "values/lastingtexts.h"

#include <new>

namespace values {

bool open_lasting_texts(COB_THIS* session) {
    session->run->lasting_texts = new (std::nothrow) ob_lasting_texts{};
    if (!session->run->lasting_texts) return false;
    session->run->lasting_texts->subpool = shr_subpool_create_lasting(session->heap);
    if (session->run->lasting_texts->subpool) session->run->lasting_texts->empty = lasting_text(session, u"");
    // The empty text stays null if either the subpool or the text could not be made, so this one
    // test covers both.
    if (session->run->lasting_texts->empty) return true;
    close_lasting_texts(session);
    return false;
}

void close_lasting_texts(COB_THIS* session) {
    shr_subpool_free(session->heap, session->run->lasting_texts->subpool);
    delete std::exchange(session->run->lasting_texts, nullptr);
}

char16_t* lasting_text(COB_THIS* session, std::u16string_view text) {
    ob_lasting_texts& texts = *session->run->lasting_texts;
    if (auto found = texts.known.find(text); found != texts.known.end())
        return const_cast<char16_t*>(found->data());
    auto* made = static_cast<char16_t*>(
        shr_heap_alloc_measured(session->heap, (text.size() + 1) * sizeof(char16_t), texts.subpool));
    if (!made) return nullptr;
    *shr_heap_measure(made).number = static_cast<std::uint32_t>(text.size());
    text.copy(made, text.size());
    made[text.size()] = 0;
    // The view must point to the lasting copy, since the caller's text may be gone by the next
    // lookup.
    texts.known.emplace(made, text.size());
    return made;
}

char16_t* lasting_letter(COB_THIS* session, char16_t letter) {
    char16_t*& known = session->run->lasting_texts->letters[letter];
    // Letter 0 gives a view of length 0 and so the shared empty text. A failure leaves null, and
    // the next call tries again.
    if (!known) known = lasting_text(session, {&letter, letter != 0});
    return known;
}

}  // namespace values
