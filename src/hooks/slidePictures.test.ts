import { expect, it } from 'vitest'
import { createTextLayer } from '../layers/factories.ts'
import { bindingToken } from '../layers/textBinding.ts'
import { previewPorts } from '../previews/previewPorts.ts'
import { livePreviewStampFor } from '../previews/stillStamps.ts'
import './slidePictures.ts'
import { useEditorStore } from './useEditorStore.ts'

it('draws a slide with a timer anew when the timer gets another length, and not for every second', () => {
  const { ltAddTimer, ltUpdateTimer, ltStartTimer } = useEditorStore.getState()
  const id = ltAddTimer({ name: 'Start' })
  ltUpdateTimer(id, { durationMs: 90_000 })
  const text = createTextLayer(0, 0, 'Soon')
  const variable = `${id}.display`
  const bound = { enabled: true, template: bindingToken('timer', variable) }
  const layers = [{ ...text, text: { ...text.text!, dataBinding: bound } }]
  const stamp = () => livePreviewStampFor({ layers, canvasSize: { width: 16, height: 9 } }, { themeFingerprint: '' })
  const shown = () => previewPorts.keptValues()!.providers.get('timer')!.variables.get(variable)!.value
  const before = stamp()
  ltStartTimer(id)
  expect([stamp(), shown()]).toEqual([before, '01:30'])
  ltUpdateTimer(id, { durationMs: 60_000 })
  expect(shown()).toBe('01:00')
  expect(stamp()).not.toBe(before)
})
