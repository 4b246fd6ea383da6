-- cents, and rates in ten thousandths
local desk = {}
desk.__index = desk
function desk:set(code, rate)
  local next = #self.codes + 1
  self.codes[next] = code
  self.rates[next] = rate
end
function desk:rate(code)
  local codes = self.codes
  for i = 1, #codes do
    if codes[i] == code then return self.rates[i] end
  end
  return 0
end
local function divided(a, b) return (a * 2 + b) // (b * 2) end
function desk:change(amount, given, wanted)
  if given == wanted then return amount, 0 end
  local result = divided(amount * self:rate(wanted), self:rate(given))
  local fee = math.max(50, divided(result * 125, 10000))
  if fee > result then fee = result end
  return result - fee, fee
end

local bank = setmetatable({codes = {}, rates = {}}, desk)
bank:set("EUR", 10000)
bank:set("USD", 10857)
bank:set("GBP", 8612)
bank:set("CHF", 9433)
bank:set("JPY", 1623500)
local codes = {"EUR", "USD", "GBP", "CHF", "JPY"}
local sums, fees = {0, 0, 0, 0, 0}, 0
for i = 1, 1500000 do
  local j = i % 5 + 1
  local got, fee = bank:change(i % 900 * 100 + 25, codes[j], codes[i * 3 % 5 + 1])
  sums[j] = sums[j] + got
  fees = fees + fee
end
local told = ""
for j = 1, 5 do told = told .. string.format("%.2f ", sums[j] / 100) end
print(told .. string.format("%.2f", fees / 100))
