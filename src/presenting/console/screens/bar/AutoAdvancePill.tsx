import Check from '@mui/icons-material/Check'
import TimerOutlined from '@mui/icons-material/TimerOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import ClickAwayListener from '@mui/material/ClickAwayListener'
import Divider from '@mui/material/Divider'
import InputBase from '@mui/material/InputBase'
import MenuItem from '@mui/material/MenuItem'
import MenuList from '@mui/material/MenuList'
import Paper from '@mui/material/Paper'
import Popper from '@mui/material/Popper'
import { useRef, useState } from 'react'
import { advanceByItself, normalizePresentationSettings } from '../../../../model/presentationSettings.ts'
import type { HeskFile } from '../../../../model/records.ts'
import { ovcUpdateHeskPresentationSettings as onPatch } from '../../deck/deckEdits.ts'
import { caption, focusRing } from '../controls.tsx'

const presetSeconds = [3, 5, 8, 10, 15, 30, 60]
const CLOSE_AFTER_MS = 140

function CustomSeconds({ choose }: { choose: (seconds: number) => void }) {
  const [typed, setTyped] = useState('')
  const apply = () => Number.isFinite(Number(typed)) && Number(typed) > 0 && choose(Number(typed))
  return (
    <Box sx={{ display: 'flex', gap: 1, px: 2 }}>
      <InputBase
        autoFocus
        type="number"
        placeholder="sec"
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        onKeyDown={(event) => {
          event.stopPropagation()
          if (event.key === 'Enter') apply()
        }}
        inputProps={{ min: 1, 'aria-label': 'Seconds', 'data-testid': 'auto-advance-custom-input' }}
        sx={{ width: 64, fontSize: 14 }}
      />
      <Button size="small" data-testid="auto-advance-custom-set" onClick={apply}>
        Set
      </Button>
    </Box>
  )
}

function Choices({ deck, hasFocus, close }: { deck: HeskFile; hasFocus: boolean; close: () => void }) {
  const settings = normalizePresentationSettings(deck.presentationSettings)
  const { autoAdvance } = settings
  const [isCustom, setCustom] = useState(false)
  const now = autoAdvance.enabled ? Math.round(autoAdvance.intervalMs / 1000) : null
  const choose = (seconds: number | null) => {
    const intervalMs = seconds === null ? autoAdvance.intervalMs : Math.max(1, Math.round(seconds)) * 1000
    void onPatch(advanceByItself(settings, seconds !== null, intervalMs))
    close()
  }
  const entry = (label: string, name: string, isOn: boolean, act: () => void) => (
    <MenuItem
      key={name}
      dense
      data-testid={`auto-advance-${name}`}
      onClick={act}
      sx={{ justifyContent: 'space-between' }}
    >
      {label}
      {isOn && <Check fontSize="small" color="primary" />}
    </MenuItem>
  )
  return (
    <Paper elevation={8} sx={{ minWidth: 170, py: 0.5 }} onKeyDown={({ key }) => key === 'Escape' && close()}>
      <Box sx={{ ...caption, px: 2, pt: 0.5 }}>Auto-advance</Box>
      <MenuList autoFocusItem={hasFocus && !isCustom} sx={{ py: 0.5 }}>
        {entry('Off', 'off', now === null, () => choose(null))}
        {presetSeconds.map((seconds) =>
          entry(`Every ${seconds}s`, `${seconds}s`, now === seconds, () => choose(seconds)),
        )}
        <Divider />
        {!isCustom && entry('Custom…', 'custom', now !== null && !presetSeconds.includes(now), () => setCustom(true))}
      </MenuList>
      {isCustom && <CustomSeconds choose={choose} />}
    </Paper>
  )
}

/** Whether the presentation moves on by itself, and how fast. */
export function AutoAdvancePill({ deck }: { deck: HeskFile }) {
  const { enabled, intervalMs } = normalizePresentationSettings(deck.presentationSettings).autoAdvance
  const [menu, setMenu] = useState<{ anchor: HTMLElement; hasFocus: boolean } | null>(null)
  const closing = useRef<ReturnType<typeof setTimeout>>(undefined)
  const close = () => setMenu(null)
  return (
    <ClickAwayListener onClickAway={close}>
      <Box
        onMouseEnter={() => clearTimeout(closing.current)}
        onMouseLeave={() => (closing.current = setTimeout(close, CLOSE_AFTER_MS))}
      >
        <ButtonBase
          aria-label="Auto-advance timer"
          aria-haspopup="menu"
          data-testid="auto-advance-timer"
          onMouseEnter={({ currentTarget }) => setMenu({ anchor: currentTarget, hasFocus: false })}
          onClick={({ currentTarget }) => setMenu({ anchor: currentTarget, hasFocus: true })}
          sx={{
            height: 26,
            px: 0.75,
            gap: 0.5,
            fontSize: 12,
            borderRadius: '13px',
            color: enabled ? 'primary.main' : 'text.secondary',
            ...focusRing,
          }}
        >
          <TimerOutlined fontSize="small" />
          {enabled && Math.round(intervalMs / 1000)}
        </ButtonBase>
        <Popper open={menu !== null} anchorEl={menu?.anchor} sx={{ zIndex: 'modal' }}>
          <Choices deck={deck} hasFocus={menu?.hasFocus ?? false} close={close} />
        </Popper>
      </Box>
    </ClickAwayListener>
  )
}
