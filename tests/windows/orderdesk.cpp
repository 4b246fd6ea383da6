// People enter orders and their lines for a while, by keyboard and by pointer, also when the server was away
// in between. What the database holds in the end is what they typed. OV_ORDERS=1000 does it for longer.
#include <random>

#include "folders.h"
#include "gui/user.h"
#include "postgres.h"
#include "run.h"

namespace {

class clerk {
  public:
    explicit clerk(postgres_server* server) : server_(server) {}

    void enter(int orders) {
        desk_ = user_.find(u"Desk");
        for (int i = 0; i < orders; ++i) {
            enter_order();
            for (std::size_t left = below(4); left; --left) enter_line();
            if (server_ && i % 8 == 5) lose_server();
            save();
        }
        user_.close(desk_);
    }
    // Returns all lines that were typed, as the database lists them.
    std::string entered() const {
        std::string all;
        for (const std::string& each : lines_) all += each + "\n";
        return all;
    }

    tests::user& user() { return user_; }

  private:
    std::size_t below(std::size_t limit) { return random_() % limit; }

    void enter_order() {
        constexpr std::u16string_view names[] = {u"Ada", u"Conor O'Brien", u"J\u00F6rg", u"two words", u"07"};
        customer_ = std::u16string(names[below(std::size(names))]) + u" " + number(++last_);
        if (below(2))
            user_.click(u"New order");
        else
            user_.press("Alt+O");
        user_.type(customer_);
        user_.press("Tab");
        user_.type(u"20260317");
        user_.press(below(2) ? "Enter" : "Shift+Tab");
        save();  // so that its lines can refer to it
    }
    void enter_line() {
        const std::u16string article = u"Lamp " + number(++last_), pieces = number(below(500)),
                             price = number(below(200000)) + u"." + number(10 + below(90));
        if (below(2))
            user_.click(u"New line");
        else
            user_.press("Alt+L");
        user_.type(article);
        user_.press("Tab");
        user_.type(pieces);
        user_.press("Tab");
        user_.type(price);
        if (below(3) == 0) user_.press("Enter");
        lines_.push_back(win::to_utf8(customer_ + u"|" + article + u"|" + pieces + u"|" + price));
    }
    void save() {
        if (below(2))
            user_.click(u"Save");
        else
            user_.press("Alt+S");
        EXPECT_TRUE(user_.sees(u"Saved")) << entered();
    }
    void lose_server() {
        server_->kill();
        user_.click(u"Save");
        EXPECT_FALSE(user_.sees(u"Saved"));
        server_->start();
        user_.click(u"Reconnect");
        EXPECT_TRUE(user_.sees(u"Connected 0"));
    }
    static std::u16string number(std::size_t given) { return win::from_utf8(std::to_string(given)); }

    tests::user user_;
    postgres_server* server_;
    HWND desk_ = nullptr;
    std::mt19937 random_{5};
    std::size_t last_ = 0;
    std::u16string customer_;
    std::vector<std::string> lines_;
};

void enter_orders(const shr::db::settings& login, const std::u16string& key, postgres_server* server) {
    {
        shr::db::connection db;
        ASSERT_TRUE(db.open(login));
        for (const std::u16string& sql :
             {u"create table orders (id " + key + u", customer varchar(40), ordered date)",
              u"create table lines (id " + key +
                  u", order_id integer references orders (id), article varchar(40), pieces integer, price "
                  u"numeric(10, 2))"})
            ASSERT_TRUE(shr::db::statement(db).execute(sql));
    }
    clerk it(server);
    const char* wanted = std::getenv("OV_ORDERS");
    it.user().then([&] { it.enter(wanted ? std::atoi(wanted) : 12); });
    EXPECT_EQ(tests::run("windows/orderdesk", {{"@CONNECTION@", connection_lines(login)}}), 0);

    shr::db::connection db;
    ASSERT_TRUE(db.open(login));
    shr::db::statement query(db);
    ASSERT_TRUE(query.execute(
        u"select customer, article, pieces, price from lines join orders on orders.id = order_id order by "
        u"lines.id"));
    std::string found;
    for (shr::db::value row[] = {{}, {}, {}, {shr::db::type::decimal}}; query.fetch(row);) {
        char16_t price[shr_dec_text_size];
        shr_dec_round(&row[3].decimal, &row[3].decimal, 2);
        found += win::to_utf8(row[0].text) + "|" + win::to_utf8(row[1].text) + "|" +
                 win::to_utf8(row[2].text) + "|" +
                 win::to_utf8({price, shr_dec_to_string(price, &row[3].decimal)}) + "\n";
    }
    EXPECT_EQ(found, it.entered());
}

}  // namespace

TEST(OrderDesk, KeepsWhatWasTypedInSQLite) {
    const temporary_folder folder;
    enter_orders({(folder.path() / "orders.db").u16string()}, u"integer primary key", nullptr);
}

TEST(OrderDesk, KeepsWhatWasTypedInPostgreSQL) {
    postgres_server server;
    enter_orders(server.new_database(), u"serial primary key", &server);
}
