import { sectionLabelOfSlide } from '../../../content/songs/sectionNames.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { createBackgroundLayer } from '../../projectFolder/assets/mediaLayers.ts'
import { lastSegment } from '../../projectFolder/library/folderPaths.ts'
import { DEFAULT_CANVAS_SIZE } from '../../../model/canvasFormats.ts'
import { isJunkEntryPath, isZip, openArchive } from '../../projectFolder/packages/archive.ts'
import { hexOfColor } from '../colors.ts'
import { parseSimpleRtf } from '../rtf/parseSimpleRtf.ts'
import { Presentation, type Cue } from '../schema/presentation.ts'
import { withCueChords } from './chordText.ts'
import { cuesInArrangementOrder, slideActionOf, type PlayedCue } from './cueOrder.ts'
import { importElement, importMediaFill } from './importElement.ts'
import { repairBundleCentralDirectory } from './repairBundle.ts'

export interface ProPresenterSlide {
  name: string
  canvasSize: Size
  layers: Layer[]
  sectionGroup?: string
  sectionColor?: string
  notes?: string
  backgroundColor?: string
}
export interface ImportedPresentationContext {
  /** `slideIds` holds the names of the groups, in play order. */
  arrangements: { name: string; slideIds: string[] }[]
  ccli?: string
  musicKey?: string
  author?: string
  copyright?: string
  sourceUuid?: string
  sourceName?: string
}
export interface ProPresenterImportResult {
  slides: ProPresenterSlide[]
  /** Both are absent for a bundle without a presentation. */
  context?: ImportedPresentationContext
  presentation?: Presentation
  /** The media of a bundle, by file name. */
  assets: Map<string, Blob>
  warnings?: string[]
}

function backgroundLayerOf({ actions }: Cue, canvasSize: Size): Layer[] {
  const fill = actions.map(({ media }) => importMediaFill(media?.element)).find(Boolean)
  if (!fill) return []
  const layer = createBackgroundLayer({ canvasSize, kind: 'color' })
  return [{ ...layer, name: 'Background', shape: { type: 'rect', fills: [fill] } }]
}

/** A cue that only plays media, or nothing, is a slide too: it has its place in the order. */
export function importCueSlide({ cue, group, turn }: PlayedCue, presentation: Presentation): ProPresenterSlide {
  const action = slideActionOf(cue)
  const { baseSlide, notes: rtf } = action?.slide?.presentation ?? {}
  const { size, elements = [] } = baseSlide ?? {}
  const canvasSize = {
    width: size?.width || DEFAULT_CANVAS_SIZE.width,
    height: size?.height || DEFAULT_CANVAS_SIZE.height,
  }
  const layers = elements.flatMap(
    ({ element }, at) => (element && !element.hidden && importElement(element, canvasSize, elements.length - at)) || [],
  )
  const notes = rtf?.rtfData.length ? parseSimpleRtf(rtf.rtfData).text : ''
  const { background } = presentation
  const color = baseSlide?.drawsBackgroundColor ? baseSlide.backgroundColor : background?.isEnabled && background.color
  const name = cue.name || group?.name || presentation.name
  const section = {
    sectionId: `section-${(group ?? cue).uuid?.string}-${turn}`,
    sectionName: sectionLabelOfSlide(name),
  }
  return {
    name,
    canvasSize,
    layers: [...withCueChords(layers, cue, section), ...backgroundLayerOf(cue, canvasSize)],
    ...(group?.name && { sectionGroup: group.name }),
    ...(group?.color && { sectionColor: hexOfColor(group.color) }),
    ...(notes && { notes }),
    ...(color && color.alpha > 0 && { backgroundColor: hexOfColor(color) }),
  }
}

const mapSlides = (presentation: Presentation) =>
  cuesInArrangementOrder(presentation).map((played) => importCueSlide(played, presentation))

function mapContext({ arrangements, cueGroups, ccli, musicKey, music, uuid, name }: Presentation) {
  const groupNames = new Map(cueGroups.map(({ group }) => [group?.uuid?.string, group?.name]))
  const { publisher, copyrightYear, author } = ccli ?? {}
  const context: ImportedPresentationContext = {
    arrangements: arrangements.map((arrangement) => ({
      name: arrangement.name,
      slideIds: arrangement.groupIdentifiers.map(({ string }) => groupNames.get(string) || string),
    })),
    ccli: ccli && String(ccli.songNumber),
    copyright: (publisher && copyrightYear ? `© ${copyrightYear} ${publisher}` : publisher) || undefined,
    author: author || undefined,
    musicKey: musicKey || music?.userMusicKey || undefined,
    sourceUuid: uuid?.string || undefined,
    sourceName: name || undefined,
  }
  return context
}

/** What a decoder says of a damaged file helps nobody. */
function damaged(cause: unknown): never {
  throw new Error("This file can't be opened. It is damaged, or no ProPresenter presentation.", { cause })
}
function decode(bytes: Uint8Array): Presentation {
  try {
    return Presentation.decode(bytes)
  } catch (cause) {
    return damaged(cause)
  }
}

function importProFile(bytes: Uint8Array): ProPresenterImportResult {
  const presentation = decode(bytes)
  return {
    slides: mapSlides(presentation),
    context: mapContext(presentation),
    presentation,
    assets: new Map(),
    warnings: [],
  }
}

const isPresentationEntry = (name: string) => /\.pro$/i.test(name)

/** The entries of a bundle, and the name of its presentation among them. */
export async function openBundle(bytes: Uint8Array) {
  const archive = await openArchive(repairBundleCentralDirectory(bytes)).catch(damaged)
  const names = archive.names.filter((name) => !isJunkEntryPath(name))
  const presentations = names.filter(isPresentationEntry)
  return { archive, names, entryName: presentations.find((name) => !name.includes('/')) ?? presentations[0] }
}

async function importBundle(bytes: Uint8Array): Promise<ProPresenterImportResult> {
  const { archive, names, entryName } = await openBundle(bytes)
  if (!entryName) return { slides: [], assets: new Map(), warnings: ['No .pro file found in bundle'] }
  const result = importProFile((await archive.read(entryName))!)
  const media = names.filter((name) => !isPresentationEntry(name))
  const inPlace = media.filter((name) => /(^|\/)(media|assets)\//i.test(name))
  const warnings = entryName.includes('/') ? [`Found .pro file at non-root path: ${entryName}`] : []
  if (media.length && !inPlace.length)
    warnings.push('Media assets used non-standard paths in the bundle; recovered by filename.')
  // Those in a media folder come last, and win over others of their name.
  for (const name of [...media.filter((other) => !inPlace.includes(other)), ...inPlace])
    result.assets.set(lastSegment(name), new Blob([(await archive.read(name)) as Uint8Array<ArrayBuffer>]))
  return { ...result, warnings: warnings.length ? warnings : undefined }
}

export const ProPresenterImporter = {
  name: 'ProPresenter',
  extensions: ['.pro', '.probundle'],
  /** A bundle is told by its content, whatever its name. */
  async import(file: Blob | Uint8Array): Promise<ProPresenterImportResult> {
    const bytes = file instanceof Blob ? new Uint8Array(await file.arrayBuffer()) : file
    return isZip(bytes) ? importBundle(bytes) : importProFile(bytes)
  },
}
