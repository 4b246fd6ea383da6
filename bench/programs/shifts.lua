local timeclock = {}
timeclock.__index = timeclock
function timeclock.new() return setmetatable({worked = 0, early = 0, over = 0, opening = 7 * 3600}, timeclock) end
function timeclock:stamp(came, went)
  if came < self.opening then self.early = self.early + (self.opening - came) // 60 end
  local seconds = went - came - 1800
  if seconds > 25200 then self.over = self.over + seconds - 25200 end
  self.worked = self.worked + seconds
end
local clock, hours, seed = timeclock.new(), 0, 2
for i = 1, 600000 do
  seed = (seed * 75 + 74) % 65537
  local came = (5 + seed % 6) * 3600 + seed % 60 * 60
  local went = came + 6 * 3600 + seed % 7200
  local pause = came + 4 * 3600
  if pause // 3600 == 12 or (pause // 3600 == 13 and pause // 60 % 60 < 30) then hours = hours + 1 end
  clock:stamp(came, went)
end
print(clock.worked, clock.early, clock.over, hours)
