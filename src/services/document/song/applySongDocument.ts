import { buildPlainSongSlide } from '../../../content/songs/plainSlides.ts'
import { playOrderOf } from '../../../content/songs/rebindArrangements.ts'
import { countSectionSlides } from '../../../content/songs/sectionCounts.ts'
import { sectionTypeOf } from '../../../content/songs/sectionNames.ts'
import { isEmptyLine, lyricsOf, type SongLine } from '../../../content/songs/song.ts'
import { readSongSlide, songLayerOf } from '../../../content/songs/songSlides.ts'
import type { Layer } from '../../../layers/layer.ts'
import { DEFAULT_CANVAS_SIZE } from '../../../model/canvasFormats.ts'
import { remapReferences } from '../../../model/idReferences.ts'
import { generateUuid } from '../../../model/ids.ts'
import { remapLayerIds } from '../../../model/layerIds.ts'
import type { Arrangement, StoreSlide } from '../../../model/records.ts'
import { getPrimaryKey } from '../../../model/variantKeys.ts'
import { diffSongLines } from './lineDiff.ts'
import { type SongSegment } from './songSheet.ts'

export const createSongSlideId = (): string => `slide_song_${generateUuid()}`
/** Makes words fit their box. */
type Fit = (layer: Layer) => Layer

/** In every format of the song's own language; translations stay as they are. */
function writeSongLinesToSlide(slide: StoreSlide, songLines: SongLine[], sectionName: string, fit: Fit): StoreSlide {
  const content = lyricsOf(songLines)
  const write = (layers: Layer[]) =>
    layers.map((layer) => {
      if (layer !== songLayerOf(layers)) return layer
      const { structuredText, ...text } = layer.text!
      const styles = structuredText?.content === content && { structuredText }
      return fit({ ...layer, text: { ...text, ...styles, content, songLines, sectionName } })
    })
  const updatedAt = Date.now()
  const variants = Object.fromEntries(
    Object.entries(slide.variants).map(([key, variant]) => [
      key,
      variant.languageCode === slide.primaryLanguage
        ? { ...variant, layers: write(variant.layers), updatedAt }
        : variant,
    ]),
  )
  return { ...slide, variants, layers: variants[getPrimaryKey(slide)]?.layers ?? slide.layers, updatedAt }
}

/** With the look of its neighbour, and nothing of what was meant for that one alone. */
function slideLike(neighbour: StoreSlide | undefined, id: string): StoreSlide {
  if (!neighbour) {
    const empty = { originSectionId: '', sectionId: generateUuid(), sectionName: '', sectionType: '', songLines: [] }
    const place = { canvasSize: DEFAULT_CANVAS_SIZE, languageCode: 'en', formatId: 'hd' }
    return { ...buildPlainSongSlide(empty, 0, place, Date.now()), id }
  }
  const { notes: _notes, actions: _actions, triggers: _triggers, backgroundCue: _cue, ...look } = neighbour
  const own = Object.entries(look.variants).filter(([, { languageCode }]) => languageCode === look.primaryLanguage)
  const ids = new Map(own.flatMap(([, { layers }]) => layers).map((layer) => [layer.id, generateUuid()]))
  const variants = Object.fromEntries(
    own.map(([key, one]) => [key, { ...one, layers: remapLayerIds(one.layers, ids) }]),
  )
  const flows = look.textFlows && { textFlows: remapReferences(look.textFlows, ids) }
  return { ...look, ...flows, id, variants, createdAt: Date.now() }
}

function fillSlide(slide: StoreSlide, segment: SongSegment, isNew: boolean, fit: Fit): StoreSlide {
  const held = readSongSlide(slide)!
  const old = isNew || held.lines.every(isEmptyLine) ? [] : held.lines
  const lines = diffSongLines(old, segment.lines)
  const isSame = lines.length === old.length && lines.every((line, at) => line === old[at])
  if (!isNew && isSame && held.sectionName === segment.sectionName) return slide
  const { groupId, ...written } = writeSongLinesToSlide(slide, lines, segment.sectionName, fit)
  const isSameKind = sectionTypeOf(held.sectionName) === sectionTypeOf(segment.sectionName)
  return { ...written, ...(isSameKind && groupId && { groupId }) }
}

/** A slide for each segment: its own as far as there is one, and with its words. */
function assignSegmentsToSlides(shown: StoreSlide[], segments: readonly SongSegment[], fit: Fit): StoreSlide[] {
  const named = new Set(segments.map(({ slideId }) => slideId))
  const filled: StoreSlide[] = []
  for (const segment of segments) {
    // Words above the first heading have no mark that could name their slide.
    const isFirstAgain = !filled.length && !segment.slideId && !named.has(shown[0]?.id ?? null)
    const own = isFirstAgain ? shown[0] : shown.find(({ id }) => id === segment.slideId)
    const slide = own ?? slideLike(filled.at(-1) ?? shown[0], segment.slideId ?? createSongSlideId())
    filled.push(fillSlide(slide, segment, !own, fit))
  }
  return filled
}

/** The song's slides after its sheet was edited. Slides and lines keep their ids; slides without words keep their place. */
export function applySongDocumentToSlides(
  slides: readonly StoreSlide[],
  segments: readonly SongSegment[],
  fit: Fit,
): StoreSlide[] {
  if (!segments.length) return [...slides]
  const shown = slides.filter((slide) => readSongSlide(slide))
  const filled = assignSegmentsToSlides(shown, segments, fit)
  const isSame = filled.length === shown.length && filled.every((slide, at) => slide === shown[at])
  const next = isSame ? filled : countSectionSlides(filled, shown)
  for (const [at, slide] of slides.entries()) {
    if (shown.includes(slide)) continue
    const follower = slides.slice(at).find((one) => shown.includes(one) && next.some(({ id }) => id === one.id))
    next.splice(follower ? next.findIndex(({ id }) => id === follower.id) : at ? next.length : 0, 0, slide)
  }
  return next.map((slide, order) => (slide.order === order ? slide : { ...slide, order }))
}

/** A slide that was split off is played wherever its section is; a new section joins the main arrangement only. */
export function followSlides(
  arrangements: readonly Arrangement[],
  before: readonly StoreSlide[],
  after: readonly StoreSlide[],
): Arrangement[] {
  const sectionOf = (slide: StoreSlide | undefined) => slide && readSongSlide(slide)?.sectionName
  const names = (slides: readonly StoreSlide[]) => slides.map(({ id, name }) => id + name).join()
  if (names(before) === names(after)) return [...arrangements]
  // Typed slides get their group a moment later; without one, each would count as a section that is played by itself.
  const grouped = after.map((slide) => ({ ...slide, groupId: slide.groupId ?? sectionTypeOf(sectionOf(slide) ?? '') }))
  return arrangements.map((arrangement, index) => {
    const mainOrder = index === 0
    const slideIds = arrangement.slideIds.filter((id) => after.some((slide) => slide.id === id))
    for (const [at, slide] of after.entries()) {
      if (before.some(({ id }) => id === slide.id)) continue
      const above = after[at - 1]
      const places = slideIds.flatMap((id, place) => (id === above?.id ? [place + 1] : []))
      if (sectionOf(above) === sectionOf(slide))
        for (const place of places.toReversed()) slideIds.splice(place, 0, slide.id)
      else if (mainOrder) slideIds.splice(places[0] ?? (at ? slideIds.length : 0), 0, slide.id)
    }
    return { ...arrangement, slideIds, ...(arrangement.sections && { sections: playOrderOf({ slideIds }, grouped) }) }
  })
}
