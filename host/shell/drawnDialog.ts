import { asPageScript } from './pageScript.ts'
import type { Ask, Display, Shell, Win } from './shell.ts'

export type WindowOpener = Pick<Shell, 'open' | 'displays'>

const paper = '#252526'
/** That of the editor's own dialogs. */
const look = `
  html { color-scheme: dark; font: 13px/1.5 -apple-system, BlinkMacSystemFont, 'Segoe UI', Roboto, sans-serif;
    background: ${paper}; color: #fff; user-select: none }
  * { box-sizing: border-box; scrollbar-width: thin; scrollbar-color: #3e3e42 transparent }
  body { margin: 0; padding: 15px 24px 14px }
  h1 { font-size: 17px; font-weight: 600; margin: 0 0 12px; white-space: pre-line; overflow-wrap: anywhere }
  p { margin: 0 0 8px; color: #ccc; white-space: pre-line; overflow-wrap: anywhere }
  input { flex: 1; min-width: 0; padding: 7px 10px; font: inherit; color: inherit; background: #2a2a2a;
    border: 1px solid #3e3e42; border-radius: 4px }
  footer { display: flex; justify-content: flex-end; flex-wrap: wrap; gap: 8px; margin-top: 14px }
  button { font: inherit; font-weight: 500; min-width: 64px; padding: 6px 16px; border: 0; border-radius: 6px;
    background: none; color: inherit; cursor: pointer }
  button:hover { background: #ffffff14 }
  button.main { background: #4a9eff; color: #000000de; order: 1 }
  button.main:hover { background: #6bb3ff }
  :focus-visible { outline: 2px solid #6bb3ff; outline-offset: 1px }
  input:focus-visible { outline: 0; border-color: #4a9eff }`

/** The functions that draw run in the dialog's blank page, sent as text: they may use nothing from outside themselves. */
function clearPage(title: string, styles: string): void {
  document.title = title
  document.documentElement.lang = 'en'
  document.querySelector('style')?.remove()
  document.head.append(Object.assign(document.createElement('style'), { textContent: styles }))
  document.body.replaceChildren()
  onkeydown = null
}

function drawQuestion(ask: Ask): Promise<number> {
  const add = <T extends keyof HTMLElementTagNameMap>(parent: Element, tag: T, textContent = '') =>
    parent.appendChild(Object.assign(document.createElement(tag), { textContent }))
  const { body } = document
  body.setAttribute('role', 'alertdialog')
  body.setAttribute('aria-label', ask.message)
  add(body, 'h1', ask.message)
  if (ask.detail) add(body, 'p', ask.detail)
  const row = add(body, 'footer')
  return new Promise((answer) => {
    for (const [index, text] of ask.buttons.entries()) {
      const button = add(row, 'button', text)
      button.addEventListener('click', () => answer(index))
      if (index !== (ask.defaultButton ?? 0)) continue
      button.className = 'main'
      button.focus()
    }
    onkeydown = ({ key }) => {
      if (key === 'Escape') answer(ask.cancelButton ?? ask.buttons.length - 1)
    }
  })
}

/** Draws anew in a dialog's window, and ends with what the person does there. */
export function drawIn<Values, Answer>(
  win: Win,
  page: { title: string; styles?: string; draw: (values: Values) => Promise<Answer> },
  values: Values,
): Promise<Answer> {
  const clear = asPageScript(clearPage, page.title, look + (page.styles ?? ''))
  const answer = win.run(`${clear}; ${asPageScript(page.draw, values)}`) as Promise<Answer>
  // It may be closed before anybody waits for the answer.
  answer.catch(() => {})
  return answer
}
export const askIn = (win: Win, ask: Ask): Promise<number> =>
  drawIn(win, { title: ask.title ?? 'Hesk Editor', draw: drawQuestion }, ask)

type Size = { width: number; height: number }
function placeOn(display: Display | undefined, wanted: Size) {
  const { workArea } = display ?? { workArea: { x: 0, y: 0, width: 1280, height: 720 } }
  const [width, height] = [Math.min(wanted.width, workArea.width), Math.min(wanted.height, workArea.height - 80)]
  const x = Math.round(workArea.x + (workArea.width - width) / 2)
  return { x, y: Math.round(workArea.y + (workArea.height - height) / 2.5), width, height }
}

/** That of the window it belongs to: the first display may be the one that the room sees. */
async function findDisplay(shell: WindowOpener, parent?: Win): Promise<Display | undefined> {
  const [displays, around] = await Promise.all([shell.displays(), parent?.bounds().catch(() => undefined)])
  const [x, y] = around ? [around.x + around.width / 2, around.y + around.height / 2] : [NaN, NaN]
  const holds = ({ bounds }: Display) =>
    x >= bounds.x && x < bounds.x + bounds.width && y >= bounds.y && y < bounds.y + bounds.height
  return displays.find(holds) ?? displays.find(({ primary }) => primary)
}

/** A small window of the program's own, for as long as `talk` goes on. Null when it was closed. */
export async function inDialogWindow<Answer>(
  shell: WindowOpener,
  { size, parent }: { size: Size; parent?: Win },
  talk: (win: Win, resize: (size: Size) => Promise<void>) => Promise<Answer>,
): Promise<Answer | null> {
  const display = await findDisplay(shell, parent)
  const bounds = placeOn(display, size)
  const win = await shell.open({
    url: 'about:blank',
    bounds,
    onTop: true,
    background: paper,
    ...(parent && { parent }),
  })
  // Keys would go to a window that takes none.
  const stopLeading = parent?.on('focus', () => void win.focus().catch(() => {}))
  try {
    return await talk(win, (next) => win.setBounds(placeOn(display, next)))
  } catch (error) {
    if (!win.destroyed) console.warn('[shell] A dialog ended early:', error)
    return null
  } finally {
    stopLeading?.()
    await win.close(true)
  }
}

const width = 460
/** Closing its window counts as cancelling. */
export async function askInWindow(shell: WindowOpener, { answered, ...ask }: Ask): Promise<number> {
  const button = await inDialogWindow(shell, { size: { width, height: 180 } }, async (win, resize) => {
    const answer = askIn(win, ask)
    const end = 'document.body.lastElementChild.getBoundingClientRect().bottom'
    await resize({ width, height: Number(await win.run(`Math.ceil(${end}) + 14 + outerHeight - innerHeight`)) })
    return answered ? Promise.race([answer, answered]) : answer
  })
  return button ?? ask.cancelButton ?? ask.buttons.length - 1
}
