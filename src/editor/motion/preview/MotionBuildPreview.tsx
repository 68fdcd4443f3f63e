import { useEffect, useMemo, useRef, useSyncExternalStore } from 'react'
import { granularityLabels } from '../../../motion/editing/labels.ts'
import type { ResolvedTextBuild } from '../../../motion/resolved.ts'
import { isStyledUnitBuildsEnabled, subscribeStyledUnitBuilds } from '../../../renderer/builds/styledUnitSwitch.ts'
import type { TextLayer } from '../../../renderer/text/textLayout.ts'
import { fontGeneration, onFontsChanged } from '../../../services/fonts/fontRegistry.ts'
import { Hint } from '../../../ui/fields/fieldLayout.tsx'
import { paintMotionPreviewFrame, previewCourse } from './paintPreview.ts'
import { buildMotionPreviewModel, type PreviewModel } from './previewModel.ts'

export const useStyledUnitBuilds = (): boolean =>
  useSyncExternalStore(subscribeStyledUnitBuilds, isStyledUnitBuildsEnabled)

export function usePreviewModel(layer: TextLayer, build: ResolvedTextBuild): PreviewModel {
  const isStyled = useStyledUnitBuilds()
  const fonts = useSyncExternalStore(onFontsChanged, fontGeneration)
  // Both change how the same text is cut.
  // eslint-disable-next-line react/exhaustive-deps
  return useMemo(() => buildMotionPreviewModel(layer, build), [layer, build, isStyled, fonts])
}

interface CanvasProps {
  model: PreviewModel
  build: ResolvedTextBuild
  playing?: boolean
  /** While it isn't playing, each new number plays it once. */
  replayKey?: number
  label?: string
}

export function MotionBuildPreviewCanvas({ model, build, playing = true, replayKey = 0, label }: CanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    const { inEndMs, loopMs, posesAt } = previewCourse(model, build)
    const beganAtMs = performance.now()
    let frame = 0
    const paint = () => {
      const elapsedMs = performance.now() - beganAtMs
      const moves = inEndMs > 0 && (playing || (replayKey > 0 && elapsedMs < loopMs))
      const poses = posesAt(moves ? elapsedMs % loopMs : 0.6 * inEndMs)
      paintMotionPreviewFrame(canvas.current!, model, poses, build.characteristics.pivot)
      if (moves || !canvas.current!.clientWidth) frame = requestAnimationFrame(paint)
    }
    frame = requestAnimationFrame(paint)
    return () => cancelAnimationFrame(frame)
  }, [model, build, playing, replayKey])
  const naming = label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true }
  return (
    <canvas
      ref={canvas}
      {...naming}
      // In a low window the Looks need the room.
      style={{ display: 'block', width: 'min(100%, 43vh)', margin: '0 auto', aspectRatio: '16 / 9', borderRadius: 4 }}
    />
  )
}

const reasons: Record<string, string> = {
  path: 'Text on a path',
  distort: 'Distorted text',
  warp: 'Warped text',
  precomp: 'Text with a picture or an effect in it',
  paragraph: 'Text with indents or space between paragraphs',
  'canvas-fill': 'Text in several styles',
  gradient: 'Text with a gradient',
  stroke: 'Outlined text',
  shadow: 'Text with a shadow',
  cap: 'So long a text',
}

/** The build as it will play, and what the preview can't show of it. */
export function MotionBuildPreview({ layer, build }: { layer: TextLayer; build: ResolvedTextBuild }) {
  const model = usePreviewModel(layer, build)
  const { degrade, step, fontMissing } = model
  const asked = granularityLabels[build.granularity]
  return (
    <>
      <MotionBuildPreviewCanvas label="Motion preview" model={model} build={build} />
      {degrade && (
        <Hint isWarning>{`${reasons[degrade] ?? 'This text'} can’t move ${asked}: it moves as one block.`}</Hint>
      )}
      {step && (
        <Hint isWarning>{`${reasons['precomp']} can’t move ${asked}: it moves ${granularityLabels[step]}.`}</Hint>
      )}
      {fontMissing && <Hint>Font not installed here — previewing in a fallback face.</Hint>}
      <Hint>
        Plain type in the layer’s face, size and color. Fills, outlines, shadows and effects aren’t drawn here.
      </Hint>
      {(build.masked || build.characteristics.blur) && (
        <Hint>TV apps play this without its mask and blur — the text still moves in.</Hint>
      )}
    </>
  )
}
