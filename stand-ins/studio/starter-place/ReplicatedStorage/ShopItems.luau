-- What the shop sells, for the counter and for the menu.

return {
	Apple = { price = 5, order = 1 },
	Lantern = { price = 15, order = 2 },
	Umbrella = { price = 20, order = 3 },
}
