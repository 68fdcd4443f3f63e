import MoreVert from '@mui/icons-material/MoreVert'
import Box from '@mui/material/Box'
import { livePalette } from '../../../../ui/theme/livePalette.ts'
import { CommitTextField } from '../../../../ui/fields/CommitTextField.tsx'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { healthTextOf, type RendererRow } from '../../health/rendererRows.ts'
import { screenIntentLabel, summarizeRendererTheme } from '../../outputs/outputWords.ts'
import { ovcDuplicateRenderSource, ovcRemoveRenderSource, ovcRenameRenderSource } from '../../outputs/routing.ts'
import { useStateStill } from '../../program/useStateStill.ts'
import { caption, ChoiceChip, IconAction, useChoiceMenu } from '../controls.tsx'
import { buildScreenIntentMenuItems, screenThemeEntries } from './screenChoices.ts'
import { useDestinations } from './useRenderSourceRows.ts'

const healthColors = {
  live: livePalette.success,
  assigned: livePalette.accent,
  stalled: 'error.light',
  'not-armed': 'text.secondary',
}

/** A renderer's picture and name, what it is for and the theme that it wears. */
export function RendererHeading({ row }: { row: RendererRow }) {
  const { rendererId: id, label, isProgram } = row
  const still = useStateStill(useEditorStore((state) => state.ovcFeedRenderStates[id] ?? null))
  const own = useDestinations().filter(({ renderSourceId }) => renderSourceId === id)
  const source = useEditorStore((state) => state.ovcWorkspace?.renderSources.find((one) => one.id === id))
  const theme = summarizeRendererTheme(
    own,
    useEditorStore((state) => state.themes),
    source?.themeId ?? null,
  )
  const [openMenu, menu] = useChoiceMenu(() => [
    {
      label: 'Duplicate',
      note: 'On a bus of its own, which can show other slides',
      act: () => ovcDuplicateRenderSource(id),
    },
    {
      label: 'Remove',
      isRisky: true,
      isDisabled: isProgram,
      note: isProgram ? 'The program stays' : undefined,
      act: () => ovcRemoveRenderSource(id),
    },
  ])
  return (
    <Box
      sx={{
        display: 'grid',
        gridTemplateColumns: '80px minmax(0, 1fr) auto',
        alignItems: 'center',
        gap: '6px 10px',
        p: 1.25,
      }}
    >
      <Box sx={{ gridRow: 'span 2', height: 45, bgcolor: '#000000', borderRadius: '4px', overflow: 'hidden' }}>
        {still && (
          <img src={still} alt="" draggable={false} style={{ width: '100%', height: '100%', objectFit: 'contain' }} />
        )}
      </Box>
      <div className="nodrag">
        <CommitTextField
          label={`Name of ${label}`}
          showsLabel={false}
          value={label}
          onChange={(name) => name.trim() && ovcRenameRenderSource(id, name.trim())}
        />
      </div>
      <IconAction
        label={`Options of ${label}`}
        className="nodrag"
        Icon={MoreVert}
        aria-haspopup="menu"
        onClick={openMenu}
      />
      <Box sx={{ ...caption, gridColumn: 'span 2', color: healthColors[row.health] }}>{healthTextOf(row)}</Box>
      <Box sx={{ gridColumn: 'span 3', display: 'flex', gap: 0.75 }}>
        <ChoiceChip
          name={`Purpose of ${label}`}
          label={row.fluid ? 'Orvane' : screenIntentLabel(row.intent)}
          entries={() => buildScreenIntentMenuItems(row)}
        />
        <ChoiceChip
          name={`Theme of ${label}`}
          label={`Theme: ${theme.label}`}
          isWarning={theme.mixed}
          entries={() => screenThemeEntries(row)}
        />
      </Box>
      {menu}
    </Box>
  )
}
