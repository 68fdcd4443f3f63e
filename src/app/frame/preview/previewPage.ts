const styles = `
  * { box-sizing: border-box; }
  body { margin: 0; height: 100vh; display: flex; flex-direction: column; overflow: hidden; background: #0c0c0d;
    color: #cccccc; font: 12px/1.4 -apple-system, BlinkMacSystemFont, 'Segoe UI', Roboto, sans-serif; }
  #toolbar { flex: none; height: 36px; display: flex; align-items: center; gap: 12px; padding: 0 12px;
    background: #1a1a1c; border-bottom: 1px solid #2c2c2f; }
  #toolbar b { letter-spacing: 0.06em; font-size: 11px; color: #ffffff; }
  #stats-toggle { margin-left: auto; }
  button { padding: 3px 12px; border: 1px solid #555555; border-radius: 4px; background: none; color: #cccccc; font: inherit; }
  button[aria-pressed=true] { border-color: #4caf50; color: #4caf50; }
  #container { flex: 1; position: relative; min-height: 0; display: grid; place-items: center; }
  #container canvas { display: block; }
  #message { display: flex; flex-direction: column; align-items: center; gap: 10px; padding: 24px; text-align: center; }
  #message p { margin: 0; }
  #stats { position: absolute; left: 12px; top: 48px; min-width: 170px; padding: 8px 12px; border-radius: 6px;
    background: rgba(20,20,22,0.85); font-variant-numeric: tabular-nums; }
  #stats[hidden] { display: none; }
  #stats div { display: flex; justify-content: space-between; gap: 20px; }
`
const rows = { fps: 'FPS', render: 'Render', layers: 'Layers', textures: 'Textures', gpu: 'GPU' }
export type Statistic = keyof typeof rows

/** Built from elements: the page has no address of its own to load anything from. */
export function writePreviewPage(document: Document, width: number, height: number): void {
  document.title = 'Hesk Editor — Live Preview'
  document.documentElement.lang = 'en'
  const make = (tag: string, fields: object, ...children: (Node | string)[]) => {
    const element = Object.assign(document.createElement(tag), fields)
    element.append(...children)
    return element
  }
  const toggle = make('button', { id: 'stats-toggle', type: 'button', ariaPressed: 'false' }, 'Stats')
  const values = Object.entries(rows).map(([id, label]) =>
    make('div', {}, make('span', {}, label), make('span', { id: `stat-${id}` }, '--')),
  )
  document.head.replaceChildren(make('title', {}, document.title), make('style', {}, styles))
  document.body.replaceChildren(
    make(
      'div',
      { id: 'toolbar' },
      make('b', {}, 'LIVE PREVIEW — WebGL'),
      make('span', { id: 'size' }, `${width} × ${height}`),
      toggle,
    ),
    make('div', { id: 'container' }),
    make('div', { id: 'stats', hidden: true }, ...values),
  )
}

export const elementOf = (page: Window, id: string): HTMLElement => page.document.getElementById(id)!
export function showStatistic(page: Window, name: Statistic, text: string, color = ''): void {
  const element = elementOf(page, `stat-${name}`)
  element.textContent = text
  element.style.color = color
}
