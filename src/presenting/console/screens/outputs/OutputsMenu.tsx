import ConnectedTv from '@mui/icons-material/ConnectedTv'
import Button from '@mui/material/Button'
import ClickAwayListener from '@mui/material/ClickAwayListener'
import Paper from '@mui/material/Paper'
import Popper, { type PopperProps } from '@mui/material/Popper'
import { useCallback, useId, useRef, useState } from 'react'
import { livePalette } from '../../../../ui/theme/livePalette.ts'
import { openOutputsPanel } from '../../../../ui/requests/panelRequests.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { inLowWindow } from '../controls.tsx'
import { OutputsList } from './OutputsList.tsx'

const countOn = (statuses: string[]) => statuses.filter((status) => status === 'armed').length

const panelStyle = {
  width: 312,
  p: 2,
  my: 1,
  bgcolor: livePalette.surfaceElevated,
  backgroundImage: 'none',
  border: '1px solid var(--border-strong)',
}

/** Above the button it would cover those that change the slide. */
const besideControls = [{ name: 'flip', options: { fallbackPlacements: ['left-end'] } }]

type Placement = Exclude<PopperProps['popperRef'], ((...values: never[]) => unknown) | null | undefined>['current']
/** The list of displays comes later: placed by its first size, its end would lie below the window. */
function usePlaceBySize() {
  const popperRef = useRef<Placement>(null)
  const panelRef = useCallback((panel: HTMLElement | null) => {
    if (!panel) return undefined
    const observer = new ResizeObserver(() => void popperRef.current?.update())
    observer.observe(panel)
    return () => observer.disconnect()
  }, [])
  return { popperRef, panelRef }
}

/** It lies beside the slides and locks nothing: a slide can go on air while it is open. */
export function OutputsMenu() {
  const [button, setButton] = useState<HTMLButtonElement | null>(null)
  const [isOpen, setOpen] = useState(false)
  const panelId = useId()
  const { popperRef, panelRef } = usePlaceBySize()
  const on = useEditorStore((state) => countOn((state.ovcWorkspace?.destinations ?? []).map(({ status }) => status)))
  const hasFailed = useEditorStore((state) => state.ovcWorkspace?.destinations.some(({ status }) => status === 'error'))
  const held = useEditorStore((state) => Object.keys(state.ovcHeldDestinationIds).length)
  const isUnseen = useEditorStore((state) => state.ovcLiveSlide !== null) && !on
  const closeByKey = (key: string) => {
    if (key !== 'Escape' || !isOpen) return
    setOpen(false)
    button?.focus()
  }
  return (
    <ClickAwayListener onClickAway={() => setOpen(false)}>
      <div onKeyDown={({ key }) => closeByKey(key)}>
        <Button
          ref={setButton}
          fullWidth
          variant="outlined"
          color={hasFailed ? 'error' : isUnseen || held ? 'warning' : on ? 'primary' : 'inherit'}
          startIcon={<ConnectedTv />}
          aria-label="Outputs"
          aria-expanded={isOpen}
          aria-controls={isOpen ? panelId : undefined}
          onClick={() => setOpen(!isOpen)}
          sx={{
            height: 38,
            [inLowWindow]: { height: 34 },
            fontSize: 14,
            ...(!on && !hasFailed && !isUnseen && { borderColor: 'var(--border-strong)' }),
          }}
        >
          {`Outputs · ${hasFailed ? 'one failed' : on ? `${on} on` : 'none on'}${held ? `, ${held} held` : ''}`}
        </Button>
        <Popper
          open={isOpen}
          popperRef={popperRef}
          anchorEl={button}
          placement="bottom-end"
          modifiers={besideControls}
          sx={{ zIndex: 'modal' }}
        >
          <Paper ref={panelRef} id={panelId} role="region" aria-label="Choose outputs" elevation={8} sx={panelStyle}>
            <OutputsList />
            <Button
              size="small"
              onClick={() => {
                setOpen(false)
                openOutputsPanel()
              }}
            >
              Formats, themes and more screens…
            </Button>
          </Paper>
        </Popper>
      </div>
    </ClickAwayListener>
  )
}
