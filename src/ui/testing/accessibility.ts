import axe from 'axe-core'

/** A fade, not a countdown. */
const isShort = (effect: AnimationEffect | null) => Number(effect?.getComputedTiming().endTime) < 1000

/** Everything in that part of the page that would shut somebody out, one line each. For page tests of any view. */
export async function accessibilityFindings(part = 'html'): Promise<string[]> {
  // What is still fading in has no contrast yet. One change of colour may set off the next.
  const isPassing = ({ effect, playState, timeline }: Animation) =>
    playState === 'running' && timeline === document.timeline && isShort(effect)
  const passing = () => document.getAnimations().filter(isPassing)
  for (let running = passing(); running.length > 0; running = passing()) {
    await Promise.allSettled(running.map(({ finished }) => finished))
  }

  const { violations } = await axe.run(
    // These only hand the Tab key from one end of an open popup to the other.
    { include: [part], exclude: ['[data-base-ui-focus-guard]'] },
    {
      rules: {
        // An open menu or dialog is a place of its own, outside the page's landmarks.
        region: { enabled: false },
        // Every turn of a chat may have its plan or its answers.
        'landmark-unique': { enabled: false },
        // What opens a choice is named for the choice, and shows what is chosen.
        'label-content-name-mismatch': { enabled: false },
        // The browser itself makes whatever scrolls reachable by keyboard.
        'scrollable-region-focusable': { enabled: false },
      },
    },
  )
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ html, failureSummary }) => `${id}: ${html} ${failureSummary}`),
  )
}
