-- days since 1970-01-01
local function days_of(y, m, d) return os.time{year = y, month = m, day = d, hour = 12} // 86400 end
local function text(day, format) return os.date("!" .. format, day * 86400) end
local function is_workday(day) local n = (day + 4) % 7 return n ~= 0 and n ~= 6 end
local function move(day, count)
  local direction = count > 0 and 1 or -1
  while count ~= 0 do
    day = day + direction
    if is_workday(day) then count = count - direction end
  end
  return day
end
local function calculate(tasks, start)
  local last = start
  for _, t in ipairs(tasks) do
    t.starts = start
    for _, b in ipairs(t.before) do if b.ends > t.starts then t.starts = b.ends end end
    t.ends = move(t.starts, t.days)
    if t.ends > last then last = t.ends end
  end
  for i = #tasks, 1, -1 do
    local t = tasks[i]
    t.must_end = last
    for _, a in ipairs(t.after) do
      local wanted = move(a.must_end, -a.days)
      if wanted < t.must_end then t.must_end = wanted end
    end
  end
  return last
end
local function critical(tasks)
  local names, count = "", 0
  for _, t in ipairs(tasks) do
    if t.ends == t.must_end then
      count = count + 1
      if count <= 5 then names = names .. " " .. t.name end
    end
  end
  return names .. " and " .. count - 5 .. " more"
end
local latest = days_of(2026, 1, 1)
for variant = 1, 500 do
  local tasks = {}
  local function connect(a, b)
    table.insert(tasks[b].before, tasks[a])
    table.insert(tasks[a].after, tasks[b])
  end
  for i = 1, 150 do
    tasks[i] = {name = "T" .. i, days = 1 + i * variant % 13, before = {}, after = {}}
    if i > 3 then
      connect(i - 1 - i % 3, i)
      connect(i - 3, i)
    end
  end
  local finish = calculate(tasks, days_of(2026, 3, 2))
  if finish > latest then latest = finish end
  if variant % 125 == 0 then print("variant " .. variant .. " ready on " .. text(finish, "%a %d.%m.%Y") .. ", critical:" .. critical(tasks)) end
end
print("latest " .. text(latest, "%Y-%m-%d"))
