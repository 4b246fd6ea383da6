#include "sourceprogram.h"
#include <fstream>
#include <iostream>
TEST(Trial, Compiles) {
    source_program program;
    const char* file = getenv("SOURCE");
    std::ifstream in(file);
    std::string text((std::istreambuf_iterator<char>(in)), {});
    ob_group* group = program.add(u"n_account.udo", text);
    std::cout << program.messages() << "group " << group << "\n";
}
