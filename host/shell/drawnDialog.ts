import { asPageScript } from './pageScript.ts'
import type { Ask, Display, Shell } from './shell.ts'

interface DrawnAsk extends Ask {
  /** A line of text to fill in. */
  field?: { label: string; value: string }
}
interface DrawnAnswer {
  button: number
  text: string
}

/** Runs in the dialog's blank page, sent as text: it may use nothing from outside itself. */
function drawDialog(ask: DrawnAsk): Promise<DrawnAnswer> {
  const style = document.createElement('style')
  style.textContent = `
    html { color-scheme: dark; font: 14px/1.45 system-ui, sans-serif; background: #1f1f1f; color: #f2f2f2 }
    body { margin: 0; padding: 22px 24px 20px; box-sizing: border-box }
    h1 { font-size: 16px; font-weight: 600; margin: 0 0 8px; white-space: pre-line; overflow-wrap: anywhere }
    p { margin: 0 0 8px; color: #c4c4c4; white-space: pre-line; overflow-wrap: anywhere }
    label { display: block; margin-top: 14px; color: #c4c4c4 }
    input { display: block; width: 100%; box-sizing: border-box; margin-top: 6px; padding: 8px 10px; font: inherit;
      color: inherit; background: #141414; border: 1px solid #4a4a4a; border-radius: 6px }
    div { display: flex; justify-content: flex-end; flex-wrap: wrap; gap: 10px; margin-top: 20px }
    button { font: inherit; min-width: 84px; padding: 7px 16px; border-radius: 6px; border: 1px solid #4a4a4a;
      background: #2e2e2e; color: inherit }
    button:hover { background: #3a3a3a }
    button.default { background: #2f6fed; border-color: #2f6fed; color: #fff }
    :focus-visible { outline: 2px solid #8ab4ff; outline-offset: 2px }`
  const add = <T extends keyof HTMLElementTagNameMap>(parent: Element, tag: T, text = '') => {
    const element = parent.appendChild(document.createElement(tag))
    element.textContent = text
    return element
  }
  const { body } = document
  document.title = ask.title ?? 'Hesk Editor'
  document.documentElement.lang = 'en'
  document.head.append(style)
  body.replaceChildren()
  body.setAttribute('role', 'alertdialog')
  body.setAttribute('aria-label', ask.message)
  add(body, 'h1', ask.message)
  if (ask.detail) add(body, 'p', ask.detail)
  const input = ask.field && add(add(body, 'label', ask.field.label), 'input')
  if (input && ask.field) input.value = ask.field.value
  const row = add(body, 'div')
  const accept = ask.defaultButton ?? 0
  return new Promise((resolve) => {
    const answer = (button: number) => resolve({ button, text: input?.value ?? '' })
    const buttons = ask.buttons.map((text, index) => {
      const button = add(row, 'button', text)
      if (index === accept) button.className = 'default'
      button.addEventListener('click', () => answer(index))
      return button
    })
    addEventListener('keydown', (event) => {
      if (event.key === 'Escape') answer(ask.cancelButton ?? ask.buttons.length - 1)
      if (event.key === 'Enter' && event.target === input) answer(accept)
    })
    if (input) input.select()
    else buttons[accept]?.focus()
  })
}

const width = 460

function placeOn(display: Display | undefined, height: number) {
  const { workArea } = display ?? { workArea: { x: 0, y: 0, width: 1280, height: 720 } }
  const x = Math.round(workArea.x + (workArea.width - width) / 2)
  return { x, y: Math.round(workArea.y + (workArea.height - height) / 3), width, height }
}

/** Asks in a small window of the program's own. Closing it counts as cancelling. */
export async function askInWindow(shell: Pick<Shell, 'open' | 'displays'>, ask: DrawnAsk): Promise<DrawnAnswer> {
  const display = (await shell.displays()).find(({ primary }) => primary)
  const win = await shell.open({
    url: 'about:blank',
    bounds: placeOn(display, 220),
    onTop: true,
    background: '#1f1f1f',
  })
  const cancelled = { button: ask.cancelButton ?? ask.buttons.length - 1, text: '' }
  try {
    const answer = win.run(asPageScript(drawDialog, ask))
    // It may be closed before anybody waits for the answer.
    answer.catch(() => {})
    const end = 'document.body.lastElementChild.getBoundingClientRect().bottom'
    const height = Number(await win.run(`Math.ceil(${end}) + 20 + outerHeight - innerHeight`))
    await win.setBounds(placeOn(display, height))
    return (await answer) as DrawnAnswer
  } catch {
    return cancelled
  } finally {
    await win.close(true)
  }
}
