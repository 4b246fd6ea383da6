// Calls of a component, beside the same calls between stubs and skeletons that the ORB's own tools have made:
// a small one, 100,000 rows, and small ones by eight clients at once. A call may take twice as long, the rows
// three times. Eight clients should get four times as many calls as one, where there are eight cores.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <iostream>
#include <thread>

#include "../tests/folders.h"
#include "components.hh"
#include "shr/watchedprogram.h"

namespace {

constexpr CORBA::ULong row_count = 100'000;

class plain_tally : public POA_components::tally {
  public:
    // There is nothing to release: the one servant is shared by all clients and lives as long as
    // its process.
    void remove() override {}
    CORBA::Long add(CORBA::Long a, CORBA::Long b) override { return a + b; }
    void fill(CORBA::Long rows) override {
        const auto count = static_cast<CORBA::ULong>(rows);
        // Each column uses just one of its lists: the first longs, the second texts, the third
        // doubles. Row index 3 holds 4, "Customer number 4" and 1.0.
        kept_.rows = count;
        kept_.columns.length(3);
        kept_.columns[0].longs.length(count);
        kept_.columns[1].texts.length(count);
        kept_.columns[2].doubles.length(count);
        for (CORBA::ULong i = 0; i < count; ++i) {
            kept_.columns[0].longs[i] = static_cast<CORBA::Long>(i + 1);
            // Assigning a const char* makes the CORBA string copy it, which is needed because the
            // std::string ends with this statement.
            kept_.columns[1].texts[i] = ("Customer number " + std::to_string(i + 1)).c_str();
            kept_.columns[2].doubles[i] = (i + 1) * 0.25;
        }
    }
    // By the rules of the C++ mapping the skeleton deletes what it gets, so it needs a copy of its
    // own. Copying the rows is thus part of the time of the plain call.
    TabularResults::ResultSet* all() override { return new TabularResults::ResultSet(kept_); }

  private:
    TabularResults::ResultSet kept_;
};

// Servers and clients share these settings. The message limit of 1 GiB leaves room for all rows in
// one answer, and the connection limit lets eight threads call at once without waiting for each
// other's connection. The pair of null pointers ends the list.
CORBA::ORB_ptr start_orb() {
    const char* options[][2] = {{"maxGIOPConnectionPerServer", "100"},
                                {"giopMaxMsgSize", "1073741824"},
                                {"nativeCharCodeSet", "UTF-8"},
                                {"defaultCharCodeSet", "UTF-8"},
                                {nullptr, nullptr}};
    int count = 0;
    return CORBA::ORB_init(count, nullptr, "", options);
}

// Serves a plain CORBA object until the process is ended, and prints the object's address.
int serve() {
    const CORBA::ORB_var orb = start_orb();
    const CORBA::Object_var found = orb->resolve_initial_references("RootPOA");
    const PortableServer::POA_var adapter = PortableServer::POA::_narrow(found);
    // Until its manager is activated, the adapter holds requests back, and clients would wait.
    PortableServer::POAManager_var(adapter->the_POAManager())->activate();
    const PortableServer::Servant_var<plain_tally> made = new plain_tally;
    const components::tally_var tally = made->_this();
    // std::endl also flushes. Standard output is a pipe here, and without the flush the parent
    // would go on waiting for the line while run blocks.
    std::cout << CORBA::String_var(orb->object_to_string(tally)) << std::endl;
    orb->run();
    return 0;
}

// A child process that ends with this object, and the first line that it prints.
class program {
  public:
    explicit program(const std::vector<std::string>& words)
        : process_(shr::watched_program::start({words, {}, "", {STDOUT_FILENO}, 300'000})) {
        // Reads single bytes so as to stop right at the end of the first line. Waiting for that
        // line also tells the caller that a server is ready. If the program could not be started
        // or printed nothing, the line is empty and the benchmark ends.
        for (char next; process_ && read(process_->pipe(STDOUT_FILENO), &next, 1) == 1 && next != '\n';)
            line += next;
        if (line.empty()) std::abort();
    }
    std::string line;

  private:
    std::unique_ptr<shr::watched_program> process_;
};

// The launcher's path is built from this constant, so it has to stay above it.
const std::filesystem::path own_file = std::filesystem::read_symlink("/proc/self/exe");
const std::string launcher = own_file.parent_path() / "orvant",
                  application = source_folder("/bench/quillon/components");

// Starts this same executable as the plain server, and the launcher as the host of the component.
// Port 0 lets the system pick a free port, so the address is taken from the printed line: whatever
// follows the last space. That is why address is declared after hosting.
struct both_servers {
    CORBA::ORB_var orb = start_orb();
    program plain{{own_file, "serve"}}, hosting{{launcher, "--serve", application, "at=127.0.0.1:0"}};
    std::string address = hosting.line.substr(hosting.line.rfind(' ') + 1);

    components::tally_var skeleton() const {
        const CORBA::Object_var found = orb->string_to_object(plain.line.c_str());
        return components::tally::_narrow(found);
    }
    // Each call has the factory create another component, whereas skeleton returns the same object
    // every time.
    components::tally_var component() const {
        const std::string name = "corbaloc::1.2@" + address + "/components/tally";
        const CORBA::Object_var home = orb->string_to_object(name.c_str());
        const SessionManager::Factory_var factory = SessionManager::Factory::_narrow(home);
        const CORBA::Object_var made = factory->create();
        return components::tally::_narrow(made);
    }
};

double microseconds_of(const auto& run) {
    const auto start = std::chrono::steady_clock::now();
    run();
    return std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count();
}

// Takes the best time, since other work of the machine only adds time.
double time_of(int repeats, int calls, const auto& call) {
    double best = 1e12;
    for (int i = 0; i < repeats; ++i)
        best = std::min(best, microseconds_of([&] {
                                  for (int k = 0; k < calls; ++k) call();
                              }) / calls);
    return best;
}

void compare(benchmark::State& state) {
    const both_servers servers;
    const components::tally_var plain = servers.skeleton(), served = servers.component();
    // Place 0 is for the skeleton, 1 for the component and 2 for the script client.
    double calls[3], rows[3];
    for (auto _ : state) {
        int place = 0;
        for (const components::tally_ptr each : {plain.in(), served.in()}) {
            calls[place] = time_of(5, 10'000, [&] { benchmark::DoNotOptimize(each->add(1, 2)); });
            // The rows are made before the clock starts, so the next line times their transfer
            // only. It also moves on to the next place, which must not happen before both times
            // are stored.
            each->fill(row_count);
            rows[place++] = time_of(5, 1, [&] { const TabularResults::ResultSet_var all = each->all(); });
        }
        const program client({launcher, application, servers.address});
        calls[2] = std::stod(client.line);
        // The client prints two numbers with a space between them. The second is turned from
        // milliseconds into microseconds: "55 120" gives 55 for a call and 120,000 for the rows.
        rows[2] = 1000 * std::stod(client.line.substr(client.line.find(' ')));
    }
    // The plain values are microseconds, the others are multiples of them: 1.8 means 80 percent
    // longer.
    state.counters = {{"call plain", calls[0]},
                      {"call served", calls[1] / calls[0]},
                      {"call by script", calls[2] / calls[0]},
                      {"rows plain", rows[0]},
                      {"rows served", rows[1] / rows[0]},
                      {"rows by script", rows[2] / rows[0]}};
}
BENCHMARK(compare)->Iterations(1)->Unit(benchmark::kSecond);

// Lets every client call from its own thread for one second, so the sum of the calls is the rate.
// Each thread counts for itself and adds its count at the end, which spares the threads a shared
// counter in the loop. They refer to the elements of the vector, so it must not change before they
// are joined.
double calls_per_second(std::vector<components::tally_var>& clients) {
    std::atomic<bool> is_over = false;
    std::atomic<int> calls = 0;
    std::vector<std::thread> threads;
    for (const components::tally_var& each : clients)
        threads.emplace_back([&] {
            int own = 0;
            for (; !is_over; ++own) each->add(1, 2);
            calls += own;
        });
    std::this_thread::sleep_for(std::chrono::seconds(1));
    is_over = true;
    for (std::thread& each : threads) each.join();
    return calls;
}

void eight_clients(benchmark::State& state) {
    const both_servers servers;
    std::vector<components::tally_var> plain(1, servers.skeleton()), served(1, servers.component());
    for (auto _ : state) {
        const double one_plain = calls_per_second(plain), one_served = calls_per_second(served);
        // One client was measured above; now both lists grow in step to eight. A rate of 20,000
        // that becomes 100,000 is reported as 5.
        while (served.size() < 8) {
            plain.push_back(servers.skeleton());
            served.push_back(servers.component());
        }
        state.counters = {{"plain", calls_per_second(plain) / one_plain},
                          {"served", calls_per_second(served) / one_served}};
    }
}
BENCHMARK(eight_clients)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace

int main(int count, char** words) {
    // both_servers starts this executable again with the word "serve", so that case is handled
    // before the benchmark library sees the arguments.
    if (count > 1 && words[1] == std::string("serve")) return serve();
    benchmark::Initialize(&count, words);
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
