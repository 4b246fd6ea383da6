// The global variables that every application has. It may declare them itself, with a descendant's type.
// Their objects are made with the application; other variables start without one.
#pragma once

#include <string_view>

struct usual_global {
    std::u16string_view name, type;
};
inline constexpr usual_global usual_globals[] = {{u"message", u"message"},
                                                 {u"error", u"error"},
                                                 {u"sqlca", u"transaction"},
                                                 {u"sqlda", u"dynamicdescriptionarea"},
                                                 {u"sqlsa", u"dynamicstagingarea"}};
