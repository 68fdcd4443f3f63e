import Box from '@mui/material/Box'
import type { Layer } from '../../layers/layer.ts'
import { stackLook } from '../../ui/fields/fieldLayout.tsx'
import { layerFillStack } from '../inspector/fills/fillStack.ts'
import { useFillRows } from '../inspector/fills/FillStackPanel.tsx'
import { useLayerStyleRows } from '../properties/effects/LayerStylesSection.tsx'
import { fillsOf, hasFillStack } from '../properties/layerPaint.ts'

const buttonsLook = {
  display: 'flex',
  flexWrap: 'wrap',
  '& > button': { minWidth: 0, fontSize: 'var(--font-size-xs)' },
  '& .MuiButton-startIcon': { mr: 0.25 },
}

/** Under the row of a layer: its fills and effects, then its styles. */
export default function LayerDetails({ layer, depth }: { layer: Layer; depth: number }) {
  const paint = useFillRows({ layer, fills: fillsOf(layer), stack: layerFillStack(layer.id), isFlat: true })
  const styles = useLayerStyleRows(layer, true)
  return (
    <Box
      role="group"
      aria-label={`Fills and styles of ${layer.name}`}
      sx={{ ...stackLook, gap: 0, mr: 0.5, mb: 0.5, borderLeft: '1px solid var(--border-default)' }}
      style={{ marginLeft: 16 + Math.min(depth, 2) * 16 }}
    >
      {paint.rows}
      {styles.rows}
      <Box sx={buttonsLook}>
        {hasFillStack(layer) && paint.addButtons}
        {styles.addButton}
      </Box>
    </Box>
  )
}
