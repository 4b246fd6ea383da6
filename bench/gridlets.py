#!/usr/bin/env python3
"""The Gridlet engine beside Python, pandas and Qt 6, over rows of ten columns, half of them texts: a million, and below
the line a hundred thousand.

    bench/gridlets.py build/release/bin

Processor time in ms, the best of three; a million rows are read once. It needs python3-pandas and python3-pyqt6, and no
screen."""
import csv, io, json, operator, os, sqlite3, subprocess, sys, tempfile, time

import pandas

TIMES = 3
FEW = 100_000
TYPED = ('9', '99', '999')

# A window that shows the rows, in which somebody types what he looks for.
PROGRAM = {
    'shown.sra': """global type shown from application
end type

type prototypes
    function longlong clock () library "libc.so.6"
end prototypes

type variables
    longlong started = 0
end variables

private subroutine tell (string what)
    FileWrite(1, what + "~t" + String((clock() - started) / 1000.0))
end subroutine

event open
    w_bills list
    long i
    FileOpen("times.txt", fileline, filewrite, fileexclusive, filereplace)
    sqlca.connecttext = "few.db"
    connect;
    Open(list)
    list.rows.SetTransObject(sqlca)
    Yield()
    for i = 1 to 3
        started = clock()
        list.rows.Retrieve()
        Yield()
        tell("shown")
    end for
    for i = 1 to 3
        started = clock()
        list.rows.SetFilter("Pos(customer, '" + Fill("9", i) + "') > 0")
        list.rows.Filter()
        Yield()
        tell("typed filter")
    end for
    Close(list)
end event
""",
    'w_bills.srw': """global type w_bills from window
    width = 4000, height = 2400
end type

type rows from gridlet within w_bills
    width = 3900, height = 2200
    gridletname = "bills"
end type
""",
    'bills.zur': """retrieve
    select * from bills;
end retrieve

long id
string city, customer, street, state, note
decimal{2} amount
long pieces
date since
double weight
"""}


def resident():
    with open('/proc/self/statm') as file: return int(file.read().split()[1]) * os.sysconf('SC_PAGESIZE') / 2**20


def measure(work, times=TIMES, prepare=lambda: None):
    best = None
    for _ in range(times):
        prepare()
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


def measure_window(folder, programs):
    source = os.path.join(folder, 'shown')
    os.mkdir(source)
    for name, text in PROGRAM.items():
        with open(os.path.join(source, name), 'w') as file: file.write(text)
    subprocess.run([os.path.abspath(os.path.join(programs, 'orvant')), source], cwd=folder, check=True,
                   env=dict(os.environ, OV_SCREEN='memory'))
    best = {}
    with open(os.path.join(folder, 'times.txt')) as file:
        for name, spent in (line.split('\t') for line in file): best[name] = min(float(spent), best.get(name, 1e9))
    return best


def measure_engine(programs):
    told = subprocess.run([os.path.join(programs, 'bench_gridlets'), '--benchmark_format=json', f'--benchmark_repetitions={TIMES}'],
                          check=True, capture_output=True, text=True).stdout
    engine = {}
    for each in json.loads(told)['benchmarks']:
        if each['run_type'] != 'iteration': continue
        name = each['run_name'].split('/')[0]
        engine[name] = min(each['cpu_time'], engine.get(name, each['cpu_time']))
        # Later rows take the memory of those before.
        if 'MiB' in each: engine.setdefault('memory in MiB', each['MiB'])
    return engine


def empty(books):
    books.execute('delete from copies')
    books.commit()


def save(books, rows):
    books.executemany('insert into copies values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)', rows)
    books.commit()


def save_edited(books, rounds=iter(range(TIMES))):
    text = f'seen {next(rounds)}'
    books.executemany('update copies set note = ? where id = ?', ((text, i * 100 + 1) for i in range(1000)))
    books.commit()


def to_csv(rows):
    text = io.StringIO()
    csv.writer(text).writerows(rows)
    return text.getvalue()


def measure_python(books, few):
    found, rows = measure_reading(lambda: books.execute('select * from bills').fetchall())
    found['sort'], _ = measure(lambda: sorted(rows, key=operator.itemgetter(1, 6)))
    found['filter'], _ = measure(lambda: [row for row in rows if row[1] >= 'City 2' and row[6] > 500.5])
    found['sum_groups'], _ = measure(lambda: sums(rows))
    rows = rows[:FEW]
    found['write_csv'], text = measure(lambda: to_csv(rows))
    found['read_csv'], _ = measure(lambda: list(csv.reader(io.StringIO(text))))
    found['write_json'], text = measure(lambda: json.dumps(rows))
    found['read_json'], _ = measure(lambda: json.loads(text))
    found['save_new'], _ = measure(lambda: save(few, rows), prepare=lambda: empty(few))
    found['save_edited'], _ = measure(lambda: save_edited(few))
    return found


def measure_pandas(books, few):
    found, frame = measure_reading(lambda: pandas.read_sql('select * from bills', books))
    found['sort'], _ = measure(lambda: frame.sort_values(['city', 'amount']))
    found['filter'], _ = measure(lambda: frame[(frame.city >= 'City 2') & (frame.amount > 500.5)])
    found['sum_groups'], _ = measure(lambda: frame.groupby('city').amount.sum())
    frame = frame[:FEW]
    found['write_csv'], text = measure(lambda: frame.to_csv(index=False))
    found['read_csv'], _ = measure(lambda: pandas.read_csv(io.StringIO(text)))
    found['write_json'], text = measure(lambda: frame.to_json(orient='records'))
    found['read_json'], _ = measure(lambda: pandas.read_json(io.StringIO(text)))
    found['save_new'], _ = measure(lambda: frame.to_sql('copies', few, if_exists='append', index=False),
                                   prepare=lambda: empty(few))
    found['shown'], _ = measure(lambda: pandas.read_sql('select * from bills', few))  # read, at least
    found['typed filter'], _ = measure(lambda: frame[frame.customer.str.contains(TYPED[-1], regex=False)])
    return found


def measure_qt(_, few):
    """Its own model of a database has no such type here, and a model of its items would take seconds to fill."""
    os.environ['QT_QPA_PLATFORM'] = 'offscreen'
    from PyQt6 import QtCore, QtWidgets

    class Rows(QtCore.QAbstractTableModel):
        def __init__(self, rows):
            super().__init__()
            self.rows = rows

        def rowCount(self, parent=QtCore.QModelIndex()): return 0 if parent.isValid() else len(self.rows)
        def columnCount(self, parent=QtCore.QModelIndex()): return 0 if parent.isValid() else len(self.rows[0])

        def data(self, index, role=0):
            return self.rows[index.row()][index.column()] if role == QtCore.Qt.ItemDataRole.DisplayRole else None

    application = QtWidgets.QApplication(['bench'])
    view = QtWidgets.QTableView()
    view.resize(800, 600)

    def show():
        view.setModel(Rows(few.execute('select * from bills').fetchall()))
        view.show()
        application.processEvents()
        return view.model()

    found = {}
    found['shown'], model = measure(show)
    names = QtCore.QStringListModel([row[2] for row in model.rows])
    filtered = QtCore.QSortFilterProxyModel()
    filtered.setSourceModel(names)
    view.setModel(filtered)

    def type_next(typed=iter(TYPED)):
        filtered.setFilterFixedString(next(typed))
        application.processEvents()

    found['typed filter'], _ = measure(type_next)
    return found


def in_own_process(work, *files):
    """So that nobody takes memory that another has left."""
    reader, writer = os.pipe()
    if os.fork() == 0:
        with os.fdopen(writer, 'w') as to: json.dump(work(*map(sqlite3.connect, files)), to)
        os._exit(0)
    os.close(writer)
    with os.fdopen(reader) as given: found = json.load(given)
    os.wait()
    return found


def fill(file, count):
    books = sqlite3.connect(file)
    for table in 'bills', 'copies':
        books.execute(f'create table {table} (id integer primary key, city text, customer text, street text, state text, '
                      'note text, amount numeric(12,2), pieces integer, since date, weight double)')
    books.execute("insert into bills with recursive n (i) as (select 1 union all select i + 1 from n where i < ?) "
                  "select i, 'City ' || (i * 7 % 2600), 'Customer ' || i, 'Long Street ' || (i % 60000), 's' || (i % 4), "
                  "i % 30, i % 600000 / 100.0, i % 100, '2026-01-02', i % 1000 / 8.0 from n", (count,))
    books.commit()
    books.close()
    return file


with tempfile.TemporaryDirectory() as folder:
    files = fill(os.path.join(folder, 'bills.db'), 1_000_000), fill(os.path.join(folder, 'few.db'), FEW)
    columns = {'engine': {**measure_engine(sys.argv[1]), **measure_window(folder, sys.argv[1])},
               'Python': in_own_process(measure_python, *files), 'pandas': in_own_process(measure_pandas, *files),
               'Qt 6': in_own_process(measure_qt, *files)}

print(f'{"":16}' + ''.join(f'{name:>10}' for name in columns))
for row in ('retrieve', 'memory in MiB', 'sort', 'filter', 'sum_groups', '', 'shown', 'typed filter', 'write_csv',
            'read_csv', 'write_json', 'read_json', 'save_new', 'save_edited'):
    print(f'{row:16}' + ''.join(f'{found[row]:10.1f}' if row in found else ' ' * 10 for found in columns.values()))
