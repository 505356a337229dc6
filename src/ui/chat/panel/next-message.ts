import type { Store } from '../../base/store.ts'
import type { CurrentRun } from './current-run.ts'
import { messageOf } from './draft.ts'
import type { PanelInputs } from './inputs.ts'
import type { MessageQueue, QueuedMessage } from './message-queue.ts'
import type { Models } from './models.ts'
import type { Plans } from './plans.ts'
import type { Reviews } from './reviews.ts'
import type { RunStart } from './run-start.ts'
import type { Sending } from './sending.ts'

export interface NextMessageOptions {
  inputs: Store<PanelInputs>
  queue: MessageQueue
  run: CurrentRun
  reviews: Reviews
  plans: Plans
  models: Models
  starts: RunStart
  sending: Sending
}

/** Decides which queued message goes next, and how: into the run that works, or as a run of its own. */
export function createNextMessage(options: NextMessageOptions) {
  const { inputs, queue, run, reviews, plans, models, starts, sending } = options

  function send(message: QueuedMessage) {
    if (sending.trySend(messageOf(message.text, message.attachments))) queue.remove(message.id)
  }

  return {
    /** Offers everything that waits to the agent at work. */
    offerToRun() {
      for (const message of queue.state.get().queued) void queue.tryInjectQueued(message)
    },

    /** Sends the first message that may go by itself, once nothing else is going on. */
    sendNext() {
      if (inputs.get().isLeaving) return
      const { review, mutating } = reviews.state.get()
      const { selectedModel } = models.state.get()
      if (run.state.get().isLive || review || mutating || plans.isPending() || starts.state.get().sending) return
      if (selectedModel && models.isUnavailable(selectedModel)) return
      const next = queue.state.get().queued.find(({ restored }) => !restored)
      if (next && !queue.isOffered(next.id)) send(next)
    },

    /** The user will not wait: the agent is interrupted, or stopped when that cannot be done. */
    async sendQueuedNow(id: string): Promise<void> {
      const message = queue.find(id)
      if (!message || queue.isOffered(id)) return
      if (!run.state.get().busy) return send(message)
      if (!message.delivered && (await queue.tryInjectQueued(message, true))) return
      if (!queue.find(id)) return
      queue.moveToFront(id)
      await sending.stop({ keepQueue: true })
    },
  }
}
