import Close from '@mui/icons-material/Close'
import FormatColorFill from '@mui/icons-material/FormatColorFill'
import HorizontalSplitOutlined from '@mui/icons-material/HorizontalSplitOutlined'
import VerticalSplitOutlined from '@mui/icons-material/VerticalSplitOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import { useState, type DragEvent, type MouseEvent } from 'react'
import { OptionsMenu } from '../menus/OptionsMenu.tsx'
import type { Widget, Zone } from '../../hooks/home/layoutTree.ts'
import { placeOfWidget, select, useLayoutSelection } from './layoutSelection.ts'
import { useWidgetLook, WidgetView, zoneLook } from './SurfacePage.tsx'
import { useLayoutTheme, useSurface, widgetLabel, type Surface } from './surface.ts'

const dragType = 'application/x-hesk-widget'

/** A dropped widget takes the place `index` of the zone. */
const dropTarget = ({ page, controller }: Surface, zone: Zone, index: number) => ({
  onDragOver: (event: DragEvent) => event.dataTransfer.types.includes(dragType) && event.preventDefault(),
  onDrop(event: DragEvent) {
    const from = placeOfWidget(page.layout, event.dataTransfer.getData(dragType))
    if (!from) return
    event.preventDefault()
    event.stopPropagation()
    controller.moveComponent(from.zone.id, from.widget.id, zone.id, index)
    select({ zoneId: zone.id })
  },
})

function SurfaceWidgetFrame({ zone, widget }: { zone: Zone; widget: Widget }) {
  const isSelected = useLayoutSelection((state) => state.widgetId === widget.id)
  const look = useWidgetLook(zone, widget)
  const [menu, setMenu] = useState({ left: 0, top: 0, isOpen: false })
  const surface = useSurface()
  const { controller } = surface
  const label = widgetLabel(surface, widget.type)
  const choose = () => select({ zoneId: zone.id, widgetId: widget.id })
  const configure = () => select({ panel: 'widget' })
  const openMenu = (event: MouseEvent) => {
    event.preventDefault()
    choose()
    setMenu({ left: event.clientX, top: event.clientY, isOpen: true })
  }
  const entries = [
    { label, act: choose, isDisabled: true },
    { label: 'Settings', act: configure },
    { label: 'Duplicate', act: () => controller.duplicateComponent(zone.id, widget.id) },
    { label: 'Remove', act: () => controller.removeComponent(zone.id, widget.id), isRisky: true },
  ]
  const outline = isSelected ? '2px solid var(--accent-main)' : 'none'
  return (
    <>
      <Box
        draggable
        role="button"
        tabIndex={0}
        aria-label={`${label} widget`}
        aria-pressed={isSelected}
        onFocus={choose}
        onDoubleClick={configure}
        onKeyDown={({ key }) => key === 'Enter' && configure()}
        onContextMenu={openMenu}
        onDragStart={({ dataTransfer }) => dataTransfer.setData(dragType, widget.id)}
        {...dropTarget(surface, zone, zone.components.indexOf(widget))}
        sx={{ ...look, cursor: 'grab', borderRadius: 1, outline, outlineOffset: -2 }}
      >
        <Box inert sx={{ ...look, opacity: 0.7 }}>
          <WidgetView zone={zone} widget={widget} />
        </Box>
      </Box>
      <OptionsMenu
        entries={entries}
        anchor={menu}
        isOpen={menu.isOpen}
        close={() => setMenu({ ...menu, isOpen: false })}
      />
    </>
  )
}

function ZoneTools({ zone }: { zone: Zone }) {
  const { page, controller } = useSurface()
  const isLast = page.layout === zone
  const { defaultShowBg } = useLayoutTheme()
  const hasBackground = zone.showBackground ?? defaultShowBg
  const tools = [
    {
      label: 'Split side by side',
      Icon: VerticalSplitOutlined,
      act: () => controller.splitZone(zone.id, 'horizontal'),
    },
    {
      label: 'Split top and bottom',
      Icon: HorizontalSplitOutlined,
      act: () => controller.splitZone(zone.id, 'vertical'),
    },
    {
      label: hasBackground ? 'Hide background' : 'Show background',
      Icon: FormatColorFill,
      act: () => controller.updateZoneBackground(zone.id, !hasBackground),
    },
    ...(isLast ? [] : [{ label: 'Remove zone', Icon: Close, act: () => controller.removeZone(zone.id) }]),
  ]
  return (
    <Box sx={{ position: 'absolute', top: 3, right: 3, zIndex: 1, borderRadius: 1, bgcolor: 'var(--bg-elevated)' }}>
      {tools.map(({ label, Icon, act }, index) => (
        <Tooltip key={index} title={label} disableInteractive>
          <IconButton size="small" onClick={act}>
            <Icon sx={{ fontSize: 16 }} />
          </IconButton>
        </Tooltip>
      ))}
    </Box>
  )
}

export function EditedZone({ zone }: { zone: Zone }) {
  const isSelected = useLayoutSelection((state) => state.zoneId === zone.id)
  const border = `1px dashed var(${isSelected ? '--accent-main' : '--border-strong'})`
  const chooseAlone = () => select({ zoneId: zone.id, widgetId: null })
  return (
    <Box
      onClick={({ target, currentTarget }) => target === currentTarget && chooseAlone()}
      {...dropTarget(useSurface(), zone, zone.components.length)}
      sx={{ ...zoneLook(zone, useLayoutTheme()), position: 'relative', border }}
    >
      {zone.components.map((widget) => (
        <SurfaceWidgetFrame key={widget.id} zone={zone} widget={widget} />
      ))}
      {!zone.components.length && (
        <Button sx={{ m: 'auto' }} onClick={() => select({ zoneId: zone.id, widgetId: null, panel: 'catalogue' })}>
          Add a widget here
        </Button>
      )}
      <ZoneTools zone={zone} />
    </Box>
  )
}
