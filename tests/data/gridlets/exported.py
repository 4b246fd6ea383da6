"""Reads the rows that a Gridlet has written in each form, and compares them with what it holds."""
import csv, datetime, decimal, json, math, pathlib, re, sys
from xml.etree import ElementTree

import openpyxl

folder = pathlib.Path(sys.argv[1])
expected = [[None if item == '-' else bytes.fromhex(item[1:]).decode() for item in line.split()]
            for line in (folder / 'expected').read_text().splitlines()]


def without_escapes(text):
    return re.sub('_x([0-9A-F]{4})_', lambda found: chr(int(found[1], 16)), text)


def read_text(name, separator):
    with open(folder / name, newline='', encoding='utf-8') as file:
        names, *rows = csv.reader(file, delimiter=separator)
    return names, rows


def read_xml(names):
    for row in ElementTree.parse(folder / 'rows.xml').getroot():
        found = {without_escapes(item.tag): without_escapes(item.text or '') for item in row}
        yield [found.get(name) for name in names]


def read_json(names):
    with open(folder / 'rows.json', encoding='utf-8') as file:
        for row in json.load(file, parse_float=decimal.Decimal): yield [row[name] for name in names]


def read_workbook():
    sheet = openpyxl.load_workbook(folder / 'rows.xlsx').active
    for cell in sheet[3]:
        room = sheet.column_dimensions[cell.column_letter].width
        assert not cell.is_date or room > len(cell.number_format), f'{cell.value} shows as ####'
    for row in sheet.iter_rows(min_row=2, values_only=True):
        yield [without_escapes(item) if isinstance(item, str) else item for item in row]


def is_same(item, found):
    # Neither text files nor openpyxl tell null from an empty text.
    if item is None or found is None or item == '': return not item and found in (None, '')
    if isinstance(found, bool): return item == str(int(found))
    if isinstance(found, float): return math.isclose(float(item), found, rel_tol=1e-15)  # sheets have 16 digits
    if isinstance(found, (int, decimal.Decimal)): return decimal.Decimal(item) == found
    if isinstance(found, datetime.datetime): return item in (str(found), str(found.date()))
    return item == str(found)


names, text = read_text('rows.txt', '\t')
forms = {'text': text, 'csv': read_text('rows.csv', ',')[1], 'xml': read_xml(names), 'json': read_json(names),
         'workbook': read_workbook()}
wrong = 0
for form, rows in forms.items():
    rows = list(rows)
    if len(rows) != len(expected):
        print(f'{form}: {len(rows)} rows')
        wrong += 1
    for number, (items, row) in enumerate(zip(expected, rows)):
        for name, item, found in zip(names, items, row):
            if is_same(item, found): continue
            print(f'{form}, row {number}, {name}: {found!r}, not {item!r}')
            wrong += 1
sys.exit(wrong != 0)
