return {
	Items = {
		Sword = { Price = 100, MaxOwned = 1 },
		Shield = { Price = 60, MaxOwned = 1 },
		HealthPotion = { Price = 25, MaxOwned = 5 },
	},
}
