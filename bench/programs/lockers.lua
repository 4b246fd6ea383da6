local function free_locker(all_of_them)
  for i = 1, #all_of_them do
    if all_of_them[i].renter == "" then return i end
  end
  return 0
end
local lockers, rentals, denied, overdue, today = {}, 0, 0, 0, 0
for i = 1, 60 do lockers[i] = {code = "L" .. i, renter = "", until_day = 0, times = 0} end
for i = 1, 200000 do
  if i % 10 == 0 then
    today = today + 1
    for k = 1, 60 do
      if lockers[k].renter ~= "" and lockers[k].until_day < today then
        lockers[k].renter = ""
        overdue = overdue + 1
      end
    end
  end
  local k = free_locker(lockers)
  if k == 0 then denied = denied + 1
  else
    lockers[k].renter = "Customer " .. i % 300
    lockers[k].until_day = today + i % 9
    lockers[k].times = lockers[k].times + 1
    rentals = rentals + 1
  end
end
local key = ""
for i = 1, 60 do if lockers[i].times > 1350 then key = key .. lockers[i].code end end
print(rentals, denied, overdue, key)
