import Add from '@mui/icons-material/Add'
import PaletteOutlined from '@mui/icons-material/PaletteOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useEffect, useEffectEvent } from 'react'
import { isInDialog, isEditableTarget, onKeys } from '../keys/keyRouter.ts'
import { matchesKeys } from '../keys/chords.ts'
import { EditedZone } from './EditedZone.tsx'
import { Gutter } from './Gutter.tsx'
import { LayoutPanel } from './LayoutPanel.tsx'
import { nothingSelected, placeOfWidget, select, useLayoutSelection, type SidePanel } from './layoutSelection.ts'
import { headerLook, SurfacePage } from './SurfacePage.tsx'
import { useSurface, type Surface } from './surface.ts'

function handleKey({ page, controller }: Surface, event: KeyboardEvent): boolean {
  if (isInDialog(event.target)) return false
  const { panel, widgetId } = useLayoutSelection.getState()
  if (event.key === 'Escape' && panel) {
    select({ panel: null })
    return true
  }
  const place = placeOfWidget(page.layout, widgetId)
  if (!place || isEditableTarget(event.target)) return false
  if (['Delete', 'Backspace'].includes(event.key)) controller.removeComponent(place.zone.id, place.widget.id)
  else if (matchesKeys(event, 'Mod+D')) controller.duplicateComponent(place.zone.id, place.widget.id)
  else return false
  return true
}

/** A page while its zones and widgets are arranged. */
export function LayoutEditor({ title }: { title: string }) {
  const surface = useSurface()
  const { controller } = surface
  const onKey = useEffectEvent((event: KeyboardEvent) => handleKey(surface, event))
  const panel = useLayoutSelection((state) => state.panel)
  useEffect(() => onKeys('mode', (event) => onKey(event)), [])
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
          {title}
        </Typography>
        <Button autoFocus startIcon={<Add />} {...opens('catalogue')}>
          Add Widget
        </Button>
        <Button startIcon={<PaletteOutlined />} {...opens('theme')}>
          Layout Theme
        </Button>
        <Button color="inherit" sx={{ ml: 'auto' }} onClick={() => controller.toggleEditLayout()}>
          Cancel
        </Button>
        <Button variant="contained" onClick={() => controller.saveLayout()}>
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
