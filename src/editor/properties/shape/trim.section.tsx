import Link from '@mui/icons-material/Link'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useState } from 'react'
import { BindingPickerPopover } from '../../../ui/actions/BindingPickerPopover.tsx'
import { SegmentedControl } from '../../../ui/fields/SegmentedControl.tsx'
import type { ShapeRecord } from '../../../layers/layer.ts'
import { IconToggle } from '../../../ui/fields/IconToggle.tsx'
import type { PropertySection, SectionProps } from '../section.ts'
import { percent, withoutFields, type ShapeField } from './shapeFields.ts'
import { ShapeNumberField } from './ShapeNumberField.tsx'

interface Binding {
  providerId: string
  variableId: string
}
const fields = [
  percent('Start %', 'trimStart', 0),
  percent('End %', 'trimEnd', 1),
  percent('Offset %', 'trimOffset', 0),
]
const targets = [
  { value: 'shape', label: 'Fill & Stroke' },
  { value: 'stroke', label: 'Stroke Only' },
]
/** These are drawn whole whatever their record says, so only their strokes can be trimmed. */
const uncutKinds = ['line', 'arrow', 'double-arrow', 'path']
const isTrimField = (key: string) => /^trim(Target|(Start|End|Offset)(Ref)?)$/.test(key)
const nameOf = ({ providerId, variableId }: Binding) => `${providerId}.${variableId}`

interface LinkProps {
  shape: ShapeRecord
  field: ShapeField
  choose: (shape: ShapeRecord) => void
}
function LiveLink({ shape, field: { key, label }, choose }: LinkProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const linkKey = `${key}Ref`
  const linked = (shape[linkKey] as { binding?: Binding } | undefined)?.binding
  if (linked)
    return (
      <IconToggle
        isOn
        name={`${label} follows ${nameOf(linked)} — click to unlink`}
        onClick={() => choose(withoutFields(shape, (one) => one === linkKey))}
      >
        <Link />
      </IconToggle>
    )
  return (
    <>
      <IconToggle
        name={`Link ${label.toLowerCase()} to a live value`}
        onClick={(event) => setAnchor(event.currentTarget)}
      >
        <Link />
      </IconToggle>
      <BindingPickerPopover
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        slotShape="number"
        value={null}
        onChange={(binding) => binding && choose({ ...shape, [linkKey]: { binding } })}
      />
    </>
  )
}

function TrimPathsSection(props: SectionProps) {
  const shape = props.layer.shape!
  const choose = (next: ShapeRecord) => {
    props.onChange({ shape: next })
    props.pushHistory()
  }
  return (
    <>
      {fields
        .map((fieldOf) => fieldOf(shape))
        .map((field) => (
          <Box key={field.key} sx={{ display: 'flex', gap: 0.5, '& > label': { flex: 1 } }}>
            <ShapeNumberField {...props} field={field} />
            <LiveLink {...{ shape, field, choose }} />
          </Box>
        ))}
      {!uncutKinds.includes(shape.type) && (
        <SegmentedControl
          label="What is trimmed"
          value={shape['trimTarget'] === 'stroke' ? 'stroke' : 'shape'}
          options={targets}
          onChange={(trimTarget) => choose({ ...shape, trimTarget })}
        />
      )}
      {Object.keys(shape).some(isTrimField) && (
        <Button size="small" color="inherit" onClick={() => choose(withoutFields(shape, isTrimField))}>
          Remove trim
        </Button>
      )}
    </>
  )
}

export default {
  key: 'trim-paths',
  title: 'Trim Paths',
  order: 24,
  isFor: ({ type, shape }) => type === 'shape' && shape !== undefined,
  Section: TrimPathsSection,
} satisfies PropertySection
