local function split(text, separator)
  local parts, from = {}, 1
  local at = text:find(separator, 1, true)
  while at do
    parts[#parts + 1] = text:sub(from, at - 1)
    from = at + 1
    at = text:find(separator, from, true)
  end
  parts[#parts + 1] = text:sub(from)
  return parts
end
local lines, pieces, total = {}, 0, 0
for i = 1, 1000 do lines[i] = "article " .. i .. ";" .. i % 17 .. ";" .. i / 4 end
for r = 1, 400 do
  for i = 1, 1000 do
    local parts = split(lines[i], ";")
    pieces = pieces + tonumber(parts[2])
    total = total + tonumber(parts[2]) * tonumber(parts[3])
  end
end
print(pieces, math.floor(total))
