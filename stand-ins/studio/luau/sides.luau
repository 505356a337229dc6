-- Members that only the server or only a client may use. While the place is edited, Studio is both.

local scheduler = require("scheduler")

local sides = {}

export type Rule = { side: "Server" | "Client", refusal: string }

-- By class and member.
local rules: { [string]: { [string]: Rule } } = {}

-- "%s" in the refusal stands for the member's name.
local function restrictTo(side)
	return function(className: string, names: string, refusal: string?)
		rules[className] = rules[className] or {}
		for name in string.gmatch(names, "%S+") do
			local text = string.gsub(refusal or `%s can only be used on the {string.lower(side)}`, "%%s", name)
			rules[className][name] = { side = side, refusal = text }
		end
	end
end

local server, client = restrictTo("Server"), restrictTo("Client")

server("DataStoreService", "GetDataStore GetGlobalDataStore GetOrderedDataStore ListDataStoresAsync", "DataStore can't be accessed from client")
server("DataStoreService", "GetRequestBudgetForRequestType")
server("MemoryStoreService", "GetHashMap GetQueue GetSortedMap")
server("MessagingService", "PublishAsync SubscribeAsync")
server("HttpService", "GetAsync PostAsync RequestAsync GetSecret", "Http requests can only be executed by game server")
server("DataModel", "BindToClose", "BindToClose can only be called on the server")
server("MarketplaceService", "ProcessReceipt", "Can only register ProcessReceipt callback on server")
server("BadgeService", "AwardBadge AwardBadgeAsync")
server("InsertService", "LoadAsset LoadAssetVersion")
server("AssetService", "LoadAssetAsync SavePlaceAsync CreatePlaceAsync")
for _, className in { "PhysicsService", "WorldRoot" } do
	server(className, "RegisterCollisionGroup UnregisterCollisionGroup RenameCollisionGroup CollisionGroupSetCollidable")
end
server("TeleportService", "TeleportAsync TeleportPartyAsync ReserveServer ReserveServerAsync GetPlayerPlaceInstanceAsync")
server("TextService", "FilterStringAsync")
server("TextChannel", "AddUserAsync ShouldDeliverCallback")
server("Players", "BanAsync UnbanAsync GetBanHistoryAsync")
server(
	"Player",
	"LoadCharacter LoadCharacterAsync LoadCharacterWithHumanoidDescription LoadCharacterWithHumanoidDescriptionAsync",
	"%s can only be called by the backend server"
)
server(
	"BasePart",
	"SetNetworkOwner GetNetworkOwner SetNetworkOwnershipAuto GetNetworkOwnershipAuto CanSetNetworkOwnership",
	"Network Ownership API can only be called from the Server."
)
server("BasePart", "UnionAsync SubtractAsync IntersectAsync")
server("RemoteFunction", "OnServerInvoke", "%s can only be implemented on the server")

client("RemoteFunction", "OnClientInvoke", "%s can only be implemented on the client")
client("RunService", "RenderStepped PreRender", "%s event can only be used from local scripts")
client("RunService", "BindToRenderStep")
client("ContextActionService", "BindAction BindActionAtPriority UnbindAction UnbindAllActions", "%s can only be called from a local script")
client("StarterGui", "SetCore GetCore SetCoreGuiEnabled", "StarterGui:%s must be called from a local script.")
client("SoundService", "PlayLocalSound", "SoundService:%s only works on a client.")
client("UserInputService", "CreateVirtualInput")
client("TextChannel", "SendAsync DisplaySystemMessage OnIncomingMessage")
client("TextChatService", "DisplayBubble OnIncomingMessage OnBubbleAdded OnChatWindowAdded")
client("TeleportService", "GetLocalPlayerTeleportData GetArrivingTeleportGui")

for _, className in { "RemoteEvent", "UnreliableRemoteEvent" } do
	server(className, "OnServerEvent")
	client(className, "OnClientEvent")
end

function sides.rulesOf(className: string): { [string]: Rule }
	return rules[className] or {}
end

function sides.check(rule: Rule?)
	if rule then
		local side = scheduler.context.world.side
		if side ~= "Edit" and side ~= rule.side then
			error(rule.refusal, 0)
		end
	end
end

return sides
