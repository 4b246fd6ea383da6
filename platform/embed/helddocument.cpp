#include "embed/helddocument.h"

#include <cmath>

#include "com/mediatypes.h"
#include "draw/metafile.h"
#include "draw/painter.h"
#include "embed/controlobject.h"
#include "embed/linkeddocument.h"
#include "embed/typeicon.h"
#include "gui/theme/theme.h"
#include "shr/textfile.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace embed {

namespace {

constexpr std::string_view plain_text = "text/plain";

bool is_text(std::string_view type) { return type.starts_with("text/"); }

std::string in_utf8(std::string_view bytes) {
    const shr::encoding marked = shr::encoding_by_mark(bytes, shr::encoding::utf8);
    const std::string_view mark = shr::byte_order_mark(marked);
    if (bytes.starts_with(mark)) bytes.remove_prefix(mark.size());
    return marked == shr::encoding::utf8 ? std::string(bytes) : win::to_utf8(shr::decode(marked, bytes));
}

std::u16string in_upper_case(std::u16string text) {
    shr::make_upper(text);
    return text;
}

}  // namespace

const document::kind& document::its_kind() const {
    if (!kind_) {
        auto shown = file();
        if (!shown && !source().empty()) shown = stored_file{safe_name(source()), {}};
        kind_ = shown ? kind{shown->name, com::media_type(shown->name, shown->bytes)} : kind{};
    }
    return *kind_;
}

// Lends the bytes of the document. Those of a link lie elsewhere.
void document::lend(const std::function<void(std::string_view)>& use) const {
    const auto bytes = source().empty() ? bytes_in(*place_) : std::nullopt;
    bytes ? use(*bytes) : held_object::lend(use);
}

template <class Arrival>
void document::receive(std::optional<Arrival>& place, std::type_identity_t<Arrival> what) {
    {
        const std::scoped_lock lock(guard_);
        place = std::move(what);
    }
    arrived_();
}

HRESULT document::run(int verb) {
    if (verb == verb_hide) return S_OK;
    // a document is never worked on in the form: its program has windows of its own
    if (verb < verb_open) return E_NOTIMPL;
    if (opened_ && opened_->is_there()) return opened_->show() ? S_OK : E_FAIL;
    take_saved();
    const auto shown = file();
    if (!shown) return OLEOBJ_E_NOVERBS;
    opening result{};
    opened_ = opened_document::open(
        *shown, [this](std::string bytes) { receive(saved_, std::move(bytes)); }, result);
    return result == opening::done ? S_OK : result == opening::no_program ? OLEOBJ_E_NOVERBS : E_FAIL;
}

bool document::take_back() {
    if (opened_) opened_->take_back();
    return take_saved();
}

bool document::settle() {
    const bool has_changed = take_back();
    if (has_picture(*place_) || !has_document()) return has_changed;
    return put_picture(*place_, icon_with_name(its_kind().type, its_kind().name)) || has_changed;
}

bool document::take_saved() {
    std::unique_lock lock(guard_);
    auto saved = std::exchange(saved_, {});
    lock.unlock();
    if (!saved || !put_bytes(*place_, std::move(*saved))) return false;
    return news_.saved = news_.content = needs_picture_ = true;
}

void document::take_picture() {
    std::unique_lock lock(guard_);
    auto made = std::exchange(made_, {});
    lock.unlock();
    if (!made) return;
    job_.reset();
    if (needs_picture_) return make_picture();  // the picture shows the former content
    news_.view = made->shown || picture_;
    fitted_ = nullptr;
    picture_ = std::move(made->shown);
    if (made->stored) put_metafile(*place_, *made->stored);
}

news document::take_news() {
    take_saved();
    take_picture();
    return std::exchange(news_, {});
}

void document::read_picture() {
    if (std::exchange(knows_picture_, true)) return;
    picture_ = picture_in(*place_);
    needs_picture_ = !picture_ || picture_->is_icon;
}

const stored_picture* document::page() {
    read_picture();
    if (needs_picture_ && !job_) make_picture();
    return picture_ && !picture_->is_icon ? &*picture_ : nullptr;
}

void document::make_picture() {
    needs_picture_ = false;
    auto shown = file();
    if (!shown) return;
    job_ = std::make_unique<picture_job>(std::move(*shown), [this](std::optional<stored_picture> made) {
        auto stored = made ? metafile_of(*made) : std::nullopt;
        receive(made_, {std::move(made), std::move(stored)});
    });
}

// Pages are far larger than the controls that show them, so one of the right size is kept.
const draw::picture& document::fitted(draw::size pixels) {
    const draw::picture& whole = *picture_->shown;
    if (pixels.width >= whole.area().width) return whole;
    if (!fitted_ || fitted_->area() != pixels) {
        fitted_ = std::make_shared<draw::picture>(pixels);
        draw::painter(*fitted_).put({}, whole, {.area = pixels});
    }
    return *fitted_;
}

void document::paint(draw::painter& on, const draw::rectangle& area, const gui::look& look,
                     const wanted_view& how) {
    const stored_picture* const shown = how.as_icon ? nullptr : page();
    if (!shown) return paint_icon(on, area, its_kind().type, its_kind().name, look);
    // Pictures that other programs have stored may have no size.
    const bool has_size = shown->width > 0 && shown->height > 0;
    const double unit = has_size ? 96 / 2540.0 : 1;
    double width = unit * (has_size ? shown->width : shown->shown->area().width);
    double height = unit * (has_size ? shown->height : shown->shown->area().height);
    if (!how.natural_size) {
        const double scale = std::min(area.width() / width, area.height() / height);
        width *= scale;
        height *= scale;
    }
    const draw::size room{std::max(1, static_cast<int>(width)), std::max(1, static_cast<int>(height))};
    draw::point corner = area.corner();
    if (!how.natural_size)
        corner = corner + draw::point{(area.width() - room.width) / 2, (area.height() - room.height) / 2};
    const auto pixels = [&](int length) {
        return std::max(1, static_cast<int>(std::lround(length * on.pixels_per_unit())));
    };
    const draw::picture& best =
        on.is_paper() ? *shown->shown : fitted({pixels(room.width), pixels(room.height)});
    on.put(corner, best, {.area = room});
}

std::u16string document::type_name() const {
    const std::u16string name = com::type_name(its_kind().type);
    return name.empty() ? class_name_in(*place_) : name;
}

std::u16string document::short_type_name() const {
    const std::u16string& name = its_kind().name;
    const std::size_t dot = name.rfind(u'.');
    return dot == name.npos ? type_name() : in_upper_case(name.substr(dot + 1));
}

std::optional<std::string> document::data(const std::string& media_type) {
    const std::string& type = its_kind().type;
    auto shown = file();
    if (shown && media_type == type) return std::move(shown->bytes);
    if (shown && media_type == plain_text && is_text(type)) return in_utf8(shown->bytes);
    if (!media_type.starts_with("image/")) return {};
    const stored_picture* const picture = page();
    return picture ? picture_file(*picture->shown, media_type) : std::nullopt;
}

bool document::set_data(const std::string& media_type, std::string bytes) {
    const std::string& type = its_kind().type;
    if (media_type != type && !(media_type == plain_text && is_text(type))) return false;
    if (!put_bytes(*place_, std::move(bytes))) return false;
    opened_.reset();  // its program still has the former content
    read_picture();
    needs_picture_ = true;
    return true;
}

std::unique_ptr<held_object> object_in(folder place, std::function<void()> arrived) {
    if (is_control(*place)) return control_in(place);
    if (link_in(*place)) return std::make_unique<linked_document>(std::move(place), std::move(arrived));
    // A control that is unknown here shows the picture that it was stored with.
    const bool holds_any = has_file(*place) || control_folder(*place) || picture_in(*place);
    if (!holds_any && class_name_in(*place).empty()) return nullptr;
    return std::make_unique<document>(std::move(place), std::move(arrived));
}

folder folder_of(const stored_file& document) {
    auto made = std::make_shared<shr::compound_member>();
    return put_file(*made, document) ? made : nullptr;
}

folder folder_of_data(const std::string& media_type, std::string bytes) {
    std::u16string name(name_by_content(bytes));
    if (name.empty()) name = u"document" + com::usual_ending(media_type);
    return folder_of({std::move(name), std::move(bytes)});
}

folder read_stored(std::string_view bytes, stored_form& form) {
    form = stored_form::folder;
    if (folder found = shr::read_compound(bytes)) {
        const std::u16string_view own_name = name_of_plain_document(*found);
        if (own_name.empty()) return found;
        form = stored_form::document;
        return folder_of({std::u16string(own_name), std::string(bytes)});
    }
    form = stored_form::older_object;
    if (folder found = read_older_object(bytes)) return found;
    form = stored_form::document;
    const std::u16string_view name = name_by_content(bytes);
    return name.empty() ? nullptr : folder_of({std::u16string(name), std::string(bytes)});
}

std::optional<std::string> write_stored(const shr::compound_member& place, stored_form form) {
    if (form == stored_form::folder) return shr::write_compound(place);
    if (form == stored_form::older_object) return write_older_object(place);
    auto document = file_in(place);
    return document ? std::optional(std::move(document->bytes)) : std::nullopt;
}

}  // namespace embed
