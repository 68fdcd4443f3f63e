import type { PageMetadata } from '../../../model/records.ts'
import { parseDeclarations, type Declarations } from './htmlElements.ts'
import { bodyStyleDeclarations, parseStyleSheetRules, styleSheetOf } from './styleSheets.ts'

const pixelsPer: Record<string, number> = { px: 1, pt: 96 / 72, pc: 16, in: 96, cm: 96 / 2.54, mm: 96 / 25.4 }
export const pageSizes = {
  letter: { width: 816, height: 1056 },
  a4: { width: 210 * pixelsPer['mm']!, height: 297 * pixelsPer['mm']! },
  legal: { width: 816, height: 1344 },
}
export const defaultPage: PageMetadata = { ...pageSizes.letter, margins: { top: 96, right: 96, bottom: 96, left: 96 } }

function toPixels(length = ''): number | undefined {
  const [, amount, unit = 'px'] = /^(\d*\.?\d+)([a-z]{2})?$/.exec(length.toLowerCase()) ?? []
  return amount && pixelsPer[unit] ? Number(amount) * pixelsPer[unit] : undefined
}

/** The sides that are given, alone or in the short form. */
function sidesOf(style: Declarations, property: string): Partial<PageMetadata['margins']> {
  const [top, right = top, bottom = top, left = right] = style.get(property)?.split(/\s+/) ?? []
  const sides = Object.entries({ top, right, bottom, left }).map(([side, short]) => [
    side,
    toPixels(style.get(`${property}-${side}`) ?? short),
  ])
  return Object.fromEntries(sides.filter(([, length]) => length !== undefined)) as Partial<PageMetadata['margins']>
}

function sizeOf(size = ''): { width: number; height: number } {
  const named = Object.entries(pageSizes).find(([name]) => size.toLowerCase().includes(name))
  const [width, height] = size.split(/\s+/).map(toPixels)
  return named?.[1] ?? (width && height ? { width, height } : pageSizes.letter)
}
const heightFor = (width: number) =>
  Math.abs(width - pageSizes.a4.width) < 4 ? pageSizes.a4.height : (width * defaultPage.height) / defaultPage.width

export function extractPageMetadata(html: string): PageMetadata {
  const sheet = styleSheetOf(html)
  const rule = parseDeclarations(/@page\s*\{([^}]*)\}/i.exec(sheet.trim() || html)?.[1] ?? '')
  const given = sidesOf(rule, 'margin')
  const page = { ...sizeOf(rule.get('size')), margins: { ...defaultPage.margins, ...given } }
  const body = sheet.trim() && !Object.keys(given).length && bodyStyleDeclarations(html, parseStyleSheetRules(sheet))
  if (!body) return page
  const paddings = sidesOf(body, 'padding')
  const margins = { ...page.margins, ...paddings }
  const textWidth = Object.keys(paddings).length && toPixels(body.get('max-width'))
  if (!textWidth) return { ...page, margins }
  const width = textWidth + margins.left + margins.right
  return { width, height: heightFor(width), margins }
}
