import { createFill } from '../../fills/createFill.ts'
import type { CanvasFormat } from '../../services/projectFolder/model/canvasFormats.ts'
import { generateUuid } from '../../services/projectFolder/model/ids.ts'
import type { HeskSlide, HeskSlideVariant } from '../../services/projectFolder/model/records.ts'
import { getVariantKey } from '../../services/projectFolder/model/variantKeys.ts'
import { createShapeLayer, createTextLayer } from '../factories.ts'
import type { Layer } from '../layer.ts'
import type { Size } from '../mask.ts'
import { normalizeRoleId } from '../../content/pour/roles.ts'

/** What a theme is made of: three colours and three font families. */
export interface ThemeStyle {
  background: string
  text: string
  accent: string
  fontTitle: string
  fontSubtitle: string
  fontBody: string
}
export type ThemeDecoration = 'bar' | 'glow' | 'frame' | 'none'
export interface TemplateLook {
  style: ThemeStyle
  align?: 'left' | 'center'
  decoration?: ThemeDecoration
  lyricsUppercase?: boolean
}
/** White on black: readable in every room, with whatever light. */
export const stageStyle: ThemeStyle = {
  background: '#0b0d12',
  text: '#ffffff',
  accent: '#6ea8ff',
  fontTitle: 'Inter',
  fontSubtitle: 'Inter',
  fontBody: 'Inter',
}

type StyleTokens = { font: 'fontTitle' | 'fontSubtitle' | 'fontBody'; color: 'text' | 'accent' }
const tokensOfRole: Record<string, StyleTokens> = {
  heading: { font: 'fontTitle', color: 'text' },
  subheading: { font: 'fontSubtitle', color: 'accent' },
  reference: { font: 'fontSubtitle', color: 'accent' },
  date: { font: 'fontSubtitle', color: 'accent' },
  cta: { font: 'fontSubtitle', color: 'accent' },
  time: { font: 'fontSubtitle', color: 'text' },
  response: { font: 'fontBody', color: 'accent' },
}
export const themeStyleForRole = (role: string): StyleTokens =>
  tokensOfRole[normalizeRoleId(role)] ?? { font: 'fontBody', color: 'text' }

/** Top, height and font size on a canvas 1080 high; the width is that of the margins. */
type Box = [role: string, words: string, top: number, height: number, fontSize: number, weight?: number]
const layouts: Record<string, Box[]> = {
  generic: [
    ['heading', 'Heading', 120, 200, 96, 700],
    ['body', 'Your text', 350, 590, 60],
  ],
  title: [
    ['heading', 'Title', 300, 300, 150, 800],
    ['subheading', 'Subtitle', 640, 130, 60, 500],
  ],
  lyrics: [['body', 'Words of the song', 160, 760, 92, 700]],
  scripture: [
    ['body', 'The passage', 160, 620, 68],
    ['reference', 'Reference', 820, 100, 46, 600],
  ],
  quote: [
    ['body', 'The words that somebody said', 220, 520, 80, 500],
    ['reference', 'Name', 780, 100, 46, 600],
  ],
  bullets: [
    ['heading', 'Heading', 120, 180, 88, 700],
    ['body', 'First point\nSecond point\nThird point', 340, 600, 64],
  ],
  key_point: [
    ['heading', 'The point to remember', 240, 420, 120, 800],
    ['body', 'What it means', 690, 200, 52],
  ],
  'call-and-response': [
    ['call', 'Leader', 170, 340, 68],
    ['response', 'Everybody', 560, 340, 76, 700],
  ],
  event: [
    ['heading', 'Event', 200, 300, 120, 800],
    ['date', 'Day and time', 540, 100, 60, 600],
    ['location', 'Place', 660, 90, 48],
    ['body', 'Details', 780, 150, 40],
  ],
}
/** The design roles that the built-in themes have templates for. */
export const templateRoles: readonly string[] = Object.keys(layouts)
const labels: Record<string, string> = { key_point: 'Key Point', 'call-and-response': 'Call and Response' }
const templateRoleLabel = (role: string): string => labels[role] ?? role[0]!.toUpperCase() + role.slice(1)

const margin = 0.08
/** Letters keep their size on canvases of the same area, and never outgrow a low or narrow one. */
const scaleFor = ({ width, height }: Size) =>
  Math.min(Math.sqrt((width * height) / (1920 * 1080)), (1.25 * height) / 1080, (1.25 * width) / 1080)

function textBox([role, words, top, height, fontSize, fontWeight = 400]: Box, canvas: Size, look: TemplateLook): Layer {
  const { font, color } = themeStyleForRole(role)
  const layer = createTextLayer(0, 0, words)
  const across = Math.round(canvas.width * margin)
  return {
    ...layer,
    name: templateRoleLabel(role),
    role,
    x: across,
    y: Math.round((top / 1080) * canvas.height),
    width: canvas.width - 2 * across,
    height: Math.round((height / 1080) * canvas.height),
    text: {
      ...layer.text!,
      fontFamily: look.style[font],
      fontSize: Math.round(fontSize * scaleFor(canvas)),
      fontWeight,
      align: look.align ?? 'center',
      verticalAlign: 'middle',
      lineHeight: 1.15,
      textFit: 'scale-down',
      fills: [createFill('color', { color: look.style[color] })],
    },
  }
}

function shape(name: string, x: number, y: number, size: Size, fill: ReturnType<typeof createFill>): Layer {
  const layer = createShapeLayer(Math.round(x), Math.round(y), 'rect')
  const box = { width: Math.round(size.width), height: Math.round(size.height) }
  return { ...layer, ...box, name, tier: 'background', locked: true, shape: { ...layer.shape!, fills: [fill] } }
}
function glow(canvas: Size, { background, accent }: ThemeStyle): Layer {
  const colorStops = [
    { offset: 0, color: accent, opacity: 0.55 },
    { offset: 0.6, color: background, opacity: 1 },
    { offset: 1, color: background, opacity: 1 },
  ]
  const gradient = { enabled: true, type: 'linear' as const, angle: 60, colorStops }
  return shape('Glow', 0, 0, canvas, createFill('gradient', { gradient }))
}
function frame(canvas: Size, { accent }: ThemeStyle): Layer[] {
  const color = () => createFill('color', { color: accent })
  const [inset, line] = [canvas.width * 0.03, Math.max(2, canvas.height / 360)]
  const [width, bottom] = [canvas.width - 2 * inset, canvas.height - inset - line]
  return [inset, bottom].map((y) => shape('Line', inset, y, { width, height: line }, color()))
}
function bar(canvas: Size, { style, align }: TemplateLook, [, , top]: Box): Layer {
  const size = { width: canvas.width * 0.06, height: Math.max(4, canvas.height / 135) }
  const x = align === 'left' ? canvas.width * margin : (canvas.width - size.width) / 2
  const y = (top / 1080) * canvas.height - 4 * size.height
  return shape('Accent', x, y, size, createFill('color', { color: style.accent }))
}

function decorate(boxes: readonly Box[], canvas: Size, look: TemplateLook): Layer[] {
  if (look.decoration === 'glow') return [glow(canvas, look.style)]
  if (look.decoration === 'frame') return frame(canvas, look.style)
  return look.decoration === 'bar' && boxes[0]![0] === 'heading' ? [bar(canvas, look, boxes[0]!)] : []
}

function buildVariant(role: string, format: CanvasFormat, look: TemplateLook): HeskSlideVariant {
  const canvasSize = { width: format.width, height: format.height }
  const boxes = layouts[role] ?? layouts['generic']!
  // Those on the stage read from far away, in the dark.
  const isStage = format.intent === 'stage'
  const used: TemplateLook = isStage ? { style: { ...look.style, background: '#000000', text: '#ffffff' } } : look
  const texts = boxes.map((box) => textBox(box, canvasSize, used))
  if (role === 'lyrics' && look.lyricsUppercase) for (const { text } of texts) text!['textCase'] = 'upper'
  const layers = [...decorate(boxes, canvasSize, used), ...texts]
  return {
    canvasSize,
    backgroundColor: used.style.background,
    layers: layers.map((layer, zIndex) => ({ ...layer, zIndex })),
  }
}

/** The template of a design role, with a layout for each format. */
export function buildTemplateSlide(
  role: string,
  formats: readonly CanvasFormat[],
  look: TemplateLook = { style: stageStyle },
): HeskSlide {
  const variants = formats.map((format) => [getVariantKey('en', format.id, 'main'), buildVariant(role, format, look)])
  return {
    id: generateUuid(),
    name: `${templateRoleLabel(role)} Template`,
    order: 0,
    designRole: role,
    primaryLanguage: 'en',
    primaryFormatId: formats[0]!.id,
    variants: Object.fromEntries(variants),
  }
}
