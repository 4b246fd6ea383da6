-- Pension points of insured people over working lives; points in ten thousandths.
local function start_career(i) return {name = "Person " .. i, birth_year = 1950 + i % 25, years = 0, gaps = 0, points = 0} end
local function wage(i, year)
  if (i + year) % 11 == 0 then return 0 end
  return 18000 + i * 37 % 30000 + (year - 1980) * 420
end
local function add_year(c, year, earned)
  local age = year - c.birth_year
  if age < 18 or age > 65 then return end
  if earned == 0 then c.gaps = c.gaps + 1 return end
  local average = 15000 + (year - 1980) * 650
  c.points = c.points + math.min((2 * earned * 10000 + average) // (2 * average), 20000)
  c.years = c.years + 1
end
local function pension(c)
  if c.years < 5 then return 0 end
  local result = (c.points * 376 + 500) // 1000
  if c.gaps > 3 then result = (result * 97 + 50) // 100 end
  return result
end
local pensions, last, points = 0, 0, 0
for i = 1, 40000 do
  local c = start_career(i)
  for year = 1980, 2024 do add_year(c, year, wage(i, year)) end
  last = pension(c)
  pensions = pensions + last
  points = points + c.points
end
print(string.format("pensions %.2f last %.2f points %.4f", pensions / 100, last / 100, points / 10000))
