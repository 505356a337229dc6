-- Shared by the server's roll and any odds display. A pet's chance is its Weight divided by the pool's total.

export type Pet = { Name: string, Rarity: string, Weight: number }
export type Egg = { Cost: number, Pool: { Pet } }

local Eggs: { [string]: Egg } = {
	Basic = {
		Cost = 100,
		Pool = {
			{ Name = "Dog", Rarity = "Common", Weight = 60 },
			{ Name = "Cat", Rarity = "Common", Weight = 25 },
			{ Name = "Fox", Rarity = "Rare", Weight = 12 },
			{ Name = "Dragon", Rarity = "Legendary", Weight = 3 },
		},
	},
}

return { MaxPets = 50, Eggs = Eggs }
