// The VK_ numbers of a keyboard's keys, row by row. The index is the key's scan code.
#pragma once

#include "gui/keys.h"

inline constexpr std::uint16_t key_places[] = {
    0,        VK_ESCAPE, '1',      '2',          '3',           '4',         '5',      '6',
    '7',      '8',       '9',      '0',          VK_OEM_MINUS,  VK_OEM_PLUS, VK_BACK,  VK_TAB,
    'Q',      'W',       'E',      'R',          'T',           'Y',         'U',      'I',
    'O',      'P',       VK_OEM_4, VK_OEM_6,     VK_RETURN,     VK_CONTROL,  'A',      'S',
    'D',      'F',       'G',      'H',          'J',           'K',         'L',      VK_OEM_1,
    VK_OEM_7, VK_OEM_3,  VK_SHIFT, VK_OEM_5,     'Z',           'X',         'C',      'V',
    'B',      'N',       'M',      VK_OEM_COMMA, VK_OEM_PERIOD, VK_OEM_2,    VK_SHIFT, VK_MULTIPLY,
    VK_MENU,  VK_SPACE,
};
