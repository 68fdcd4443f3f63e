import { buildOutTracks, evaluateTracks, restPose, textBuildTiming } from '../../../motion/buildTracks.ts'
import type { ResolvedTextBuild, UnitPose } from '../../../motion/resolved.ts'
import { hexToRgb } from '../../../ui/colors/colorModels.ts'
import type { PreviewModel, PreviewTarget } from './previewModel.ts'

/** The words stand long enough to be read, and the gap after them shows where the loop begins. */
const restMs = 1000
const gapMs = 300

/** One round of a build: in, a rest, and out where it has one. */
export function previewCourse({ targets: { length: count }, emPx }: PreviewModel, build: ResolvedTextBuild) {
  const { inEndMs, outEndMs, loopMs, posesAt } = textBuildTiming(build, count, { emPx })
  const outTracks = buildOutTracks(build, count, { emPx })
  const outAtMs = inEndMs + restMs
  const leavesAt = (timeMs: number) => outTracks.length > 0 && timeMs >= outAtMs
  return {
    inEndMs,
    loopMs: outTracks.length ? outAtMs + outEndMs + gapMs : loopMs + restMs,
    posesAt: (timeMs: number) =>
      leavesAt(timeMs) ? evaluateTracks(outTracks, count, { in: null, out: timeMs - outAtMs }) : posesAt(timeMs),
  }
}

const pivots: Record<string, [number, number]> = { top: [0.5, 0], bottom: [0.5, 1], left: [0, 0.5], right: [1, 0.5] }

function paintTarget(
  context: CanvasRenderingContext2D,
  { runs, box, clip }: PreviewTarget,
  pose: UnitPose,
  pivot = '',
): void {
  const [across, down] = pivots[pivot] ?? [0.5, 0.5]
  const [x, y] = [box.x + box.width * across, box.y + box.height * down]
  context.save()
  if (clip) {
    context.beginPath()
    context.rect(clip.x, clip.y, clip.width, clip.height)
    context.clip()
  }
  context.globalAlpha = Math.min(1, Math.max(0, pose.alpha))
  // A filter measures in pixels of the canvas, whatever it is zoomed by.
  if ((pose.blur ?? 0) > 0.05) context.filter = `blur(${pose.blur! * context.getTransform().a}px)`
  context.translate(x + pose.dx, y + pose.dy)
  context.rotate(pose.rotation)
  context.transform(1, 0, Math.tan(pose.skewX ?? 0), 1, 0, 0)
  context.scale(pose.scale, pose.scale)
  for (const run of runs) context.fillText(run.text, run.x - x, run.baseline - y)
  context.restore()
}

function isDark(color: string): boolean {
  const [red, green, blue] = hexToRgb(color)
  return 0.299 * red + 0.587 * green + 0.114 * blue < 110
}

export function paintMotionPreviewFrame(
  canvas: HTMLCanvasElement,
  model: PreviewModel,
  poses: readonly UnitPose[],
  pivot?: string,
): void {
  const { clientWidth: width, clientHeight: height } = canvas
  const context = canvas.getContext('2d')
  if (!context || !width || !height) return
  const [pixelsAcross, pixelsDown] = [Math.round(width * devicePixelRatio), Math.round(height * devicePixelRatio)]
  if (canvas.width !== pixelsAcross || canvas.height !== pixelsDown)
    Object.assign(canvas, { width: pixelsAcross, height: pixelsDown })
  context.setTransform(devicePixelRatio, 0, 0, devicePixelRatio, 0, 0)
  context.fillStyle = isDark(model.color) ? '#e8e6e1' : '#101826'
  context.fillRect(0, 0, width, height)
  const margins = 2 * Math.min(16, width / 10)
  const zoom = Math.min((width - margins) / model.width, (height - margins) / model.height, 2)
  context.translate((width - model.width * zoom) / 2, (height - model.height * zoom) / 2)
  context.scale(zoom, zoom)
  Object.assign(context, { font: model.font, fillStyle: model.color, letterSpacing: `${model.letterSpacing}px` })
  model.targets.forEach((target, at) => paintTarget(context, target, poses[at] ?? restPose(), pivot))
}
