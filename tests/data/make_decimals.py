#!/usr/bin/env python3
"""Writes decimals.txt: operation, operands and the expected text, by the rules of platform/shr/decimal.h.

Values come from Python's decimal module with far more digits than a decimal of the shared library has.
"""
import random
import struct
from decimal import ROUND_DOWN, ROUND_FLOOR, ROUND_HALF_UP, Decimal, getcontext
from pathlib import Path

getcontext().prec = 400
END = 2**112
MAX_SCALE = 33
random.seed(20)


def places(value):
    return max(0, -value.as_tuple().exponent)


def text(value):
    return format(abs(value) if value == 0 else value, "f")


def fit(value, scale):
    """The value with the most places up to scale that a magnitude can hold; fail when none will do."""
    for keep in range(min(scale, MAX_SCALE), -1, -1):
        rounded = value.quantize(Decimal(1).scaleb(-keep), ROUND_HALF_UP)
        if abs(rounded.scaleb(keep)) < END:
            return "0" if rounded == 0 and keep < scale else text(rounded)
    return "fail"


def stripped(result):
    if "." in result:
        result = result.rstrip("0").rstrip(".")
    return "0" if result == "-0" else result


def operand():
    digits = random.choice([0, 1, 2, 4, 9, 16, 19, 20, 28, 33])
    magnitude = random.randrange(10**digits)
    if random.random() < 0.1:
        magnitude = random.choice([0, 1, 5, END - 1, END // 2, 2**64, 2**64 - 1, 10**33, 10**19, 15, 25])
    scale = random.choice([0, 0, 1, 2, 2, 4, 10, 19, 30, MAX_SCALE])
    value = Decimal(magnitude).scaleb(-scale)
    return -value if magnitude and random.random() < 0.4 else value


def binary(name, a, b):
    if name == "add":
        return fit(a + b, max(places(a), places(b)))
    if name == "sub":
        return fit(a - b, max(places(a), places(b)))
    if name == "mul":
        return fit(a * b, places(a) + places(b))
    if name == "cmp":
        return str((a > b) - (a < b))
    if b == 0:
        return "fail"
    if name == "div":
        return stripped(fit(a / b, MAX_SCALE))
    return text((a % b).quantize(Decimal(1).scaleb(-max(places(a), places(b)))))


def cut(value, digits, rounding):
    rounded = value.quantize(Decimal(1).scaleb(-digits), rounding)
    if digits >= 0:
        return fit(rounded, digits) if rounded or digits <= places(value) else text(rounded)
    return fit(Decimal(int(rounded)), 0)


lines = []
for name in ["add", "sub", "mul", "div", "mod", "cmp"]:
    for _ in range(250):
        a, b = operand(), operand()
        if random.random() < 0.15:
            b = a if random.random() < 0.5 else -a
        lines.append(f"{name} {text(a)} {text(b)} {binary(name, a, b)}")
for name, rounding in [("round", ROUND_HALF_UP), ("truncate", ROUND_DOWN)]:
    for _ in range(150):
        a, digits = operand(), random.choice([-34, -3, -1, 0, 1, 2, 4, 18, 30, 33])
        if random.random() < 0.4:
            a = Decimal(random.randrange(-2000, 2000) * 5).scaleb(-random.randrange(5))
        lines.append(f"{name} {text(a)} {digits} {cut(a, digits, rounding)}")
for _ in range(100):
    a, n = Decimal(random.randrange(-3000, 3000)).scaleb(-random.randrange(4)), random.randrange(0, 40)
    exact = a**n
    result = fit(exact, places(exact))
    name = "power" if result == "fail" or Decimal(result) == exact else "power_about"
    lines.append(f"{name} {text(a)} {n} {stripped(result)}")
for _ in range(200):
    value = random.choice(
        [
            random.uniform(-1000, 1000),
            round(random.uniform(-1e6, 1e6), random.randrange(6)),
            float(random.randrange(-(2**60), 2**60)),
            random.uniform(0, 1) * 10.0 ** random.randrange(-12, 36),
            struct.unpack("<d", struct.pack("<Q", random.randrange(2**63)))[0],
        ]
    )
    if value != value or value in (float("inf"), float("-inf")):
        continue
    exact = Decimal(repr(value))
    if exact == exact.to_integral_value():
        exact = exact.quantize(Decimal(1))
    lines.append(f"from_double {value.hex()} - {fit(exact, places(exact))}")
for _ in range(200):
    a = operand()
    lines.append(f"to_double {text(a)} - {float(a).hex()}")
    lines.append(f"to_longlong {text(a)} - {(int(a) + 2**63) % 2**64 - 2**63}")

Path(__file__).with_name("decimals.txt").write_text("\n".join(lines) + "\n")
