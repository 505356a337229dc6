-- Services that help scripts: JSON, tags, tidying up, Studio's selection.

local classes = require("classes")
local console = require("console")
local instances = require("instances")
local json = require("json")
local scheduler = require("scheduler")
local types = require("types")
local values = require("values")

local Enum = values.Enum
local get, set, state = instances.get, instances.set, instances.state

local function nothing() end

local function newGuid(_, braces)
	local guid = string.gsub("xxxxxxxx-xxxx-4xxx-8xxx-xxxxxxxxxxxx", "x", function()
		return string.format("%X", math.random(0, 15))
	end)
	return if braces == false then guid else `\{{guid}}`
end

local function noHttp()
	error("Http requests are not enabled. Enable via game settings", 0)
end

local function tagged(self, tag)
	local found = {}
	instances.each(state(self).world.game, function(instance)
		if state(instance).tags and state(instance).tags[tag] then
			table.insert(found, instance)
		end
	end)
	return found
end

-- Collision groups by name, each with the names of those it does not collide with.
local function groupsOf(self)
	-- The workspace and the PhysicsService hold the same groups.
	local place = state(self.Parent or self)
	place.groups = place.groups or { Default = {} }
	return place.groups
end

local function group(self, name)
	return groupsOf(self)[name] or error(`Collision group {name} is not registered`, 0)
end

local collisionGroups = {
	methods = {
		RegisterCollisionGroup = function(self, name) groupsOf(self)[name] = {} end,
		UnregisterCollisionGroup = function(self, name) groupsOf(self)[name] = nil end,
		IsCollisionGroupRegistered = function(self, name) return groupsOf(self)[name] ~= nil end,
		GetRegisteredCollisionGroups = function(self)
			local list = {}
			for name in groupsOf(self) do
				table.insert(list, { name = name, mask = 0 })
			end
			return list
		end,
		CollisionGroupSetCollidable = function(self, first, second, collide)
			group(self, first)[second], group(self, second)[first] = not collide, not collide
		end,
		CollisionGroupsAreCollidable = function(self, first, second)
			return not group(self, first)[second]
		end,
	},
}

classes.describe({
	PhysicsService = collisionGroups,
	WorldRoot = collisionGroups,
	HttpService = {
		methods = {
			JSONEncode = function(_, value) return json.encode(value) end,
			JSONDecode = function(_, text) return json.decode(types.expect(text, 1, "string")) end,
			GenerateGUID = newGuid,
			UrlEncode = function(_, text)
				return (string.gsub(text, "[^%w%-%._~]", function(character)
					return string.format("%%%02X", string.byte(character))
				end))
			end,
			GetAsync = noHttp,
			PostAsync = noHttp,
			RequestAsync = noHttp,
		},
	},
	CollectionService = {
		methods = {
			GetTagged = tagged,
			GetAllTags = function(self)
				local seen, list = {}, {}
				instances.each(state(self).world.game, function(instance)
					for tag in state(instance).tags or {} do
						if not seen[tag] then
							seen[tag] = true
							table.insert(list, tag)
						end
					end
				end)
				return list
			end,
			AddTag = function(_, instance, tag) instance:AddTag(tag) end,
			RemoveTag = function(_, instance, tag) instance:RemoveTag(tag) end,
			HasTag = function(_, instance, tag) return instance:HasTag(tag) end,
			GetTags = function(_, instance) return instance:GetTags() end,
			GetInstanceAddedSignal = function(self, tag) return instances.event(self, `added {tag}`) end,
			GetInstanceRemovedSignal = function(self, tag) return instances.event(self, `removed {tag}`) end,
		},
	},
	Debris = {
		methods = {
			AddItem = function(_, instance, seconds)
				scheduler.later(scheduler.context, instances.destroy, seconds or 10, instance)
			end,
		},
	},
	Selection = {
		methods = {
			Get = function(self) return table.clone(state(self).selected or {}) end,
			Set = function(self, selected)
				state(self).selected = table.clone(selected)
				instances.fire(self, "SelectionChanged")
			end,
			Add = function(self, added)
				self:Set(table.move(added, 1, #added, #self:Get() + 1, self:Get()))
			end,
			Remove = function(self, removed)
				local left = {}
				for _, instance in self:Get() do
					if not table.find(removed, instance) then
						table.insert(left, instance)
					end
				end
				self:Set(left)
			end,
		},
	},
	ChangeHistoryService = {
		methods = {
			SetWaypoint = nothing,
			TryBeginRecording = newGuid,
			FinishRecording = nothing,
			IsRecordingInProgress = function() return false end,
		},
	},
	ScriptEditorService = {
		methods = {
			GetEditorSource = function(_, script) return get(script, "Source") end,
			UpdateSourceAsync = function(_, script, update)
				local source = update(get(script, "Source"))
				if source then
					set(script, "Source", source)
				end
			end,
		},
	},
	LogService = {
		methods = {
			ClearOutput = function() console:clear() end,
			GetLogHistory = function(self) return table.clone(state(self).world.log) end,
		},
	},
	MaterialService = {
		methods = {
			GetMaterialVariant = function(self, material, name)
				local variant = instances.findChild(self, name)
				return if variant and get(variant, "BaseMaterial") == material then variant else nil
			end,
			GetBaseMaterialOverride = function(self, material) return (state(self).overrides or {})[material] or "" end,
			SetBaseMaterialOverride = function(self, material, name)
				state(self).overrides = state(self).overrides or {}
				state(self).overrides[material] = name
			end,
		},
	},
	MessagingService = {
		methods = {
			SubscribeAsync = function(self, topic, callback) return instances.event(self, `topic {topic}`):Connect(callback) end,
			PublishAsync = function(self, topic, message)
				instances.fire(self, `topic {topic}`, { Data = message, Sent = scheduler.unixTime() })
			end,
		},
	},
	TextChannel = {
		methods = {
			DisplaySystemMessage = function(_, text) console:print(text) end,
			SendAsync = nothing,
		},
	},
	ContentProvider = { methods = { PreloadAsync = nothing, Preload = nothing } },
})

return nil
