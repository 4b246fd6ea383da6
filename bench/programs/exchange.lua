-- cents, and rates in ten thousandths
local rates = {EUR = 10000, USD = 10857, GBP = 8612, CHF = 9433, JPY = 1623500}
local codes = {"EUR", "USD", "GBP", "CHF", "JPY"}

local function divided(a, b) return (a * 2 + b) // (b * 2) end

local function change(amount, given, wanted)
  if given == wanted then return amount, 0 end
  local result = divided(amount * rates[wanted], rates[given])
  local fee = math.max(50, divided(result * 125, 10000))
  if fee > result then fee = result end
  return result - fee, fee
end

local sums, fees = {0, 0, 0, 0, 0}, 0
for i = 1, 1500000 do
  local j = i % 5 + 1
  local got, fee = change(i % 900 * 100 + 25, codes[j], codes[i * 3 % 5 + 1])
  sums[j] = sums[j] + got
  fees = fees + fee
end
local told = ""
for j = 1, 5 do told = told .. string.format("%.2f ", sums[j] / 100) end
print(told .. string.format("%.2f", fees / 100))
