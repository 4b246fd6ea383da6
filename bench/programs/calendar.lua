local function is_leap(year) return (year % 4 == 0 and year % 100 ~= 0) or year % 400 == 0 end
local function days_in(month, year)
  if month == 2 then
    if is_leap(year) then return 29 end
    return 28
  elseif month == 4 or month == 6 or month == 9 or month == 11 then return 30 end
  return 31
end
local fridays = 0
for r = 1, 200 do
  local weekday = 1
  for year = 1900, 2100 do
    for month = 1, 12 do
      for day = 1, days_in(month, year) do
        if weekday == 5 and day == 13 then fridays = fridays + 1 end
        weekday = weekday % 7 + 1
      end
    end
  end
end
print(fridays)
