import Box from '@mui/material/Box'
import { useEffect, useEffectEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { isInDialog, isEditableTarget, onKeys } from '../../../../ui/keys/keyRouter.ts'
import { livePalette } from '../../../../ui/theme/livePalette.ts'
import { ovcRunClear } from '../../air/clears.ts'
import { decideJumpKey, type JumpDeck } from '../../deck/jumpKeys.ts'
import { consolePorts } from '../../ports.ts'

const BUFFER_MS = 2500

/** Answers the number that is being typed. */
export function useSlideJumpKeys(deck: JumpDeck | (() => JumpDeck), jump: (slideIndex: number) => unknown): string {
  const [buffer, setBuffer] = useState('')
  const onKey = useEffectEvent((event: KeyboardEvent): boolean => {
    const { key, target, repeat, ctrlKey, metaKey, altKey, shiftKey } = event
    const isElsewhere = isEditableTarget(target) || isInDialog(target) || (target as Element).closest?.('[role=menu]')
    if (repeat || ctrlKey || metaKey || altKey || shiftKey || isElsewhere) return false
    if (key === 'Escape') setBuffer('')
    if (key === 'Enter' ? !buffer : !/^[a-z\d]$/i.test(key) || consolePorts.showControl.isHotkey(key)) return false
    const { action, buffer: typed } = decideJumpKey(key, buffer, typeof deck === 'function' ? deck() : deck)
    // The next key may come before the next render.
    flushSync(() => setBuffer(typed))
    if (action.type === 'jump') void jump(action.slideIndex)
    if (action.type === 'clear') void ovcRunClear('slide')
    // After a number that is no slide, Enter must not press the tile that has the focus.
    return action.type !== 'none' || key === 'Enter'
  })
  useEffect(() => onKeys('mode', (event) => onKey(event)), [])
  useEffect(() => {
    const timer = buffer ? setTimeout(() => setBuffer(''), BUFFER_MS) : undefined
    return () => clearTimeout(timer)
  }, [buffer])
  return buffer
}

const typedLook = {
  position: 'fixed',
  left: '50%',
  bottom: 48,
  translate: '-50%',
  px: 2,
  py: 1,
  fontSize: 15,
  bgcolor: livePalette.surfaceElevated,
  border: `1px solid ${livePalette.accent}`,
  borderRadius: 'var(--radius-lg)',
}
export const TypedNumber = ({ typed }: { typed: string }) =>
  typed && <Box role="status" sx={typedLook}>{`Slide ${typed} — press Enter`}</Box>
