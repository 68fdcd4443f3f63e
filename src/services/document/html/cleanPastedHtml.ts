import { parseBody, retag, styleOf, styleText, unwrap } from './htmlElements.ts'

const sameTags: Record<string, string> = { b: 'strong', i: 'em', strike: 's', del: 's', h4: 'h3', h5: 'h3', h6: 'h3' }
const mediaAttributes = ['src', 'title', 'data-media-id', 'data-asset-hash', 'data-source-url']
const plainTags = 'p h1 h2 h3 ul li strong em u s code pre br hr table thead tbody tr'.split(' ')
const allowedAttributes = new Map<string, readonly string[]>([
  ...plainTags.map((tag): [string, string[]] => [tag, []]),
  ['a', ['href']],
  ['ol', ['start']],
  ['blockquote', ['data-scripture-translation', 'data-scripture-reference']],
  ['mark', ['class', 'style', 'data-color', 'data-highlight-type', 'data-highlight-id', 'data-highlight-origin']],
  ['img', ['alt', ...mediaAttributes]],
  ['td', ['colspan', 'rowspan']],
  ['th', ['colspan', 'rowspan']],
  ['input', ['type', 'checked']],
])
const blockStyles = ['text-align', 'margin-top', 'margin-bottom', 'margin-left', 'text-indent']
const blocks = 'p, h1, h2, h3, h4, h5, h6, ul, ol, div, blockquote, pre, table, hr'

/** Google Docs ends a list's class with its depth. */
const indentLevelOf = (list: Element): number =>
  Number(/\blst-kix_\S*-(\d+)\b/.exec(list.className)?.[1] ?? list.getAttribute('data-level') ?? 0) || 0

function nestListRun(run: readonly Element[]): void {
  const stack: { level: number; list: Element }[] = []
  for (const flat of run) {
    const level = indentLevelOf(flat)
    while (stack.length && stack.at(-1)!.level > level) stack.pop()
    if (stack.at(-1)?.level === level && stack.at(-1)!.list.localName !== flat.localName) stack.pop()
    if (stack.at(-1)?.level !== level) {
      const list = flat.cloneNode() as Element
      const item = stack.at(-1)?.list.lastElementChild
      if (item) item.append(list)
      else run[0]!.before(list)
      stack.push({ level, list })
    }
    stack.at(-1)!.list.append(...flat.children)
  }
  for (const flat of run) flat.remove()
}

function regroupFlatLists(root: Element): void {
  for (const parent of [root, ...root.querySelectorAll(':has(> ul, > ol)')]) {
    const runs: Element[][] = [[]]
    for (const node of parent.childNodes) {
      if (node instanceof Element && node.matches('ul, ol')) runs.at(-1)!.push(node)
      else if (!(node instanceof Text) || node.data.trim()) runs.push([])
    }
    runs.filter((run) => run.some((list) => indentLevelOf(list) > 0)).forEach(nestListRun)
  }
}

const isBold = (weight = '') => weight.startsWith('bold') || Number(weight) >= 600
function wrapInMarks(span: Element): void {
  const style = styleOf(span)
  const decoration = style.get('text-decoration') ?? style.get('text-decoration-line') ?? ''
  const marks = {
    strong: !span.closest('h1, h2, h3, h4, h5, h6, pre') && isBold(style.get('font-weight')),
    em: style.get('font-style')?.includes('italic'),
    u: !span.closest('a') && decoration.includes('underline'),
    s: decoration.includes('line-through'),
    code: !span.closest('pre') && /mono\b|monospace|courier|consolas|menlo/i.test(style.get('font-family') ?? ''),
  }
  let inner = span
  for (const [tag] of Object.entries(marks).filter(([, isOn]) => isOn)) {
    const mark = span.ownerDocument.createElement(tag)
    mark.append(...inner.childNodes)
    inner.append(mark)
    inner = mark
  }
}

function withoutRedirect(address: string): string {
  const url = URL.parse(address)
  const isRedirect = url && /(^|\.)google\.com$/.test(url.hostname) && url.pathname === '/url'
  return (isRedirect && url.searchParams.get('q')) || address
}

function tagFor(element: Element): string {
  // Google Docs puts all that is copied into a `b` that isn't bold.
  if (element.localName === 'b' && styleOf(element).get('font-weight') === 'normal') return 'span'
  // Lines of an e-mail would run into one.
  if (element.localName === 'div' && !element.querySelector(blocks)) return 'p'
  return sameTags[element.localName] ?? element.localName
}

function reduceElement(given: Element): void {
  const tag = tagFor(given)
  const element = tag === given.localName ? given : retag(given, tag)
  const style = [...styleOf(element)]
  const kept = style.filter(([property]) =>
    tag === 'span' ? property === 'background-color' : /^(p|h\d)$/.test(tag) && blockStyles.includes(property),
  )
  const allowed = tag === 'span' && kept.length ? [] : allowedAttributes.get(tag)
  if (!allowed || element.matches('input:not([type=checkbox])')) return unwrap(element)
  for (const name of element.getAttributeNames()) if (!allowed.includes(name)) element.removeAttribute(name)
  if (kept.length) element.setAttribute('style', styleText(kept))
  const address = element.getAttribute('href')
  if (address) element.setAttribute('href', withoutRedirect(address))
}

function removeEmptyElements(body: Element): void {
  for (const element of [...body.querySelectorAll('strong, em, u, s, code, a, mark')].toReversed())
    if (!element.textContent && !element.querySelector('img, br')) element.remove()
  for (const element of [...body.querySelectorAll('p, h1, h2, h3, blockquote')].toReversed())
    if (!element.textContent.trim() && !element.querySelector('img, input, hr')) element.remove()
  for (const list of [...body.querySelectorAll('ul, ol')].toReversed()) if (!list.children.length) list.remove()
}

/** Reduces what other programs write to the elements that a document knows. */
export function cleanPastedHtml(html: string): string {
  if (!html.trim()) return html
  const body = parseBody(html)
  for (const element of body.querySelectorAll('style, script, meta, link, title')) element.remove()
  for (const title of body.querySelectorAll('p.title, p.subtitle')) retag(title, title.matches('.title') ? 'h1' : 'h2')
  regroupFlatLists(body)
  body.querySelectorAll('span').forEach(wrapInMarks)
  for (const element of [...body.querySelectorAll('*')].toReversed()) reduceElement(element)
  body.querySelectorAll(':is(h1, h2, h3) strong').forEach(unwrap)
  removeEmptyElements(body)
  return body.innerHTML
}
