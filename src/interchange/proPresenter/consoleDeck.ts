import { formatForCanvasSize } from '../../model/formatOfSize.ts'
import type { HeskFile, HeskSlide } from '../../model/records.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { findProPresenterFileByUuid, readPresentationFile } from '../../services/proPresenter/libraryFiles.ts'
import {
  cuesInGroupOrder,
  namesOfArrangements,
  playedArrangement,
} from '../../services/proPresenter/reading/cueOrder.ts'
import { importCueSlide, type ProPresenterSlide } from '../../services/proPresenter/reading/ProPresenterImporter.ts'
import {
  mediaInMemory,
  resolveImportedSlideMedia,
} from '../../services/proPresenter/reading/resolveImportedSlideMedia.ts'
import type { Presentation } from '../../services/proPresenter/schema/presentation.ts'
import { asEditorSlides } from './editorSlides.ts'

/** A screen may still show what an earlier deck loaded, so nothing is released; and no file is in memory twice. */
const mediaAddresses = new Map<string, string>()

async function addressOfMedia(path: string): Promise<string | null> {
  const key = JSON.stringify([path, await globalThis.desktopAPI!.fs.stat(path)])
  const content = mediaAddresses.has(key) ? null : await mediaInMemory.resolveAbsolutePath(path)
  if (content) mediaAddresses.set(key, mediaInMemory.resolve(content, path))
  return mediaAddresses.get(key) ?? null
}

function deckSlide(id: string, order: number, slide: ProPresenterSlide & { groupId?: string }): HeskSlide {
  const { name, canvasSize, layers, backgroundColor, notes, groupId } = slide
  const primaryFormatId = formatForCanvasSize(canvasSize).id
  const variants = { [getVariantKey('en', primaryFormatId, 'main')]: { canvasSize, layers, backgroundColor } }
  return { id, name, order, notes, groupId, primaryFormatId, primaryLanguage: 'en', variants }
}

async function deckOf(presentation: Presentation, id: string, name: string): Promise<HeskFile | null> {
  const cues = cuesInGroupOrder(presentation)
  const { updatedSlides } = await resolveImportedSlideMedia({
    ...mediaInMemory,
    slides: cues.map((played) => importCueSlide(played, presentation)),
    assets: new Map(),
    resolveAbsolutePath: addressOfMedia,
  })
  if (!updatedSlides[0]) return null
  const slides = (await asEditorSlides(updatedSlides)).map((slide, at) => deckSlide(`${id}:${at}`, at, slide))
  const names = namesOfArrangements(presentation)
  const arrangements = presentation.arrangements.flatMap((one, at) => {
    const played = playedArrangement(presentation, one)
    const slideIds = played?.cues.map(({ cue }) => `${id}:${cues.findIndex((other) => other.cue === cue)}`)
    return slideIds ? { id: `${id}:order:${at}`, name: names[at]!, slideIds } : []
  })
  const now = new Date().toISOString()
  return {
    heskVersion: 1,
    id,
    name,
    type: 'presentation',
    createdAt: now,
    updatedAt: now,
    languages: ['en'],
    formats: [...new Set(slides.map(({ primaryFormatId }) => primaryFormatId))],
    defaultSize: { ...updatedSlides[0].canvasSize },
    slides,
    arrangements,
  }
}

/** A presentation of a ProPresenter library on this computer as a deck for the console; null when there is none to show. */
export async function decodeProPresenterPresentation(uuid: string, fallbackName?: string, arrangement?: string) {
  try {
    const found = await findProPresenterFileByUuid(uuid, fallbackName)
    if (!found) return null
    const presentation = await readPresentationFile(found.path)
    const name = presentation.name || fallbackName || found.name || 'ProPresenter presentation'
    const file = await deckOf(presentation, `pp:${uuid}`, name)
    const cues = cuesInGroupOrder(presentation)
    const places = cues.map(({ group, turn }, at) => {
      const place = { group: group?.name ?? '', offset: at - cues.findIndex((one) => one.turn === turn) }
      return [`pp:${uuid}:${at}`, place] as const
    })
    const played = playedArrangement(presentation, arrangement)?.arrangement
    const playedName = played && namesOfArrangements(presentation)[presentation.arrangements.indexOf(played)]
    return file && { file, uuid, arrangement: playedName, places }
  } catch (error) {
    console.error('[playlistLoader] Failed to decode ProPresenter file off disk:', error)
    return null
  }
}
