local function parse(line)
  local fields, pos = {}, 1
  while true do
    local c = line:sub(pos, pos)
    if c == '"' then
      local finish = line:find('"', pos + 1, true)
      fields[#fields + 1] = line:sub(pos + 1, finish - 1)
      pos = finish + 1
    else
      local finish = line:find(",", pos, true) or #line + 1
      fields[#fields + 1] = line:sub(pos, finish - 1)
      pos = finish
    end
    if pos > #line then return fields end
    pos = pos + 1
  end
end
local prices, lines = {}, {}
for i = 1, 200 do prices[string.format("X%03d", i * 2)] = i * 125 end
for i = 1, 30000 do
  local price = math.floor(i * 7 % 420 * 62.5 + (i % 3 - 1) * 100 + 0.5)
  lines[i] = string.format('X%03d,"Screw, size %d",%d.%02d,box', i * 7 % 420, i % 12, price // 100, price % 100)
  if price < 0 then lines[i] = string.format('X%03d,"Screw, size %d",%.2f,box', i * 7 % 420, i % 12, price / 100) end
end
local text = table.concat(lines, "\n") .. "\n"
local up, down, same, fresh, fields = 0, 0, 0, 0
for line in text:gmatch("[^\n]+") do
  fields = parse(line)
  local price, old = math.floor(tonumber(fields[3]) * 100 + 0.5), prices[fields[1]]
  if not old then fresh = fresh + 1
  elseif price > old then up = up + 1
  elseif price < old then down = down + 1
  else same = same + 1 end
end
print("up " .. up .. ", down " .. down .. ", same " .. same .. ", new " .. fresh)
print(fields[2])
