local function arrange(list)
  for i = #list - 1, 1, -1 do
    for j = 1, i do
      if list[j].day > list[j + 1].day or (list[j].day == list[j + 1].day and list[j].start > list[j + 1].start) then
        local other = list[j]
        list[j] = list[j + 1]
        list[j + 1] = other
      end
    end
  end
end
local all, seed, gaps = {}, 23, 0
local first = os.time{year = 2026, month = 3, day = 2, hour = 12}
for i = 1, 350 do all[i] = {} end
for turn = 1, 24 do
  for i = 1, 350 do
    seed = (seed * 75 + 74) % 65537
    all[i].day = first + seed % 40 * 86400
    all[i].start = (8 + seed % 9) * 60 + seed % 4 * 15
    all[i].patient = "p" .. tostring(seed)
  end
  arrange(all)
  for i = 2, 350 do
    if all[i].day == all[i - 1].day then gaps = gaps + all[i].start - all[i - 1].start end
  end
end
print(gaps, os.date("!%Y-%m-%d", all[1].day), string.format("%02d:%02d", all[350].start // 60, all[350].start % 60))
