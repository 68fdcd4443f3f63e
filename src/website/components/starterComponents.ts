import { createDefaultTextLayer, rectLayer } from '../../content/layouts/defaultLayers.ts'
import { createFill } from '../../fills/createFill.ts'
import { createFrameLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { siteBackground, siteFormat } from './siteDesigns.ts'

/** The id of each is the role of its slide, and the label its name. */
export const siteComponents = {
  card: siteFormat('site-card', 'Pack Card', 800, 1000),
  wide: siteFormat('site-wide', 'Wide Banner', 1920, 720),
  hero: siteFormat('site-hero', 'Hero', 1920, 1080),
}
export const siteComponentIds = Object.values(siteComponents).map(({ id }) => id)
/** What stands in a new component until a pack is poured into it. No visitor may read it. */
export const placeholderCopy = {
  title: 'Pack Title',
  designer: 'By the Designer',
  summary: 'A short line about this pack.',
}

/** What the designs take from the active brand. */
export interface BrandPalette {
  accent: string
  shapeFill: string
}

type Box = [x: number, y: number, width: number, height: number]
const specOf = (name: string, [x, y, width, height]: Box) => ({ name, x, y, width, height, zIndex: 0 })

function createMediaPlaceholder(box: Box, { shapeFill }: BrandPalette): Layer {
  const stop = (offset: number, color: string) => ({ offset, color, opacity: 1 })
  const colorStops = [stop(0, '#3f5f8a'), stop(0.55, '#2a3b56'), stop(1, '#161d2a')]
  return rectLayer(specOf('Cover', box), 'media', [
    createFill('color', { color: shapeFill }),
    createFill('gradient', { gradient: { enabled: true, type: 'linear', angle: 135, colorStops } }),
  ])
}
const scrim = (box: Box, opacity: number): Layer =>
  rectLayer(specOf('Scrim', box), undefined, [createFill('color', { color: '#000000', opacity })])

function starterContent(componentId: string, { width, height }: Size, palette: BrandPalette): Layer[] {
  const text = (roleId: string, content: string, box: Box, fontSize: number): Layer => {
    const color = roleId === 'cta' ? palette.accent : '#ffffff'
    const look = { fontSize, fontWeight: ['heading', 'site-chrome', 'cta'].includes(roleId) ? 700 : 400, color }
    return createDefaultTextLayer({ ...specOf(content, box), roleId, content, align: 'left', ...look })
  }
  const isCard = componentId === siteComponents.card.id
  const coverHeight = isCard ? Math.round(height * 0.63) : height
  const cover = createMediaPlaceholder([0, 0, width, coverHeight], palette)
  if (isCard)
    return [
      cover,
      text('site-chrome', 'VANTRY', [32, 24, width - 64, 32], 16),
      text('heading', placeholderCopy.title, [48, coverHeight + 32, width - 96, 130], 52),
      text('subheading', placeholderCopy.designer, [48, coverHeight + 178, width - 96, 44], 24),
      text('caption', 'designs · graphics', [48, coverHeight + 230, width - 96, 36], 18),
    ]
  if (componentId === siteComponents.wide.id)
    return [
      cover,
      scrim([0, height - 340, width, 340], 0.55),
      text('site-chrome', 'NEW THIS WEEK', [64, 48, 500, 32], 18),
      text('heading', placeholderCopy.title, [64, height - 280, 1200, 110], 60),
      text('subheading', placeholderCopy.designer, [64, height - 158, 1000, 44], 26),
    ]
  return [
    cover,
    scrim([0, 0, 1400, height], 0.5),
    text('site-chrome', 'FEATURED THIS WEEK', [96, 56, 500, 36], 20),
    text('heading', placeholderCopy.title, [96, 360, 1180, 200], 76),
    text('body', placeholderCopy.summary, [96, 580, 1100, 120], 26),
    text('subheading', placeholderCopy.designer, [96, 720, 800, 40], 20),
    text('cta', 'Preview', [96, 780, 260, 52], 22),
  ]
}

/** At the canvas's corner, below everything else. */
export function createRootFrame(name: string, { width, height }: Size, record: Partial<Layer['frame']>): Layer {
  const layer = createFrameLayer({ name, x: 0, y: 0, width, height, existingLayers: [] })
  return { ...layer, zIndex: 0, frame: { ...layer.frame!, autoSizeX: false, autoSizeY: false, ...record } }
}

/** The root frame first, then what lies in it. */
function wrapInComponentFrame(format: Size & { label: string }, content: readonly Layer[]): Layer[] {
  const frame = createRootFrame(format.label, format, { cornerRadius: 16 })
  return [
    { ...frame, fills: [createFill('color', { color: siteBackground })] },
    ...content.map((layer, at) => ({ ...layer, parentId: frame.id, zIndex: at + 1 })),
  ]
}
export const buildStarterComponentLayers = (
  format: Size & { id: string; label: string },
  palette: BrandPalette,
): Layer[] => wrapInComponentFrame(format, starterContent(format.id, format, palette))
