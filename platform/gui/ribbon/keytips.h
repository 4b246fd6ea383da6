// Key tips: small signs on items that tell which keys lead there.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "draw/geometry.h"
#include "gui/window/parts.h"

namespace gui::ribbon {

// signs_for() returns a sign for each text, and an empty one for `no_sign`. A letter behind an ampersand goes
// first, then the first letter of the text that is still free; what is left gets numbers.
inline constexpr std::u16string_view no_sign = u"\n";
std::vector<std::u16string> signs_for(std::span<const std::u16string> texts);

class key_tips {
  public:
    struct tip {
        int handle;
        std::u16string sign;
        draw::point middle;  // on the screen
    };

    key_tips() = default;
    ~key_tips() { hide(); }
    key_tips(const key_tips&) = delete;

    void show(HWND window, std::vector<tip> tips);  // above all that its surface shows
    void hide();
    bool shows() const { return !tips_.empty(); }
    bool has(char16_t letter) const { return has_letter(tips_, letter); }
    // Whether a sign begins with the letter.
    static bool has_letter(std::span<const tip> tips, char16_t letter);

    // Adds a typed letter. Returns the handle when the letters are a whole sign, 0 when some sign begins so,
    // and nothing when none does.
    std::optional<int> type(char16_t letter);

  private:
    void paint(draw::painter& on) const;
    static draw::rectangle place_of(const tip& which);

    std::vector<tip> tips_;
    std::u16string typed_;
    HWND top_ = nullptr;
    floating shown_;
};

}  // namespace gui::ribbon
