-- Compares what was counted in the store with what should be there.
local articles, codes = {}, {}
local kinds = {"bolt", "nut", "washer", "hinge", "screw", "hook"}
for i = 1, 2000 do
  articles[i] = {code = tostring(i + 5000), name = kinds[i % 6 + 1] .. " " .. (i % 40 + 3) .. " mm",
    price = i * 37 % 900 + 5, expected = i * 11 % 150, counted = 0}
  codes[i] = articles[i].code
end

local function find(code)
  local low, high = 1, #codes
  while low <= high do
    local middle = (low + high) // 2
    if codes[middle] == code then return middle end
    if codes[middle] < code then low = middle + 1 else high = middle - 1 end
  end
  return 0
end

local function count(scan, round)
  local star = scan:find("*", 1, true)
  if not star then return false end
  local place = find(scan:sub(1, star - 1))
  if place == 0 then return false end
  articles[place].counted = articles[place].counted + tonumber(scan:sub(star + 1))
  articles[place].last_counted = {year = 2026, month = round % 12 + 1, day = place % 28 + 1}
  return true
end

local function differences()
  local result = {}
  for i = 1, #articles do
    local a = articles[i]
    if a.counted ~= a.expected then
      local pieces = a.counted - a.expected
      result[#result + 1] = {what = a, pieces = pieces, value = pieces * a.price}
    end
  end
  return result
end

local function before(a, b)
  local x, y = math.abs(a.value), math.abs(b.value)
  if x ~= y then return x > y end
  return a.what.code < b.what.code
end

-- Shell's method
local function sort_differences(rows)
  local gap = #rows // 2
  while gap > 0 do
    for i = gap + 1, #rows do
      local current, j = rows[i], i
      while j > gap do
        if not before(current, rows[j - gap]) then break end
        rows[j] = rows[j - gap]
        j = j - gap
      end
      rows[j] = current
    end
    gap = gap // 2
  end
end

local function money(cents)
  local sign = cents < 0 and "-" or ""
  cents = math.abs(cents)
  return string.format("%s%d.%02d", sign, cents // 100, cents % 100)
end

local wrong, counts = 0, 0
for round = 1, 24 do
  for i = 1, 8000 do
    if not count(articles[i * 7919 % 2000 + 1].code .. "*" .. (i * round % 23), round) then wrong = wrong + 1 end
    counts = counts + 1
  end
  if not count("X9999*1", round) then wrong = wrong + 1 end
  local found = differences()
  sort_differences(found)
  local gain, loss = 0, 0
  for i = 1, #found do
    local d = found[i]
    if d.value > 0 then gain = gain + d.value else loss = loss - d.value end
  end
  print("round " .. round .. ": " .. #found .. " differ, more " .. money(gain) .. ", less " .. money(loss))
  for i = 1, 3 do
    local d = found[i]
    local on = d.what.last_counted
    print(string.format("  %s %s %d = %s on %d-%02d-%02d", d.what.code, d.what.name, d.pieces, money(d.value), on.year, on.month, on.day))
  end
  for i = 1, #articles do
    local a = articles[i]
    a.expected, a.counted = a.counted, 0
  end
end
print(counts .. " counts, " .. wrong .. " wrong")
