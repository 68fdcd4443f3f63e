import Add from '@mui/icons-material/Add'
import PaletteOutlined from '@mui/icons-material/PaletteOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useEffect } from 'react'
import { isInDialog, isTyping, matchesKeys, onKeys } from '../../app/index.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { EditedZone } from './EditedZone.tsx'
import { Gutter } from './Gutter.tsx'
import { LayoutPanel } from './LayoutPanel.tsx'
import { nothingSelected, placeOfWidget, select, useLayoutSelection, type SidePanel } from './layoutSelection.ts'
import { headerLook, SurfacePage } from './SurfacePage.tsx'

const { getState } = useEditorStore

function handleKey(event: KeyboardEvent): boolean {
  if (isInDialog(event.target)) return false
  const { panel, widgetId } = useLayoutSelection.getState()
  if (event.key === 'Escape' && panel) {
    select({ panel: null })
    return true
  }
  const place = placeOfWidget(getState().homePage.layout, widgetId)
  if (!place || isTyping(event.target)) return false
  if (['Delete', 'Backspace'].includes(event.key)) getState().homeRemoveComponent(place.zone.id, place.widget.id)
  else if (matchesKeys(event, 'Mod+D')) getState().homeDuplicateComponent(place.zone.id, place.widget.id)
  else return false
  return true
}

/** The home page while its zones and widgets are arranged. */
export function LayoutEditor() {
  const panel = useLayoutSelection((state) => state.panel)
  useEffect(() => onKeys('mode', handleKey), [])
  useEffect(() => () => select(nothingSelected), [])
  const opens = (wanted: SidePanel) =>
    ({
      color: panel === wanted ? 'primary' : 'inherit',
      'aria-expanded': panel === wanted,
      onClick: () => select({ panel: panel === wanted ? null : wanted }),
    }) as const
  return (
    <>
      <Box sx={headerLook}>
        <Typography variant="h2" component="h1" noWrap sx={{ mr: 2 }}>
          Edit Home Screen
        </Typography>
        <Button autoFocus startIcon={<Add />} {...opens('catalogue')}>
          Add Widget
        </Button>
        <Button startIcon={<PaletteOutlined />} {...opens('theme')}>
          Layout Theme
        </Button>
        <Button color="inherit" sx={{ ml: 'auto' }} onClick={() => getState().homeToggleEditLayout()}>
          Cancel
        </Button>
        <Button variant="contained" onClick={() => getState().homeSaveLayout()}>
          Save
        </Button>
      </Box>
      <Box sx={{ flex: 1, minHeight: 0, display: 'flex' }}>
        <SurfacePage ZoneView={EditedZone} Gutter={Gutter} />
        {panel && <LayoutPanel key={panel} panel={panel} />}
      </Box>
    </>
  )
}
