import Box from '@mui/material/Box'
import { Suspense, type ComponentType } from 'react'
import { ErrorBoundary } from '../errors/ErrorBoundary.tsx'
import type { LayoutTheme } from '../../hooks/home/homePage.ts'
import type { LayoutNode, Split, Widget, Zone } from '../../hooks/home/layoutTree.ts'
import { useLayoutTheme, useSurface } from './surface.ts'

export const headerLook = { display: 'flex', alignItems: 'center', gap: 1, flex: '0 0 52px', px: 2.5, pt: 1 }

export const zoneLook = (zone: Zone, theme: LayoutTheme) => ({
  flex: 1,
  minWidth: 0,
  display: 'flex',
  flexDirection: 'column',
  gap: `${theme.widgetGap}px`,
  p: `${theme.zonePadding}px`,
  overflowY: 'auto',
  borderRadius: `${theme.zoneRadius}px`,
  bgcolor: (zone.showBackground ?? theme.defaultShowBg) ? theme.zoneBgColor : 'transparent',
})
/** The widgets of a zone share what those leave that need no more than their words. */
export function useWidgetLook(zone: Zone, { type }: Widget) {
  const { widgets } = useSurface()
  const low = widgets.filter(({ flexHeight }) => flexHeight === false).map((kind) => kind.type)
  const isLow = low.includes(type) && zone.components.some((other) => !low.includes(other.type))
  return { flex: isLow ? '0 0 auto' : '1 1 0', minHeight: 40, display: 'flex', flexDirection: 'column' }
}

/** One of a kind that this version doesn't know shows nothing, and stays in the layout. */
export function WidgetView({ zone, widget }: { zone: Zone; widget: Widget }) {
  const look = useWidgetLook(zone, widget)
  const kind = useSurface().widgets.find(({ type }) => type === widget.type)
  if (!kind) return null
  return (
    <Box component="section" aria-label={kind.label} sx={look}>
      <ErrorBoundary componentName={kind.label}>
        <Suspense>
          <kind.View config={widget.config} />
        </Suspense>
      </ErrorBoundary>
    </Box>
  )
}

function ShownZone({ zone }: { zone: Zone }) {
  return (
    <Box sx={zoneLook(zone, useLayoutTheme())}>
      {zone.components.map((widget) => (
        <WidgetView key={widget.id} zone={zone} widget={widget} />
      ))}
    </Box>
  )
}

interface Parts {
  ZoneView?: ComponentType<{ zone: Zone }>
  /** Lies between the two sides of a split. */
  Gutter?: ComponentType<{ split: Split }>
}
const side = (share: number) => ({ flex: `${share} 1 0`, display: 'flex', minWidth: 0, minHeight: 0 })

function NodeView({ node, ...parts }: Parts & { node: LayoutNode }) {
  const { zoneGap } = useLayoutTheme()
  const { ZoneView = ShownZone, Gutter } = parts
  if (node.type === 'leaf') return <ZoneView zone={node} />
  const flexDirection = node.direction === 'horizontal' ? 'row' : 'column'
  return (
    <div style={{ ...side(1), flexDirection, gap: Gutter ? 0 : zoneGap }}>
      <div style={side(node.ratio)}>
        <NodeView node={node.children[0]} {...parts} />
      </div>
      {Gutter && <Gutter split={node} />}
      <div style={side(1 - node.ratio)}>
        <NodeView node={node.children[1]} {...parts} />
      </div>
    </div>
  )
}

/** The zones of the page that a `SurfaceContext` gives, in the room that is left. */
export function SurfacePage(parts: Parts) {
  const { layout } = useSurface().page
  return (
    <div style={{ ...side(1), padding: useLayoutTheme().pagePadding }}>
      <NodeView node={layout} {...parts} />
    </div>
  )
}
