import type { GalleryArea } from '../../gallery/area.ts'
import { Column } from '../../gallery/layout.tsx'
import { MessageBody } from './message-body.tsx'
import { UserMessage } from './user-message.tsx'

const REPLY = `The door opens away from whoever touches it now. I moved the hinge to the left edge and gave the sound its own part, so that **two players at once** hear it twice.

# What changed
- \`ServerScriptService.Doors.DoorController\` waits until the door is shut before it opens again
- \`Workspace.Lobby.Front Door\` has its pivot at the hinge
- the creak is \`rbxassetid://9114221580\`

\`\`\`luau
--!strict
local TweenService = game:GetService("TweenService")
local OPEN = CFrame.Angles(0, math.rad(95), 0)

--[[ The hinge, not the middle, is what turns. ]]
function Door.open(self: Door, speed: number?): boolean
  if self.state ~= "closed" then return false end
  TweenService:Create(self.hinge, TweenInfo.new(speed or 0.4), { CFrame = self.home * OPEN }):Play()
  return true
end
\`\`\`

Try it like this:

1. Press Play and walk to the front door.
2. Touch it from the inside.

3. Touch it again while it moves: nothing happens, as wanted.

## Doors in the place
| Door | Sound | Opens after |
|:--|:-:|--:|
| Front door | creak | 0.4 s |
| Vault | \`Workspace.Vault.Hum\` | 2 s |

The [reference on pivots](https://create.example.com/pivots) says more. Run \`Door.open(door, 1)\` in the command bar to see it slowly.`

const LONG_CODE = `\`\`\`json\n${JSON.stringify(
  Array.from({ length: 9 }, (_, i) => ({ name: `Door ${i + 1}`, open: i % 2 === 0, speed: 0.4 * i })),
  null,
  2,
)}\n\`\`\`

\`\`\`
Workspace.Lobby.FrontDoor is anchored, its collision group is Doors, and this line is long enough to need scrolling sideways at any width.
\`\`\``

const PROMPT = `The doors feel wrong. They swing into the player, and when two people touch one at the same time it jumps back.

Please make them open away from whoever touches them, keep them open for three seconds, and play the creak only once. The vault door should stay as it is, it has its own script.

Also tell me how to try it.`

const picture = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="160" height="120"><rect width="160" height="120" fill="#5d7fa3"/><rect y="80" width="160" height="40" fill="#577a4c"/><rect x="60" y="36" width="36" height="60" fill="#a86f3d"/></svg>',
)}`

export const area: GalleryArea = {
  title: 'Messages',
  cards: {
    Reply: <MessageBody text={REPLY} />,
    'Long code and plain code': <MessageBody text={LONG_CODE} />,
    'User messages': (
      <Column>
        <UserMessage text="Make the doors open away from the player" />
        <UserMessage text={PROMPT} />
        <UserMessage
          text={'Build this one first\n\n<plan_ref id="p1" title="Doors that open away from you"/>'}
          attachments={[
            { id: 'a', mimeType: 'image/png', previewUrl: picture },
            { id: 'b', mimeType: 'image/png' },
          ]}
        />
        <UserMessage
          text="See the attached image(s)."
          attachments={[{ id: 'a', mimeType: 'image/png', previewUrl: picture }]}
        />
      </Column>
    ),
  },
}
