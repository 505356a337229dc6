/** The last game of each Studio window, as far as Orvane has seen it. Studio empties its Output when one starts. */
export function createLastGames() {
  const games = new Map<string | undefined, { isRunning: boolean }>()
  const noteStart = (windowId?: string) => {
    games.set(windowId, { isRunning: true })
  }
  return {
    of: (windowId?: string): object | undefined => games.get(windowId),
    noteStart,

    /** Called with each report of Studio on whether a game runs. */
    note(isRunning: boolean, windowId?: string) {
      const last = games.get(windowId)
      if (isRunning && !last?.isRunning) noteStart(windowId)
      else if (last) last.isRunning = isRunning
    },
  }
}

export type LastGames = ReturnType<typeof createLastGames>
