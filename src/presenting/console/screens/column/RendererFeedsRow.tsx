import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { livePalette, openOutputs } from '../../../../app/index.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { describeFormatFallback } from '../../air/renderStates.ts'
import { isRealRenderer, type RendererRow } from '../../health/rendererRows.ts'
import { RendererFeedCanvas } from '../../program/RendererFeedCanvas.tsx'
import { caption, focusRing, oneLine, useChoiceMenu } from '../controls.tsx'
import { screenTileEntries } from '../outputs/screenChoices.ts'

const TILE_HEIGHT_PX = 60

/** Over a screen's picture, while that doesn't reach the room. */
export const HealthOverlay = ({ row }: { row: RendererRow }) =>
  row.health === 'stalled' && (
    <Box
      role="alert"
      sx={{
        position: 'absolute',
        inset: 'auto 0 0',
        px: 0.75,
        py: 0.25,
        fontSize: 11,
        color: '#ffffff',
        bgcolor: '#a8302a',
      }}
    >
      {row.healthDetail}
    </Box>
  )

function RendererFeedTile({ row }: { row: RendererRow }) {
  const { rendererId, label, aspect, health } = row
  const state = useEditorStore(({ ovcFeedRenderStates }) => ovcFeedRenderStates[rendererId] ?? null)
  const [openMenu, menu] = useChoiceMenu(() => screenTileEntries(row))
  const fallback = row.source && describeFormatFallback(row.source)
  const width = Math.round(TILE_HEIGHT_PX * aspect)
  const light = {
    live: livePalette.success,
    assigned: livePalette.accent,
    stalled: livePalette.error,
    'not-armed': '#66666e',
  }[health]
  return (
    <>
      <ButtonBase
        data-testid="renderer-feed-tile"
        data-renderer-id={rendererId}
        data-renderer-intent={row.intentLabel}
        data-feed-health={health}
        data-feed-aspect={aspect.toFixed(4)}
        aria-label={`Focus ${label} in Outputs`}
        title={[label, row.formatLabel, row.caption, fallback?.detail, row.healthDetail].filter(Boolean).join('\n')}
        onClick={() => openOutputs(isRealRenderer(row) ? { renderSourceId: rendererId } : undefined)}
        onContextMenu={openMenu}
        sx={{ flex: 'none', display: 'block', width: Math.max(width, 72), borderRadius: '4px', ...focusRing }}
      >
        <Box
          sx={{
            position: 'relative',
            width,
            height: TILE_HEIGHT_PX,
            mx: 'auto',
            overflow: 'hidden',
            bgcolor: '#000000',
            borderRadius: '4px',
            outline: `1px solid ${health === 'stalled' ? light : 'var(--border-strong)'}`,
            '&:hover': { outlineColor: livePalette.textSecondary },
          }}
        >
          <RendererFeedCanvas
            state={state}
            tileHeightPx={TILE_HEIGHT_PX}
            emptyLabel={width < 64 ? '' : health === 'not-armed' ? 'Not armed' : 'Waiting for content'}
          />
        </Box>
        <Box
          sx={{ ...caption, ...oneLine, mt: 0.25, fontSize: 11, ...(fallback?.warning && { color: 'warning.main' }) }}
        >
          <span aria-hidden style={{ color: light }}>
            ●{' '}
          </span>
          {label}
        </Box>
      </ButtonBase>
      {menu}
    </>
  )
}

/** What the screens beside the program show. */
export function RendererFeedsRow({ rows }: { rows: RendererRow[] }) {
  if (!rows.length) return null
  return (
    <Box
      role="group"
      aria-label="Screens"
      data-testid="renderer-feeds-row"
      sx={{ flex: 'none', display: 'flex', gap: 1, p: '2px', overflowX: 'auto' }}
    >
      {rows.map((row) => (
        <RendererFeedTile key={row.rendererId} row={row} />
      ))}
    </Box>
  )
}
