// What scripts of a server read by keyword: the properties that it was started with, environment variables,
// and in a component its own name and who has logged in.
#pragma once

#include <span>

#include "appserver/server.h"

namespace appserver {

inline constexpr char16_t name_keyword[] = u"com.dunmere.mirrel.component.name",
                          application_keyword[] = u"com.dunmere.mirrel.component.ov.appname",
                          class_keyword[] = u"com.dunmere.mirrel.component.ov.class",
                          user_keyword[] = u"com.dunmere.mirrel.component.user";

// `properties` must outlive the session. `name` is that of the component, if the session has one.
void offer_keywords(COB_THIS* session, std::span<const component_property> properties,
                    std::u16string name = {});

}  // namespace appserver
