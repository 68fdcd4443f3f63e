import { followedValues, liveVariablesOf } from '../fills/resolveValue.ts'
import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import { digest } from '../renderer/hash.ts'
import { formatIdOfSize, normalizeFormatId } from '../model/canvasFormats.ts'
import { canvasContentText, layersContentText, type PicturedVariant } from '../model/contentFingerprints.ts'
import { isRecord } from '../model/equality.ts'
import { parseJson } from '../services/projectFolder/storage/readRecord.ts'
import { previewPorts, type SlideSource } from './previewPorts.ts'
import { liveFolderOf, previewFilesOf, type StillAddress, type StillKind } from './stillFiles.ts'
import { collectSlideRenderRefs } from '../renderer/engine/slideRenders.ts'
import { findShownSlide } from './findShownSlide.ts'
import { findStillVariant } from './stillVariant.ts'

export interface StampContext {
  themeFingerprint: string
  presentationBackgroundEnabled?: boolean
}

export const hasColor = (color: string | undefined) => Boolean(color) && color !== 'transparent'
/** The variant's own choice, else the presentation's, else whether there is a colour. */
export const variantBackgroundEnabled = (
  variant: Pick<PicturedVariant, 'backgroundEnabledOverride' | 'backgroundColor'>,
  presentationBackgroundEnabled?: boolean,
): boolean => variant.backgroundEnabledOverride ?? presentationBackgroundEnabled ?? hasColor(variant.backgroundColor)

/** Layer lists are replaced, never changed, so each one's text is worked out once. */
const digests = new WeakMap<readonly Layer[], string>()
function digestOf(layers: readonly Layer[]): string {
  const known = digests.get(layers)
  if (known) return known
  const found = digest(layersContentText(layers))
  digests.set(layers, found)
  return found
}
/** Empty for layers that follow no timer. */
function timerTexts(layers: readonly Layer[]): string {
  const followed = liveVariablesOf(layers).filter(({ providerId }) => providerId === 'timer')
  if (!followed.length) return ''
  const values = previewPorts.keptValues()?.providers.get('timer')?.variables
  return JSON.stringify(followed.map(({ variableId }) => values?.get(variableId)?.value))
}
/** Equal as long as the slide looks the same. */
export function livePreviewStampFor(variant: PicturedVariant, context: StampContext): string {
  const { themeFingerprint, presentationBackgroundEnabled } = context
  const isOn = variantBackgroundEnabled(variant, presentationBackgroundEnabled)
  const own = [digestOf(variant.layers), canvasContentText(variant), themeFingerprint, isOn]
  const followed = followedValues(variant.layers, previewPorts.buildResolverContextFromStore())
  return digest([...own, followed + timerTexts(variant.layers)].join('|'))
}

/** For stored variants, which may leave their size to the file. */
export const livePreviewStampForVariant = (
  variant: Omit<PicturedVariant, 'canvasSize'> & { canvasSize?: Size },
  defaultSize: Size,
  themeFingerprint: string,
  presentationBackgroundEnabled?: boolean,
): string =>
  livePreviewStampFor(
    { ...variant, canvasSize: variant.canvasSize ?? defaultSize },
    { themeFingerprint, ...(presentationBackgroundEnabled !== undefined && { presentationBackgroundEnabled }) },
  )
/** For a slide as the editor holds it, under its own theme, and with the slides that it shows. */
export function stampOfSlide(source: SlideSource, variant: PicturedVariant, within: readonly string[] = []): string {
  const own = livePreviewStampFor(variant, {
    themeFingerprint: previewPorts.activeThemeFingerprint(source.fileThemeId, source.slide),
    presentationBackgroundEnabled: source.presentationBackgroundEnabled,
  })
  const around = [...within, source.slide.id]
  const shown = collectSlideRenderRefs(variant.layers).map((ref) => {
    const other = around.includes(ref.slideId) ? null : findShownSlide(ref, source)
    const found = other && findStillVariant(other.slide, ref.formatId ?? formatIdOfSize(variant.canvasSize))
    return found ? stampOfSlide(other, { ...found.variant, canvasSize: variant.canvasSize }, around) : ''
  })
  return shown.length ? digest([own, ...shown].join('|')) : own
}

type Stamps = Record<string, Partial<Record<StillKind, string>>>
interface IndexEntry {
  data: Stamps
  dirty: boolean
  timer: ReturnType<typeof setTimeout> | null
  writing: Promise<void> | null
}
const writeDelayMs = 1000
const indexes = new Map<string, Promise<IndexEntry>>()
const indexKey = (projectPath: string, fileId: string) => `${projectPath}\0${fileId}`
const indexPath = (fileId: string) => `${liveFolderOf(fileId)}/index.json`
const slideKey = ({ formatId, slideId }: StillAddress) => `${normalizeFormatId(formatId)}/${slideId}`

async function readIndex(projectPath: string, fileId: string): Promise<IndexEntry> {
  const files = await previewFilesOf(projectPath).catch(() => null)
  const stored = parseJson((await files?.read(indexPath(fileId)).catch(() => null)) ?? null)
  const entries = isRecord(stored) ? Object.entries(stored).filter(([, stamps]) => isRecord(stamps)) : []
  return { data: Object.fromEntries(entries) as Stamps, dirty: false, timer: null, writing: null }
}
/** What the stills of one file were made from. */
export function loadLivePreviewIndex(projectPath: string, fileId: string): Promise<IndexEntry> {
  const key = indexKey(projectPath, fileId)
  let index = indexes.get(key)
  if (!index) indexes.set(key, (index = readIndex(projectPath, fileId)))
  return index
}

async function writeIndex(projectPath: string, fileId: string, index: IndexEntry): Promise<void> {
  if (index.timer) clearTimeout(index.timer)
  index.timer = null
  await index.writing
  if (!index.dirty) return
  index.dirty = false
  const write = async () => {
    const files = await previewFilesOf(projectPath)
    await files?.write(indexPath(fileId), new TextEncoder().encode(JSON.stringify(index.data)))
  }
  // Without its stamp a still is only drawn again.
  index.writing = write().catch(() => {})
  await index.writing
}
function changed(projectPath: string, fileId: string, index: IndexEntry): void {
  index.dirty = true
  index.timer ??= setTimeout(() => void writeIndex(projectPath, fileId, index), writeDelayMs)
}
export async function flushLivePreviewIndexes(): Promise<void> {
  await Promise.all(
    [...indexes].map(async ([key, index]) => {
      const [projectPath, fileId] = key.split('\0') as [string, string]
      await writeIndex(projectPath, fileId, await index)
    }),
  )
}

export async function readLivePreviewStamp(
  projectPath: string,
  address: StillAddress,
  kind: StillKind = 'display',
): Promise<string | null> {
  const { data } = await loadLivePreviewIndex(projectPath, address.fileId)
  return data[slideKey(address)]?.[kind] ?? null
}
export async function writeLivePreviewStamp(
  projectPath: string,
  address: StillAddress,
  stamp: string,
  kind: StillKind = 'display',
): Promise<void> {
  const index = await loadLivePreviewIndex(projectPath, address.fileId)
  index.data[slideKey(address)] = { ...index.data[slideKey(address)], [kind]: stamp }
  changed(projectPath, address.fileId, index)
}
export const indexedLivePreviewKeys = async (projectPath: string, fileId: string): Promise<Set<string>> =>
  new Set(Object.keys((await loadLivePreviewIndex(projectPath, fileId)).data))
export async function dropLivePreviewIndexEntries(
  projectPath: string,
  fileId: string,
  keys: Iterable<string>,
): Promise<void> {
  const index = await loadLivePreviewIndex(projectPath, fileId)
  for (const key of keys) delete index.data[key]
  changed(projectPath, fileId, index)
}
