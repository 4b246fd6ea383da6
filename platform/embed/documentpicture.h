// Pictures of what documents show: of their first page.
#pragma once

#include <functional>
#include <thread>

#include "embed/storedfile.h"
#include "embed/storedpicture.h"

namespace embed {

// Makes a picture on a thread of its own, by programs of the desktop, which may take long. They are stopped
// when this object ends, or after a minute.
class picture_job {
  public:
    // Gets nothing when the document can't be shown. Called once on that thread, unless the job ends first.
    using receiver = std::function<void(std::optional<stored_picture>)>;

    picture_job(stored_file file, receiver done);

  private:
    std::jthread thread_;
};

}  // namespace embed
