local function order_by_end(talks)
  for i = 2, #talks do
    local moving, j = talks[i], i - 1
    while j >= 1 and talks[j].ends > moving.ends do
      talks[j + 1] = talks[j]
      j = j - 1
    end
    talks[j + 1] = moving
  end
end

local function place(talks, rooms)
  local free_from, placed = {}, 0
  for i = 1, rooms do free_from[i] = 0 end
  for _, t in ipairs(talks) do
    for room = 1, rooms do
      if free_from[room] <= t.begins then
        t.room = room
        free_from[room] = t.ends
        placed = placed + 1
        break
      end
    end
  end
  return placed
end

local seed, placed, rooms = 3, 0, 0
for _ = 1, 900 do
  local talks = {}
  for i = 1, 200 do
    seed = (seed * 421 + 1663) % 7875
    local begins = 480 + seed % 600
    talks[i] = {begins = begins, ends = begins + 15 + seed % 4 * 15, room = 0}
  end
  order_by_end(talks)
  placed = placed + place(talks, 5)
  local used = 0
  for _, t in ipairs(talks) do used = math.max(used, t.room) end
  rooms = rooms + used
end
print(placed .. " talks in " .. rooms .. " rooms")
