import Avatar from '@mui/material/Avatar'
import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import Tooltip from '@mui/material/Tooltip'
import type { UsedFont } from '../../exports/packs/index.ts'
import { openWebAddress } from '../../services/app/openWebAddress.ts'

const sources: Record<string, string> = { google: 'Google Fonts', adobe: 'Adobe Fonts', local: 'System Font' }
const describe = ({ family, source, weights, sourceUrl }: UsedFont) =>
  [
    family,
    `Source: ${sources[source] ?? 'Unknown'}`,
    `Weights: ${weights.join(', ')}`,
    sourceUrl && 'Click to view font',
  ]
    .filter(Boolean)
    .join('\n')

export const FontChips = ({ fonts }: { fonts: readonly UsedFont[] }) => (
  <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.75 }}>
    {fonts.map((font) => (
      <Tooltip
        key={font.family}
        describeChild
        title={describe(font)}
        slotProps={{ tooltip: { sx: { whiteSpace: 'pre-line' } } }}
      >
        <Chip
          size="small"
          label={font.family}
          avatar={<Avatar aria-hidden>{sources[font.source]?.[0] ?? '?'}</Avatar>}
          {...(font.sourceUrl && { onClick: () => openWebAddress(font.sourceUrl!) })}
        />
      </Tooltip>
    ))}
  </Box>
)
