import { canvasFormatForSize } from '../../services/projectFolder/model/formatOfSize.ts'
import type { HeskFile, HeskSlide } from '../../services/projectFolder/model/records.ts'
import { getVariantKey } from '../../services/projectFolder/model/variantKeys.ts'
import { findProPresenterFileByUuid, readPresentationFile } from '../../services/proPresenter/libraryFiles.ts'
import { cuesInArrangementOrder, cuesInGroupOrder } from '../../services/proPresenter/reading/cueOrder.ts'
import { importCueSlide, type ProPresenterSlide } from '../../services/proPresenter/reading/ProPresenterImporter.ts'
import {
  mediaInMemory,
  resolveImportedSlideMedia,
} from '../../services/proPresenter/reading/resolveImportedSlideMedia.ts'
import type { Presentation } from '../../services/proPresenter/schema/presentation.ts'
import { groupsOfImportedSlides } from './sectionGroups.ts'

/** The one arrangement of a decoded deck: the order that was asked for. */
const playedArrangementName = 'ProPresenter'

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
  const primaryFormatId = canvasFormatForSize(canvasSize).id
  const variants = { [getVariantKey('en', primaryFormatId, 'main')]: { canvasSize, layers, backgroundColor } }
  return { id, name, order, notes, groupId, primaryFormatId, primaryLanguage: 'en', variants }
}

async function deckOf(
  presentation: Presentation,
  id: string,
  name: string,
  arrangement?: string,
): Promise<HeskFile | null> {
  const cues = cuesInGroupOrder(presentation)
  const { updatedSlides } = await resolveImportedSlideMedia({
    ...mediaInMemory,
    slides: cues.map((played) => importCueSlide(played, presentation)),
    assets: new Map(),
    resolveAbsolutePath: addressOfMedia,
  })
  if (!updatedSlides[0]) return null
  const slides = (await groupsOfImportedSlides(updatedSlides)).map((slide, at) => deckSlide(`${id}:${at}`, at, slide))
  const slideIds = cuesInArrangementOrder(presentation, arrangement).map(
    ({ cue }) => `${id}:${cues.findIndex((one) => one.cue === cue)}`,
  )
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
    arrangements: [{ id: `${id}:order`, name: playedArrangementName, slideIds }],
  }
}

/** A presentation of a ProPresenter library on this computer as a deck for the console; null when there is none to show. */
export async function decodeProPresenterPresentation(uuid: string, fallbackName?: string, arrangement?: string) {
  try {
    const found = await findProPresenterFileByUuid(uuid, fallbackName)
    if (!found) return null
    const presentation = await readPresentationFile(found.path)
    const name = presentation.name || fallbackName || found.name || 'ProPresenter presentation'
    const file = await deckOf(presentation, `pp:${uuid}`, name, arrangement)
    return file && { file, uuid, arrangement: playedArrangementName }
  } catch (error) {
    console.error('[playlistLoader] Failed to decode ProPresenter file off disk:', error)
    return null
  }
}
