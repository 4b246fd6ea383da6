// Starts an application. The runtime can't run one yet, and says so.
#include <cstdio>

int main(int count, char** arguments) {
    std::fprintf(stderr, "%s: applications can't be started yet\n", count > 0 ? arguments[0] : "orvant");
    return 1;
}
