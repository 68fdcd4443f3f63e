import Box from '@mui/material/Box'
import Divider from '@mui/material/Divider'
import { Suspense, useSyncExternalStore } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { coveredByPanels } from '../../../hooks/editorStore/canvasSlice.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { ErrorBoundary } from '../../../ui/errors/ErrorBoundary.tsx'
import { pixelSelectionStore } from '../areas/pixelSelection.ts'
import type { ToolOptions } from './barParts.tsx'
import { QuickAddButton } from './QuickAddButton.tsx'

const files = import.meta.glob<{ default: ToolOptions }>('../../**/*.options.tsx', { eager: true })
const allOptions = Object.values(files)
  .map((file) => file.default)
  .toSorted((a, b) => a.order - b.order)

const barLook = {
  display: 'flex',
  flexWrap: 'wrap',
  alignItems: 'center',
  gap: 0.5,
  minWidth: 0,
  p: '2px',
  pointerEvents: 'auto',
  bgcolor: 'var(--bg-paper)',
  border: '1px solid var(--border-default)',
  borderRadius: 'var(--radius-lg)',
  boxShadow: 'var(--shadow-dropdown)',
} as const

/** Above the canvas, between its panels: what can be added, and the settings of the tool in hand. */
export function ToolOptionsBar() {
  const { left, right } = useEditorStore(useShallow(coveredByPanels))
  // A marked area lies outside the store, and has options too.
  useSyncExternalStore(pixelSelectionStore.subscribe, pixelSelectionStore.getSelection)
  const shown = useEditorStore((state) => allOptions.find(({ isFor }) => isFor(state)))
  return (
    <Box
      style={{ left, right }}
      sx={{ position: 'absolute', top: 4, zIndex: 7, display: 'flex', pr: 1, pointerEvents: 'none' }}
    >
      <Box role="toolbar" aria-label="Tool options" className="top-properties-bar" sx={barLook}>
        <QuickAddButton />
        {shown && <Divider orientation="vertical" sx={{ height: 18 }} />}
        {shown && (
          <ErrorBoundary key={shown.order} componentName="ToolOptions">
            <Suspense>
              <shown.Options />
            </Suspense>
          </ErrorBoundary>
        )}
      </Box>
    </Box>
  )
}
