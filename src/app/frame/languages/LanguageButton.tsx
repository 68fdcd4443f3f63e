import ExpandMore from '@mui/icons-material/ExpandMore'
import Translate from '@mui/icons-material/Translate'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import Tooltip from '@mui/material/Tooltip'
import { lazy, Suspense, useState } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { activeLanguage, hasLanguageMenu, translationRun } from './languageChoice.ts'

const LanguageMenu = lazy(async () => ({ default: (await import('./LanguageMenu.tsx')).LanguageMenu }))

/** Which language's words are being edited. */
export function LanguageButton() {
  const isShown = useEditorStore(hasLanguageMenu)
  const name = useEditorStore((state) => activeLanguage(state).name)
  const code = useEditorStore((state) => state.activeLanguageCode)
  const { progress } = translationRun.use()
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  if (!isShown) return null
  return (
    <>
      <Tooltip title={progress?.message ?? name}>
        <ButtonBase
          disableRipple
          aria-label={`Language: ${name}`}
          aria-haspopup="dialog"
          aria-expanded={anchor !== null}
          aria-busy={progress !== null}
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
          {progress ? <CircularProgress size={14} color="inherit" /> : <Translate sx={{ fontSize: 16 }} />}
          {code.toUpperCase()}
          <ExpandMore sx={{ fontSize: 16, ml: -0.25 }} />
        </ButtonBase>
      </Tooltip>
      <Suspense fallback={null}>{anchor && <LanguageMenu anchor={anchor} onClose={() => setAnchor(null)} />}</Suspense>
    </>
  )
}
