import { createFill } from '../../../fills/createFill.ts'

interface AdjustmentLayerKind {
  label: string
  hint: string
  /** What a new layer's record holds beside its kind. */
  start?: () => Record<string, unknown>
}

/** By the name that a layer's record gives its kind. */
export const adjustmentLayerKinds: Record<string, AdjustmentLayerKind> = {
  brightnesscontrast: { label: 'Brightness/Contrast', hint: 'Lighter, darker, more punch' },
  huesaturation: { label: 'Hue/Saturation', hint: 'Shift or drain the colors' },
  vibrance: {
    label: 'Vibrance',
    hint: 'Lift the muted colors',
    start: () => ({ fullData: { vibrance: { vibrance: 30 } } }),
  },
  levels: {
    label: 'Levels',
    hint: 'Set black, white and midtones',
    start: () => ({ fullData: { levels: createFill('levels').levels } }),
  },
  curves: {
    label: 'Curves',
    hint: 'Reshape the tones',
    start: () => ({ fullData: { curves: createFill('curves').curves } }),
  },
  gradientmap: {
    label: 'Gradient Map',
    hint: 'Recolor from dark to light',
    start: () => ({ gradientMap: createFill('gradient-map').gradientMap }),
  },
  threshold: { label: 'Threshold', hint: 'Pure black and white' },
  posterize: { label: 'Posterize', hint: 'Fewer tones' },
  invert: { label: 'Invert', hint: 'Negative colors' },
}

/** Kinds that come with imported designs, and have no controls. */
const importedKinds: Record<string, string> = {
  colorbalance: 'Color Balance',
  photofilter: 'Photo Filter',
  channelmixer: 'Channel Mixer',
  selectivecolor: 'Selective Color',
  exposure: 'Exposure',
  blackwhite: 'Black & White',
}
export const getAdjustmentKindLabel = (kind: unknown): string =>
  adjustmentLayerKinds[String(kind)]?.label ?? importedKinds[String(kind)] ?? 'Adjustment'
