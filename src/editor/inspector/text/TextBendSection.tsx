import Close from '@mui/icons-material/Close'
import Button from '@mui/material/Button'
import { presetWarpEnvelope, warpKinds, type TextWarp } from '../../../geometry/warp.ts'
import type { TextCircle } from '../../../renderer/text/circleText.ts'
import { FieldRow, Hint } from '../../../ui/fields/fieldLayout.tsx'
import { LabeledSlider } from '../../../ui/fields/LabeledSlider.tsx'
import { SegmentedControl, segmentsOf } from '../../../ui/fields/SegmentedControl.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import type { SectionProps } from '../../properties/section.ts'
import { blendModeLabel as inWords } from '../fills/blendModes.ts'

const styles = ['none', ...warpKinds, 'custom'].map((kind) => [kind, inWords(kind)] as const)

export function warpOfStyle(
  style: string,
  current: TextWarp | undefined,
  { width, height }: SectionProps['layer'],
): TextWarp | undefined {
  if (style === 'none') return undefined
  const { envelope: _shaped, ...warp } = { kind: 'arch', bend: 50, ...current }
  if (style !== 'custom') return { ...warp, kind: style }
  return { ...warp, envelope: presetWarpEnvelope(warp.kind, warp.bend, height > 0 ? width / height : 1) }
}

const RemoveButton = ({ onClick, children }: { onClick: () => void; children: string }) => (
  <Button size="small" color="inherit" startIcon={<Close />} onClick={onClick} sx={{ justifySelf: 'start' }}>
    {children}
  </Button>
)

/** Bends the letters of a text. */
export function TextWarpSection({ layer, onTextChange, pushHistory }: SectionProps) {
  const warp = layer.text!['warp'] as TextWarp | undefined
  const choose = (style: string) => {
    onTextChange({ warp: warpOfStyle(style, warp, layer) })
    pushHistory()
  }
  const slider = (key: 'bend' | 'horizontalDistortion' | 'verticalDistortion', label: string) => (
    <LabeledSlider
      label={label}
      min={-100}
      max={100}
      unit="%"
      defaultValue={0}
      value={warp?.[key] ?? 0}
      onChange={(value) => onTextChange({ warp: { ...warp, [key]: value } })}
      onCommit={pushHistory}
    />
  )
  return (
    <>
      <SelectField
        label="Warp style"
        value={warp?.envelope ? 'custom' : (warp?.kind ?? 'none')}
        options={styles}
        onChange={choose}
      />
      {warp?.envelope && <Hint>Drag the warp handles on the canvas. Pick a style above to go back to a preset.</Hint>}
      {warp && !warp.envelope && (
        <>
          {slider('bend', 'Bend')}
          {slider('horizontalDistortion', 'H. Distort')}
          {slider('verticalDistortion', 'V. Distort')}
        </>
      )}
      {warp && <RemoveButton onClick={() => choose('none')}>Remove warp</RemoveButton>}
    </>
  )
}

const directions = segmentsOf({ cw: 'Clockwise', ccw: 'Counter-clockwise' })
const sides = segmentsOf({ outside: 'Outside', inside: 'Inside' })

/** Sets the letters of a text on a circle. */
export function TextPathSection({ layer, onTextChange, pushHistory }: SectionProps) {
  const path = layer.text!['path'] as TextCircle | undefined
  const usualRadius = Math.round(Math.min(2000, Math.max(60, layer.width / 3)))
  const choose = (next: TextCircle | undefined) => {
    onTextChange({ path: next })
    pushHistory()
  }
  if (!path)
    return (
      <Button size="small" variant="outlined" onClick={() => choose({ radius: usualRadius })}>
        Set on a circle
      </Button>
    )
  const slider = (
    key: 'radius' | 'startAngle' | 'spacing',
    label: string,
    [min, max]: [number, number],
    defaultValue = 0,
  ) => (
    <LabeledSlider
      {...{ label, min, max, defaultValue }}
      unit={key === 'startAngle' ? '°' : 'px'}
      value={path[key] ?? defaultValue}
      onChange={(value) => onTextChange({ path: { ...path, [key]: value } })}
      onCommit={pushHistory}
    />
  )
  return (
    <>
      {slider('radius', 'Radius', [10, 2000], usualRadius)}
      {slider('startAngle', 'Start Angle', [-180, 180])}
      {slider('spacing', 'Letter Spacing', [-20, 100])}
      <SegmentedControl
        label="Direction"
        value={path.direction ?? 'cw'}
        options={directions}
        onChange={(direction) => choose({ ...path, direction })}
      />
      <FieldRow label="Side">
        <SegmentedControl
          label="Side"
          value={path.side ?? 'outside'}
          options={sides}
          onChange={(side) => choose({ ...path, side })}
        />
      </FieldRow>
      <RemoveButton onClick={() => choose(undefined)}>Remove text on a path</RemoveButton>
    </>
  )
}
