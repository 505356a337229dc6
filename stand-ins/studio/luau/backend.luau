-- How Roblox's own servers answer the game. Tests change it with place.ask("backend", { … }).

return {
	-- Seconds that each data store request takes.
	dataStoreSeconds = 0,
	-- So many of the next data store requests fail.
	dataStoreFailures = 0,
	-- Whether Studio reaches the data stores: "allowed", "refused" by the place's settings (also told as "forbidden"), or
	-- "unpublished".
	dataStoreAccess = "allowed",
	-- Whether UpdateAsync calls its transform twice, as it does when another server has written meanwhile.
	repeatsTransforms = false,
	-- Whether the player buys what a prompt offers.
	acceptsPurchases = false,
	-- Ids of the gamepasses that the players own.
	ownedPasses = {},
	-- "allowed" or "restricted" for paid random items, or "fails"; and the seconds that the lookup takes.
	policy = "allowed",
	policySeconds = 0,
	-- How uploads of meshes, images and animations go: "accepted", "refused", "raises", or "slow" when an uploaded mesh
	-- does not load yet.
	uploads = "accepted",
	-- Whether Studio's window is minimised or covered: no frame is drawn, and pictures have a single colour.
	isCovered = false,
	-- The group that owns the game, or 0 if a user does. A game plays only the animations of its owner.
	groupId = 0,
}
