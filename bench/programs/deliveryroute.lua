local sin, cos, asin, sqrt = math.sin, math.cos, math.asin, math.sqrt
local function distance(latitude1, longitude1, latitude2, longitude2)
  local radian = 3.14159265358979 / 180
  local a = sin((latitude2 - latitude1) * radian / 2)
  local b = sin((longitude2 - longitude1) * radian / 2)
  local c = a * a + cos(latitude1 * radian) * cos(latitude2 * radian) * b * b
  return 12742 * asin(sqrt(c))
end
local latitudes, longitudes, shortest, best = {}, {}, 1e9, 0
for i = 1, 60 do
  latitudes[i] = 47.0 + i * 17 % 60 / 10.0
  longitudes[i] = 6.0 + i * 23 % 60 / 10.0
end
for tour = 1, 18000 do
  local length = 0
  local from_stop = tour % 60 + 1
  for i = 1, 60 do
    local to_stop = (from_stop + tour % 59) % 60 + 1
    length = length + distance(latitudes[from_stop], longitudes[from_stop], latitudes[to_stop], longitudes[to_stop])
    from_stop = to_stop
  end
  if length < shortest then
    shortest = length
    best = tour
  end
end
print(best, string.format("%.3f", shortest))
