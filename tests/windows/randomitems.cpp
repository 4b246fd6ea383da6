// A script makes random changes in a tree and in a list, and compares them with plain lists that have changed
// alike. Each run writes the script anew.
#include <algorithm>
#include <memory>
#include <random>

#include "folders.h"
#include "gui/user.h"
#include "run.h"

namespace {

class random_changes {
  public:
    explicit random_changes(std::uint32_t seed) : random_(seed) {}

    std::string script() {
        for (int step = 1; step <= steps; ++step) {
            change_tree();
            change_list();
            if (step % 10 == 0) script_ += "    compare(\"" + told(root_) + "\", \"" + told(list_) + "\")\n";
        }
        return script_;
    }

  private:
    static constexpr int steps = 400;
    struct node {
        int number;  // its handle is `h[number]`
        std::string label;
        std::vector<std::unique_ptr<node>> items;
    };

    int below(std::size_t limit) {
        return std::uniform_int_distribution<int>(0, static_cast<int>(limit) - 1)(random_);
    }
    std::string new_label() { return std::string(1, static_cast<char>('a' + below(26))); }
    static std::string told(const node& parent) {
        std::string all;
        for (const auto& each : parent.items)
            all += each->label + (each->items.empty() ? "" : "(" + told(*each) + ")");
        return all;
    }
    static std::string told(const std::vector<std::string>& list) {
        std::string all;
        for (const std::string& each : list) all += each;
        return all;
    }
    static std::string handle(const node& of) { return "h[" + std::to_string(of.number) + "]"; }

    node& any_node() {
        node* at = &root_;
        while (!at->items.empty() && below(3)) at = at->items[below(at->items.size())].get();
        return *at;
    }

    void change_tree() {
        node& parent = any_node();
        auto& items = parent.items;
        const std::string label = new_label();
        const auto add = [&](std::size_t place, const std::string& how) {
            script_ += "    h[" + std::to_string(++last_) + "] = tree." + how + "\"" + label + "\", 1)\n";
            items.insert(items.begin() + place, std::make_unique<node>(node{last_, label, {}}));
        };
        const int what = below(10);
        if (what < 3) return add(0, "insertitemfirst(" + handle(parent) + ", ");
        if (what < 7 || items.empty()) return add(items.size(), "insertitemlast(" + handle(parent) + ", ");
        const std::size_t place = below(items.size());
        if (what == 7)
            return add(place + 1, "insertitem(" + handle(parent) + ", " + handle(*items[place]) + ", ");
        if (what == 8) {
            script_ += "    tree.sort(" + handle(parent) + ", ascending)\n";
            std::ranges::stable_sort(items, {}, &node::label);
            return;
        }
        script_ += "    tree.deleteitem(" + handle(*items[place]) + ")\n";
        items.erase(items.begin() + place);
    }

    void change_list() {
        const std::string label = new_label();
        const int what = below(10);
        const int place = list_.empty() ? 0 : below(list_.size());
        const std::string number = std::to_string(place + 1);
        if (what < 4 || list_.empty()) {
            script_ += "    list.additem(\"" + label + "\", 1)\n";
            list_.push_back(label);
        } else if (what < 7) {
            script_ += "    list.insertitem(" + number + ", \"" + label + "\", 1)\n";
            list_.insert(list_.begin() + place, label);
        } else if (what == 7) {
            script_ += "    list.setitem(" + number + ", 1, \"" + label + "\")\n";
            list_[place] = label;
        } else if (what == 8) {
            script_ += "    list.sort(descending)\n";
            std::ranges::stable_sort(list_, std::greater());
        } else {
            script_ += "    list.deleteitem(" + number + ")\n";
            list_.erase(list_.begin() + place);
        }
    }

    std::mt19937 random_;
    std::string script_;
    node root_{0, "", {}};
    int last_ = 0;
    std::vector<std::string> list_;
};

constexpr const char* head = R"~(global type items from window
    width = 3000, height = 2000
    long wrong
end type

public function string walk (long handle)
    string all
    while handle > 0
        treeviewitem item
        tree.getitem(handle, item)
        all += item.label
        long below = tree.finditem(childtreeitem, handle)
        if below > 0 then all += "(" + walk(below) + ")"
        handle = tree.finditem(nexttreeitem, handle)
    end while
    return all
end function

public subroutine compare (string wantedtree, string wantedlist)
    string all, label
    long i
    for i = 1 to list.totalitems()
        list.getitem(i, 1, label)
        all += label
    end for
    if all <> wantedlist then wrong += 1
    if walk(tree.finditem(roottreeitem, 0)) <> wantedtree then wrong += 1000
end subroutine

event open
    long h[]
    long zero = 0
)~";
constexpr const char* parts = R"~(end event

type tree from treeview within items
    width = 900, height = 900
end type

type list from listview within items
    x = 1000, width = 900, height = 900
end type
)~";

}  // namespace

TEST(Items, OfTreesAndListsStandWhereTheyWerePut) {
    const temporary_folder folder;
    const std::filesystem::path sources = folder.path() / "random";
    std::filesystem::create_directory(sources);
    std::string changes = random_changes(std::random_device()()).script();
    for (std::size_t at; (at = changes.find("h[0]")) != changes.npos;) changes.replace(at, 4, "zero");
    write_file(sources / "items.srw", head + changes + parts);
    write_file(sources / "random.sra",
               "global type random from application\n    long wrong\nend type\n\nevent open\n    items it\n"
               "    Open(it)\n    wrong = it.wrong\n    Close(it)\nend event\n\nevent close\n"
               "    message.longparm = wrong\nend event\n");
    const tests::user user;
    EXPECT_EQ(tests::run(sources), 0) << changes;
}
