import ArrowDropDown from '@mui/icons-material/ArrowDropDown'
import SkipNext from '@mui/icons-material/SkipNext'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Popover from '@mui/material/Popover'
import { useRef, useState, type MouseEvent, type PointerEvent } from 'react'
import { CommitTextField } from '../../../../ui/fields/CommitTextField.tsx'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { withSkipPreset } from '../../air/videoTransport.ts'
import { ovcSetWorkspaceUi } from '../../outputs/workspace.ts'
import { caption, IconAction } from '../controls.tsx'

const defaultPresets = [5, 10, 30, 60]
const LONG_PRESS_MS = 500

/** Holding the button does something else than pressing it. */
function useLongPress(onLong: (element: HTMLElement) => void, onShort: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const wasLong = useRef(false)
  const cancel = () => clearTimeout(timer.current)
  return {
    onPointerDown: ({ currentTarget, button }: PointerEvent<HTMLElement>) => {
      wasLong.current = false
      if (button !== 0) return
      timer.current = setTimeout(() => {
        wasLong.current = true
        onLong(currentTarget)
      }, LONG_PRESS_MS)
    },
    onPointerUp: cancel,
    onPointerLeave: cancel,
    onClick: ({ detail }: MouseEvent) => {
      // A key has no press before it.
      if (!detail || !wasLong.current) onShort()
      wasLong.current = false
    },
  }
}

/** For a countdown that has to end sooner than it would. */
export function SkipToEnd({ disabled, skip }: { disabled: boolean; skip: (seconds: number) => void }) {
  const presets = useEditorStore((state) => state.ovcWorkspace?.ui.videoSkipPresets) ?? defaultPresets
  const lastUsed = useEditorStore((state) => state.ovcWorkspace?.ui.videoSkipLastUsed) ?? presets[0]!
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const use = (seconds: number) => {
    setAnchor(null)
    skip(seconds)
    if (seconds !== lastUsed) ovcSetWorkspaceUi({ videoSkipLastUsed: seconds })
  }
  const press = useLongPress(setAnchor, () => use(lastUsed))
  return (
    <Box sx={{ display: 'flex' }}>
      <IconAction
        label={`Skip to last ${lastUsed} seconds`}
        tip={disabled ? 'No video on the live slide' : `Skip to last ${lastUsed}s and play — hold for presets`}
        Icon={SkipNext}
        aria-haspopup="dialog"
        disabled={disabled}
        {...press}
      />
      <IconAction
        label="Skip presets"
        Icon={ArrowDropDown}
        aria-haspopup="dialog"
        disabled={disabled}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
        sx={{ px: 0 }}
      />
      <Popover
        open={anchor !== null && !disabled}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        anchorOrigin={{ vertical: 'bottom', horizontal: 'left' }}
        slotProps={{ paper: { role: 'dialog', 'aria-label': 'Skip presets', sx: { p: 1.5 } } }}
      >
        <Box sx={{ ...caption, mb: 0.5 }}>SKIP TO LAST</Box>
        {presets.map((seconds, index) => (
          <Box key={index} sx={{ display: 'grid', gridTemplateColumns: '72px 64px', alignItems: 'center', gap: 1 }}>
            <Button
              aria-label={`Skip to last ${seconds} seconds`}
              onClick={() => use(seconds)}
              sx={{ fontWeight: seconds === lastUsed ? 800 : 400 }}
            >
              {`${seconds}s`}
            </Button>
            <CommitTextField
              label={`Edit skip preset ${index + 1}`}
              showsLabel={false}
              isRightAligned
              value={String(seconds)}
              onChange={(typed) => ovcSetWorkspaceUi({ videoSkipPresets: withSkipPreset(presets, index, typed) })}
            />
          </Box>
        ))}
      </Popover>
    </Box>
  )
}
