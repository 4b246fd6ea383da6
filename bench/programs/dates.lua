local first = os.time{year = 2020, month = 1, day = 1, hour = 12}
local total, late = 0, 0
for i = 1, 300000 do
  local due = first + i % 3000 * 86400
  local parts = os.date("!*t", due)
  total = total + parts.day + parts.month * 31
  if parts.wday == 1 then due = due + 86400; parts = os.date("!*t", due) end
  late = late + (due - first) // 86400
  if parts.year == 2024 then total = total + 1 end
end
print(total, late)
