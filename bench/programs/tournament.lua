-- Chess ratings after many tournaments, with players in a table by name.
local function name_of(i)
  local letters, n = {}, i * 7919
  for k = 1, 5 do
    letters[k] = string.char(97 + n % 26)
    n = n // 7
  end
  return table.concat(letters) .. i
end
local players, names = {}, {}
for i = 1, 400 do
  names[i] = name_of(i)
  players[names[i]] = {name = names[i], rating = 1200 + i * 37 % 600, games = 0}
end
local function play(first, second, points)
  local expected = 1 / (1 + 10 ^ ((second.rating - first.rating) / 400))
  first.rating = first.rating + 20 * (points - expected)
  second.rating = second.rating - 20 * (points - expected)
  first.games = first.games + 1
  second.games = second.games + 1
end
local games = 0
for i = 1, 400000 do
  local a, b = i * 7 % 400 + 1, (i * 13 + 5) % 400 + 1
  if a ~= b then
    play(players[names[a]], players[names[b]], i % 3 / 2)
    games = games + 1
  end
end
print(#names .. " players, " .. games .. " games")
table.sort(names)
for _, name in ipairs(names) do
  local p = players[name]
  if p.rating > 1625 then print(string.format("%s %.1f %d", name, p.rating, p.games)) end
end
