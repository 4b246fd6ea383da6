#include <fstream>
#include <iostream>
#include "listing.h"
TEST(Trial, Compiles) {
    source_program program;
    const char* file = getenv("SOURCE");
    std::ifstream in(file);
    std::string text((std::istreambuf_iterator<char>(in)), {});
    std::filesystem::path path(file);
    ob_group* group = program.add(path.stem().u16string() + u".udo", text);
    std::cout << program.messages() << "group " << group << "\n";
    std::string f = getenv("FUN") ? getenv("FUN") : "";
    if (group && !f.empty())
        std::cout << list_code(program.session(), group, path.stem().u16string().c_str(),
                               std::u16string(f.begin(), f.end()).c_str());
}
