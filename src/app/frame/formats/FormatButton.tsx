import ExpandMore from '@mui/icons-material/ExpandMore'
import ButtonBase from '@mui/material/ButtonBase'
import Tooltip from '@mui/material/Tooltip'
import { lazy, Suspense, useState } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { activeFormat, hasFormatMenu } from './formatChoice.ts'
import { FormatShape } from './FormatShape.tsx'

const FormatMenu = lazy(async () => ({ default: (await import('./FormatMenu.tsx')).FormatMenu }))

/** Which screens the slides are being made for. */
export function FormatButton() {
  const isShown = useEditorStore(hasFormatMenu)
  const format = useEditorStore(activeFormat)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  if (!isShown || !format) return null
  const { width, height, label, shortLabel } = format
  return (
    <>
      <Tooltip title={`${label}, ${width} × ${height}`}>
        <ButtonBase
          disableRipple
          aria-label={`Format: ${label}`}
          aria-haspopup="dialog"
          aria-expanded={anchor !== null}
          onClick={({ currentTarget }) => setAnchor(currentTarget)}
          sx={{
            flexShrink: 0,
            gap: 0.75,
            height: 28,
            px: 1,
            borderRadius: 'var(--radius-sm)',
            fontSize: 'var(--font-size-md)',
            color: 'var(--text-secondary)',
            '&:hover, &[aria-expanded=true]': { bgcolor: 'var(--bg-surface)', color: 'var(--text-primary)' },
            '&:focus-visible': { outline: '2px solid var(--accent-main)' },
          }}
        >
          <FormatShape format={format} size={16} />
          {shortLabel}
          <ExpandMore sx={{ fontSize: 16, ml: -0.25 }} />
        </ButtonBase>
      </Tooltip>
      {/* It also holds the dialogs that it opens. */}
      <Suspense fallback={null}>{anchor && <FormatMenu anchor={anchor} onClose={() => setAnchor(null)} />}</Suspense>
    </>
  )
}
