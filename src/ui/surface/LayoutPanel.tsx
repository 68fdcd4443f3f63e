import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import IconButton from '@mui/material/IconButton'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemText from '@mui/material/ListItemText'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import Typography from '@mui/material/Typography'
import { Suspense } from 'react'
import { densities } from '../../hooks/home/homePage.ts'
import { listZones, type WidgetConfig, type Zone } from '../../hooks/home/layoutTree.ts'
import { placeOfWidget, select, useLayoutSelection, type SidePanel } from './layoutSelection.ts'
import { useLayoutTheme, useSurface, widgetLabel, type Surface, type WidgetKind } from './surface.ts'

export const Check = ({ label, isOn, set }: { label: string; isOn: boolean; set: (isOn: boolean) => void }) => (
  <FormControlLabel
    label={label}
    sx={{ m: 0, gap: 1 }}
    control={<Checkbox size="small" checked={isOn} onChange={(_event, checked) => set(checked)} sx={{ p: 0.25 }} />}
  />
)

/** Into the selected zone, else an empty one, else the first. */
function add({ page, controller }: Surface, { type, defaultConfig = {} }: WidgetKind): void {
  const zones = listZones(page.layout)
  const { zoneId } = useLayoutSelection.getState()
  const zone = zones.find(({ id }) => id === zoneId) ?? zones.find(({ components }) => !components.length) ?? zones[0]!
  const widget = { id: crypto.randomUUID(), type, config: defaultConfig }
  controller.addComponent(zone.id, widget)
  select({ zoneId: zone.id, widgetId: widget.id, ...(Object.keys(defaultConfig).length > 0 && { panel: 'widget' }) })
}

function Catalogue() {
  const surface = useSurface()
  return (
    <Box sx={{ mx: -1 }}>
      {surface.widgets.map((kind) => (
        <ListItemButton
          key={kind.type}
          aria-label={`Add ${kind.label}`}
          onClick={() => add(surface, kind)}
          sx={{ px: 1, borderRadius: 1 }}
        >
          <ListItemText primary={kind.label} secondary={kind.description} />
        </ListItemButton>
      ))}
    </Box>
  )
}

const colors = [
  ['pageBgColor', 'Page colour'],
  ['zoneBgColor', 'Zone colour'],
] as const

function ThemeFields() {
  const { controller } = useSurface()
  const theme = useLayoutTheme()
  return (
    <>
      <ToggleButtonGroup fullWidth size="small" orientation="vertical" aria-label="Density">
        {Object.entries(densities).map(([name, sizes]) => (
          <ToggleButton
            key={name}
            value={name}
            selected={sizes.pagePadding === theme.pagePadding}
            onClick={() => controller.updateTheme(sizes)}
            sx={{ textTransform: 'capitalize' }}
          >
            {name}
          </ToggleButton>
        ))}
      </ToggleButtonGroup>
      {colors.map(([key, label]) => (
        <TextField
          key={key}
          type="color"
          sx={{ '& input': { height: 32, cursor: 'pointer' } }}
          label={label}
          value={theme[key]}
          onChange={({ target }) => controller.updateTheme({ [key]: target.value })}
        />
      ))}
      <Check
        label="Zones have a background"
        isOn={theme.defaultShowBg}
        set={(defaultShowBg) => controller.updateTheme({ defaultShowBg })}
      />
    </>
  )
}

const zoneName = (surface: Surface, { components: [first] }: Zone, index: number) =>
  `${index + 1}: ${first ? widgetLabel(surface, first.type) : 'Empty'}`

function WidgetFields() {
  const surface = useSurface()
  const {
    controller,
    page: { layout },
  } = surface
  const place = placeOfWidget(layout, useLayoutSelection().widgetId)
  if (!place) return <Typography color="textSecondary">Select a widget.</Typography>
  const { zone, widget, index } = place
  const { Fields } = surface.widgets.find(({ type }) => type === widget.type) ?? {}
  const move = (zoneId: string, to: number) => controller.moveComponent(zone.id, widget.id, zoneId, to)
  const change = (patch: WidgetConfig) =>
    controller.updateComponentConfig(zone.id, widget.id, { ...widget.config, ...patch })
  return (
    <>
      <Typography sx={{ fontWeight: 600 }}>{widgetLabel(surface, widget.type)}</Typography>
      <TextField select label="Zone" value={zone.id} onChange={({ target }) => move(target.value, Infinity)}>
        {listZones(layout).map((one, number) => (
          <MenuItem key={one.id} value={one.id}>
            {zoneName(surface, one, number)}
          </MenuItem>
        ))}
      </TextField>
      {zone.components.length > 1 && (
        <Box>
          <Button disabled={index === 0} onClick={() => move(zone.id, index - 1)}>
            Move up
          </Button>
          <Button disabled={index === zone.components.length - 1} onClick={() => move(zone.id, index + 1)}>
            Move down
          </Button>
        </Box>
      )}
      <Suspense>{Fields && <Fields key={widget.id} config={widget.config} change={change} />}</Suspense>
    </>
  )
}

const panels = {
  catalogue: { title: 'Widgets', Fields: Catalogue },
  theme: { title: 'Layout Theme', Fields: ThemeFields },
  widget: { title: 'Widget Settings', Fields: WidgetFields },
}
const look = {
  flex: '0 0 280px',
  minWidth: 0,
  m: 0.75,
  ml: 0,
  p: 2,
  pt: 1,
  overflowY: 'auto',
  borderRadius: 2,
  bgcolor: 'var(--bg-paper)',
}

export function LayoutPanel({ panel }: { panel: SidePanel }) {
  const { title, Fields } = panels[panel]
  return (
    <Box
      component="aside"
      aria-label={title}
      sx={{ ...look, display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', alignContent: 'start', gap: 1.5 }}
    >
      <Box sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between' }}>
        <Typography variant="h6" component="h2">
          {title}
        </Typography>
        <IconButton autoFocus size="small" edge="end" aria-label="Close" onClick={() => select({ panel: null })}>
          <Close fontSize="small" />
        </IconButton>
      </Box>
      <Fields />
    </Box>
  )
}
