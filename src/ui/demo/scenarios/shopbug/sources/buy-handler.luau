BuyItem.OnServerInvoke = function(player, itemName)
	local item = Config.Items[itemName]
	if not item then
		return false, "Unknown item"
	end
	if purchasing[player] then
		return false, "Purchase in progress"
	end

	purchasing[player] = true
	local ok, bought, reason = pcall(purchase, player, itemName, item)
	purchasing[player] = nil
	if not ok then
		warn(`[Shop] {player.Name} could not buy {itemName}: {bought}`)
		return false, "Purchase failed"
	end
	return bought, reason
end
