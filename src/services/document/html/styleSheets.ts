import { parseBody, parseDeclarations, styleOf, styleText, type Declarations } from './htmlElements.ts'

export interface StyleRule {
  tag: string | null
  className: string | null
  declarations: Declarations
  specificity: number
  order: number
}

export const styleSheetOf = (html: string): string =>
  Array.from(html.matchAll(/<style\b[^>]*>([^]*?)<\/style>/gi), ([, sheet]) => sheet).join('\n')

function* topLevelBlocks(sheet: string): Generator<{ selectors: string; body: string }> {
  let [depth, start, opened] = [0, 0, 0]
  for (const { 0: brace, index } of sheet.matchAll(/[{}]/g)) {
    if (brace === '{') {
      if (!depth++) opened = index
    } else if (depth && !--depth) {
      yield { selectors: sheet.slice(start, opened).trim(), body: sheet.slice(opened + 1, index) }
      start = index + 1
    }
  }
}

/** Only rules for a tag, a class, or both: word processors write no others that matter. */
export function parseStyleSheetRules(sheet: string): StyleRule[] {
  const rules: StyleRule[] = []
  const plain = sheet.replace(/\/\*[^]*?\*\/|<!--|-->|@(?:import|charset|namespace)(?:\([^)]*\)|[^;])*;/gi, '')
  for (const { selectors, body } of topLevelBlocks(plain)) {
    const declarations = parseDeclarations(body)
    if (selectors.startsWith('@') || !declarations.size) continue
    for (const selector of selectors.split(',')) {
      const [, tag, className] = /^([a-z\d]+)?(?:\.([\w-]+))?$/i.exec(selector.trim()) ?? []
      if (!tag && !className) continue
      const specificity = (className ? 10 : 0) + (tag ? 1 : 0)
      const subject = { tag: tag?.toLowerCase() ?? null, className: className ?? null }
      rules.push({ ...subject, declarations, specificity, order: rules.length })
    }
  }
  return rules
}

function cascade(
  rules: readonly StyleRule[],
  tag: string,
  classes: readonly string[],
  own: Declarations,
): Declarations {
  const applying = rules
    .filter((rule) => (!rule.tag || rule.tag === tag) && (!rule.className || classes.includes(rule.className)))
    .toSorted((a, b) => a.specificity - b.specificity || a.order - b.order)
  return new Map([...applying.flatMap(({ declarations }) => [...declarations]), ...own])
}

const inherited = ['color', 'font-family', 'font-size', 'font-style', 'font-weight']
const blocks = 'p, h1, h2, h3, h4, h5, h6, li, blockquote, div'
const isZero = (length = '0') => /^0(px|pt|in|cm|mm|em|rem|%)?$/.test(length)

function moveSpacingToMargins(style: Declarations): void {
  for (const side of ['top', 'bottom']) {
    const padding = style.get(`padding-${side}`)
    if (padding && isZero(style.get(`margin-${side}`))) style.set(`margin-${side}`, padding)
  }
}

export function inlineStyleSheet(html: string): string {
  const rules = parseStyleSheetRules(styleSheetOf(html))
  if (!rules.length) return html
  const body = parseBody(html)
  const visit = (element: Element, above: Declarations) => {
    const style = cascade(rules, element.localName, [...element.classList], styleOf(element))
    const passedOn = new Map([...above, ...[...style].filter(([property]) => inherited.includes(property))])
    if (element.localName === 'span') for (const [property, value] of passedOn) style.set(property, value)
    if (element.matches(blocks)) moveSpacingToMargins(style)
    const family = style.get('font-family')
    if (family) style.set('font-family', family.replace(/["']/g, ''))
    if (style.size) element.setAttribute('style', styleText(style))
    for (const child of element.children) visit(child, passedOn)
  }
  for (const child of body.children) visit(child, new Map())
  return body.innerHTML
}

export function bodyStyleDeclarations(html: string, rules: readonly StyleRule[]): Declarations | null {
  const tag = /<body\b[^>]*>/i.exec(html)?.[0] ?? ''
  const attribute = (name: string) => new RegExp(`\\s${name}=(["'])(.*?)\\1`, 'is').exec(tag)?.[2] ?? ''
  const merged = cascade(rules, 'body', attribute('class').split(/\s+/), parseDeclarations(attribute('style')))
  return merged.size ? merged : null
}
