// Links to documents. Their programs work on the files themselves.
#pragma once

#include <atomic>

#include "embed/filewatch.h"
#include "embed/helddocument.h"
#include "embed/storedlink.h"

namespace embed {

class linked_document : public document {
  public:
    using document::document;

    HRESULT run(int verb) override;
    news take_news() override;
    std::optional<stored_file> file() const override;
    std::u16string source() const override;
    void follow(bool always) override;
    bool lead_to(std::u16string_view path) override;
    bool update() override;
    // the file belongs to other programs
    bool set_data(const std::string&, std::string) override { return false; }

  protected:
    bool has_document() const override { return file().has_value(); }

  private:
    std::atomic<bool> has_changed_ = false;
    std::optional<file_watch> watch_;
};

}  // namespace embed
