import type { SelectOption } from '../../../ui/fields/SelectField.tsx'

const groups = {
  Darken: 'darken multiply color-burn linear-burn',
  Lighten: 'lighten screen color-dodge linear-dodge',
  Contrast: 'overlay soft-light hard-light vivid-light linear-light pin-light hard-mix',
  Compare: 'difference exclusion subtract divide',
  Component: 'hue saturation color luminosity',
}
export const blendModeLabel = (mode: string): string =>
  mode === 'source-over' ? 'Normal' : mode.replace('-', ' ').replace(/\b\w/g, (letter) => letter.toUpperCase())

export const effectBlendModes: SelectOption<string>[] = [
  ['normal', 'Normal'],
  ...Object.entries(groups).flatMap(([group, modes]) =>
    modes.split(' ').map((mode) => [mode, blendModeLabel(mode), group] as const),
  ),
]
/** Paint is blended by the renderer's own modes, and it has none for the hue. */
export const paintBlendModes = effectBlendModes.filter(([mode]) => mode !== 'hue')
