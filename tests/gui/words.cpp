/*
 * Looks up the desktop's German words for English labels, and the page counters built from them.
 * It needs the GTK 3 catalogue on disk and a German locale, and setlocale has to come before the
 * first lookup.
 */
#include "gui/words.h"

#include <gtest/gtest.h>

#include <clocale>

#include "otherlocale.h"

TEST(Words, AreThoseOfTheDesktop) {
    if (!std::filesystem::exists("/usr/share/locale/de/LC_MESSAGES/gtk30.mo")) GTEST_SKIP();
    if (!other_locale()) return start_again_with_made("de_DE");
    std::setlocale(LC_ALL, "");
    // The mark for the access key follows the translation, so "Cu&t" becomes "&Ausschneiden". A
    // label without a translation, such as "&Retry", comes back as it was given.
    for (const auto& [english, german] : {std::pair(u"&Yes", u"&Ja"),
                                          {u"Cancel", u"Abbrechen"},
                                          {u"Cu&t", u"&Ausschneiden"},
                                          {u"&Undo", u"&Rückgängig"},
                                          {u"Select &All", u"&Alles auswählen"},
                                          {u"Show &Hidden Files", u"&Verborgene Dateien anzeigen"},
                                          {u"Printing", u"Drucken"},
                                          {u"&Printer:", u"Drucker:"},
                                          {u"Landscape", u"Querformat"},
                                          {u"&New...", u"&Neu..."},
                                          {u"&Retry", u"&Retry"},
                                          {u"", u""}})
        EXPECT_EQ(gui::word(english), german);
    EXPECT_EQ(gui::numbered(u"Page", 3, 9), u"Seite 3/9");
    // Without a translation the word is left out and only the numbers stay.
    EXPECT_EQ(gui::numbered(u"Letter", 3, 9), u"3/9");
    EXPECT_EQ(gui::word_or_nothing(u"Ready"), u"") << "there is no translation";
    EXPECT_EQ(gui::word_or_nothing(u"Cancel"), u"Abbrechen");
}
