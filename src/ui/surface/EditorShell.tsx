import Box from '@mui/material/Box'
import { useMemo, useState, type ComponentType } from 'react'
import { defaultLayoutTheme } from '../../hooks/home/homePage.ts'
import { resizeSplit, type LayoutNode, type Zone } from '../../hooks/home/layoutTree.ts'
import { Gutter } from './Gutter.tsx'
import { SurfaceContext, type LayoutController, type WidgetKind } from './surface.ts'
import { SurfacePage } from './SurfacePage.tsx'

const theme = {
  ...defaultLayoutTheme,
  pagePadding: 8,
  zonePadding: 0,
  zoneRadius: 8,
  defaultShowBg: true,
  zoneBgColor: 'var(--bg-paper)',
}
const topBarPx = 48

export const shellZone = (id: string, type: string): Zone => ({
  type: 'leaf',
  id,
  components: [{ id: type, type, config: {} }],
})

/** Only the sizes are kept, by their splits: a later version may have other panes. */
function readRatios(key: string): Record<string, unknown> {
  try {
    return { ...JSON.parse(localStorage.getItem(key) ?? '{}') }
  } catch {
    return {}
  }
}

interface Props {
  mode: string
  TopBar: ComponentType
  layout: LayoutNode
  panes: readonly WidgetKind[]
}
/** A mode of fixed panes below a bar. A person drags their sizes, and changes nothing else of them. */
export function EditorShell({ mode, TopBar, layout, panes }: Props) {
  const key = `hesk-editor-shell-${mode}`
  const [ratios, setRatios] = useState(() => readRatios(key))
  const surface = useMemo(() => {
    const resizeZone: LayoutController['resizeZone'] = (split, ratio) => {
      setRatios({ ...ratios, [split]: ratio })
      localStorage.setItem(key, JSON.stringify({ ...ratios, [split]: ratio }))
    }
    const sized = Object.entries(ratios).reduce(
      (tree, [split, ratio]) => (typeof ratio === 'number' ? resizeSplit(tree, split, ratio) : tree),
      layout,
    )
    // The other operations are those of the layout editor, which a shell never shows.
    return { page: { layout: sized, theme }, controller: { resizeZone } as LayoutController, widgets: panes }
  }, [key, ratios, layout, panes])
  return (
    <Box
      data-editor-shell={mode}
      sx={{ height: '100%', flex: 1, minWidth: 0, display: 'flex', flexDirection: 'column' }}
    >
      <Box sx={{ flex: `0 0 ${topBarPx}px`, borderBottom: '1px solid var(--border-default)' }}>
        <TopBar />
      </Box>
      <SurfaceContext value={surface}>
        <SurfacePage Gutter={Gutter} />
      </SurfaceContext>
    </Box>
  )
}
