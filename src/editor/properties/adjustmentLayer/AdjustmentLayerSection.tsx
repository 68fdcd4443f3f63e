import type { ComponentType } from 'react'
import { slider, type EffectParamDef } from '../../../fills/effectParams.ts'
import { Caption } from '../../../ui/fields/fieldLayout.tsx'
import { InspectorCheckbox } from '../../../ui/fields/InspectorCheckbox.tsx'
import { CurvesEditor } from '../effects/CurvesEditor.tsx'
import { currentLayer } from '../effects/editedLayer.ts'
import { ParamControls } from '../effects/ParamControls.tsx'
import { GradientMapEditor, LevelsEditor, type ToneEditorProps } from '../effects/toneEditors.tsx'
import type { SectionProps } from '../section.ts'
import { getAdjustmentKindLabel } from './adjustmentLayerKinds.ts'

type Values = Record<string, unknown>

interface Controls {
  /** Where in the layer's record the kind keeps its values. */
  path: readonly string[]
  params?: readonly EffectParamDef[]
  Editor?: ComponentType<ToneEditorProps>
}

const both = (key: string, label: string, most = 100) => slider(key, label, [-most, most], 0)

const controls: Record<string, Controls> = {
  brightnesscontrast: { path: [], params: [both('brightness', 'Brightness'), both('contrast', 'Contrast')] },
  huesaturation: { path: [], params: [both('hue', 'Hue', 180), both('saturation', 'Saturation')] },
  vibrance: {
    path: ['fullData', 'vibrance'],
    params: [both('vibrance', 'Vibrance'), both('saturation', 'Saturation')],
  },
  threshold: { path: ['fullData'], params: [slider('threshold_level', 'Level', [0, 255], 128)] },
  posterize: { path: ['fullData'], params: [slider('posterize_levels', 'Levels', [2, 32], 4)] },
  levels: { path: ['fullData', 'levels'], Editor: LevelsEditor },
  curves: { path: ['fullData', 'curves'], Editor: CurvesEditor },
  gradientmap: { path: ['gradientMap'], Editor: GradientMapEditor },
}

const inside = (record: Values, key: string) => (record[key] ?? {}) as Values

const patchedAt = (record: Values, [key, ...rest]: readonly string[], patch: Values): Values =>
  key ? { ...record, [key]: patchedAt(inside(record, key), rest, patch) } : { ...record, ...patch }

export default function AdjustmentLayerSection({ layer, onChange, pushHistory }: SectionProps) {
  const adjustment = layer.adjustment!
  const { path = [], params = [], Editor } = controls[String(adjustment['kind'])] ?? {}
  const write = (at: readonly string[], patch: Values) =>
    onChange({ adjustment: patchedAt(currentLayer(layer).adjustment!, at, patch) })
  const editor = {
    values: path.reduce(inside, adjustment),
    onChange: (patch: Values) => write(path, patch),
    onCommit: pushHistory,
  }
  return (
    <>
      <Caption>{getAdjustmentKindLabel(adjustment['kind'])}</Caption>
      {Editor ? <Editor layerId={layer.id} {...editor} /> : <ParamControls params={params} {...editor} />}
      <InspectorCheckbox
        label="Only the layer right below"
        checked={Boolean(adjustment['isClipped'])}
        onChange={(isClipped) => {
          write([], { isClipped })
          pushHistory()
        }}
      />
    </>
  )
}
