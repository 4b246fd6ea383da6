#!/usr/bin/env python3
"""What bench_gridlets measures, in Python and in pandas, over the same million rows. Processor time in ms."""
import operator, os, resource, sqlite3, sys, tempfile, time

import pandas

file = os.path.join(tempfile.gettempdir(), 'gridlets-python.db')
if os.path.exists(file): os.remove(file)
books = sqlite3.connect(file)
books.execute('create table bills (id integer primary key, city text, customer text, street text, state text, '
              'note text, amount numeric(12,2), pieces integer, since date, weight double)')
books.execute("insert into bills with recursive n (i) as (select 1 union all select i + 1 from n where i < 1000000) "
              "select i, 'City ' || i * 7 % 2600, 'Customer ' || i, 'Long Street ' || i % 60000, 's' || i % 4, i % 30, "
              "i % 600000 / 100.0, i % 100, '2026-01-02', i % 1000 / 8.0 from n")
books.commit()


def measure(name, work):
    start = time.process_time()
    result = work()
    print(f'{name:28}{(time.process_time() - start) * 1000:8.0f}')
    return result


def sums(rows):
    totals = {}
    for row in rows: totals[row[1]] = totals.get(row[1], 0) + row[6]
    return totals


rows = measure('Python: read', lambda: books.execute('select * from bills').fetchall())
measure('Python: sort', lambda: sorted(rows, key=operator.itemgetter(1, 6)))
measure('Python: filter', lambda: [row for row in rows if row[1] >= 'City 2' and row[6] > 500.5])
measure('Python: sums of groups', lambda: sums(rows))
del rows
frame = measure('pandas: read', lambda: pandas.read_sql('select * from bills', books))
measure('pandas: sort', lambda: frame.sort_values(['city', 'amount']))
measure('pandas: filter', lambda: frame[(frame.city >= 'City 2') & (frame.amount > 500.5)])
measure('pandas: sums of groups', lambda: frame.groupby('city').amount.sum())
os.remove(file)
