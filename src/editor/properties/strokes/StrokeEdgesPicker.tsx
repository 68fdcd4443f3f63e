import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import type { Stroke } from '../../../fills/fill.ts'
import { Hint } from '../SectionFrame.tsx'
import { edges, lacksAnEdge, type Edge } from './strokeEdits.ts'

const across = { left: 13, right: 13, height: 12 }
const down = { top: 13, bottom: 13, width: 12 }
const places = {
  top: { ...across, top: 0 },
  right: { ...down, right: 0 },
  bottom: { ...across, bottom: 0 },
  left: { ...down, left: 0 },
}
const barLook = {
  position: 'absolute',
  border: '3px solid transparent',
  borderRadius: '6px',
  backgroundClip: 'padding-box',
  bgcolor: 'var(--border-strong)',
  '&[aria-pressed=true]': { bgcolor: 'var(--accent-main)' },
  '&:hover, &:focus-visible': { outline: '1px solid var(--accent-hover)' },
} as const

export const StrokeEdgesPicker = ({ sides, onFlip }: { sides: Stroke['sides']; onFlip: (edge: Edge) => void }) => (
  <Box sx={{ display: 'grid', gridTemplateColumns: '62px 1fr', gap: 1.25, alignItems: 'center' }}>
    <Box
      title="Click an edge to turn it on or off"
      sx={{ position: 'relative', height: 62, outline: '1px dashed var(--border-strong)', outlineOffset: -6 }}
    >
      {edges.map((edge) => (
        <ButtonBase
          key={edge}
          aria-label={`Stroke on the ${edge} edge`}
          aria-pressed={sides?.[edge] !== false}
          onClick={() => onFlip(edge)}
          sx={{ ...barLook, ...places[edge] }}
        />
      ))}
    </Box>
    <Box sx={{ fontSize: 'var(--font-size-sm)' }}>
      Edges
      <Hint>
        {lacksAnEdge(sides)
          ? 'Dashes are unavailable while an edge is off. Add another stroke for a different width per side.'
          : 'Click an edge to turn it off.'}
      </Hint>
    </Box>
  </Box>
)
