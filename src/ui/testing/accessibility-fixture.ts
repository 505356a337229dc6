import axe from 'axe-core'

/** Shows everything as it is once it has faded in, also what comes or changes a moment later. */
const stillness = new CSSStyleSheet()
stillness.replaceSync('*, ::before, ::after { transition: none !important; animation-duration: 0s !important }')

/** Everything in that part of the page that would shut somebody out, one line each. For page tests of any view. */
export async function accessibilityFindings(part = 'html', { allRules = false } = {}): Promise<string[]> {
  // What is still fading in has no contrast yet.
  document.adoptedStyleSheets.push(stillness)
  const { violations } = await axe.run(
    // These only hand the Tab key from one end of an open popup to the other.
    { include: [part], exclude: ['[data-base-ui-focus-guard]'] },
    {
      rules: {
        'label-content-name-mismatch': { enabled: true },
        // An open menu or dialog is a place of its own, outside the page's landmarks.
        region: { enabled: allRules },
        // Every turn of a chat may have its plan or its answers.
        'landmark-unique': { enabled: allRules },
        // The browser itself makes whatever scrolls reachable by keyboard.
        'scrollable-region-focusable': { enabled: allRules },
      },
    },
  )
  document.adoptedStyleSheets.pop()
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ html, failureSummary }) => `${id}: ${html} ${failureSummary}`),
  )
}
