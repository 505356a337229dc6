import { expect, test } from 'vitest'
import { classifyMention, inferScriptClass } from './mentions.ts'

test.each([
  ['12345678', 'asset 12345678'],
  ['1234567', undefined],
  ['rbxassetid://123', 'asset 123'],
  ['rbxasset://123456', 'asset 123456'],
  ['Door.server.luau', 'script Door.server.luau Script'],
  ['Door.client.lua', 'script Door.client.lua LocalScript'],
  ['SharedDoors.luau', 'script SharedDoors.luau ModuleScript'],
  ['ServerScriptService.Main', 'script Main Script'],
  ['game.StarterPlayer.StarterPlayerScripts.CameraController', 'script CameraController LocalScript'],
  ['ReplicatedStorage/Combat.DamageModule', 'script DamageModule ModuleScript'],
  ['Workspace.Spawn Point', 'instance Spawn Point'],
  ['game.Players', 'instance Players'],
  ['game.SoundService', 'script SoundService Script'],
  ['Workspace.Gravity/2', undefined],
  ['Workspace.Gravity / scale', undefined],
  ['Workspace.Gravity - drag', undefined],
  ['Workspace.Map/2nd-Floor', 'instance 2nd-Floor'],
  ['Workspace', undefined],
  ['Workspace/Door', undefined],
  ['Workspace.Door = nil', undefined],
  ['Workspace.Big  Door', undefined],
  ['workspace.Door', undefined],
  ['', undefined],
  [`Workspace.${'x'.repeat(120)}`, undefined],
])('`%s` names %s', (raw, expected) => {
  const mention = classifyMention(raw)
  const words = mention && [mention.kind, mention.label, mention.kind === 'script' && mention.scriptClass]
  expect(words ? words.filter(Boolean).join(' ') : undefined).toBe(expected)
})

test.each([
  ['game.StarterGui.Shop', undefined, 'LocalScript'],
  ['game.ServerStorage.SharedData', undefined, 'ModuleScript'],
  ['game.StarterGui.Shop', ' ModuleScript ', 'ModuleScript'],
  ['game.Workspace.Door', 'Folder', 'Script'],
] as const)('a script at %s told to be %s is a %s', (path, explicit, expected) => {
  expect(inferScriptClass(path, explicit)).toBe(expected)
})
