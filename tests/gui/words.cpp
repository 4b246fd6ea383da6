#include "gui/words.h"

#include <gtest/gtest.h>

#include <clocale>

#include "otherlocale.h"

TEST(Words, AreThoseOfTheDesktop) {
    if (!std::filesystem::exists("/usr/share/locale/de/LC_MESSAGES/gtk30.mo")) GTEST_SKIP();
    if (!other_locale()) {
        setenv("LANGUAGE", "de", 1);
        start_again("C.UTF-8");
        unsetenv("LANGUAGE");
        return;
    }
    std::setlocale(LC_ALL, "");
    for (const auto& [english, german] : {std::pair(u"&Yes", u"&Ja"),
                                          {u"Cancel", u"Abbrechen"},
                                          {u"Cu&t", u"&Ausschneiden"},
                                          {u"&Undo", u"&Rückgängig"},
                                          {u"Select &all", u"&Alles auswählen"},
                                          {u"&Hidden files", u"&Verborgene Dateien anzeigen"},
                                          {u"&Retry", u"&Retry"}})
        EXPECT_EQ(gui::word(english), german);
}
