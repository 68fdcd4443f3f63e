import { getDocument, GlobalWorkerOptions, OPS, Util, type PDFPageProxy } from 'pdfjs-dist'

import { isNearWhite } from '../highlights/coloredHighlights.ts'
import type { PdfHighlight, PdfText, PdfTextItem } from './pdfHighlights.ts'

GlobalWorkerOptions.workerSrc = new URL('pdfjs-dist/build/pdf.worker.min.mjs', import.meta.url).href

interface Rule {
  middleX: number
  y: number
}
type Matrix = number[]
const identity: Matrix = [1, 0, 0, 1, 0, 0]

/** Flat strokes and bars: under a word, they underline it. */
async function readRules(page: PDFPageProxy, pageHeight: number): Promise<Rule[]> {
  const { fnArray, argsArray } = await page.getOperatorList()
  const [rules, saved]: [Rule[], Matrix[]] = [[], []]
  let matrix = identity
  fnArray.forEach((operator, at) => {
    const given = argsArray[at] as unknown[]
    if (operator === OPS.save) saved.push(matrix)
    if (operator === OPS.restore) matrix = saved.pop() ?? identity
    if (operator === OPS.transform) matrix = Util.transform(matrix, given) as Matrix
    // The last argument of a path is the box around it.
    const box = operator === OPS.constructPath && (given[2] as ArrayLike<number> | null)
    if (!box) return
    const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = matrix
    const [from, to] = [0, 2].map((i) => ({
      x: a * box[i]! + c * box[i + 1]! + e,
      y: b * box[i]! + d * box[i + 1]! + f,
    }))
    if (Math.abs(from!.y - to!.y) < 2 && Math.abs(from!.x - to!.x) > 5)
      rules.push({ middleX: (from!.x + to!.x) / 2, y: pageHeight - Math.max(from!.y, to!.y) })
  })
  return rules
}

function fontNameOf(page: PDFPageProxy, fontId: string): string {
  const font = page.commonObjs.has(fontId) ? (page.commonObjs.get(fontId) as { name?: string } | null) : null
  return (font?.name ?? fontId).replace(/^[A-Z]{6}\+/, '')
}

async function readItems(page: PDFPageProxy, pageIndex: number, pageHeight: number): Promise<PdfTextItem[]> {
  // First: fonts are known by their names only once the page's operators were read.
  const rules = await readRules(page, pageHeight)
  return (await page.getTextContent()).items.flatMap((item) => {
    if (!('str' in item) || !item.str.trim()) return []
    const [scale = 0, , , , x = 0, up = 0] = item.transform as Matrix
    const { str: text, width } = item
    const [fontSize, y, font] = [Math.abs(scale) || item.height || 12, pageHeight - up, fontNameOf(page, item.fontName)]
    // Not as far down as the next line, whose rule that would be.
    const isUnder = (rule: Rule) =>
      rule.middleX >= x - 2 && rule.middleX <= x + width + 2 && rule.y >= y && rule.y - y <= 0.5 * fontSize
    const look = {
      isBold: /bold/i.test(font),
      isItalic: /italic|oblique/i.test(font),
      isUnderlined: rules.some(isUnder),
    }
    return [{ text, fontSize, x, y, width, pageIndex, ...look }]
  })
}

interface Annotation {
  id?: string
  subtype?: string
  annotationFlags?: number
  color?: ArrayLike<number> | null
  quadPoints?: ArrayLike<number> | null
}
const hiddenFlag = 2
async function readHighlights(page: PDFPageProxy, pageIndex: number, pageHeight: number): Promise<PdfHighlight[]> {
  const annotations = (await page.getAnnotations().catch(() => [])) as Annotation[]
  return annotations.flatMap(({ id, subtype, annotationFlags = 0, color, quadPoints }, at) => {
    const isWhite = color && isNearWhite(`rgb(${Array.from(color).join()})`)
    if (subtype !== 'Highlight' || annotationFlags & hiddenFlag || isWhite) return []
    const numbers = Array.from(quadPoints ?? [])
    const quads = Array.from({ length: Math.floor(numbers.length / 8) }, (_, index) =>
      numbers.slice(8 * index, 8 * index + 8),
    )
    const rects = quads
      .filter((quad) => quad.every(Number.isFinite))
      .map((quad) => {
        const [xs, ys] = [quad.filter((_, i) => i % 2 === 0), quad.filter((_, i) => i % 2).map((up) => pageHeight - up)]
        return { x1: Math.min(...xs), x2: Math.max(...xs), y1: Math.min(...ys), y2: Math.max(...ys) }
      })
    return rects.length ? [{ key: id || `p${pageIndex}_hl${at}`, pageIndex, rects }] : []
  })
}

export async function readPdfText(data: ArrayBuffer): Promise<PdfText> {
  const cMapUrl = `${globalThis.location?.origin ?? ''}/cmaps/`
  const loading = getDocument({ data, isEvalSupported: false, cMapUrl, cMapPacked: true })
  const text: PdfText = { items: [], highlights: [] }
  try {
    const pdf = await loading.promise
    for (let pageIndex = 0; pageIndex < pdf.numPages; pageIndex++) {
      const page = await pdf.getPage(pageIndex + 1)
      const { height } = page.getViewport({ scale: 1 })
      text.items.push(...(await readItems(page, pageIndex, height)))
      text.highlights.push(...(await readHighlights(page, pageIndex, height)))
      page.cleanup()
    }
    return text
  } finally {
    await loading.destroy()
  }
}
