import type { Size } from '../layers/mask.ts'
import type { CanvasFormat } from '../services/projectFolder/model/canvasFormats.ts'

export type ReformatType = 'scale' | 'rotate' | 'crop' | 'template' | 'reflow'
export type TextMode = 'scale-to-fit' | 'reflow' | 'preserve-size'
/** How slides are laid out again for a format of another shape. */
export interface ReformatOptions {
  type: ReformatType
  scaleOptions?: { scaleFactor: number }
  rotateOptions?: { direction: 'cw' | 'ccw'; rotateNonText: true; textMode: TextMode }
  cropOptions?: { gravity: string }
  templateOptions?: { templateId: string }
}
type Orientation = 'landscape' | 'portrait'
/** What the reformat service says of two sizes. */
export interface ReformatAnalysis {
  recommended: ReformatType
  available: { type: ReformatType; recommended: boolean; reason: string }[]
  analysis: { isOrientationChange: boolean; sourceOrientation: Orientation; targetOrientation: Orientation }
}

export interface ReformatChoices {
  direction: 'cw' | 'ccw'
  textMode: TextMode
  gravity: string
  templateId: string
}
export const usualReformatChoices: ReformatChoices = {
  direction: 'cw',
  textMode: 'scale-to-fit',
  gravity: 'center',
  templateId: '',
}
export function reformatOptionsFor(
  type: ReformatType,
  { direction, textMode, gravity, templateId }: ReformatChoices,
  source: Size,
  target: Size,
): ReformatOptions {
  const own = {
    scale: { scaleOptions: { scaleFactor: target.width / source.width } },
    rotate: { rotateOptions: { direction, rotateNonText: true as const, textMode } },
    crop: { cropOptions: { gravity } },
    template: { templateOptions: { templateId } },
    reflow: {},
  }
  return { type, ...own[type] }
}

const inches = (pixels: number, dpi: number) => Number((pixels / dpi).toFixed(2))
const millimetres = (pixels: number, dpi: number) => Math.round((pixels / dpi) * 25.4)

/** How large a print format is on paper; null for formats of screens. */
export function formatPrintSize({ intent, print, width, height }: CanvasFormat): string | null {
  if (intent !== 'print' || !print) return null
  const { dpi, unit } = print
  const measure = { in: inches, mm: millimetres }[unit]
  if (!measure) return `${width} × ${height} px · ${dpi} DPI`
  return `${measure(width, dpi)} × ${measure(height, dpi)} ${unit} · ${dpi} DPI`
}
