import * as decoding from 'lib0/decoding'
import * as encoding from 'lib0/encoding'
import * as Y from 'yjs'
import { createBreather } from '../app/pageTime.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import { alignFileSources } from '../../model/fileComparison.ts'
import type { HeskFile, HeskSlide } from '../../model/records.ts'
import type { StorageBackend } from '../projectFolder/storage/storageBackend.ts'
import { CollabDocument } from './CollabDocument.ts'
import { hydrateInSteps, readSlidesAhead } from './manifest.ts'
import { hydrationOrigin } from './origins.ts'
import { encodeInParts } from './stateParts.ts'

/**
 * Beside the file, hidden, and with an ending of its own: whoever lists or packages project files must not take it for
 * one.
 */
export function collabSidecarPath(filePath: string): string {
  const slash = filePath.replaceAll('\\', '/').lastIndexOf('/') + 1
  return `${filePath.slice(0, slash)}.${filePath.slice(slash)}-collab`
}

type Breather = ReturnType<typeof createBreather>

interface StateLog {
  whole: Uint8Array[]
  wholeBytes: number
  /** What changed since. */
  updates: Uint8Array[]
  updateBytes: number
}
const logs = new WeakMap<Y.Doc, StateLog>()

/** `whole` is what the document holds now. */
function startLog(doc: Y.Doc, whole: Uint8Array[]): StateLog {
  const known = logs.get(doc)
  const wholeBytes = whole.reduce((sum, part) => sum + part.length, 0)
  const log: StateLog = Object.assign(known ?? {}, { whole, wholeBytes, updates: [], updateBytes: 0 })
  if (known) return log
  logs.set(doc, log)
  doc.on('update', (update: Uint8Array) => {
    log.updates.push(update)
    log.updateBytes += update.length
  })
  return log
}

/** Turning a large document into bytes takes longer than a frame: that happens once, and again when its changes outgrow it. */
function logOf(doc: Y.Doc): StateLog {
  const known = logs.get(doc)
  if (known && known.updateBytes <= known.wholeBytes) return known
  const parts = encodeInParts(doc)
  const whole: Uint8Array[] = []
  let step = parts.next()
  for (; !step.done; step = parts.next()) whole.push(step.value)
  return startLog(doc, [...whole, step.value])
}

/** The same in steps, for a document that was just opened: its first save finds it done. */
export async function captureStateAhead({ doc }: CollabDocument, breathe: Breather): Promise<void> {
  const parts = encodeInParts(doc)
  const whole: Uint8Array[] = []
  let step = parts.next()
  for (; !step.done; step = parts.next()) {
    whole.push(step.value)
    await breathe()
    // A save was faster.
    if (logs.has(doc)) return
  }
  // At once after the last part: an edit in between would be in neither.
  startLog(doc, [...whole, step.value])
}

/** Taken before the file is written, so that both say the same. */
export function captureCollabState(cdoc: CollabDocument): Uint8Array {
  const { whole, updates } = logOf(cdoc.doc)
  const encoder = encoding.createEncoder()
  for (const part of [...whole, ...updates]) encoding.writeVarUint8Array(encoder, part)
  return encoding.toUint8Array(encoder)
}
async function applyCollabState(doc: Y.Doc, state: Uint8Array, breathe: Breather): Promise<void> {
  const decoder = decoding.createDecoder(state)
  while (decoding.hasContent(decoder)) {
    Y.applyUpdate(doc, decoding.readVarUint8Array(decoder), hydrationOrigin)
    await breathe()
  }
}

export async function writeCollabSidecar(
  backend: StorageBackend | null,
  filePath: string,
  state: Uint8Array,
): Promise<void> {
  await backend?.writeFile(collabSidecarPath(filePath), state)
}

export const deleteCollabSidecar = async (backend: StorageBackend | null, filePath: string): Promise<void> =>
  backend?.deleteFile(collabSidecarPath(filePath))

/** With a file that is renamed or moved. Without it the file still opens, from its content alone. */
export async function moveCollabSidecar(backend: StorageBackend | null, from: string, to: string): Promise<void> {
  const state = await backend?.readFile(collabSidecarPath(from))
  if (!backend || !state) return
  // First: where only the letters' case differs, both names are one file's.
  await deleteCollabSidecar(backend, from)
  await writeCollabSidecar(backend, to, state)
}

const warn = (what: string, path: string, ...more: unknown[]) =>
  console.warn(`[collabDocument/sidecar] ${what}, falling back to JSON manifest:`, path, ...more)

/** The document keeps slides that were moved where they were made, and only numbers them anew. */
const inOrder = (slides: readonly HeskSlide[]) => slides.toSorted((a, b) => a.order - b.order)

async function matches(cdoc: CollabDocument, { slides }: HeskFile, breathe: Breather): Promise<boolean> {
  await readSlidesAhead(cdoc.doc, breathe)
  const { slides: read } = cdoc.read()
  if (read?.length !== slides.length) return false
  const held = inOrder(read)
  for (const [index, slide] of inOrder(slides).entries()) {
    const [ours, theirs] = structuredClone([{ slides: [held[index]!] }, { slides: [slide] }])
    alignFileSources(theirs, ours)
    if (!jsonValuesEqual(ours, theirs)) return false
    await breathe()
  }
  return true
}

/**
 * The state may hold media addresses of the window that wrote it, and saving sets fields that the document never had:
 * both are taken from the file.
 */
async function takeOver(cdoc: CollabDocument, { slides, ...fields }: HeskFile, breathe: Breather): Promise<void> {
  for (const slide of slides) {
    cdoc.transact(() => {
      for (const [variantKey, variant] of Object.entries(slide.variants))
        cdoc.setVariantLayers({ slideId: slide.id, variantKey }, variant.layers, hydrationOrigin)
    }, hydrationOrigin)
    await breathe()
  }
  const gone = Object.keys(cdoc.getDocumentMeta()).map((key) => [key, undefined])
  cdoc.updateDocumentMeta({ ...Object.fromEntries(gone), ...fields }, hydrationOrigin)
}

/** In steps, so that the window goes on drawing. Nobody else has the document yet: no edit can come in between. */
async function decode(bytes: Uint8Array, file: HeskFile, path: string): Promise<CollabDocument | null> {
  const cdoc = CollabDocument.fromDoc(new Y.Doc())
  const breathe = createBreather()
  try {
    await applyCollabState(cdoc.doc, bytes, breathe)
    if (await matches(cdoc, file, breathe)) {
      await takeOver(cdoc, file, breathe)
      return cdoc
    }
    warn('sidecar content does not match the on-disk .hesk file', path)
  } catch (error) {
    warn('failed to parse sidecar', path, error)
  }
  cdoc.destroy()
  return null
}

/** The file decides: its stored document, with everybody's history, is taken only while it says the same. */
export async function loadCollabDocumentFromSidecar(
  backend: StorageBackend | null,
  filePath: string,
  file: HeskFile,
): Promise<CollabDocument> {
  const path = collabSidecarPath(filePath)
  const bytes = await backend?.readFile(path).catch((error: unknown) => {
    warn('failed to read sidecar', path, error)
    return null
  })
  const stored = bytes ? await decode(bytes, file, path) : null
  if (bytes && !stored) await deleteCollabSidecar(backend, filePath).catch(() => {})
  return stored ?? CollabDocument.fromDoc(await hydrateInSteps(file, createBreather()))
}
