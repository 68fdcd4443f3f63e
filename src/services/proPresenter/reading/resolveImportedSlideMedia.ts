import type { Layer } from '../../../layers/layer.ts'
import { isLoadableSource } from '../../projectFolder/assets/assetSources.ts'
import { getMimeTypeFromFilename } from '../../projectFolder/assets/mediaTypes.ts'
import { foldName } from '../../projectFolder/fileNames.ts'
import { lastSegment } from '../../projectFolder/library/folderPaths.ts'
import { collectAssetPaints, mapMediaSpots } from '../../../model/mediaSpots.ts'

interface Resolved {
  url: string
  assetHash?: string
}
type Awaitable<T> = T | null | undefined | Promise<T | null | undefined>

interface MediaSources {
  /** By file name. */
  assets: ReadonlyMap<string, Blob>
  resolve(content: Blob, name: string): Awaitable<string | Resolved>
  /** The file's content, or an address that plays it where it lies. */
  resolveAbsolutePath?(path: string): Awaitable<Blob | string>
}
interface MediaRequest<Slide> extends MediaSources {
  slides: readonly Slide[]
  onProgress?(message: string, fraction: number): void
}

/** A presentation from outside may name any file of this computer; only pictures and clips are read for it. */
const isLocalMedia = (reference: string) =>
  /^(\/(?![\\/])|[a-z]:[\\/])/i.test(reference) && /^(image|video)\//.test(getMimeTypeFromFilename(reference))

/** Where ProPresenter on this computer has a file that lay in its media folder on another; else empty. */
async function pathInOwnMediaFolder(reference: string): Promise<string> {
  const path = reference.replaceAll('\\', '/')
  const [, inDocuments] = /^(?:.*\/Documents\/)?(ProPresenter\/Media\/Assets\/.+)$/.exec(path) ?? []
  if (!inDocuments || inDocuments.split('/').includes('..')) return ''
  const documents = await globalThis.desktopAPI?.getDocumentsPath()
  const own = `${documents}/${inDocuments}`
  return documents && own !== reference ? own : ''
}

async function find(reference: string, sources: MediaSources): Promise<Resolved | null | undefined> {
  const name = lastSegment(reference)
  const readLocal = async (path: string) => (isLocalMedia(path) ? sources.resolveAbsolutePath?.(path) : null)
  // Bundles keep the paths that their media had on the computer that made them.
  const content =
    sources.assets.get(reference) ??
    sources.assets.get(name) ??
    // Systems write "ü" as one letter or as two.
    [...sources.assets].find(([other]) => foldName(other) === foldName(name))?.[1] ??
    (await readLocal(reference).catch(() => null)) ??
    (await pathInOwnMediaFolder(reference)
      .then(readLocal)
      .catch(() => null))
  if (!content) return undefined
  const answer = typeof content === 'string' ? content : await sources.resolve(content, name)
  return typeof answer === 'string' ? { url: answer } : (answer ?? null)
}

/** Copies of the slides whose media have addresses that load. What isn't found keeps its reference. */
export async function resolveImportedSlideMedia<Slide extends { layers: readonly Layer[] }>(
  request: MediaRequest<Slide>,
) {
  const { slides } = request
  const found = new Map<string, Resolved | null | undefined>()
  for (const [at, { layers }] of slides.entries()) {
    request.onProgress?.(`Resolving media for slide ${at + 1} of ${slides.length}…`, at / slides.length)
    for (const { src } of layers.flatMap((layer) => collectAssetPaints(layer)))
      if (src && !isLoadableSource(src) && !found.has(src)) found.set(src, await find(src, request))
  }
  request.onProgress?.('Media resolved', 1)
  const rewrite = (layer: Layer) =>
    mapMediaSpots(layer, (media) => {
      const { url, assetHash } = found.get(media.src ?? '') ?? {}
      return url ? { ...media, src: url, ...(assetHash && { assetHash }) } : media
    })
  return {
    updatedSlides: slides.map((slide) => ({ ...slide, layers: slide.layers.map(rewrite) })),
    assetsResolved: [...found.values()].filter(Boolean).length,
    unresolvedRefs: [...found.keys()].filter((reference) => found.get(reference) === undefined),
  }
}

/** Media that stay in this window's memory, and that are read from this computer where the bundle lacks them. */
export const mediaInMemory = {
  resolve: (content: Blob, name: string): string =>
    URL.createObjectURL(content.type ? content : new Blob([content], { type: getMimeTypeFromFilename(name) })),
  async resolveAbsolutePath(path: string): Promise<Blob | null> {
    const bytes = await globalThis.desktopAPI?.proPresenter?.readFile(path)
    return bytes ? new Blob([bytes as Uint8Array<ArrayBuffer>]) : null
  },
}
