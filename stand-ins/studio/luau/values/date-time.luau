-- Moments in time. Local time is universal time here.

local scheduler = require("scheduler")
local types = require("types")

local methods = {}

function methods.ToIsoDate(self)
	return os.date("!%Y-%m-%dT%H:%M:%SZ", self.UnixTimestamp)
end

function methods.ToUniversalTime(self)
	local date = os.date("!*t", self.UnixTimestamp)
	return {
		Year = date.year,
		Month = date.month,
		Day = date.day,
		Hour = date.hour,
		Minute = date.min,
		Second = date.sec,
		Millisecond = self.UnixTimestampMillis % 1000,
	}
end
methods.ToLocalTime = methods.ToUniversalTime

local WHOLE_FORMATS = {
	L = "MM/DD/YYYY",
	LL = "MMMM D, YYYY",
	LLL = "MMMM D, YYYY h:mm A",
	LT = "h:mm A",
	LTS = "h:mm:ss A",
}
-- stylua: ignore
local DATE_TOKENS = {
	YYYY = "%Y", YY = "%y", MMMM = "%B", MMM = "%b", MM = "%m", M = "%m", DD = "%d", D = "%d", dddd = "%A", ddd = "%a",
	HH = "%H", H = "%H", hh = "%I", h = "%I", mm = "%M", ss = "%S", A = "%p",
}

function methods.FormatUniversalTime(self, format)
	local rest, text = WHOLE_FORMATS[format] or types.expect(format, 1, "string"), ""
	while rest ~= "" do
		-- A token is one letter, repeated.
		local first = string.match(rest, "^%a")
		local token = if first then string.match(rest, `^{first}+`) else string.sub(rest, 1, 1)
		local part = DATE_TOKENS[token] and os.date("!" .. DATE_TOKENS[token], self.UnixTimestamp) or token
		text ..= if #token == 1 then string.gsub(part, "^0(%d)", "%1") else part
		rest = string.sub(rest, #token + 1)
	end
	return text
end
methods.FormatLocalTime = methods.FormatUniversalTime

local makeDate = types.define("DateTime", {
	methods = methods,
	operators = {
		__eq = function(a, b) return a.UnixTimestampMillis == b.UnixTimestampMillis end,
		__tostring = function(self) return tostring(self.UnixTimestampMillis) end,
	},
})

local function dateFromMillis(millis)
	return makeDate({ UnixTimestampMillis = millis, UnixTimestamp = millis // 1000 })
end

local function dateFromParts(year, month, day, hour, minute, second, millis)
	local date = { year = year or 1970, month = month or 1, day = day or 1, hour = hour or 0, min = minute or 0, sec = second or 0 }
	return dateFromMillis(os.time(date) * 1000 + (millis or 0))
end

return {
	fromUniversalTime = dateFromParts,
	fromLocalTime = dateFromParts,
	fromIsoDate = function(text)
		local year, month, day, hour, minute, second = string.match(text, "^(%d+)-(%d+)-(%d+)T?(%d*):?(%d*):?(%d*)")
		return if year
			then dateFromParts(tonumber(year), tonumber(month), tonumber(day), tonumber(hour), tonumber(minute), tonumber(second))
			else nil
	end,
	now = function() return dateFromMillis(math.floor(scheduler.unixTime() * 1000)) end,
	fromUnixTimestamp = function(seconds) return dateFromMillis(seconds * 1000) end,
	fromUnixTimestampMillis = dateFromMillis,
}
