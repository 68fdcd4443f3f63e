import Casino from '@mui/icons-material/CasinoOutlined'
import Box from '@mui/material/Box'
import { IconToggle } from '../../../ui/fields/IconToggle.tsx'
import type { PropertySection, SectionProps } from '../section.ts'
import { shapeFieldsOf } from './shapeFields.ts'
import { ShapeNumberField } from './ShapeNumberField.tsx'

const blobSeeds = 9999

function ShapeParamsControls(props: SectionProps) {
  const { layer, onChange, pushHistory } = props
  const shape = layer.shape!
  const reseed = () => {
    onChange({ shape: { ...shape, blobSeed: 1 + Math.floor(Math.random() * blobSeeds) } })
    pushHistory()
  }
  return (
    // A long label takes a row for itself, so that its number has room.
    <Box
      sx={{
        display: 'flex',
        flexWrap: 'wrap',
        gap: 1,
        '& > label': { flex: '1 1 auto' },
        '& input': { width: 32, flex: 'auto' },
      }}
    >
      {shapeFieldsOf(shape, layer).map((field) => (
        <ShapeNumberField key={field.key} {...props} field={field} />
      ))}
      {shape.type === 'blob' && (
        <IconToggle name="Try another blob" onClick={reseed}>
          <Casino />
        </IconToggle>
      )}
    </Box>
  )
}

export default {
  key: 'shape-params',
  title: 'Shape options',
  order: 10,
  isOpenAtFirst: true,
  isFor: (layer) => layer.type === 'shape' && !!layer.shape && shapeFieldsOf(layer.shape, layer).length > 0,
  Section: ShapeParamsControls,
} satisfies PropertySection
