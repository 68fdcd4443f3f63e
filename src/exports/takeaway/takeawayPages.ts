import { createDefaultTextLayer } from '../../content/layouts/defaultLayers.ts'
import { sampleContent } from '../../content/layouts/sampleContent.ts'
import { parseInlineChords, songLinesOf } from '../../content/pour/lyricRows.ts'
import { isLiveBound, withWords } from '../../content/pour/pourItem.ts'
import { nextZIndex } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { resolveLocalizedText } from '../../text/resolveText.ts'

export interface TakeawayBrand {
  churchName: string
  churchUrl?: string
  serviceTimes?: string
  primaryColor?: string
}
export interface Card {
  layers: readonly Layer[]
  canvasSize: Size
  backgroundColor?: string
  backgroundEnabled: boolean
}
export interface TakeawaySlide extends Card {
  id: string
  name: string
  text: string
}
export type TakeawayPage = Card & { name: string } & (
    | { kind: 'cover' | 'closing'; synthesized: boolean }
    | { kind: 'slide'; slideId: string; text: string }
  )
export interface TakeawayContent {
  presentationName: string
  eventDate: string
  brand: TakeawayBrand
  requiredCreditNotices: readonly string[]
}

function wordsOf({ text }: Layer, activeLanguage: string): string {
  const written = resolveLocalizedText(text?.content, { activeLanguage }).trim()
  const sung = songLinesOf(text)?.flatMap(({ lyrics }) => lyrics || []) ?? []
  return (parseInlineChords(written)?.text ?? written) || sung.join('\n')
}
/** From top to bottom, without chords. */
export const slideWords = (layers: readonly Layer[], language: string): string =>
  layers
    .filter((layer) => layer.type === 'text' && layer.visible !== false)
    .toSorted((a, b) => a.y - b.y)
    .flatMap((layer) => wordsOf(layer, language) || [])
    .join('\n\n')

/** Top, height and size of the letters are shares of the card's height. */
type Line = [name: string, content: string | undefined, top: number, height: number, size: number, weight?: number]

const textLayers = ({ width, height }: Size, lines: Line[], { firstZIndex = 1, color = '#ffffff' } = {}): Layer[] =>
  lines.flatMap(([name, content, top, share, size, fontWeight = 400], at) => {
    if (!content) return []
    const box = { x: 0.1 * width, y: top * height, width: 0.8 * width, height: share * height }
    const look = { fontSize: size * height, fontWeight, color, zIndex: firstZIndex + at }
    const layer = createDefaultTextLayer({ name, content, roleId: '', ...box, ...look })
    return { ...layer, ...box, text: { ...layer.text!, textFit: 'scale-down' } }
  })

const plainCard = (canvasSize: Size, { primaryColor = '#111111' }: TakeawayBrand, lines: Line[]): Card => ({
  layers: textLayers(canvasSize, lines),
  canvasSize,
  backgroundColor: primaryColor,
  backgroundEnabled: true,
})

const buildTakeawayCover = (size: Size, { presentationName, eventDate, brand }: TakeawayContent): Card =>
  plainCard(size, brand, [
    ['Title', presentationName, 0.36, 0.22, 0.07, 700],
    ['Date', eventDate, 0.58, 0.08, 0.03],
    ['Church', brand.churchName, 0.86, 0.08, 0.026],
  ])

const buildTakeawayClosing = (size: Size, { brand, requiredCreditNotices }: TakeawayContent): Card =>
  plainCard(size, brand, [
    ['Church', brand.churchName, 0.4, 0.12, 0.06, 700],
    ['URL', brand.churchUrl, 0.52, 0.08, 0.03],
    ['Service Times', brand.serviceTimes, 0.62, 0.08, 0.026],
    ['Credits', requiredCreditNotices.join('\n'), 0.82, 0.14, 0.016],
  ])

/** The built-in themes name a made-up church, which must not be posted. */
const themedCover = (card: Card, { brand }: TakeawayContent): Card => ({
  ...card,
  layers: card.layers.map((layer) =>
    layer.text?.content === sampleContent.takeawayCoverSubheading && !isLiveBound(layer)
      ? withWords(layer, { content: brand.churchName, textFit: 'scale-down' })
      : layer,
  ),
})

/** What a licence requires is on every closing card; the church's details on one that binds no text to them. */
function themedClosing(card: Card, { brand, requiredCreditNotices }: TakeawayContent): Card {
  const details = card.layers.some(isLiveBound) ? [] : [brand.churchUrl, brand.serviceTimes].filter(Boolean)
  const color = card.layers.find((layer) => layer.text)?.text?.fills?.[0]?.color ?? '#ffffff'
  const lines: Line[] = [
    ['Church details', details.join(' · '), 0.74, 0.08, 0.03],
    ['Credits', requiredCreditNotices.join('\n'), 0.82, 0.14, 0.016],
  ]
  const added = textLayers(card.canvasSize, lines, { firstZIndex: nextZIndex(card.layers), color })
  return { ...card, layers: [...card.layers, ...added] }
}

interface Assembly extends TakeawayContent {
  slides: readonly TakeawaySlide[]
  coverTemplate: Card | null
  closingTemplate: Card | null
  fallbackCanvasSize: Size
}
export function assembleTakeawayPages(assembly: Assembly): TakeawayPage[] {
  const { slides, coverTemplate: cover, closingTemplate: closing, fallbackCanvasSize: size } = assembly
  const first = cover ? themedCover(cover, assembly) : buildTakeawayCover(size, assembly)
  const last = closing ? themedClosing(closing, assembly) : buildTakeawayClosing(size, assembly)
  return [
    { ...first, kind: 'cover', name: 'Cover', synthesized: !cover },
    ...slides.map(({ id, ...slide }): TakeawayPage => ({ ...slide, kind: 'slide', slideId: id })),
    { ...last, kind: 'closing', name: 'Closing', synthesized: !closing },
  ]
}

/** As Markdown. */
export function buildTakeawayNotes(content: Omit<TakeawayContent, 'brand'>, pages: readonly TakeawayPage[]): string {
  const sections = pages.flatMap((page) =>
    page.kind === 'slide' && page.text.trim() ? [`## ${page.name}`, page.text.trim()] : [],
  )
  const notices = content.requiredCreditNotices.flatMap((notice) => notice.trim() || [])
  const credits = notices.length ? ['---', notices.join('\n')] : []
  return `${[`# ${content.presentationName}`, content.eventDate, ...sections, ...credits].join('\n\n').trim()}\n`
}
