import { createFill } from '../../../fills/createFill.ts'
import type { Fill } from '../../../fills/fill.ts'
import type { SwatchRef } from '../../../fills/swatchRef.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { TextRecord } from '../../../layers/layer.ts'
import { boundVariableOf } from '../../../layers/textBinding.ts'
import { timerColorVariable, timerOfVariable } from '../../../services/timers/localTimer.ts'
import { useTimerNow } from '../../../services/timers/useTimerNow.ts'
import { Hint } from '../../../ui/fields/fieldLayout.tsx'
import { InspectorCheckbox } from '../../../ui/fields/InspectorCheckbox.tsx'
import { TimerRow } from '../../../ui/timers/TimerRow.tsx'
import { isBehindLetters, recolored } from '../layerPaint.ts'
import { thenStep, type SectionProps } from '../section.ts'
import { AddButton } from '../SectionFrame.tsx'

const followsTimer = (reference: unknown) =>
  (reference as { binding?: { providerId?: string } } | undefined)?.binding?.providerId === 'timer'

function withTimerColor({ fills = [] }: TextRecord, variableId: string): Partial<TextRecord> {
  const binding = { providerId: 'timer', variableId: timerColorVariable(variableId) }
  const isLetterColor = (fill: Fill) => fill.type === 'color' && !isBehindLetters(fill)
  const own = fills.some(isLetterColor) ? fills : [...fills, createFill('color', { color: '#FFFFFF' })]
  const referenceOf = (fill?: Fill) => ({ binding, fallback: fill?.color ?? '#FFFFFF' }) as unknown as SwatchRef
  return {
    colorRef: referenceOf(own.find(isLetterColor)),
    fills: own.map((fill) => (isLetterColor(fill) ? { ...fill, colorRef: referenceOf(fill) } : fill)),
  }
}

const withoutTimerColor = (text: TextRecord): Partial<TextRecord> => ({
  ...(followsTimer(text['colorRef']) && { colorRef: undefined }),
  fills: (text.fills ?? []).map((fill) =>
    followsTimer(fill.colorRef) ? recolored(fill, fill.color ?? '#FFFFFF') : fill,
  ),
})

export default function TimerSection({ layer, onTextChange }: SectionProps) {
  const text = layer.text!
  const variableId = boundVariableOf(layer)?.variableId ?? 'primary'
  const timers = useEditorStore((state) => state.localTimers)
  const now = useTimerNow(timers)
  const timer = timerOfVariable(timers, variableId)
  // A slide that came from another machine names a timer which this one can be given.
  const [timerId] = variableId.split('.')
  const add = () => useEditorStore.getState().ltAddTimer(timerId === 'primary' ? {} : { id: timerId! })
  return (
    <>
      <Hint>This box displays a live timer — start, pause, or reset it here.</Hint>
      {timer ? <TimerRow timer={timer} now={now} /> : <Hint>No timer running yet.</Hint>}
      {!timer && (
        <AddButton name="Add timer" onClick={add}>
          Add timer
        </AddButton>
      )}
      <InspectorCheckbox
        label="Color follows timer (white → amber → red)"
        checked={[text['colorRef'], ...(text.fills ?? []).map(({ colorRef }) => colorRef)].some(followsTimer)}
        onChange={thenStep((isOn) => onTextChange(isOn ? withTimerColor(text, variableId) : withoutTimerColor(text)))}
      />
    </>
  )
}
