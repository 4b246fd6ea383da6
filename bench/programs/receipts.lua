-- whole cents, halves up
local function share(cents, part, whole) return (cents * part * 2 + whole) // (whole * 2) end

local function commas(cents)
  local s = string.format("%d", cents // 100)
  s = s:reverse():gsub("(%d%d%d)", "%1,"):reverse():gsub("^,", "")
  return string.format("%s.%02d", s, cents % 100)
end

local function total(lines, discount)
  local sum, tax = 0, 0
  for _, l in ipairs(lines) do
    local line = share(l.price * l.amount, 100 - discount, 100)
    sum = sum + line
    if l.reduced then tax = tax + share(line, 7, 107) else tax = tax + share(line, 19, 119) end
  end
  return sum, tax
end

local lines = {}
for j = 1, 8 do
  lines[j] = {price = j * 337 + 49, amount = j % 3 + 1, reduced = j % 2 == 0}
end
local sales, taxes, rounded = 0, 0, 0
for i = 1, 400000 do
  lines[i % 8 + 1].price = i % 500 + 100
  local gross, tax = total(lines, i % 4)
  sales = sales + gross
  taxes = taxes + tax
  rounded = rounded + (gross * 2 + 5) // 10 * 5
end
print("sales " .. commas(sales))
print("taxes " .. commas(taxes))
print("cash  " .. commas(rounded))
