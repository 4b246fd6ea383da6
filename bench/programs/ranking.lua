local function insert_sorted(scores, names, score, name)
  local at = #scores
  while at > 0 do
    if scores[at] >= score then break end
    scores[at + 1] = scores[at]
    names[at + 1] = names[at]
    at = at - 1
  end
  scores[at + 1] = score
  names[at + 1] = name
end
local total = 0.0
for r = 1, 2000 do
  local scores, names = {}, {}
  for i = 1, 100 do
    insert_sorted(scores, names, (i * 7919 + r) % 1009 / 8, "player" .. i)
  end
  total = total + scores[1] + #names[1]
end
print(math.floor(total))
