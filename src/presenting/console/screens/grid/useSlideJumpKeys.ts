import { useEffect, useEffectEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { isInDialog, isTyping, onKeys } from '../../../../app/index.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { ovcActivateSlide } from '../../air/activation.ts'
import { ovcClearSlide } from '../../air/clears.ts'
import { decideJumpKey, type GroupInstance } from '../../deck/jumpKeys.ts'
import { consolePorts } from '../../ports.ts'

const BUFFER_MS = 2500

/** Answers the number that is being typed. */
export function useSlideJumpKeys(instances: readonly GroupInstance[]): string {
  const [buffer, setBuffer] = useState('')
  const onKey = useEffectEvent((event: KeyboardEvent): boolean => {
    const { key, target, repeat, ctrlKey, metaKey, altKey, shiftKey } = event
    const isElsewhere = isTyping(target) || isInDialog(target) || (target as Element).closest?.('[role=menu]')
    if (repeat || ctrlKey || metaKey || altKey || shiftKey || isElsewhere) return false
    if (key === 'Escape') setBuffer('')
    if (key === 'Enter' ? !buffer : !/^[a-z\d]$/i.test(key) || consolePorts.showControl.isHotkey(key)) return false
    const { ovcCurrentPresentationSlides: order, ovcActiveStepIndex } = useEditorStore.getState()
    const deck = { instances, currentIndex: ovcActiveStepIndex ?? -1, slideCount: order.length }
    const { action, buffer: typed } = decideJumpKey(key, buffer, deck)
    // The next key may come before the next render.
    flushSync(() => setBuffer(typed))
    if (action.type === 'jump') void ovcActivateSlide(order[action.slideIndex]!.id, action.slideIndex)
    if (action.type === 'clear') void ovcClearSlide()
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
