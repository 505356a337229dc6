/*
 * Supplies the gallery with sample review cards in their different states. The constants hold one
 * sample review per kind, and small wrapper components add the state and handlers that a real chat
 * would provide. The area at the end varies the samples by spreading them and overriding single
 * fields. The handlers for the final answer do nothing, so a card stays on show after a press,
 * while local choices such as a picked option still work.
 */
import { useState } from 'react'
import type { ReviewOf } from '../../../shared/reviews.ts'
import { runModeState } from '../../base/run-mode.ts'
import { realCard } from '../../demo/samples.ts'
import type { GalleryArea } from '../../gallery/area.ts'
import { EMPTY_SHEET } from './answer-sheet.ts'
import { AssetPickCard } from './asset-pick-card.tsx'
import { ActionReview, DiffReview, ExecuteReview } from './change-reviews.tsx'
import { PlanModeSwitchCard } from './plan-mode-switch-card.tsx'
import { QuestionsReview } from './questions-review.tsx'

/**
 * Indented with tabs, which the replacements for NEW_DOOR match exactly.
 */
const DOOR = `--!strict
local TweenService = game:GetService("TweenService")
local Players = game:GetService("Players")

local OPEN_ANGLE = math.rad(95)
local OPEN_SECONDS = 0.6

local DoorController = {}
DoorController.__index = DoorController

--[[
	Opens a door for whoever touches it.
	The hinge sits in the middle.
]]
function DoorController.new(model: Model)
	local self = setmetatable({}, DoorController)
	self.hinge = model:WaitForChild("Hinge") :: BasePart
	self.isOpen = false
	return self
end

function DoorController:open(touching: BasePart)
	if self.isOpen then return end
	self.isOpen = true
	local goal = { CFrame = self.hinge.CFrame * CFrame.Angles(0, OPEN_ANGLE, 0) }
	TweenService:Create(self.hinge, TweenInfo.new(OPEN_SECONDS), goal):Play()
end

function DoorController:close()
	self.isOpen = false
end

return DoorController
`
/**
 * A replace whose text is not found returns the string unchanged and raises no error, so a change
 * to DOOR must be repeated here. The last pattern runs on to the final return because `self.isOpen
 * = false` also stands in the constructor, and replace takes the first match. The result differs
 * by five added and two removed lines: +1 −1 in the comment, +3 −1 for the goal, +1 in close.
 */
const NEW_DOOR = DOOR.replace('The hinge sits in the middle.', 'It opens away from them.')
  .replace(
    '\tlocal goal = { CFrame = self.hinge.CFrame * CFrame.Angles(0, OPEN_ANGLE, 0) }',
    `\tlocal side = self.hinge.CFrame:PointToObjectSpace(touching.Position).Z
	local angle = if side > 0 then OPEN_ANGLE else -OPEN_ANGLE
	local goal = { CFrame = self.hinge.CFrame * CFrame.Angles(0, angle, 0) }`,
  )
  .replace('\tself.isOpen = false\nend\n\nreturn', '\tself.isOpen = false\n\tself.closedAt = os.clock()\nend\n\nreturn')

/**
 * Carries both full sources, so the difference on show comes from DOOR and NEW_DOOR.
 */
const edit: ReviewOf<'edit'> = {
  kind: 'edit',
  permission: 'edit',
  toolName: 'edit_script',
  targetFile: 'game.ServerScriptService.Doors.DoorController',
  isCreate: false,
  edits: [],
  oldSource: DOOR,
  newSource: NEW_DOOR,
  diff: '',
}

const execute: ReviewOf<'execute'> = {
  kind: 'execute',
  permission: 'execute',
  toolName: 'execute_luau',
  description: 'Move every spawn point three studs up',
  code: `for _, spawn in workspace.Spawns:GetChildren() do
	if spawn:IsA("SpawnLocation") then
		spawn.Position += Vector3.new(0, 3, 0)
	end
end`,
}

/**
 * The detail is a string of indented JSON, not an object.
 */
const action: ReviewOf<'action'> = {
  kind: 'action',
  permission: 'asset',
  toolName: 'insert_asset',
  title: 'Insert “Old oak door” into the open place',
  detail: JSON.stringify({ asset_id: 4871236509, parent: 'game.Workspace.Lobby', position: [12, 0, -4] }, null, 2),
}

/**
 * Holds one question of each sort, single choice first and multiple choice second. The "One
 * question" card slices off the first, so it shows the multiple choice with the stepper's buttons
 * off.
 */
const questions: ReviewOf<'questions'> = {
  kind: 'questions',
  toolName: 'ask_question',
  questions: [
    {
      id: 'side',
      prompt: 'Which way should the doors open?',
      allowMultiple: false,
      options: [
        { id: 'away', label: 'Away from whoever touches them' },
        { id: 'in', label: 'Always into the room' },
      ],
    },
    {
      id: 'sound',
      prompt: 'What should be heard?',
      allowMultiple: true,
      options: [
        { id: 'creak', label: 'A creak while they move' },
        { id: 'slam', label: 'A slam when they close' },
        { id: 'lock', label: 'The lock' },
      ],
    },
  ],
}

const nothing = () => {}

/**
 * A hook, so each card on the page has a permission state of its own, starting from "ask".
 */
function useAnswering() {
  const [permissionState, onPermissionChange] = useState(runModeState('ask'))
  return { disabled: false, permissionState, onPermissionChange, onApprove: nothing, onReject: nothing }
}

/**
 * The props are spread last, so what a gallery entry sets wins over the defaults: `<Edit disabled
 * />` overrides the `disabled: false` from useAnswering.
 */
const Edit = (props: Partial<Parameters<typeof DiffReview>[0]>) => (
  <DiffReview review={edit} {...useAnswering()} {...props} />
)
const Execute = (props: Partial<Parameters<typeof ExecuteReview>[0]>) => (
  <ExecuteReview review={execute} {...useAnswering()} {...props} />
)
const Action = (props: Partial<Parameters<typeof ActionReview>[0]>) => (
  <ActionReview review={action} {...useAnswering()} {...props} />
)

// Not "active": it would take the keys of the whole gallery.
const Questions = ({ review = questions, disabled = false }) => {
  // The state setter fits onAnswer as it is, since React calls a function passed to it with the
  // latest sheet.
  const [answers, onAnswer] = useState(EMPTY_SHEET)
  return (
    <QuestionsReview
      review={review}
      disabled={disabled}
      panelActive={false}
      answers={answers}
      onAnswer={onAnswer}
      onContinue={nothing}
      onSkip={nothing}
    />
  )
}

const PlanModeSwitch = ({ reason = '', disabled = false }) => {
  // Set once on mounting, or each render would push the deadline further away. With 60 of 90
  // seconds left, the card opens with a third of its delay already gone.
  const [autoAcceptAt] = useState(() => Date.now() + 60_000)
  return (
    <PlanModeSwitchCard
      review={{ kind: 'plan-mode', toolName: 'enter_plan_mode', reason, autoAcceptAt, delayMs: 90_000 }}
      disabled={disabled}
      onSwitch={nothing}
      onStay={nothing}
    />
  )
}

const AssetPick = ({ ids }: { ids: number[] }) => {
  const [autoPickAt] = useState(() => Date.now() + 60_000)
  // The first id is both the recommended asset and the one selected at the start. An empty list
  // would leave the selection undefined and recommend 0.
  const [selected, setSelected] = useState(ids[0])
  return (
    <AssetPickCard
      review={{
        kind: 'asset-pick',
        toolName: 'pick_asset',
        prompt: 'A gun for the player',
        candidates: ids.map((id) => realCard(id)),
        recommendedAssetId: ids[0] ?? 0,
        autoPickAt,
        delayMs: 90_000,
      }}
      disabled={false}
      selected={selected}
      onSelect={setSelected}
      onPick={nothing}
      onSkip={nothing}
      onHold={nothing}
    />
  )
}

/**
 * The names are the captions of the cards. The "hides something" sample puts a second statement
 * behind 180 spaces and a right-to-left override into a comment, to show how the card displays
 * code that does not read as it runs.
 */
export const area: GalleryArea = {
  title: 'Reviews',
  cards: {
    'An edit': <Edit />,
    'A new script': <Edit review={{ ...edit, isCreate: true, oldSource: '' }} />,
    'An edit that goes back with a note': <Edit hasRevisionNote />,
    'An edit whose answer is on its way': <Edit disabled />,
    'Luau to run': <Execute />,
    'Luau that hides something': (
      <Execute
        review={{
          ...execute,
          description: '<b>Tidy up</b> the lobby, with a title that is far too long to stand on one line of this card',
          code: `print("done")${' '.repeat(180)}workspace:ClearAllChildren()\n-- \u202E)(llAyortseD :ylno tnemmoc`,
        }}
      />
    ),
    'Another action': <Action />,
    'An action without detail': <Action review={{ ...action, detail: ' ' }} />,
    Questions: <Questions />,
    'One question': <Questions review={{ ...questions, questions: questions.questions.slice(1) }} />,
    'Questions whose answers are on their way': <Questions disabled />,
    'A switch to plan mode': (
      <PlanModeSwitch reason="The doors, the lift and the vault share one lock; I would like to agree on it first." />
    ),
    'A switch that is being answered': <PlanModeSwitch disabled />,
    'A choice of assets': <AssetPick ids={[8640678553, 6880366374, 17816099816, 138533090376585]} />,
    'A choice of two': <AssetPick ids={[8640678553, 1686099035]} />,
  },
}
