import { generateUuid } from '../../../model/ids.ts'

/** In the order in which the highlighter offers them. "remove" is its eraser. */
export const highlightTypes = [
  'slide',
  'title',
  'subtitle',
  'key_point',
  'scripture',
  'bullets',
  'quote',
  'note',
  'remove',
] as const
export type HighlightType = (typeof highlightTypes)[number]

const highlightTagColors: Record<HighlightType, string> = {
  slide: '#B0BEC5',
  title: '#FFE066',
  subtitle: '#FFD466',
  key_point: '#A3D9FF',
  scripture: '#FFB3BA',
  bullets: '#D4F4DD',
  quote: '#E4C1F9',
  note: '#E6CCA8',
  remove: '#666666',
}
const labels: Record<HighlightType, string> = {
  slide: 'Slide',
  title: 'Title',
  subtitle: 'Subtitle',
  key_point: 'Key Point',
  scripture: 'Scripture',
  bullets: 'Bullets',
  quote: 'Quote',
  note: 'Presenter Note',
  remove: 'Eraser',
}
export const highlightKeys: Partial<Record<HighlightType, string>> = {
  title: 'Mod-Shift-1',
  key_point: 'Mod-Shift-2',
  scripture: 'Mod-Shift-3',
  bullets: 'Mod-Shift-4',
  quote: 'Mod-Shift-5',
  note: 'Mod-Shift-6',
}

/** Files may hold other types: they keep their name and are treated as plain slides. */
export const knownHighlightType = (type: string): HighlightType =>
  highlightTypes.find((known) => known === type) ?? 'slide'
export const highlightColor = (type: string): string => highlightTagColors[knownHighlightType(type)]
export const highlightLabel = (type: string): string => labels[knownHighlightType(type)]
export const createHighlightId = (): string => `hl_${generateUuid()}`

const typesWithRole: readonly string[] = ['title', 'key_point', 'scripture', 'bullets', 'quote']
export const mapHighlightTypeToSlideRole = (type: string): string =>
  type === 'subtitle' ? 'title' : typesWithRole.includes(type) ? type : 'generic'
export const highlightTypeOfRole = (role: string): HighlightType =>
  role === 'sermon-title' ? 'title' : typesWithRole.includes(role) ? knownHighlightType(role) : 'slide'

export const normalizeHighlightText = (text: string | null | undefined): string =>
  (text ?? '').replace(/\s+/g, ' ').trim().toLowerCase()
export const isSlideMakingHighlight = ({ type, text }: { type: string; text: string }): boolean =>
  type !== 'note' && type !== 'remove' && text.trim() !== ''

/** Each record once, in order; texts that are equal and follow each other share theirs. */
export function matchTextsToRecords<One extends { text: string }>(
  texts: readonly (string | null | undefined)[],
  records: readonly One[],
): (One | undefined)[] {
  const free = new Set(records)
  let last: One | undefined
  return texts.map(normalizeHighlightText).map((text) => {
    const says = (one: One | undefined) => text !== '' && normalizeHighlightText(one?.text) === text
    if (!says(last)) last = [...free].find(says)
    if (last) free.delete(last)
    return last
  })
}
