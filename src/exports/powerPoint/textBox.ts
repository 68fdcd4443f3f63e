import type Deck from 'pptxgenjs'
import type { Rect } from '../../geometry/transform.ts'
import { hexOfRgb, mirrorAngle, rgbOfHex, white, type Rgb } from '../../services/proPresenter/colors.ts'
import type { ProPresenterTextLayer, TextRun } from '../../services/proPresenter/writing/buildInput.ts'
import { isBoldWeight } from '../../services/proPresenter/writing/textElement.ts'
import { withoutControls } from '../../text/controlCharacters.ts'
import type { ListStyle } from '../../text/listsAndCase.ts'

/** 1920 pixels make the usual wide slide of 13⅓ inches. */
const pixelsPerInch = 144
export const inches = (pixels: number): number => pixels / pixelsPerInch
const points = (pixels: number) => Math.round(inches(pixels) * 7200) / 100
/** What PowerPoint calls single spacing. */
const usualLineHeight = 1.2

export const placeOf = ({ x = 0, y = 0, width = 0, height = 0 }: Partial<Rect>) => ({
  x: inches(x),
  y: inches(y),
  w: inches(width),
  h: inches(height),
})
const digitsOf = (color: Rgb) => hexOfRgb(color).slice(1)
const hexOf = (color: string) => digitsOf(rgbOfHex(color) ?? white)

function runOptions(run: TextRun, text: ProPresenterTextLayer): Deck.TextPropsOptions {
  const { opacity = 1, textFill, color } = text
  const shown = opacity * (textFill?.type === 'color' ? textFill.opacity : 1)
  return {
    // The writer puts it into an attribute as it is.
    fontFace: (run.fontFamily ?? text.fontFamily)?.replace(/[<>&"]/g, ''),
    fontSize: Math.max(1, points(run.fontSize ?? text.fontSize ?? 0)),
    color: run.color ? hexOf(run.color) : color && digitsOf(color),
    bold: run.bold ?? isBoldWeight(text.fontWeight ?? 'normal'),
    italic: run.italic ?? text.fontStyle === 'italic',
    ...((run.underline ?? text.underline) && { underline: { style: 'sng' } }),
    ...((run.strikethrough ?? text.strikethrough) && { strike: 'sngStrike' }),
    ...(text.letterSpacing && { charSpacing: points(text.letterSpacing) }),
    ...(shown < 1 && { transparency: Math.round((1 - shown) * 100) }),
  }
}

function bulletOf({ type, bulletChar }: ListStyle): Deck.TextPropsOptions['bullet'] {
  if (type === 'number') return { type: 'number' }
  return { characterCode: (bulletChar || '•').codePointAt(0)!.toString(16).padStart(4, '0') }
}

/** A line without words keeps one empty run, which gives it its height. */
function runsByLine({ runs, text }: ProPresenterTextLayer): TextRun[][] {
  const lines: TextRun[][] = [[]]
  for (const run of runs ?? [{ text }])
    for (const [index, piece] of withoutControls(run.text).split('\n').entries()) {
      if (index) lines.push([])
      if (piece) lines.at(-1)!.push({ ...run, text: piece })
    }
  return lines.map((line) => (line.length ? line : [{ text: '' }]))
}

function effectsOf({ effects: { dropShadow, stroke } = {} }: ProPresenterTextLayer): Deck.TextPropsOptions {
  const shadow = dropShadow && {
    type: 'outer' as const,
    angle: Math.round(mirrorAngle(dropShadow.angle)),
    blur: points(dropShadow.size),
    offset: points(dropShadow.distance),
    color: hexOf(dropShadow.color),
    opacity: dropShadow.opacity / 100,
  }
  return {
    ...(shadow && { shadow }),
    ...(stroke && { outline: { color: hexOf(stroke.color), size: points(stroke.size) } }),
  }
}

export function addTextBox(slide: Deck.Slide, text: ProPresenterTextLayer, listStyle?: ListStyle): void {
  const { inset = {}, paragraphSpacing = 0, fontSize = 0, lineHeight = usualLineHeight, rotation } = text
  const runs = runsByLine(text).flatMap((line) =>
    line.map((run, index) => {
      const bullet = listStyle?.enabled && !index && run.text ? bulletOf(listStyle) : undefined
      return { text: run.text, options: { ...runOptions(run, text), bullet, breakLine: index === line.length - 1 } }
    }),
  )
  const { left = 0, right = 0, bottom = 0, top = 0 } = inset
  slide.addText(runs, {
    ...placeOf(text),
    ...effectsOf(text),
    wrap: true,
    margin: [points(left), points(right), points(bottom), points(top)],
    align: (['center', 'right', 'justify'] as const).find((one) => one === text.alignment) ?? 'left',
    valign: (['middle', 'bottom'] as const).find((one) => one === text.verticalAlign) ?? 'top',
    lineSpacingMultiple: Math.round((lineHeight / usualLineHeight) * 100) / 100,
    ...(rotation && { rotate: rotation }),
    ...(paragraphSpacing > 0 && { paraSpaceAfter: points(paragraphSpacing * fontSize) }),
  })
}
