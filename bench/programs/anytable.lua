-- Records with fields of any kind in tables, filtered, changed and totalled.
local towns = {"Rome", "Oslo", "Bern", "Wien"}
local people = {}
for i = 1, 4000 do
  people[i] = {name = "Person " .. i, age = i * 7 % 90, town = towns[i % 4 + 1], income = i * 77 % 5000 + 0.25, member = i % 3 == 0}
end
local adults, total, by_town = 0, 0, {}
for _ = 1, 80 do
  for _, d in ipairs(people) do
    if d.age >= 18 then
      adults = adults + 1
      total = total + d.income
      if d.member then d.income = d.income + 1 end
      by_town[d.town] = (by_town[d.town] or 0) + 1
    end
  end
end
print(string.format("%d adults, income %.2f", adults, total))
for _, town in ipairs(towns) do print(town .. " " .. by_town[town]) end
