// Documents in forms. Other programs work on them, in private folders, and make their pictures.
#pragma once

#include <mutex>

#include "embed/documentpicture.h"
#include "embed/heldobject.h"
#include "embed/openeddocument.h"

namespace embed {

class document : public held_object {
  public:
    document(folder place, std::function<void()> arrived)
        : place_(std::move(place)), arrived_(std::move(arrived)) {}

    HRESULT run(int verb) override;
    bool take_back() override;
    bool settle() override;
    news take_news() override;
    void moves_to(folder place) override { place_ = std::move(place); }
    void paint(draw::painter& on, const draw::rectangle& area, const gui::look& look,
               const wanted_view& how) override;

    std::u16string type_name() const override;
    std::u16string short_type_name() const override;
    std::u16string name() const override { return its_kind().name; }
    std::optional<stored_file> file() const override { return file_in(*place_); }
    void lend(const std::function<void(std::string_view)>& use) const override;
    std::optional<std::string> data(const std::string& media_type) override;
    bool set_data(const std::string& media_type, std::string bytes) override;

  protected:
    struct kind {
        std::u16string name;
        std::string type;  // empty for what is no document
    };
    const kind& its_kind() const;
    virtual bool has_document() const { return has_file(*place_); }
    // Stores what another thread brings, until this object's thread takes it.
    template <class Arrival>
    void receive(std::optional<Arrival>& place, std::type_identity_t<Arrival> what);
    bool take_saved();
    void take_picture();
    void read_picture();
    const stored_picture* page();  // null as long as there is none
    void make_picture();
    const draw::picture& fitted(draw::size pixels);

    folder place_;
    const std::function<void()> arrived_;
    mutable std::optional<kind> kind_;
    news news_;

    // The last picture stays until there is a new one.
    std::optional<stored_picture> picture_;
    std::shared_ptr<draw::picture> fitted_;
    bool knows_picture_ = false, needs_picture_ = false;

    // Other threads fill `saved_` and `made_`. `opened_` and `job_` stand last, so that their threads end
    // first.
    std::mutex guard_;
    std::optional<std::string> saved_;
    struct made_picture {
        std::optional<stored_picture> shown;
        std::optional<metafile> stored;
    };
    std::optional<made_picture> made_;
    std::unique_ptr<opened_document> opened_;
    std::unique_ptr<picture_job> job_;
};

}  // namespace embed
