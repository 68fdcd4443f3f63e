import type { ParamMap } from '../fill.ts'
import { buildTransformParamDefs, PAPER_LICENSE, preset, range, share, underAllSettings } from '../parameterSchemas.ts'
import type { GeneratorGroup, GeneratorManifest, ManifestFields } from './manifest.ts'

interface PaperFields extends ManifestFields {
  /** Absent for a picture that doesn't move. */
  pace?: number
  frame?: Parameters<typeof buildTransformParamDefs>[0]
  /** 1 for fine lines and dots, which would be blurred at half their size. */
  renderScale?: number
}

/** `id` is the shader's name in the collection. */
export const paper = (
  group: GeneratorGroup,
  { id, params, pace, frame, renderScale = 0.5, ...fields }: PaperFields,
): GeneratorManifest => ({
  ...fields,
  id: `paper.${id}`,
  family: 'paper',
  kind: 'field',
  group,
  version: 1,
  params: [...params, ...(pace ? [range('pace', 'Pace', [0, 20, 0.01], pace)] : []), ...buildTransformParamDefs(frame)],
  defaultRenderScale: renderScale,
  license: PAPER_LICENSE,
})

export const withColors = (max: number, fixed: string[] = [], label = 'Color') => ({
  fixed,
  list: { label, min: 1, max },
})

export const grain = underAllSettings(share('grainMixer', 'Grain', 0), share('grainOverlay', 'Grain overlay', 0))

/** Presets as the rows of a table, whose columns after name and colours are `keys`. */
export function presetTable(keys: string, ...rows: [name: string, colors: string, ...values: (number | string)[]][]) {
  const paramsOf = (values: (number | string)[]): ParamMap =>
    Object.fromEntries(keys.split(' ').map((key, column) => [key, values[column]!]))
  return rows.map(([name, colors, ...values]) => preset(name, colors, paramsOf(values)))
}
