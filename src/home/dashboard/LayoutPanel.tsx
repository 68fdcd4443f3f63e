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
import { NumberField } from '../../editor/inspector/index.ts'
import { densities } from '../../hooks/home/homePage.ts'
import { listZones, type Widget, type WidgetConfig, type Zone } from '../../hooks/home/layoutTree.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { useQuickCreateCards } from '../widgets/QuickCreateWidget.tsx'
import { limitOf } from '../widgets/widgetParts.tsx'
import { widgetLabel, widgetRegistry } from '../widgets/widgetRegistry.ts'
import { placeOfWidget, select, useLayoutSelection, type SidePanel } from './layoutSelection.ts'
import { useLayoutTheme } from './SurfacePage.tsx'

const { getState } = useEditorStore

const Check = ({ label, isOn, set }: { label: string; isOn: boolean; set: (isOn: boolean) => void }) => (
  <FormControlLabel
    label={label}
    sx={{ m: 0, gap: 1 }}
    control={<Checkbox size="small" checked={isOn} onChange={(_event, checked) => set(checked)} sx={{ p: 0.25 }} />}
  />
)

/** Into the selected zone, else an empty one, else the first. */
function add(type: string): void {
  const zones = listZones(getState().homePage.layout)
  const { zoneId } = useLayoutSelection.getState()
  const zone = zones.find(({ id }) => id === zoneId) ?? zones.find(({ components }) => !components.length) ?? zones[0]!
  const widget = { id: crypto.randomUUID(), type, config: {} }
  getState().homeAddComponent(zone.id, widget)
  select({ zoneId: zone.id, widgetId: widget.id })
}

const Catalogue = () => (
  <Box sx={{ mx: -1 }}>
    {widgetRegistry.map(({ type, label, description }) => (
      <ListItemButton key={type} aria-label={`Add ${label}`} onClick={() => add(type)} sx={{ px: 1, borderRadius: 1 }}>
        <ListItemText primary={label} secondary={description} />
      </ListItemButton>
    ))}
  </Box>
)

const colors = [
  ['pageBgColor', 'Page colour'],
  ['zoneBgColor', 'Zone colour'],
] as const

function ThemeFields() {
  const theme = useLayoutTheme()
  return (
    <>
      <ToggleButtonGroup fullWidth size="small" orientation="vertical" aria-label="Density">
        {Object.entries(densities).map(([name, sizes]) => (
          <ToggleButton
            key={name}
            value={name}
            selected={sizes.pagePadding === theme.pagePadding}
            onClick={() => getState().homeUpdateTheme(sizes)}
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
          onChange={({ target }) => getState().homeUpdateTheme({ [key]: target.value })}
        />
      ))}
      <Check
        label="Zones have a background"
        isOn={theme.defaultShowBg}
        set={(defaultShowBg) => getState().homeUpdateTheme({ defaultShowBg })}
      />
    </>
  )
}

function OwnFields({ widget: { type, config }, change }: { widget: Widget; change: (patch: WidgetConfig) => void }) {
  const cards = useQuickCreateCards()
  const shown = useQuickCreateCards(config).map(({ id }) => id)
  if (type === 'recentPacks' || type === 'recentProjects')
    return (
      <NumberField
        label="How many"
        min={1}
        max={48}
        decimals={0}
        value={limitOf(config)}
        onChange={(limit) => change({ limit })}
      />
    )
  if (type !== 'quickCreate') return null
  return (
    <Box role="group" aria-label="Cards" sx={{ display: 'grid' }}>
      {cards.map(({ id, label }) => (
        <Check
          key={id}
          label={label}
          isOn={shown.includes(id)}
          set={(isOn) => change({ cards: isOn ? [...shown, id] : shown.filter((one) => one !== id) })}
        />
      ))}
    </Box>
  )
}

const zoneName = ({ components: [first] }: Zone, index: number) =>
  `${index + 1}: ${first ? widgetLabel(first.type) : 'Empty'}`

function WidgetFields() {
  const layout = useEditorStore((state) => state.homePage.layout)
  const place = placeOfWidget(layout, useLayoutSelection().widgetId)
  if (!place) return <Typography color="textSecondary">Select a widget.</Typography>
  const { zone, widget, index } = place
  const move = (zoneId: string, to: number) => getState().homeMoveComponent(zone.id, widget.id, zoneId, to)
  const change = (patch: WidgetConfig) =>
    getState().homeUpdateComponentConfig(zone.id, widget.id, { ...widget.config, ...patch })
  return (
    <>
      <Typography sx={{ fontWeight: 600 }}>{widgetLabel(widget.type)}</Typography>
      <TextField select label="Zone" value={zone.id} onChange={({ target }) => move(target.value, Infinity)}>
        {listZones(layout).map((one, number) => (
          <MenuItem key={one.id} value={one.id}>
            {zoneName(one, number)}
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
      <OwnFields key={widget.id} widget={widget} change={change} />
    </>
  )
}

const panels = {
  catalogue: { title: 'Widgets', Fields: Catalogue },
  theme: { title: 'Layout Theme', Fields: ThemeFields },
  widget: { title: 'Widget Settings', Fields: WidgetFields },
}
const look = {
  flex: '0 0 240px',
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
