#!/usr/bin/env python3
"""Writes dates.txt: a date, its weekday (0 Sunday) and its days after 1900-01-01, from Python's datetime module."""
import random
from datetime import date
from pathlib import Path

random.seed(20)
first = date(1900, 1, 1)
days = {date(year, month, 1) for year in range(1900, 2101) for month in (1, 3)}
days |= {date.fromordinal(first.toordinal() + random.randrange(73414)) for _ in range(400)}
days |= {date(1, 1, 1), date(9999, 12, 31), date(1752, 9, 14), date(1600, 2, 29)}
lines = [f"{day.isoformat()} {day.isoweekday() % 7} {(day - first).days}" for day in sorted(days)]
Path(__file__).with_name("dates.txt").write_text("\n".join(lines) + "\n")
