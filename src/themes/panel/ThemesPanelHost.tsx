import Box from '@mui/material/Box'
import Collapse from '@mui/material/Collapse'
import { lazy, Suspense } from 'react'
import { themesPanel, useThemesPanel } from './panelState.ts'

const ThemesPanel = lazy(() => import('./ThemesPanel.tsx'))

const whenNarrow = '@media (max-width: 1279px)'
const columnLook = {
  flexShrink: 0,
  [whenNarrow]: { order: 1, position: 'relative', zIndex: 'drawer', '&&': { width: 0, overflow: 'visible' } },
}
const panelLook = {
  width: 320,
  height: '100%',
  bgcolor: 'var(--bg-paper)',
  borderRight: '1px solid var(--border-default)',
  [whenNarrow]: { position: 'absolute', top: 0, right: 0, boxShadow: '-8px 0 24px rgb(0 0 0 / 40%)' },
}

/**
 * It stands beside the screen: templates are dragged from it into the slides. Where that would leave no room for the
 * canvas it lies over the other side, on the properties.
 */
export function ThemesPanelHost() {
  const isOpen = useThemesPanel((state) => state.isOpen)
  return (
    <Collapse in={isOpen} orientation="horizontal" timeout={250} easing="ease" unmountOnExit sx={columnLook}>
      <Box sx={panelLook}>
        <Suspense>
          <ThemesPanel onClose={themesPanel.close} />
        </Suspense>
      </Box>
    </Collapse>
  )
}
