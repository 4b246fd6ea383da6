// Storages and streams of scripts: folders and streams of compound files.
//
// Storages form a tree. Each lives as long as its script object, an inner storage or an open stream needs it.
// Changes reach the file when the outermost storage is saved or closed; when that fails, all stays open.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "embed/compoundfile.h"

namespace ole {

using embed::access, embed::compound_file;

// Keeps an object in a folder of a storage, as a control does. Like an open stream, it keeps the storage
// alive.
class lodger {
  public:
    // Called before the storage is saved.
    virtual void settle() = 0;
    // Called when the storage continues in a copy, with the copy of the lodger's folder.
    virtual void moves_to(std::shared_ptr<shr::compound_member> folder) = 0;
    // Called when the storage closes, after the lodger has been removed.
    virtual void storage_closes() = 0;

  protected:
    ~lodger() = default;
};

class stream;

// All operations of storages and streams return 0 when they are done, -9 when they have failed, or a code
// that stands beside them.
class storage {
  public:
    // Opens a file, or a folder within another storage. -1: there is no such file, or it is no compound file;
    // -2: the other storage is closed; -3: anything else.
    int open(std::u16string_view name, access how, std::int32_t sharing, storage* within,
             bool replaces = false);
    // Makes a storage without a file.
    int open_temporary();
    int save();    // -1: the storage is closed
    int close();   // saves first
    void leave();  // closes all within it, without saving
    // Continues in a copy of that name. -1: closed; -2: bad name; -3: the other storage is closed; -4: the
    // name exists; -6: not writable.
    int save_as(std::u16string_view name, storage* within);
    void hold() { ++references_; }  // keeps the storage until `release`
    // Releases a reference. Returns false when something still needs the storage.
    bool release();

    // -1: closed; -2: no such member; -4: the member is open or can't be changed; -6: the name exists.
    int has_member(std::u16string_view name, bool& found) const;
    int remove_member(std::u16string_view name);
    int rename_member(std::u16string_view old_name, std::u16string_view name);

    const std::vector<std::shared_ptr<shr::compound_member>>& members() const { return folder_->members; }

    // Gives a lodger the new folder, which replaces a member of that name, or without one the existing
    // folder. Returns null when that is impossible.
    std::shared_ptr<shr::compound_member> take_in(lodger& who, std::u16string_view name,
                                                  std::shared_ptr<shr::compound_member> folder = nullptr);
    void let_go(lodger& who);
    std::shared_ptr<shr::compound_member> find(std::u16string_view name) const {
        return folder_ ? folder_->find(name) : nullptr;
    }
    void tell_change() { document_->has_changed(); }

    bool is_open() const { return folder_ != nullptr; }
    bool has_changed() const { return is_open() && document_->changed(); }
    int references() const { return references_; }
    bool lies_in(const storage& other) const {
        return this == &other || (parent_ && parent_->lies_in(other));
    }
    const std::u16string& name() const { return name_; }

  private:
    friend class stream;
    ~storage() = default;
    int close_former();  // before another storage is opened here
    int open_file(std::u16string_view name, access how, std::int32_t sharing, bool replaces);
    int open_within(std::u16string_view name, access how, std::int32_t sharing, storage& within);
    void settle(std::shared_ptr<compound_file> in, std::shared_ptr<shr::compound_member> folder,
                storage* within);
    bool may_write() const { return writes(access_) && document_->is_writable(); }
    void close_streams();
    void settle_lodgers();
    int find_to_change(std::u16string_view name, std::shared_ptr<shr::compound_member>& found) const;

    std::shared_ptr<compound_file> document_;
    std::shared_ptr<shr::compound_member> folder_;  // null while it is closed
    bool has_lodgers() const;                       // also in storages within it
    void move_to(const std::shared_ptr<compound_file>& in, const std::shared_ptr<shr::compound_member>& copy);

    storage* parent_ = nullptr;
    std::vector<storage*> inner_;
    std::vector<stream*> streams_;
    struct lodging {
        lodger* who;
        std::shared_ptr<shr::compound_member> folder;
    };
    std::vector<lodging> lodgers_;
    std::u16string name_;
    access access_ = access::read_write;
    int references_ = 1;
};

class stream {
  public:
    ~stream() { close(); }

    // -1: does not exist; -2: exists, but must be new; -3: already open; -4: the storage is closed; -5: a
    // folder, in use or not writable; -6: bad name.
    int open(storage& in, std::u16string_view name, access how, bool must_be_new = false);
    int close();  // -1 when the stream is closed, also below
    int read(std::span<char> room, std::size_t& count);
    int write(std::string_view bytes);
    int replace(std::string bytes);  // replaces all bytes
    int seek(std::int32_t distance, std::int32_t origin);
    int length(std::int32_t& size) const;

    bool is_open() const { return storage_; }
    const std::u16string& name() const { return name_; }

  private:
    storage* storage_ = nullptr;
    std::shared_ptr<shr::compound_member> member_;
    std::u16string name_;
    access access_ = access::read_write;
    std::size_t position_ = 0;
};

}  // namespace ole
