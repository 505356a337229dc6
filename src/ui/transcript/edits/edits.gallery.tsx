import type { GalleryArea } from '../../gallery/area.ts'
import { EditDiffPeek } from './edit-diff-peek.tsx'
import type { PendingEdit, PendingEditGroup } from './pending-edits.ts'

const edit = (id: string, peek: string): PendingEdit => ({ id, peek, added: 1, removed: 1, createdAt: 0, userIdx: 0 })
const door: PendingEditGroup = {
  key: 'game.ServerScriptService.Doors.DoorController',
  name: 'DoorController',
  added: 4,
  removed: 2,
  items: [
    edit('a', '- door:open(1)\n+ door:open(-1)\n+ creak:Play()'),
    edit('b', '- task.wait(4)\n+ task.wait(OPEN_SECONDS)'),
  ],
}
const vault: PendingEditGroup = { key: 'b', name: 'Script', added: 12, removed: 0, items: [edit('c', '+ lock(vault)')] }
const nothing = () => {}

export const area: GalleryArea = {
  title: 'Edits',
  cards: {
    'Edits that are not kept yet': (
      <>
        <EditDiffPeek groups={[door, vault]} disabled={false} onKeep={nothing} onUndo={nothing} />
        <EditDiffPeek groups={[door]} disabled onKeep={nothing} onUndo={nothing} />
      </>
    ),
  },
}
