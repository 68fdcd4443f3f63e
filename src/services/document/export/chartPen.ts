/*
 * Writes text and grey bands onto PDF pages, turning distances from the top into the PDF's
 * distances from the bottom. Text goes in with a standard font when that font has all its letters;
 * otherwise it is painted on a canvas and placed as a picture. Painting is asynchronous while
 * write is not, so the pending pictures are collected and finish waits for them before saving.
 * Call finish after the last write.
 */
import { grayscale, PDFDocument, StandardFonts, type PDFFont, type PDFPage } from '@cantoo/pdf-lib'

/**
 * For each face: the PDF font, then the canvas family and the style put before the size when text
 * is painted.
 */
const faces = {
  sans: [StandardFonts.Helvetica, 'Helvetica, Arial, sans-serif', ''],
  sansBold: [StandardFonts.HelveticaBold, 'Helvetica, Arial, sans-serif', 'bold'],
  sansBoldItalic: [StandardFonts.HelveticaBoldOblique, 'Helvetica, Arial, sans-serif', 'italic bold'],
  mono: [StandardFonts.Courier, 'Courier, monospace', ''],
  monoBold: [StandardFonts.CourierBold, 'Courier, monospace', 'bold'],
} as const
export interface Lettering {
  face: keyof typeof faces
  size: number
  /** From 0, black, to 255. */
  grey?: number
  /** Which end of the text stands at `x`. */
  align?: 'center' | 'right'
}
/**
 * Sharpness of painted text: 10 points are drawn 50 pixels high.
 */
const pixelsPerPoint = 5

/** Draws a PDF in points from the top left, with text at its baseline. */
export class ChartPen {
  private readonly pdf: PDFDocument
  private readonly fonts = new Map<string, { font: PDFFont; known: Set<number> }>()
  private readonly pictures: Promise<void>[] = []

  private constructor(pdf: PDFDocument) {
    this.pdf = pdf
  }
  static create = async (): Promise<ChartPen> => new ChartPen(await PDFDocument.create())

  addPage = (width: number, height: number): PDFPage => this.pdf.addPage([width, height])
  pages = (): PDFPage[] => this.pdf.getPages()

  band(page: PDFPage, { x, y, width, height }: Record<'x' | 'y' | 'width' | 'height', number>, grey: number): void {
    // A rectangle is placed by its lower edge: on a page 792 high, a band at 32 with height 24 is
    // drawn at 736.
    page.drawRectangle({ x, y: page.getHeight() - y - height, width, height, color: grayscale(grey / 255) })
  }

  write(page: PDFPage, given: string, x: number, y: number, look: Lettering): void {
    const { face, size, grey = 0, align } = look
    const text = given.replaceAll('♭', 'b').replaceAll('♯', '#').replace(/\s/g, ' ')
    const { font, known } = this.fontOf(face)
    // The width comes in later, because a painted picture is measured differently from text in a
    // PDF font.
    const leftFor = (width: number) => x - (align === 'right' ? width : align ? width / 2 : 0)
    if (Array.from(text).every((letter) => known.has(letter.codePointAt(0)!)))
      page.drawText(text, {
        x: leftFor(font.widthOfTextAtSize(text, size)),
        y: page.getHeight() - y,
        font,
        size,
        color: grayscale(grey / 255),
      })
    else this.pictures.push(this.paint(page, text, leftFor, y, look))
  }

  /**
   * Each face is embedded once in the document, and its character set is kept for the test in
   * write.
   */
  private fontOf(face: Lettering['face']) {
    if (!this.fonts.has(face)) {
      const font = this.pdf.embedStandardFont(faces[face][0])
      this.fonts.set(face, { font, known: new Set(font.getCharacterSet()) })
    }
    return this.fonts.get(face)!
  }

  /** As a picture: the fonts that every reader has lack most of the world's letters. */
  private async paint(
    page: PDFPage,
    text: string,
    leftFor: (width: number) => number,
    y: number,
    { face, size, grey = 0 }: Lettering,
  ) {
    const canvas = new OffscreenCanvas(1, Math.ceil(1.5 * size * pixelsPerPoint))
    const pen = canvas.getContext('2d')!
    const font = `${faces[face][2]} ${size * pixelsPerPoint}px ${faces[face][1]}`
    // The added pixel keeps the canvas from having no width.
    canvas.width = Math.ceil(Object.assign(pen, { font }).measureText(text).width) + 1
    // A new width forgets the font.
    Object.assign(pen, { font, fillStyle: `rgb(${grey} ${grey} ${grey})` }).fillText(
      text,
      0,
      1.1 * size * pixelsPerPoint,
    )
    const picture = await this.pdf.embedPng(await (await canvas.convertToBlob()).arrayBuffer())
    const [width, height] = [canvas.width / pixelsPerPoint, canvas.height / pixelsPerPoint]
    // The baseline lies 1.1 sizes below the picture's top. With size 10 and y 100 on a page 792
    // high, the picture is 15 high and its bottom is at 688; the baseline is 4 above that, at 692,
    // which is 792 less 100.
    page.drawImage(picture, { x: leftFor(width), y: page.getHeight() - y + 1.1 * size - height, width, height })
  }

  async finish(): Promise<Uint8Array<ArrayBuffer>> {
    // A picture that fails makes the whole export fail.
    await Promise.all(this.pictures)
    return new Uint8Array(await this.pdf.save())
  }
}
