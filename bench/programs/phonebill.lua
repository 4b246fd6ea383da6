-- Prices calls by country and time of day; prices in ten thousandths, sums in cents.
local table_of = {}
table_of.__index = table_of
function table_of.new() return setmetatable({names = {}, values = {}}, table_of) end
function table_of:place(name)
  local names = self.names
  for i = 1, #names do
    if names[i] == name then return i end
  end
  return 0
end
function table_of:put(name, value)
  local i = self:place(name)
  if i == 0 then i = #self.names + 1 end
  self.names[i] = name
  self.values[i] = value
end
function table_of:get(name)
  local i = self:place(name)
  if i > 0 then return self.values[i] end
end
function table_of:has(name) return self:place(name) > 0 end

local prices, totals = table_of.new(), table_of.new()
local function number_of(i)
  local which = i % 6
  if which == 0 then return "+1 555 " .. i
  elseif which == 1 then return "0044-20-" .. i
  elseif which == 2 then return "+49 (30) " .. i
  elseif which == 3 then return "+33." .. i
  elseif which == 4 then return "00351 " .. i end
  return "+7 " .. i
end
local function normal(number)
  local result = ""
  if number:sub(1, 2) == "00" then number = "+" .. number:sub(3) end
  for i = 2, #number do
    local c = number:sub(i, i)
    if c >= "0" and c <= "9" then result = result .. c end
  end
  return result
end
local function price_of(number, seconds, hour)
  local digits, per_minute = normal(number), 5000
  for n = 3, 1, -1 do
    if prices:has(digits:sub(1, n)) then
      per_minute = prices:get(digits:sub(1, n))
      break
    end
  end
  if hour >= 20 or hour < 7 then per_minute = per_minute // 2 end
  return (math.ceil(seconds / 60) * per_minute + 50) // 100 + 5
end

prices:put("1", 900)
prices:put("44", 1200)
prices:put("49", 700)
prices:put("33", 1100)
prices:put("351", 2500)
prices:put("7", 4000)
local all_calls = 0
for i = 1, 150000 do
  local customer = i * 7 % 12 + 1
  local price = price_of(number_of(i), i * 13 % 900 + 1, i % 24)
  local name, sum = "customer" .. customer, 0
  if totals:has(name) then sum = totals:get(name) end
  totals:put(name, sum + price)
  all_calls = all_calls + price
end
for i = 1, 12 do print(string.format("%d: %.2f", i, totals:get("customer" .. i) / 100)) end
print(string.format("all %.2f", all_calls / 100))
