import Box from '@mui/material/Box'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { ownControlPage } from '../../hooks/editorStore/controlPagesSlice.ts'
import type { WidgetConfig } from '../../hooks/home/layoutTree.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { caption, RendererFeedCanvas, useRenderSourceRows } from '../../presenting/console/screens/index.ts'
import { primitiveWidgets } from '../../ui/surface/primitiveWidgets.ts'
import type { WidgetFieldsProps, WidgetKind } from '../../ui/surface/surface.ts'
import { PageButtons } from '../buttons/PageButtons.tsx'

function ButtonsWidget() {
  const page = useEditorStore(ownControlPage)
  return (
    <Box sx={{ flex: 1, minHeight: 0, display: 'flex', alignItems: 'start', p: 0.5 }}>
      {page && <PageButtons page={page} size="grid" />}
    </Box>
  )
}

/** One that is gone gives way to the program. */
function useChosenScreen(config: WidgetConfig) {
  const rows = useRenderSourceRows()
  return { rows, row: rows.find(({ rendererId }) => rendererId === config['rendererId']) ?? rows[0]! }
}

function PreviewWidget({ config }: { config: WidgetConfig }) {
  const { rows, row } = useChosenScreen(config)
  const state = useEditorStore((all) =>
    row === rows[0] ? all.ctrlActiveRenderState : (all.ovcFeedRenderStates[row.rendererId] ?? null),
  )
  return (
    <>
      <Box sx={{ ...caption, mb: 0.5 }}>{row.label}</Box>
      <Box sx={{ position: 'relative', flex: 1, bgcolor: '#000000', borderRadius: 1, overflow: 'hidden' }}>
        <RendererFeedCanvas state={state} tileHeightPx={360} />
      </Box>
    </>
  )
}

function PreviewFields({ config, change }: WidgetFieldsProps) {
  const { rows, row } = useChosenScreen(config)
  return (
    <TextField
      select
      label="Screen"
      value={row.rendererId}
      onChange={({ target }) => change({ rendererId: target.value })}
    >
      {rows.map(({ rendererId, label }) => (
        <MenuItem key={rendererId} value={rendererId}>
          {label}
        </MenuItem>
      ))}
    </TextField>
  )
}

export const controlWidgets: readonly WidgetKind[] = [
  {
    type: 'buttons',
    label: 'Page Buttons',
    description: "This page's own buttons, with their keys",
    View: ButtonsWidget,
  },
  ...primitiveWidgets,
  {
    type: 'preview',
    label: 'Screen Preview',
    description: 'What one of the screens shows',
    View: PreviewWidget,
    Fields: PreviewFields,
  },
]
