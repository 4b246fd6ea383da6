-- Prices calls by country and time of day.
local prices = {["1"] = 900, ["44"] = 1200, ["49"] = 700, ["33"] = 1100, ["351"] = 2500, ["7"] = 4000}
local forms = {[0] = "+1 555 ", "0044-20-", "+49 (30) ", "+33.", "00351 ", "+7 "}

local function normal(number)
  return (number:gsub("^00", "+"):gsub("%D", ""))
end

local function price_of(number, seconds, hour)
  local digits, per_minute = normal(number), 5000
  for n = 3, 1, -1 do
    local p = prices[digits:sub(1, n)]
    if p then per_minute = p break end
  end
  if hour >= 20 or hour < 7 then per_minute = per_minute // 2 end
  return (math.ceil(seconds / 60) * per_minute + 50) // 100 + 5
end

local totals, all_calls = {}, 0
for i = 1, 150000 do
  local name = "customer" .. (i * 7 % 12 + 1)
  local price = price_of(forms[i % 6] .. i, i * 13 % 900 + 1, i % 24)
  totals[name] = (totals[name] or 0) + price
  all_calls = all_calls + price
end
for i = 1, 12 do print(string.format("%d: %.2f", i, totals["customer" .. i] / 100)) end
print(string.format("all %.2f", all_calls / 100))
