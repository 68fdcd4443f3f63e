import ArrowDropDown from '@mui/icons-material/ArrowDropDown'
import SkipNext from '@mui/icons-material/SkipNext'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Popover from '@mui/material/Popover'
import { useState } from 'react'
import { CommitTextField } from '../../../../editor/inspector/index.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { withSkipPreset } from '../../air/videoTransport.ts'
import { ovcSetWorkspaceUi } from '../../outputs/workspace.ts'
import { caption, IconAction } from '../controls.tsx'

const defaultPresets = [5, 10, 30, 60]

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
  return (
    <Box sx={{ display: 'flex' }}>
      <IconAction
        label={`Skip to last ${lastUsed} seconds`}
        tip={disabled ? 'No video on the live slide' : `Skip to last ${lastUsed}s and play`}
        Icon={SkipNext}
        disabled={disabled}
        onClick={() => use(lastUsed)}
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
