import { NumberField } from '../../../ui/fields/NumberField.tsx'
import type { SectionProps } from '../section.ts'
import { withShapeField, type ShapeField } from './shapeFields.ts'

/** The field itself is given no maximum: it would refuse a larger number, which is meant as "all there is". */
export const ShapeNumberField = ({ field, layer, onChange, pushHistory }: SectionProps & { field: ShapeField }) => (
  <NumberField
    label={field.label}
    value={field.shown}
    min={field.min}
    onChange={(entered) => onChange({ shape: withShapeField(layer.shape!, field, entered) })}
    onCommit={pushHistory}
  />
)
