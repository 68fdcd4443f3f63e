import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { buildAnchor, isAnchorCycle } from '../../../layers/anchors.ts'
import type { AnchorPoint, Layer, LayerAnchor } from '../../../layers/layer.ts'
import { measureInkBounds } from '../../../renderer/text/snugBox.ts'
import { Caption, Hint, Pair } from '../../../ui/fields/fieldLayout.tsx'
import { focusRing } from '../../../ui/fields/fieldLook.ts'
import { NumberField } from '../../../ui/fields/NumberField.tsx'
import { SegmentedControl, segmentsOf } from '../../../ui/fields/SegmentedControl.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import { thenStep, type SectionProps } from '../section.ts'

const points: readonly AnchorPoint[] = ['tl', 't', 'tr', 'l', 'c', 'r', 'bl', 'b', 'br']
const bounds = segmentsOf({ frame: 'Box', ink: 'Letters' })
const sizes = segmentsOf({ none: 'None', width: 'Width', height: 'Height', both: 'Both' })

const dotLook = {
  ...focusRing,
  width: 14,
  height: 14,
  borderRadius: '50%',
  bgcolor: 'var(--bg-surface)',
  border: '1px solid var(--border-strong)',
  '&[aria-pressed=true]': { bgcolor: 'var(--accent-main)' },
}

const AnchorPointPicker = ({
  label,
  value,
  onChange,
}: {
  label: string
  value: AnchorPoint
  onChange: (point: AnchorPoint) => void
}) => (
  <Box title={`Pick the point on ${label.toLowerCase()}`} sx={{ display: 'grid', justifyItems: 'center', gap: 0.5 }}>
    <Box
      sx={{
        display: 'grid',
        gridTemplateColumns: 'repeat(3, auto)',
        gap: 1.25,
        outline: '1px dashed var(--border-strong)',
        outlineOffset: -7,
        '& > *': { zIndex: 1 },
      }}
    >
      {points.map((point) => (
        <ButtonBase
          key={point}
          aria-label={`${label}: ${point}`}
          aria-pressed={point === value}
          onClick={() => onChange(point)}
          sx={dotLook}
        />
      ))}
    </Box>
    <Hint>{label}</Hint>
  </Box>
)

function AnchorDetails({ anchor, onChange, pushHistory }: SectionProps & { anchor: LayerAnchor }) {
  const write = (change: Partial<LayerAnchor>) => onChange({ anchor: { ...anchor, ...change } })
  const choose = thenStep(write)
  const { followSize: _before, ...sizeless } = anchor
  const offset = (key: 'dx' | 'dy', label: string) => (
    <NumberField
      label={label}
      value={anchor[key] || 0}
      onChange={(px) => write({ [key]: px })}
      onCommit={pushHistory}
    />
  )
  return (
    <>
      <SegmentedControl
        label="Measured by"
        value={anchor.bounds ?? 'frame'}
        options={bounds}
        onChange={(by) => choose({ bounds: by })}
      />
      <Caption>Anchor points</Caption>
      <Pair>
        <AnchorPointPicker label="Target" value={anchor.point} onChange={(point) => choose({ point })} />
        <AnchorPointPicker
          label="This layer"
          value={anchor.selfPoint ?? anchor.point}
          onChange={(selfPoint) => choose({ selfPoint })}
        />
      </Pair>
      <Pair>
        {offset('dx', 'Offset X')}
        {offset('dy', 'Offset Y')}
      </Pair>
      <Caption>Match size</Caption>
      <SegmentedControl
        label="Match size"
        value={anchor.followSize ?? 'none'}
        options={sizes}
        onChange={thenStep((followSize) =>
          onChange({ anchor: followSize === 'none' ? sizeless : { ...sizeless, followSize } }),
        )}
      />
    </>
  )
}

/** Pins a layer to another one, which it follows from then on. */
export default function AnchorSection(props: SectionProps) {
  const { layer, onChange } = props
  const layers = useEditorStore((state) => state.layers)
  const targets = layers.filter(({ id, type }) => type !== 'adjustment' && !isAnchorCycle(layer.id, id, layers))
  const pin = thenStep((targetLayerId: string) => {
    const anchor = targetLayerId
      ? buildAnchor(layer, layers, { ...layer.anchor, targetLayerId }, measureInkBounds)
      : undefined
    onChange({ anchor } as Partial<Layer>)
  })
  return (
    <>
      <SelectField
        label="Anchor to"
        value={layer.anchor?.targetLayerId ?? ''}
        options={[['', '—'], ...targets.map(({ id, name }) => [id, name || id] as const)]}
        onChange={pin}
      />
      {layer.anchor && <AnchorDetails {...props} anchor={layer.anchor} />}
    </>
  )
}
