local root, count
count = 0
local function name_of(i)
  local result, n = "", i * 7919
  for _ = 1, 5 do result = result .. string.char(97 + n % 26); n = n // 7 end
  return result .. i
end
local function make(name) count = count + 1; return {name = name, rating = 0, games = 0} end
local function find(name)
  local p = root
  while p do
    if name == p.name then return p end
    if name < p.name then
      if not p.before then p.before = make(name); return p.before end
      p = p.before
    else
      if not p.after then p.after = make(name); return p.after end
      p = p.after
    end
  end
  root = make(name)
  return root
end
local function play(first, second, points)
  local expected = 1 / (1 + 10 ^ ((second.rating - first.rating) / 400))
  first.rating = first.rating + 20 * (points - expected)
  second.rating = second.rating - 20 * (points - expected)
  first.games = first.games + 1
  second.games = second.games + 1
end
local function print_strong(p)
  if not p then return end
  print_strong(p.before)
  if p.rating > 1625 then print(string.format("%s %.1f %d", p.name, p.rating, p.games)) end
  print_strong(p.after)
end
local names, games = {}, 0
for i = 1, 400 do names[i] = name_of(i); find(names[i]).rating = 1200 + i * 37 % 600 end
for i = 1, 400000 do
  local a, b = i * 7 % 400 + 1, (i * 13 + 5) % 400 + 1
  if a ~= b then play(find(names[a]), find(names[b]), i % 3 / 2); games = games + 1 end
end
print(count .. " players, " .. games .. " games")
print_strong(root)
