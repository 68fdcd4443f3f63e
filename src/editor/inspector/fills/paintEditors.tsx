import Button from '@mui/material/Button'
import { createFill } from '../../../fills/createFill.ts'
import { pixels, slider, angle, choice, percent, type EffectParamDef } from '../../../fills/effectParams.ts'
import type { GradientFill, RepeatFill, RepeatPrimitive } from '../../../fills/fill.ts'
import { ColorRow } from '../../../ui/colors/ColorRow.tsx'
import { GradientPicker } from '../../../ui/colors/GradientPicker.tsx'
import { Pair } from '../../../ui/fields/fieldLayout.tsx'
import { NumberField } from '../../../ui/fields/NumberField.tsx'
import { optionsOf, SelectField } from '../../../ui/fields/SelectField.tsx'
import { patched } from '../../properties/effects/editedLayer.ts'
import { ParamControls } from '../../properties/effects/ParamControls.tsx'
import { textScopes } from '../../properties/layerPaint.ts'
import { pickMedia } from '../../properties/pickMedia.ts'
import type { FillEditorProps } from './fillStack.ts'

export const ColorFillControl = ({ fill, onUpdate, onCommit }: FillEditorProps) => (
  <ColorRow
    label="Color"
    hasEyedropper
    color={fill.color ?? '#ffffff'}
    colorRef={fill.colorRef}
    onChange={(color, colorRef) => onUpdate({ color, colorRef })}
    onChangeComplete={onCommit}
    onSetNone={() => onUpdate({ visible: false }, true)}
  />
)

/** A gradient that is changed by hand no longer follows the swatch that it came from. */
export const GradientFillControl = ({ fill, onUpdate, onCommit }: FillEditorProps) => (
  <GradientPicker
    value={fill.gradient}
    onChange={(gradient: GradientFill) => onUpdate({ gradient, gradientRef: undefined })}
    onCommit={onCommit}
  />
)

const size = (key: string, label: string, initial: number, max = 200) => slider(key, label, [1, max], initial, 'px')
const primitives: Record<RepeatPrimitive['kind'], EffectParamDef[]> = {
  line: [size('width', 'Width', 8), pixels('gap', 'Gap', 8, 200)],
  dot: [size('radius', 'Radius', 12), { ...percent('coverage', 'Coverage', 0.6), shownTimes: 100 }],
  square: [size('size', 'Size', 16)],
  wave: [
    pixels('amplitude', 'Height', 6),
    size('wavelength', 'Length', 40, 400),
    size('thickness', 'Thickness', 3, 50),
  ],
}
const stamps = optionsOf({ line: 'Lines', dot: 'Dots', square: 'Checks', wave: 'Waves', media: 'Picture…' })
const tilingParams: EffectParamDef[] = [
  slider('scale', 'Scale', [5, 400], 100, '%'),
  angle('angle', 'Angle', 0),
  choice('mode', 'Tiling', { grid: 'Grid', brick: 'Brick', hex: 'Hex' }),
  ...['brick', 'hex'].map((mode) => ({ ...percent('offset', 'Row shift', 0.5), shownTimes: 100, when: { mode } })),
  slider('x', 'Spacing X', [25, 400], 100, '%'),
  slider('y', 'Spacing Y', [25, 400], 100, '%'),
]

export function RepeatFillControl(props: FillEditorProps) {
  const { fill, onUpdate, onCommit } = props
  const repeat = { ...createFill('repeat').repeat!, ...fill.repeat }
  const { source, tiling } = repeat
  const write = (patch: Partial<RepeatFill>, commit = false) =>
    onUpdate((now) => ({ repeat: patched({ ...repeat, ...now.repeat }, patch) }), commit)
  const stamp = async (kind: (typeof stamps)[number][0]) => {
    if (kind !== 'media') {
      const primitive = {
        kind,
        ...Object.fromEntries(primitives[kind].map((param) => [param.key, param.default])),
      } as RepeatPrimitive
      return write({ source: { kind: 'primitive', primitive } }, true)
    }
    const picked = await pickMedia('image')
    if (picked)
      write({ source: { kind, src: picked.src, ...(picked.assetHash && { assetHash: picked.assetHash }) } }, true)
  }
  const tile = ({ x = tiling.spacing.x, y = tiling.spacing.y, ...patch }: Record<string, unknown>) => {
    // Rows that aren't shifted look like the grid, whatever they are called.
    const shift = 'mode' in patch && !tiling.offset && { offset: 0.5 }
    write({ tiling: { ...tiling, ...patch, ...shift, spacing: { x: Number(x), y: Number(y) } } })
  }
  return (
    <>
      <SelectField
        label="Pattern"
        value={source.kind === 'media' ? 'media' : source.primitive.kind}
        options={stamps}
        onChange={stamp}
      />
      {source.kind === 'media' ? (
        <Button size="small" color="inherit" onClick={() => stamp('media')}>
          Replace picture…
        </Button>
      ) : (
        <>
          <ColorFillControl {...props} />
          <ParamControls
            params={primitives[source.primitive.kind] ?? []}
            values={source.primitive}
            onChange={(patch) => write({ source: { ...source, primitive: { ...source.primitive, ...patch } } })}
            onCommit={onCommit}
          />
        </>
      )}
      <ColorRow
        label="Between"
        color={repeat.gapColor ?? 'transparent'}
        colorRef={repeat.gapColorRef}
        onChange={(gapColor, gapColorRef) => write({ gapColor, gapColorRef })}
        onChangeComplete={onCommit}
        onSetNone={() => write({ gapColor: undefined, gapColorRef: undefined }, true)}
      />
      <ParamControls
        params={tilingParams}
        values={{ ...tiling, ...tiling.spacing }}
        onChange={tile}
        onCommit={onCommit}
      />
    </>
  )
}

/** On a text, a fill paints the letters or something behind them. */
export function TextScopeFields({ fill, onUpdate, onCommit }: FillEditorProps) {
  const { scope = 'glyph', adjust } = fill
  const padding = (key: 'padX' | 'padY', label: string) => (
    <NumberField
      label={label}
      value={adjust?.[key] ?? 0}
      onChange={(value) => onUpdate({ adjust: { ...adjust, [key]: value } })}
      onCommit={onCommit}
    />
  )
  return (
    <>
      <SelectField
        label="Applies to"
        value={scope}
        options={textScopes}
        onChange={(next) => onUpdate({ scope: next }, true)}
      />
      {scope !== 'glyph' && (
        <Pair>
          {padding('padX', 'Pad X')}
          {padding('padY', 'Pad Y')}
        </Pair>
      )}
    </>
  )
}
