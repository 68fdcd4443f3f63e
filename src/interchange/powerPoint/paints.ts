import { createFill } from '../../fills/createFill.ts'
import type { Fill } from '../../fills/fill.ts'
import type { Size } from '../../layers/mask.ts'
import type { DeckPart } from './deckPackage.ts'
import type { SlideContext } from './slideContext.ts'
import { childrenOf, degreesOf, find, inherited, isOn, numberOf, shareOf, type Maybe } from './xml.ts'

interface Color {
  color: string
  opacity: number
}
const presetColors: Record<string, string> = {
  black: '000000',
  white: 'ffffff',
  gray: '808080',
  red: 'ff0000',
  green: '008000',
  blue: '0000ff',
  yellow: 'ffff00',
}
const usualMap: Record<string, string> = { bg1: 'lt1', tx1: 'dk1', bg2: 'lt2', tx2: 'dk2' }
const withinOne = (value: number) => Math.min(1, Math.max(0, value))

function hexOf(color: Maybe, context: SlideContext): string | undefined {
  const { val: value = '', lastClr: lastColor } = color?.attributes ?? {}
  if (color?.tag === 'a:prstClr') return presetColors[value]
  if (color?.tag !== 'a:schemeClr') return [value, lastColor].find((hex) => /^[\da-f]{6}$/i.test(hex ?? ''))
  const { slide, layout, master, theme } = context
  const map =
    inherited([slide.root, layout?.root], 'p:clrMapOvr', 'a:overrideClrMapping') ?? find(master?.root, 'p:clrMap')
  const inTheme = find(theme, 'a:clrScheme', `a:${(map?.attributes ?? usualMap)[value] ?? value}`)?.children[0]
  return inTheme?.tag === 'a:schemeClr' ? undefined : hexOf(inTheme, context)
}

/** Hue and saturation stay. */
function withLightness(channels: number[], change: (lightness: number) => number): number[] {
  const lightness = (Math.max(...channels) + Math.min(...channels)) / 2
  const next = withinOne(change(lightness))
  const reach = (value: number) => 1 - Math.abs(2 * value - 1)
  const ratio = reach(lightness) ? reach(next) / reach(lightness) : 0
  return channels.map((channel) => next + (channel - lightness) * ratio)
}
const modifiers: Record<string, (channels: number[], share: number) => number[]> = {
  'a:lumMod': (channels, share) => withLightness(channels, (lightness) => lightness * share),
  'a:lumOff': (channels, share) => withLightness(channels, (lightness) => lightness + share),
  'a:shade': (channels, share) => channels.map((channel) => channel * share),
  'a:tint': (channels, share) => channels.map((channel) => 1 - (1 - channel) * share),
}

/** The colour that an element holds as its child. */
export function colorIn(holder: Maybe, context: SlideContext): Color | undefined {
  const element = holder?.children.find(({ tag }) => tag.endsWith('Clr'))
  const hex = hexOf(element, context)
  if (!element || !hex) return undefined
  const channels = element.children.reduce(
    (now, child) => modifiers[child.tag]?.(now, shareOf(child, 'val')) ?? now,
    [0, 2, 4].map((at) => parseInt(hex.slice(at, at + 2), 16) / 255),
  )
  const digits = channels.map((channel) =>
    Math.round(withinOne(channel) * 255)
      .toString(16)
      .padStart(2, '0'),
  )
  return { color: `#${digits.join('')}`, opacity: shareOf(find(element, 'a:alpha'), 'val', 1) }
}

/** The child that says how something is filled, also when that is not at all. */
export const fillElementOf = (properties: Maybe): Maybe => properties?.children.find(({ tag }) => tag.endsWith('Fill'))

/** One colour for a fill of any kind. */
export const plainColorOf = (fill: Maybe, context: SlideContext): Color | undefined =>
  colorIn(find(fill, 'a:gsLst', 'a:gs') ?? find(fill, 'a:bgClr') ?? fill, context)

export function pictureIdOf(fill: Maybe): string | undefined {
  const attributes = find(fill, 'a:blip')?.attributes
  return attributes?.['r:embed'] || attributes?.['r:link']
}
export const pictureFill = (src: string, fill: Maybe): Fill =>
  createFill('image', {
    image: { src, fit: 'cover' },
    opacity: shareOf(find(fill, 'a:blip', 'a:alphaModFix'), 'amt', 1),
  })

/** The deck's angles turn clockwise, and ours in a box that is drawn out to a square. */
function angleIn({ width, height }: Size, line: Maybe): number {
  const angle = (-degreesOf(line, 'ang') * Math.PI) / 180
  if (isOn(line?.attributes['scaled'])) return (angle * 180) / Math.PI
  return (Math.atan2(Math.sin(angle) / height, Math.cos(angle) / width) * 180) / Math.PI
}
/** From where it starts to the farthest corner. */
function discIn({ width, height }: Size, path: Maybe) {
  const middle = (before: string, after: string) => {
    const start = find(path, 'a:fillToRect')
    return (shareOf(start, before) + 1 - shareOf(start, after)) / 2
  }
  const [centerX, centerY] = [middle('l', 'r'), middle('t', 'b')]
  const reach = Math.hypot(Math.max(centerX, 1 - centerX) * width, Math.max(centerY, 1 - centerY) * height)
  return { centerX, centerY, radius: reach / Math.max(width, height) }
}

function gradientFill(fill: Maybe, box: Size, context: SlideContext): Fill[] {
  const colorStops = childrenOf(find(fill, 'a:gsLst'), 'a:gs')
    .flatMap((stop) => {
      const color = colorIn(stop, context)
      return color ? { ...color, offset: shareOf(stop, 'pos') } : []
    })
    .toSorted((a, b) => a.offset - b.offset)
  if (!colorStops.length) return []
  const path = find(fill, 'a:path')
  const form = path
    ? { type: 'radial' as const, ...discIn(box, path) }
    : { type: 'linear' as const, angle: (Math.round(angleIn(box, find(fill, 'a:lin'))) + 360) % 360 }
  return [createFill('gradient', { gradient: { enabled: true, ...form, colorStops } })]
}

/** `box`: what it fills. */
export function fillsOf(fill: Maybe, box: Size, part: DeckPart, context: SlideContext): Fill[] {
  if (fill?.tag === 'a:gradFill') return gradientFill(fill, box, context)
  const pictureId = pictureIdOf(fill)
  if (pictureId) {
    const src = context.resolvePicture(part, pictureId)
    if (!src) context.warn(`picture fill ${pictureId} could not be read; skipped`)
    return src ? [pictureFill(src, fill)] : []
  }
  const color = plainColorOf(fill, context)
  return color ? [createFill('color', color)] : []
}

/** What a shape's style names, where the shape says nothing itself. Index 0 stands for none. */
export function styleReference(shape: Maybe, tag: 'a:fillRef' | 'a:lnRef'): Maybe {
  const reference = find(shape, 'p:style', tag)
  return numberOf(reference, 'idx') > 0 ? reference : undefined
}
