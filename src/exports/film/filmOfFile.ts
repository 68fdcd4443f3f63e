import type { VideoProbe } from '../../../bridge/areas/media.ts'
import { activePlace } from '../../hooks/editorStore/canvasSize.ts'
import { buildEditorTimelineProgram } from '../../hooks/timeline/editProgram.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { layersAtStep } from '../../layers/buildSteps.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import { resolveSlideTransition, type TransitionRecord } from '../../motion/resolveTransition.ts'
import { editTiming } from '../../motion/timeline/editing.ts'
import { isHostMediaUrl, pathOfHostMediaUrl } from '../../services/projectFolder/assets/assetSources.ts'
import type { StoreFile, StoreSlide } from '../../model/records.ts'
import { findVariantKey, placeKey } from '../../model/variantPlaces.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { exportedSlides } from '../exportedSlides.ts'
import { planQuickExport, type ClipFiles, type FilmSlide, type QuickExportPlan } from './filmPlan.ts'

export interface FilmChoices {
  /** Null: the whole file. */
  slideId: string | null
  /** For slides that don't say it themselves. */
  secondsPerSlide: number
  /** Pixels of the film for each of the slide. */
  scale: number
  fps: number
}

const probes = new Map<string, Promise<VideoProbe | null>>()
const clipFiles: ClipFiles = {
  async resolvePath({ src = '', assetHash }) {
    const own = assetHash ? await getCurrentProjectService()?.assetService.getAssetFilePath(assetHash) : null
    return own ?? (isHostMediaUrl(src) ? pathOfHostMediaUrl(src) : null)
  },
  async probe(path) {
    const { fs, ffmpeg } = globalThis.desktopAPI!
    // It may have gone since it was last looked at.
    if (!(await fs.exists(path))) return null
    const known = probes.get(path)
    if (known) return known
    const probe = ffmpeg.probe(path).catch(() => null)
    probes.set(path, probe)
    // A file that is missing now may come back.
    void probe.then((facts) => facts ?? probes.delete(path))
    return probe
  },
}

const even = (pixels: number) => Math.max(2, Math.round(pixels / 2) * 2)
/** Overlays and what the stage alone sees are no part of the show. */
const isShown = ({ tier, stageOnly }: StoreSlide) => tier !== 'overlay' && !stageOnly

/** The slides one after the other, with the changes of picture that the show has. */
export function planFilm(file: StoreFile, choices: FilmChoices): Promise<QuickExportPlan> {
  const state = useEditorStore.getState()
  state.saveCurrentLayersToVariant()
  const { activeLanguageCode: languageCode, activeFormatId: formatId, slides } = useEditorStore.getState()
  const presentationDefault = file.presentationSettings?.['defaultTransition'] as TransitionRecord | undefined
  const shown = exportedSlides(useEditorStore.getState(), file, { languageCode, formatId, snapshotId: 'main' })
  const film = shown.flatMap((slide): FilmSlide[] => {
    const record = slides.find(({ id }) => id === slide.slideId)!
    if (choices.slideId ? slide.slideId !== choices.slideId : !isShown(record)) return []
    const variant = record.variants[findVariantKey(record, slide.variantKey) ?? '']
    const ownMs = record.displayDurationMs || (variant?.autoAdvance?.enabled && variant.autoAdvance.afterMs)
    const durationSec = ownMs ? ownMs / 1000 : choices.secondsPerSlide
    return [{ slide, durationSec, transition: resolveSlideTransition({ variant, presentationDefault }) }]
  })
  const { width, height } = film[0]?.slide.canvasSize ?? { width: 1920, height: 1080 }
  const output = { width: even(width * choices.scale), height: even(height * choices.scale), fps: choices.fps }
  return planQuickExport(film, output, clipFiles)
}

/** The open presentation as its timeline has it: a part of the film for each span. */
export function planQuickExportFromEditor(): Promise<QuickExportPlan> {
  const state = useEditorStore.getState()
  const { blocks } = buildEditorTimelineProgram(state)
  const { languageCode } = activePlace(state)
  const film = blocks.flatMap(({ index, slideId, name, variant, spans, startMs, shownFromMs, transition }) =>
    spans
      .filter((span) => span.endMs > span.startMs)
      .map((span): FilmSlide => ({
        slide: {
          slideId,
          slideNumber: index + 1,
          slideName: name,
          variantKey: placeKey(activePlace(state)),
          languageCode,
          layers: layersAtStep(variant.layers, span.buildStep),
          canvasSize: variant.canvasSize,
          backgroundEnabled: true,
          backgroundColor: variant.backgroundColor ?? '#000000',
        },
        durationSec: (span.endMs - span.startMs) / 1000,
        offsetSec: (span.startMs - shownFromMs) / 1000,
        buildStep: span.buildStep,
        transition: (span.startMs === startMs && transition) || { preset: 'cut', durationMs: 0 },
      })),
  )
  const { width, height } = film[0]?.slide.canvasSize ?? DEFAULT_CANVAS_SIZE
  return planQuickExport(film, { width: even(width), height: even(height), fps: editTiming.fps }, clipFiles)
}
