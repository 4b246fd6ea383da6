-- Compares what was counted in the store with what should be there.
local articles, by_code = {}, {}
local kinds = {"bolt", "nut", "washer", "hinge", "screw", "hook"}
for i = 1, 2000 do
  local a = {code = tostring(i + 5000), name = kinds[i % 6 + 1] .. " " .. (i % 40 + 3) .. " mm",
    price = i * 37 % 900 + 5, expected = i * 11 % 150, counted = 0, place = i}
  articles[i] = a
  by_code[a.code] = a
end

local function count(scan, round)
  local code, pieces = scan:match("^(.-)%*(%d+)$")
  local a = code and by_code[code]
  if not a then return false end
  a.counted = a.counted + tonumber(pieces)
  a.last_counted = {year = 2026, month = round % 12 + 1, day = a.place % 28 + 1}
  return true
end

local function differences()
  local result = {}
  for _, a in ipairs(articles) do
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
  table.sort(found, before)
  local gain, loss = 0, 0
  for _, d in ipairs(found) do
    if d.value > 0 then gain = gain + d.value else loss = loss - d.value end
  end
  print("round " .. round .. ": " .. #found .. " differ, more " .. money(gain) .. ", less " .. money(loss))
  for i = 1, 3 do
    local d = found[i]
    local on = d.what.last_counted
    print(string.format("  %s %s %d = %s on %d-%02d-%02d", d.what.code, d.what.name, d.pieces, money(d.value), on.year, on.month, on.day))
  end
  for _, a in ipairs(articles) do a.expected, a.counted = a.counted, 0 end
end
print(counts .. " counts, " .. wrong .. " wrong")
