import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { useLayoutEffect, useRef, useState } from 'react'
import { CONSOLE_PAGE_TYPE, type ControlPagesSlice } from '../../hooks/editorStore/controlPagesSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { framePorts } from '../../ui/requests/framePorts.ts'
import { useProjectStart } from '../../projects/projectStart.ts'
import { livePalette } from '../../ui/theme/livePalette.ts'
import { listTabs } from './screens.ts'

const isAudiencePage = ({ ctrlPages, ctrlActivePageId }: ControlPagesSlice) =>
  ctrlPages.find(({ id }) => id === ctrlActivePageId)?.type === CONSOLE_PAGE_TYPE

const looks = {
  usual: { background: 'linear-gradient(180deg, #4a9eff, #2570d4)', boxShadow: '0 0 12px rgba(74,158,255,0.35)' },
  audience: {
    background: `linear-gradient(180deg, ${livePalette.accent}, color-mix(in srgb, ${livePalette.accent} 65%, black))`,
    boxShadow: `0 0 12px color-mix(in srgb, ${livePalette.accent} 40%, transparent)`,
  },
}

/** The box of the active tab, measured again whenever it can have moved. */
function useIndicator(mode: string, tabNames: string) {
  const row = useRef<HTMLDivElement>(null)
  const [box, setBox] = useState({ left: 0, width: 0 })
  useLayoutEffect(() => {
    let isMounted = true
    const measure = () => {
      const tab = isMounted && row.current?.querySelector<HTMLElement>('[aria-selected=true]')
      setBox(tab ? { left: tab.offsetLeft, width: tab.offsetWidth } : { left: 0, width: 0 })
    }
    // With the next frame, which lays everything out in any case.
    const frame = requestAnimationFrame(() => {
      measure()
      void document.fonts.ready.then(measure)
    })
    window.addEventListener('resize', measure)
    return () => {
      isMounted = false
      cancelAnimationFrame(frame)
      window.removeEventListener('resize', measure)
    }
  }, [mode, tabNames])
  return { row, box }
}

function setEditorMode(mode: string): void {
  useProjectStart.setState({ isModeChosen: true })
  useEditorStore.getState().setEditorMode(mode)
}

export function ModeSwitcher() {
  const editorMode = useEditorStore((state) => state.editorMode)
  const isTimelineOn = useEditorStore((state) => state.timelineEditModeEnabled)
  const isAudience = useEditorStore((state) => state.editorMode === 'control' && isAudiencePage(state))
  const tabs = listTabs(isTimelineOn, framePorts.use().account.isAdmin)
  // A mode without a screen of its own shows the first.
  const mode = tabs.some(({ key }) => key === editorMode) ? editorMode : tabs[0]!.key
  const { row, box } = useIndicator(mode, tabs.map(({ key }) => key).join())
  const isCrowded = tabs.some(({ needs }) => needs === 'timeline-and-admin')
  const step = (by: number) => {
    const at = tabs.findIndex(({ key }) => key === mode)
    const next = tabs[(at + by + tabs.length) % tabs.length]!
    setEditorMode(next.key)
    row.current!.querySelector<HTMLElement>(`[data-mode=${next.key}]`)?.focus()
  }
  return (
    <Box
      ref={row}
      role="tablist"
      aria-label="Mode"
      onKeyDown={(event) => {
        const by = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
        if (by) step(by)
      }}
      sx={{
        position: 'relative',
        display: 'flex',
        flexShrink: 0,
        p: '3px',
        bgcolor: 'var(--bg-default)',
        border: '1px solid var(--border-subtle)',
        borderRadius: 'var(--radius-pill, 9999px)',
      }}
    >
      <Box
        aria-hidden
        sx={{
          position: 'absolute',
          top: 3,
          bottom: 3,
          left: 0,
          width: box.width,
          transform: `translateX(${box.left}px)`,
          opacity: box.width ? 1 : 0,
          borderRadius: 9999,
          transition:
            'transform 0.4s cubic-bezier(0.34, 1.56, 0.64, 1), width 0.4s cubic-bezier(0.34, 1.56, 0.64, 1), opacity 0.2s',
          '@media (prefers-reduced-motion: reduce)': { transition: 'none' },
          ...(isAudience ? looks.audience : looks.usual),
        }}
      />
      {tabs.map(({ key, label, Icon }) => {
        const isActive = key === mode
        return (
          <ButtonBase
            key={key}
            disableRipple
            role="tab"
            data-mode={key}
            aria-selected={isActive}
            tabIndex={isActive ? 0 : -1}
            onClick={() => setEditorMode(key)}
            sx={{
              position: 'relative',
              gap: 0.75,
              height: 26,
              px: isCrowded ? { xs: '8px', lg: '22px' } : '22px',
              borderRadius: 9999,
              fontSize: 'var(--font-size-md)',
              fontWeight: 500,
              transition: 'color 0.2s',
              color: isActive ? '#ffffff' : 'var(--text-disabled)',
              textShadow: isActive ? '0 1px 2px rgba(0,0,0,0.35)' : 'none',
              '&:hover': { color: isActive ? '#ffffff' : 'var(--text-secondary)' },
              '&:focus-visible': { outline: '2px solid var(--accent-hover)', outlineOffset: 1 },
            }}
          >
            <Icon sx={{ fontSize: 15 }} />
            {label}
          </ButtonBase>
        )
      })}
    </Box>
  )
}
