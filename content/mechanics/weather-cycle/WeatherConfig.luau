-- The server reads the order and the durations; clients read the looks.

export type WeatherState = {
	duration: number,
	brightness: number,
	ambient: Color3,
	outdoorAmbient: Color3,
	density: number,
	haze: number,
	tint: Color3,
	rainRate: number,
}

local states: { [string]: WeatherState } = {
	Clear = {
		duration = 90,
		brightness = 3,
		ambient = Color3.fromRGB(100, 100, 100),
		outdoorAmbient = Color3.fromRGB(130, 130, 130),
		density = 0.25,
		haze = 0,
		tint = Color3.fromRGB(199, 215, 235),
		rainRate = 0,
	},
	Rain = {
		duration = 60,
		brightness = 1.2,
		ambient = Color3.fromRGB(60, 65, 75),
		outdoorAmbient = Color3.fromRGB(70, 75, 85),
		density = 0.45,
		haze = 2,
		tint = Color3.fromRGB(120, 130, 145),
		rainRate = 400,
	},
	Fog = {
		duration = 60,
		brightness = 1.6,
		ambient = Color3.fromRGB(110, 110, 115),
		outdoorAmbient = Color3.fromRGB(140, 140, 145),
		density = 0.7,
		haze = 4,
		tint = Color3.fromRGB(190, 195, 200),
		rainRate = 0,
	},
}

return {
	transitionSeconds = 8,
	order = { "Clear", "Rain", "Fog" },
	states = states,
}
