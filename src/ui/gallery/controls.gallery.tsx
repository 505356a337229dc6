/*
 * Shows the shared controls in sample states, grouped into named gallery cards. The controls here
 * mostly take a value and report changes through a callback, so a small stateful wrapper supplies
 * both where a sample should respond to the user. Samples that should stay as they are get a
 * constant value and a callback that does nothing. The constants above the cards hold sample data,
 * and no card does real work: confirming a dialog merely closes it, and approving a review has no
 * effect.
 */
import { type ReactNode, useState } from 'react'
import {
  IconChat,
  IconCheck,
  IconCopy,
  IconEdit,
  IconFile,
  IconMore,
  IconPlus,
  IconSearch,
  IconTerminal,
  IconTrash,
} from '../base/icons.tsx'
import { type RunModeState, runModeState } from '../base/run-mode.ts'
import { Badge } from '../controls/badge.tsx'
import { Button, type ButtonProps, IconButton } from '../controls/button.tsx'
import { ChecklistRow } from '../controls/checklist-row.tsx'
import { Segments } from '../controls/choice-group.tsx'
import { AlertDialog, Dialog } from '../controls/dialog.tsx'
import { EmptyState } from '../controls/empty-state.tsx'
import { Expand } from '../controls/expand.tsx'
import { TextArea, TextField } from '../controls/field.tsx'
import { KbdHints } from '../controls/key-cap.tsx'
import { Menu, MenuCheckItem, MenuGroup, MenuItem, MenuSeparator, Submenu } from '../controls/menu.tsx'
import { PermissionsControl } from '../controls/permissions-control.tsx'
import { Popover } from '../controls/popover.tsx'
import { ProgressBar } from '../controls/progress-bar.tsx'
import { ProgressRing } from '../controls/progress-ring.tsx'
import { ReviewCard } from '../controls/review-card.tsx'
import { ScriptPath } from '../controls/script-path.tsx'
import { SelectMenu } from '../controls/select-menu.tsx'
import { Skeleton, SkeletonStack } from '../controls/skeleton.tsx'
import { Spinner } from '../controls/spinner.tsx'
import { StepDots } from '../controls/step-dots.tsx'
import { Switch } from '../controls/switch.tsx'
import { CrashScreen } from '../window/crash-screen.tsx'
import type { GalleryArea } from './area.ts'
import { Column, Row } from './layout.tsx'

/** Holds the state that a control shows, as its owner would. */
function Held<Value>({
  start,
  children,
}: {
  /**
   * Read on the first render only, as `useState` does with its argument; a different `start` on a
   * later render leaves the held value alone. `Value` is inferred from it, so `start={false}`
   * gives a boolean that can become true. The permission samples name `RunModeState` outright, so
   * their type does not hang on what the starting expression returns. A function would not work as
   * a value here, because `useState` would call it and keep the result.
   */
  start: Value
  /**
   * A function rather than elements, because the control has to be built anew from the current
   * value on each render. In the dialog card, `open` starts as false, the button calls
   * `set(true)`, and the next call of this function gets true and passes it to the dialog. Cancel,
   * the confirming button and the dialog's own `onOpenChange` all go back through the same setter,
   * so the flag has one owner.
   */
  children: (value: Value, set: (v: Value) => void) => ReactNode
}) {
  // Each `Held` has its own state, so changing one sample rerenders that sample and leaves its
  // neighbours alone. Nothing is stored outside the component: once it unmounts, the next mount
  // begins at `start` again.
  const [value, setValue] = useState(start)
  // Adds no element around the control, so a `Row` or `Column` lays it out as if it stood there
  // directly. The setter is handed over as it is, which lets samples pass it straight to
  // `onChange` or `onOpenChange`.
  return children(value, setValue)
}

/**
 * Drawn in this order in each of the three size rows, which makes 12 buttons, and once more in the
 * disabled row. `NonNullable` drops the undefined that an optional prop's type carries. The array
 * type rejects an unknown kind but does not demand a complete list, so a kind added to `Button`
 * has to be added here by hand to be shown. Entries also serve as React keys and must not repeat.
 */
const KINDS: NonNullable<ButtonProps['kind']>[] = ['primary', 'secondary', 'ghost', 'danger']
/**
 * For samples that must not change: the locked switches and menu, the disabled permissions
 * control, and the actions of the empty state and review cards. Their values are constants, so
 * even a control that calls it keeps its look.
 */
const nothing = () => {}

/**
 * Options of the model menu, picked so that together they show the parts an option can have: a
 * badge, a plain label with detail, a tooltip, and a disabled entry. The menu's `Held` starts at
 * the first entry's `value`, so renaming that value means changing `start` as well; otherwise the
 * menu would begin with a value that matches no option.
 */
const MODELS = [
  { value: 'glm', label: 'GLM 5.3 Flash', detail: 'Best for most work', badge: <Badge tone="accent">New</Badge> },
  { value: 'luna', label: 'GPT-6 Luna', detail: 'Quick, everyday edits' },
  { value: 'opus', label: 'Claude Opus 5.5', detail: 'For big, tricky builds', tooltip: 'Uses your plan fast' },
  { value: 'free', label: 'Free', detail: 'Not in this build', disabled: true },
]

/**
 * Shown as plain text inside a `pre`, so line breaks and leading spaces appear just as typed. That
 * is why the later lines begin at the left margin: indenting them to match the surrounding code
 * would shift them in the card too.
 */
const REVIEW_CODE = `local door = workspace.Door
door.Touched:Connect(function(hit)
  door.Transparency = 0.5
end)`

/**
 * The elements are created once, when the module is loaded, and not inside a component. Hooks
 * therefore cannot be called here directly, and a sample that needs state gets it from `Held`.
 * Keys are the card names, so a repeated one would clash. Values are chosen to include the
 * extremes: the rings run from 0 through 0.25 and 0.7 to 1, one script path is short and one is
 * long, and one progress bar has no known value. Note the scales: rings are given fractions, while
 * the bar is given 40. The crash screen sits in a box of fixed height, which gives it a bounded
 * space inside its card.
 */
export const area: GalleryArea = {
  title: 'Controls',
  cards: {
    Buttons: (
      <>
        {(['small', 'medium', 'large'] as const).map((size) => (
          <Row key={size}>
            {KINDS.map((kind) => (
              <Button key={kind} kind={kind} size={size}>
                {kind === 'danger' ? 'Delete chat' : 'Continue'}
              </Button>
            ))}
            <Button size={size} icon={<IconPlus />}>
              New chat
            </Button>
            <IconButton label="More" size={size}>
              <IconMore />
            </IconButton>
          </Row>
        ))}
        <Row>
          {KINDS.map((kind) => (
            <Button key={kind} kind={kind} disabled>
              Disabled
            </Button>
          ))}
          <Button busy>Saving</Button>
          <Button kind="primary" busy>
            Signing in
          </Button>
          <IconButton label="Copy" shortcut="Ctrl+C">
            <IconCopy />
          </IconButton>
          <IconButton label="Pinned" aria-pressed>
            <IconCheck />
          </IconButton>
        </Row>
      </>
    ),
    'Switches and choices': (
      <Row>
        <Held start={true}>{(on, set) => <Switch aria-label="On" checked={on} onChange={set} />}</Held>
        <Held start={false}>{(on, set) => <Switch aria-label="Off" checked={on} onChange={set} />}</Held>
        <Switch aria-label="Locked on" checked disabled onChange={nothing} />
        <Switch aria-label="Locked off" checked={false} disabled onChange={nothing} />
        <Held start="7d">
          {(range, set) => (
            <Segments
              label="Range"
              value={range}
              onChange={set}
              options={[
                { value: 'today', label: 'Today' },
                { value: '7d', label: '7 days' },
                { value: '30d', label: '30 days' },
              ]}
            />
          )}
        </Held>
      </Row>
    ),
    Menus: (
      <Row>
        <Menu trigger={<Button icon={<IconMore />}>Menu</Button>}>
          <MenuItem icon={<IconEdit />} shortcut="F2">
            Rename
          </MenuItem>
          <MenuItem icon={<IconCopy />} disabled>
            Duplicate
          </MenuItem>
          <Submenu icon={<IconFile />} label="Export">
            <MenuItem>Export as Markdown</MenuItem>
            <MenuItem>Export for support</MenuItem>
          </Submenu>
          <MenuSeparator />
          <MenuGroup label="Show">
            <Held start={true}>
              {(on, set) => (
                <MenuCheckItem checked={on} onChange={set}>
                  Older chats
                </MenuCheckItem>
              )}
            </Held>
          </MenuGroup>
          <MenuSeparator />
          <MenuItem icon={<IconTrash />} danger>
            Delete
          </MenuItem>
        </Menu>
        <Held start="glm">
          {(model, set) => (
            <SelectMenu kind="model" ariaLabel="Model" value={model} options={MODELS} onChange={set} side="bottom" />
          )}
        </Held>
        <Held start="last">
          {(policy, set) => (
            <SelectMenu
              kind="settings"
              ariaLabel="Default model"
              value={policy}
              onChange={set}
              side="bottom"
              options={[
                { value: 'last', label: 'Last used', detail: 'Open on the model you picked last' },
                { value: 'app', label: 'App default', detail: 'Always start on the catalog default' },
              ]}
            />
          )}
        </Held>
        <SelectMenu
          kind="mode"
          ariaLabel="Locked"
          value="a"
          options={[{ value: 'a', label: 'Locked' }]}
          disabled
          onChange={nothing}
        />
        <Popover label="Context" trigger={<Button>Popover</Button>}>
          <p>42 % of the context is in use.</p>
        </Popover>
      </Row>
    ),
    Dialogs: (
      <Row>
        <Held start={false}>
          {(open, set) => (
            <>
              <Button onClick={() => set(true)}>Dialog</Button>
              <Dialog
                open={open}
                onOpenChange={set}
                title="Rename project"
                description="Chats and linked places stay with it."
                actions={
                  <>
                    <Button onClick={() => set(false)}>Cancel</Button>
                    <Button kind="primary" onClick={() => set(false)}>
                      Rename
                    </Button>
                  </>
                }
              >
                <TextField label="Name" defaultValue="Tower defence" />
              </Dialog>
            </>
          )}
        </Held>
        <Held start={false}>
          {(open, set) => (
            <>
              <Button onClick={() => set(true)}>Alert dialog</Button>
              <AlertDialog
                open={open}
                onOpenChange={set}
                title="Undo 3 edits?"
                description="The scripts go back to how they were before this message, and the chat continues from there."
                actions={
                  <>
                    <Button onClick={() => set(false)}>Cancel</Button>
                    <Button kind="danger" onClick={() => set(false)}>
                      Undo edits
                    </Button>
                  </>
                }
              />
            </>
          )}
        </Held>
      </Row>
    ),
    Fields: (
      <Column>
        <TextField aria-label="Search" icon={<IconSearch size={14} />} placeholder="Search chats" />
        <TextField label="Name" hint="Shown in the sidebar." defaultValue="Lobby" />
        <TextField
          label="Provider key"
          error="The provider refused this key. Check it and paste it again."
          defaultValue="sk-or-…"
        />
        <TextField label="Disabled" disabled defaultValue="Nothing to change" />
        <TextArea label="Feedback" placeholder="What went well, what did not?" />
      </Column>
    ),
    'Badges, keys and paths': (
      <>
        <Row>
          <Badge>Draft</Badge>
          <Badge tone="accent">New</Badge>
          <Badge tone="success">+34</Badge>
          <Badge tone="danger">−7</Badge>
          <Badge tone="warning">Beta</Badge>
          <KbdHints binding="Mod+Shift+M" />
          <KbdHints binding="Escape" />
        </Row>
        <Row>
          <ScriptPath path="game.ServerScriptService.Main" />
          <ScriptPath path="game.ReplicatedStorage.Modules.Combat.Weapons.Melee.Broadsword.DamageCalculator" />
        </Row>
      </>
    ),
    'Waiting and progress': (
      <>
        <Row>
          <Spinner label="Loading" />
          {[0, 0.25, 0.7, 1].map((value) => (
            <ProgressRing key={value} value={value} label="Plan" />
          ))}
          <StepDots step={2} total={3} />
        </Row>
        <Column>
          <SkeletonStack>
            <Skeleton width="60%" />
            <Skeleton />
            <Skeleton width="85%" />
          </SkeletonStack>
          <ProgressBar label="Downloading" value={40} />
          <ProgressBar label="Installing" value="indeterminate" />
        </Column>
      </>
    ),
    'Expand region': (
      <Held start={false}>
        {(open, set) => (
          <>
            <Button kind="ghost" aria-expanded={open} onClick={() => set(!open)}>
              {open ? 'Hide details' : 'Show details'}
            </Button>
            <Expand open={open}>
              <p>Seven scripts were read and two of them edited.</p>
            </Expand>
          </>
        )}
      </Held>
    ),
    Checklist: (
      <Column>
        <ul style={{ display: 'grid', gap: 'var(--space-3)' }}>
          <ChecklistRow state="done" title="Open Roblox Studio" />
          <ChecklistRow state="active" title="Connect a place" detail="Turn on the MCP server in Studio’s settings." />
          <ChecklistRow state="ahead" title="Say what you want to build" />
        </ul>
      </Column>
    ),
    'Empty state': (
      <EmptyState
        icon={<IconChat size={20} />}
        title="No chats yet"
        detail="Your projects and chats will show up here."
        actionLabel="New chat"
        onAction={nothing}
      />
    ),
    'Review card': (
      <Held<RunModeState> start={runModeState('ask')}>
        {(permissions, set) => (
          <ReviewCard
            ariaLabel="Proposed edit"
            icon={<IconFile />}
            title="game.ServerScriptService.Doors.DoorController"
            titleIsPath
            meta={<Badge>New script</Badge>}
            approveLabel="Approve & apply"
            disabled={false}
            permissionState={permissions}
            onPermissionChange={set}
            onApprove={nothing}
            onReject={nothing}
          >
            <pre style={{ padding: 'var(--space-3)' }}>{REVIEW_CODE}</pre>
          </ReviewCard>
        )}
      </Held>
    ),
    'Review card with a note': (
      <ReviewCard
        ariaLabel="Review Luau code"
        icon={<IconTerminal />}
        title="Move every spawn point three studs up"
        approveLabel="Approve & run"
        disabled={false}
        hasRevisionNote
        permissionState={runModeState('all')}
        onPermissionChange={nothing}
        onApprove={nothing}
        onReject={nothing}
      />
    ),
    Permissions: (
      <Column>
        <Held<RunModeState> start={runModeState('edits')}>
          {(permissions, set) => <PermissionsControl value={permissions} onChange={set} />}
        </Held>
        <PermissionsControl value={runModeState('ask')} onChange={nothing} disabled />
      </Column>
    ),
    'Crash screen': (
      <div style={{ height: '20rem' }}>
        <CrashScreen message="Cannot read properties of undefined (reading 'place')" />
      </div>
    ),
  },
}
