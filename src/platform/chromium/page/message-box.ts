/*
 * Draws a modal question over the document and reports which button was chosen. The elements hang
 * in a shadow root, so the page's style rules do not select them, nor do these select the page's.
 * A click on a button and the dialog's cancel event both finish in one function, which takes the
 * host out of the document before it passes on the button's index.
 */
import type { MessageBox } from '../../shell.ts'

const STYLE = `
  dialog { width: 380px; padding: 20px; border: 1px solid #8884; border-radius: 12px; font: 13px/1.45 system-ui, sans-serif;
    color: CanvasText; background: Canvas; color-scheme: light dark; box-shadow: 0 16px 48px #0008; }
  dialog::backdrop { background: #0006; }
  dialog.alone { width: auto; max-width: none; height: auto; max-height: none; margin: 0; padding: 24px; border: 0;
    border-radius: 0; display: grid; grid-template-rows: auto 1fr auto; }
  h1 { margin: 0 0 6px; font-size: 14px; }
  p { margin: 0 0 18px; opacity: 0.75; overflow-wrap: anywhere; }
  form { display: flex; justify-content: flex-end; gap: 8px; }
  button { min-width: 72px; padding: 6px 14px; border: 1px solid #8886; border-radius: 7px; font: inherit; color: inherit;
    background: #8882; }
  button:focus-visible { outline: 2px solid Highlight; }
`

/** Draws the box over the page, out of reach of its styles. It fills a window that has no page. */
export function drawMessageBox(
  { message, detail, buttons, defaultId, cancelId }: MessageBox,
  choose: (button: number) => void,
) {
  const host = document.createElement('div')
  const root = host.attachShadow({ mode: 'open' })
  const style = new CSSStyleSheet()
  style.replaceSync(STYLE)
  root.adoptedStyleSheets = [style]

  const dialog = document.createElement('dialog')
  const title = Object.assign(document.createElement('h1'), { textContent: message, id: 'title' })
  const text = Object.assign(document.createElement('p'), { textContent: detail })
  const choices = document.createElement('form')
  choices.append(
    ...buttons.map((label, button) => {
      const choice = Object.assign(document.createElement('button'), { type: 'button', textContent: label })
      // A button's answer is its position in `buttons`. With defaultId 0 and cancelId 1, showModal
      // focuses the first button and Escape answers 1.
      choice.autofocus = button === defaultId
      choice.addEventListener('click', (event) => {
        // The page's own code can reach the box, but only a person may answer it.
        if (event.isTrusted) end(button)
      })
      return choice
    }),
  )
  // A missing body and a body without elements both count as no page here.
  dialog.classList.toggle('alone', !document.body?.firstElementChild)
  dialog.setAttribute('role', 'alertdialog')
  dialog.setAttribute('aria-labelledby', title.id)
  dialog.append(title, text, choices)
  root.append(dialog)

  function end(button: number) {
    host.remove()
    choose(button)
  }
  dialog.addEventListener('cancel', () => end(cancelId))
  // The host has to be in the document first: showModal throws on a dialog that is not connected.
  document.documentElement.append(host)
  dialog.showModal()
}
