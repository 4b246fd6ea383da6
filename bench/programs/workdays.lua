-- days are counted from 1970-01-01
local function days_of(y, m, d)
  if m <= 2 then y = y - 1 end
  local era = y // 400
  local yoe = y - era * 400
  local doy = (153 * (m > 2 and m - 3 or m + 9) + 2) // 5 + d - 1
  return era * 146097 + yoe * 365 + yoe // 4 - yoe // 100 + doy - 719468
end
local function easter(y)
  local a, b, c = y % 19, y // 100, y % 100
  local d, e = b // 4, b % 4
  local g = (8 * b + 13) // 25
  local h = (19 * a + b - d - g + 15) % 30
  local i, k = c // 4, c % 4
  local l = (32 + 2 * e + 2 * i - h - k) % 7
  local m = (a + 11 * h + 19 * l) // 433
  local n = (h + l - 7 * m + 90) // 25
  return days_of(y, n, (h + l - 7 * m + 33 * n + 19) % 32)
end
local holidays = {}
for y = 2020, 2035 do
  for _, d in ipairs{days_of(y, 1, 1), easter(y) - 2, easter(y) + 1, days_of(y, 5, 1), easter(y) + 39, days_of(y, 12, 25), days_of(y, 12, 26)} do
    holidays[#holidays + 1] = d
  end
end
local function is_holiday(d)
  local low, high = 1, #holidays
  while low <= high do
    local middle = (low + high) // 2
    if holidays[middle] == d then return true end
    if holidays[middle] < d then low = middle + 1 else high = middle - 1 end
  end
  return false
end
local function is_workday(d)
  local number = (d + 4) % 7
  return number ~= 0 and number ~= 6 and not is_holiday(d)
end
local function add_workdays(d, count)
  while count > 0 do
    d = d + 1
    if is_workday(d) then count = count - 1 end
  end
  return d
end
local function text(d, f) return os.date("!" .. f, d * 86400) end
local start, total = days_of(2020, 1, 1), 0
for i = 0, 200000 do
  local ordered = start + i * 7 % 5000
  local due = add_workdays(ordered, 5 + i % 20)
  total = total + due - ordered
  if i % 40000 == 0 then print(text(ordered, "%Y-%m-%d") .. " -> " .. text(due, "%a %d.%m.%Y")) end
end
print("days " .. total)
for y = 2024, 2028 do
  local count = 0
  for d = days_of(y, 1, 1), days_of(y, 12, 31) do
    if is_workday(d) then count = count + 1 end
  end
  print(y .. ": " .. count .. " workdays, easter " .. (text(easter(y), "%d %B"):gsub("^0", "")))
end
