import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib'

const smallestFontPx = 14
const fontShareOfHeight = 0.016
const insetShareOfFont = 0.8

function wrap(line: string, width: number, measure: (text: string) => number): string[] {
  const rows = ['']
  for (const word of line.split(/\s+/).filter(Boolean)) {
    const longer = rows.at(-1) ? `${rows.at(-1)} ${word}` : word
    if (measure(longer) <= width || !rows.at(-1)) rows[rows.length - 1] = longer
    else rows.push(word)
  }
  return rows
}

/** Drawn as a picture: the fonts that every reader has lack most of the world's letters. */
export async function drawCreditsBand(pdf: PDFDocument, page: PDFPage, lines: readonly string[]): Promise<void> {
  const pixelsPerPoint = 4 / 3
  const width = Math.round(page.getWidth() * pixelsPerPoint)
  const fontPx = Math.round(Math.max(smallestFontPx, page.getHeight() * pixelsPerPoint * fontShareOfHeight))
  const inset = Math.round(fontPx * insetShareOfFont)
  const lineHeight = Math.round(fontPx * 1.25)
  const canvas = new OffscreenCanvas(width, 1)
  const pen = canvas.getContext('2d')!
  const font = `${fontPx}px Helvetica, Arial, sans-serif`
  pen.font = font
  const rows = lines.flatMap((line) => wrap(line, width - 4 * inset, (text) => pen.measureText(text).width))
  canvas.height = rows.length * lineHeight + 2 * inset
  pen.fillStyle = '#ffffff'
  pen.fillRect(0, 0, width, canvas.height)
  // A new height forgets the font.
  Object.assign(pen, { font, fillStyle: 'rgb(90, 90, 90)' })
  rows.forEach((row, index) => pen.fillText(row, 2 * inset, inset + fontPx + index * lineHeight))
  const picture = await pdf.embedPng(await (await canvas.convertToBlob({ type: 'image/png' })).arrayBuffer())
  page.drawImage(picture, { x: 0, y: 0, width: page.getWidth(), height: canvas.height / pixelsPerPoint })
}
