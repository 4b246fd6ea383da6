/*
 * Builds empty contents, and limits places to those that exist in a story, which must have at
 * least one paragraph.
 */
#include "contents.h"

#include <algorithm>

namespace rich_text {

contents::contents(const text_format& format) {
    // The bands can share this one paragraph because it is const.
    const auto empty = std::make_shared<const paragraph>(plain_paragraph({}, format));
    for (story& each : stories) each = {empty};
}

bool contents::is_empty() const {
    return std::all_of(stories.begin(), stories.end(),
                       [](const story& each) { return rich_text::is_empty(each); });
}

bool is_empty(const story& which) {
    const paragraph& first = *which.front();
    return which.size() == 1 && first.text.empty() && first.fields.empty() && !first.row;
}

place end_of(const story& which) { return {which.size() - 1, which.back()->text.size()}; }

range all_of(const story& which) { return {{}, end_of(which)}; }

// A place past the last paragraph becomes the end of the story: with two paragraphs, {5, 0}
// becomes the end of the second.
place nearest(const story& in, place wanted) {
    if (wanted.paragraph >= in.size()) return end_of(in);
    return {wanted.paragraph, std::min(wanted.unit, in[wanted.paragraph]->text.size())};
}

}  // namespace rich_text
