import { lazy, Suspense, useState } from 'react'
import PaletteOutlined from '@mui/icons-material/PaletteOutlined'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import { useEditorStore } from '../hooks/useEditorStore.ts'

const GlobalThemePopover = lazy(() => import('./GlobalThemePopover.tsx'))

/** The theme that new content takes, in the window's bar. */
export function ActiveThemeChip() {
  const name = useEditorStore((state) => state.getActiveTheme()?.name)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  return (
    <>
      <Tooltip title={name ? `Global theme: ${name}` : 'Global theme'}>
        <IconButton
          size="small"
          aria-label="Global theme"
          aria-haspopup="dialog"
          onClick={(event) => setAnchor(event.currentTarget)}
        >
          <PaletteOutlined fontSize="small" />
        </IconButton>
      </Tooltip>
      <Suspense>{anchor && <GlobalThemePopover anchor={anchor} close={() => setAnchor(null)} />}</Suspense>
    </>
  )
}
