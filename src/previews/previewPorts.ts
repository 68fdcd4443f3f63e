import type { ResolverContext, ResolveScope } from '../fills/resolveValue.ts'
import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import type { ResolvedTextBuild } from '../motion/resolved.ts'
import type { RenderEngine } from '../renderer/engine/RenderEngine.ts'
import type { HeskFile, StoreSlide } from '../model/records.ts'
import { resolveThemeForContent } from '../model/themeResolution.ts'

export interface StillRequest {
  layers: readonly Layer[]
  canvasSize: Size
  targetSize: Size
  backgroundColor?: string
  backgroundEnabled?: boolean
  backgroundUrl?: string
  /** WebP when absent. */
  mimeType?: string
  quality?: number
  /** Media as large as they are, not as the window needs them. */
  fullResolution?: boolean
  sourceProjectPath?: string
  /** What references are looked up in; the editor's own when absent. */
  resolverCtx?: ResolverContext
  /** Of the words, where layers hold several. */
  languageCode?: string
  /** The moment of a film that the picture shows. */
  motionTimeMs?: number
  /** The click up to which lines of the words are shown; all of them when absent. */
  buildStep?: number
  textBuild?: ResolvedTextBuild
  resolveScope?: unknown
}
/** A slide as it is now, with what its file decides for it. */
export interface SlideSource {
  /** Empty for a project that another window saves: its pictures are stored there. */
  projectPath: string
  slide: Pick<StoreSlide, 'id' | 'variants' | 'primaryLanguage' | 'primaryFormatId' | 'themeRef'>
  /** It looks otherwise than in its file, as in a playlist's theme: its picture is not stored. */
  isPassing?: boolean
  /** Its file, where the editor doesn't hold that: the slides that it shows are looked for there. */
  file?: HeskFile | undefined
  fileThemeId?: string
  presentationBackgroundEnabled?: boolean
}

async function renderWithSharedEngine(request: StillRequest): Promise<Blob> {
  const { getSharedEngine } = await import('../renderer/engine/registry.ts')
  const {
    layers,
    canvasSize,
    targetSize,
    languageCode,
    resolverCtx: values = previewPorts.buildResolverContextFromStore(),
    ...options
  } = request
  const resolverCtx = languageCode ? { ...values, activeLanguage: languageCode } : values
  const draw = async (engine: RenderEngine) => {
    await engine.pendingInit
    // A running engine is the canvas's: starting it again would give the canvas this slide's size.
    if (!engine.isInitialized) await engine.init({ ...canvasSize, backgroundColor: 0, antialias: true })
    return engine.renderDetachedToBlob(layers, { ...targetSize, sourceCanvasSize: canvasSize, resolverCtx, ...options })
  }
  const first = getSharedEngine()
  try {
    return await draw(first)
  } catch (error) {
    // Whoever leaves the canvas ends its engine, also under an export or a picture of a list.
    const next = getSharedEngine()
    if (next === first) throw error
    return draw(next)
  }
}

/** What slide pictures want from areas that join them later. */
export const previewPorts = {
  render: renderWithSharedEngine,
  /** The slide in the editor; null when its file is not open. */
  findSlide: (_fileId: string, _slideId: string): SlideSource | null => null,
  /** Changes with everything that a theme lends to the slide. */
  activeThemeFingerprint: (fileThemeId: string | undefined, slide: Pick<StoreSlide, 'themeRef'>): string =>
    resolveThemeForContent({ slide, file: { themeId: fileThemeId } }).themeId ?? '',
  /** What references of the layers are looked up in. */
  buildResolverContextFromStore: (): ResolverContext => ({}),
  /** The live values that a kept picture shows: timers as they stand before their start. */
  keptValues: (): ResolveScope | undefined => undefined,
}
export function joinPreviewPorts(parts: Partial<typeof previewPorts>): void {
  Object.assign(previewPorts, parts)
}
