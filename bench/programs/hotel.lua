-- Days are numbers since 1970, money is whole cents.
local function days_from_civil(y, m, d)
  if m <= 2 then y = y - 1 end
  local era = y // 400
  local yoe = y - era * 400
  local doy = (153 * (m + (m > 2 and -3 or 9)) + 2) // 5 + d - 1
  return era * 146097 + yoe * 365 + yoe // 4 - yoe // 100 + doy - 719468
end
local function civil(z)
  z = z + 719468
  local era = z // 146097
  local doe = z - era * 146097
  local yoe = (doe - doe // 1460 + doe // 36524 - doe // 146096) // 365
  local doy = doe - (365 * yoe + yoe // 4 - yoe // 100)
  local mp = (5 * doy + 2) // 153
  return mp < 10 and mp + 3 or mp - 9, doy - (153 * mp + 2) // 5 + 1
end
local function round_div(a, b) return (2 * a + b) // (2 * b) end
local rooms = {}
for i = 1, 24 do
  local beds = i % 3 + 1
  rooms[i] = {beds = beds, rate = 5500 + beds * 1850, bookings = {}}
end
local function is_free(room, arrival, departure)
  for _, b in ipairs(room.bookings) do
    if arrival < b.departure and departure > b.arrival then return false end
  end
  return true
end
local function book(arrival, nights, guests)
  local departure = arrival + nights
  for i, room in ipairs(rooms) do
    if room.beds >= guests and is_free(room, arrival, departure) then
      table.insert(room.bookings, {arrival = arrival, departure = departure})
      return i
    end
  end
end
local function season_factor(day)
  local month, d = civil(day)
  if month == 7 or month == 8 then return 135 end
  if month == 12 then return d >= 20 and 150 or 110 end
  if month <= 3 then return 85 end
  return 100
end
local function price(arrival, nights, room)
  local sum = 0
  for night = arrival, arrival + nights - 1 do
    local one = round_div(room.rate * season_factor(night), 100)
    if (night + 4) % 7 == 0 then one = one - 1000 end
    sum = sum + one
  end
  if nights >= 7 then sum = round_div(sum * 9, 10) end
  return sum
end
local first = days_from_civil(2026, 1, 1)
local refused, nights, income = 0, 0, 0
for i = 1, 15000 do
  local arrival = first + i * 37 % 700
  local stay = i * 5 % 11 + 1
  local room = book(arrival, stay, i % 3 + 1)
  if room then
    income = income + price(arrival, stay, rooms[room])
    nights = nights + stay
  else
    refused = refused + 1
  end
end
local s = string.format("%d", income // 100):reverse():gsub("(%d%d%d)", "%1,"):reverse():gsub("^,", "")
print("refused " .. refused .. " nights " .. nights .. " income " .. s .. string.format(".%02d", income % 100))
