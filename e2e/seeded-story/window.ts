// What a person does in the window, and what they read there.
import type { Locator, Page } from 'playwright'

/** Presses the first of these buttons, if there is one by now. */
const pressIfThere = (buttons: Locator): Promise<boolean> =>
  buttons.evaluateAll((all) => {
    const button = (all as unknown as { disabled: boolean; click(): void }[]).find(({ disabled }) => !disabled)
    button?.click()
    return button !== undefined
  })

const CLOCK_TIMES = /(?:\d+m )?<?\b\d+(?:\.\d)?m?s\b|just now|\d+m ago/gi

export function windowOf(page: Page) {
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const log = page.getByRole('log', { name: 'Conversation' })
  const field = page.getByRole('textbox', { name: 'Message' })
  const chatInSidebar = page.getByRole('button', { name: /^wish\d+/i })

  return {
    press: (name: string | RegExp) => pressIfThere(button(name)),
    has: async (name: string | RegExp) => (await button(name).count()) > 0,
    clearField: () => field.fill(''),

    async say(text: string) {
      await field.fill(text)
      await field.press('Enter')
    },

    /** Takes back one of the last two messages; false when none can be. */
    async undo(isLast: boolean): Promise<boolean> {
      if (!(await pressIfThere(button('Undo this message and its changes').nth(isLast ? -1 : -2)))) return false
      await page.getByRole('alertdialog').getByRole('button', { name: 'Undo' }).click()
      await page.getByRole('alertdialog').waitFor({ state: 'detached' })
      return true
    },

    async openChat() {
      await chatInSidebar.first().click()
      await log.waitFor()
    },

    async deleteChat() {
      await chatInSidebar.first().click({ button: 'right' })
      await page.getByRole('menuitem', { name: 'Delete' }).click()
      await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
      await chatInSidebar.waitFor({ state: 'detached' })
    },

    /** The chat with all its steps unfolded, without the error bar and the times, which come and go. */
    async read(): Promise<string> {
      if ((await log.count()) === 0) return ''
      const folded = log.getByRole('button', {
        expanded: false,
        name: /^(Worked|Stopped) (for|after)|, |\d (instances|actions|commands)/,
      })
      while (await pressIfThere(folded));
      const [notice = ''] = await log.getByRole('alert').allInnerTexts()
      const text = (await log.allInnerTexts()).join().replace(notice, '')
      return text.replace(CLOCK_TIMES, '').replace(/\s+/g, ' ').trim()
    },
  }
}

export type Reading = 'done' | 'not done' | 'unknown'

/** How the chat tells of each thing. A step follows the summary that also names it, and so has the last word. */
export function readingsIn(chat: string): Map<string, Reading> {
  const steps = chat.matchAll(/(?<=(\S+) )(\w+) (?:game\.\w+\. ?)?(Thing\d+)/g)
  return new Map(
    [...steps].map(([, before = '', verb = '', name = '']) => {
      if (before === 'Interrupted') return [name, 'unknown']
      const isDone = before !== 'Attempted' && ['Created', 'Edited', 'Ran'].includes(verb)
      return [name, isDone ? 'done' : 'not done']
    }),
  )
}
