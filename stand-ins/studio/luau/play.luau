-- Starting and ending the game: a server's and a client's copy of the place, which live until Stop.

local instances = require("instances")
local joints = require("joints")
local mirror = require("mirror")
local players = require("services/players")
local scheduler = require("scheduler")
local scripts = require("scripts")
local values = require("values")
local worlds = require("worlds")

local play = {}

-- How long a server that shuts down waits for its BindToClose callbacks.
local CLOSING_SECONDS = 30

-- How far around the character a client has the parts of a place that streams, and how often more of them come.
local STREAMED_STUDS = 1024
local STREAMING_SECONDS = 0.5

local get, state = instances.get, instances.state

-- A player's own character moves on the client, and the server follows.
local function followCharacter(client)
	return {
		propertyChanged = function(_, instance, name)
			local origin = state(instance).origin
			local character = get(client.localPlayer, "Character")
			if name == "CFrame" and origin and character and instances.isInside(instance, character) then
				joints.carry(function()
					instances.set(origin, name, get(instance, name))
				end)
			end
		end,
		attributeChanged = function() end,
		tagChanged = function() end,
	}
end

local function startScripts(world)
	world.running = true
	instances.each(world.game, function(instance)
		if instances.isA(instance, "BaseScript") then
			scripts.consider(instance)
		end
	end)
	scheduler.settle()
end

-- The channels that Roblox opens for the chat.
local function openChat(server)
	local channels = instances.create("Folder")
	instances.set(channels, "Name", "TextChannels")
	for _, name in { "RBXGeneral", "RBXSystem" } do
		local channel = instances.create("TextChannel")
		instances.set(channel, "Name", name)
		instances.setParent(channel, channels)
	end
	instances.setParent(channels, server:service("TextChatService"))
end

function play.startServer(game: any): any
	local server = worlds.create("Server", game)
	startScripts(server)
	return server
end

local function spawn(server, player)
	if state(player).world and get(server:service("Players"), "CharacterAutoLoads") then
		players.spawn(player)
	end
end

-- One more player, who has no client: the character stands wherever the server puts it.
function play.addGuest(server: any): any
	local player = players.join(server)
	-- Scripts hear of the player before the first character, and may have sent the player away.
	scheduler.settle()
	spawn(server, player)
	return player
end

function play.startClient(server: any): any
	local player = players.join(server)
	local streams = get(server:service("Workspace"), "StreamingEnabled")
	local client = worlds.create("Client", mirror.copy(server.game, streams))
	client.localPlayer = state(player).twin
	server.mirror = mirror.create(server, client)
	client.mirror = followCharacter(client)
	players.equip(client)
	openChat(server)
	startScripts(client)
	if streams then
		-- What stands around the player comes after the client's scripts have begun.
		local function arrive()
			if not client.closed then
				local character = get(player, "Character")
				server.mirror:stream(if character then character:GetPivot().Position else values.Vector3.zero, STREAMED_STUDS)
				scheduler.later(server.context, arrive, STREAMING_SECONDS)
			end
		end
		arrive()
	end
	return client
end

-- The first character comes some time after its player.
function play.spawnPlayer(server: any, client: any)
	spawn(server, state(client.localPlayer).origin)
end

-- Gives the game the moment to save that Roblox gives it, then lets go of it.
function play.stop(server: any, client: any?)
	for _, player in server:service("Players"):GetPlayers() do
		players.leave(player)
	end
	scheduler.settle()
	local threads = {}
	for _, callback in server.closing do
		table.insert(threads, scheduler.spawn(server.context, callback))
	end
	scheduler.settle()
	local deadline = scheduler.now() + CLOSING_SECONDS
	for _, thread in threads do
		while coroutine.status(thread) ~= "dead" and scheduler.now() < deadline do
			scheduler.advance(scheduler.FRAME)
			scheduler.wakeSleepers()
		end
	end
	server:close()
	if client then
		client:close()
	end
end

return play
