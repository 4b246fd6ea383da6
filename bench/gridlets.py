#!/usr/bin/env python3
"""The Gridlet engine beside Python and pandas, over a million rows of ten columns, half of them texts.

    bench/gridlets.py build/release/bin/bench_gridlets

Processor time in ms, the best of three; reading is done once."""
import json, operator, os, sqlite3, subprocess, sys, tempfile, time

import pandas

TIMES = 3


def resident():
    with open('/proc/self/statm') as file: return int(file.read().split()[1]) * os.sysconf('SC_PAGESIZE') / 2**20


def measure(work, times=TIMES):
    best = None
    for _ in range(times):
        start = time.process_time()
        result = work()
        spent = (time.process_time() - start) * 1000
        best = spent if best is None else min(best, spent)
    return best, result


def measure_reading(read):
    before = resident()
    spent, rows = measure(read, 1)
    return {'retrieve': spent, 'memory in MiB': resident() - before}, rows


def sums(rows):
    totals = {}
    for row in rows: totals[row[1]] = totals.get(row[1], 0) + row[6]
    return totals


def measure_engine(program):
    told = subprocess.run([program, '--benchmark_format=json', f'--benchmark_repetitions={TIMES}'],
                          check=True, capture_output=True, text=True).stdout
    engine = {}
    for each in json.loads(told)['benchmarks']:
        if each['run_type'] != 'iteration': continue
        name = each['run_name'].split('/')[0]
        engine[name] = min(each['cpu_time'], engine.get(name, each['cpu_time']))
        # Later rows take the memory of those before.
        if 'MiB' in each: engine.setdefault('memory in MiB', each['MiB'])
    return engine


def measure_python(books):
    found, rows = measure_reading(lambda: books.execute('select * from bills').fetchall())
    found['sort'], _ = measure(lambda: sorted(rows, key=operator.itemgetter(1, 6)))
    found['filter'], _ = measure(lambda: [row for row in rows if row[1] >= 'City 2' and row[6] > 500.5])
    found['sum_groups'], _ = measure(lambda: sums(rows))
    return found


def measure_pandas(books):
    found, frame = measure_reading(lambda: pandas.read_sql('select * from bills', books))
    found['sort'], _ = measure(lambda: frame.sort_values(['city', 'amount']))
    found['filter'], _ = measure(lambda: frame[(frame.city >= 'City 2') & (frame.amount > 500.5)])
    found['sum_groups'], _ = measure(lambda: frame.groupby('city').amount.sum())
    return found


def in_own_process(work, file):
    """So that nobody takes memory that another has left."""
    reader, writer = os.pipe()
    if os.fork() == 0:
        with os.fdopen(writer, 'w') as to: json.dump(work(sqlite3.connect(file)), to)
        os._exit(0)
    os.close(writer)
    with os.fdopen(reader) as given: found = json.load(given)
    os.wait()
    return found


with tempfile.TemporaryDirectory() as folder:
    file = os.path.join(folder, 'bills.db')
    books = sqlite3.connect(file)
    books.execute('create table bills (id integer primary key, city text, customer text, street text, state text, '
                  'note text, amount numeric(12,2), pieces integer, since date, weight double)')
    books.execute("insert into bills with recursive n (i) as (select 1 union all select i + 1 from n where i < 1000000) "
                  "select i, 'City ' || (i * 7 % 2600), 'Customer ' || i, 'Long Street ' || (i % 60000), 's' || (i % 4), "
                  "i % 30, i % 600000 / 100.0, i % 100, '2026-01-02', i % 1000 / 8.0 from n")
    books.commit()
    books.close()
    columns = {'engine': measure_engine(sys.argv[1]), 'Python': in_own_process(measure_python, file),
               'pandas': in_own_process(measure_pandas, file)}

print(f'{"":16}' + ''.join(f'{name:>10}' for name in columns))
for row in ('retrieve', 'memory in MiB', 'sort', 'filter', 'sum_groups'):
    print(f'{row:16}' + ''.join(f'{found[row]:10.1f}' for found in columns.values()))
