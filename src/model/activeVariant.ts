import type { Size } from '../layers/mask.ts'
import { CANVAS_FORMAT_PRESETS, sameFormat, type CanvasFormat } from './canvasFormats.ts'
import { normalizeCanvasFormat } from './formatLists.ts'
import { detectCanvasFormat } from './formatOfSize.ts'
import type { StoreVariant } from './records.ts'

export interface ActiveVariantState {
  activeLanguageCode: string
  activeFormatId: string
  activeSnapshotId_v2: string
  availableFormats: CanvasFormat[]
}

const isTall = (size: Partial<Size> | undefined) => size?.width === 1080 && size.height === 1920

function withFormat(formats: CanvasFormat[], formatId: string, canvasSize: Size): CanvasFormat[] {
  const index = formats.findIndex((format) => format.id === formatId)
  const preset = CANVAS_FORMAT_PRESETS.find((format) => format.id === formatId)
  // Projects have called 9:16 "portrait", the preset of that name is 4:5.
  const meansOther = formatId === 'portrait' && isTall(formats[index] ?? canvasSize)
  if (preset && !meansOther) return index < 0 ? [...formats, preset] : formats.with(index, preset)
  if (formats.some((format) => format.id === formatId || sameFormat(format.id, formatId))) return formats
  const { label, ratio } = detectCanvasFormat(canvasSize)
  const { width, height } = canvasSize
  return [...formats, normalizeCanvasFormat({ id: formatId, label, width, height, ratio })]
}

/** The store's address and format list for the variant that a file shows first. */
export function deriveActiveVariantState(
  variant: Partial<Pick<StoreVariant, 'languageCode' | 'formatId' | 'snapshotId'>> | null | undefined,
  canvasSize: Size,
  formats: CanvasFormat[],
): ActiveVariantState {
  const activeFormatId = variant?.formatId || 'widescreen'
  return {
    activeLanguageCode: variant?.languageCode || 'en',
    activeFormatId,
    activeSnapshotId_v2: variant?.snapshotId || 'main',
    availableFormats: withFormat(formats, activeFormatId, canvasSize),
  }
}
