local lines, open_lines, weight = {}, 0, 0
for i = 1, 1000 do
  lines[i] = {ordered = i * 7 % 50 + 1, delivered = 0, weight = i / 8}
end
for r = 1, 5000 do
  for i = 1, 1000 do
    if lines[i].delivered < lines[i].ordered then
      lines[i].delivered = lines[i].delivered + r % 3
      weight = weight + lines[i].weight * (r % 3)
    else
      open_lines = open_lines + 1
      lines[i].delivered = 0
    end
  end
end
print(open_lines, math.floor(weight))
